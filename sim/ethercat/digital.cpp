#include "sim/ethercat/digital.h"

#include "sim/machine_lock.h"

namespace sim::ethercat {

namespace {

// Sub-indexes of the module's object, and of each output's
constexpr uint8_t kFilterOn = 4;
constexpr uint8_t kFilterCode = 22;
constexpr uint8_t kSafeStateOn = 1;
constexpr uint8_t kSafeState = 2;

constexpr uint64_t kShortestFilter = 100; // microseconds; each code doubles it
constexpr double kCountsPerSecond = 2;    // of inputs on the bench that no output drives

} // namespace

DigitalLines::DigitalLines(const Place& place, const DigitalModel& model)
    : Slave(place, model.inputs.bytes, model.outputs.bytes)
    , m_model(model)
{
    if (model.guarded) {
        define(kModuleObject, kFilterOn, 1, 0, 2);
        define(kModuleObject, kFilterCode, 2);
        for (uint32_t line = 0; line < model.outputs.lines; line++) {
            define(channelObject(line), kSafeStateOn, 1, 0, 2);
            define(channelObject(line), kSafeState, 1, 0, 2);
        }
    }
}

void DigitalLines::setInputs(uint32_t levels)
{
    MachineLock lock;
    m_levelsBefore = filteredInputs();
    m_levels = levels;
    m_changedAt = m_clock.now();
}

// Levels pass once they have stood for the filter's time.
uint32_t DigitalLines::filteredInputs() const
{
    if (m_onBench) {
        return m_model.outputs.lines != 0 ? outputs() : uint32_t(m_clock.seconds() * kCountsPerSecond);
    }
    const bool heldBack = m_model.guarded && entry(kModuleObject, kFilterOn) != 0 &&
                          m_clock.now() - m_changedAt < kShortestFilter
                                                            << entry(kModuleObject, kFilterCode) % 16;
    return heldBack ? m_levelsBefore : m_levels;
}

void DigitalLines::fillInputs(Memory& image)
{
    const DigitalModel::Side& side = m_model.inputs;
    const uint32_t levels = filteredInputs();
    for (uint32_t line = 0; line < side.lines; line++) {
        const uint32_t bit = side.first + line * side.step;
        *image.at(bit / 8, 1) |= uint8_t((levels >> line & 1) << bit % 8);
    }
}

// Without a safe state an output keeps its level when the watchdog runs out.
uint32_t DigitalLines::outputs() const
{
    MachineLock lock;
    const DigitalModel::Side& side = m_model.outputs;
    uint32_t levels = 0;
    for (uint32_t line = 0; line < side.lines; line++) {
        const bool safe =
            m_model.guarded && watchdogHasRunOut() && entry(channelObject(line), kSafeStateOn) != 0;
        const bool level =
            safe ? entry(channelObject(line), kSafeState) != 0 : outputBit(side.first + line * side.step);
        levels |= uint32_t(level) << line;
    }
    return levels;
}

void DigitalLines::joinBench()
{
    MachineLock lock;
    m_onBench = true;
}

} // namespace sim::ethercat
