#include "sim/modules/pci_calibration.h"

#include <math.h>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

enum Source : uint32_t { Ground = 4, Reference, Output0, Output1 };
enum Number : uint32_t {
    ReferenceTrim = 0,
    Amplifier = 2,
    InputGain,
    UnipolarOffset,
    BipolarOffset,
    FirstOutput
};

constexpr double kReferenceStep = 5e-5;

} // namespace

PciCalibration::PciCalibration(Card& card, const PciCalibrationModel& model)
    : CardCalibration(card, {model.channelSettings, 0, 8, 16}, {model.outputRanges, 0, 8, 16})
    , m_model(model)
    , m_step(ldexp(0.4, -int(m_inputs->model().sampleBits)))
{
    addPort(sharedTrimPort(model.dataBits));
}

uint32_t PciCalibration::source() const
{
    return Bits{0x40, 8, 3}.in(m_card.registers);
}

double PciCalibration::testPoints() const
{
    MachineLock lock;
    return m_model.reference * (1 + m_errors.reference + turn({ReferenceTrim}) * kReferenceStep);
}

// An output has a bank for each range code.
Calibration::Trim PciCalibration::trimOf(uint32_t number) const
{
    const uint32_t channel = (number - FirstOutput) / 2;
    return {number, m_outputs && channel < m_outputs->channels() ? m_outputRanges.now(channel) : 0};
}

double PciCalibration::input(uint32_t, const Range& range, double atTerminal) const
{
    double volts = atTerminal;
    if (const uint32_t selected = source(); selected >= Output0 && m_outputs) {
        volts = m_outputs->value(selected - Output0);
    } else if (selected != 0) {
        volts = selected == Reference ? testPoints() : 0;
    }
    volts += m_errors.amplifier + turn({Amplifier}) * m_step * 1.25;
    const Trim offset = {range.low < 0 ? BipolarOffset : UnipolarOffset};
    return trimmed(m_errors.inputs, offset, m_step, {InputGain}, 2 * m_step)
        .applyTo(volts, range.high - range.low);
}

double PciCalibration::output(uint32_t channel, const Range& range, double converted) const
{
    const uint32_t first = FirstOutput + 2 * channel;
    return trimmed(m_errors.outputs, trimOf(first), m_step, trimOf(first + 1), 2 * m_step)
        .applyTo(converted, range.high - range.low);
}

} // namespace sim
