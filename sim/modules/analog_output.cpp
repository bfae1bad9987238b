#include "sim/modules/analog_output.h"

#include <math.h>

#include <utility>

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"

namespace sim {

namespace {

constexpr OutputKind kAnalog = {
    .sampleSize = 4,
    .setParameters = IOCTL_FAO_SET_PARAM,
    .setRing = IOCTL_FAO_SET_BUFFER,
    .execute = IOCTL_FAO_EXEC,
    .firstEvent = EvtBufferedAoDataTransmitted,
};

} // namespace

AnalogOutput::AnalogOutput(Card& card, const AnalogOutputModel& model)
    : clocked(card, kAnalog, model.clocked, model.channels,
              [this](uint32_t channel, uint32_t sample) { convert(channel, sample); })
    , m_card(card)
    , m_model(model)
    , m_channels(model.channels)
{
    if (model.registers.first) {
        watchRegisters();
    }
}

void AnalogOutput::watchRegisters()
{
    const SampleRegisters& registers = m_model.registers;
    for (uint32_t channel = 0; channel < channels(); channel++) {
        const uint32_t offset = registers.first + channel * registers.step;
        m_card.registers.onWrite(registers.upperHalf ? offset + 2 : offset,
                                 [this, channel, offset](uint32_t) {
                                     const uint32_t sample = m_card.registers.get<uint32_t>(offset);
                                     if (m_model.registers.load) {
                                         m_channels[channel].waiting = sample;
                                     } else {
                                         convert(channel, sample);
                                     }
                                 });
    }
    if (registers.load) {
        m_card.registers.onWrite(registers.load, [this](uint32_t bits) {
            if ((bits & 1) != 0) {
                loadSamples();
            }
        });
    }
}

void AnalogOutput::loadSamples()
{
    for (uint32_t channel = 0; channel < channels(); channel++) {
        if (const auto sample = std::exchange(m_channels[channel].waiting, std::nullopt)) {
            convert(channel, *sample);
        }
    }
}

// Every output begins at 0.
void AnalogOutput::powerUp()
{
    for (uint32_t channel = 0; channel < channels(); channel++) {
        setRange(channel, m_model.ranges[0].gain);
        const Point low = lineOf(channel).low;
        write(channel, uint32_t(lround(low.code - low.value / step(channel))) << m_model.shift);
    }
    clocked.powerUp();
}

// The last output goes to the last input, and so on. An acquisition takes its samples in bursts, after their
// time and before this module's turn: it draws the clocked output along.
void AnalogOutput::joinBench()
{
    AnalogInput* const inputs = m_card.module<AnalogInput>();
    for (uint32_t channel = 0; inputs && channel < channels(); channel++) {
        inputs->connect(inputs->channels() - channels() + channel, [this, inputs, channel](double) {
            clocked.playUntil(inputs->clocked.time());
            return value(channel);
        });
    }
}

size_t AnalogOutput::argumentSize(uint32_t request, uintptr_t argument) const
{
    const auto countAt = [&](uint32_t offset) {
        return std::min(Memory(reinterpret_cast<uint8_t*>(argument), offset + 4).get<uint32_t>(offset),
                        channels());
    };
    switch (request) {
    case IOCTL_AO_SET_CH:
        return 28 + 4 * countAt(24);
    case IOCTL_AO_WRITE_CH:
        return 8 + m_model.sampleSize * countAt(4);
    default:
        return clocked.argumentSize(request, argument);
    }
}

int AnalogOutput::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_AO_SET_CH:
        return configure(request);
    case IOCTL_AO_WRITE_CH:
        return m_model.registers.first ? ENOTTY : writeChannels(request);
    default:
        return clocked.serve(request);
    }
}

// {what is set, unipolar reference, bipolar reference, first channel, count, a gain code for each channel}
int AnalogOutput::configure(const Request& request)
{
    enum Setting : uint32_t { Ranges = 1, Unipolar = 2, Bipolar = 4 };
    const uint32_t setting = request.get<uint32_t>(0);
    if (m_model.references && (setting == Unipolar || setting == Bipolar)) {
        const uint32_t second = setting == Bipolar ? sizeof(double) : 0;
        m_card.block.set(m_model.references + second, request.get<double>(4 + second));
        return 0;
    }
    const uint32_t start = request.get<uint32_t>(20);
    const uint32_t count = request.get<uint32_t>(24);
    if (setting != Ranges || start >= channels() || count > channels()) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t gain = request.get<uint32_t>(28 + 4 * i);
        if (!findRange(gain)) {
            return EINVAL;
        }
        setRange((start + i) % channels(), gain);
    }
    return 0;
}

// {first channel, count, a sample for each channel}
int AnalogOutput::writeChannels(const Request& request)
{
    const uint32_t start = request.get<uint32_t>(0);
    const uint32_t count = request.get<uint32_t>(4);
    if (start >= channels() || count > channels() || clocked.isRunning()) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t sample =
            m_model.sampleSize == 2 ? request.get<uint16_t>(8 + 2 * i) : request.get<uint32_t>(8 + 4 * i);
        write((start + i) % channels(), sample);
    }
    return 0;
}

// What the kernel driver does with a sample.
void AnalogOutput::write(uint32_t channel, uint32_t sample)
{
    convert(channel, sample);
    if (m_model.writtenCodes) {
        m_card.block.set(m_model.writtenCodes + 4 * channel, code(channel) << (32 - m_model.bits));
    }
}

void AnalogOutput::setRange(uint32_t channel, uint32_t gain)
{
    m_channels[channel].range = findRange(gain);
    memcpy(m_card.block.at(m_model.gains + channel * m_model.gainSize, m_model.gainSize), &gain,
           m_model.gainSize);
    backEnd->outputRangeTaken(channel, gain);
    if (m_model.calibration) {
        const Range& range = rangeOf(channel);
        const CodePair codes = backEnd->keptOutputCodes(channel, range, codesOf(channel, range));
        m_card.block.set(m_model.calibration + 4 * channel, uint16_t(codes.low));
        m_card.block.set(m_model.calibration + 4 * channel + 2, uint16_t(codes.high));
    }
}

CodePair AnalogOutput::codesOf(uint32_t channel, const Range& range) const
{
    const Line line = lineOf(channel, range);
    return {uint32_t(line.low.code), uint32_t(line.high.code)};
}

// A channel's register reads what its converter holds.
void AnalogOutput::convert(uint32_t channel, uint32_t sample)
{
    m_channels[channel].code = sample >> m_model.shift & ((1u << m_model.bits) - 1);
    if (m_model.registers.first) {
        m_card.registers.set(m_model.registers.first + channel * m_model.registers.step, sample);
    }
    if (m_watcher) {
        m_watcher(channel, value(channel));
    }
}

const Range* AnalogOutput::findRange(uint32_t gain) const
{
    const auto range = std::ranges::find(m_model.ranges, gain, &Range::gain);
    return range == m_model.ranges.end() ? nullptr : &*range;
}

// The converters of a calibrated card reach a little beyond their ranges, each by another number of codes.
AnalogOutput::Line AnalogOutput::lineOf(uint32_t channel, const Range& range) const
{
    const double codes = ldexp(1, int(m_model.bits));
    if (m_model.calibration) {
        const double below = 64 + 3 * channel;
        const double above = 64 + channel;
        const auto pointAt = [&](double value) {
            return Point{
                round(below + (value - range.low) / (range.high - range.low) * (codes - below - above)),
                value};
        };
        return {pointAt(range.lowReference), pointAt(range.highReference)};
    }
    const bool external = range.gain == kBipolarReferenceGain || range.gain == kUnipolarReferenceGain;
    const double factor = external ? m_channels[channel].reference : 1;
    return {{0, range.low * factor}, {codes, range.high * factor}};
}

double AnalogOutput::value(uint32_t channel) const
{
    MachineLock lock;
    const Point low = lineOf(channel).low;
    return backEnd->output(channel, rangeOf(channel), low.value + (code(channel) - low.code) * step(channel));
}

uint32_t AnalogOutput::code(uint32_t channel) const
{
    MachineLock lock;
    return m_channels.at(channel).code;
}

double AnalogOutput::step(uint32_t channel) const
{
    MachineLock lock;
    const Line line = lineOf(channel);
    return (line.high.value - line.low.value) / (line.high.code - line.low.code);
}

const Range& AnalogOutput::rangeOf(uint32_t channel) const
{
    MachineLock lock;
    return *findRange(backEnd->outputGainOf(channel, m_channels.at(channel).range->gain));
}

void AnalogOutput::connectReference(uint32_t channel, double volts)
{
    MachineLock lock;
    m_channels.at(channel).reference = volts;
}

void AnalogOutput::watch(Watcher watcher)
{
    MachineLock lock;
    m_watcher = std::move(watcher);
}

} // namespace sim
