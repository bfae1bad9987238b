#include "sim/modules/rv302_calibration.h"

#include <math.h>

#include <utility>

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

enum TrimNumber : uint32_t {
    Amplifier,
    BipolarOffset,
    UnipolarOffset,
    InputGain,
    FirstOutput,
    Reference = 8
};

constexpr uint32_t kRead = 1;           // request
constexpr uint32_t kWriteRanges = 9;    // that the outputs' answer names
constexpr double kAmplifierSpan = 1.25; // volts: its trim has steps that suit the narrowest range

} // namespace

Rv302Calibration::Rv302Calibration(Card& card)
    : ControllerCalibration(card)
    , m_bits(m_outputs->model().bits)
    , m_step(ldexp(0.5, -int(m_bits)))
{
}

void Rv302Calibration::settingsTaken()
{
    UsbCalibration::settingsTaken();
    m_measuring = false;
}

double Rv302Calibration::testPoints() const
{
    MachineLock lock;
    return 5 * (1 + m_errors.reference + turn({Reference}) * m_step);
}

double Rv302Calibration::input(uint32_t, const Range& range, double atTerminal) const
{
    const double span = range.high - range.low;
    const double amplified = atTerminal + m_errors.amplifier + turn({Amplifier}) * m_step * kAmplifierSpan;
    const double value = m_errors.inputs.applyTo(amplified, span);
    const double offset = turn({range.low < 0 ? BipolarOffset : UnipolarOffset});
    return value + m_step * (offset * span - turn({InputGain}) * (value - range.low));
}

double Rv302Calibration::output(uint32_t channel, const Range& range, double converted) const
{
    const double span = range.high - range.low;
    const double offset = turn({FirstOutput + 2 * channel, range.gain});
    const double gain = turn({FirstOutput + 2 * channel + 1, range.gain});
    return m_errors.outputs.applyTo(converted + m_step * (offset * span + gain * (converted - range.low)),
                                    span);
}

std::optional<uint32_t> Rv302Calibration::runCommand(uint32_t number, uint32_t value)
{
    Trim trim = {number & 0x7F};
    if (trim.number > Reference || value > 0xFF) {
        return std::nullopt;
    }
    if (trim.number >= FirstOutput && trim.number < Reference) {
        trim.bank = outputGain((trim.number - FirstOutput) / 2);
    }
    if (number == trim.number) {
        setCode(trim, value);
    }
    return code(trim);
}

// A read goes out before its answer is fetched.
int Rv302Calibration::serve(const Request& request)
{
    if (request.number == IOCTL_DEV_DBG_USB_OUT && request.get<uint8_t>(0) == kRead) {
        m_announced = request.get<uint32_t>(0);
        return 0;
    }
    if (request.number == IOCTL_DEV_DBG_USB_IN && std::exchange(m_announced, 0) != request.get<uint32_t>(0)) {
        return EINVAL;
    }
    return ControllerCalibration::serve(request);
}

int Rv302Calibration::serveTransfer(const Transfer& transfer, const Request& request)
{
    if (transfer == Transfer{kOut, 2, 2, 0}) {
        m_measuring = true;
        return 0;
    }
    if (transfer == Transfer{kIn, kRead, 2, 0x81} && m_measuring) {
        request.reply(kDataAt, m_inputs->sample(0, m_card.clock.seconds()) << (32 - m_bits));
        return 0;
    }
    if (transfer == Transfer{kOut, 0x11, 2, 0x20}) {
        for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
            if (!switchInput(channel, request.get<uint8_t>(kDataAt + 4 * channel))) {
                return EINVAL;
            }
        }
        return 0;
    }
    return serveOutputs(transfer, request);
}

int Rv302Calibration::serveOutputs(const Transfer& transfer, const Request& request)
{
    for (uint32_t channel = 0; channel < m_outputs->channels(); channel++) {
        const uint32_t at = kDataAt + 4 * channel;
        if (transfer == Transfer{kIn, kRead, 3, 0x21}) {
            request.reply<uint8_t>(0, kWriteRanges);
            request.reply(at, outputGain(channel));
        } else if (transfer == Transfer{kIn, kRead, 3, 0x81}) {
            request.reply(at, m_outputs->code(channel) << (32 - m_bits));
        } else if (transfer == Transfer{kOut, 3, 3, 0x80}) {
            m_outputs->convert(channel, request.get<uint32_t>(at) >> (32 - m_bits));
        } else if (transfer != Transfer{kOut, kWriteRanges, 3, 0x20} ||
                   !switchOutput(channel, request.get<uint8_t>(at))) {
            return EINVAL;
        }
    }
    return 0;
}

} // namespace sim
