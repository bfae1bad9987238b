#include "drivers/zelkoda/calibration/bridge_calibration.h"

#include <cmath>

#include "drivers/zelkoda/bridge_input.h"

namespace {

// In the words of the configuration
constexpr uint32_t kGainMask = 0xFF;
constexpr uint32_t kExcitationShift = 14; // in the first one
constexpr uint32_t kExcitationMask = 3 << kExcitationShift;

// The output of a bridge, as a part of its excitation
constexpr const VRG_INFO& kWidestRange = *std::ranges::max_element(kBridgeRanges, {}, &VRG_INFO::RangeHigh);
constexpr double kSignals[] = {0, 0.8}; // that the user applies for offset and gain
constexpr double kLargestError = 0.025; // of any converter, as a part of all codes

constexpr double kMidScale = 0x800000;
constexpr uint32_t kHighestCode = 0xFFFFFF;

constexpr double kVolts[] = {5, 2.5}; // the whole excitation, and half of it

constexpr uint32_t kDroppedSamples = 10;
constexpr uint32_t kSamples = 100;

} // namespace

BridgeCalibration::BridgeCalibration(DeviceModule& device)
    : InputCalibration(device, bridgeTree())
{
}

// All channels get their widest range with it.
ErrorCode BridgeCalibration::selectExcitation(uint32_t half)
{
    ControlTransfer configuration;
    if (ErrorCode result = readConfiguration(controller(), configuration)) {
        return result;
    }
    if (!m_configuration) {
        m_configuration = configuration;
    }
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        configuration.data[channel] &= ~kGainMask;
    }
    configuration.data[0] = (configuration.data[0] & ~kExcitationMask) | half << kExcitationShift;
    const ErrorCode result = writeConfiguration(controller(), configuration);
    return result ? result : controller().waitUntilReady();
}

ErrorCode BridgeCalibration::select(const CaliSubject& subject)
{
    return selectExcitation(subject.place.item);
}

ErrorCode BridgeCalibration::readAllCodes()
{
    for (const CaliSection& section : m_sections) {
        const CaliSubject& subject = section.subjects[0];
        const CaliPlace& place = subject.place;
        uint32_t code = 0;
        const ErrorCode selected = place.isGain() ? Success : selectExcitation(place.item);
        if (ErrorCode result = selected ? selected : readTrim(subject.trims[0], code)) {
            return result;
        }
        keepInBlock(place, code);
        showAtFirst(subject, code);
    }
    return Success;
}

void BridgeCalibration::keepInBlock(const CaliPlace& place, uint32_t code)
{
    const uint32_t at = codeAt(place.item * m_channels + place.channel, place.kind);
    m_codesChanged = m_codesChanged || m_kernel.read<uint32_t>(at) != code;
    m_kernel.store(at, code);
}

ErrorCode BridgeCalibration::setUp(const CaliPlace& place)
{
    const ErrorCode result = convertFreely(controller(), kBridgeConversions);
    return result ? result : selectExcitation(place.item);
}

bool BridgeCalibration::keepConverting(uint32_t channel)
{
    InputCalibration::keepConverting(channel);
    return true;
}

// The subject shows the volts that were measured.
bool BridgeCalibration::makeCode(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    const auto readIn = [&](const VRG_INFO&) -> std::optional<uint32_t> {
        const std::optional<double> reading =
            settledMean(kDroppedSamples, kSamples, [&] { return read(place.channel, nullptr); });
        codes.value = (reading.value_or(kMidScale) / kMidScale - 1) * kVolts[place.item];
        return reading ? std::optional(uint32_t(std::lround(*reading))) : std::nullopt;
    };
    const std::optional<uint32_t> code = codeOf({.value = kSignals[place.isGain()],
                                                 .range = &kWidestRange,
                                                 .highestCode = kHighestCode,
                                                 .largestError = kLargestError},
                                                readIn);
    if (!code || !setTrim(subject, subject.trims[0], *code)) {
        return false;
    }
    keepInBlock(place, *code);
    codes.codes[0] = *code;
    return true;
}

// During a run the program may have described other sensors, and new codes need new maps. A module that is
// gone gets the program's settings when it comes back.
ErrorCode BridgeCalibration::cleanUp(CaliWork ended)
{
    const ErrorCode result = firstFailure({
        m_configuration ? writeConfiguration(controller(), *m_configuration) : Success,
        ended == CaliWork::Run || m_codesChanged ? m_inputs->resendSettings() : Success,
    });
    if (result == Success || m_kernel.frozen()) {
        m_configuration.reset();
        m_codesChanged = false;
    }
    return result;
}
