// The two counters of the RV-862: they count events, and a clock can sample them.
#ifndef RV862_COUNTERS_H
#define RV862_COUNTERS_H

#include "drivers/common/counter/buffered_counters.h"
#include "drivers/zelrv862/digital_lines.h" // whose filter has the same times

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkSourceOfCounters,   0x71D0, ownOr<SignalCounterClock0, SignalInternalClock>},
    {CFG_EcClkPolarityOfCounters, 0x71D8, kPolarity},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {
    {EvtCiDataReady, 13, 2},
    {EvtCiOverrun, 15, 2},
    {EvtCiCacheOverflow, 17, 2},
    {EvtCntrStopped, 19, 2},
};

// clang-format off
constexpr EventRow kEventsWithoutCounterHandle[] = {
    {EvtBufferedAiDataReady, 0},       {EvtBufferedAiOverrun, 1},
    {EvtBufferedAiStopped, 2},         {EvtBufferedAiCacheOverflow, 3},
    {EvtBufferedAoDataTransmitted, 4}, {EvtBufferedAoUnderrun, 5}, {EvtBufferedAoTransStopped, 6},
    {EvtBufferedAoStopped, 7},         {EvtBufferedAoCacheEmptied, 8},
    {EvtDiintChannel000, 9, 4},        {EvtPropertyChanged, 21},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 2,
    .functions = functions(CapEventCounter),
    .settings = kCounterSettings,
    .filter = {.enabled = 0x71CC,
               .time = 0x71C8,
               .codes = 1,
               .announced = 2,
               .scale = &kDigitalBlockTimes,
               .readsBytes = true},
    .events = {0x7264, kCounterEvents, kEventsWithoutCounterHandle},
};

constexpr BufferedCountersSpec kBufferedCounters = {
    .layout = {.size = 52,
               .modes = 0x0C,
               .clockSources = 0x14,
               .sectionLengths = 0x1C,
               .sectionCounts = 0x24,
               .ringLengths = 0x2C},
    .ring = {.size = 36,
             .state = 4,
             .length = 12,
             .written = 16,
             .read = 20,
             .wrapped = 24,
             .overrunOffset = 28,
             .overrunCount = 32},
    .parameters = 0x71E8,
    .rings = 0x721C,
    .busy = 0x71E0,
    .busyStep = 4,
    .mode = oneOf<CapNone, CapBfdEventCounter>,
    .clockSource = oneOf<SignalExternalClock, SignalCounterSampleClock>,
    .sectionLength = 126,
    .largestRing = UINT32_MAX,
};

class Rv862Counters : public BufferedCounters {
public:
    using BufferedCounters::BufferedCounters;

    ErrorCode EcRead(uint32_t first, uint32_t count, uint32_t* values) override;
    ErrorCode BfdCtPrepare(uint32_t& count) override;
    void restore() override;

private:
    uint32_t countersToFree() const override { return countersInForce(); }
    bool attachRing(uint32_t counter, uint32_t bytes) override;
};

#endif
