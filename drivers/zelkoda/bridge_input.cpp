#include "drivers/zelkoda/bridge_input.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "drivers/zelkoda/control_transfer.h"
#include "user/wide_text.h"

namespace {

// Fields of the shared block, for each channel
constexpr uint32_t kGaugeFactors = 0x44;
constexpr uint32_t kPoissonRatios = 0x64;
constexpr uint32_t kSensorKinds = 0x84;
constexpr uint32_t kOffsetCodes = 0x94;

constexpr double kFullExcitation = 5; // volts
constexpr double kHalfExcitation = 2.5;

struct Resistance {
    uint32_t ohms;
    uint8_t code;
};
constexpr Resistance kResistances[] = {{120, 2}, {350, 3}, {1000, 4}};

// Registers of the module's controller, five for each channel
constexpr uint32_t kFirstRegister = 0x80;
constexpr uint32_t kRegisters = 5;
enum Register : uint32_t { SensorOffset = 2, SensorGain = 3, AdjustedKind = 4 };

constexpr uint32_t kBusy = 0x80000000;
constexpr uint32_t kPatience = 10000; // questions to a busy controller

} // namespace

ErrorCode BridgeInputs::reload()
{
    const ErrorCode result = KodaInputs::reload();
    loadAdjustments(); // without them, the sensors count as perfect
    return result;
}

// ---------------------------------------------------------------------------------------------
// Samples

// What this program expects of the sensor, and what all programs share.
BridgeSensor BridgeInputs::sensorInForce(uint32_t channel) const
{
    BridgeSensor sensor = m_sensors[channel];
    const uint8_t code = m_kernel.read<uint8_t>(m_spec.bandwidth.bytes + channel);
    const auto resistance = std::ranges::find(kResistances, code, &Resistance::code);
    const bool half = m_kernel.read<uint8_t>(m_spec.iepe.bytes + channel) != IepeOff;
    sensor.bridge = MeasureType(m_kernel.read<uint8_t>(m_spec.connection.bytes + channel));
    sensor.resistance = resistance != std::end(kResistances) ? resistance->ohms : 0;
    sensor.excitation = half ? kHalfExcitation : kFullExcitation;
    sensor.gaugeFactor = m_kernel.read<double>(kGaugeFactors + channel * sizeof(double));
    sensor.poissonRatio = m_kernel.read<double>(kPoissonRatios + channel * sizeof(double));
    return sensor;
}

void BridgeInputs::scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                         uint32_t position) const
{
    struct Channel {
        BridgeSensor sensor;
        uint32_t zero;     // the code without any strain
        double outputStep; // of the bridge, for one code
    } channels[kChannels];
    for (uint32_t channel : scan) {
        const ScaleMap& map = mapOf(channel);
        const uint32_t zero = calibrationCode(channel, map.gain(), 0);
        channels[channel] = {sensorInForce(channel), zero,
                             rangeOf(map).RangeHigh * m_adjustments[channel].gain / zero};
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t index = scan.channels[(position + i) % scan.count];
        const auto& [sensor, zero, outputStep] = channels[index];
        const uint32_t code = m_adjustments[index].offset + static_cast<const uint32_t*>(raw)[i];
        const double value = sensor.kind == SensorKind::Scaled
                                 ? mapOf(index)(code) * sensor.factor + sensor.offset
                                 : sensor.strainOf((double(code) - zero) * outputStep);
        values[i] = value < sensor.lowest ? sensor.lowest : value > sensor.highest ? sensor.highest : value;
    }
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode BridgeInputs::ownProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_VrgTypeOfChannels:
        return access.reads() ? readKinds(access) : Success;
    case CFG_SensorDescriptionOfChannels:
        return access.reads() ? readDescription(access) : writeDescription(access);
    default:
        return ErrorPropNotSpted;
    }
}

ErrorCode BridgeInputs::readKinds(const PropertyAccess& access) const
{
    uint32_t kinds[kChannels];
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        const auto kind = m_kernel.read<SensorKind>(kSensorKinds + channel * sizeof(SensorKind));
        kinds[channel] = kind == SensorKind::Scaled ? Bridge_ScaledSensor : Bridge_Strain;
    }
    return access.answer(kinds, kChannels);
}

ErrorCode BridgeInputs::readDescription(const PropertyAccess& access) const
{
    std::string text;
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        BridgeSensor sensor = sensorInForce(channel);
        sensor.kind = m_kernel.read<SensorKind>(kSensorKinds + channel * sizeof(SensorKind));
        text += sensor.describe();
    }
    const std::wstring wide = toWide(text);
    return DefCopyPtr(wide.c_str(), uint32_t((wide.size() + 1) * sizeof(wchar_t)), access.buffer,
                      access.size);
}

ErrorCode BridgeInputs::writeDescription(const PropertyAccess& access)
{
    if (!access.buffer) {
        return ErrorBufferIsNull;
    }
    const std::wstring_view wide(static_cast<const wchar_t*>(access.buffer), access.size / sizeof(wchar_t));
    const std::string text = toUtf8(wide.substr(0, wide.find(L'\0')));

    BridgeSensor sensors[kChannels];
    std::ranges::copy(m_sensors, sensors);
    uint32_t described = 0;
    for (size_t start = 0, end; described < kChannels && (end = text.find('}', start)) != text.npos;
         start = end + 1) {
        sensors[described++].take(std::string_view(text).substr(start, end - start));
    }
    const auto isKnown = [](const BridgeSensor& sensor) {
        return sensor.hasBridge() && std::ranges::find(kResistances, sensor.resistance, &Resistance::ohms) !=
                                         std::end(kResistances);
    };
    if (described != kChannels || !std::ranges::all_of(sensors, isKnown)) {
        return ErrorPropValueNotSpted;
    }
    const ErrorCode result = notify(access, setUp(sensors));
    loadAdjustments();
    return result;
}

// Sends the settings that the sensors need, and keeps the sensors when the module has taken them.
ErrorCode BridgeInputs::setUp(BridgeSensor (&sensors)[kChannels])
{
    ErrorCode warning = Success;
    ChannelRequest request = currentSettings();
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        BridgeSensor& sensor = sensors[channel];
        const double asked = sensor.excitation;
        sensor.excitation = std::max(kHalfExcitation, std::min(kFullExcitation, asked));
        const VRG_INFO* range = findRange(sensor);
        if (!range || sensor.excitation != asked) {
            warning = WarningPropValueOutOfRange;
        }
        request.set(Connection, channel, uint32_t(sensor.bridge));
        request.set(Bandwidth, channel,
                    std::ranges::find(kResistances, sensor.resistance, &Resistance::ohms)->code);
        request.set(Iepe, channel, sensor.excitation <= (kHalfExcitation + kFullExcitation) / 2);
        request.set(Gain, channel, range ? range->Gain : kBridgeRanges[0].Gain);
    }
    if (ErrorCode result = configure(request)) {
        return result;
    }
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        const BridgeSensor& sensor = m_sensors[channel] = sensors[channel];
        m_kernel.store(kGaugeFactors + channel * sizeof(double), sensor.gaugeFactor);
        m_kernel.store(kPoissonRatios + channel * sizeof(double), sensor.poissonRatio);
        m_kernel.store(kSensorKinds + channel * sizeof(SensorKind), sensor.kind);
    }
    return warning;
}

// The narrowest range that holds what the program expects; null when none does.
const VRG_INFO* BridgeInputs::findRange(const BridgeSensor& sensor) const
{
    double low = (sensor.lowest - sensor.offset) / sensor.factor;
    double high = (sensor.highest - sensor.offset) / sensor.factor;
    if (sensor.kind != SensorKind::Scaled) {
        std::tie(low, high) = std::minmax({sensor.outputOf(sensor.lowest), sensor.outputOf(sensor.highest)});
    }
    const auto range = std::ranges::find_if(
        kBridgeRanges, [=](const VRG_INFO& range) { return range.RangeLow < low && high < range.RangeHigh; });
    return range != std::end(kBridgeRanges) ? range : nullptr;
}

// ---------------------------------------------------------------------------------------------
// The module's controller

// Each is for the kind of sensor that it was made with.
void BridgeInputs::loadAdjustments()
{
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        const uint32_t first = kFirstRegister + channel * kRegisters;
        uint32_t kind;
        uint32_t offset;
        uint32_t gain;
        if (!readRegister(first + AdjustedKind, kind)) {
            return;
        }
        if (SensorKind(kind) == m_sensors[channel].kind && readRegister(first + SensorOffset, offset) &&
            readRegister(first + SensorGain, gain)) {
            m_adjustments[channel] = {offset << 8, std::bit_cast<float>(gain)};
        }
    }
}

bool BridgeInputs::readRegister(uint32_t number, uint32_t& value) const
{
    ControlTransfer answer;
    ControlTransfer command = {.request = 3, .address = 0x20, .data = {number}};
    if (!ask({.request = 1, .address = 0x21}, answer) || !command.write(m_kernel, 1) ||
        !ask({.request = 3, .address = 0x21}, answer)) {
        return false;
    }
    value = answer.data[1];
    return true;
}

// Until the controller is no longer busy
bool BridgeInputs::ask(const ControlTransfer& question, ControlTransfer& answer) const
{
    for (uint32_t i = 0; i < kPatience; i++) {
        answer = question;
        if (!answer.read(m_kernel, 1)) {
            return false;
        }
        if ((answer.data[0] & kBusy) == 0) {
            return true;
        }
    }
    return false;
}
