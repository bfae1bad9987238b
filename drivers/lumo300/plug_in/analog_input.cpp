#include "drivers/lumo300/plug_in/analog_input.h"

#include "drivers/lumo300/master/slave_functions.h"
#include "drivers/lumo300/plug_in/input_ranges.h"

namespace lumo {

namespace {

constexpr uint32_t kRawOfZero = 1u << 31; // a scaled integer's raw value is the integer and this

// Firmware from "D2.23" on.
bool scalesByHundred(std::string version)
{
    if (!version.starts_with('D')) {
        return false;
    }
    std::erase_if(version, [](char each) { return each == '.' || each == 'D' || each == ' '; });
    version.resize(3, '0');
    const int number = 100 * (version[0] - '0') + 10 * (version[1] - '0') + (version[2] - '0');
    return number >= 223 && number <= 999;
}

} // namespace

DaqAiImpl::DaqAiImpl(RemoteDevice& device)
    : RemoteModule(device)
    , m_count(m_type.analogChannels)
    , m_ranges(device, s_aiVrgInfoTable, std::bind_front(&DaqAiImpl::buildMap, this))
{
}

// A device opens while its slave is away, unless its temperatures depend on the firmware.
ErrorCode DaqAiImpl::Initialize()
{
    return updateCopies() == Success ? Success : askForDivisor();
}

ErrorCode DaqAiImpl::copySettings()
{
    if (ErrorCode result = m_ranges.follow()) {
        return result;
    }
    for (uint16_t channel = 0; channel < m_type.burnOutChannels; channel++) {
        const bool matters = m_burnOutTypes[channel] == ParticularValue; // all others are up to the slave
        if (ErrorCode result = matters ? askForBurnOutType(channel) : Success) {
            return result;
        }
    }
    return askForDivisor();
}

ErrorCode DaqAiImpl::askForDivisor()
{
    if (!m_type.has(kFinerByVersion)) {
        return Success;
    }
    std::string version;
    if (ErrorCode result = check(readFirmwareVersion(m_slave.handle, m_slave.id, version))) {
        return result;
    }
    const double divisor = scalesByHundred(version) ? 100 : 10;
    if (divisor != m_temperatureDivisor) {
        m_temperatureDivisor = divisor;
        m_ranges.rebuildMaps();
    }
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Samples

ErrorCode DaqAiImpl::ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const bool folded = start >= m_count || count > m_count;
    start = start < m_count ? start : start & (m_count - 1);
    count = std::min(count, m_count);

    const std::lock_guard hold(m_device.lock);
    if (ErrorCode result = updateCopies()) {
        return result;
    }
    const bool wide = m_type.has(kReadsScaled);
    const auto read = wide                   ? &DaqAiImpl::readScaledIntegers
                      : m_type.floatsAt != 0 ? &DaqAiImpl::readMeasured
                                             : &DaqAiImpl::readCodes;
    Samples samples;
    if (ErrorCode result = check((this->*read)(samples))) {
        return result;
    }
    applyGivenMaps(samples);
    if (ErrorCode result = check(replaceBurntOut(samples))) {
        return result;
    }
    const size_t rawSize = wide ? sizeof(uint32_t) : sizeof(uint16_t);
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t channel = (start + i) % m_count;
        if (raw) {
            memcpy(static_cast<uint8_t*>(raw) + i * rawSize, &samples.raw[channel], rawSize);
        }
        if (scaled) {
            scaled[i] = samples.scaled[channel];
        }
    }
    return folded ? WarningParamOutOfRange : Success;
}

Result DaqAiImpl::readCodes(Samples& samples) const
{
    uint16_t codes[kMostAnalogChannels] = {};
    const Result result = getCodes(m_slave, codes);
    for (uint32_t channel = 0; channel < m_count; channel++) {
        const VRG_INFO& range = m_ranges.row(channel);
        samples.raw[channel] = codes[channel];
        samples.scaled[channel] =
            codes[channel] * (range.RangeHigh - range.RangeLow) / UINT16_MAX + range.RangeLow;
    }
    return result;
}

Result DaqAiImpl::readScaledIntegers(Samples& samples) const
{
    int32_t integers[kMostAnalogChannels] = {};
    uint16_t codes[kMostAnalogChannels];
    const Result result = getScaledAndCodes(m_slave, integers, codes);
    for (uint32_t channel = 0; channel < m_count; channel++) {
        samples.raw[channel] = uint32_t(integers[channel]) + kRawOfZero;
        samples.scaled[channel] = integers[channel] / divisorOf(m_ranges.row(channel));
    }
    return result;
}

// The -308 and the -317 have no raw values.
Result DaqAiImpl::readMeasured(Samples& samples) const
{
    float values[kMostAnalogChannels] = {};
    const Result result = getMeasured(m_slave, values);
    std::ranges::copy(values, samples.scaled);
    return result;
}

void DaqAiImpl::applyGivenMaps(Samples& samples) const
{
    for (uint32_t channel = 0; channel < m_count; channel++) {
        if (const ScaleMap& map = m_ranges.map(channel); map.isGiven()) {
            samples.scaled[channel] = map(samples.raw[channel]);
        }
    }
}

// For the other types of return the module puts in a limit of the range by itself.
Result DaqAiImpl::replaceBurntOut(Samples& samples) const
{
    if (m_type.burnOutChannels == 0) {
        return ERR_SUCCESS;
    }
    uint32_t burntOut = 0;
    const Result result = getBurntOut(m_slave, &burntOut);
    for (uint32_t channel = 0; channel < m_count; channel++) {
        if ((burntOut >> channel & 1) && m_burnOutTypes[channel] == ParticularValue) {
            samples.scaled[channel] = m_burnOutValues[channel];
        }
    }
    return result;
}

double DaqAiImpl::divisorOf(const VRG_INFO& range) const
{
    return isTemperature(range.Gain) ? m_temperatureDivisor : isMillivolts(range.Gain) ? 1e7 : 1e4;
}

// ---------------------------------------------------------------------------------------------
// Maps

void DaqAiImpl::buildMap(const VRG_INFO& range, SCALE_TABLE* table) const
{
    const bool wide = m_type.has(kReadsScaled);
    AiBuildMapFunc(&range, wide ? 32 : 16, table);
    if (wide) {
        table->Pieces[0].Coef[0] = -(kRawOfZero / divisorOf(range));
        table->Pieces[0].Coef[1] = 1 / divisorOf(range);
    }
}

ErrorCode DaqAiImpl::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_device.lock);
    if (ErrorCode result = updateCopies()) {
        return result;
    }
    if (ErrorCode result = m_ranges.getPieces(channel % m_count, size, pieces)) {
        return result;
    }
    return channel < m_count ? Success : WarningParamOutOfRange;
}

ErrorCode DaqAiImpl::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    if (channel >= m_count) {
        return ErrorParamOutOfRange;
    }
    if (m_type.floatsAt != 0) { // without raw values a map has nothing to scale
        return ErrorFuncNotSpted;
    }
    const std::lock_guard hold(m_device.lock);
    const ErrorCode result = updateCopies();
    return result ? result : m_ranges.setPieces(channel, size, pieces);
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode DaqAiImpl::accessProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_VrgTypeOfChannels:
        return m_ranges.accessRanges(access);
    case CFG_BurnDetectedReturnTypeOfChannels:
        if (m_type.burnOutChannels == 0) {
            return ErrorPropNotSpted;
        }
        return access.reads() ? readBurnOutTypes(access) : writeBurnOutTypes(access);
    case CFG_BurnoutReturnValueOfChannels:
        if (m_type.burnOutChannels == 0) {
            return ErrorPropNotSpted;
        }
        return access.reads() ? access.answer(m_burnOutValues, m_count)
                              : access.take(m_burnOutValues, m_count);
    case CFG_SaiAutoConvertClockRate:
        return m_type.rates.high != 0 ? accessRate(access) : ErrorPropNotSpted;
    default:
        return accessStored(access);
    }
}

ErrorCode DaqAiImpl::readBurnOutTypes(const PropertyAccess& access)
{
    ErrorCode first = Success;
    for (uint16_t channel = 0; channel < m_count && first == Success; channel++) {
        first = askForBurnOutType(channel);
    }
    keepFirst(first, access.answer(m_burnOutTypes, m_count));
    return first;
}

// The slave tells every type but `ParticularValue`, which is `LowLimit` to it.
ErrorCode DaqAiImpl::askForBurnOutType(uint16_t channel)
{
    uint16_t direction = 0;
    uint16_t enabled = 0;
    if (ErrorCode result = check(getSetting(m_slave, kBurnOutDirection, channel, &direction))) {
        return result;
    }
    if (ErrorCode result = check(getSetting(m_slave, kBurnOutEnabled, channel, &enabled))) {
        return result;
    }
    const BurnoutRetType whenBroken = direction == BurnoutValue_UpScale ? UpLimit : LowLimit;
    const BurnoutRetType type = enabled == 1 ? whenBroken : Current;
    if (type != LowLimit || m_burnOutTypes[channel] != ParticularValue) {
        m_burnOutTypes[channel] = type;
    }
    return Success;
}

ErrorCode DaqAiImpl::writeBurnOutTypes(const PropertyAccess& access)
{
    BurnoutRetType types[kMostAnalogChannels];
    if (ErrorCode result = access.take(types, m_count)) {
        return result;
    }
    ErrorCode first = Success;
    for (uint16_t channel = 0; channel < m_count; channel++) {
        const ErrorCode result = sendBurnOutType(channel, types[channel]);
        if (result == Success) {
            m_burnOutTypes[channel] = types[channel];
        }
        keepFirst(first, result);
    }
    return first;
}

ErrorCode DaqAiImpl::sendBurnOutType(uint16_t channel, BurnoutRetType type) const
{
    if (type != Current && type != ParticularValue && type != UpLimit && type != LowLimit) {
        return ErrorPropValueNotSpted;
    }
    const uint16_t direction = type == UpLimit ? BurnoutValue_UpScale : BurnoutValue_DownScale;
    ErrorCode result = check(setSetting(m_slave, kBurnOutDirection, channel, direction));
    keepFirst(result, check(setSetting(m_slave, kBurnOutEnabled, channel, type != Current)));
    return result;
}

ErrorCode DaqAiImpl::accessRate(const PropertyAccess& access)
{
    if (access.reads()) {
        uint32_t rate = 0;
        ErrorCode result = check(getSamplingRate(m_slave, &rate));
        keepFirst(result, access.answer(double(rate)));
        return result;
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    if (!(rate >= 0)) {
        rate = 0;
        memcpy(access.buffer, &rate, sizeof rate);
    }
    return check(setSamplingRate(m_slave, uint32_t(std::min<double>(rate, UINT32_MAX))));
}

} // namespace lumo
