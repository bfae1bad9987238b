// What only the analog inputs of the KX-970 do.
#include <gmock/gmock.h>

#include "tests/analog_input/open_inputs.h"

using testing::ElementsAre;

namespace {

// The generator behind the bridge at 0x170, as far as it turns registers into clocks.
class ClockGenerator {
public:
    explicit ClockGenerator(sim::Card& card)
    {
        card.registers.onWrite(kBridge, [this](uint32_t command) {
            const uint32_t address = command >> 8 & 0xFF;
            if ((command >> 24 & 1) == 0) {
                return;
            }
            if ((command >> 23 & 1) != 0) {
                m_registers[address] = uint8_t(command);
            }
            m_answer = (command & 0x7FFFFF00) | m_registers[address];
        });
        card.registers.onRead(kBridge, [this] { return m_answer; });
    }

    double frequency(uint32_t output) const
    {
        const uint32_t r = 1u << (m_registers[31 + output] >> 2 & 7);
        return 10e6 * ratio(97) / ratio(53 + 11 * output) / r;
    }

    // In parts of a period
    double phase(uint32_t output) const
    {
        const uint32_t steps = m_registers[107 + 4 * output] | m_registers[108 + 4 * output] << 8;
        return steps / ratio(53 + 11 * output) / 128;
    }

    bool running() const { return m_registers[230] == 0; }

private:
    static constexpr uint32_t kBridge = 0x170;

    double ratio(uint32_t first) const
    {
        const uint8_t* at = m_registers + first;
        const double p1 = at[0] | at[1] << 8 | (at[2] & 3) << 16;
        const double p2 = at[2] >> 2 | at[3] << 6 | at[4] << 14 | at[5] << 22;
        const double p3 = at[6] | at[7] << 8 | at[8] << 16 | (at[9] & 0x3F) << 24;
        return (p1 * p3 + p2 + 512 * p3) / (128 * p3);
    }

    uint8_t m_registers[256] = {};
    uint32_t m_answer = 0;
};

class Kx970 : public testing::Test, protected OpenInputs {
protected:
    Kx970()
        : OpenInputs(ProductKX970)
    {
    }

    double read(uint32_t channel)
    {
        double value = NAN;
        EXPECT_EQ(m_inputs.ReadSamples(channel, 1, nullptr, &value), Success);
        return value;
    }

    // What the card does with a channel that gets too much voltage.
    void protect(uint32_t channel, bool stays)
    {
        m_card.block.set<uint8_t>(0x118 + channel, 0);
        m_card.registers.set(0x138, stays ? 1u << channel : 0u);
        if (stays) {
            m_card.answer(IOCTL_AI_SET_CH, [](const sim::Request&) { return 0; });
        }
    }
};

TEST_F(Kx970, BaseClock)
{
    ClockGenerator generator(m_card);
    read(0); // after which the clocks have to be set anew
    const struct {
        double asked;
        double rate;
        ErrorCode result = Success;
    } cases[] = {
        {100e6, 100e6},   {61.44e6, 61.44e6}, {1e6, 1e6},
        {33.3e6, 33.3e6}, {5e6, 5e6},         {200e6, 100e6, WarningPropValueOutOfRange},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.asked);
        EXPECT_EQ(set(CFG_BaseClockRate, row.asked), row.result);
        EXPECT_NEAR(get<double>(CFG_BaseClockRate), row.rate, row.rate * 3e-5);
        EXPECT_EQ(get<double>(CFG_FeatureTimestampResolution), 1 / get<double>(CFG_BaseClockRate));
        ASSERT_EQ(prepare(), Success);
        EXPECT_TRUE(generator.running());
        for (uint32_t output = 0; output < 4; output++) {
            EXPECT_NEAR(generator.frequency(output), get<double>(CFG_BaseClockRate), 1e-3);
        }
    }
}

// Fast channels get several converters, which take turns.
TEST_F(Kx970, ConvertersTakeTurns)
{
    ClockGenerator generator(m_card);
    read(0); // after which the clocks have to be set anew
    const struct {
        uint32_t channels;
        double asked;
        double rate;
        uint32_t mode; // register
        std::vector<double> phases;
    } cases[] = {
        {1, 50e6, 50e6, 0x10000, {0, 0, 0, 0}},           {1, 75e6, 100e6, 0x10101, {0.75, 0.5, 0.25, 0}},
        {1, 200e6, 200e6, 0x10702, {0.75, 0.5, 0.25, 0}}, {2, 50e6, 50e6, 0x10001, {0, 0, 0, 0}},
        {2, 60e6, 100e6, 0x10602, {0.5, 0.5, 0, 0}},      {3, 50e6, 50e6, 0x10002, {0, 0, 0, 0}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.mode);
        set(CFG_ScanChannelCount, row.channels);
        set(CFG_ConvertClockRatePerChannel, row.asked);
        EXPECT_EQ(get<double>(CFG_ConvertClockRatePerChannel), row.rate);
        ASSERT_EQ(prepare(4096), Success);
        EXPECT_EQ(m_card.registers.get<uint32_t>(0x124), row.mode);
        for (uint32_t output = 0; output < 4; output++) {
            EXPECT_DOUBLE_EQ(generator.phase(output), row.phases[output]);
        }
    }
    read(0);
    EXPECT_EQ(m_card.registers.get<uint32_t>(0x124), 0u);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    EXPECT_EQ(m_card.registers.get<uint32_t>(0x124), 0x10002u);
}

TEST_F(Kx970, ClocksThatDontAnswer)
{
    m_card.registers.onRead(0x170, [] { return 0x80000000; });
    EXPECT_EQ(set(CFG_ConvertClockSource, SignalExternalClock), ErrorPropValueNotSpted);
    EXPECT_EQ(set(CFG_ConvertClockSource, SignalExternalReference), Success);
    EXPECT_EQ(prepare(), ErrorDeviceIoTimeOut);
    EXPECT_EQ(m_inputs.BfdAiStart(), ErrorFuncNotInited);
    double value;
    EXPECT_EQ(m_inputs.ReadSamples(0, 1, nullptr, &value), ErrorDeviceIoTimeOut);
}

TEST_F(Kx970, ATimeoutEndsASequenceAtOnce)
{
    m_card.registers.onRead(0x130, [] { return 0x80000000; }); // the bridge to the converters
    double value;
    EXPECT_EQ(m_inputs.ReadSamples(0, 1, nullptr, &value), ErrorDeviceIoTimeOut);
    EXPECT_EQ(m_card.registers.get<uint32_t>(0x134), 0u); // they stay off
    EXPECT_NE(m_card.registers.get<uint32_t>(0x124), 0u);
}

TEST_F(Kx970, LocksOnToAnOutsideReferenceAtEachPreparation)
{
    uint32_t commands = 0;
    m_card.registers.onWrite(0x170, [&](uint32_t) { commands++; });
    for (SignalDrop source : {SignalInternalClock, SignalExternalReference}) {
        set(CFG_ConvertClockSource, source);
        ASSERT_EQ(prepare(), Success);
        commands = 0;
        ASSERT_EQ(prepare(), Success);
        EXPECT_EQ(commands != 0, source == SignalExternalReference);
    }
    commands = 0;
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    EXPECT_EQ(commands, 0u);
}

TEST(Kx970Models, AReaderKeepsItsOwnMapsOverARefresh)
{
    OpenInputs card(ProductKX970, ModeRead);
    MapFuncPiece always7 = {sizeof always7, 1, 1e10, {7, 0}};
    ASSERT_EQ(card.m_inputs.SetScaleTable(0, sizeof always7, &always7), Success);
    card.m_device->Refresh();
    double value;
    ASSERT_EQ(card.m_inputs.ReadSamples(0, 1, nullptr, &value), Success);
    EXPECT_EQ(value, 7);
}

TEST_F(Kx970, ScansStartAtTheFirstChannel)
{
    EXPECT_EQ(set(CFG_ScanChannelStart, 2u), WarningPropValueConflict);
    EXPECT_EQ(set(CFG_ScanChannelStart, 4u), WarningPropValueOutOfRange);
    EXPECT_EQ(get<uint32_t>(CFG_ScanChannelStart), 0u);
    EXPECT_EQ(set(CFG_ScanChannelCount, 3u, UpdHW), WarningPropValueConflict);
    EXPECT_EQ(get<uint32_t>(CFG_ScanChannelCount), 4u);
    EXPECT_EQ(sent<uint32_t>(0), 0u);
    EXPECT_EQ(sent<uint32_t>(4), 4u);
}

TEST_F(Kx970, FourTriggers)
{
    const struct {
        PropertyId source;
        PropertyId action;
        std::vector<uint32_t> sources;
        std::vector<uint32_t> actions;
    } cases[] = {
        {CFG_TriggerSource,
         CFG_TriggerAction,
         {SignalNone, SignalExternalTrigger0, SignalAnalogInput0, SignalAnalogInput0 + 1,
          SignalAnalogInput0 + 2, SignalAnalogInput0 + 3},
         {TriggerStarts, TriggerStops}},
        {CFG_Trigger1Source,
         CFG_Trigger1Action,
         {SignalNone, SignalExternalTrigger1, SignalAnalogInput0, SignalAnalogInput0 + 1,
          SignalAnalogInput0 + 2, SignalAnalogInput0 + 3},
         {TriggerStarts, TriggerStops}},
        {CFG_Trigger2Source, CFG_Trigger2Action, {SignalNone, SignalExternalTrigger0}, {TriggerMarks}},
        {CFG_Trigger3Source, CFG_Trigger3Action, {SignalNone, SignalExternalTrigger1}, {TriggerMarks}},
    };
    const auto taken = [&](PropertyId id) {
        std::vector<uint32_t> values;
        for (uint32_t value = 0; value < 40; value++) {
            if (set(id, value) == Success) {
                values.push_back(value);
            }
        }
        return values;
    };
    for (const auto& row : cases) {
        EXPECT_EQ(taken(row.source), row.sources);
        EXPECT_EQ(taken(row.action), row.actions);
    }
    set(CFG_TriggerSource, SignalExternalTrigger0);
    EXPECT_EQ(prepare(), ErrorTrigSrcConflict); // trigger 2 has the same one
    set(CFG_Trigger2Source, SignalNone);
    EXPECT_EQ(prepare(), Success);
    EXPECT_EQ(sent<uint32_t>(0xC8), TriggerMarks);
    EXPECT_EQ(sent<uint32_t>(0xCC), SignalExternalTrigger1);
}

TEST(Kx970Models, SomeHaveNoHysteresis)
{
    OpenInputs card(ProductKX970, ModeWrite, [](sim::Card& fresh) { fresh.block.set(0x70, 0u); });
    EXPECT_EQ(card.set(CFG_TriggerHysteresisIndex, 0.01), ErrorPropNotSpted);
}

// ---------------------------------------------------------------------------------------------
// Too much voltage

TEST_F(Kx970, SettingsGoTogether)
{
    setList(CFG_VrgTypeOfChannels, std::vector{V_Neg1To1, V_Neg5To5, V_Neg2To2, V_Neg10To10});
    protect(0, false);
    ASSERT_EQ(setList(CFG_ImpedanceTypeOfChannels,
                      std::vector{ImpedanceHigh, Impedance50Ohm, ImpedanceHigh, Impedance50Ohm}),
              Success);
    const sim::Request request = m_card.requests(IOCTL_AI_SET_CH).back();
    EXPECT_EQ(request.get<uint32_t>(0), 0x0Eu);
    EXPECT_EQ(request.get<uint8_t>(12 + 1), 4); // the gain of the range that the program has chosen

    double values[4];
    EXPECT_EQ(m_inputs.ReadSamples(0, 4, nullptr, values), ErrorVrgNotAvailableIn50ohmMode);
    EXPECT_EQ(m_inputs.ReadSamples(0, 3, nullptr, values), Success);
    setList(CFG_CouplingTypeOfChannels,
            std::vector{CouplingDirect, CouplingCapacitive, CouplingDirect, CouplingDirect});
    EXPECT_EQ(m_inputs.ReadSamples(0, 3, nullptr, values), ErrorCouplingNotAvailableIn50ohmMode);
    set(CFG_ScanChannelCount, 2u);
    ASSERT_EQ(prepare(), Success);
    EXPECT_EQ(m_inputs.BfdAiStart(), ErrorCouplingNotAvailableIn50ohmMode);
}

TEST_F(Kx970, ReadsAChannelWithTooMuchVoltage)
{
    const struct {
        double volts;
        BurnoutRetType returns;
        uint16_t code;
        double value;
    } cases[] = {
        {3, Current, 0xFFFF, 1},           {-3, Current, 0, -1},
        {-3, UpLimit, 0xFFFF, 1},          {3, LowLimit, 0, -1},
        {3, ParticularValue, 40959, 0.25}, {3, LastCorrectValue, 0xBFFF, 0.5},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.returns);
        setList(CFG_VrgTypeOfChannels, std::vector(4, V_Neg1To1));
        setList(CFG_BurnDetectedReturnTypeOfChannels, std::vector(4, uint32_t(row.returns)));
        setList(CFG_BurnoutReturnValueOfChannels, std::vector(4, 0.25));
        uint16_t code;
        double value;
        m_card.module<sim::AnalogInput>()->connect(2, sim::constant(0.5));
        m_inputs.ReadSamples(2, 1, &code, &value);

        protect(2, false);
        m_card.module<sim::AnalogInput>()->connect(2, sim::constant(row.volts));
        ASSERT_EQ(m_inputs.ReadSamples(2, 1, &code, &value), Success);
        EXPECT_NEAR(code, row.code, 4);
        EXPECT_NEAR(value, row.value, 1e-3);

        m_card.module<sim::AnalogInput>()->connect(2, sim::constant(0.7)); // the chosen range comes back
        ASSERT_EQ(m_inputs.ReadSamples(2, 1, &code, &value), Success);
        EXPECT_NEAR(value, 0.7, 1e-3);
        EXPECT_EQ(m_card.block.get<uint8_t>(0x118 + 2), 4);
    }
}

TEST_F(Kx970, StartsOnlyWithTheChosenRanges)
{
    const std::vector ranges(4, V_Neg1To1);
    setList(CFG_VrgTypeOfChannels, ranges);
    ASSERT_EQ(prepare(), Success);
    protect(3, false);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    EXPECT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels), ranges);
    m_inputs.BfdAiStop();

    protect(3, true);
    m_card.forgetRequests();
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    EXPECT_TRUE(m_card.requests(IOCTL_FAI_EXEC).empty());
    EventStatus status = {};
    m_inputs.EventGetStatus(EvtBufferedAiStopped, status);
    EXPECT_EQ(status.AiDataReady.Stopped, 1u);
    m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status);
    EXPECT_EQ(status.General.lParam, 1u);
    m_inputs.EventClearFlag(EvtBufferedAiBurnOut, status);
    m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status);
    EXPECT_EQ(status.General.lParam, 0u);
    EXPECT_EQ(get<ValueRange>(CFG_VrgTypeOfChannels), V_Neg1To1);
    EXPECT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels)[3], V_Neg10To10);
}

// ---------------------------------------------------------------------------------------------
// Records and marks

TEST_F(Kx970, MarksBetweenSamples)
{
    set(CFG_ScanChannelCount, 2u);
    set(CFG_RecordSectionLength, 100u);
    set(CFG_RecordSectionCount, 1u);
    set(CFG_RecordCycles, 0u);
    ASSERT_EQ(prepare(), Success);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    m_card.module<sim::AnalogInput>()->clocked.acquire(10);
    m_card.module<sim::AnalogInput>()->clocked.mark(7);
    m_card.module<sim::AnalogInput>()->clocked.acquire(40);
    m_card.module<sim::AnalogInput>()->clocked.mark(8);
    m_card.module<sim::AnalogInput>()->clocked.mark(9);
    m_card.module<sim::AnalogInput>()->clocked.acquire(50);
    EventStatus status = {};
    m_inputs.EventGetStatus(EvtBufferedAiDataReady, status);
    EXPECT_EQ(status.AiDataReady.MarkCount, 3u);

    uint16_t samples[200];
    const auto readMarks = [&](uint32_t count, ErrorCode expected) {
        DataMark marks[5] = {};
        uint32_t markCount = 5;
        EXPECT_EQ(m_inputs.BfdAiGetData(count, samples, nullptr, nullptr, &markCount, marks), expected);
        EventStatus taken = {};
        taken.AiDataReady.DataCount = count;
        m_inputs.EventClearFlag(EvtBufferedAiDataReady, taken);
        std::vector<std::pair<int64_t, int32_t>> found;
        for (uint32_t i = 0; i < markCount; i++) {
            found.emplace_back(marks[i].DataIndex, marks[i].SrcId);
        }
        return found;
    };
    using Marks = std::vector<std::pair<int64_t, int32_t>>;
    EXPECT_EQ(readMarks(20, Success), Marks());
    EXPECT_EQ(readMarks(2, Success), (Marks{{10, 7}}));
    m_card.block.set(0x224, 0x12u);
    EXPECT_EQ(readMarks(500, WarningBurnout), (Marks{{50, 8}, {50, 9}}));
}

// A range that changes after the preparation also changes the code of a level, which is then sent again.
TEST_F(Kx970, KeepsItsRoomForMarksWhenALevelFollowsARange)
{
    set(CFG_TriggerSource, SignalAnalogInput0 + 1);
    set(CFG_TriggerSourceLevel, 0.5);
    ASSERT_EQ(prepare(), Success);
    const auto room = m_card.block.get<uint32_t>(simulated().model().clocked.marks.capacity);
    ASSERT_NE(room, 0u);
    ASSERT_EQ(setList(CFG_VrgTypeOfChannels, std::vector<ValueRange>(4, V_Neg1To1)), Success);
    m_card.forgetRequests();
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    EXPECT_EQ(m_card.requests(IOCTL_FAI_SET_PARAM).size(), 1u);
    EXPECT_EQ(m_card.block.get<uint32_t>(simulated().model().clocked.marks.capacity), room);
}

// A client that leaves a part of a record is called again; else the card may send more.
TEST_F(Kx970, GoesOnWhenSamplesAreTaken)
{
    set(CFG_RecordSectionLength, 100u);
    set(CFG_RecordSectionCount, 1u);
    set(CFG_RecordCycles, 0u);
    ASSERT_EQ(prepare(), Success);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    m_card.module<sim::AnalogInput>()->clocked.acquire(100);
    m_card.forgetRequests();
    EventStatus taken = {};
    taken.AiDataReady.DataCount = 60;
    m_inputs.EventClearFlag(EvtBufferedAiDataReady, taken);
    taken.AiDataReady.DataCount = 0; // by one that takes nothing, and would be called for ever
    m_inputs.EventClearFlag(EvtBufferedAiDataReady, taken);
    EXPECT_EQ(m_card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), 1u);
    EXPECT_TRUE(m_card.requests(IOCTL_FAI_EXEC).empty());
    taken.AiDataReady.DataCount = 40;
    m_inputs.EventClearFlag(EvtBufferedAiDataReady, taken);
    EXPECT_EQ(m_card.requests(IOCTL_FAI_EXEC).back().get<uint32_t>(0), 2u);
}

// The card keeps what it could not send yet; the client hears of it when the acquisition has stopped.
TEST_F(Kx970, CountsWhatIsStillInTheCard)
{
    set(CFG_RecordSectionLength, 100u);
    ASSERT_EQ(prepare(), Success);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    m_card.module<sim::AnalogInput>()->clocked.acquire(100);
    for (uint32_t record = 1; record < 3; record++) {
        const uint32_t at = 0x298 + record * 88;
        m_card.block.set(at + 16, 0x08000000u);
        m_card.block.set(at + 28, 0x7FFFFFF0u);
        m_card.block.set(at + 32, (0x7FFFFFF0u + 2 * 500) % 0x80000000u); // past the end of its memory
    }
    m_card.block.set(0x290, 1u); // the record that is being sent
    m_card.block.set(0x294, 2u); // the last one
    EventStatus status = {};
    m_inputs.EventGetStatus(EvtBufferedAiStopped, status);
    EXPECT_EQ(status.AiDataReady.DataCount, 1100u);
}

// It writes over nothing in the ring, but can lose samples itself.
TEST_F(Kx970, TellsWhatTheCardHasLost)
{
    ASSERT_EQ(prepare(), Success);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    m_card.block.set(0x238, 300u);
    m_card.signal(EvtBufferedAiOverrun);
    EXPECT_EQ(statusOf(EvtBufferedAiOverrun).AiOverrun.DataCount, 300u);
}

// The same from a program's side
TEST(Kx970Controls, GiveMarksWithTheirSamples)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX970);
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(CtrlWaveformAi);
    const DeviceInformation device = {card.number, ModeWrite, 0, L""};
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
    TConversion_setChannelCount(TWaveformAiCtrl_getConversion(control), 2);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), 100);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    for (int32_t source = 1; source <= 4; source++) {
        card.module<sim::AnalogInput>()->clocked.acquire(25);
        card.module<sim::AnalogInput>()->clocked.mark(source);
    }
    card.module<sim::AnalogInput>()->clocked.acquire(100);

    double data[400];
    DataMark marks[10] = {};
    int32_t returned = 0;
    int32_t markCount = 10;
    ASSERT_EQ(TWaveformAiCtrl_GetData(control, sizeof(double), 120, data, -1, &returned, nullptr, &markCount,
                                      marks),
              Success);
    ASSERT_EQ(markCount, 2);
    EXPECT_EQ(marks[1].DataIndex, 50);
    EXPECT_EQ(marks[1].SrcId, 2);
    markCount = 10;
    ASSERT_EQ(TWaveformAiCtrl_GetData(control, sizeof(double), 280, data, -1, &returned, nullptr, &markCount,
                                      marks),
              Success);
    ASSERT_EQ(markCount, 2);
    EXPECT_EQ(marks[0].DataIndex, 75);
    TDaqCtrlBase_Dispose(control);
}

} // namespace
