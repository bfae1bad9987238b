#include "sim/modules/rv896_calibration.h"

#include <bit>
#include <utility>

#include "sim/modules/analog_output.h"

namespace sim {

namespace {

enum Parameter : uint32_t { Status = 0, OffsetCode = 18, GainCode = 19, Load = 22, SaveGold = 25 };
enum Register : uint32_t {
    Channel = 3,
    RangeCode = 4,
    Start = 8,
    TrialGain = 9,
    TrialOffset = 10,
    Level = 69
};

} // namespace

double Rv896Calibration::output(uint32_t channel, const Range& range, double converted) const
{
    const double value = trimmed(converted, range, {2 * channel, range.gain}, {2 * channel + 1, range.gain});
    return m_errors.outputs.applyTo(value, range.high - range.low);
}

Calibration::Trim Rv896Calibration::trimOf(uint32_t parameter) const
{
    return {2 * m_channel + parameter - OffsetCode, outputGain(m_channel)};
}

// After each command the module is busy until it has been asked once.
int Rv896Calibration::runCommand(uint32_t command, Target target, const Request& request)
{
    if (command != 0x28 || target != Outputs) {
        return EINVAL;
    }
    m_busy = true;
    if (m_hangs) {
        return 0;
    }
    const uint32_t number = request.get<uint32_t>(12);
    const uint32_t value = request.get<uint32_t>(16);
    m_registers[number] = value;
    if (number == Start && value == 1) {
        const uint32_t channel = 8 - uint32_t(std::countr_zero(m_registers[Channel]));
        if (channel >= m_outputs->channels() || !switchOutput(channel, m_registers[RangeCode] - 0x1000)) {
            return EINVAL;
        }
        m_channel = channel;
    } else if (number == Level) {
        m_outputs->convert(m_channel, value);
    }
    return 0;
}

// The module keeps only a code that the converter has on trial.
int Rv896Calibration::writeParameter(uint32_t number, uint32_t value)
{
    m_busy = true;
    if (m_hangs) {
        return 0;
    }
    if (number >= Load && number <= SaveGold) {
        runStorageCommand(0x70 + number - Load);
    } else if ((number == OffsetCode && value == m_registers[TrialOffset]) ||
               (number == GainCode && value == m_registers[TrialGain])) {
        setCode(trimOf(number), value);
    } else {
        return EINVAL;
    }
    return 0;
}

std::optional<uint32_t> Rv896Calibration::readParameter(uint32_t number)
{
    if (number == Status) {
        return std::exchange(m_busy, false) || m_hangs;
    }
    return number == OffsetCode || number == GainCode ? std::optional(code(trimOf(number))) : std::nullopt;
}

} // namespace sim
