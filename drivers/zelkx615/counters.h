// The four counters of the KX-615, with a time base of 20 MHz. Beside the usual functions they count up and
// down, take snapshots, compare, and work from and into rings.
#ifndef KX615_COUNTERS_H
#define KX615_COUNTERS_H

#include "drivers/common/clocked/played_ring.h"
#include "drivers/common/counter/buffered_counters.h"
#include "drivers/zelkx615/digital_lines.h" // whose filter has the same times

// Each phase is a tick longer than its half of the code says.
constexpr Conversion kTimerFrequency = {
    .lowest = {0.005, 3'999'999'998},
    .highest = {10e6, 0},
    .toCode = [](double hertz) { return 20e6 / hertz - 1.5; },
    .toValue = [](double code) { return std::clamp(20e6 / (code + 2), 0.005, 10e6); },
    .inHalves = true,
};

constexpr Conversion kPulseTime = {
    .lowest = {1e-7, 1},
    .highest = {214.74836475, 0xFFFFFFFE},
    .toCode = [](double seconds) { return seconds / 5e-8 + 0.5 - 1; },
    .toValue = [](double code) { return (code + 1) * 5e-8; },
};

// Of the pulse that marks a match, in steps of 10 ns
constexpr Conversion kComparePulseTime = {
    .lowest = {3e-8, 1},
    .highest = {42.94967295, 0xFFFFFFFD},
    .toCode = [](double seconds) { return seconds / 1e-8 - 2; },
    .toValue = [](double code) { return (code + 2) * 1e-8; },
};

constexpr WordRule kOneShotClock =
    ownOr<SignalCounterClock0, SignalOnboardClock0 + 1, SignalOnboardClock0 + 4>;
constexpr WordRule kCountingType = oneOf<PulseDirection, TwoPulse, AbPhaseX1, AbPhaseX2, AbPhaseX4>;
constexpr WordRule kSeparatingEdge = onlyAt<0, oneOf<RisingEdge, FallingEdge>>;

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,        0x0AC, kPolarity},
    {CFG_EcGatePolarityOfCounters,       0x0BC, kPolarity},
    {CFG_EcGateEnabledOfCounters,        0x0CC, kOnOrOff},
    {CFG_OsClkSourceOfCounters,          0x0DC, kOneShotClock},
    {CFG_OsDelayCountOfCounters,         0x0EC, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,        0x0FC, kPolarity},
    {CFG_OsOutSignalOfCounters,          0x10C, kPulse},
    {CFG_OsGateSourceOfCounters,         0x11C, kOwnGateOrNone},
    {CFG_OsGatePolarityOfCounters,       0x12C, kPolarity},
    {CFG_TmrFrequencyOfCounters,         0x13C, kTimerFrequency},
    {CFG_TmrOutSignalOfCounters,         0x15C, kPulse},
    {CFG_PoHiPeriodOfCounters,           0x19C, kPulseTime},
    {CFG_PoLoPeriodOfCounters,           0x1AC, kPulseTime},
    {CFG_PoOutSignalOfCounters,          0x1BC, kPulse},
    {CFG_PoOutCountOfCounters,           0x1CC, kAnyValue},
    {CFG_UdCountingTypeOfCounters,       0x1DC, kCountingType},
    {CFG_UdCountValueResetTimesByIndexs, 0x1EC, kAnyValue},
    {CFG_CcpHiPeriodOfCounters,          0x20C, kComparePulseTime},
    {CFG_CcpLoPeriodOfCounters,          0x21C, kComparePulseTime},
    {CFG_UdInitialValueOfCounters,       0x22C, kAnyValue},
    {CFG_EsStartCountingEdgeOfCounters,  0x24C, kSeparatingEdge},
    {CFG_EsStopCountingEdgeOfCounters,   0x25C, kSeparatingEdge},
};
// clang-format on

// clang-format off
constexpr EventRow kCounterEvents[] = {
    {EvtCntTimer0,            7, 4},
    {EvtCntPatternMatch0,    11, 4},
    {EvtCntCompareTableEnd0, 15, 4},
    {EvtUdIndex0,            19, 4},
    {EvtDiPmintPort000,      23},
    {EvtCiDataReady,         24, 4},
    {EvtCiOverrun,           28, 4},
    {EvtCiCacheOverflow,     32, 4},
    {EvtCoDataTransmitted,   36, 4},
    {EvtCoUnderrun,          40, 4},
    {EvtCoCacheEmptied,      44, 4},
    {EvtCoTransStopped,      48, 4},
    {EvtCntrStopped,         52, 4},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 4,
    .functions = functions(CapPlainCounter, CapEventCounter, CapOneShot, CapTimerPulse, CapFreqMeter,
                           CapPwMeter, CapPwModulator, CapUdCounter, CapEdgeSeparation),
    .valueRegister = 0x278,
    .registerStep = 0x80,
    .settings = kCounterSettings,
    .filter = {.enabled = 0x98,
               .time = 0x9C,
               .codes = 4,
               .announced = 4,
               .scale = &kDigitalBlockTimes,
               .correctsCaller = true},
    .events = {0x4CC, kCounterEvents},
};

constexpr uint32_t kRingSpacing = 0x6400000; // in the device node

constexpr BufferedCountersSpec kBufferedCounters = {
    .layout = {.size = 92,
               .modes = 76,
               .clockSources = 12,
               .sectionLengths = 28,
               .sectionCounts = 44,
               .ringLengths = 60},
    .ring = {.size = 48,
             .state = 0,
             .length = 8,
             .written = 12,
             .read = 16,
             .wrapped = 20,
             .overrunOffset = 28,
             .overrunCount = 32},
    .parameters = 0x3AC,
    .rings = 0x40C,
    .busy = 0x27C,
    .busyStep = 24,
    .mode = oneOf<CapNone, CapBfdEventCounter, CapBfdPwMeter, CapBfdPwModulator, CapBfdUdCounter>,
    .clockSource = oneOf<SignalNone, SignalExternalClock>,
    .sectionLength = 1024,
    .largestRing = kRingSpacing,
};

constexpr double kCounterTick = 5e-8;

class Kx615Counters : public BufferedCounters {
public:
    using BufferedCounters::BufferedCounters;

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;

    ErrorCode FmRead(uint32_t first, uint32_t count, double* hertz) override;
    ErrorCode PiRead(uint32_t first, uint32_t count, double* high, double* low) override;
    ErrorCode EsStart(uint32_t first, uint32_t count) override;
    ErrorCode EsRead(uint32_t first, uint32_t count, double* nanoseconds) override;

    ErrorCode UdStart(uint32_t first, uint32_t count, uint32_t option) override;
    ErrorCode UdResetValue(uint32_t first, uint32_t count) override;
    ErrorCode UdRead(uint32_t first, uint32_t count, uint32_t* values) override;
    ErrorCode CtSnapStart(EventId source, uint32_t first, uint32_t count, uint32_t** values,
                          uint32_t**) override;
    ErrorCode CtSnapStop(EventId source) override;
    ErrorCode CCmpSetTable(uint32_t counter, uint32_t count, uint32_t* table) override;
    ErrorCode CCmpAppendTable(uint32_t counter, uint32_t count, uint32_t* table) override;
    ErrorCode CCmpSetInterval(uint32_t counter, uint32_t start, uint32_t increment, uint32_t count) override;
    ErrorCode CCmpAppendInterval(uint32_t counter, uint32_t start, uint32_t increment,
                                 uint32_t count) override;
    ErrorCode CCmpClear(uint32_t counter) override;

    ErrorCode BfdCtSetData(uint32_t counter, void* data, uint32_t& count) override;

    ErrorCode reset() override;

private:
    enum CompareCommand : uint32_t {
        SetTable = 1,
        SetInterval = 2,
        AddTable = 3,
        AddInterval = 4,
        Clear = ~0u
    };

    ErrorCode checkCompare(uint32_t counter) const;
    ErrorCode compare(CompareCommand command, uint32_t counter, std::array<uint32_t, 3> interval = {});
    ErrorCode compareTable(CompareCommand command, uint32_t counter, uint32_t count, const uint32_t* table);

    uint32_t countersToFree() const override { return chosenCounters(); }
    uint64_t planRing(uint32_t counter, uint32_t wanted) override;
    bool attachRing(uint32_t counter, uint32_t bytes) override;
    void beforeStart(uint32_t counter) override;
    uint32_t wordsPerSample(CounterCapability mode) const override;
    bool copyOut(CounterCapability mode, const Pieces& pieces, void* data) const override;
    Stretch unread(uint32_t counter) override;
    void describeEvent(CounterEvent event, EventStatus& status) override;
    bool acknowledgeEvent(CounterEvent event, const EventStatus& status) override;

    PlayedRing playedRing(uint32_t counter) const; // of the pulses that a program writes

    uint32_t m_toldOffsets[MAX_CNTR_CH_COUNT] = {}; // of the last underruns, in pulses
};

#endif
