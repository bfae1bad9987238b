// Devices as a whole, through the C functions, on simulated cards and USB modules with their real drivers.
#include "sim/kernel.h"
#include "tests/support/log.h"
#include "tests/support/mock_modules.h"
#include "tests/support/select_fake.h"

namespace {

using testing::NiceMock;

// What a device's handlers heard, and from whom.
using Heard = std::pair<void*, EventId>;

void hear(void* sender, void* arguments, void* log)
{
    static_cast<Log<Heard>*>(log)->add({sender, static_cast<DeviceEventArgs*>(arguments)->Id});
}

constexpr DeviceInformation select(const sim::Card& card, AccessMode mode = ModeWrite)
{
    return {card.number, mode, 0, L""};
}

class DeviceControl : public testing::Test {
protected:
    ~DeviceControl() override { TDaqCtrlBase_Dispose(m_inputs); }

    sim::Kernel m_kernel;
    DaqCtrlBaseImpl* m_inputs = TDaqCtrlBase_Create(CtrlInstantAi);
};

TEST_F(DeviceControl, HearsThatItsModuleIsUnpluggedAndBack)
{
    sim::Card& card = m_kernel.plugIn(ProductRV862);
    const DeviceInformation device = select(card);
    Log<Heard> heard;
    double volts = 0;
    TDaqCtrlBase_addEventHandler(m_inputs, EvtDeviceRemoved, hear, &heard);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_inputs, &device), Success);
    TDaqCtrlBase_addEventHandler(m_inputs, EvtDeviceReconnected, hear, &heard);
    for (int i = 0; i < 2; i++) {
        card.unplug();
        ASSERT_EQ(heard.next(), Heard(m_inputs, EvtDeviceRemoved));
        EXPECT_TRUE(ZelFailed(TInstantAiCtrl_ReadAny(m_inputs, 0, 1, nullptr, &volts)));
        card.replug();
        ASSERT_EQ(heard.next(), Heard(m_inputs, EvtDeviceReconnected));
        EXPECT_EQ(TInstantAiCtrl_ReadAny(m_inputs, 0, 1, nullptr, &volts), Success);
    }
}

TEST_F(DeviceControl, MayEndWhenItsModuleIsUnplugged)
{
    sim::Card& card = m_kernel.plugIn(ProductRV862);
    const DeviceInformation device = select(card);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_inputs, &device), Success);
    Log<Heard> heard;
    const auto dispose = [](void* sender, void*, void*) {
        TDaqCtrlBase_Dispose(static_cast<DaqCtrlBaseImpl*>(sender));
    };
    TDaqCtrlBase_addEventHandler(m_inputs, EvtDeviceRemoved, dispose, nullptr);
    TDaqCtrlBase_addEventHandler(m_inputs, EvtDeviceRemoved, hear, &heard);
    DeviceCtrlImpl* const other = TDeviceCtrl_Create(card.number, nullptr, ModeRead);
    TDeviceCtrl_addEventHandler(other, EvtDeviceRemoved, hear, &heard);
    card.unplug();
    EXPECT_EQ(heard.next(), Heard(other, EvtDeviceRemoved));
    TDeviceCtrl_Dispose(other);
    m_inputs = nullptr;
}

TEST_F(DeviceControl, IsFoundByTheDescriptionThatItWasGiven)
{
    sim::Card& card = m_kernel.plugIn(ProductKX679);
    const wchar_t name[] = L"Prüfstand \"3\", 电压";
    DeviceCtrlImpl* device = TDeviceCtrl_Create(card.number, nullptr, ModeWrite);
    ASSERT_TRUE(device);
    EXPECT_EQ(TDeviceCtrl_setDescription(device, 65, name), ErrorDataLenExceedLimit);
    EXPECT_EQ(TDeviceCtrl_setDescription(device, 5, L""), ErrorBufferIsNull);
    EXPECT_EQ(TDeviceCtrl_setDescription(device, std::size(name) - 1, name), Success);
    TDeviceCtrl_Dispose(device);

    device = TDeviceCtrl_Create(-1, name, ModeRead);
    ASSERT_TRUE(device);
    wchar_t text[MAX_DEVICE_DESC_LEN];
    EXPECT_EQ(TDeviceCtrl_getDescription(device, MAX_DEVICE_DESC_LEN, text), Success);
    EXPECT_STREQ(text, name);
    EXPECT_EQ(TDeviceCtrl_setLocateEnabled(device, 1), ErrorPrivilegeNotHeld);
    TDeviceCtrl_Dispose(device);
    EXPECT_FALSE(TDeviceCtrl_Create(-1, L"", ModeRead));
}

TEST_F(DeviceControl, IsToldFromOthersOfItsNameByItsNumber)
{
    std::vector<int32_t> numbers;
    for (const ProductId product : {ProductKX679, ProductKX679, ProductKODA238, ProductKODA238}) {
        numbers.push_back(m_kernel.plugIn(product).number);
    }
    for (const int32_t module : {numbers[2], numbers[3]}) {
        ASSERT_EQ(KvxFusionDeviceCreate(1, &module, &numbers.emplace_back()), Success);
    }
    for (int i = 0; i < 2; i++) {
        numbers.push_back(m_kernel.hangOnBus(ProductLumo334).number);
    }
    UpdateDeviceFieldADB(-1, DFN_DESC, "Boiler");
    for (const int32_t number : numbers) {
        const DeviceInformation device = {number, ModeWrite, 0, L"Boiler"};
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_inputs, &device), Success);
        DeviceInformation selected;
        TDaqCtrlBase_getSelectedDevice(m_inputs, &selected);
        EXPECT_EQ(selected.DeviceNumber, number);
        DeviceCtrlImpl* const own = TDeviceCtrl_Create(number, L"Boiler", ModeRead);
        EXPECT_EQ(TDeviceCtrl_getDeviceNumber(own), number);
        TDeviceCtrl_Dispose(own);
    }
}

TEST_F(DeviceControl, HasNoDeviceUntilOneIsSelected)
{
    DeviceCtrlImpl* const device = TDaqCtrlBase_getDevice(m_inputs);
    wchar_t text[5];
    EXPECT_EQ(TDeviceCtrl_getDeviceNumber(device), -1);
    EXPECT_EQ(TDeviceCtrl_getDescription(device, 5, text), ErrorBufferTooSmall);
    EXPECT_EQ(std::wstring(text, 5), L"No De");
    EXPECT_EQ(TDeviceCtrl_getBaseAddresses(device), nullptr);
    EXPECT_EQ(TDeviceCtrl_getSupportedScenarios(device), 0);
    EXPECT_EQ(TDeviceCtrl_Refresh(device), ErrorFuncNotInited);
    TDeviceCtrl_Dispose(device); // it belongs to the control
    EXPECT_EQ(TDeviceCtrl_getAccessMode(device), ModeRead);
}

TEST_F(DeviceControl, TellsWhatTheDeviceCanDo)
{
    NiceMock<MockAi> ai;
    NiceMock<MockDio> dio;
    NiceMock<MockCounter> counters;
    FakeDevice device;
    device.modules = {{{DaqAi, 0}, &ai}, {{DaqDio, 0}, &dio}, {{DaqCounter, 1}, &counters}};
    ai.set(CFG_FeatureChannelNumberMax, 7);
    ai.set(CFG_FeatureConvertClockSources, SignalInternalClock);
    dio.set<uint8_t>(CFG_FeaturePortsType, InputPort, InputPort);
    dio.set(CFG_FeatureDoConvertClockSources, SignalInternalClock);
    counters.set(CFG_FeatureChannelNumberMax, 1);
    counters.set(CFG_FeatureCapabilitiesOfCounter0, CapNone, CapEventCounter, CapAbsCounter);
    counters.set(CFG_FeatureCapabilitiesOfCounter1, CounterCapability(1), CapFreqMeter, CapBfdUdCounter);

    ASSERT_EQ(selectFake(m_inputs, device), Success);
    EXPECT_EQ(TDeviceCtrl_getSupportedScenarios(TDaqCtrlBase_getDevice(m_inputs)),
              CtrlInstantAi | CtrlWaveformAi | CtrlInstantDi | CtrlBufferedDo | CtrlEventCounter |
                  CtrlFreqMeter | CtrlBfdUdCounter);
    TDaqCtrlBase_Cleanup(m_inputs);
}

TEST_F(DeviceControl, HasSettingsOfItsHardware)
{
    const DeviceInformation module = select(m_kernel.plugIn(ProductRV862));
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_inputs, &module), Success);
    DeviceCtrlImpl* const device = TDaqCtrlBase_getDevice(m_inputs);
    uint32_t time = 250;
    uint32_t size = sizeof time;
    EXPECT_EQ(TDeviceCtrl_setHwSpecific(device, L"HwSpec.Wdt.Time", size, &time), Success);
    time = 0;
    EXPECT_EQ(TDeviceCtrl_getHwSpecific(device, L"HwSpec.Wdt.Time", &size, &time), Success);
    EXPECT_EQ(time, 250u);
    EXPECT_EQ(TDeviceCtrl_getHwSpecific(device, L"HwSpec.Wdt.time", &size, &time), ErrorPropNotSpted);
    EXPECT_EQ(TDeviceCtrl_setHwSpecific(device, nullptr, size, &time), ErrorPropNotSpted);
}

} // namespace
