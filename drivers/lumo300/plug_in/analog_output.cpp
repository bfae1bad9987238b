#include "drivers/lumo300/plug_in/analog_output.h"

#include "drivers/common/analog/output_codes.h"

namespace lumo {

namespace {

constexpr uint32_t kResolution = 16;

// clang-format off
constexpr VRG_INFO s_aoVrgInfoTable[] = {
    {V_Neg5To5,   LUMO300_V_Neg5To5,    -5,  5},
    {V_Neg10To10, LUMO300_V_Neg10To10, -10, 10},
    {V_0To5,      LUMO300_V_0To5,        0,  5},
    {V_0To10,     LUMO300_V_0To10,       0, 10},
    {mA_4To20,    LUMO300_mA_4To20,      4, 20},
    {mA_0To20,    LUMO300_mA_0To20,      0, 20},
};
// clang-format on

void buildMap(const VRG_INFO& range, SCALE_TABLE* table)
{
    if (range.VrgType == mA_4To20 || range.VrgType == mA_0To20) {
        AoBuildCurrentMapFunc(&range, kResolution, 0, table);
    } else {
        AoBuildVoltageMapFunc(&range, kResolution, 0, 0.0, table);
    }
}

} // namespace

DaqAoImpl::DaqAoImpl(RemoteDevice& device)
    : RemoteModule(device)
    , m_count(m_type.analogChannels)
    , m_ranges(device, s_aoVrgInfoTable, buildMap)
{
}

ErrorCode DaqAoImpl::WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    if (start >= m_count || count > m_count || (!raw && !areNumbers(scaled, count))) {
        return ErrorParamOutOfRange;
    }
    if (ErrorCode refusal = checkPrivilege()) {
        return refusal;
    }
    count = std::min(count, m_count - start); // values past the last channel go nowhere

    const std::lock_guard hold(m_device.lock);
    uint16_t codes[kMostAnalogChannels];
    for (uint32_t i = 0; i < count; i++) {
        if (raw) {
            memcpy(&codes[i], static_cast<const uint8_t*>(raw) + i * sizeof *codes, sizeof *codes);
        } else if (ErrorCode result = checkMap(start + i)) {
            return result;
        } else {
            codes[i] = uint16_t(scaleToCode(m_ranges.map(start + i), scaled[i], UINT16_MAX));
        }
    }
    ErrorCode first = Success;
    for (uint32_t i = 0; i < count; i++) {
        keepFirst(first, send(start + i, codes[i]));
    }
    return first;
}

// Reading the outputs first shows that the slave is there and has the image that is expected.
ErrorCode DaqAoImpl::send(uint32_t channel, uint16_t code) const
{
    uint16_t current[kMostAnalogChannels];
    if (ErrorCode result = check(getCodes(m_slave, current))) {
        return result;
    }
    return check(setCode(m_slave, uint16_t(channel), code));
}

// The map of another range would put out a wrong value.
ErrorCode DaqAoImpl::checkMap(uint32_t channel)
{
    if (channel >= m_count) {
        return ErrorParamOutOfRange;
    }
    if (ErrorCode result = updateCopies()) {
        return result;
    }
    return m_ranges.isKnown(channel) ? Success : ErrorFuncNotInited;
}

ErrorCode DaqAoImpl::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_device.lock);
    const ErrorCode refusal = checkMap(channel);
    return refusal ? refusal : m_ranges.getPieces(channel, size, pieces);
}

ErrorCode DaqAoImpl::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_device.lock);
    const ErrorCode refusal = checkMap(channel);
    return refusal ? refusal : m_ranges.setPieces(channel, size, pieces);
}

ErrorCode DaqAoImpl::accessProperty(const PropertyAccess& access)
{
    if (access.id != CFG_VrgTypeOfChannels) {
        return accessStored(access);
    }
    return access.reads() ? m_ranges.accessRanges(access) : writeRanges(access);
}

// An output keeps its code, which another range turns into another value. So it goes to 0 there, or to the
// end of the range that is nearest to it.
ErrorCode DaqAoImpl::writeRanges(const PropertyAccess& access)
{
    if (ErrorCode result = updateCopies()) {
        return result;
    }
    const VRG_INFO* former[kMostAnalogChannels];
    for (uint32_t channel = 0; channel < m_count; channel++) {
        former[channel] = &m_ranges.row(channel);
    }
    ErrorCode first = m_ranges.accessRanges(access);
    if (first != Success) {
        m_ranges.follow(); // the slave may have taken what has failed
    }
    for (uint32_t channel = 0; channel < m_count; channel++) {
        if (former[channel] != &m_ranges.row(channel)) {
            const auto code = uint16_t(scaleToCode(m_ranges.map(channel), 0, UINT16_MAX));
            const ErrorCode result = send(channel, code);
            keepFirst(first, result ? send(channel, code) : Success); // a program finds the new range set
        }
    }
    return first;
}

} // namespace lumo
