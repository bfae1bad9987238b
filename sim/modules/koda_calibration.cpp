#include "sim/modules/koda_calibration.h"

#include <algorithm>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

constexpr uint32_t kBridgeRegisters = 5;

uint32_t oneOf(CodePair codes, uint32_t which)
{
    return which % 2 ? codes.high : codes.low;
}

} // namespace

void KodaInputCalibration::powerUp()
{
    Calibration::powerUp();
    m_showsCodes = false;
}

bool KodaInputCalibration::atRest() const
{
    MachineLock lock;
    return UsbCalibration::atRest() && !m_showsCodes;
}

double KodaInputCalibration::input(uint32_t, const Range& range, double atTerminal) const
{
    return m_errors.inputs.applyTo(atTerminal, range.high - range.low);
}

CodePair KodaInputCalibration::keptCodes(uint32_t entry, const Range& range, CodePair) const
{
    return {code({2 * entry, range.gain}), code({2 * entry + 1, range.gain})};
}

uint32_t KodaInputCalibration::factoryCode(Trim trim) const
{
    return oneOf(m_inputs->codesOf(trim.number / 2, *m_inputs->model().findRange(trim.bank)), trim.number);
}

int KodaInputCalibration::serveTransfer(const Transfer& transfer, const Request& request)
{
    if (transfer != Transfer{kOut, m_inputs->channels() == 4 ? 5u : 0x21u, 2, 0x20}) {
        return ENOTTY;
    }
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        if (!switchInput(channel, request.get<uint32_t>(kDataAt + 4 * channel))) {
            return EINVAL;
        }
    }
    return 0;
}

std::optional<uint32_t> KodaInputCalibration::runCommand(uint32_t number, uint32_t value)
{
    const uint32_t channel = number / 2;
    if (number == 0xFF && m_inputs->channels() == 4) {
        m_showsCodes = value != 0;
    } else if (channel < m_inputs->channels()) {
        const uint32_t sample = m_inputs->sample(channel, m_card.clock.seconds());
        setCode({number, inputGain(channel)}, sample >> m_inputs->model().sampleShift);
    } else {
        return std::nullopt;
    }
    return 0;
}

// ---------------------------------------------------------------------------------------------

// A channel's word holds its gain code, and above that how its bridge is connected. The first one has the
// excitation, too.
void BridgeCalibration::settingsTaken()
{
    UsbCalibration::settingsTaken();
    m_excitationSet = m_card.block.get<uint8_t>(m_inputs->model().settings[Iepe]);
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        m_configuration[channel] = (m_configuration[channel] & 0xF00) | m_inputs->gainSet(channel);
    }
    m_configuration[0] |= m_excitationSet << 14;
}

bool BridgeCalibration::halvesExcitation(bool set) const
{
    return excitation() != m_excitationSet ? excitation() != 0 : set;
}

bool BridgeCalibration::atRest() const
{
    MachineLock lock;
    return UsbCalibration::atRest() && excitation() == m_excitationSet;
}

uint32_t BridgeCalibration::connection(uint32_t channel) const
{
    MachineLock lock;
    return m_configuration.at(channel) >> 8 & 0xF;
}

// The entries of all channels for the whole excitation come before those for half of it.
CodePair BridgeCalibration::keptCodes(uint32_t entry, const Range&, CodePair) const
{
    const uint32_t first = entry % m_inputs->channels() * kBridgeRegisters;
    const uint32_t half = entry / m_inputs->channels();
    return {code({first, half}), code({first + 1, half})};
}

// No sensor was adjusted yet.
uint32_t BridgeCalibration::factoryCode(Trim trim) const
{
    const uint32_t which = trim.number % kBridgeRegisters;
    const uint32_t entry = trim.bank * m_inputs->channels() + trim.number / kBridgeRegisters;
    if (which < 2) {
        return oneOf(m_inputs->codesOf(entry, *m_inputs->model().findRange(0)), which);
    }
    return 0;
}

int BridgeCalibration::serveTransfer(const Transfer& transfer, const Request& request)
{
    if (transfer == Transfer{kIn, 0x21, 2, 0x21}) {
        request.reply(kDataAt, m_configuration);
        return 0;
    }
    if (transfer != Transfer{kOut, 0x21, 2, 0x20}) {
        return ENOTTY;
    }
    m_configuration = request.get<decltype(m_configuration)>(kDataAt);
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        if (!switchInput(channel, m_configuration[channel] & 0xFF)) {
            return EINVAL;
        }
    }
    return 0;
}

std::optional<uint32_t> BridgeCalibration::runCommand(uint32_t number, uint32_t value)
{
    const Trim trim = trimOf(number & 0x7F);
    if (trim.number >= m_inputs->channels() * kBridgeRegisters) {
        return std::nullopt;
    }
    if (number == trim.number) {
        setCode(trim, value);
    }
    return code(trim);
}

// ---------------------------------------------------------------------------------------------

double KodaOutputCalibration::output(uint32_t, const Range& range, double converted) const
{
    return m_errors.outputs.applyTo(converted, range.high - range.low);
}

CodePair KodaOutputCalibration::keptOutputCodes(uint32_t channel, const Range& range, CodePair) const
{
    return {code({2 * channel, range.gain}), code({2 * channel + 1, range.gain})};
}

uint32_t KodaOutputCalibration::factoryCode(Trim trim) const
{
    const Range& range = *std::ranges::find(m_outputs->model().ranges, trim.bank, &Range::gain);
    return oneOf(m_outputs->codesOf(trim.number / 2, range), trim.number);
}

int KodaOutputCalibration::serveTransfer(const Transfer& transfer, const Request& request)
{
    if (transfer != Transfer{kOut, 0x21, 3, 0x80}) {
        return ENOTTY;
    }
    for (uint32_t channel = 0; channel < m_outputs->channels(); channel++) {
        m_outputs->convert(channel, request.get<uint32_t>(kDataAt + 4 * channel));
    }
    return 0;
}

std::optional<uint32_t> KodaOutputCalibration::runCommand(uint32_t number, uint32_t value)
{
    if (number / 2 >= m_outputs->channels() || value > 0xFFFF) {
        return std::nullopt;
    }
    setCode({number, outputGain(number / 2)}, value);
    return 0;
}

} // namespace sim
