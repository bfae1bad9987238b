// Analog inputs of the drivers, on simulated cards. Every test runs on every kind of card; what only some
// cards do stands in the other files.
#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "tests/analog_input/open_inputs.h"
#include "tests/support/products.h"

namespace {

// What a sensor's inputs measure is no voltage: usb_modules_test.cpp has them.
const std::vector<ProductId> kProducts = [] {
    std::vector<ProductId> products = productsWith<sim::AnalogInput>();
    std::erase(products, ProductKODA226);
    std::erase(products, ProductKODA268);
    return products;
}();

constexpr uint32_t kMostChannels = 32; // of a card

class AnalogInputs : public testing::TestWithParam<ProductId>, protected OpenInputs {
protected:
    AnalogInputs()
        : OpenInputs(GetParam())
    {
    }

    // Gives neighbours different ranges, so that one taken for the other shows.
    void mixRanges(uint32_t shift = 0)
    {
        const auto known = list<ValueRange>(CFG_FeatureVrgTypes);
        ASSERT_FALSE(known.empty());
        m_ranges.clear();
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            m_ranges.push_back(known[(channel + shift) % known.size()]);
        }
        ASSERT_EQ(setList(CFG_VrgTypeOfChannels, m_ranges), Success);
        ASSERT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels), m_ranges);
    }

    // Each input gets a wave of its own, which fits into its range.
    void connectWaves()
    {
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            const Limits limits = limitsOf(m_ranges[channel]);
            m_card.module<sim::AnalogInput>()->connect(
                channel, sim::sine(0.45 * limits.span(), 37 + channel, limits.at(0.5)));
        }
    }

    // Scans two channels with a gap between them, where the card can leave one out.
    void setScan(uint32_t sectionLength, uint32_t sectionCount, uint32_t cycles = 1)
    {
        std::vector<uint8_t> enabled(m_channels);
        enabled[1] = enabled[3] = 1;
        m_scan = {1, 3};
        if (setList(CFG_ScanEnabledChannels, enabled) != Success) {
            set(CFG_ScanChannelStart, 1u);
            set(CFG_ScanChannelCount, 2u);
            const uint32_t first = get<uint32_t>(CFG_ScanChannelStart); // some cards have no choice
            m_scan = {first, first + 1};
        }
        set(CFG_ConvertClockRatePerChannel, 2000.0);
        m_rate = get<double>(CFG_ConvertClockRatePerChannel);
        set(CFG_RecordSectionLength, sectionLength);
        set(CFG_RecordSectionCount, sectionCount);
        set(CFG_RecordCycles, cycles);
    }

    void start(uint32_t ringLength = 0)
    {
        ASSERT_EQ(prepare(ringLength), Success);
        m_startTime = double(m_card.clock.now()) * 1e-6;
        ASSERT_EQ(m_inputs.BfdAiStart(), Success);
        m_taken = 0;
    }

    // Reads samples and checks every one. `m_taken` is the number of the next one.
    ErrorCode takeSamples(uint32_t& count)
    {
        std::vector<double> values(count);
        double startTime = 0;
        const ErrorCode result =
            m_inputs.BfdAiGetData(count, nullptr, values.data(), &startTime, nullptr, nullptr);
        if (startTime != 0) {
            EXPECT_NEAR(startTime, m_startTime + double(m_taken / m_scan.size()) / m_rate, 1 / m_rate);
        }
        for (uint32_t i = 0; i < count; i++, m_taken++) {
            const uint32_t channel = m_scan[m_taken % m_scan.size()];
            const Limits limits = limitsOf(m_ranges[channel]);
            const double time = double(m_taken / m_scan.size()) / m_rate;
            const double expected =
                limits.at(0.5) + 0.45 * limits.span() * sin(2 * M_PI * (37 + channel) * time);
            if (std::abs(values[i] - expected) > limits.span() / 1000) {
                ADD_FAILURE() << "sample " << m_taken << " of channel " << channel << " is " << values[i]
                              << " in place of " << expected;
                break;
            }
        }
        acknowledge(count);
        return result;
    }

    void takeAll(uint32_t atATime = 999)
    {
        for (uint32_t count = 1; count != 0 && !HasFailure();) {
            count = atATime;
            EXPECT_FALSE(ZelFailed(takeSamples(count)));
        }
    }

    // The KX-970's ring waits until there is room.
    bool losesSamples() const { return !simulated().model().clocked.waitsForRoom; }

    std::vector<ValueRange> m_ranges;

    // Clocked acquisition
    std::vector<uint32_t> m_scan;
    double m_rate = 0;
    double m_startTime = 0;
    uint64_t m_taken = 0;
};

TEST_P(AnalogInputs, ReadEveryRange)
{
    for (uint32_t shift = 0; shift < list<ValueRange>(CFG_FeatureVrgTypes).size(); shift++) {
        mixRanges(shift);
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            m_card.module<sim::AnalogInput>()->connect(channel,
                                                       sim::constant(limitsOf(m_ranges[channel]).at(0.8)));
        }
        std::vector<double> values(m_channels);
        ASSERT_EQ(m_inputs.ReadSamples(1, m_channels, nullptr, values.data()), Success);
        for (uint32_t i = 0; i < m_channels; i++) {
            const Limits limits = limitsOf(m_ranges[(i + 1) % m_channels]);
            EXPECT_NEAR(values[i], limits.at(0.8), limits.span() / 1000)
                << "channel " << (i + 1) % m_channels;
        }
    }
}

TEST_P(AnalogInputs, FollowARangeThatSomebodyElseHasSet)
{
    const OpenDevice reader(m_card, ModeRead);
    mixRanges();
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        simulated().connect(channel, sim::constant(limitsOf(m_ranges[channel]).at(0.8)));
    }
    std::vector<double> values(m_channels);
    ASSERT_EQ(reader.module<DaqAiModule>()->ReadSamples(0, m_channels, nullptr, values.data()), Success);
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        const Limits limits = limitsOf(m_ranges[channel]);
        EXPECT_NEAR(values[channel], limits.at(0.8), limits.span() / 1000) << "channel " << channel;
    }
}

TEST_P(AnalogInputs, ReadTheChannelsThatThereAre)
{
    m_card.module<sim::AnalogInput>()->connect(1, sim::constant(0.15));
    double values[kMostChannels] = {};
    EXPECT_EQ(m_inputs.ReadSamples(0, 0, nullptr, values), Success);
    EXPECT_EQ(m_inputs.ReadSamples(0, 1, nullptr, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(m_inputs.ReadSamples(m_channels + 1, 1, nullptr, values), WarningParamOutOfRange);
    EXPECT_NEAR(values[0], 0.15, 0.01);
    EXPECT_EQ(m_inputs.ReadSamples(m_channels - 1, 1000, nullptr, values), WarningParamOutOfRange);
    EXPECT_NEAR(values[2], 0.15, 0.01);
}

TEST_P(AnalogInputs, RefuseAnUnknownRange)
{
    mixRanges();
    m_card.forgetRequests();
    std::vector<ValueRange> ranges = m_ranges;
    ranges.back() = V_Neg15To15;
    EXPECT_EQ(setList(CFG_VrgTypeOfChannels, ranges), ErrorPropValueNotSpted);
    EXPECT_TRUE(m_card.requests(IOCTL_AI_SET_CH).empty());
    EXPECT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels), m_ranges);
}

TEST_P(AnalogInputs, KeepTheirSettings)
{
    const struct {
        PropertyId setting;
        PropertyId values;
    } settings[] = {
        {CFG_ConnectionTypeOfChannels, CFG_FeatureConnectionTypes},
        {CFG_CouplingTypeOfChannels, CFG_FeatureCouplingTypes},
        {CFG_IepeTypeOfChannels, CFG_FeatureIepeTypes},
    };
    for (const auto& [setting, values] : settings) {
        const auto known = list<uint32_t>(values);
        for (uint32_t value = 0; value < 6 && !known.empty(); value++) {
            const std::vector<uint32_t> written(m_channels, value);
            m_card.forgetRequests();
            if (std::ranges::find(known, value) != known.end()) {
                EXPECT_EQ(setList(setting, written, NtfNow), Success) << setting;
                EXPECT_EQ(list<uint32_t>(setting), written);
                EXPECT_EQ(m_card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), 1u);
            } else {
                EXPECT_EQ(setList(setting, written), ErrorPropValueNotSpted) << setting;
                EXPECT_TRUE(m_card.requests(IOCTL_AI_SET_CH).empty());
            }
        }
    }
}

TEST_P(AnalogInputs, AcquireEverySampleOnce)
{
    mixRanges();
    connectWaves();
    setScan(100, 0);
    for (uint32_t ringLength : {0, 2001}) { // the second ring ends within a scan
        start(ringLength);
        for (uint32_t scans = 700; m_taken < 3 * m_ringLength && !HasFailure(); scans += 700) {
            simulated().clocked.acquire(700);
            takeAll();
            ASSERT_EQ(m_taken, 2 * scans);
        }
        EXPECT_EQ(m_inputs.BfdAiStop(), Success);
    }
}

TEST_P(AnalogInputs, GiveAnUnfinishedSectionAfterTheStop)
{
    mixRanges();
    connectWaves();
    setScan(100, 0);
    start();
    simulated().clocked.acquire(145);
    m_inputs.BfdAiStop();
    takeAll();
    EXPECT_EQ(m_taken, 290u);
}

TEST_P(AnalogInputs, HaveNothingOfTheLastRunInANewRing)
{
    setScan(1000, 0);
    start();
    simulated().clocked.acquire(300);
    m_inputs.BfdAiStop();
    setScan(100, 0);
    ASSERT_EQ(prepare(400), Success); // less than a section of before
    HANDLE overrun = nullptr;
    ASSERT_EQ(m_inputs.EventGetHandle(EvtBufferedAiOverrun, overrun), Success);
    ResetEvent(overrun);
    EXPECT_EQ(unread(), 0u);
    EXPECT_NE(WaitForMultipleObjects(1, &overrun, false, 0), 0u);
}

TEST_P(AnalogInputs, ScanThePairsThatAreInForceAtTheStart)
{
    if (!simulated().model().pairs) {
        return;
    }
    mixRanges();
    connectWaves();
    setScan(100, 0);
    set(CFG_ScanChannelStart, 0u);
    set(CFG_ScanChannelCount, 3u);
    ASSERT_EQ(prepare(), Success);
    std::vector<uint32_t> types(m_channels, ConnectionDifferential);
    ASSERT_EQ(setList(CFG_ConnectionTypeOfChannels, types), Success);
    m_scan = {0, 2, 4};
    m_rate = get<double>(CFG_ConvertClockRatePerChannel);
    m_startTime = double(m_card.clock.now()) * 1e-6;
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    simulated().clocked.acquire(100);
    uint32_t count = 6;
    EXPECT_EQ(takeSamples(count), Success);
    EXPECT_EQ(count, 6u);
}

TEST_P(AnalogInputs, RefuseASectionThatNoRingHolds)
{
    set(CFG_ScanChannelCount, 2u);
    set(CFG_RecordSectionLength, -1);
    for (uint32_t sections : {0u, 2u, UINT32_MAX}) {
        set(CFG_RecordSectionCount, sections);
        const bool hasLongestRecord = m_card.family.driver == std::string("zelkx606") && sections != 0;
        EXPECT_EQ(prepare(), hasLongestRecord ? ErrorDataLenExceedLimit : ErrorMemoryNotEnough);
    }
}

TEST_P(AnalogInputs, StopAfterTheLastSection)
{
    mixRanges();
    connectWaves();
    setScan(100, 3);
    start();
    m_card.module<sim::AnalogInput>()->clocked.acquire(1000);
    EventStatus status = {};
    ASSERT_EQ(m_inputs.EventGetStatus(EvtBufferedAiStopped, status), Success);
    EXPECT_EQ(status.AiDataReady.DataCount, 600u);
    EXPECT_EQ(status.AiDataReady.Stopped, 1u);
    uint32_t count = 1000;
    EXPECT_EQ(takeSamples(count), Success);
    EXPECT_EQ(count, 600u);
}

// As the kernel driver reports them, to who only watches another program's run.
TEST_P(AnalogInputs, TellAWatcherOfLostSamples)
{
    const uint32_t reportAt = simulated().model().clocked.overrun;
    ASSERT_NE(reportAt, 0u);
    m_card.block.set(reportAt, 12u);
    m_card.block.set(reportAt + 4, 34u);
    const OpenDevice watcher(m_card, ModeRead);
    EventStatus status = {};
    EXPECT_EQ(watcher.module<DaqAiModule>()->EventGetStatus(EvtBufferedAiOverrun, status), Success);
    EXPECT_EQ(status.AiOverrun.DataOffset, 12u);
    EXPECT_EQ(status.AiOverrun.DataCount, 34u);
}

TEST_P(AnalogInputs, GiveNothingOfAGrowingRecordWhileTheKernelDriverHoldsIt)
{
    const uint32_t holdAt = simulated().model().clocked.holdOpenRecords;
    if (holdAt == 0) {
        return;
    }
    setScan(100, 0);
    start(2200);
    simulated().clocked.acquire(300);
    m_card.block.set(holdAt, 1u);
    EXPECT_EQ(unread(), 0u);
    m_card.block.set(holdAt, 0u);
    EXPECT_EQ(unread(), 600u);
}

// With the samples that were not written over and their true time, whether or not somebody hears of it.
TEST_P(AnalogInputs, GoOnAfterAnOverrun)
{
    const struct {
        uint32_t scans; // the ring holds 1100, and the card may be writing over 100 of them
        bool heard;
        uint32_t sectionCount = 0;
    } cases[] = {{1600, true}, {1600, false}, {2300, false}, {3500, true}, {3900, false}, {2500, false, 3}};
    mixRanges();
    connectWaves();
    for (const auto& row : cases) {
        SCOPED_TRACE(row.scans);
        setScan(100, row.sectionCount, 0);
        if (row.sectionCount != 0 && list<uint32_t>(CFG_RecordCycles) != std::vector{0u}) {
            continue; // it would stop after one record
        }
        start(2200);
        simulated().clocked.acquire(300);
        takeAll();
        simulated().clocked.acquire(row.scans - 300);
        if (row.heard && losesSamples()) {
            EventStatus status = statusOf(EvtBufferedAiOverrun);
            EXPECT_GT(status.AiOverrun.DataCount, 0u);
            m_inputs.EventClearFlag(EvtBufferedAiOverrun, status);
        }
        if (losesSamples()) {
            m_taken = 2 * (row.scans - 1000);
        }
        takeAll(999);
        EXPECT_EQ(m_taken, 2 * row.scans);
        EXPECT_EQ(unread(), 0u);
        simulated().clocked.acquire(1000);
        takeAll(999);
        EXPECT_EQ(m_taken, 2 * (row.scans + 1000));
        m_inputs.BfdAiStop();
    }
}

// A ring of two sections then has less than a section to read.
TEST_P(AnalogInputs, GoOnAfterAnOverrunWithinAScan)
{
    if (!losesSamples()) {
        return;
    }
    mixRanges();
    connectWaves();
    simulated().clocked.tellsWholeSections = true;
    setScan(100, 0);
    start(400);
    simulated().clocked.acquire(100);
    uint32_t count = 1;
    takeSamples(count);
    simulated().clocked.acquire(300);
    m_taken = 601;
    for (const uint32_t scans : {400, 500}) {
        takeAll();
        EXPECT_EQ(m_taken, 2 * scans);
        simulated().clocked.acquire(100);
    }
}

// It tells of a section when that is complete, and has written over old samples by then.
TEST_P(AnalogInputs, GiveNothingThatTheCardMayBeWritingOver)
{
    const struct {
        uint32_t ring; // scans
        uint32_t scans;
        uint32_t lost;
        uint32_t sectionCount = 0;
        uint32_t cycles = 1;
        bool stillRuns = false; // the state follows the last sample
    } cases[] = {
        {1100, 1040, 0},              // the section under way still has room
        {1100, 1100, 100},            // the next one has begun
        {1100, 1140, 100},            //
        {1100, 1640, 600},            // a real overrun
        {200, 100, 0},                // a ring of two sections
        {200, 199, 0},                //
        {100, 100, 0},                // and of one
        {1100, 1100, 0, 11},          // a finite run
        {1100, 1100, 0, 11, 1, true}, //
        {1200, 1200, 0, 6, 2, true},  //
        {400, 440, 100, 4, 3},        // a ring of one record out of three
    };
    if (!losesSamples()) {
        return;
    }
    mixRanges();
    connectWaves();
    simulated().clocked.tellsWholeSections = true;
    HANDLE overrun = nullptr;
    ASSERT_EQ(m_inputs.EventGetHandle(EvtBufferedAiOverrun, overrun), Success);
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.scans << " in " << row.ring);
        setScan(100, row.sectionCount, row.cycles);
        if (row.cycles != 1 && list<uint32_t>(CFG_RecordCycles) != std::vector{row.cycles}) {
            continue;
        }
        start(2 * row.ring);
        ResetEvent(overrun);
        simulated().clocked.acquire(row.scans);
        if (row.stillRuns) {
            m_card.block.set(simulated().model().clocked.state, Running);
        }
        m_taken = 2 * row.lost;
        EXPECT_EQ(unread(), 2 * (row.scans / 100 * 100 - row.lost));
        takeAll(2 * row.ring);
        EXPECT_EQ(m_taken, 2 * (row.scans / 100 * 100));
        EXPECT_EQ(WaitForMultipleObjects(1, &overrun, false, 0) == 0, row.lost != 0);
        if (row.sectionCount == 0) {
            simulated().clocked.acquire(100);
            takeAll(2 * row.ring);
            EXPECT_EQ(m_taken, 2 * ((row.scans + 100) / 100 * 100));
        }
        m_inputs.BfdAiStop();
    }
}

TEST_P(AnalogInputs, TellWhereARecordEnds)
{
    mixRanges();
    connectWaves();
    setScan(100, 3, 2);
    const auto taken = list<uint32_t>(CFG_RecordCycles);
    const uint32_t cycles = taken.empty() ? 1 : taken[0];
    const bool hasRecords = m_card.module<sim::AnalogInput>()->model().clocked.record.table != 0;
    start(1200);
    for (uint32_t record = 1; record <= cycles; record++) {
        m_card.module<sim::AnalogInput>()->clocked.acquire(300);
        uint32_t count = 1000;
        EXPECT_EQ(takeSamples(count), hasRecords && cycles != 1 ? WarningRecordEnd : Success);
        EXPECT_EQ(count, 600u);
        const EventStatus status = statusOf(EvtBufferedAiStopped);
        EXPECT_EQ(status.AiDataReady.RecordCount, hasRecords ? record : 0);
        EXPECT_EQ(status.AiDataReady.Stopped, uint32_t(record == cycles));
    }
}

TEST_P(AnalogInputs, TakeAnotherScalingMap)
{
    mixRanges();
    MapFuncPiece pieces[3];
    uint32_t size = sizeof pieces;
    ASSERT_EQ(m_inputs.GetScaleTable(2, size, pieces), Success);
    const MapFuncPiece always7 = {sizeof(MapFuncPiece), 1, 1e10, {7, 0}};
    ASSERT_EQ(m_inputs.SetScaleTable(2, sizeof always7, const_cast<MapFuncPiece*>(&always7)), Success);
    double values[2];
    ASSERT_EQ(m_inputs.ReadSamples(1, 2, nullptr, values), Success);
    EXPECT_NEAR(values[0], 0, 0.01);
    EXPECT_EQ(values[1], 7);
    EXPECT_EQ(m_inputs.SetScaleTable(2, size - 1, pieces), ErrorParamFmtUnexpted);
    EXPECT_EQ(m_inputs.SetScaleTable(m_channels, 0, nullptr), ErrorParamOutOfRange);
    ASSERT_EQ(m_inputs.SetScaleTable(2, 0, nullptr), Success);
    ASSERT_EQ(m_inputs.ReadSamples(1, 2, nullptr, values), Success);
    EXPECT_NEAR(values[1], 0, 0.01);
}

// A program chooses range and map of one channel after the other, and what else the inputs have.
TEST_P(AnalogInputs, KeepTheMapOfAChannelAsLongAsItsRange)
{
    const auto known = list<ValueRange>(CFG_FeatureVrgTypes);
    const auto changeRange = [&](uint32_t channel) {
        auto ranges = list<ValueRange>(CFG_VrgTypeOfChannels);
        ranges[channel] = ranges[channel] == known[0] ? known[1] : known[0];
        EXPECT_EQ(setList(CFG_VrgTypeOfChannels, ranges), Success);
    };
    std::vector<double> mapped;
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        changeRange(channel);
        mapped.push_back(100 + channel);
        MapFuncPiece own = {sizeof own, 1, 1e10, {mapped.back(), 0}};
        EXPECT_EQ(m_inputs.SetScaleTable(channel, sizeof own, &own), Success);
    }
    for (PropertyId id : {CFG_ConnectionTypeOfChannels, CFG_CouplingTypeOfChannels, CFG_IepeTypeOfChannels,
                          CFG_ImpedanceTypeOfChannels, CFG_FilterCutoffFreqOfChannels}) {
        setList(id, list<uint8_t>(id));
    }
    std::vector<double> values(m_channels);
    EXPECT_EQ(m_inputs.ReadSamples(0, m_channels, nullptr, values.data()), Success);
    EXPECT_EQ(values, mapped);

    changeRange(1);
    changeRange(1);
    EXPECT_EQ(m_inputs.ReadSamples(0, m_channels, nullptr, values.data()), Success);
    EXPECT_LT(values[1], 50);
    values[1] = mapped[1];
    EXPECT_EQ(values, mapped);
}

INSTANTIATE_TEST_SUITE_P(, AnalogInputs, testing::ValuesIn(kProducts));

// ---------------------------------------------------------------------------------------------
// The same cards from a program's side

class AnalogInputControls : public testing::TestWithParam<ProductId> {
protected:
    ~AnalogInputControls() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind, AccessMode mode)
    {
        const DeviceInformation device = {m_card.number, mode, 0, L""};
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_control, &device), Success);
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(GetParam());
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_P(AnalogInputControls, ReadAtOnceWithoutWriteAccess)
{
    m_card.module<sim::AnalogInput>()->connect(2, sim::constant(0.15));
    select(CtrlInstantAi, ModeRead);
    double values[2];
    EXPECT_EQ(TInstantAiCtrl_ReadAny(m_control, 2, 2, nullptr, values), Success);
    EXPECT_NEAR(values[0], 0.15, 0.01);
    EXPECT_NEAR(values[1], 0, 0.01);
}

TEST_P(AnalogInputControls, SetTheRangeOfEachChannel)
{
    select(CtrlInstantAi, ModeWrite);
    XArray* const channels = TAiCtrlBase_getChannels(m_control);
    XArray* const known = TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_control));
    const int32_t count = TArray_getLength(channels);
    ASSERT_EQ(count, int32_t(m_card.module<sim::AnalogInput>()->channels()));
    std::vector<Limits> limits;
    for (int32_t i = 0; i < count; i++) {
        auto* channel = static_cast<AiChannelImpl*>(TArray_getItem(channels, i));
        const auto range = *static_cast<ValueRange*>(TArray_getItem(known, i % TArray_getLength(known)));
        EXPECT_EQ(TAiChannel_setValueRange(channel, range), Success);
        EXPECT_EQ(TAiChannel_getValueRange(channel), range);
        limits.push_back(limitsOf(range));
        m_card.module<sim::AnalogInput>()->connect(uint32_t(i), sim::constant(limits.back().at(0.8)));
    }
    std::vector<double> values(limits.size());
    ASSERT_EQ(TInstantAiCtrl_ReadAny(m_control, 0, count, nullptr, values.data()), Success);
    for (size_t i = 0; i < values.size(); i++) {
        EXPECT_NEAR(values[i], limits[i].at(0.8), limits[i].span() / 1000) << "channel " << i;
    }
    TArray_Dispose(known);
}

TEST_P(AnalogInputControls, WaitForAWaveform)
{
    select(CtrlWaveformAi, ModeWrite);
    TConversion_setChannelStart(TWaveformAiCtrl_getConversion(m_control), 1);
    const int32_t first = TConversion_getChannelStart(TWaveformAiCtrl_getConversion(m_control));
    m_card.module<sim::AnalogInput>()->connect(uint32_t(first), sim::constant(0.15));
    TConversion_setChannelCount(TWaveformAiCtrl_getConversion(m_control), 2);
    TConversion_setClockRate(TWaveformAiCtrl_getConversion(m_control), 2000);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(m_control), 500);
    TRecord_setSectionCount(TWaveformAiCtrl_getRecord(m_control), 0);
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    std::vector<double> data(2000);
    for (uint32_t round = 0; round < 20; round++) {
        m_card.module<sim::AnalogInput>()->clocked.acquire(1000);
        int32_t returned = 0;
        ASSERT_EQ(TWaveformAiCtrl_GetData(m_control, sizeof(double), 2000, data.data(), -1, &returned,
                                          nullptr, nullptr, nullptr),
                  Success);
        ASSERT_EQ(returned, 2000);
        for (size_t i = 0; i < data.size(); i += 2) {
            ASSERT_NEAR(data[i], 0.15, 0.01) << i;
            ASSERT_NEAR(data[i + 1], 0, 0.01) << i;
        }
    }
    EXPECT_EQ(TWaveformAiCtrl_Stop(m_control), Success);
}

INSTANTIATE_TEST_SUITE_P(, AnalogInputControls, testing::ValuesIn(kProducts));

} // namespace
