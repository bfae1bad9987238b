#include "sim/modules/analog_input.h"

#include <errno.h>
#include <math.h>

#include <algorithm>

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/machine_lock.h"

namespace sim {

AnalogInput::AnalogInput(Card& card, const AnalogInputModel& model)
    : clocked(
          card, model.clocked, model.sampleSize,
          [this](uint32_t start, uint32_t count, uint32_t mask) { return scan(start, count, mask); },
          [this](uint32_t channel, double seconds) { return sample(channel, seconds); })
    , m_card(card)
    , m_model(model)
    , m_channels(card.product.analogInputs ? card.product.analogInputs : m_model.channels)
    , m_bits(card.product.sampleBits ? card.product.sampleBits : m_model.sampleBits)
    , m_signals(m_channels, constant(0))
    , m_latest(m_channels)
{
    const LatestModel& latest = m_model.latest;
    for (uint32_t channel = 0; latest.offset && channel < m_channels; channel++) {
        card.registers.onRead(latest.offset + channel * latest.step,
                              [this, channel] { return latestSample(channel); });
    }
}

uint32_t AnalogInput::latestSample(uint32_t channel)
{
    const LatestModel& latest = m_model.latest;
    if (!latest.converts || latest.converts(m_card.registers, channel)) {
        m_latest[channel] = sample(channel, m_card.clock.seconds()) << latest.shift;
    }
    return m_latest[channel];
}

void AnalogInput::connect(uint32_t channel, Signal signal)
{
    MachineLock lock;
    m_signals.at(channel) = std::move(signal);
}

void AnalogInput::powerUp()
{
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        keep(Gain, channel, uint8_t(m_model.ranges[0].gain));
        keep(ConnectionType, channel, uint8_t(m_model.firstConnection));
    }
    frontEnd->settingsTaken();
    countInputs();
    calibrate();
    clocked.powerUp();
}

void AnalogInput::joinBench()
{
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        connect(channel, [this, channel](double seconds) {
            const Range& range = rangeOf(channel);
            return benchValue(channel, seconds, range.low, range.high, range.isCurrent);
        });
    }
}

size_t AnalogInput::argumentSize(uint32_t request, uintptr_t argument) const
{
    switch (request) {
    case IOCTL_AI_SET_CH: // {flags, first channel, count, then 6 bytes for each channel}
        return 12 + 6 * std::min<size_t>(reinterpret_cast<const uint32_t*>(argument)[2], 32);
    case IOCTL_AI_READ_CH:
        return 16;
    default:
        return clocked.argumentSize(request, argument);
    }
}

int AnalogInput::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_AI_SET_CH:
        return configure(request);
    case IOCTL_AI_READ_CH:
        return m_model.latest.offset ? ENOTTY : readChannels(request);
    default:
        return clocked.serve(request);
    }
}

// {flags of the settings given, first channel, count, then a byte for each setting of each channel}
int AnalogInput::configure(const Request& request)
{
    const uint32_t flags = request.get<uint32_t>(0);
    const uint32_t first = request.get<uint32_t>(4);
    const uint32_t count = request.get<uint32_t>(8);
    const auto given = [&](uint32_t i, uint32_t setting) {
        return request.get<uint8_t>(12 + i * ChannelSettings + setting);
    };
    if (first >= m_channels || count > m_channels) {
        return EINVAL;
    }
    for (uint32_t setting = 0; setting < ChannelSettings; setting++) {
        if ((flags & 1u << setting) && !m_model.settings[setting]) {
            return EINVAL;
        }
    }
    for (uint32_t i = 0; (flags & 1u << Gain) && i < count; i++) {
        if (!m_model.findRange(given(i, Gain))) {
            return EINVAL;
        }
    }
    for (uint32_t setting = 0; setting < ChannelSettings; setting++) {
        for (uint32_t i = 0; (flags & 1u << setting) && i < count; i++) {
            keep(setting, (first + i) % m_channels, given(i, setting));
        }
    }
    frontEnd->settingsTaken();
    countInputs();
    calibrate();
    return 0;
}

void AnalogInput::keep(uint32_t setting, uint32_t channel, uint8_t value)
{
    if (m_model.settings[setting]) {
        m_card.block.set(m_model.settings[setting] + channel, value);
    }
}

// {first channel, count, address of the samples}
int AnalogInput::readChannels(const Request& request) const
{
    const uint32_t first = request.get<uint32_t>(0);
    const uint32_t count = request.get<uint32_t>(4);
    auto* samples = reinterpret_cast<uint8_t*>(uintptr_t(request.get<uint64_t>(8)));
    if (first >= m_channels || count > m_channels || !samples) {
        return EINVAL;
    }
    for (uint32_t channel : scan(first, count, 0)) {
        const uint32_t latest = sample(channel, m_card.clock.seconds());
        memcpy(samples, &latest, m_model.sampleSize);
        samples += m_model.sampleSize;
    }
    return 0;
}

void AnalogInput::countInputs()
{
    uint32_t inputs = 0;
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        inputs += !isOddOfPair(channel);
    }
    m_card.block.set(m_model.channelCount, inputs);
}

// Stores the calibration codes of the ranges in use.
void AnalogInput::calibrate()
{
    const CalibrationModel& calibration = m_model.calibration;
    const uint32_t rows = calibration.byExcitation ? 2 : 1;
    const auto store = [&](uint32_t entry, const Range& range) {
        const CodePair codes = frontEnd->keptCodes(entry, range, codesOf(entry, range));
        const uint32_t at = calibration.offset + entry * 2 * calibration.codeSize;
        memcpy(m_card.block.at(at, calibration.codeSize), &codes.low, calibration.codeSize);
        memcpy(m_card.block.at(at + calibration.codeSize, calibration.codeSize), &codes.high,
               calibration.codeSize);
    };
    if (!calibration.offset) {
        return;
    }
    if (!calibration.byGain) {
        for (uint32_t entry = 0; entry < rows * m_channels; entry++) {
            store(entry, rangeOf(entry % m_channels));
        }
        return;
    }
    for (const Range& range : m_model.ranges) {
        if (range.gain < kFirstCurrentGain) {
            store(range.gain, range);
        }
    }
}

// The codes that a range's two reference values read as. They lie a little off their ideal place, each pair
// by an amount of its own, as on a real card.
CodePair AnalogInput::codesOf(uint32_t entry, const Range& range) const
{
    const double steps = ldexp(1, int(m_bits));
    const double perUnit = steps / (range.high - range.low);
    const uint32_t low = uint32_t((range.lowReference - range.low) * perUnit);
    const uint32_t high = uint32_t(std::min((range.highReference - range.low) * perUnit, steps - 1));
    const uint32_t ofRange =
        m_model.calibration.byGain || m_model.calibration.byExcitation ? 0 : range.gain % 8;
    const uint32_t deviation = (2 + entry + ofRange) * uint32_t(steps / 4096);
    return {low + deviation, high - 2 * deviation};
}

uint32_t AnalogInput::sample(uint32_t channel, double seconds) const
{
    const Range& range = rangeOf(channel);
    const double value = frontEnd->input(channel, range, m_signals[channel](seconds));
    const double steps = ldexp(1, int(m_bits));
    double code = (value - range.low) / (range.high - range.low) * steps;
    if (m_model.calibration.offset) {
        const CodePair codes = codesOf(calibrationOf(channel, range), range);
        code = codes.low + (value - range.lowReference) / (range.highReference - range.lowReference) *
                               (double(codes.high) - codes.low);
    }
    const uint32_t otherBits = m_model.codeAlone ? 0 : ~(uint32_t(steps - 1) << m_model.sampleShift);
    return uint32_t(std::clamp(round(code + frontEnd->noise()), 0.0, steps - 1)) << m_model.sampleShift |
           otherBits;
}

// The pair of codes that a channel's readings follow.
uint32_t AnalogInput::calibrationOf(uint32_t channel, const Range& range) const
{
    if (m_model.calibration.byGain) {
        // The current ranges measure the first voltage range.
        return range.gain < kFirstCurrentGain ? range.gain : 0;
    }
    const bool excited =
        m_model.calibration.byExcitation &&
        frontEnd->halvesExcitation(m_card.block.get<uint8_t>(m_model.settings[Iepe] + channel) != IepeOff);
    return excited ? m_channels + channel : channel;
}

// The channels of a scan of `count` inputs, in order: from the first on, those of the mask if there is one. A
// differential pair is one input, which its even channel stands for.
std::vector<uint32_t> AnalogInput::scan(uint32_t start, uint32_t count, uint32_t mask) const
{
    std::vector<uint32_t> channels;
    if (start >= m_channels) {
        return channels;
    }
    uint32_t channel = isOddOfPair(start) ? start - 1 : start;
    for (uint32_t visited = 0; visited < m_channels && channels.size() < count; visited++) {
        const uint32_t bits = isPair(channel) ? 3u << channel : 1u << channel;
        if (!isOddOfPair(channel) && (!mask || (mask & bits))) {
            channels.push_back(channel);
        }
        channel = (channel + 1) % m_channels;
    }
    return channels;
}

uint32_t AnalogInput::gainSet(uint32_t channel) const
{
    const uint32_t gains = m_model.settings[Gain];
    return gains ? m_card.block.get<uint8_t>(gains + channel) : m_model.ranges[0].gain;
}

const Range& AnalogInput::rangeOf(uint32_t channel) const
{
    return *m_model.findRange(frontEnd->gainOf(channel, gainSet(channel)));
}

// The setting of the even channel counts for both of a pair.
bool AnalogInput::isPair(uint32_t channel) const
{
    return m_model.pairs && m_card.block.get<uint8_t>(m_model.settings[ConnectionType] + (channel & ~1u)) ==
                                ConnectionDifferential;
}

bool AnalogInput::isOddOfPair(uint32_t channel) const
{
    return channel % 2 == 1 && isPair(channel);
}

} // namespace sim
