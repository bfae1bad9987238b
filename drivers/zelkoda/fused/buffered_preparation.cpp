// How a buffered function hands its scan, its triggers and its clock to the children, and gives them rings.
#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/function_group.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

ErrorCode BufferedFunction::prepareScan()
{
    releaseChildren();
    return allOrNone([this] {
        m_window.settle();
        for (const Child& child : m_children) {
            if (const uint32_t enabled = countEnabled(m_window.sliceOf(child))) {
                m_participants.push_back({.child = child, .column = m_width, .width = enabled});
                m_width += enabled;
            }
        }
        std::ranges::for_each(m_participants, [this](const auto& participant) { tellScan(participant); });
        return prepared() ? prepareParticipants(m_askedCount / m_width) : Success;
    });
}

// When a step fails, no child stays prepared.
ErrorCode BufferedFunction::allOrNone(const std::function<ErrorCode()>& steps)
{
    const ErrorCode result = guarded(steps);
    if (result) {
        releaseChildren();
    }
    return result;
}

// All rings hold the same number of scans, so that they are played alike, and lose the same scans when a
// program reads too late. With no scans asked for, the widest participant chooses: the others need less
// memory.
ErrorCode BufferedFunction::prepareParticipants(uint32_t scans)
{
    // The children divide the time base for their rates.
    if (ErrorCode result = m_chassis.route(SignalTimeBase, clockSource())) {
        return result;
    }
    m_group.settleRate();
    Participant& widest = *std::ranges::max_element(m_participants, {}, &Participant::width);
    if (ErrorCode result = prepareRing(widest, scans)) {
        return result;
    }
    for (Participant& participant : m_participants) {
        const bool isLeft = &participant != &widest;
        if (ErrorCode result = isLeft ? prepareRing(participant, m_ringScans) : Success) {
            return result;
        }
    }
    m_changes = m_group.shared.changes;
    return routeSignals();
}

ErrorCode BufferedFunction::prepareRing(Participant& participant, uint32_t scans)
{
    const Child& child = participant.child;
    for (uint32_t trigger = 0; trigger < kTriggers; trigger++) {
        tellTrigger(child, trigger);
    }
    uint32_t samples = scans * participant.width;
    const ErrorCode result = m_spec.calls.prepare(child, samples, participant.ring);
    m_ringScans = samples / participant.width;
    return result == Success && m_ringScans == 0 ? ErrorParamOutOfRange : result;
}

void BufferedFunction::tellScan(const Participant& participant) const
{
    const ScanIds& ids = m_spec.scan;
    DaqModule& module = *participant.child.module;
    const std::span<const uint8_t> slice = m_window.sliceOf(participant.child);
    if (ids.table) {
        tellList(module, *ids.table, slice.data(), slice.size());
    } else {
        tell(module, ids.start, firstEnabled(slice));
        tell(module, ids.count, participant.width);
    }
    for (const PropertyId id : ids.record) { // a program may have changed that of one module alone
        if (const auto answers = answersOf<uint32_t>(m_children, id); !answers.empty()) {
            tell(module, id, answers.front());
        }
    }
    if (ids.sectionSamples) {
        tell(module, *ids.sectionSamples, m_sectionSamples / m_width * participant.width);
    }
}

void BufferedFunction::tellTrigger(const Child& child, uint32_t trigger) const
{
    const TriggerIds& ids = m_spec.triggers[trigger];
    const Trigger& settings = m_group.shared.triggers[trigger];
    tell(*child.module, ids.fields[Source], childSource(child, trigger));
    tell(*child.module, ids.fields[Edge], settings.fields[Edge]);
    tell(*child.module, ids.fields[Delay], delayInForce(trigger) * samplesInTurn(child));
    tell(*child.module, ids.fields[Action], settings.fields[Action]);
    if (ids.level) {
        tell(*child.module, *ids.level, settings.level);
        tell(*child.module, *ids.hysteresis, settings.hysteresis);
    }
}

// A child that cannot see the source gets any that it has. That makes it wait for a trigger, which then comes
// by its route.
SignalDrop BufferedFunction::childSource(const Child& child, uint32_t trigger) const
{
    SignalDrop source = SignalDrop(m_group.shared.triggers[trigger].fields[Source]);
    if (source == SignalNone) {
        return SignalNone;
    }
    const auto item = m_chassis.itemOf(source);
    const bool ofOthers = item && item->child != &child;
    source = item ? item->own : source;

    auto offered = askList<SignalDrop>(*child.module, m_spec.triggers[trigger].sources).list;
    if (!ofOthers && contains(offered, source)) {
        return source;
    }
    offered.resize(2, SignalNone);
    return offered[0] != SignalNone ? offered[0] : offered[1];
}

SignalDrop BufferedFunction::clockSource() const
{
    return ask<SignalDrop>(*firstChild()->module, m_spec.clock.source).value_or(SignalInternalClock);
}

// The time base has its route by now.
ErrorCode BufferedFunction::routeSignals() const
{
    ErrorCode result = m_chassis.route(SignalConvertClock, clockSource());
    for (const Trigger& trigger : m_group.shared.triggers) {
        const bool starts = trigger.fields[Action] == TriggerStarts;
        if (const auto source = SignalDrop(trigger.fields[Source]); source != SignalNone) {
            keepFirst(result, m_chassis.route(starts ? SignalStartTrigger : SignalStopTrigger, source));
        }
    }
    keepFirst(result, m_chassis.route(SignalStart, SignalNone));
    return result;
}

void BufferedFunction::releaseChildren()
{
    for (EventMonitor& monitor : m_monitors) {
        const std::lock_guard rest(monitor);
        monitor.forget();
    }
    for (const Participant& participant : m_participants) {
        m_spec.calls.release(participant.child);
    }
    m_participants.clear();
    m_width = 0;
    m_work = std::vector<uint8_t>();
}

// ---------------------------------------------------------------------------------------------
// Preparing anew, with settings that have changed

ErrorCode BufferedFunction::catchUp()
{
    if (m_changes == m_group.shared.changes) {
        return Success;
    }
    if (m_spec.isOutput()) {
        return refillRings();
    }
    const ErrorCode result = prepareScan();
    return result == Success && !prepared() ? ErrorFuncNotInited : result;
}

uint32_t BufferedFunction::filledScans()
{
    return m_spec.isOutput() ? m_ringScans - progress(m_spec.firstEvent).AiDataReady.DataCount / m_width : 0;
}

// A child that is prepared with the length of its ring keeps what is in it, but forgets how far it was
// filled.
ErrorCode BufferedFunction::refillRings()
{
    const uint32_t filled = filledScans();
    const ErrorCode result = allOrNone([this] { return prepareParticipants(m_ringScans); });
    if (result == Success) {
        for (const Participant& participant : m_participants) {
            acknowledge(participant, filled);
        }
    }
    return result;
}

} // namespace KodaFused
