#include "drivers/common/counter/first_generation_counters.h"

namespace {

// A counter's registers, from the one with its value on
constexpr uint32_t kStatus = 0x18;
constexpr uint32_t kEdges = 0x1C;
constexpr uint32_t kHighTime = 0x20;
constexpr uint32_t kLowTime = 0x24;

// Bits of the status
constexpr uint32_t kOverflow0 = 0x100;
constexpr uint32_t kOverflow1 = 0x200;

// Pulse widths are void when this bit of the low time, not of the status, comes with the second overflow.
constexpr uint32_t kLowTimeMark = 0x100;

constexpr double kTick = 2.5e-8;
constexpr uint32_t kLongestFastPeriod = 1142; // ticks
constexpr double kCollectionsPerSecond = 64;  // for a fast signal

constexpr Conversion kFilterTime = {
    .lowest = {0.001, 1},
    .highest = {0.255, 255},
    .toCode = [](double time) { return time * 1000 + 0.5; },
    .toValue = [](double code) { return std::clamp(code, 1.0, 255.0) / 1000; },
};

} // namespace

BlockTimeScale::Choice firstGeneration::FilterTimes::choose(double time) const
{
    Choice choice = {};
    choice.answer = kFilterTime.encode(time, choice.code);
    return choice;
}

double firstGeneration::FilterTimes::timeOf(uint32_t code) const
{
    return kFilterTime.toValue(code);
}

bool FirstGenerationCounters::Measurement::hasOverflowed() const
{
    return (status & (kOverflow0 | kOverflow1)) != 0;
}

bool FirstGenerationCounters::Measurement::isFast() const
{
    return high + low <= kLongestFastPeriod;
}

double FirstGenerationCounters::Measurement::frequency() const
{
    return isFast() ? edges * 0.5 * kCollectionsPerSecond : 1 / (high * kTick + low * kTick);
}

FirstGenerationCounters::Measurement FirstGenerationCounters::measure(uint32_t counter) const
{
    const auto read = [&](uint32_t offset) { return registerOf(counter, m_spec.valueRegister + offset); };
    return {read(kStatus), read(kEdges), read(kHighTime), read(kLowTime)};
}

double FirstGenerationCounters::frequency(uint32_t, const Measurement& measured) const
{
    return measured.hasOverflowed() ? 0 : measured.frequency();
}

ErrorCode FirstGenerationCounters::EcRead(uint32_t first, uint32_t count, uint32_t* values)
{
    return readEach(first, count, values,
                    [this](uint32_t counter) { return ~registerOf(counter, m_spec.valueRegister); });
}

ErrorCode FirstGenerationCounters::FmRead(uint32_t first, uint32_t count, double* hertz)
{
    return readEach(first, count, hertz,
                    [this](uint32_t counter) { return frequency(counter, measure(counter)); });
}

ErrorCode FirstGenerationCounters::PiRead(uint32_t first, uint32_t count, double* high, double* low)
{
    return readWidths(first, count, high, low, [this](uint32_t counter) {
        const Measurement measured = measure(counter);
        const bool invalid = (measured.status & kOverflow1) && (measured.low & kLowTimeMark);
        return invalid ? PulseWidth{0, 0} : PulseWidth{measured.high * kTick, measured.low * kTick};
    });
}
