// Analog outputs: each channel's map, which follows its range until a program gives it another.
#include <math.h>

#include <bit>

#include "drivers/common/analog/ao_module.h"

ErrorCode AoModule::reload()
{
    refreshMaps();
    return Success;
}

// The module may have refused its ranges, or have other calibration codes. A program's own map stays as long
// as its range does.
void AoModule::restored()
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (isStale(channel) || !m_maps[channel] || !m_maps[channel]->isGiven()) {
            rebuildMap(channel);
        }
    }
}

uint32_t AoModule::gainOf(uint32_t channel) const
{
    const uint32_t offset = m_spec.gains + channel * m_spec.gainSize;
    return m_spec.gainSize == sizeof(uint8_t) ? m_kernel.read<uint8_t>(offset)
                                              : m_kernel.read<uint32_t>(offset);
}

const VRG_INFO* AoModule::rangeOf(uint32_t gain) const
{
    return VrgFindItemByGain(gain, m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
}

double AoModule::referenceOf(ValueRange range) const
{
    switch (range) {
    case V_ExternalRefUnipolar:
        return m_kernel.read<double>(m_spec.references.unipolar);
    case V_ExternalRefBipolar:
        return m_kernel.read<double>(m_spec.references.bipolar);
    default:
        return 0;
    }
}

ValueRange AoModule::mappedRange(uint32_t channel) const
{
    return m_maps[channel] ? m_maps[channel]->range() : V_OMIT;
}

// The channel's map is not one of the range in force.
bool AoModule::isStale(uint32_t channel) const
{
    const uint32_t gain = gainOf(channel);
    return m_maps[channel] ? m_maps[channel]->gain() != gain : rangeOf(gain) != nullptr;
}

void AoModule::followRanges(Scan scan)
{
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t channel = (scan.start + i) % m_spec.channels;
        if (isStale(channel)) {
            rebuildMap(channel);
        }
    }
}

void AoModule::refreshMaps(bool keepGiven)
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        std::optional<ScaleMap>& map = m_maps[channel];
        const ScaleMap::Given given = keepGiven && map ? map->given() : ScaleMap::Given();
        if (!m_spec.keepsGivenMaps || isStale(channel)) {
            rebuildMap(channel);
        }
        if (map) {
            map->give(given);
        }
    }
}

// Without a reference of its own, a channel has the one that all of its range share.
void AoModule::rebuildMap(uint32_t channel, std::optional<double> ownReference)
{
    const VRG_INFO* const range = rangeOf(gainOf(channel));
    if (!range) {
        m_maps[channel].reset();
        return;
    }
    const double reference = ownReference.value_or(referenceOf(ValueRange(range->VrgType)));
    m_maps[channel].emplace().build([&](SCALE_TABLE* table) { buildMap(channel, *range, reference, table); });
}

void AoModule::buildMap(uint32_t, const VRG_INFO& range, double reference, SCALE_TABLE* table) const
{
    AoBuildVoltageMapFunc(&range, uint32_t(std::bit_width(m_spec.highestCode)), false, reference, table);
    // Before a reference is told, or with one that is no number, there is no line, and 0 V would give the
    // highest code.
    if (isExternal(ValueRange(range.VrgType)) && !(fabs(reference) > 0)) {
        table->Pieces[0].Coef[0] = 0;
    }
}

// Turns the number that a program gave into that of a channel.
ErrorCode AoModule::resolveChannel(uint32_t& channel, WrongChannel rule) const
{
    if (channel < m_spec.channels) {
        return Success;
    }
    if (rule == WrongChannel::Refused) {
        return ErrorParamOutOfRange;
    }
    channel = rule == WrongChannel::MeansLast ? m_spec.channels - 1 : channel % m_spec.channels;
    return WarningParamOutOfRange;
}

ErrorCode AoModule::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const ErrorCode found = resolveChannel(channel, m_spec.getMap);
    if (ZelFailed(found)) {
        return found;
    }
    const std::lock_guard hold(m_kernel);
    const std::optional<ScaleMap>& map = m_maps[channel];
    const ErrorCode result = map ? DefCopyPtr(map->pieces(), map->size(), pieces, size) : ErrorFuncNotInited;
    return result ? result : found;
}

// Without pieces the channel gets the map of its range again.
ErrorCode AoModule::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    const ErrorCode found = resolveChannel(channel, m_spec.setMap);
    if (ZelFailed(found)) {
        return found;
    }
    const std::lock_guard hold(m_kernel);
    const bool given = pieces && size != 0;
    if (!given) {
        rebuildMap(channel);
    }
    std::optional<ScaleMap>& map = m_maps[channel];
    if (!map) {
        return ErrorFuncNotInited;
    }
    const ErrorCode result = given ? map->setPieces(pieces, size) : Success;
    return result ? result : found;
}
