// What the analog inputs of the cards and modules for sound and vibration have in common.
#ifndef VIBRATION_INPUTS_H
#define VIBRATION_INPUTS_H

#include "drivers/common/clocked/buffered_input_spec.h"

constexpr InputSettingsLayout kVibrationSettings = {
    .size = 136,
    .sectionLength = 40,
    .sectionCount = 44,
    .cycles = 48,
    .sampleCount = 52,
    .triggers = {56, 96},
};

// The clock of the RV-862 and the KX-634. The latter does without the last band.
constexpr SynthesizerBand kVibrationBands[] = {
    {8e3, 32 * 128, {32, 128}}, {16e3, 32 * 64, {32, 64}}, {32e3, 32 * 32, {32, 32}},
    {64e3, 8 * 64, {8, 64}},    {128e3, 8 * 32, {8, 32}},  {192e3, 4 * 32, {4, 32}},
};

constexpr Synthesizer vibrationClock(std::span<const SynthesizerBand> bands)
{
    return {.bands = bands, .reference = 75e6, .tuningBits = 28, .tuning = 36, .codes = {28, 32}};
}

#endif
