#include "drivers/zelkoda/bridge_input.h"

#include <algorithm>
#include <bit>

#include "drivers/zelkoda/control_transfer.h"
#include "user/wide_text.h"

namespace {

constexpr Bounds kExcitations = {2.5, 5}; // volts; the module has these two

struct Resistance {
    uint32_t ohms;
    uint8_t code;
};
constexpr Resistance kResistances[] = {{120, 2}, {350, 3}, {1000, 4}};

constexpr const VRG_INFO& kWidestRange = kBridgeRanges[std::size(kBridgeRanges) - 1];

const Resistance* findResistance(const BridgeSensor& sensor)
{
    const auto found = std::ranges::find(kResistances, sensor.resistance, &Resistance::ohms);
    return found != std::end(kResistances) ? found : nullptr;
}

// The narrowest range that holds what the program expects; null when none does. Of a sensor of an unknown
// kind nothing can be expected.
const VRG_INFO* findRange(const BridgeSensor& sensor)
{
    if (sensor.kind != SensorKind::StrainGauge && sensor.kind != SensorKind::Scaled) {
        return &kWidestRange;
    }
    const Bounds outputs = sensor.expectedOutputs();
    const auto range = std::ranges::find_if(kBridgeRanges, [&](const VRG_INFO& range) {
        return range.RangeLow < outputs.low && outputs.high < range.RangeHigh;
    });
    return range != std::end(kBridgeRanges) ? range : nullptr;
}

} // namespace

BridgeInputs::BridgeInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec,
                           std::span<const FixedRate> rates)
    : FixedRateInputs(device, spec, bufferedSpec, rates)
{
    loadAdjustments(); // without them, the sensors count as perfect
}

// Each adjustment is for the kind of sensor that it was made with.
ErrorCode BridgeInputs::loadAdjustments()
{
    const ModuleController controller = controllerOf(m_kernel);
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        const auto read = [&](BridgeRegister which, uint32_t& value) {
            const ErrorCode result = controller.readRegister(bridgeRegister(channel, which), value);
            return result != Success ? result : controller.waitUntilReady();
        };
        uint32_t kind = 0;
        uint32_t offset = 0;
        uint32_t gain = 0;
        if (ErrorCode result = read(AdjustedKind, kind)) {
            return result;
        }
        if (SensorKind(kind) != m_sensors[channel].kind) {
            continue;
        }
        if (ErrorCode result = read(SensorOffset, offset)) {
            return result;
        }
        if (ErrorCode result = read(SensorGain, gain)) {
            return result;
        }
        m_adjustments[channel] = {int32_t(offset << m_spec.calibration.shift), std::bit_cast<float>(gain)};
    }
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Samples

// After the codes of all channels come those for half the excitation.
uint32_t BridgeInputs::calibrationPair(uint32_t channel, const VRG_INFO&) const
{
    return settingOf(Iepe, channel) != IepeOff ? kChannels + channel : channel;
}

// What this program expects of the sensor, and what all programs share.
BridgeSensor BridgeInputs::sensorInForce(uint32_t channel) const
{
    BridgeSensor sensor = m_sensors[channel];
    const auto resistance = std::ranges::find(kResistances, settingOf(Bandwidth, channel), &Resistance::code);
    sensor.bridge = MeasureType(settingOf(Connection, channel));
    sensor.resistance = resistance != std::end(kResistances) ? resistance->ohms : 0;
    sensor.excitation = settingOf(Iepe, channel) != IepeOff ? kExcitations.low : kExcitations.high;
    sensor.gaugeFactor = m_kernel.read<double>(kGaugeFactors + channel * sizeof(double));
    sensor.poissonRatio = m_kernel.read<double>(kPoissonRatios + channel * sizeof(double));
    return sensor;
}

// Of a strain gauge, whose formula takes the code of its zero for half of the range. A module that was never
// calibrated has equal codes.
float BridgeInputs::calibratedGain(uint32_t channel) const
{
    const VRG_INFO& range = rangeOf(channel);
    const auto [zero, second] = calibrationCodes(channel, range);
    const double span = referenceOf(range, m_spec.calibration.references).span;
    return zero != second ? float(span / range.RangeHigh * zero / (double(second) - zero)) : 1;
}

void BridgeInputs::scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                         uint32_t position) const
{
    for (uint32_t first = 0; first < std::min(count, scan.count); first++) {
        const uint32_t channel = scan.channels[(position + first) % scan.count];
        const BridgeSensor sensor = sensorInForce(channel);
        const BridgeSensor::Formula strainOf = sensor.wiring().strainOf;
        const VRG_INFO* known = rangeInForce(channel); // another program may have changed it
        const VRG_INFO& range = known ? *known : rangeOf(channel);
        const uint32_t zero = calibrationCodes(channel, range).first; // the code without any strain
        const float stored = m_adjustments[channel].gain;
        const double outputStep = range.RangeHigh * (stored != 0 ? stored : calibratedGain(channel)) / zero;
        for (uint32_t i = first; i < count; i += scan.count) {
            const int64_t shifted =
                int64_t(static_cast<const uint32_t*>(raw)[i]) + m_adjustments[channel].offset;
            const uint32_t code = uint32_t(std::clamp<int64_t>(shifted, 0, m_spec.codeMask));
            const double value =
                sensor.kind == SensorKind::Scaled
                    ? mapOf(channel)(code) * sensor.factor + sensor.offset
                    : strainOf((double(code) - zero) * outputStep, sensor.gaugeFactor, sensor.poissonRatio);
            values[i] = value < sensor.lowest    ? sensor.lowest
                        : value > sensor.highest ? sensor.highest
                                                 : value;
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode BridgeInputs::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_VrgTypeOfChannels:
        return access.reads() ? readKinds(access) : Success;
    case CFG_SensorDescriptionOfChannels:
        return access.reads() ? readDescription(access) : writeDescription(access);
    default:
        return AiModule::property(access);
    }
}

SensorKind BridgeInputs::sharedKind(uint32_t channel) const
{
    return m_kernel.read<SensorKind>(kSensorKinds + channel * sizeof(SensorKind));
}

ErrorCode BridgeInputs::readKinds(const PropertyAccess& access) const
{
    ValueRange kinds[kChannels];
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        kinds[channel] = sharedKind(channel) == SensorKind::Scaled ? Bridge_ScaledSensor : Bridge_Strain;
    }
    return access.answer(kinds, kChannels);
}

std::string BridgeInputs::describe(uint32_t channel) const
{
    BridgeSensor sensor = sensorInForce(channel);
    sensor.kind = sharedKind(channel);
    return sensor.describe();
}

ErrorCode BridgeInputs::readDescription(const PropertyAccess& access) const
{
    std::string text;
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        text += describe(channel);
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
    NewSensors sensors;
    if (!parse(toUtf8(wide.substr(0, wide.find(L'\0'))), sensors)) {
        return ErrorPropValueNotSpted;
    }
    const ErrorCode result = notify(access, setUp(sensors));
    if (!ZelFailed(result)) {
        m_described = true;
        loadAdjustments();
    }
    return result;
}

// A program that describes one channel writes the others back as it has read them, with two decimals. Taken
// at their word, these would lose their sensors.
bool BridgeInputs::parse(std::string_view text, NewSensors& sensors) const
{
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        const size_t end = text.find('}');
        if (end == text.npos) {
            return false;
        }
        BridgeSensor sensor = m_sensors[channel];
        sensor.take(text.substr(0, end));
        if (!sensor.hasBridge() || !findResistance(sensor)) {
            return false;
        }
        if (text.substr(0, end + 1) != describe(channel)) {
            if (sensor.kind == SensorKind::Scaled && sensor.factor == 0) {
                return false;
            }
            sensors[channel] = sensor;
        }
        text.remove_prefix(end + 1);
    }
    return text.find('}') == text.npos;
}

// Sends the settings that the sensors need, one after the other, and keeps the sensors when the module has
// taken all.
ErrorCode BridgeInputs::setUp(NewSensors& sensors)
{
    ErrorCode warning = Success;
    ChannelRequest wanted = currentSettings();
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        if (!sensors[channel]) {
            continue;
        }
        BridgeSensor& sensor = *sensors[channel];
        const VRG_INFO* range = findRange(sensor);
        if (kExcitations.limit(sensor.excitation) != Success || !range) {
            warning = WarningPropValueOutOfRange;
        }
        wanted.set(Connection, channel, uint32_t(sensor.bridge));
        wanted.set(Bandwidth, channel, findResistance(sensor)->code);
        wanted.set(Iepe, channel, sensor.excitation <= (kExcitations.low + kExcitations.high) / 2);
        wanted.set(Gain, channel, range ? range->Gain : kWidestRange.Gain);
    }
    for (Setting setting : {Connection, Bandwidth, Iepe, Gain}) {
        ChannelRequest request = currentSettings();
        for (uint32_t channel = 0; channel < kChannels; channel++) {
            request.set(setting, channel, wanted.settings[channel][setting]);
        }
        if (ErrorCode result = configure(request)) {
            return result;
        }
    }
    for (uint32_t channel = 0; channel < kChannels; channel++) {
        if (sensors[channel]) {
            keep(channel, *sensors[channel]);
        }
    }
    return warning;
}

void BridgeInputs::keep(uint32_t channel, const BridgeSensor& sensor)
{
    m_sensors[channel] = sensor;
    m_kernel.store(kGaugeFactors + channel * sizeof(double), sensor.gaugeFactor);
    m_kernel.store(kPoissonRatios + channel * sizeof(double), sensor.poissonRatio);
    m_kernel.store(kSensorKinds + channel * sizeof(SensorKind), sensor.kind);
}
