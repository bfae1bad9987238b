// The output ranges that cards calibrate, and how their range registers name them.
#ifndef OUTPUT_RANGE_CODES_H
#define OUTPUT_RANGE_CODES_H

#include <algorithm>
#include <span>

#include "drivers/common/analog/card_outputs.h"

constexpr std::span<const VRG_INFO> kCalibratedOutputRanges = std::span(kCardOutputRanges).first(4);

constexpr uint32_t rowOf(const VRG_INFO& range)
{
    const auto row = std::ranges::find(kCalibratedOutputRanges, range.VrgType, &VRG_INFO::VrgType);
    return uint32_t(row - kCalibratedOutputRanges.begin());
}

constexpr uint32_t rangeCodeOf(const VRG_INFO& range)
{
    return 3 - rowOf(range);
}

constexpr bool isBipolar(const VRG_INFO& range)
{
    return range.RangeLow < 0;
}

#endif
