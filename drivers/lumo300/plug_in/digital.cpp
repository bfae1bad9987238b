#include "drivers/lumo300/plug_in/digital.h"

#include "drivers/common/device/bounds.h"
#include "drivers/common/device/fold_range.h"

namespace lumo {

namespace {

constexpr uint32_t kLinesPerPort = 8;
constexpr double kWatchdogSteps = 10; // in a unit of the feed interval
constexpr double kLongestFeedInterval = UINT16_MAX / kWatchdogSteps;

} // namespace

DaqDioImpl::DaqDioImpl(RemoteDevice& device)
    : RemoteModule(device)
    , m_inputPorts(m_type.inputs.ports())
    , m_outputPorts(m_type.outputs.ports())
{
}

// From the first failure on, all stays as it was last.
ErrorCode DaqDioImpl::copySettings()
{
    if (m_type.safeOutputs == 0) { // only one type of module has settings
        return Success;
    }
    ErrorCode first = Success;
    const auto copyFlags = [&](const Setting& setting, uint32_t count, uint8_t* flags) {
        for (uint16_t channel = 0; channel < count; channel++) {
            uint16_t value = flags[channel];
            first = first ? first : check(getSetting(m_slave, setting, channel, &value));
            flags[channel] = value != 0;
        }
    };
    copyFlags(kInputFilterEnabled, m_inputPorts, m_filterEnabled);
    for (uint16_t port = 0; port < m_inputPorts; port++) {
        first = first ? first : check(getInputFilterTime(m_slave, port, &m_filterTime[port]));
    }
    copyFlags(kSafeStateEnabled, m_type.safeOutputs, m_safeEnabled);
    copyFlags(kSafeStateValue, m_type.safeOutputs, m_safeLevels);
    return first ? first : check(getWatchdogTime(m_slave, &m_feedSteps));
}

// ---------------------------------------------------------------------------------------------
// Ports

ErrorCode DaqDioImpl::DiReadPort(uint32_t start, uint32_t count, uint8_t* data)
{
    return readPorts(kInputImage, start, count, data);
}

ErrorCode DaqDioImpl::DoReadPort(uint32_t start, uint32_t count, uint8_t* data)
{
    return readPorts(kOutputImage, start, count, data);
}

ErrorCode DaqDioImpl::readPorts(Direction side, uint32_t start, uint32_t count, uint8_t* data)
{
    if (!data) {
        return ErrorBufferIsNull;
    }
    const bool inputs = side == kInputImage;
    const uint32_t ports = inputs ? m_inputPorts + m_outputPorts : m_outputPorts;
    const ErrorCode folded = foldRange(start, count, ports);
    if (ZelFailed(folded)) {
        return folded;
    }
    const std::lock_guard hold(m_device.lock);
    uint32_t high = 0;
    uint32_t lines = 0;
    if (ErrorCode result = check((inputs ? getLines : getOutputs)(m_slave, &high, &lines))) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t port = (start + i) % ports;
        data[i] = uint8_t(lines >> port * kLinesPerPort) ^ (inputs ? m_inversion[port] : 0);
    }
    return folded;
}

ErrorCode DaqDioImpl::DoWritePort(uint32_t start, uint32_t count, uint8_t* data)
{
    if (!data) {
        return ErrorBufferIsNull;
    }
    if (start >= m_outputPorts || count > m_outputPorts) {
        return ErrorParamOutOfRange;
    }
    if (ErrorCode refusal = checkPrivilege()) {
        return refusal;
    }
    if (count == 0) {
        return Success;
    }
    const std::lock_guard hold(m_device.lock);
    uint32_t high = 0;
    uint32_t lines = 0;
    if (ErrorCode result = check(getOutputs(m_slave, &high, &lines))) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t shift = (start + i) % m_outputPorts * kLinesPerPort;
        lines = (lines & ~(0xFFu << shift)) | uint32_t(data[i]) << shift;
    }
    return check(setOutputs(m_slave, high, lines));
}

ErrorCode DaqDioImpl::DoWriteBit(uint32_t port, uint32_t bit, uint8_t value)
{
    const uint32_t line = port * kLinesPerPort + bit;
    if (port >= m_outputPorts || bit >= kLinesPerPort || line >= m_type.outputs.count) {
        return ErrorParamOutOfRange;
    }
    if (ErrorCode refusal = checkPrivilege()) {
        return refusal;
    }
    const std::lock_guard hold(m_device.lock);
    return check(setOutput(m_slave, uint16_t(line), value != 0));
}

// The master's frames feed the watchdog; a program only says whether the outputs heed it.
ErrorCode DaqDioImpl::WdtExec(WdtAction action)
{
    if (action != WdtStart && action != WdtStop) {
        return ErrorPropNotSpted;
    }
    if (ErrorCode refusal = checkPrivilege()) {
        return refusal;
    }
    if (m_type.safeOutputs == 0) {
        return m_inputPorts + m_outputPorts == 0 ? Success : ErrorFuncNotSpted;
    }
    uint8_t enabled[kMostSafeOutputs];
    std::ranges::fill(enabled, action == WdtStart);
    const std::lock_guard hold(m_device.lock);
    return writeFlags(kSafeStateEnabled, enabled, m_safeEnabled);
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode DaqDioImpl::accessProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_DiInversePorts:
        return access.reads() ? access.answer(m_inversion, m_inputPorts)
                              : access.take(m_inversion, m_inputPorts);
    case CFG_NoiseFilterEnabledChannels:
        if (m_inputPorts == 0) {
            return ErrorPropNotSpted;
        }
        break;
    case CFG_NoiseFilterOverallBlockTime:
        break;
    case CFG_DoReflectWdtFeedInterval:
    case CFG_DoReflectWdtLockValue:
    case CFG_DeviceWdtDoEnabled:
        if (m_type.safeOutputs == 0) {
            return ErrorPropNotSpted;
        }
        break;
    default:
        return accessStored(access);
    }
    return access.reads() ? readSetting(access) : writeSetting(access);
}

ErrorCode DaqDioImpl::readSetting(const PropertyAccess& access)
{
    if (m_type.safeOutputs == 0) {
        return ErrorPropNotSpted;
    }
    ErrorCode result = copySettings();
    uint8_t safeLevels = 0;
    switch (access.id) {
    case CFG_NoiseFilterEnabledChannels:
        keepFirst(result, access.answer(m_filterEnabled));
        break;
    case CFG_NoiseFilterOverallBlockTime:
        keepFirst(result, access.answer(m_filterTime));
        break;
    case CFG_DoReflectWdtFeedInterval:
        keepFirst(result, access.answer(m_feedSteps / kWatchdogSteps));
        break;
    case CFG_DoReflectWdtLockValue: // all outputs with a safe state are in the first port
        for (uint32_t channel = 0; channel < kMostSafeOutputs; channel++) {
            safeLevels |= uint8_t(m_safeLevels[channel] << channel);
        }
        keepFirst(result, access.answer(safeLevels));
        break;
    default:
        keepFirst(result, access.answer(m_safeEnabled));
    }
    return result;
}

ErrorCode DaqDioImpl::writeSetting(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_NoiseFilterEnabledChannels: // a bit for each port
        return writeMask(access, m_inputPorts, kInputFilterEnabled, {m_filterEnabled, m_inputPorts});
    case CFG_NoiseFilterOverallBlockTime:
        return writeFilterTime(access);
    case CFG_DoReflectWdtFeedInterval:
        return writeFeedInterval(access);
    case CFG_DoReflectWdtLockValue:
        return writeMask(access, m_outputPorts, kSafeStateValue, m_safeLevels);
    default:
        return writeSafeEnabled(access);
    }
}

// A mask comes as a word, or as the bytes that its read has given.
ErrorCode DaqDioImpl::writeMask(const PropertyAccess& access, uint32_t ports, const Setting& setting,
                                std::span<uint8_t> copies)
{
    uint32_t mask = 0;
    if (ErrorCode result = access.take(reinterpret_cast<uint8_t*>(&mask),
                                       std::clamp<uint32_t>(access.size, ports, sizeof mask))) {
        return result;
    }
    uint8_t flags[kMostSafeOutputs];
    for (uint32_t channel = 0; channel < copies.size(); channel++) {
        flags[channel] = mask >> channel & 1;
    }
    return writeFlags(setting, flags, copies);
}

// Sends every flag, whatever becomes of the others, and keeps those that the slave has taken.
ErrorCode DaqDioImpl::writeFlags(const Setting& setting, const uint8_t* flags, std::span<uint8_t> copies)
{
    ErrorCode first = Success;
    for (uint16_t channel = 0; channel < copies.size(); channel++) {
        const ErrorCode result = check(setSetting(m_slave, setting, channel, flags[channel]));
        if (result == Success) {
            copies[channel] = flags[channel];
        }
        keepFirst(first, result);
    }
    return first;
}

// One time for all ports. The program gets back the one that the module has taken.
ErrorCode DaqDioImpl::writeFilterTime(const PropertyAccess& access)
{
    double time;
    if (ErrorCode result = access.take(time)) {
        return result;
    }
    const ErrorCode limited = limitTo(time, LUMO391_DI_FLT_TIME_RANGE_MIN, LUMO391_DI_FLT_TIME_RANGE_MAX);
    ErrorCode first = Success;
    for (uint16_t port = 0; port < m_inputPorts; port++) {
        keepFirst(first, check(setInputFilterTime(m_slave, port, time)));
        const ErrorCode readBack = check(getInputFilterTime(m_slave, port, &m_filterTime[port]));
        if (readBack == Success) {
            memcpy(access.buffer, &m_filterTime[port], sizeof time);
        }
        keepFirst(first, readBack);
    }
    keepFirst(first, limited);
    return first;
}

ErrorCode DaqDioImpl::writeFeedInterval(const PropertyAccess& access)
{
    double interval;
    if (ErrorCode result = access.take(interval)) {
        return result;
    }
    if (!(interval >= 0 && interval <= kLongestFeedInterval)) {
        return ErrorPropValueOutOfRange;
    }
    // The time 0 turns the watchdog off, so no other interval may end as that.
    const uint16_t steps = interval == 0 ? 0 : uint16_t(std::max(interval * kWatchdogSteps, 1.0));
    if (ErrorCode result = check(setWatchdogTime(m_slave, steps))) {
        return result;
    }
    m_feedSteps = steps;
    return Success;
}

// Sets as many channels as there are bytes.
ErrorCode DaqDioImpl::writeSafeEnabled(const PropertyAccess& access)
{
    uint8_t enabled[kMostSafeOutputs];
    const uint32_t count = std::clamp(access.size, m_outputPorts, m_type.safeOutputs);
    const ErrorCode result = access.take(enabled, count);
    return result ? result : writeFlags(kSafeStateEnabled, enabled, {m_safeEnabled, count});
}

} // namespace lumo
