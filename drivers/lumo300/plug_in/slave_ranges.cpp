#include "drivers/lumo300/plug_in/slave_ranges.h"

namespace lumo {

SlaveRanges::SlaveRanges(RemoteDevice& device, std::span<const VRG_INFO> rows, BuildMap build)
    : m_device(device)
    , m_count(device.slave.module.analogChannels)
    , m_rows(rows)
    , m_build(std::move(build))
{
    for (uint32_t channel = 0; channel < m_count; channel++) {
        adopt(channel, device.slave.module.defaultRange(channel));
    }
}

void SlaveRanges::adopt(uint32_t channel, uint16_t code)
{
    m_channels[channel].code = code;
    const VRG_INFO* const found = VrgFindItemByGain(code, m_rows.data(), uint32_t(m_rows.size()));
    if (found && found != m_channels[channel].row) {
        m_channels[channel].row = found;
        rebuildMap(channel);
    }
}

ErrorCode SlaveRanges::follow()
{
    if (std::empty(m_device.slave.module.ranges)) { // its ranges are fixed
        return Success;
    }
    for (uint16_t channel = 0; channel < m_count; channel++) {
        uint16_t code = 0;
        if (ErrorCode result = m_device.check(getRange(m_device.slave, channel, &code))) {
            return result;
        }
        if (code != 0) {
            adopt(channel, code);
        }
    }
    return Success;
}

void SlaveRanges::rebuildMap(uint32_t channel)
{
    m_channels[channel].map.build([&](SCALE_TABLE* table) { m_build(row(channel), table); });
}

void SlaveRanges::rebuildMaps()
{
    for (uint32_t channel = 0; channel < m_count; channel++) {
        rebuildMap(channel);
    }
}

ErrorCode SlaveRanges::accessRanges(const PropertyAccess& access)
{
    return access.reads() ? readRanges(access) : writeRanges(access);
}

// Another program may have changed the ranges.
ErrorCode SlaveRanges::readRanges(const PropertyAccess& access)
{
    ErrorCode result = follow();
    ValueRange ranges[kMostAnalogChannels];
    for (uint32_t channel = 0; channel < m_count; channel++) {
        ranges[channel] = isKnown(channel) ? ValueRange(row(channel).VrgType) : V_OMIT;
    }
    keepFirst(result, access.answer(ranges, m_count));
    return result;
}

// The slave takes them one by one, so a failure leaves the channels before it changed.
ErrorCode SlaveRanges::writeRanges(const PropertyAccess& access)
{
    uint32_t ranges[kMostAnalogChannels];
    if (ErrorCode result = access.take(ranges, m_count)) {
        return result;
    }
    uint16_t codes[kMostAnalogChannels];
    for (uint32_t channel = 0; channel < m_count; channel++) {
        const VRG_INFO* const wanted =
            VrgFindItemByVrgType(ranges[channel], m_rows.data(), uint32_t(m_rows.size()));
        if (!wanted) {
            return ErrorPropValueNotSpted;
        }
        codes[channel] = uint16_t(wanted->Gain);
    }
    ErrorCode result = Success;
    for (uint16_t channel = 0; channel < m_count && result == Success; channel++) {
        result = m_device.check(setRange(m_device.slave, channel, codes[channel]));
        if (result == Success) {
            adopt(channel, codes[channel]);
        }
    }
    return result;
}

ErrorCode SlaveRanges::getPieces(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) const
{
    return DefCopyPtr(map(channel).pieces(), map(channel).size(), pieces, size);
}

ErrorCode SlaveRanges::setPieces(uint32_t channel, uint32_t size, const MapFuncPiece* pieces)
{
    return m_channels[channel].map.setPieces(pieces, size);
}

} // namespace lumo
