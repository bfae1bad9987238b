// What the clocked analog outputs of the PCI cards have in common.
#ifndef PCI_OUTPUTS_H
#define PCI_OUTPUTS_H

#include "drivers/common/analog/buffered_ao_module.h"

// The settings of the KL-236 and the KL-258
constexpr OutputSettingsLayout kLongPciOutputSettings = {
    .size = 88,
    .commandWord = 0x100,
    .clockSource = 12,
    .rate = 24,
    .sharedRate = 16,
    .divider = 32,
    .sectionLength = 36,
    .sampleCount = 44,
};

constexpr std::initializer_list<SignalDrop> kPciOutputClocks = {SignalInternalClock, SignalExternalClock};

constexpr OutputClock pciOutputClock(double highestRate)
{
    return {.sources = kPciOutputClocks, .rates = {0.05, highestRate}, .timeBase = 40e6, .lessOne = true};
}

#endif
