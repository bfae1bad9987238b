// The analog outputs of the RV-896: 4 channels of 16 bits, for voltages or currents. The module applies its
// calibration itself.
#ifndef RV896_ANALOG_OUTPUT_H
#define RV896_ANALOG_OUTPUT_H

#include "drivers/common/analog/buffered_ao_module.h"

// clang-format off
constexpr VRG_INFO kOutputRanges[] = {
    {V_0To5,       0,   0,  5},
    {V_0To10,      1,   0, 10},
    {V_Neg5To5,    2,  -5,  5},
    {V_Neg10To10,  3, -10, 10},
    {mA_0To20,     5,   0, 20},
    {mA_4To20,    12,   4, 20},
};
// clang-format on

constexpr AoSpec kOutputs = {
    .channels = 4,
    .highestCode = 0xFFFF,
    .ranges = kOutputRanges,
    .gains = 42,
    .gainSize = 1,
    .getMap = WrongChannel::WrapsAround,
};

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = {.size = 40,
                 .commandWord = 0x100,
                 .clockSource = 12,
                 .rate = 16,
                 .divider = 36,
                 .sectionLength = 24,
                 .sampleCount = 32},
    .state = {.settings = 64,
              .state = 108,
              .length = 112,
              .filled = 120,
              .played = 124,
              .wrapped = 116,
              .events = 132},
    .clock = {.sources = {SignalInternalClock}, .rates = {1, 200'000}, .timeBase = 66'666'000},
};

class Rv896Outputs final : public BufferedAoModule {
public:
    using BufferedAoModule::BufferedAoModule;

private:
    // The clock ticks once for each channel of a scan.
    double tuneClock(double rate, SettingsBlock& send) const override
    {
        const OutputSettingsLayout& layout = m_outputSpec.settings;
        return setDivider(send, layout.divider, false, timeBase() / send.get(layout.scanCount), rate);
    }
};

#endif
