#include "sim/modules/kx621_calibration.h"

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"

namespace sim {

namespace {

constexpr uint32_t kSource = 0x41;
constexpr uint32_t kChannelMask = 0x42;
constexpr uint32_t kZero = 6;
constexpr double kSources[] = {5, 4.902, 1.961, 0.98, 0.49, 0.196}; // volts

// A channel's front end: the gain code from bit 3 on, and these
constexpr uint32_t kInUse = 2;
constexpr uint32_t kDirect = 4;

constexpr uint32_t kReferenceTrim = 0x20;
constexpr double kReferenceStep = -1e-7;
constexpr double kOffsetStep = 16.0 / (1 << 24); // of the span

double factorOf(uint32_t gainCode)
{
    return 1 + (gainCode >> 6) / 8192.0;
}

} // namespace

Kx621Calibration::Kx621Calibration(Card& card)
    : CardCalibration(card, {0x130, 0, 8, 1})
{
    addPort({.status = 0x47, .busy = 1, .command = 0x46, .data = {0x44, 0, 16}});
}

void Kx621Calibration::powerUp()
{
    CardCalibration::powerUp();
    m_card.registers.set(kSource, uint8_t(kZero));
}

bool Kx621Calibration::sourceIsOn() const
{
    return m_card.registers.get<uint8_t>(kSource) != kZero ||
           m_card.registers.get<uint16_t>(kChannelMask) != 0;
}

double Kx621Calibration::testPoints() const
{
    MachineLock lock;
    return kSources[0] * (1 + m_errors.reference + turn({kReferenceTrim}) * kReferenceStep);
}

// A gain has a bank for each range, an offset for each range and coupling.
Calibration::Trim Kx621Calibration::trimOf(uint32_t number) const
{
    if (number / 2 >= m_inputs->channels()) {
        return {number};
    }
    return {number, m_inputGains.now(number / 2) | (number % 2 == 1 ? kDirect : 0)};
}

uint32_t Kx621Calibration::factoryCode(Trim trim) const
{
    return trim.number == kReferenceTrim ? 0x8000 : trim.number % 2 == 0 ? 0x1000 : 0x4000;
}

void Kx621Calibration::settingsTaken()
{
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        const bool direct =
            m_card.block.get<uint8_t>(m_inputs->model().settings[Coupling] + channel) == CouplingDirect;
        m_inputGains.give(channel, m_inputs->gainSet(channel) << 3 | kInUse | (direct ? kDirect : 0));
    }
}

uint32_t Kx621Calibration::gainOf(uint32_t channel, uint32_t set) const
{
    return m_inputGains.isSwitched(channel) ? m_inputGains.now(channel) >> 3 : set;
}

// Nothing of the signal is taken to pass while a calibration has switched the channel to its capacitor.
double Kx621Calibration::input(uint32_t channel, const Range& range, double atTerminal) const
{
    double volts = atTerminal;
    if (m_card.registers.get<uint16_t>(kChannelMask) >> channel & 1) {
        const uint32_t source = m_card.registers.get<uint8_t>(kSource);
        volts = source < std::size(kSources) ? kSources[source] * (testPoints() / kSources[0]) : 0;
    } else if (m_inputGains.isSwitched(channel) && (m_inputGains.now(channel) & kDirect) == 0) {
        volts = 0;
    }
    const Trim gain = trimOf(2 * channel + 1);
    const double raised = factorOf(code(gain));
    const double offset = m_errors.inputs.offset - turn(trimOf(2 * channel)) * kOffsetStep;
    return volts * (1 + m_errors.inputs.gain) * (raised / factorOf(factoryCode(gain))) +
           offset * (range.high - range.low) * raised;
}

} // namespace sim
