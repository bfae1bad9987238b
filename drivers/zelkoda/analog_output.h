// The analog outputs of the KODA-249: 4 calibrated channels of 16 bits, for voltages or currents.
#ifndef KODA_ANALOG_OUTPUT_H
#define KODA_ANALOG_OUTPUT_H

#include "drivers/common/analog/buffered_ao_module.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkoda/clocked.h"
#include "drivers/zelkoda/routing.h"

// clang-format off
constexpr VRG_INFO kOutputRanges[] = {
    {V_0To5,      0,   0,  5},
    {V_0To10,     1,   0, 10},
    {V_Neg5To5,   2,  -5,  5},
    {V_Neg10To10, 3, -10, 10},
    {mA_4To20,    4,   4, 20},
    {mA_0To20,    5,   0, 20},
};
// clang-format on

// A channel is calibrated at two values of its range.
struct OutputCalibrationPoints {
    double offsetPoint;
    double distance; // from there to the gain point
};

// By gain code
constexpr OutputCalibrationPoints kOutputCalibrationPoints[] = {
    {2.5, 2.25}, {5, 4.5}, {0, 4.5}, {0, 9}, {12, 7.2}, {10, 9},
};

constexpr AoSpec kOutputs249 = {
    .channels = 4,
    .highestCode = 0xFFFF0000, // maps count in samples here, whose upper half the converter takes
    .ranges = kOutputRanges,
    .gains = 48,
    .gainSize = 1,
    .getMap = WrongChannel::WrapsAround,
};

constexpr BufferedOutputSpec kClockedOutputs249 = {
    .settings = {.size = 128,
                 .commandWord = 0x100,
                 .clockSource = 20,
                 .rate = 24,
                 .divider = 16,
                 .sectionLength = 32,
                 .sampleCount = 40},
    .state = {.settings = 84,
              .state = 216,
              .length = 224,
              .filled = 232,
              .played = 236,
              .wrapped = 228,
              .events = 248},
    .clock =
        {
            .sources = kClockSources,
            .rates = {kLowestRate, 10'000},
        },
    .triggers =
        {
            .at = {48, 88},
            .sources = {kTrigger0Sources, kTrigger1Sources},
            .actions = kTriggerActions,
            .delay = DelayCount::Unsigned,
        },
    .emptiedTellsWord = true,
};

class Koda249Outputs final : public BufferedAoModule {
public:
    explicit Koda249Outputs(DeviceModule& device)
        : BufferedAoModule(device, kOutputs249, kClockedOutputs249)
        , m_routing(*device.find<Routing>())
    {
    }

    // Given both, this module writes the values, not the raw samples.
    ErrorCode WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override
    {
        return BufferedAoModule::WriteSamples(start, count, scaled ? nullptr : raw, scaled);
    }

    uint32_t BfdAoGetState() override { return uint32_t(m_output.state()); }

    // In the block: for each channel the codes of the offset point and of the gain point, 16 bits each.
    static constexpr uint32_t kCalibrationAt = 68;

private:
    void buildMap(uint32_t channel, const VRG_INFO& range, double, SCALE_TABLE* table) const override
    {
        const uint32_t offsetCode = m_kernel.read<uint16_t>(kCalibrationAt + 4 * channel);
        const uint32_t gainCode = m_kernel.read<uint16_t>(kCalibrationAt + 4 * channel + 2);
        const OutputCalibrationPoints& points = kOutputCalibrationPoints[range.Gain];
        AoBuildMapFuncByCalParam(&range, gainCode << 16, offsetCode << 16, points.distance,
                                 points.offsetPoint, 0, table);
    }

    double timeBase() const override { return m_routing.baseClock(); }

    const Routing& m_routing;
};

#endif
