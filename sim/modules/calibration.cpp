#include "sim/modules/calibration.h"

#include <numbers>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

Calibration::Calibration(Card& card)
    : m_card(card)
    , m_inputs(card.module<AnalogInput>())
    , m_outputs(card.module<AnalogOutput>())
{
    if (m_inputs) {
        m_inputs->frontEnd = this;
    }
    if (m_outputs) {
        m_outputs->backEnd = this;
    }
}

void Calibration::setErrors(const Errors& errors)
{
    MachineLock lock;
    m_errors = errors;
    m_hasErrors = true;
}

void Calibration::hang(bool hangs)
{
    MachineLock lock;
    m_hangs = hangs;
}

void Calibration::ignoreCodes()
{
    MachineLock lock;
    m_ignoresCodes = true;
}

void Calibration::setCode(Trim trim, uint32_t code)
{
    if (!m_ignoresCodes) {
        m_working[trim] = code;
    }
}

Calibration::Trims Calibration::changedTrims() const
{
    MachineLock lock;
    Trims changed = m_working;
    std::erase_if(changed, [this](const auto& trim) { return trim.second == factoryCode(trim.first); });
    return changed;
}

// Steps of the golden ratio spread evenly over the width of a code, however many of them are taken.
double Calibration::noise()
{
    if (!m_hasErrors && !sourceIsOn()) {
        return 0;
    }
    m_noise += std::numbers::phi - 1;
    m_noise -= m_noise >= 0.5 ? 1 : 0;
    return m_noise;
}

uint32_t Calibration::code(Trim trim) const
{
    const auto found = m_working.find(trim);
    return found != m_working.end() ? found->second : factoryCode(trim);
}

bool Calibration::runStorageCommand(uint32_t command)
{
    switch (command) {
    case 0x70:
        m_working = m_saved;
        return true;
    case 0x71:
        m_saved = m_working;
        return true;
    case 0x72:
        m_working = m_gold;
        return true;
    case 0x73:
        m_gold = m_working;
        return true;
    default:
        return false;
    }
}

} // namespace sim
