// The analog inputs of the cards and modules for sound and vibration. Their clock is a synthesizer that is
// tuned in fine steps, with dividers behind it.
#ifndef VIBRATION_INPUTS_H
#define VIBRATION_INPUTS_H

#include "drivers/common/analog/ai_module.h"

constexpr InputSettingsLayout kVibrationSettings = {
    .size = 136,
    .command = FixedWord{0, 0x100},
    .scanStart = 4,
    .scanCount = 8,
    .enabledChannels = 12,
    .clockSource = 16,
    .rate = 20,
    .sectionLength = 40,
    .sectionCount = 44,
    .cycles = 48,
    .sampleCount = 52,
    .triggers = {56, 96},
};

struct SynthesizerBand {
    double highest; // samples a second; lower ones belong to the bands before
    uint32_t divisor;
    uint32_t codes[2]; // that select it
};

struct Synthesizer {
    std::span<const SynthesizerBand> bands;
    double reference;    // Hz
    uint32_t tuningBits; // a word of 2^tuningBits would make the reference's frequency
    uint32_t tuning;     // words in the settings
    uint32_t codes[2];

    struct Setting {
        const SynthesizerBand& band;
        uint32_t tuning;
        double rate; // that this makes
    };
    // For a rate within the bounds of a card.
    Setting tune(double rate, const Bounds& rates) const;
};

// What the RV-862 and the KX-634 have in common. The latter does without the last band.
constexpr SynthesizerBand kVibrationBands[] = {
    {8e3, 32 * 128, {32, 128}}, {16e3, 32 * 64, {32, 64}}, {32e3, 32 * 32, {32, 32}},
    {64e3, 8 * 64, {8, 64}},    {128e3, 8 * 32, {8, 32}},  {192e3, 4 * 32, {4, 32}},
};

constexpr Synthesizer vibrationClock(std::span<const SynthesizerBand> bands)
{
    return {.bands = bands, .reference = 75e6, .tuningBits = 28, .tuning = 36, .codes = {28, 32}};
}

constexpr ComparatorSetting kVibrationLevel = {.value = 24, .code = 16, .bits = 24};
constexpr ComparatorSetting kVibrationHysteresis = {
    .value = 32, .code = 20, .bounds = Bounds{0, 0.0039}, .scale = {0.5, 0xFFFF / 0.0039, 0xFFFF}};

// Offered as `part<VibrationInputs, kInputs, kClockedInputs, kSynthesizer>`.
class VibrationInputs : public AiModule {
public:
    VibrationInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec,
                    const Synthesizer& synthesizer)
        : AiModule(device, spec, bufferedSpec)
        , m_synthesizer(synthesizer)
    {
    }

    double setClock(double rate, const ScanCounts& counts, InputSettings& send) const override;

protected:
    const Synthesizer& m_synthesizer;
};

#endif
