#include "sim/modules/rv862_calibration.h"

#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

// Parameters
constexpr uint32_t kFirstOutputTrim = 8;
constexpr uint32_t kFirstReferenceTrim = 12;
constexpr uint32_t kParameters = 17;

constexpr double kReferences[] = {9.99, 4.995, 1.998, 0.999, 4.096};
constexpr double kReferenceStep = 1e-5 / 0x10000; // the codes stand in the highest byte

// The register with the highest byte of each word
constexpr uint32_t kWordRegisters[] = {30, 54, 33, 57, 42, 66, 45, 69};

constexpr double kCodes = 0x1000000;
constexpr uint32_t kUnityGain = 0x555555;

} // namespace

void Rv862Calibration::powerUp()
{
    Calibration::powerUp();
    m_source = m_toInputs = m_fromOutputs = 0;
    loadRegisters();
}

void Rv862Calibration::settingsTaken()
{
    UsbCalibration::settingsTaken();
    loadRegisters();
}

void Rv862Calibration::loadRegisters()
{
    for (uint32_t number = 0; number < std::size(m_words); number++) {
        m_words[number] = code(trimOf(number));
    }
}

bool Rv862Calibration::atRest() const
{
    MachineLock lock;
    for (uint32_t number = 0; number < std::size(m_words); number++) {
        if (m_words[number] != code(trimOf(number))) {
            return false;
        }
    }
    return UsbCalibration::atRest();
}

Calibration::Trim Rv862Calibration::trimOf(uint32_t number) const
{
    if (number < kFirstOutputTrim) {
        return {number, inputGain(number / 2)};
    }
    return {number, number < kFirstReferenceTrim ? outputGain((number - kFirstOutputTrim) / 2) : 0};
}

uint32_t Rv862Calibration::factoryCode(Trim trim) const
{
    return trim.number >= kFirstOutputTrim ? 0x800000 : trim.number % 2 ? kUnityGain : 0;
}

double Rv862Calibration::reference(uint32_t number) const
{
    return kReferences[number] *
           (1 + m_errors.reference + turn({kFirstReferenceTrim + number}) * kReferenceStep);
}

double Rv862Calibration::testPoints() const
{
    MachineLock lock;
    return m_source < std::size(kReferences) ? reference(m_source) : 0;
}

// Four references, two outputs, and the ground
double Rv862Calibration::source() const
{
    if (m_source < 4) {
        return reference(m_source);
    }
    const uint32_t channel = m_source - 4;
    return channel < 2 && (m_fromOutputs >> channel & 1) ? m_outputs->value(channel) : 0;
}

double Rv862Calibration::input(uint32_t channel, const Range& range, double atTerminal) const
{
    const double span = range.high - range.low;
    const double value = m_errors.inputs.applyTo(m_toInputs >> channel & 1 ? source() : atTerminal, span);
    const int32_t offset = int32_t(m_words[2 * channel] << 8) >> 8;
    return (value - offset / kCodes * span) * m_words[2 * channel + 1] / kUnityGain;
}

double Rv862Calibration::output(uint32_t channel, const Range& range, double converted) const
{
    const double span = range.high - range.low;
    const uint32_t offset = kFirstOutputTrim + 2 * channel;
    const double trimmed =
        converted +
        (turn({offset, range.gain}) * span + turn({offset + 1, range.gain}) * converted * 2) / kCodes;
    return m_errors.outputs.applyTo(trimmed, span);
}

// The module has no way to say that it is busy, but does not answer.
int Rv862Calibration::writeParameter(uint32_t number, uint32_t value)
{
    if (m_hangs) {
        return ETIMEDOUT;
    }
    if (runStorageCommand(number)) {
        loadRegisters();
    } else if (number < kParameters) {
        setCode(trimOf(number), value);
    } else {
        return EINVAL;
    }
    return 0;
}

std::optional<uint32_t> Rv862Calibration::readParameter(uint32_t number)
{
    return number < kParameters && !m_hangs ? std::optional(code(trimOf(number))) : std::nullopt;
}

int Rv862Calibration::runCommand(uint32_t command, Target target, const Request& request)
{
    if (m_hangs) {
        return ETIMEDOUT;
    }
    switch (command << 16 | target) {
    case 0x28 << 16 | Inputs:
        return writeRegister(request.get<uint32_t>(12), request.get<uint32_t>(16));
    case 0x30 << 16 | Inputs:
    case 0x30 << 16 | Outputs:
        return configure(target, request);
    case 0x32 << 16 | Outputs:
        m_outputs->convert(0, request.get<uint32_t>(8));
        m_outputs->convert(1, request.get<uint32_t>(12));
        return 0;
    case 0x38 << 16 | Device:
        m_source = request.get<uint8_t>(8);
        m_toInputs = request.get<uint8_t>(12);
        m_fromOutputs = request.get<uint8_t>(20);
        return 0;
    case 0x28 << 16 | Outputs: // clocks and filters are not simulated
    case 0x2A << 16 | Outputs:
    case 0x4A << 16 | Device:
        return 0;
    default:
        return EINVAL;
    }
}

// Inputs are configured when their words are marked, outputs both at once.
int Rv862Calibration::configure(Target target, const Request& request)
{
    bool good = target == Inputs || request.get<uint32_t>(8) == 1;
    for (uint32_t channel = 0; target == Inputs && channel < m_inputs->channels(); channel++) {
        if (request.get<uint8_t>(9 + 4 * channel) == 3) {
            good = good && switchInput(channel, request.get<uint8_t>(8 + 4 * channel));
        }
    }
    for (uint32_t channel = 0; target == Outputs && channel < m_outputs->channels(); channel++) {
        good = good && switchOutput(channel, request.get<uint8_t>(12 + 4 * channel));
    }
    return good ? 0 : EINVAL;
}

int Rv862Calibration::writeRegister(uint32_t number, uint32_t value)
{
    for (uint32_t word = 0; word < std::size(m_words); word++) {
        if (const uint32_t byte = number - kWordRegisters[word]; byte < 3) {
            const uint32_t shift = 16 - 8 * byte;
            m_words[word] = (m_words[word] & ~(0xFFu << shift)) | value << shift;
        }
    }
    return value <= 0xFF ? 0 : EINVAL;
}

} // namespace sim
