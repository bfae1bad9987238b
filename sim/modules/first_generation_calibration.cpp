#include "sim/modules/first_generation_calibration.h"

#include <math.h>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

constexpr uint32_t kControl = 0x40;
constexpr uint32_t kCommand = 0x44;
constexpr uint32_t kBusy = 0x01000000;
constexpr uint32_t kOutputSamples[] = {0x274, 0x278};

enum Command : uint32_t { Load = 0x70, Open = 0x71, Store = 0x72, Read = 0x80 };
enum Source : uint32_t { Ground, Reference, Output0, Output1 };
enum Number : uint32_t {
    ReferenceTrim,
    Amplifier,
    UnipolarOffset,
    BipolarOffset,
    BipolarGain,
    FirstUnipolarGain,
    FirstOutput = 9
};
constexpr uint32_t kFirstUnipolarGainCode = 0x10;

// What a trim's code does, in codes of the converters. The windows of the searches are a tenth of one wide.
constexpr double kInputOffsetStep = 0.08;
constexpr double kOutputOffsetStep = 0.045;
constexpr double kGainStep = 0.25;
constexpr double kAmplifierStep = 0.5; // of a range of 1 V
constexpr double kReferenceStep = 1e-6;

} // namespace

// While a path is on, the outputs take their samples at once.
FirstGenerationCalibration::FirstGenerationCalibration(Card& card,
                                                       const FirstGenerationCalibrationModel& model)
    : CardCalibration(card, {0x180, 0, 8, 4}, {0x270, 0, 8, 1})
    , m_model(model)
    , m_code(ldexp(1, -int(m_inputs->model().sampleBits)))
{
    card.registers.onRead(
        kControl, [this] { return m_card.registers.get<uint32_t>(kControl) | (m_hangs ? kBusy : 0); });
    card.registers.onWrite(kCommand,
                           [this](uint32_t word) { takeCommand(word >> 16 & 0xFF, word & 0xFFFF); });
    for (const uint32_t offset : kOutputSamples) {
        card.registers.onWrite(offset, [this](uint32_t) {
            if (sourceIsOn()) {
                m_outputs->loadSamples();
            }
        });
    }
}

void FirstGenerationCalibration::takeCommand(uint32_t command, uint32_t data)
{
    const Trim trim = {command & ~Read};
    if (m_hangs) {
        return;
    }
    if (command & Read) {
        m_card.registers.set(kCommand, uint16_t(code(trim)));
    } else if (command == Open) {
        m_session = m_saved;
    } else if (m_session && command == Load) {
        m_working = m_saved;
        m_session.reset();
    } else if (m_session && command == Store) {
        m_saved = *m_session;
        m_session.reset();
    } else if (m_session) {
        (*m_session)[trim] = data & 0xFF;
    } else if (command >= m_model.selectors.size() || m_model.selectors[command] == data >> 8) {
        setCode(trim, data & 0xFF);
    }
}

// Bit 0 switches it on, bits 2 and 3 name the source, the upper four the range.
uint32_t FirstGenerationCalibration::path() const
{
    return m_card.registers.get<uint8_t>(kControl + 2);
}

double FirstGenerationCalibration::testPoints() const
{
    MachineLock lock;
    return m_model.reference * (1 + m_errors.reference + turn({ReferenceTrim}) * kReferenceStep);
}

uint32_t FirstGenerationCalibration::gainOf(uint32_t channel, uint32_t set) const
{
    const uint32_t selected = path();
    if ((selected & 1) == 0) {
        return CardCalibration::gainOf(channel, set);
    }
    return (selected >> 4 & 7) + (selected & 0x80 ? kFirstUnipolarGainCode : 0);
}

double FirstGenerationCalibration::input(uint32_t, const Range& range, double atTerminal) const
{
    double volts = atTerminal;
    if (const uint32_t selected = path(); selected & 1) {
        const uint32_t source = selected >> 2 & 3;
        volts = source == Ground      ? 0
                : source == Reference ? testPoints()
                                      : m_outputs->value(source - Output0);
    }
    volts += m_errors.amplifier + turn({Amplifier}) * kAmplifierStep * m_code;
    const bool unipolar = range.low == 0;
    const Trim offset = {unipolar ? UnipolarOffset : BipolarOffset};
    const Trim gain = {unipolar && m_model.gainsByRange
                           ? FirstUnipolarGain + range.gain - kFirstUnipolarGainCode
                           : BipolarGain};
    return trimmed(m_errors.inputs, offset, kInputOffsetStep * m_code, gain, kGainStep * m_code)
        .applyTo(volts, range.high - range.low);
}

double FirstGenerationCalibration::output(uint32_t channel, const Range& range, double converted) const
{
    const uint32_t first = FirstOutput + 2 * channel;
    return trimmed(m_errors.outputs, {first}, kOutputOffsetStep * m_code, {first + 1}, kGainStep * m_code)
        .applyTo(converted, range.high - range.low);
}

} // namespace sim
