#include "sim/modules/two_point_calibration.h"

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"

namespace sim {

namespace {

constexpr double kReferenceStep = 1e-5; // of the reference's voltage, for each code

} // namespace

TwoPointCalibration::TwoPointCalibration(Card& card, const TwoPointModel& model)
    : CardCalibration(card, model.gainSelect)
    , m_model(model)
{
    addPort(model.port);
}

void TwoPointCalibration::powerUp()
{
    CardCalibration::powerUp();
    m_model.source.put(m_card.registers, m_model.sourceAtRest);
}

bool TwoPointCalibration::sourceIsOn() const
{
    return m_model.source.in(m_card.registers) != m_model.sourceAtRest ||
           m_model.routing.in(m_card.registers) != 0;
}

double TwoPointCalibration::testPoints() const
{
    MachineLock lock;
    const uint32_t source = m_model.source.in(m_card.registers);
    if (source >= std::size(m_model.references)) {
        return 0;
    }
    const double codes = ldexp(turn({m_model.referenceTrims + source}), -int(m_model.referenceShift));
    return m_model.references[source] * (1 + m_errors.reference + codes * kReferenceStep);
}

double TwoPointCalibration::input(uint32_t channel, const Range& range, double atTerminal) const
{
    const bool fed = m_model.feeds ? m_model.feeds(m_card.registers, channel)
                                   : (m_model.routing.in(m_card.registers) >> channel & 1) != 0;
    return m_errors.inputs.applyTo(fed ? testPoints() : atTerminal, range.high - range.low);
}

// A pair belongs to a gain code, or to a channel, which has a bank for each gain code.
Calibration::Trim TwoPointCalibration::trimOf(uint32_t number) const
{
    const uint32_t entry = (number - m_model.firstCode) / 2;
    if (isReference(number) || entry >= m_inputs->channels()) {
        return {number};
    }
    return {number, m_inputs->model().calibration.byGain ? entry : gainOf(entry)};
}

uint32_t TwoPointCalibration::factoryCode(Trim trim) const
{
    const Range* range = m_inputs->model().findRange(trim.bank);
    if (isReference(trim.number) || !range) {
        return kMiddleCode << m_model.referenceShift;
    }
    const CodePair codes = m_inputs->codesOf((trim.number - m_model.firstCode) / 2, *range);
    return trim.number % 2 == 0 ? codes.low : codes.high;
}

CodePair TwoPointCalibration::keptCodes(uint32_t entry, const Range& range, CodePair) const
{
    const uint32_t number = m_model.firstCode + 2 * entry;
    return {code({number, range.gain}), code({number + 1, range.gain})};
}

} // namespace sim
