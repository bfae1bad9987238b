// What the clocked analog inputs of the PCI cards have in common.
#ifndef PCI_INPUTS_H
#define PCI_INPUTS_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/clocked/record_ring.h"

constexpr SignalDrop kPciInputClocks[] = {SignalInternalClock, SignalExternalClock};

constexpr BufferedInputSpec pciInput(const InputSettingsLayout& settings, const InputStateLayout& state,
                                     MakeProgress progress, double highestRate, RateSharing sharing)
{
    return {
        .kind = kAnalogInput,
        .settings = settings,
        .state = state,
        .sampleSize = 4,
        .ring = RingMemory::Process,
        .progress = progress,
        .sizing = {.mostSamples = 0x780000, .repeats = repeatForASecond},
        .clockSources = kPciInputClocks,
        .clock = {.rates = {0.05, highestRate},
                  .sharing = sharing,
                  .timeBase = 40e6,
                  .divider = 28,
                  .lessOne = true},
        .oneCycle = true,
    };
}

// The KL-236 and the KL-980 keep these behind the state.
template <uint32_t state>
constexpr RecordRingLayout kPciInputRecords = {
    .table = state + 0x3C,
    .record = kPlainRecord,
    .current = state + 0x28,
    .recordCount = state + 0x24,
    .hold = state + 0x0C,
    .unit = state + 0x10,
};

#endif
