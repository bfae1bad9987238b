// The analog outputs of the KX-693 and KX-693L: 32 or 16 calibrated channels of 16 bits, without a clock.
#ifndef KX693_ANALOG_OUTPUT_H
#define KX693_ANALOG_OUTPUT_H

#include "drivers/common/analog/ao_module.h"

// To the converter both currents are one range; the map keeps the second from going below 4 mA.
constexpr VRG_INFO kOutputRanges[] = {
    {V_Neg10To10, V_Neg10To10, -10, 10},
    {mA_0To20, mA_0To20, 0, 20},
    {mA_4To20, mA_4To20, 0, 20},
};

constexpr AoSpec outputs(uint32_t channels)
{
    return {
        .channels = channels,
        .highestCode = 0xFFFF,
        .codeShift = 16,
        .registers = {.first = 0x156, .step = 8, .upperHalf = true},
        .ranges = kOutputRanges,
        .gains = 80,
        .gainSize = 1,
        .getMap = WrongChannel::MeansLast,
    };
}
constexpr AoSpec kOutputs32 = outputs(32);
constexpr AoSpec kOutputs16 = outputs(16);

class Kx693Outputs final : public AoModule {
public:
    using AoModule::AoModule;

    ErrorCode reset() override { return ErrorFuncNotSpted; } // there is no buffered output to release

private:
    // In the block: for each channel the codes of 0 and of its range's upper end, 16 bits each.
    static constexpr uint32_t kCalibrationAt = 112;
    // A pulse of this bit lets all converters take their new codes at once.
    static constexpr uint32_t kUpdateRegister = 0x254;
    static constexpr uint32_t kStrobe = 1;

    void buildMap(uint32_t channel, const VRG_INFO& range, double, SCALE_TABLE* table) const override
    {
        const uint32_t zeroCode = m_kernel.read<uint16_t>(kCalibrationAt + 4 * channel);
        const uint32_t spanCode = m_kernel.read<uint16_t>(kCalibrationAt + 4 * channel + 2);
        const double floor = range.VrgType == mA_4To20 ? 4 : 0;
        AoBuildMapFuncByCalParam(&range, spanCode, zeroCode, range.RangeHigh, 0, floor, table);
    }

    ErrorCode put(Scan scan, const uint32_t* samples) override
    {
        const ErrorCode result = AoModule::put(scan, samples);
        m_registers.write(kUpdateRegister, m_registers.read<uint32_t>(kUpdateRegister) | kStrobe);
        m_registers.write(kUpdateRegister, m_registers.read<uint32_t>(kUpdateRegister) & ~kStrobe);
        return result;
    }
};

#endif
