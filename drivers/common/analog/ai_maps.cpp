// What the codes of analog inputs mean: the maps of ranges, calibrated or not, those of clients, and the
// codes of trigger levels.
#include <math.h>

#include <algorithm>

#include "drivers/common/analog/ai_module.h"

namespace {

constexpr uint32_t kFirstCurrentGain = 0x80; // where a card has `MapShape::LineOrCurrent`
constexpr double kMilliamperesPerVolt = 2;

bool isCurrent(const VRG_INFO& range)
{
    return range.VrgType == mA_0To20 || range.VrgType == mA_4To20;
}

// Turns the line of a range into the two pieces of `MapShape::LineOrCurrent`. A current range measures
// +-10 V at 2 mA per volt, and never less than its low end.
void addSecondPiece(const VRG_INFO& range, SCALE_TABLE* table)
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    MapFuncPiece* pieces = table->Pieces;
    const double codes = pieces[0].UpperLimit;
    const double offset = pieces[0].Coef[0] * (isCurrent(range) ? kMilliamperesPerVolt : 1);
    const double slope = pieces[0].Coef[1] * (isCurrent(range) ? kMilliamperesPerVolt : 1);
    if (isCurrent(range)) {
        const double lowest = range.VrgType == mA_4To20 ? 4 : 0;
        pieces[0] = {kSize, 1, (lowest - offset) / slope, {lowest, 0}};
        pieces[1] = {kSize, 1, codes, {offset, slope}};
    } else {
        pieces[1] = {kSize, 1, codes - 1, {range.RangeHigh, 0}};
    }
    table->PieceCount = 2;
}

// Puts the line of a range between the two flat pieces of `MapShape::FlatEnds`.
void addFlatEnds(const VRG_INFO& range, SCALE_TABLE* table)
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    constexpr double kHighest = 0xFFFFFF00;
    MapFuncPiece* pieces = table->Pieces;
    pieces[1] = {kSize, 1, kHighest - 1, {pieces[0].Coef[0], pieces[0].Coef[1]}};
    pieces[0] = {kSize, 1, 1, {range.RangeLow, 0}};
    pieces[2] = {kSize, 1, kHighest, {range.RangeHigh, 0}};
    table->PieceCount = 3;
}

} // namespace

uint32_t AiModule::gainOf(uint32_t channel) const
{
    return m_kernel.read<uint8_t>(m_spec.gain.bytes + channel);
}

// Null when the card has a range that we don't know.
const VRG_INFO* AiModule::rangeInForce(uint32_t channel) const
{
    const uint32_t count = uint32_t(m_spec.ranges.size());
    if (m_spec.rangeTypes != 0) {
        const uint32_t type = m_kernel.read<uint32_t>(m_spec.rangeTypes + channel * sizeof(uint32_t));
        return VrgFindItemByVrgType(type, m_spec.ranges.data(), count);
    }
    return VrgFindItemByGain(gainOf(channel), m_spec.ranges.data(), count);
}

const VRG_INFO& AiModule::rangeOf(const ScaleMap& map) const
{
    return *std::ranges::find_if(m_spec.ranges, [&](const VRG_INFO& range) {
        return range.Gain == map.gain() && ValueRange(range.VrgType) == map.range();
    });
}

// Every channel gets the map of its range; a client's own maps are gone.
void AiModule::rebuildMaps()
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const VRG_INFO* range = rangeInForce(channel);
        if (range || !m_maps[channel].pieces()) {
            buildMap(channel, range ? *range : *m_spec.ranges.begin());
        }
    }
}

// A card that was never calibrated has equal codes, from which nothing can be told.
void AiModule::buildMap(uint32_t channel, const VRG_INFO& range)
{
    const uint32_t first = calibrationCode(channel, range.Gain, 0);
    const uint32_t second = calibrationCode(channel, range.Gain, 1);
    m_maps[channel].build([&](SCALE_TABLE* table) {
        if (!m_spec.thermometers.empty()) {
            const RTD_INFO* thermometer = RtdFindItemByVrgType(range.VrgType, m_spec.thermometers.data(),
                                                               uint32_t(m_spec.thermometers.size()));
            RtdBuildMapFuncByCalParam(thermometer, second, first, table);
        } else if (first != second) {
            const CalibrationReference reference = referenceOf(range);
            AiBuildMapFuncByCalParam(&range, m_spec.codeBits, second, first, reference.span, reference.first,
                                     table);
        } else {
            AiBuildMapFunc(&range, m_spec.codeBits, table);
        }
        if (m_spec.map == MapShape::LineOrCurrent) {
            addSecondPiece(range, table);
        } else if (m_spec.map == MapShape::FlatEnds) {
            addFlatEnds(range, table);
        }
    });
}

uint32_t AiModule::calibrationCode(uint32_t channel, uint32_t gain, uint32_t ofPair) const
{
    const CalibrationLayout& calibration = m_spec.calibration;
    if (calibration.codes == 0) {
        return 0;
    }
    uint32_t pair = channel;
    if (calibration.byGain) {
        pair = gain < kFirstCurrentGain ? gain : 0;
    } else if (calibration.byExcitation && m_kernel.read<uint8_t>(m_spec.iepe.bytes + channel) != IepeOff) {
        pair += m_spec.channels;
    }
    const uint32_t offset = calibration.codes + (2 * pair + ofPair) * calibration.codeSize;
    const uint32_t code = calibration.codeSize == sizeof(uint16_t) ? m_kernel.read<uint16_t>(offset)
                                                                   : m_kernel.read<uint32_t>(offset);
    return code << calibration.shift;
}

CalibrationReference AiModule::referenceOf(const VRG_INFO& range) const
{
    const auto references = m_spec.calibration.references;
    const auto reference = std::ranges::find(references, range.Gain, &CalibrationReference::gain);
    if (reference != references.end()) {
        return *reference;
    }
    const double span = range.RangeHigh - range.RangeLow;
    return {range.Gain, range.RangeLow < 0 ? span / 2 : span, 0};
}

// The codes of a channel's converter, cut to as many bits as the comparators take.
TriggerScale AiModule::triggerScale(uint32_t source) const
{
    const InputTriggers& triggers = m_bufferedSpec.triggers;
    TriggerScale scale = triggers.scale;
    const uint32_t ofSource = source - SignalAnalogInput0;
    const bool isChannel = ofSource < m_spec.channels;
    if (triggers.levelBits == 0 || (!isChannel && scale.codesPerUnit != 0)) {
        return scale;
    }
    const ScaleMap& map = m_maps[isChannel ? ofSource : 0];
    const ScaleMap::Line line = map.hardwareLine();
    scale.codesPerUnit = ldexp(1 / line.slope, int(triggers.levelBits) - int(m_spec.codeBits));
    scale.codeAtZero = 0.5 - line.offset * scale.codesPerUnit;
    scale.highestCode = (1u << triggers.levelBits) - 1;
    if (triggers.hysteresisBits != 0) {
        const VRG_INFO& range = rangeOf(map);
        const double unitsPerVolt = isCurrent(range) ? kMilliamperesPerVolt : 1;
        scale.codesPerHysteresis = (range.RangeHigh - range.RangeLow) * unitsPerVolt * scale.codesPerUnit;
        scale.highestHysteresisCode = (1u << triggers.hysteresisBits) - 1;
    }
    return scale;
}

// The channels by the numbers that the scaling maps go by.
ChannelList AiModule::mappedChannels() const
{
    if (m_spec.logicalMaps) {
        return channelsFrom(0, channelCount());
    }
    ChannelList all;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        all.add(channel);
    }
    return all;
}

ErrorCode AiModule::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_kernel);
    const ChannelList mapped = mappedChannels();
    const ScaleMap& map = m_maps[mapped.channels[channel % mapped.count]];
    const ErrorCode result = DefCopyPtr(map.pieces(), map.size(), pieces, size);
    return result == Success && channel >= mapped.count ? WarningParamOutOfRange : result;
}

ErrorCode AiModule::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_kernel);
    const ChannelList mapped = mappedChannels();
    if (channel >= mapped.count) {
        return ErrorParamOutOfRange;
    }
    ScaleMap& map = m_maps[mapped.channels[channel]];
    if (pieces && size != 0) {
        return map.setPieces(pieces, size);
    }
    buildMap(mapped.channels[channel], rangeOf(map));
    return Success;
}
