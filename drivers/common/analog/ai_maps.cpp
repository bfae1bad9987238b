// What the codes of analog inputs mean: the maps of ranges, calibrated or not, and those of clients.
#include <algorithm>

#include "drivers/common/analog/ai_module.h"

CalibrationReference referenceOf(const VRG_INFO& range, std::span<const CalibrationReference> references)
{
    const auto reference = std::ranges::find(references, range.Gain, &CalibrationReference::gain);
    if (reference != references.end()) {
        return *reference;
    }
    const double span = range.RangeHigh - range.RangeLow;
    return {range.Gain, range.RangeLow < 0 ? span / 2 : span, 0};
}

const VRG_INFO* AiModule::rangeInForce(uint32_t channel) const
{
    return VrgFindItemByGain(settingOf(Gain, channel), m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
}

const VRG_INFO& AiModule::rangeOf(uint32_t channel) const
{
    const ScaleMap& map = m_maps[channel];
    return *std::ranges::find_if(m_spec.ranges, [&](const VRG_INFO& range) {
        return range.Gain == map.gain() && ValueRange(range.VrgType) == map.range();
    });
}

void AiModule::rebuildMaps()
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const VRG_INFO* range = rangeInForce(channel);
        if (range || !m_maps[channel].pieces()) {
            buildMap(channel, range ? *range : *m_spec.ranges.begin());
        }
    }
}

// Another process may have changed the range, or a module may have come back without it.
void AiModule::followRange(uint32_t channel)
{
    const VRG_INFO* range = rangeInForce(channel);
    if (range && range != &rangeOf(channel)) {
        buildMap(channel, *range);
    }
}

// Follows the ranges of a scan, at the cost of a comparison for each channel whose gain is that of its map.
void AiModule::followRanges(const ChannelList& scan)
{
    for (uint32_t channel : scan) {
        if (settingOf(Gain, channel) != m_maps[channel].gain()) {
            followRange(channel);
        }
    }
}

void AiModule::buildMap(uint32_t channel, const VRG_INFO& range)
{
    m_maps[channel].build([&](SCALE_TABLE* table) { drawMap(channel, range, table); });
}

// A card that was never calibrated has equal codes, from which nothing can be told.
void AiModule::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    const auto [first, second] = calibrationCodes(channel, range);
    if (first == second) {
        AiBuildMapFunc(&range, m_spec.codeBits, table);
        return;
    }
    const CalibrationReference reference = referenceOf(range, m_spec.calibration.references);
    AiBuildMapFuncByCalParam(&range, m_spec.codeBits, second, first, reference.span, reference.first, table);
}

AiModule::CalibrationCodes AiModule::calibrationCodes(uint32_t channel, const VRG_INFO& range) const
{
    const CalibrationLayout& calibration = m_spec.calibration;
    if (calibration.codes == 0) {
        return {0, 0};
    }
    const auto code = [&](uint32_t index) {
        const uint32_t offset = calibration.codes + index * calibration.codeSize;
        const uint32_t stored = calibration.codeSize == sizeof(uint16_t) ? m_kernel.read<uint16_t>(offset)
                                                                         : m_kernel.read<uint32_t>(offset);
        return stored << calibration.shift;
    };
    const uint32_t pair = calibrationPair(channel, range);
    return {code(2 * pair), code(2 * pair + 1)};
}

// Both channels of a differential pair have one map.
ErrorCode AiModule::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t read = readChannel(channel % m_spec.channels);
    followRange(read);
    const ErrorCode result = DefCopyPtr(m_maps[read].pieces(), m_maps[read].size(), pieces, size);
    return result == Success && channel >= m_spec.channels ? WarningParamOutOfRange : result;
}

ErrorCode AiModule::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    if (channel >= m_spec.channels) {
        return ErrorParamOutOfRange;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t read = readChannel(channel);
    followRange(read);
    buildMap(read, rangeOf(read));
    return m_maps[read].setPieces(pieces, size);
}
