// Remote modules as devices: start-up, identity, and leaving the bus.
#include <thread>

#include "kvx_functions.h"
#include "tests/ethercat/remote.h"
#include "tests/support/heard_events.h"
#include "user/wide_text.h"

namespace {

using RemoteDevice = Remote;

constexpr uint32_t kRunning = SLAVE_WORKING_STATUS_RUNNING;
constexpr uint32_t kRemoved = SLAVE_WORKING_STATUS_REMOVED;

TEST_F(RemoteDevice, EachProductStartsUpAndTakesItsControls)
{
    const std::map<std::string, uint32_t> controlsOfType = {
        {"362", CtrlInstantDi},
        {"369", CtrlInstantDi},
        {"373", CtrlInstantDo},
        {"385", CtrlInstantDo},
        {"391", CtrlInstantDi | CtrlInstantDo},
        {"322", CtrlInstantAi},
        {"334", CtrlInstantAi},
        {"341", CtrlInstantAi},
        {"308", CtrlInstantAi},
        {"317", CtrlInstantAi | CtrlInstantDi},
        {"356", CtrlInstantAo},
        {"312", CtrlFreqMeter | CtrlUdCounter},
        {"327", CtrlAbsCounter},
    };
    ASSERT_EQ(sim::ethercat::products().size(), 33u);
    int32_t number = 0;
    for (const sim::ethercat::Product& product : sim::ethercat::products()) {
        SCOPED_TRACE(product.name);
        Slave& slave = m_master.add(product);
        const DEVICE_HWINFO identity = slave.identity();
        ASSERT_EQ(KvxDeviceStartupExtECAT("/dev/daq254", &identity), Success);
        slave.number = number++;
        EXPECT_EQ(readText(*OpenSlave(slave).get(), CFG_Description), toWide(product.name) + L",BID#0");

        uint32_t controls = 0;
        for (const ControlKindBit kind :
             {CtrlInstantAi, CtrlWaveformAi, CtrlInstantAo, CtrlInstantDi, CtrlInstantDo, CtrlEventCounter,
              CtrlFreqMeter, CtrlUdCounter, CtrlAbsCounter, CtrlFirmware}) {
            controls |= Control(kind, slave).selected == Success ? kind : 0;
        }
        EXPECT_EQ(controls, controlsOfType.at(std::string(product.name + 5, 3)) | CtrlFirmware);
        EXPECT_EQ(slave.users(), 0);
    }
}

TEST_F(RemoteDevice, OpensOnlyWhatItKnows)
{
    Slave& slave = hang(ProductLumo334);
    for (const int32_t product : {0x900, 0x910, 0x920, 0x922, 0x925}) {
        UpdateDeviceFieldI32DB(slave.number, DFN_PRODID, product);
        EXPECT_EQ(OpenSlave(slave).result, ErrorDeviceUnrecognized) << product;
    }
    EXPECT_EQ(OpenDevice("lumo300", 77, ModeRead).result, ErrorDeviceUnrecognized);
    EXPECT_EQ(PlugIn("lumo300").create(0, ModeRead, nullptr), ErrorBufferIsNull);

    // Its temperatures can't be scaled without its version.
    Slave& thermocouples = hang(ProductLumo341);
    thermocouples.setStatus(SLAVE_WORKING_STATUS_STOP);
    EXPECT_EQ(OpenSlave(thermocouples).result, ErrorDeviceCommunicationFailed);
    EXPECT_EQ(thermocouples.users(), 0);
}

TEST_F(RemoteDevice, OfAnUnknownSlaveOpensAndReadsNothing)
{
    const Slave& slave = hang(ProductLumo317);
    UpdateDeviceFieldI32DB(slave.number, DFN_BUSSLOT, 40);
    const OpenSlave device(slave);
    ASSERT_EQ(device.result, Success);
    uint8_t port;
    double value;
    EXPECT_EQ(device.module<DaqDioModule>()->DiReadPort(0, 1, &port), ErrorDeviceNotExist);
    EXPECT_EQ(device.module<DaqAiModule>()->ReadSamples(0, 1, nullptr, &value), ErrorUndefined);
    EXPECT_EQ(readText(*device.get(), CFG_DeviceBoardVersion), L"0 00-0");
}

TEST_F(RemoteDevice, TellsOfItself)
{
    hang(ProductLumo362);
    hang(ProductLumo334);
    const Slave& slave = hang(ProductLumo334);
    const OpenSlave opened(slave);
    DaqDevModule& device = *opened.get();
    EXPECT_EQ(slave.users(), 1);
    EXPECT_EQ(device.getNumber(), 2);
    EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceProductID), 0x915u);
    EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), 1u);
    EXPECT_EQ(readText(device, CFG_DeviceBoardVersion), L"1 02-3");
    EXPECT_EQ(readText(device, CFG_DeviceLocation), L"Lumo-308 Group#001LUMO-300 Slave ID 3");
    EXPECT_EQ(readText(device, CFG_DeviceDllVersion), L"4.1.7.0");
    EXPECT_EQ(readText(device, CFG_DeviceDriverVersion), L"4.1.9.2");
    m_master.setVersion(std::string(70, '8'));
    EXPECT_EQ(readText(device, CFG_DeviceDriverVersion), std::wstring(64, L'8'));
    m_master.refuse(IOCTL_VXECAT_GET_DRV_VER);
    EXPECT_EQ(readText(device, CFG_DeviceDriverVersion), L"4.1.7.0");

    EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 3), ErrorPropReadOnly);
    EXPECT_EQ(writeProperty(device, CFG_DeviceWaitingForSleep, 3.0), ErrorPropNotSpted);
    EXPECT_EQ(writeProperty(device, CFG_DeviceLocateEnabled, 1), Success);
    EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceLocateEnabled), 0u);

    DaqModule* module = nullptr;
    EXPECT_EQ(device.GetModule(DaqDio, 0, module), Success);
    EXPECT_EQ(device.GetModule(DaqDio, 1, module), ErrorFuncNotSpted);
    EXPECT_EQ(opened.module<DaqAoModule>(), nullptr);
    EventStatus status = {};
    EXPECT_EQ(device.EventGetStatus(EvtDeviceRemoved, status), Success);
    EXPECT_EQ(device.EventClearFlag(EvtBufferedAiDataReady, status), ErrorEventNotSpted);

    m_master.takeRequests();
    EXPECT_EQ(device.Refresh(), Success);
    EXPECT_EQ(m_master.takeRequests(), (Requests{{0x610C, 1}, {0x6100, 1}}));
    m_master.refuse(IOCTL_VXECAT_RESET_SYSTEM_CONNECTION);
    EXPECT_EQ(device.Refresh(), ErrorDeviceIoTimeOut);
}

TEST_F(RemoteDevice, IsRemovedAfterElevenBadAnswersInARow)
{
    Slave& slave = hang(ProductLumo362);
    const OpenSlave device(slave);
    HANDLE events[3];
    for (const EventId id : {EvtPropertyChanged, EvtDeviceReconnected, EvtDeviceRemoved}) {
        ASSERT_EQ(device->EventGetHandle(id, events[id]), Success);
    }
    // The events after so many bad answers. The monitor has dealt with one answer when it asks for the next.
    const auto eventsAfter = [&](size_t bad) {
        std::vector<uint32_t> statuses(bad, kRemoved);
        statuses.insert(statuses.end(), {kRunning, kRunning});
        slave.scriptStatuses(statuses);
        waitUntil([&] { return slave.statusesLeft() == 0; });
        std::vector<int> raised;
        for (const EventId id : {EvtDeviceRemoved, EvtDeviceReconnected, EvtPropertyChanged}) {
            if (WaitForMultipleObjects(1, &events[id], false, 0) == WAIT_OBJECT_0) {
                raised.push_back(id);
            }
        }
        return raised;
    };
    EXPECT_THAT(eventsAfter(10), testing::IsEmpty());
    EXPECT_THAT(eventsAfter(11), testing::ElementsAre(EvtDeviceRemoved, EvtDeviceReconnected));
    EXPECT_THAT(eventsAfter(0), testing::IsEmpty());
}

TEST_F(RemoteDevice, EachHearsOfItsOwnSlaveAlsoWhenAnotherIsClosed)
{
    Slave* const slaves[] = {&hang(ProductLumo362), &hang(ProductLumo369)};
    HeardEvents<DeviceEventArgs> heard[2];
    std::optional<Control> controls[2];
    for (const int i : {0, 1}) {
        controls[i].emplace(CtrlInstantDi, *slaves[i]);
        heard[i].listen(*controls[i], EvtDeviceRemoved);
        heard[i].listen(*controls[i], EvtDeviceReconnected);
    }
    const auto leaveAndReturn = [&](int i) {
        uint8_t port;
        slaves[i]->setStatus(kRemoved);
        EXPECT_EQ(heard[i].next().Id, EvtDeviceRemoved);
        EXPECT_EQ(TInstantDiCtrl_ReadAny(*controls[i], 0, 1, &port), ErrorDeviceNotExist);
        slaves[i]->setStatus(kRunning);
        EXPECT_EQ(heard[i].next().Id, EvtDeviceReconnected);
        EXPECT_EQ(TInstantDiCtrl_ReadAny(*controls[i], 0, 1, &port), Success);
    };
    leaveAndReturn(0);
    controls[0].reset();
    EXPECT_THAT(heard[1].take(0), testing::IsEmpty());
    leaveAndReturn(1);
    EXPECT_THAT(heard[0].take(0), testing::IsEmpty());
}

// The monitor goes on when nobody waits for its events.
TEST_F(RemoteDevice, WhoListensLaterHearsNothingThatIsOver)
{
    Slave& slave = hang(ProductLumo362);
    const OpenSlave device(slave);
    const auto isPending = [&](EventId id) {
        HANDLE event = nullptr;
        EXPECT_EQ(device->EventGetHandle(id, event), Success);
        return WaitForMultipleObjects(1, &event, false, 0) == WAIT_OBJECT_0;
    };
    const auto change = [&](size_t bad, uint32_t status) {
        std::vector<uint32_t> statuses(bad, kRemoved);
        statuses.insert(statuses.end(), {status, status});
        slave.setStatus(status);
        slave.scriptStatuses(statuses);
        waitUntil([&] { return slave.statusesLeft() == 0; });
    };
    EXPECT_FALSE(isPending(EvtDeviceReconnected));
    EXPECT_FALSE(isPending(EvtDeviceRemoved));
    change(11, kRunning);
    EXPECT_FALSE(isPending(EvtDeviceRemoved));
    change(11, kRunning);
    change(11, kRemoved);
    EXPECT_FALSE(isPending(EvtDeviceReconnected));
    EXPECT_TRUE(isPending(EvtDeviceRemoved));
}

// Each open rewrites the slave table, which the others' digital reads search.
TEST_F(RemoteDevice, OpensAndReadsFromManyThreads)
{
    std::vector<sim::ethercat::DigitalLines*> slaves;
    for (uint32_t levels = 1; levels <= 4; levels++) {
        slaves.push_back(&hang<sim::ethercat::DigitalLines>(ProductLumo362));
        slaves.back()->setInputs(levels);
    }
    std::vector<std::jthread> threads;
    for (const Slave* slave : slaves) {
        threads.emplace_back([slave] {
            for (int round = 0; round < 20; round++) {
                const OpenSlave device(*slave, ModeRead);
                HANDLE event = nullptr;
                uint8_t port = 0;
                EXPECT_EQ(device->EventGetHandle(EvtDeviceRemoved, event), Success);
                EXPECT_EQ(device.module<DaqDioModule>()->DiReadPort(0, 1, &port), Success);
                EXPECT_EQ(port, slave->id);
            }
        });
    }
}

} // namespace
