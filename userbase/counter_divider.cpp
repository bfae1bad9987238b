// The search for the dividers of a counter-based clock.
#include <algorithm>
#include <cmath>
#include <limits>

#include "user/zelutil.h"

// Two counters in a row divide a clock by the product of their dividers: finds the pair that comes closest.
void UserFreqToCounterDivider(uint32_t clock, double frequency, uint16_t* divider1, uint16_t* divider2)
{
    constexpr uint32_t kDividerMax = std::numeric_limits<uint16_t>::max();
    constexpr long double kRatioMax = static_cast<long double>(kDividerMax) * kDividerMax;
    const auto give = [=](uint32_t first, uint32_t second) {
        *divider1 = uint16_t(std::min(first, kDividerMax));
        *divider2 = uint16_t(std::min(second, kDividerMax));
    };

    const long double ratio = std::min(clock / static_cast<long double>(frequency), kRatioMax);
    if (!(ratio >= 2)) { // a frequency that is not a number ends here too
        return give(1, 2);
    }

    const uint32_t wholeRatio = uint32_t(ratio);
    const uint32_t root = uint32_t(std::sqrt(ratio));
    const bool isWhole = ratio - wholeRatio < std::numeric_limits<float>::epsilon();
    if (isWhole) {
        for (uint32_t factor = root; factor > 1; --factor) {
            if (wholeRatio % factor == 0 && wholeRatio / factor <= kDividerMax) {
                return give(factor, wholeRatio / factor);
            }
        }
    }

    const uint32_t smallestFactor = uint32_t(ratio / kDividerMax + 0.5L);
    if (smallestFactor > 1) {
        const uint32_t first = std::min(smallestFactor + 1, kDividerMax);
        return give(first, uint32_t(ratio / first));
    }

    const auto rounded = [](long double value) { return uint32_t(value + 0.5L); };
    uint32_t best = 1;
    long double bestError = 1;
    for (uint32_t factor = 2; factor <= rounded(std::sqrt(ratio)); ++factor) {
        const uint32_t product = factor * rounded(ratio / factor);
        if (product == rounded(ratio)) {
            best = factor;
            break;
        }
        const long double error = std::abs(product - ratio) / ratio;
        if (error < bestError) {
            bestError = error;
            best = factor;
        }
    }
    give(best, rounded(ratio / best));
}
