#include "sim/ethercat/counters.h"

#include <math.h>

#include "sim/machine_lock.h"

namespace sim::ethercat {

namespace {

constexpr double kBenchFrequency = 1000;

// Sub-indexes of an up/down counter's object, and of its module's
constexpr uint8_t kCountsOnce = 1;
constexpr uint8_t kIndexResets = 2;
constexpr uint8_t kFilter = 8;
constexpr uint8_t kEncoderVersion = 9;

// Sub-indexes of the encoder input's object
constexpr uint8_t kGrayCode = 4;
constexpr uint8_t kBaudrate = 5;
constexpr uint8_t kEncoderFilter = 9;
constexpr uint8_t kTriggerMode = 10;
constexpr uint8_t kNegativePulse = 11; // one for each comparator

constexpr double kFilterMicroseconds[] = {0, 0.3, 0.6, 1.2, 2.4, 3.6, 4.8, 7.2, 9.6, 14.4, 19.2, 28.8, 38.4};

} // namespace

// A counter's inputs are 14 bytes: flags, count, latch, frequency. Its outputs are 6: flags, preset value.
UpDownCounters::UpDownCounters(const Place& place)
    : Slave(place, 28, 12)
    , m_countedUntil(m_clock.now())
{
    define(kModuleObject, kEncoderVersion, 1, 7);
    for (const uint32_t counter : {0, 1}) {
        for (const uint8_t subIndex : {kCountsOnce, kIndexResets, kFilter}) {
            define(channelObject(counter), subIndex, 2);
        }
    }
}

void UpDownCounters::feed(uint32_t counter, double frequency)
{
    MachineLock lock;
    catchUp();
    m_counters[counter].frequency = frequency;
}

void UpDownCounters::pulseIndex(uint32_t counter)
{
    MachineLock lock;
    catchUp();
    if (outputBit(48 * counter + 1) && entry(channelObject(counter), kIndexResets) != 0) {
        m_counters[counter].count = 0;
    }
}

void UpDownCounters::hangInPreset()
{
    MachineLock lock;
    m_hangs = true;
}

void UpDownCounters::joinBench()
{
    feed(0, kBenchFrequency);
    feed(1, kBenchFrequency);
}

// Pulses that are shorter than the filter's time don't get through.
double UpDownCounters::filteredFrequency(uint32_t counter) const
{
    const double frequency = m_counters[counter].frequency;
    const size_t code =
        std::min<size_t>(entry(channelObject(counter), kFilter), std::size(kFilterMicroseconds) - 1);
    return 2 * fabs(frequency) * kFilterMicroseconds[code] > 1e6 ? 0 : frequency;
}

void UpDownCounters::catchUp()
{
    const uint64_t now = m_clock.now();
    for (const uint32_t counter : {0, 1}) {
        const double edges = entry(channelObject(counter), kCountsOnce) != 0 ? 1 : 4;
        m_counters[counter].count += edges * filteredFrequency(counter) * double(now - m_countedUntil) / 1e6;
    }
    m_countedUntil = now;
}

void UpDownCounters::fillInputs(Memory& image)
{
    for (const uint32_t counter : {0, 1}) {
        image.set(14 * counter, uint16_t(m_counters[counter].presetDone || m_hangs));
        image.set(14 * counter + 2, uint32_t(int64_t(m_counters[counter].count)));
        image.set(14 * counter + 10, uint32_t(fabs(filteredFrequency(counter))));
    }
}

void UpDownCounters::outputsChanged()
{
    for (const uint32_t counter : {0, 1}) {
        const bool asked = outputBit(48 * counter);
        if (asked && !m_counters[counter].presetDone) {
            m_counters[counter].count = output<uint32_t>(6 * counter + 2);
        }
        m_counters[counter].presetDone = asked;
    }
}

// ---------------------------------------------------------------------------------------------
// Its inputs: status, position, latch. Its outputs: flags and the two compare values.

EncoderInput::EncoderInput(const Place& place)
    : Slave(place, 9, 10)
{
    for (const int subIndex : {+kGrayCode, +kBaudrate, +kTriggerMode, +kNegativePulse, kNegativePulse + 1}) {
        define(channelObject(0), uint8_t(subIndex), 2);
    }
    define(channelObject(0), kEncoderFilter, 4);
}

void EncoderInput::send(uint32_t word, uint8_t errors)
{
    MachineLock lock;
    m_word = word;
    m_errors = errors;
}

void EncoderInput::setLatchInput(bool level)
{
    MachineLock lock;
    if (level != m_latchLevel && outputBit(level ? 1 : 3)) {
        m_latched = position();
    }
    m_latchLevel = level;
}

bool EncoderInput::comparatorOutput(uint32_t comparator) const
{
    MachineLock lock;
    return hasReached(comparator) != (entry(channelObject(0), uint8_t(kNegativePulse + comparator)) != 0);
}

void EncoderInput::joinBench()
{
    MachineLock lock;
    m_onBench = true;
}

uint32_t EncoderInput::position() const
{
    if (m_onBench) {
        return uint32_t(uint64_t(m_clock.seconds() * kBenchFrequency));
    }
    uint32_t position = m_word;
    if (entry(channelObject(0), kGrayCode) != 0) {
        for (uint32_t higher = m_word >> 1; higher != 0; higher >>= 1) {
            position ^= higher;
        }
    }
    return position;
}

bool EncoderInput::hasReached(uint32_t comparator) const
{
    return outputBit(8 + comparator) && outputBit(10 + comparator) &&
           position() >= output<uint32_t>(2 + 4 * comparator);
}

void EncoderInput::fillInputs(Memory& image)
{
    image.set(0, uint8_t(m_errors | hasReached(0) << 4 | hasReached(1) << 5));
    image.set(1, position());
    image.set(5, m_latched);
}

} // namespace sim::ethercat
