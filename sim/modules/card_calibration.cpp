#include "sim/modules/card_calibration.h"

#include <algorithm>
#include <utility>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"

namespace sim {

namespace {

constexpr uint32_t kRead = 0x80; // in a command

// The gain codes of output ranges, by their range codes; every other range has the last code.
constexpr uint32_t kOutputGains[] = {V_0To5, V_0To10, V_Neg5To5, V_Neg10To10, V_ExternalRefUnipolar};
constexpr uint32_t kOtherRange = 6;

uint32_t maskOf(uint32_t count)
{
    return uint32_t((uint64_t(1) << count) - 1);
}

} // namespace

uint32_t Bits::in(const Memory& registers, uint32_t channel) const
{
    return registers.get<uint32_t>(offset + channel * step) >> first & maskOf(count);
}

void Bits::put(Memory& registers, uint32_t value, uint32_t channel) const
{
    const uint32_t at = offset + channel * step;
    const uint32_t mask = maskOf(count) << first;
    registers.set(at, (registers.get<uint32_t>(at) & ~mask) | (value << first & mask));
}

void Selects::give(uint32_t channel, uint32_t value)
{
    if (m_bits.offset != 0) {
        m_bits.put(m_registers, value, channel);
        m_given.resize(std::max<size_t>(m_given.size(), channel + 1));
        m_given[channel] = now(channel);
    }
}

bool Selects::areAsGiven() const
{
    for (uint32_t channel = 0; channel < m_given.size(); channel++) {
        if (isSwitched(channel)) {
            return false;
        }
    }
    return true;
}

CardCalibration::CardCalibration(Card& card, Bits inputGains, Bits outputRanges)
    : Calibration(card)
    , m_inputGains(card.registers, inputGains)
    , m_outputRanges(card.registers, outputRanges)
{
}

void CardCalibration::addPort(const TrimPortModel& port)
{
    m_card.registers.onRead(port.status, [this, port] { return isBusy(port.data) ? port.busy : 0; });
    m_card.registers.onWrite(port.command,
                             [this, port](uint32_t command) { takeCommand(command, port.data); });
}

// A command that comes while the card is busy is lost.
void CardCalibration::takeCommand(uint32_t command, Bits data)
{
    if (m_hangs || m_busy) {
        return;
    }
    m_busy = true;
    if (command & kRead) {
        m_answer = code(trimOf(command & ~kRead));
    } else if (!runStorageCommand(command)) {
        setCode(trimOf(command), data.in(m_card.registers));
    }
}

bool CardCalibration::isBusy(Bits data)
{
    if (m_hangs || std::exchange(m_busy, false)) {
        return true;
    }
    if (const std::optional<uint32_t> answer = std::exchange(m_answer, std::nullopt)) {
        data.put(m_card.registers, *answer);
    }
    return false;
}

void CardCalibration::addComparator(std::function<double()> level)
{
    m_card.registers.onWrite(0x4C, [this, level = std::move(level)](uint32_t control) {
        if (control & 1) {
            m_card.registers.set(0x4C, uint32_t(std::clamp(round(level()), 0.0, 255.0)) << 24);
        }
    });
}

ConverterError CardCalibration::trimmed(ConverterError error, Trim offset, double offsetStep, Trim gain,
                                        double gainStep) const
{
    return {error.offset + turn(offset) * offsetStep, error.gain + turn(gain) * gainStep};
}

void CardCalibration::settingsTaken()
{
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        m_inputGains.give(channel, m_inputs->gainSet(channel));
    }
}

uint32_t CardCalibration::gainOf(uint32_t channel, uint32_t set) const
{
    return m_inputGains.isSwitched(channel) ? m_inputGains.now(channel) : set;
}

uint32_t CardCalibration::gainOf(uint32_t channel) const
{
    return gainOf(channel, m_inputs->gainSet(channel));
}

void CardCalibration::outputRangeTaken(uint32_t channel, uint32_t gain)
{
    const auto* found = std::ranges::find(kOutputGains, gain);
    m_outputRanges.give(channel,
                        found != std::end(kOutputGains) ? uint32_t(found - kOutputGains) : kOtherRange);
}

uint32_t CardCalibration::outputGainOf(uint32_t channel, uint32_t set) const
{
    const bool switched =
        m_outputRanges.isSwitched(channel) && m_outputRanges.now(channel) < std::size(kOutputGains);
    return switched ? kOutputGains[m_outputRanges.now(channel)] : set;
}

bool CardCalibration::atRest() const
{
    MachineLock lock;
    return m_inputGains.areAsGiven() && m_outputRanges.areAsGiven() && !sourceIsOn();
}

} // namespace sim
