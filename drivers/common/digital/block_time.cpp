#include "drivers/common/digital/block_time.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr uint32_t kMostThousandths = 255;

constexpr double kFourTimes[] = {0.00128, 0.01024, 0.16384, 1.31};
constexpr double kBetweenFourTimes[] = {0.00512, 0.08704, 0.73692};

} // namespace

double BlockTimeScale::limit(double time) const
{
    const auto [code, answer] = choose(time);
    return answer == Success ? time : timeOf(code);
}

BlockTimeScale::Choice EvenTimes::choose(double time) const
{
    const double code = std::trunc(time * 1000 + 0.5);
    if (!(code >= 0 && code <= kMostThousandths)) {
        return {kMostThousandths, WarningPropValueOutOfRange};
    }
    if (code < m_leastCode) {
        return {m_leastCode, WarningPropValueOutOfRange};
    }
    return {uint32_t(code), Success};
}

double EvenTimes::timeOf(uint32_t code) const
{
    return std::clamp(code, m_leastCode, kMostThousandths) / 1000.0;
}

BlockTimeScale::Choice DoublingTimes::choose(double time) const
{
    const double limited = limit(time);
    return {uint32_t(std::max(0.0, std::log2(limited / m_sheet.unit) + 0.5)),
            limited == time ? Success : WarningPropValueOutOfRange};
}

double DoublingTimes::timeOf(uint32_t code) const
{
    if (m_sheet.zeroIsNone && code == 0) {
        return 0;
    }
    if (m_sheet.roundedTop && code == choose(m_sheet.longest).code) {
        return m_sheet.longest;
    }
    return m_sheet.unit * std::exp2(code);
}

double DoublingTimes::limit(double time) const
{
    return time >= m_sheet.shortest ? std::min(time, m_sheet.longest) : m_sheet.shortest;
}

BlockTimeScale::Choice FourTimes::choose(double time) const
{
    const auto code = std::ranges::count_if(kBetweenFourTimes, [&](double border) { return time >= border; });
    return {uint32_t(code),
            time >= kFourTimes[0] && time <= m_longest ? Success : WarningPropValueOutOfRange};
}

double FourTimes::timeOf(uint32_t code) const
{
    return code < std::size(kFourTimes) ? kFourTimes[code] : 0;
}
