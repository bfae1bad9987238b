#include "sim/ethercat/analog.h"

#include "sim/machine_lock.h"

namespace sim::ethercat {

namespace {

// Sub-indexes of a channel's object
constexpr uint8_t kBurnOutOn = 1;
constexpr uint8_t kRange = 17;
constexpr uint8_t kBurnOutUp = 20;

struct Range {
    uint32_t code;
    double low;
    double high;

    double span() const { return high - low; }
};

// clang-format off
constexpr Range kRanges[] = {
    {0x143,  -10,   10}, {0x142,   -5,   5}, {0x141, -2.5,  2.5}, {0x140,   -1,    1}, // volts
    {0x104, -0.5,  0.5}, {0x103, -.15, .15}, {0x102, -0.1,  0.1}, {0x101, -.05,  .05},
    {0x148,    0,   10}, {0x147,    0,   5}, {0x145,    0,    1}, {0x106,    0,  0.5}, {0x105, 0, 0.15},
    {0x180,    4,   20}, {0x181,  -20,  20}, {0x182,    0,   20},                      // milliamperes
    {0x3A2, -200,  200}, {0x3A4,  -50, 150}, {0x3A5,    0,  100}, {0x3A6,    0,  200}, {0x3A7, 0, 400}, // Pt100
    {0x3E2,  -40,  160}, {0x300,  -30, 120}, {0x320,  -80,  100}, {0x321,    0,  100}, // Pt1000, Balco, nickel
    {0x400,    0,  760}, {0x420,    0, 1370}, {0x440, -100,  400}, {0x460,    0, 1000}, // J, K, T, E
    {0x480,  500, 1750}, {0x4A0,  500, 1750}, {0x4C0,  500, 1800}, {0x4E1, -270, 1300}, // R, S, B, N
};
// clang-format on

// A code without a meaning works as the first range.
const Range& rangeOf(const Slave& slave, uint32_t channel)
{
    const Range* const found =
        std::ranges::find(kRanges, slave.entry(channelObject(channel), kRange), &Range::code);
    return found == std::end(kRanges) ? kRanges[0] : *found;
}

} // namespace

void Terminals::connect(uint32_t channel, Signal signal)
{
    MachineLock lock;
    m_signals[channel] = std::move(signal);
}

double Terminals::valueAt(uint32_t channel, double seconds) const
{
    const auto signal = m_signals.find(channel);
    return signal == m_signals.end() ? 0 : signal->second(seconds);
}

// ---------------------------------------------------------------------------------------------
// Inputs

AnalogInputs::AnalogInputs(const Place& place, const AnalogModel& model)
    : Slave(place, model.channels * model.record, 0)
    , m_model(model)
{
    m_version = model.version;
    if (model.rateSubIndex != 0) {
        define(kModuleObject, model.rateSubIndex, 2);
    }
    for (uint32_t channel = 0; channel < model.channels; channel++) {
        define(channelObject(channel), kRange, 2, model.firstRange);
        if (model.burnOut) {
            define(channelObject(channel), kBurnOutOn, 1);
            define(channelObject(channel), kBurnOutUp, 2);
        }
    }
}

void AnalogInputs::breakWires(uint32_t channels)
{
    MachineLock lock;
    m_broken = channels;
}

void AnalogInputs::joinBench()
{
    for (uint32_t channel = 0; channel < m_model.channels; channel++) {
        connect(channel, [=, this](double seconds) {
            const Range& range = rangeOf(*this, channel);
            return benchValue(channel, seconds, range.low, range.high, range.high == 20);
        });
    }
}

// A record: flags, the code at 2, and in a long one the scaled integer at 6.
void AnalogInputs::fillInputs(Memory& image)
{
    for (uint32_t channel = 0; channel < m_model.channels; channel++) {
        const Range& range = rangeOf(*this, channel);
        const uint16_t object = channelObject(channel);
        const bool burnt = m_model.burnOut && (m_broken >> channel & 1) && entry(object, kBurnOutOn) != 0;
        double value = std::clamp(valueAt(channel, m_clock.seconds()), range.low, range.high);
        if (burnt) {
            value = entry(object, kBurnOutUp) != 0 ? range.high : range.low;
        }
        const uint32_t at = channel * m_model.record;
        image.set(at, uint16_t(burnt));
        image.set(at + 2, uint16_t(lround((value - range.low) / range.span() * 0xFFFF)));
        if (m_model.record == 10) {
            image.set(at + 6, int32_t(lround(value * integerScale(range.code))));
        }
    }
}

// Ranges below one volt count in tenths of a microvolt; firmware from D2.23 on in hundredths of a degree.
double AnalogInputs::integerScale(uint32_t range) const
{
    if (range < 0x300) {
        return range < 0x140 ? 1e7 : 1e4;
    }
    return m_version.starts_with('D') && m_version >= "D2.23" ? 100 : 10;
}

// ---------------------------------------------------------------------------------------------
// Outputs

AnalogOutputs::AnalogOutputs(const Place& place, const AnalogModel& model)
    : Slave(place, 0, model.channels * model.record)
{
    for (uint32_t channel = 0; channel < model.channels; channel++) {
        define(channelObject(channel), kRange, 2, model.firstRange);
    }
}

double AnalogOutputs::value(uint32_t channel) const
{
    MachineLock lock;
    const Range& range = rangeOf(*this, channel);
    return range.low + output<uint16_t>(4 * channel + 2) * range.span() / 0x10000;
}

// ---------------------------------------------------------------------------------------------
// Meters

constexpr Range kMeterRanges[] = {{0xA001, 0, 30}, {0xA001, 0, 30}, {0xA002, 0, 3}};

void Meter::joinBench()
{
    DigitalLines::joinBench();
    for (uint32_t channel = 0; channel < std::size(kMeterRanges); channel++) {
        const Range& range = kMeterRanges[channel];
        connect(channel,
                [=](double seconds) { return benchValue(channel, seconds, range.low, range.high, false); });
    }
}

void Meter::fillInputs(Memory& image)
{
    DigitalLines::fillInputs(image);
    uint32_t at = uint32_t(image.size() - std::size(kMeterRanges) * sizeof(float));
    for (uint32_t channel = 0; channel < std::size(kMeterRanges); channel++, at += sizeof(float)) {
        const Range& range = kMeterRanges[channel];
        image.set(at, float(std::clamp(valueAt(channel, m_clock.seconds()), range.low, range.high)));
    }
}

} // namespace sim::ethercat
