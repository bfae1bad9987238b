#include "drivers/zelkoda/calibration/bridge_calibration.h"

#include <utility>

namespace {

// In the words of the configuration
constexpr uint32_t kGainMask = 0xFF;
constexpr uint32_t kExcitationShift = 14; // in the first one
constexpr uint32_t kExcitationMask = 3 << kExcitationShift;

} // namespace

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
        const uint32_t at = codeAt(place.item * m_channels + place.channel, place.kind);
        m_codesChanged = m_codesChanged || m_kernel.read<uint32_t>(at) != code;
        m_kernel.store(at, code);
        showAtFirst(subject, code);
    }
    return Success;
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

// A module that is gone gets the program's settings when it comes back.
ErrorCode BridgeCalibration::cleanUp(CaliWork)
{
    const ErrorCode result = m_configuration ? writeConfiguration(controller(), *m_configuration) : Success;
    if (result == Success || m_kernel.frozen()) {
        m_configuration.reset();
    }
    if (std::exchange(m_codesChanged, false)) {
        m_converters.restored(); // it builds its maps anew
    }
    return result;
}
