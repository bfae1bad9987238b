#include "sim/chassis.h"

#include <math.h>

#include <utility>

#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/digital_lines.h"

namespace sim {

namespace {

constexpr uint64_t kLongestWaitForStart = 100'000; // microseconds

// The lines of the chassis. Those of clock and start go by a slot's number, those of triggers by its index.
constexpr uint32_t kFirstOuterLine = 8;

uint32_t ownLine(const Card& card, Endpoint endpoint)
{
    switch (endpoint) {
    case Endpoint::ConvertClock:
        return 16 + card.slot;
    case Endpoint::Start:
        return 48 + card.slot;
    default:
        return 64 + card.slot - 1;
    }
}

uint32_t lineAt(const Card& card, Endpoint endpoint)
{
    return card.routeOf(endpoint).value_or(ownLine(card, endpoint));
}

bool feeds(const Card& source, const Card& card, Endpoint endpoint)
{
    return lineAt(card, endpoint) == ownLine(source, endpoint);
}

Endpoint endpointOf(TriggerAction action)
{
    return action == TriggerStarts ? Endpoint::StartTrigger : Endpoint::StopTrigger;
}

} // namespace

// A trigger's record: action, source, edge, delay, two codes, level.
void Chassis::arm(const Card& card, Clocked& function, double rate, std::initializer_list<uint32_t> triggers,
                  uint32_t delaySteps)
{
    Run& armed = m_runs.emplace_back(Run{card, function, rate, m_clock.now()});
    for (const uint32_t at : triggers) {
        const Memory& block = card.block;
        if (const auto source = block.get<SignalDrop>(at + 4); source != SignalNone) {
            armed.triggers.push_back({block.get<TriggerAction>(at), source, block.get<ActiveSignal>(at + 8),
                                      block.get<uint32_t>(at + 12) / delaySteps, block.get<double>(at + 24)});
        }
    }
    if (!feeds(card, card, Endpoint::Start)) {
        return;
    }
    const uint64_t now = armed.armTime;
    for (Run& run : m_runs) {
        if (!run.startTime && feeds(card, run.card, Endpoint::Start)) {
            startClock(run, now);
        }
    }
}

void Chassis::disarm(const Clocked& function)
{
    m_runs.remove_if([&](const Run& run) { return &run.function == &function; });
}

void Chassis::startClock(Run& run, uint64_t time)
{
    if (std::ranges::none_of(m_runs, [](const Run& other) { return other.startTime.has_value(); })) {
        m_signalOrigin = time;
    }
    for (const Run& source : m_runs) {
        if (feeds(source.card, run.card, Endpoint::ConvertClock)) {
            run.rate = source.rate;
        }
    }
    run.startTime = time;
    for (Trigger& trigger : run.triggers) {
        trigger.wasHigh = isHigh(run, trigger, 0);
    }
    run.function.clockStarts(time, run.rate, double(int64_t(time - m_signalOrigin)) * 1e-6);
    if (std::ranges::count(run.triggers, TriggerStarts, &Trigger::action) == 0) {
        run.function.triggered(TriggerStarts, 0);
    }
}

void Chassis::tick()
{
    for (Run& run : m_runs) {
        if (!run.startTime && m_clock.now() >= run.armTime + kLongestWaitForStart) {
            startClock(run, run.armTime + kLongestWaitForStart);
        }
    }
    for (Run& run : m_runs) {
        if (run.startTime && !run.triggers.empty()) {
            watch(run);
        }
    }
}

// The module looks at the sources of its triggers with each tick of its clock.
void Chassis::watch(Run& run)
{
    const auto due = uint64_t(double(m_clock.now() - *run.startTime) * run.rate / 1e6);
    for (; run.watchedTicks < due; run.watchedTicks++) {
        const uint64_t tick = run.watchedTicks + 1;
        for (Trigger& trigger : run.triggers) {
            const bool high = isHigh(run, trigger, tick);
            if (high != std::exchange(trigger.wasHigh, high) && high == (trigger.edge == RisingEdge)) {
                pulse(ownLine(run.card, endpointOf(trigger.action)), trigger.action,
                      double(*run.startTime) + double(tick) * 1e6 / run.rate);
            }
        }
    }
}

bool Chassis::isHigh(const Run& run, const Trigger& trigger, uint64_t tick) const
{
    const double seconds = double(int64_t(*run.startTime - m_signalOrigin)) * 1e-6 + double(tick) / run.rate;
    const auto channel = uint32_t(trigger.source - SignalAnalogInput0);
    if (const auto* inputs = run.card.module<AnalogInput>(); inputs && channel < inputs->channels()) {
        return inputs->signalAt(channel, seconds) > trigger.level;
    }
    const auto line = uint32_t(trigger.source - SignalDigitalInput0);
    const auto* lines = run.card.module<DigitalLines>();
    return lines && line / 8 < lines->model().inputs.count &&
           (lines->sample(line / 8, seconds) >> line % 8 & 1);
}

void Chassis::edge(SignalDrop line, ActiveSignal edge)
{
    MachineLock lock;
    const auto now = double(m_clock.now());
    for (Run& run : m_runs) {
        for (const Trigger& trigger : run.triggers) {
            const Endpoint endpoint = endpointOf(trigger.action);
            if (trigger.edge != edge) {
                continue;
            }
            if (lineAt(run.card, endpoint) == kFirstOuterLine + uint32_t(line - SignalChassisLine0)) {
                obey(run, trigger, now);
            }
            if (trigger.source == line) {
                pulse(ownLine(run.card, endpoint), trigger.action, now);
            }
        }
    }
}

void Chassis::pulse(uint32_t line, TriggerAction action, double time)
{
    for (Run& run : m_runs) {
        for (const Trigger& trigger : run.triggers) {
            if (trigger.action == action && lineAt(run.card, endpointOf(action)) == line) {
                obey(run, trigger, time);
            }
        }
    }
}

// A run obeys its trigger with the nearest tick of its clock.
void Chassis::obey(Run& run, const Trigger& trigger, double time)
{
    if (run.startTime && time >= double(*run.startTime) && run.obeyed.insert(trigger.action).second) {
        const auto tick = uint64_t(llround((time - double(*run.startTime)) * 1e-6 * run.rate));
        run.function.triggered(trigger.action, tick + trigger.delay);
    }
}

} // namespace sim
