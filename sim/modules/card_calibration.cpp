#include "sim/modules/card_calibration.h"

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"

namespace sim {

namespace {

constexpr uint32_t kRead = 0x80; // in a command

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

CardCalibration::CardCalibration(Card& card, const TrimPortModel& port, Bits gainSelect)
    : Calibration(card)
    , m_port(port)
    , m_gainSelect(gainSelect)
    , m_givenGains(m_inputs ? m_inputs->channels() : 0)
{
    card.registers.onRead(port.status, [this] { return status(); });
    card.registers.onWrite(port.command, [this](uint32_t command) { takeCommand(command); });
}

// A command that comes while the card is busy is lost.
void CardCalibration::takeCommand(uint32_t command)
{
    if (m_hangs || m_busyLooks != 0) {
        return;
    }
    m_busyLooks = 1;
    if (command & kRead) {
        m_answer = code(trimOf(command & ~kRead));
    } else if (!runStorageCommand(command)) {
        setCode(trimOf(command), m_port.data.in(m_card.registers));
    }
}

uint32_t CardCalibration::status()
{
    if (m_hangs) {
        return m_port.busy;
    }
    if (m_busyLooks != 0) {
        m_busyLooks--;
        return m_port.busy;
    }
    if (m_answer) {
        m_port.data.put(m_card.registers, *m_answer);
        m_answer.reset();
    }
    return 0;
}

void CardCalibration::settingsTaken()
{
    for (uint32_t channel = 0; channel < m_givenGains.size(); channel++) {
        m_gainSelect.put(m_card.registers, m_inputs->gainSet(channel), channel);
        m_givenGains[channel] = m_gainSelect.in(m_card.registers, channel);
    }
}

uint32_t CardCalibration::gainOf(uint32_t channel, uint32_t set) const
{
    const uint32_t selected = m_gainSelect.in(m_card.registers, channel);
    return selected == m_givenGains[channel] ? set : selected;
}

uint32_t CardCalibration::gainOf(uint32_t channel) const
{
    return gainOf(channel, m_inputs->gainSet(channel));
}

bool CardCalibration::atRest() const
{
    MachineLock lock;
    for (uint32_t channel = 0; channel < m_givenGains.size(); channel++) {
        if (m_gainSelect.in(m_card.registers, channel) != m_givenGains[channel]) {
            return false;
        }
    }
    return !sourceIsOn();
}

} // namespace sim
