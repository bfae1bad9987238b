#include "drivers/lumo300/plug_in/digital.h"

#include "drivers/common/device/fold_range.h"

namespace lumo {

namespace {

constexpr uint32_t kLinesPerPort = 8;
constexpr double kWatchdogSteps = 10; // in a unit of the feed interval
constexpr double kLongestFeedInterval = UINT16_MAX / kWatchdogSteps;

// A mask is written as a word, or as the bytes that its read has given.
ErrorCode takeMask(const PropertyAccess& access, uint32_t ports, uint32_t& mask)
{
    mask = 0;
    return access.take(reinterpret_cast<uint8_t*>(&mask),
                       std::clamp<uint32_t>(access.size, ports, sizeof mask));
}

} // namespace

DaqDioImpl::DaqDioImpl(RemoteDevice& device)
    : RemoteModule(device)
    , m_inputPorts(m_type.inputs.ports())
    , m_outputPorts(m_type.outputs.ports())
{
}

// Answers the first failure.
ErrorCode DaqDioImpl::SyncPropFromDevice()
{
    if (m_type.safeOutputs == 0) { // only one type of module has settings
        return Success;
    }
    ErrorCode first = Success;
    const auto valueOf = [&](const Setting& setting, uint16_t channel) {
        uint16_t value = 0;
        keepFirst(first, check(getSetting(m_slave, setting, channel, &value)));
        return value;
    };
    for (uint16_t port = 0; port < m_inputPorts; port++) {
        m_filterEnabled[port] = valueOf(kInputFilterEnabled, port) != 0;
        keepFirst(first, check(getInputFilterTime(m_slave, port, &m_filterTime[port])));
    }
    for (uint16_t channel = 0; channel < m_type.safeOutputs; channel++) {
        m_safeEnabled[channel] = uint8_t(valueOf(kSafeStateEnabled, channel));
    }
    for (uint16_t channel = 0; channel < m_type.safeOutputs; channel++) {
        keepSafeLevel(channel, valueOf(kSafeStateValue, channel) != 0);
    }
    uint16_t steps = 0;
    keepFirst(first, check(getWatchdogTime(m_slave, &steps)));
    m_feedInterval = steps / kWatchdogSteps;
    return first;
}

template <class Value>
ErrorCode DaqDioImpl::answerSetting(const PropertyAccess& access, const Value& setting)
{
    ErrorCode result = updateCopies();
    keepFirst(result, access.answer(setting));
    return result;
}

void DaqDioImpl::keepSafeLevel(uint32_t channel, bool high)
{
    m_safeLevels = uint8_t((m_safeLevels & ~(1u << channel)) | uint32_t(high) << channel);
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
    return enableSafeStates(enabled, m_type.safeOutputs);
}

ErrorCode DaqDioImpl::enableSafeStates(const uint8_t* enabled, uint32_t count)
{
    ErrorCode first = Success;
    for (uint16_t channel = 0; channel < count; channel++) {
        const ErrorCode result = check(setSetting(m_slave, kSafeStateEnabled, channel, enabled[channel]));
        if (result == Success) {
            m_safeEnabled[channel] = enabled[channel];
        }
        keepFirst(first, result);
    }
    return first;
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode DaqDioImpl::accessProperty(const PropertyAccess& access)
{
    const bool hasSafeStates = m_type.safeOutputs != 0;
    switch (access.id) {
    case CFG_DiInversePorts:
        return access.reads() ? access.answer(m_inversion, m_inputPorts)
                              : access.take(m_inversion, m_inputPorts);
    case CFG_NoiseFilterEnabledChannels:
        return m_inputPorts != 0 ? accessFilterEnabled(access) : ErrorPropNotSpted;
    case CFG_NoiseFilterOverallBlockTime:
        return accessFilterTime(access);
    case CFG_DoReflectWdtFeedInterval:
        return hasSafeStates ? accessFeedInterval(access) : ErrorPropNotSpted;
    case CFG_DoReflectWdtLockValue:
        return hasSafeStates ? accessSafeValues(access) : ErrorPropNotSpted;
    case CFG_DeviceWdtDoEnabled:
        return hasSafeStates ? accessSafeEnabled(access) : ErrorPropNotSpted;
    default:
        return accessStored(access);
    }
}

// A write has a bit for each port.
ErrorCode DaqDioImpl::accessFilterEnabled(const PropertyAccess& access)
{
    if (access.reads()) {
        return m_type.filteredInputs != 0 ? answerSetting(access, m_filterEnabled) : ErrorPropNotSpted;
    }
    uint32_t mask;
    if (ErrorCode result = takeMask(access, m_inputPorts, mask)) {
        return result;
    }
    ErrorCode first = Success;
    for (uint16_t port = 0; port < m_inputPorts; port++) {
        const bool on = mask >> port & 1;
        const ErrorCode result = check(setSetting(m_slave, kInputFilterEnabled, port, on));
        if (result == Success) {
            m_filterEnabled[port] = on;
        }
        keepFirst(first, result);
    }
    return first;
}

// A write has one time for all ports, and gets back the one that the module has taken.
ErrorCode DaqDioImpl::accessFilterTime(const PropertyAccess& access)
{
    if (access.reads()) {
        return m_type.filteredInputs != 0 ? answerSetting(access, m_filterTime) : ErrorPropNotSpted;
    }
    double time;
    if (ErrorCode result = access.take(time)) {
        return result;
    }
    ErrorCode first = Success;
    for (uint16_t port = 0; port < m_inputPorts; port++) {
        keepFirst(first, check(setInputFilterTime(m_slave, port, time)));
        const ErrorCode readBack = check(getInputFilterTime(m_slave, port, &m_filterTime[port]));
        if (readBack == Success) {
            memcpy(access.buffer, &m_filterTime[port], sizeof time);
        }
        keepFirst(first, readBack);
    }
    return first;
}

ErrorCode DaqDioImpl::accessFeedInterval(const PropertyAccess& access)
{
    if (access.reads()) {
        return answerSetting(access, m_feedInterval);
    }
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
    m_feedInterval = interval;
    return Success;
}

// All outputs with a safe state are in the first port.
ErrorCode DaqDioImpl::accessSafeValues(const PropertyAccess& access)
{
    if (access.reads()) {
        return answerSetting(access, m_safeLevels);
    }
    uint32_t mask;
    if (ErrorCode result = takeMask(access, m_outputPorts, mask)) {
        return result;
    }
    ErrorCode first = Success;
    for (uint16_t channel = 0; channel < m_type.safeOutputs; channel++) {
        const bool high = mask >> channel & 1;
        const ErrorCode result = check(setSetting(m_slave, kSafeStateValue, channel, high));
        if (result == Success) {
            keepSafeLevel(channel, high);
        }
        keepFirst(first, result);
    }
    return first;
}

// A write sets as many channels as it has bytes.
ErrorCode DaqDioImpl::accessSafeEnabled(const PropertyAccess& access)
{
    if (access.reads()) {
        return answerSetting(access, m_safeEnabled);
    }
    const uint32_t count = std::clamp(access.size, m_outputPorts, m_type.safeOutputs);
    uint8_t enabled[kMostSafeOutputs];
    if (ErrorCode result = access.take(enabled, count)) {
        return result;
    }
    return enableSafeStates(enabled, count);
}

} // namespace lumo
