// Remote digital inputs and outputs.
#include "kvx_functions.h"
#include "tests/ethercat/remote.h"
#include "tests/support/heard_events.h"

namespace {

using sim::ethercat::DigitalLines;
using testing::ElementsAre;

class RemoteDigital : public Remote {
protected:
    // All that have digital lines
    std::vector<DigitalLines*> hangAll()
    {
        std::vector<DigitalLines*> slaves;
        for (const sim::ethercat::Product& product : sim::ethercat::products()) {
            if (auto* const slave = dynamic_cast<DigitalLines*>(&hang(product.id))) {
                slaves.push_back(slave);
            }
        }
        return slaves;
    }
};

TEST_F(RemoteDigital, InputsReadTheirTerminals)
{
    for (DigitalLines* const slave : hangAll()) {
        const auto lines = int32_t(slave->model().inputs.lines);
        if (lines == 0) {
            continue;
        }
        SCOPED_TRACE(slave->product.name);
        const Control inputs(CtrlInstantDi, *slave);
        ASSERT_EQ(inputs.selected, Success);
        EXPECT_EQ(TDioFeatures_getChannelCountMax(TDioCtrlBase_getFeatures(inputs)), lines);
        for (int32_t line = 0; line < lines; line++) {
            slave->setInputs(1u << line);
            uint8_t ports[2] = {};
            EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 0, TDioCtrlBase_getPortCount(inputs), ports), Success);
            EXPECT_EQ(ports[0] | ports[1] << 8, 1 << line);
        }
    }
}

TEST_F(RemoteDigital, OutputsDriveTheirTerminals)
{
    for (const DigitalLines* const slave : hangAll()) {
        const auto lines = int32_t(slave->model().outputs.lines);
        if (lines == 0) {
            continue;
        }
        SCOPED_TRACE(slave->product.name);
        const Control outputs(CtrlInstantDo, *slave);
        ASSERT_EQ(outputs.selected, Success);
        const int32_t count = TDioCtrlBase_getPortCount(outputs);
        EXPECT_EQ(TDioFeatures_getChannelCountMax(TDioCtrlBase_getFeatures(outputs)), lines);
        uint8_t ports[2] = {0x35, 0x4A};
        uint32_t expected = 0x4A35 & ((1u << lines) - 1);
        EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 0, count, ports), Success);
        EXPECT_EQ(slave->outputs(), expected);
        EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, count - 1, (lines - 1) % 8, 0xFF), Success);
        EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 0, 0, 0), Success);
        expected ^= 1u << (lines - 1) | 1;
        EXPECT_EQ(slave->outputs(), expected);
        uint8_t back[2] = {};
        EXPECT_EQ(TInstantDoCtrl_ReadAny(outputs, 0, count, back), Success);
        EXPECT_EQ(uint32_t(back[0] | back[1] << 8), expected);
    }
}

TEST_F(RemoteDigital, ReadsWrapAndInvertByPort)
{
    DigitalLines& slave = hang<DigitalLines>(ProductLumo369);
    slave.setInputs(0x2211);
    const OpenSlave device(slave);
    DaqDioModule& lines = *device.module<DaqDioModule>();
    EXPECT_EQ(writeProperty(lines, CFG_DiInversePorts, uint8_t(1)), ErrorBufferTooSmall);
    EXPECT_EQ(writeProperty(lines, CFG_DiInversePorts, uint16_t(0xF00F)), Success);
    uint8_t ports[3] = {};
    m_master.takeRequests();
    EXPECT_EQ(lines.DiReadPort(3, 5, ports), WarningParamOutOfRange);
    EXPECT_THAT(ports, ElementsAre(0xD2, 0x1E, 0));
    EXPECT_EQ(m_master.takeRequests(), (Requests{{0x6103, 1}}));
    EXPECT_EQ(lines.DoReadPort(0, 1, ports), ErrorFuncNotSpted);
    EXPECT_EQ(lines.WdtExec(DaqDioModule::WdtStart), ErrorFuncNotSpted);
    EXPECT_EQ(askForSize(lines, CFG_NoiseFilterEnabledChannels), ErrorPropNotSpted);
    EXPECT_EQ(writeProperty(lines, CFG_NoiseFilterOverallBlockTime, 1.0), ErrorFuncNotSpted);
    slave.misreportLengths(-1);
    EXPECT_EQ(lines.DiReadPort(0, 1, ports), ErrorDataLenExceedLimit);
}

TEST_F(RemoteDigital, WritesWrapAndKeepTheOtherPort)
{
    const DigitalLines& slave = hang<DigitalLines>(ProductBrix385);
    const OpenSlave device(slave);
    DaqDioModule& lines = *device.module<DaqDioModule>();
    uint8_t ports[] = {0x12, 0x34};
    EXPECT_EQ(lines.DoWritePort(1, 2, ports), Success);
    EXPECT_EQ(slave.outputs(), 0x1234u);
    EXPECT_EQ(lines.DoWritePort(0, 1, ports), Success);
    EXPECT_EQ(slave.outputs(), 0x1212u);
    EXPECT_EQ(writeProperty(lines, CFG_DeviceWdtDoEnabled, 1), ErrorPropNotSpted);
}

TEST_F(RemoteDigital, WrongWritesSendNothing)
{
    const Slave& slave = hang(ProductLumo391);
    const OpenSlave writer(slave);
    const OpenSlave reader(slave, ModeRead);
    m_master.takeRequests();
    uint8_t port = 1;
    DaqDioModule* lines = writer.module<DaqDioModule>();
    EXPECT_EQ(lines->DoWritePort(0, 0, &port), Success);
    EXPECT_EQ(lines->DoWritePort(1, 1, &port), ErrorParamOutOfRange);
    EXPECT_EQ(lines->DoWriteBit(0, 4, 1), ErrorParamOutOfRange);
    EXPECT_EQ(lines->WdtExec(DaqDioModule::WdtFeed), ErrorPropNotSpted);
    EXPECT_EQ(writeProperty(*lines, CFG_NoiseFilterOverallBlockTime, 1.0f), ErrorBufferTooSmall);
    EXPECT_EQ(writeProperty(*lines, CFG_DoReflectWdtFeedInterval, 1.0f), ErrorBufferTooSmall);
    lines = reader.module<DaqDioModule>();
    EXPECT_EQ(lines->DoWritePort(0, 2, &port), ErrorParamOutOfRange);
    EXPECT_EQ(lines->DoWritePort(0, 1, &port), ErrorPrivilegeNotHeld);
    EXPECT_EQ(lines->DoWriteBit(0, 0, 1), ErrorPrivilegeNotHeld);
    EXPECT_EQ(lines->WdtExec(DaqDioModule::WdtStop), ErrorPrivilegeNotHeld);
    EXPECT_EQ(m_master.takeRequests(), Requests());
}

TEST_F(RemoteDigital, TheFilterHoldsAChangeBack)
{
    DigitalLines& slave = hang<DigitalLines>(ProductLumo391);
    const Control inputs(CtrlInstantDi, slave);
    auto* const filter = itemOf<NosFltChannelImpl>(TInstantDiCtrl_getNoiseFilter(inputs), 0);
    EXPECT_EQ(TInstantDiCtrl_setNoiseFilterBlockTime(inputs, 5000), WarningPropValueOutOfRange);
    EXPECT_EQ(TInstantDiCtrl_getNoiseFilterBlockTime(inputs), 3276.8);
    EXPECT_EQ(TInstantDiCtrl_setNoiseFilterBlockTime(inputs, 2), Success);
    EXPECT_EQ(TInstantDiCtrl_getNoiseFilterBlockTime(inputs), 1.6);
    EXPECT_EQ(TNosFltChannel_setEnabled(filter, true), Success);
    const auto readAfter = [&](uint64_t microseconds) {
        m_kernel.advance(microseconds);
        uint8_t port = 0xFF;
        EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 0, 1, &port), Success);
        return port;
    };
    slave.setInputs(3);
    EXPECT_EQ(readAfter(1599), 0);
    EXPECT_EQ(readAfter(1), 3);

    const OpenSlave another(slave, ModeRead);
    EXPECT_THAT(readList<uint8_t>(*another.module<DaqDioModule>(), CFG_NoiseFilterEnabledChannels),
                ElementsAre(1, 0));
    EXPECT_EQ(TNosFltChannel_setEnabled(filter, false), Success);
    slave.setInputs(1);
    EXPECT_EQ(readAfter(0), 1);
}

TEST_F(RemoteDigital, OutputsGoToTheirSafeStateWhenTheBusFallsSilent)
{
    DigitalLines& slave = hang<DigitalLines>(ProductLumo391);
    const Control outputs(CtrlInstantDo, slave);
    void* const handle = TDaqCtrlBase_getModule(outputs);
    DaqModule& lines = *static_cast<DaqModule*>(handle);
    const auto afterSilence = [&](uint64_t microseconds) {
        slave.setStatus(SLAVE_WORKING_STATUS_STOP);
        m_kernel.advance(microseconds);
        const uint32_t levels = slave.outputs();
        slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
        return levels;
    };
    uint8_t port = 0b0101;
    TInstantDoCtrl_WriteAny(outputs, 0, 1, &port);
    EXPECT_EQ(readProperty<double>(lines, CFG_DoReflectWdtFeedInterval), 100);
    EXPECT_EQ(writeProperty(lines, CFG_DoReflectWdtFeedInterval, 0.05), Success);
    EXPECT_EQ(slave.watchdogTime(), 1) << "0 would turn it off";
    EXPECT_EQ(writeProperty(lines, CFG_DoReflectWdtFeedInterval, 2.5), Success);
    EXPECT_EQ(readProperty<double>(lines, CFG_DoReflectWdtFeedInterval), 2.5);
    EXPECT_EQ(writeProperty(lines, CFG_DoReflectWdtLockValue, uint8_t(0b1010)), Success);
    EXPECT_EQ(readProperty<uint8_t>(lines, CFG_DoReflectWdtLockValue), 0b1010);
    for (const double refused : {6553.6, -1.0, double(NAN)}) { // cut to 16 bits, the first would turn it off
        EXPECT_EQ(writeProperty(lines, CFG_DoReflectWdtFeedInterval, refused), ErrorPropValueOutOfRange);
    }

    EXPECT_EQ(KvxDoReflectWdtLockStart(handle), Success);
    EXPECT_EQ(afterSilence(2499), 0b0101u);
    EXPECT_EQ(afterSilence(2500), 0b1010u);
    EXPECT_EQ(writeProperty(lines, CFG_DeviceWdtDoEnabled, std::array<uint8_t, 2>{0, 1}), Success);
    EXPECT_THAT(readList<uint8_t>(lines, CFG_DeviceWdtDoEnabled), ElementsAre(0, 1, 1, 1));
    EXPECT_EQ(afterSilence(2500), 0b1011u);
    EXPECT_EQ(KvxDoReflectWdtLockStop(handle), Success);
    EXPECT_EQ(afterSilence(2500), 0b0101u);
}

TEST_F(RemoteDigital, ASlaveThatWasAwayIsAskedForItsSettings)
{
    Slave& slave = hang(ProductLumo391);
    slave.setEntry(channelObject(3), 2, 1);
    slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    const Control inputs(CtrlInstantDi, slave);
    ASSERT_EQ(inputs.selected, Success);
    DaqModule& lines = *static_cast<DaqModule*>(TDaqCtrlBase_getModule(inputs));
    EXPECT_EQ(askForSize(lines, CFG_DoReflectWdtFeedInterval), ErrorDeviceNotExist);
    slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
    EXPECT_EQ(readProperty<double>(lines, CFG_DoReflectWdtFeedInterval), 100);
    EXPECT_EQ(readProperty<uint8_t>(lines, CFG_DoReflectWdtLockValue), 0b1000);

    uint8_t port;
    slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 0, 1, &port), ErrorDeviceNotExist);
    slave.setEntry(channelObject(3), 2, 0);
    slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
    EXPECT_EQ(readProperty<uint8_t>(lines, CFG_DoReflectWdtLockValue), 0);
}

// However a slave writes "true".
TEST_F(RemoteDigital, AFlagIsSetWhenItIsNot0)
{
    Slave& slave = hang(ProductLumo391);
    slave.setEntry(channelObject(1), 2, 0xFF);
    const Control inputs(CtrlInstantDi, slave);
    ASSERT_EQ(inputs.selected, Success);
    DaqModule& lines = *static_cast<DaqModule*>(TDaqCtrlBase_getModule(inputs));
    EXPECT_EQ(readProperty<uint8_t>(lines, CFG_DoReflectWdtLockValue), 0b0010);
}

// It has its outputs at other places of the image.
TEST_F(RemoteDigital, ASparePartOfTheOtherBuildServesOnceItIsBack)
{
    Slave* slave = &hang(ProductLumo373);
    const sim::ethercat::Product& newer = slave->product;
    HeardEvents<DeviceEventArgs> heard;
    const Control outputs(CtrlInstantDo, *slave);
    heard.listen(outputs, EvtDeviceRemoved);
    heard.listen(outputs, EvtDeviceReconnected);
    for (const sim::ethercat::Product* const spare : {&sim::ethercat::kOlder373, &newer}) {
        slave->setStatus(SLAVE_WORKING_STATUS_REMOVED);
        EXPECT_EQ(heard.next().Id, EvtDeviceRemoved);
        slave = &m_master.replace(*slave, *spare);
        EXPECT_EQ(heard.next().Id, EvtDeviceReconnected);
        EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 0, 2, 1), Success);
        EXPECT_EQ(slave->as<DigitalLines>().outputs(), 4u);
    }
}

} // namespace
