// The analog outputs of the RV-862: 2 channels of 24 bits, clocked by a synthesizer.
#ifndef RV862_ANALOG_OUTPUT_H
#define RV862_ANALOG_OUTPUT_H

#include <bit>

#include "drivers/common/analog/buffered_ao_module.h"
#include "drivers/common/analog/vibration_inputs.h"

constexpr VRG_INFO kOutputRanges[] = {
    {V_Neg10To10, 0, -10, 10},
    {V_Neg1To1, 3, -1, 1},
};

constexpr AoSpec kOutputs = {
    .channels = 2,
    .highestCode = 0xFFFFFF,
    .ranges = kOutputRanges,
    .gains = 0x710A,
    .gainSize = 1,
    .getMap = WrongChannel::WrapsAround,
};

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = {.size = 124,
                 .commandWord = 0x100,
                 .clockSource = 12,
                 .rate = 16,
                 .divider = 24,
                 .sectionLength = 32,
                 .sampleCount = 40},
    .state = {.settings = 0x7114,
              .state = 0x7194,
              .length = 0x719C,
              .filled = 0x71A4,
              .played = 0x71A8,
              .wrapped = 0x71A0,
              .events = 0x7274},
    .clock = {.sources = {SignalInternalClock}, .rates = {1000, 192'000}},
    .triggers =
        {
            .at = {44, 84},
            .sources = {{SignalNone, SignalExternalTrigger0}, {SignalNone, SignalExternalTrigger0}},
            .actions = {TriggerStarts, TriggerStops},
            .delay = DelayCount::Signed,
        },
    .emptiedTellsWord = true,
};

class Rv862Outputs final : public BufferedAoModule {
public:
    using BufferedAoModule::BufferedAoModule;

private:
    static constexpr uint32_t kTuningAt = 28; // in the settings
    static constexpr uint32_t kSmallestDivisor = 128;

    // The synthesizer is of the inputs' kind, but its band is sent as how often the smallest divisor is
    // doubled.
    double tuneClock(double rate, SettingsBlock& send) const override
    {
        const Synthesizer::Setting setting =
            vibrationClock(kVibrationBands).tune(rate, m_outputSpec.clock.rates);
        const uint32_t doublings = uint32_t(std::countr_zero(setting.band.divisor / kSmallestDivisor));
        send.set(m_outputSpec.settings.divider, doublings);
        send.set(kTuningAt, setting.tuning);
        return setting.rate;
    }
};

#endif
