#include "drivers/zelrv862/code_search.h"

namespace {

constexpr int64_t kHighestCode = 0xFFFFFF;
constexpr uint32_t kWidestStep = 1 << 20;
constexpr uint32_t kRefinement = 16;

bool move(uint32_t& code, bool up, uint32_t step)
{
    const int64_t moved = up ? int64_t(code) + step : int64_t(code) - step;
    if (moved < 0 || moved > kHighestCode) {
        return false;
    }
    code = uint32_t(moved);
    return true;
}

} // namespace

bool CodeSearch::find(uint32_t& code) const
{
    std::optional<bool> wasBelow;
    Outcome outcome = Outcome::Jumped;
    for (uint32_t step = kWidestStep; step != 0; step /= kRefinement) {
        outcome = walk(code, step, wasBelow);
        if (outcome == Outcome::Found || outcome == Outcome::AtLimit) {
            break;
        }
    }
    for (uint32_t retry = 0; retry < retries && outcome == Outcome::Jumped; retry++) {
        outcome = walk(code, 1, wasBelow);
    }
    return outcome == Outcome::Found;
}

// After a jump, the code stands one finer step beyond the last one that fell short.
CodeSearch::Outcome CodeSearch::walk(uint32_t& code, uint32_t step, std::optional<bool>& wasBelow) const
{
    for (;;) {
        const std::optional<uint32_t> reading = apply(code) ? measure() : std::nullopt;
        if (!reading) {
            return Outcome::Unmeasured;
        }
        if (window.holds(*reading)) {
            return Outcome::Found;
        }
        const bool below = *reading < window.low;
        const bool up = below != readingFalls;
        if (!move(code, up, step)) {
            return Outcome::AtLimit;
        }
        if (wasBelow.value_or(below) != below) {
            move(code, !up, step / kRefinement);
            return Outcome::Jumped;
        }
        wasBelow = below;
    }
}
