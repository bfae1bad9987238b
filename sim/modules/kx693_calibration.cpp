#include "sim/modules/kx693_calibration.h"

#include <utility>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

constexpr uint32_t kControl = 0x40;
constexpr uint32_t kCommand = 0x44;
constexpr uint32_t kData = 0x48;
constexpr uint32_t kCalibrating = 0x10000;
constexpr uint32_t kBusy = 0x80000000;
constexpr uint32_t kRead = 0x80;

constexpr uint32_t kReferenceTrim = 0x40;
constexpr double kReferenceStep = 1e-5 / 256; // the code stands in the upper byte

constexpr uint32_t kNearReference = 0x40; // in the number of a comparator's input
constexpr double kVoltsPerCount = 10.0 / 65536;

} // namespace

Kx693Calibration::Kx693Calibration(Card& card)
    : CardCalibration(card, {}, {0x150, 0, 8, 8})
{
    card.registers.onRead(kCommand,
                          [this] { return m_hangs || std::exchange(m_preparing, false) ? kBusy : 0; });
    card.registers.onWrite(kCommand, [this](uint32_t word) { takeCommand(word >> 16 & 0xFF); });
    card.registers.onWrite(kData, [this](uint32_t data) {
        if (const auto number = std::exchange(m_addressed, std::nullopt);
            number && !m_preparing && !m_hangs) {
            setCode({*number}, data & 0xFFFF);
        }
    });
    addComparator([this] { return compare(); });
}

void Kx693Calibration::takeCommand(uint32_t command)
{
    if (m_hangs) {
        return;
    }
    if (command & kRead) {
        m_card.registers.set(kData, code({command & ~kRead}));
    } else if (!runStorageCommand(command)) {
        m_addressed = command;
        m_preparing = true;
    }
}

// Inputs beyond the channels are the two levels themselves. The comparator is off its middle at both. An
// output that it looks at takes its codes without a strobe.
double Kx693Calibration::compare()
{
    if (!sourceIsOn()) {
        return 0;
    }
    m_outputs->loadSamples();
    const uint32_t input = m_card.registers.get<uint32_t>(kControl) >> 8 & 0x7F;
    const uint32_t channel = input & ~kNearReference;
    const double level = input & kNearReference ? testPoints() : 0;
    const double difference = channel < m_outputs->channels() ? m_outputs->value(channel) - level : 0;
    return (input & kNearReference ? 120 : 135) + difference / kVoltsPerCount;
}

bool Kx693Calibration::sourceIsOn() const
{
    return (m_card.registers.get<uint32_t>(kControl) & kCalibrating) != 0;
}

double Kx693Calibration::testPoints() const
{
    MachineLock lock;
    return 10 * (1 + m_errors.reference + turn({kReferenceTrim}) * kReferenceStep);
}

uint32_t Kx693Calibration::factoryCode(Trim trim) const
{
    if (trim.number / 2 >= m_outputs->channels()) {
        return kMiddleCode << 8;
    }
    const CodePair codes = m_outputs->codesOf(trim.number / 2, m_outputs->model().ranges[0]);
    return trim.number % 2 == 0 ? codes.low : codes.high;
}

// A control word of 0 selects the voltage range.
void Kx693Calibration::outputRangeTaken(uint32_t channel, uint32_t gain)
{
    m_outputRanges.give(channel, gain != V_Neg10To10);
}

uint32_t Kx693Calibration::outputGainOf(uint32_t channel, uint32_t set) const
{
    return m_outputRanges.now(channel) == 0 ? uint32_t(V_Neg10To10) : set;
}

double Kx693Calibration::output(uint32_t, const Range& range, double converted) const
{
    return m_errors.outputs.applyTo(converted, range.high - range.low);
}

// The currents keep the codes that they came with.
CodePair Kx693Calibration::keptOutputCodes(uint32_t channel, const Range& range, CodePair factory) const
{
    return range.gain == V_Neg10To10 ? CodePair{code({2 * channel}), code({2 * channel + 1})} : factory;
}

} // namespace sim
