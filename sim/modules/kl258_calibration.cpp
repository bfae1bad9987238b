#include "sim/modules/kl258_calibration.h"

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

constexpr uint32_t kSource = 0x41;
constexpr uint32_t kFirstComparatorTrim = 2;
constexpr uint32_t kFirstOutputTrim = 6;
constexpr double kReferences[] = {4.99756, 9.99512};
constexpr double kReferenceStep = 5e-6;
constexpr double kVoltsPerCount = 0.25e-3; // of the comparator, and of its trims
constexpr double kOffsetStep = 1.0 / 4096 / 16;

} // namespace

Kl258Calibration::Kl258Calibration(Card& card)
    : CardCalibration(card, {}, {0x164, 0, 8, 16})
{
    addPort(sharedTrimPort(8));
    addComparator([this] { return compare(); });
}

double Kl258Calibration::reference(uint32_t number) const
{
    MachineLock lock;
    return kReferences[number] * (1 + m_errors.reference + turn({number}) * kReferenceStep);
}

// Bits 0 to 2 of the source name a channel, bit 4 a reference in place of 0 V, bit 3 the higher one.
double Kl258Calibration::compare() const
{
    const uint32_t source = m_card.registers.get<uint8_t>(kSource);
    const uint32_t level = (source >> 4 & 1) + (source >> 3 & source >> 4 & 1);
    const uint32_t channel = source & 7;
    const double volts = level == 0 ? 0 : reference(level - 1);
    const double difference = channel < m_outputs->channels() ? m_outputs->value(channel) - volts : 0;
    return 128 + (difference + m_errors.amplifier) / kVoltsPerCount + turn({kFirstComparatorTrim + level});
}

bool Kl258Calibration::sourceIsOn() const
{
    return m_card.registers.get<uint8_t>(kSource) != 0;
}

// An output has a bank for each range code.
Calibration::Trim Kl258Calibration::trimOf(uint32_t number) const
{
    const uint32_t channel = (number - kFirstOutputTrim) / 2;
    return {number, channel < m_outputs->channels() ? m_outputRanges.now(channel) : 0};
}

double Kl258Calibration::output(uint32_t channel, const Range& range, double converted) const
{
    const uint32_t first = kFirstOutputTrim + 2 * channel;
    return trimmed(m_errors.outputs, trimOf(first), kOffsetStep, trimOf(first + 1), 2 * kOffsetStep)
        .applyTo(converted, range.high - range.low);
}

} // namespace sim
