// Remote up/down counters and the absolute encoder.
#include "tests/ethercat/remote.h"

namespace {

using sim::ethercat::EncoderInput;
using sim::ethercat::UpDownCounters;
using testing::ElementsAre;

using RemoteCounters = Remote;

constexpr uint64_t kSecond = 1'000'000;

void startAll(const Control& counters, int32_t count)
{
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(counters, 0), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(counters, count), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(counters, true), Success);
}

TEST_F(RemoteCounters, CountFromTheirStartAndToTheirIndex)
{
    for (const ProductId product : {ProductBrix312, ProductLumo312}) {
        UpDownCounters& slave = hang<UpDownCounters>(product);
        slave.feed(0, 1000);
        slave.feed(1, -50);
        m_kernel.advance(kSecond);
        const Control counters(CtrlUdCounter, slave);
        auto* const second = itemOf<UdChannelImpl>(TUdCounterCtrl_getChannels(counters), 1);
        EXPECT_EQ(TUdChannel_setCountingType(second, TwoPulse), ErrorPropValueNotSpted);
        EXPECT_EQ(TUdChannel_setCountingType(second, PulseDirection), Success);
        EXPECT_EQ(TUdChannel_getCountingType(second), PulseDirection);
        EXPECT_EQ(TUdChannel_setResetTimesByIndex(second, 2), ErrorPropValueOutOfRange);
        EXPECT_EQ(TUdChannel_setResetTimesByIndex(second, 1), Success);
        const auto counts = [&] {
            std::array<int32_t, 2> values = {};
            EXPECT_EQ(TUdCounterCtrl_Read(counters, 2, reinterpret_cast<uint32_t*>(values.data())), Success);
            return values;
        };
        startAll(counters, 2);
        m_kernel.advance(kSecond);
        EXPECT_THAT(counts(), ElementsAre(4000, -50));
        slave.pulseIndex(0);
        slave.pulseIndex(1);
        EXPECT_THAT(counts(), ElementsAre(4000, 0));
        EXPECT_EQ(TUdCounterCtrl_ValueReset(counters), Success);
        EXPECT_THAT(counts(), ElementsAre(0, 0));
    }
}

TEST_F(RemoteCounters, MeasureWhatGetsThroughTheirFilters)
{
    UpDownCounters& slave = hang<UpDownCounters>(ProductLumo312);
    slave.feed(0, 100'000);
    slave.feed(1, 200'000);
    const Control meter(CtrlFreqMeter, slave);
    startAll(meter, 2);
    double frequencies[2];
    EXPECT_EQ(TFreqMeterCtrl_Read(meter, 2, frequencies), Success);
    EXPECT_THAT(frequencies, ElementsAre(100'000, 200'000));

    DaqModule& module = *static_cast<DaqModule*>(TDaqCtrlBase_getModule(meter));
    EXPECT_EQ(writeProperty(module, CFG_NoiseFilterOverallBlockTime, std::array{0.001, 0.05}),
              WarningPropValueOutOfRange);
    EXPECT_EQ(writeProperty(module, CFG_NoiseFilterOverallBlockTime, std::array{0.05, 0.001}), Success);
    EXPECT_THAT(readList<double>(module, CFG_NoiseFilterOverallBlockTime), ElementsAre(0.0384, 0.001));
    EXPECT_EQ(writeProperty(module, CFG_NoiseFilterEnabledChannels, uint16_t(0x0101)), Success);
    EXPECT_EQ(TFreqMeterCtrl_Read(meter, 2, frequencies), Success);
    EXPECT_THAT(frequencies, ElementsAre(0, 200'000));
    const OpenSlave another(slave);
    EXPECT_THAT(readList<double>(*another.module<DaqCtModule>(), CFG_NoiseFilterOverallBlockTime),
                ElementsAre(0.0384, 0.0006));
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(meter, 0.0036), Success);
    EXPECT_EQ(TFreqMeterCtrl_Read(meter, 2, frequencies), Success);
    EXPECT_THAT(frequencies, ElementsAre(100'000, 0));
}

TEST_F(RemoteCounters, ThatWereAwayAtTheOpenKeepTheirFiltersOn)
{
    Slave& slave = hang(ProductLumo312);
    slave.setEntry(channelObject(0), 8, 5);
    slave.setStatus(SLAVE_WORKING_STATUS_STOP);
    const Control meter(CtrlFreqMeter, slave);
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(meter, 0.0006), ErrorDeviceCommunicationFailed);
    slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(meter, 0.0006), Success);
    EXPECT_EQ(slave.entry(channelObject(0), 8), 2u);
}

// A control does not write what the module claims to have already.
TEST_F(RemoteCounters, ThatReturnWithoutTheirFilterCanBeGivenItAgain)
{
    Slave& slave = hang(ProductLumo312);
    const Control meter(CtrlFreqMeter, slave);
    auto* const channel = itemOf<FmChannelImpl>(TFreqMeterCtrl_getChannels(meter), 0);
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(meter, 0.0036), Success);
    EXPECT_EQ(TFmChannel_setNoiseFiltered(channel, true), Success);
    startAll(meter, 1);
    double frequency;
    slave.setStatus(SLAVE_WORKING_STATUS_STOP);
    EXPECT_EQ(TFreqMeterCtrl_Read(meter, 1, &frequency), ErrorDeviceCommunicationFailed);
    slave.setEntry(channelObject(0), 8, 0);
    slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
    EXPECT_EQ(TFmChannel_setNoiseFiltered(channel, true), Success);
    EXPECT_EQ(slave.entry(channelObject(0), 8), 5u);
}

TEST_F(RemoteCounters, AnswerWrongCalls)
{
    UpDownCounters& slave = hang<UpDownCounters>(ProductLumo312);
    slave.feed(0, 7);
    const OpenSlave device(slave);
    DaqCtModule* counters = device.module<DaqCtModule>();
    double frequencies[2] = {};
    uint32_t words[2];
    EXPECT_EQ(counters->FmRead(3, 3, frequencies), WarningParamOutOfRange);
    EXPECT_THAT(frequencies, ElementsAre(0, 7));
    EXPECT_EQ(counters->CtStart(2, 1), ErrorParamOutOfRange);
    EXPECT_EQ(counters->CtRead(0, 1, words, nullptr), ErrorFuncNotSpted);
    EXPECT_EQ(counters->AbsCtRead(0, 1, words), ErrorPropNotSpted);
    EXPECT_EQ(askForSize(*counters, CFG_AbsLatchedValueofCounters), ErrorPropNotSpted);
    EXPECT_EQ(writeProperty(*counters, CFG_UdInitialValueOfCounters, 0.0), ErrorPropReadOnly);
    slave.hangInPreset();
    EXPECT_EQ(counters->UdStart(1, 2, 0), ErrorDeviceIoTimeOut);
    m_master.refuse(IOCTL_VXECAT_GET_INPUT_PROCESS_DATA);
    EXPECT_EQ(ECAT_CTR_ResetCounter(nullptr, slave.id, ProductLumo312, 0), ERR_INTERNAL_FAILED);

    const OpenSlave reader(slave, ModeRead);
    counters = reader.module<DaqCtModule>();
    EXPECT_EQ(counters->UdStart(0, 1, 0), ErrorPrivilegeNotHeld);
    EXPECT_EQ(counters->UdResetValue(0, 1), ErrorPrivilegeNotHeld);
    EXPECT_EQ(counters->CtReset(0, 1), ErrorPrivilegeNotHeld);

    const OpenSlave without(hang(ProductLumo334));
    counters = without.module<DaqCtModule>();
    EXPECT_EQ(counters->UdRead(0, 1, words), ErrorFuncNotSpted);
    EXPECT_EQ(counters->FmStart(0, 0), ErrorParamOutOfRange);
    EXPECT_EQ(askForSize(*counters, CFG_NoiseFilterOverallBlockTime), ErrorPropNotSpted);
    EXPECT_EQ(askForSize(*counters, CFG_UdCountingTypeOfCounters), ErrorFuncNotSpted);
}

class RemoteEncoder : public Remote {
protected:
    RemoteEncoder() { startAll(m_control, 1); }

    uint32_t position()
    {
        uint32_t value = 0;
        EXPECT_EQ(TAbsCounterCtrl_Read(m_control, 1, &value), Success);
        return value;
    }

    EncoderInput& m_slave = hang<EncoderInput>(ProductLumo327);
    const Control m_control{CtrlAbsCounter, m_slave};
    AbsChannelImpl* const m_channel = itemOf<AbsChannelImpl>(TAbsCounterCtrl_getChannels(m_control), 0);
};

TEST_F(RemoteEncoder, ReadsItsPositionOrTheValueForErrors)
{
    m_slave.send(0b1101);
    EXPECT_EQ(position(), 0b1101u);
    EXPECT_EQ(TAbsChannel_setCodingType(m_channel, GrayCode), Success);
    EXPECT_EQ(position(), 0b1001u);
    EXPECT_EQ(TAbsChannel_setBaudrate(m_channel, Baudrate(115'200)), ErrorPropValueNotSpted);
    EXPECT_EQ(TAbsChannel_setBaudrate(m_channel, Baudrate500KHz), Success);
    EXPECT_EQ(TAbsChannel_getBaudrate(m_channel), Baudrate500KHz);
    EXPECT_EQ(TAbsChannel_setErrorRetType(m_channel, Current), ErrorPropValueNotSpted);
    EXPECT_EQ(TAbsChannel_setErrorRetValue(m_channel, -1), Success);

    m_slave.send(5, 2);
    EXPECT_EQ(position(), UINT32_MAX);
    uint32_t status = 0;
    EXPECT_EQ(TAbsCounterCtrl_StatusRead(m_control, 1, &status), Success);
    EXPECT_EQ(status, 2u);
}

TEST_F(RemoteEncoder, TellsWhenItsModuleCannotBeRead)
{
    EXPECT_EQ(TAbsChannel_setErrorRetValue(m_channel, 77), Success);
    const auto failedRead = [&] {
        uint32_t value = 0;
        const ErrorCode result = TAbsCounterCtrl_Read(m_control, 1, &value);
        EXPECT_EQ(value, 77u);
        return result;
    };
    m_slave.misreportLengths(1);
    EXPECT_EQ(failedRead(), ErrorDeviceCommunicationFailed);
    DaqModule& module = *static_cast<DaqModule*>(TDaqCtrlBase_getModule(m_control));
    EXPECT_EQ(askForSize(module, CFG_AbsLatchedValueofCounters), ErrorDataLenExceedLimit);
    m_slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    EXPECT_EQ(failedRead(), ErrorDeviceNotExist);
}

TEST_F(RemoteEncoder, LatchesAtTheChosenEdge)
{
    for (const auto& [edge, latched] : {std::pair(RisingEdge, 100), {FallingEdge, 200}}) {
        EXPECT_EQ(TAbsChannel_setLatchSigEdge(m_channel, edge), Success);
        EXPECT_EQ(TAbsChannel_getLatchSigEdge(m_channel), edge);
        m_slave.send(100);
        m_slave.setLatchInput(true);
        m_slave.send(200);
        m_slave.setLatchInput(false);
        EXPECT_EQ(TAbsChannel_getLatchedValue(m_channel), latched);
    }
}

TEST_F(RemoteEncoder, ComparesWithOneValueAtATime)
{
    const auto outputsAt = [&](uint32_t position) {
        m_slave.send(position);
        return std::array{m_slave.comparatorOutput(0), m_slave.comparatorOutput(1)};
    };
    EXPECT_EQ(TAbsChannel_setCompareValue0(m_channel, 0x1000000), Success);
    EXPECT_EQ(TAbsChannel_setCompareValue1(m_channel, 0x2000000), Success);
    EXPECT_EQ(TAbsChannel_getCompareValue0(m_channel), 0x1000000);
    EXPECT_EQ(TAbsChannel_setCompare0Enabled(m_channel, true), Success);
    EXPECT_THAT(outputsAt(0xFFFFFF), ElementsAre(false, false));
    EXPECT_THAT(outputsAt(0x2000000), ElementsAre(true, false));
    EXPECT_EQ(TAbsChannel_setCompare1Enabled(m_channel, true), Success);
    EXPECT_FALSE(TAbsChannel_getCompare0Enabled(m_channel));
    EXPECT_THAT(outputsAt(0x2000000), ElementsAre(false, true));
    EXPECT_EQ(TAbsChannel_setOutSignal(m_channel, NegativePulse), Success);
    EXPECT_EQ(TAbsChannel_getOutSignal(m_channel), NegativePulse);
    EXPECT_THAT(outputsAt(0x1FFFFFF), ElementsAre(true, true));
}

TEST_F(RemoteEncoder, KeepsItsFilterTimeWhileTheFilterIsOff)
{
    const auto code = [&] { return m_slave.entry(channelObject(0), 9); };
    EXPECT_EQ(TAbsChannel_setNoiseFiltered(m_channel, true), Success);
    EXPECT_EQ(code(), 1u);
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(m_control, 1), WarningPropValueOutOfRange);
    EXPECT_EQ(TCntrCtrlBase_getNoiseFilterBlockTime(m_control), 0.0384);
    EXPECT_EQ(TAbsChannel_setNoiseFiltered(m_channel, false), Success);
    EXPECT_FALSE(TAbsChannel_getNoiseFiltered(m_channel));
    EXPECT_EQ(code(), 0u);
    EXPECT_FALSE(ZelFailed(TAbsChannel_setNoiseFiltered(m_channel, true)));
    EXPECT_EQ(code(), 12u);
}

} // namespace
