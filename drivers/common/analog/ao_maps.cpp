// Analog outputs: each channel's map, which follows its range until a program gives it another.
#include <math.h>

#include <bit>

#include "drivers/common/analog/ao_module.h"
#include "drivers/common/analog/output_codes.h"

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
    const uint32_t row = range == V_ExternalRefBipolar ? 1 : 0;
    return isExternal(range) ? m_kernel.read<double>(m_spec.references + row * sizeof(double)) : 0;
}

// The channel's map is not one of the range in force.
bool AoModule::isStale(uint32_t channel) const
{
    return m_maps[channel].gain() != gainOf(channel);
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

// The calibration codes may be others now. An external reference has none, and can be the channel's own.
void AoModule::reload()
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (isStale(channel) || !isExternal(m_maps[channel].range())) {
            rebuildMap(channel);
        }
    }
}

// Without a reference of its own, a channel has the one that all of its range share.
void AoModule::rebuildMap(uint32_t channel, std::optional<double> ownReference)
{
    const uint32_t gain = gainOf(channel);
    const VRG_INFO* const range = rangeOf(gain);
    m_maps[channel].build([&](SCALE_TABLE* table) {
        *table = {uint32_t(V_OMIT), gain, 0, {}};
        if (range) {
            const double reference = ownReference.value_or(referenceOf(ValueRange(range->VrgType)));
            buildMap(channel, *range, reference, table);
        }
    });
}

void AoModule::buildMap(uint32_t, const VRG_INFO& range, double reference, SCALE_TABLE* table) const
{
    AoBuildVoltageMapFunc(&range, uint32_t(std::bit_width(m_spec.highestCode)), false, reference, table);
    if (isExternal(ValueRange(range.VrgType)) && !(isfinite(reference) && reference != 0)) {
        table->PieceCount = 0; // it was not told
    }
}

// Whatever map a program has given, and whatever voltage an external reference has: 0 V is the same code.
uint32_t AoModule::sampleAtRest(uint32_t channel) const
{
    constexpr double kAnyReference = 1;
    const VRG_INFO* const range = rangeOf(gainOf(channel));
    if (!range) {
        return 0;
    }
    ScaleMap map;
    map.build([&](SCALE_TABLE* table) { buildMap(channel, *range, kAnyReference, table); });
    return scaleToCode(map, 0, m_spec.highestCode) << m_spec.codeShift;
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
    followRanges({channel, 1});
    const ScaleMap& map = m_maps[channel];
    const ErrorCode result =
        map.pieceCount() != 0 ? DefCopyPtr(map.pieces(), map.size(), pieces, size) : ErrorFuncNotInited;
    return result ? result : found;
}

ErrorCode AoModule::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    const ErrorCode found = resolveChannel(channel, m_spec.setMap);
    if (ZelFailed(found)) {
        return found;
    }
    const std::lock_guard hold(m_kernel);
    rebuildMap(channel);
    ScaleMap& map = m_maps[channel];
    const ErrorCode result = map.setPieces(pieces, size);
    return result ? result : map.pieceCount() != 0 ? found : ErrorFuncNotInited;
}
