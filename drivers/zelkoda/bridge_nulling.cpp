// The calibration of a sensor at the KODA-268: what its bridge gives at rest is taken off all its readings.
#include <bit>
#include <cmath>

#include "drivers/zelkoda/bridge_input.h"
#include "drivers/zelkoda/converter_setup.h"

namespace {

// In a channel's word of the configuration: 0 and 1 for a full and a half bridge, and for a quarter bridge
// the code of the resistance that completes it.
constexpr uint32_t kConnectionShift = 8;
constexpr uint32_t kConnectionMask = 0xF << kConnectionShift;

ErrorCode connectBridge(const ModuleController& controller, uint32_t channel, uint32_t connection)
{
    ControlTransfer configuration;
    if (ErrorCode result = readConfiguration(controller, configuration)) {
        return result;
    }
    uint32_t& word = configuration.data[channel];
    word = (word & ~kConnectionMask) | (connection << kConnectionShift & kConnectionMask);
    return writeConfiguration(controller, configuration);
}

} // namespace

ErrorCode BridgeInputs::RunSensorCalibration(int32_t wanted, const CalibrationData*)
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    if (!m_described) {
        return ErrorFuncNotInited;
    }
    const bool moduleCalibrates = m_kernel.claim().barsClockedWork(); // in a range that is not the sensor's
    if (m_buffered.state() == Running || moduleCalibrates) {
        return ErrorFuncBusy;
    }
    const uint32_t channel = std::min(uint32_t(wanted), kChannels - 1);
    uint32_t sample = 0;
    if (ErrorCode result = readAtRest(channel, sample)) {
        return result;
    }
    const uint32_t shift = m_spec.calibration.shift;
    const bool atEnd = sample >> shift == 0 || sample >> shift == m_spec.codeMask >> shift; // a broken wire
    const std::optional<uint32_t> zero = sampleOfZero(channel);
    const int64_t offset = int64_t(zero.value_or(0)) - sample;
    if (atEnd || !zero || offset != int32_t(offset)) {
        return ErrorPropValueOutOfRange;
    }
    // The kind comes last: it says that the others are for this sensor.
    const std::pair<BridgeRegister, uint32_t> registers[] = {
        {SensorOffset, uint32_t(offset) >> shift},
        {SensorGain, std::bit_cast<uint32_t>(calibratedGain(channel))},
        {AdjustedKind, uint32_t(m_sensors[channel].kind)},
    };
    for (const auto& [which, value] : registers) {
        if (ErrorCode result = controllerOf(m_kernel).command(bridgeRegister(channel, which), value)) {
            return result;
        }
    }
    return loadAdjustments();
}

ErrorCode BridgeInputs::readAtRest(uint32_t channel, uint32_t& sample)
{
    const ModuleController controller = controllerOf(m_kernel);
    const uint32_t bridge = settingOf(Connection, channel);
    const uint32_t connection =
        bridge == MeasureQuarterBridge ? settingOf(Bandwidth, channel) : bridge - MeasureFullBridge;
    if (ErrorCode result = convertFreely(controller, kBridgeConversions)) {
        return result;
    }
    if (ErrorCode result = connectBridge(controller, channel, connection)) {
        return result;
    }
    return ReadSamples(channel, 1, &sample, nullptr);
}

// None when a scaled sensor reads 0 nowhere in its range. Its map may be the program's own, of any shape.
std::optional<uint32_t> BridgeInputs::sampleOfZero(uint32_t channel) const
{
    const BridgeSensor& sensor = m_sensors[channel];
    if (sensor.kind != SensorKind::Scaled) {
        return calibrationCodes(channel, rangeOf(channel)).first;
    }
    const uint32_t shift = m_spec.calibration.shift;
    const auto reading = [&](uint32_t code) {
        return mapOf(channel)(code << shift) * sensor.factor + sensor.offset;
    };
    uint32_t low = 0;
    uint32_t high = m_spec.codeMask >> shift;
    if (reading(low) * reading(high) > 0) {
        return std::nullopt;
    }
    while (high - low > 1) {
        const uint32_t middle = (low + high) / 2;
        (reading(low) * reading(middle) > 0 ? low : high) = middle;
    }
    return (std::abs(reading(low)) < std::abs(reading(high)) ? low : high) << shift;
}
