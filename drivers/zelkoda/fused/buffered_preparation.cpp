// How a buffered function hands its scan, its triggers and its clock to the children, and gives them rings.
#include <math.h>

#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

namespace {

// What an output hands out in place of a ring: its data go through `setData`.
void* const kNoSharedBuffer = reinterpret_cast<void*>(1);

} // namespace

// An input hands out the last child's ring. It does not hold fused scans, but tells the caller that there is
// something to release.
ErrorCode BufferedFunction::prepareChildren(uint32_t& count, void*& buffer)
{
    buffer = m_spec.isOutput() ? kNoSharedBuffer : nullptr;
    releaseChildren();
    const uint32_t width = m_window.settle();
    if (width == 0) {
        return Success;
    }
    if (m_spec.needsRingSize && count < width) {
        return ErrorParamOutOfRange;
    }
    for (const Child& child : m_children) {
        if (const uint32_t enabled = countEnabled(m_window.sliceOf(child))) {
            m_participants.push_back({.child = child, .column = m_width, .width = enabled});
            m_width += enabled;
        }
    }
    if (m_spec.keepsRate) {
        fitRateToScan();
    }
    for (const Participant& participant : m_participants) {
        tellScan(participant);
    }
    if (ErrorCode result =
            m_spec.isOutput() ? prepareRingsAlike(count / width) : prepareRings(count / width)) {
        return result;
    }
    if (m_spec.isOutput()) {
        count = ringScans() * width;
    } else {
        count = 0;
        for (const Participant& participant : m_participants) {
            count += participant.ringLength;
        }
        buffer = m_participants.back().ring;
    }
    watchEvents();
    routeSignals();
    return Success;
}

// With no scans asked for, each child chooses its ring. When one fails, none stays prepared.
ErrorCode BufferedFunction::prepareRings(uint32_t scans)
{
    for (Participant& participant : m_participants) {
        const Child& child = participant.child;
        for (uint32_t trigger = 0; trigger < kTriggers; trigger++) {
            tellTrigger(child, trigger);
        }
        participant.ringLength = scans * participant.width;
        const ErrorCode result = m_spec.calls.prepare(child, participant.ringLength, participant.ring);
        if (ZelFailed(result) || participant.ringLength < participant.width) {
            releaseChildren();
            return ZelFailed(result) ? result : ErrorParamOutOfRange;
        }
        if (m_spec.keepsRate) {
            m_rate = fmin(m_rate, ask<double>(*child.module, m_spec.clock.rate).value_or(m_rate));
        }
    }
    return Success;
}

// Outputs play their rings whole, so all must hold the same number of scans.
ErrorCode BufferedFunction::prepareRingsAlike(uint32_t scans)
{
    if (ErrorCode result = prepareRings(scans)) {
        return result;
    }
    const uint32_t least = ringScans();
    const auto isLonger = [&](const Participant& each) { return each.ringLength != least * each.width; };
    return std::ranges::any_of(m_participants, isLonger) ? prepareRings(least) : Success;
}

uint32_t BufferedFunction::ringScans() const
{
    uint32_t scans = UINT32_MAX;
    for (const Participant& participant : m_participants) {
        scans = std::min(scans, participant.ringLength / participant.width);
    }
    return scans;
}

// A child that converts its channels in turn shares its rates among them.
void BufferedFunction::fitRateToScan()
{
    m_rate = m_askedRate;
    double limit = HUGE_VAL;
    for (const Participant& participant : m_participants) {
        DaqModule& module = *participant.child.module;
        const auto method = ask<SamplingMethod>(module, CFG_FeatureChannelScanMethod);
        if (method.value_or(SamplingTogether) == SamplingTogether) {
            continue;
        }
        if (const auto range = ask<MathInterval>(module, m_spec.clock.range)) {
            m_rate = fmax(m_rate, range->Min / participant.width);
            limit = fmin(limit, range->Max / participant.width);
        }
    }
    m_chassis.fitRate(m_rate, limit);
    tellAll(m_children, m_spec.side, m_spec.clock.rate, m_rate, 0);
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
    if (ids.sectionSamples) {
        tell(module, *ids.sectionSamples, m_sectionSamples / m_width * participant.width);
    }
}

void BufferedFunction::tellTrigger(const Child& child, uint32_t trigger) const
{
    const TriggerIds& ids = m_spec.triggers[trigger];
    const Trigger& settings = m_triggers[trigger];
    tell(*child.module, ids.fields[Source], childSource(child, trigger));
    for (const TriggerField field : {Edge, Delay, Action}) {
        tell(*child.module, ids.fields[field], settings.fields[field]);
    }
    if (ids.level) {
        tell(*child.module, *ids.level, settings.level);
        tell(*child.module, *ids.hysteresis, settings.hysteresis);
    }
}

// A child that cannot see the source gets any that it has. That makes it wait for a trigger, which then comes
// by its route.
SignalDrop BufferedFunction::childSource(const Child& child, uint32_t trigger) const
{
    SignalDrop source = SignalDrop(m_triggers[trigger].fields[Source]);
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

void BufferedFunction::routeSignals() const
{
    const auto first =
        std::ranges::find_if(m_children, [&](auto& child) { return child.items(m_spec.side); });
    if (const auto clock = ask<SignalDrop>(*first->module, m_spec.clock.source)) {
        m_chassis.route(SignalTimeBase, *clock);
        m_chassis.route(SignalConvertClock, *clock);
    }
    for (const Trigger& trigger : m_triggers) {
        const bool starts = trigger.fields[Action] == TriggerStarts;
        if (const auto source = SignalDrop(trigger.fields[Source]); source != SignalNone) {
            m_chassis.route(starts ? SignalStartTrigger : SignalStopTrigger, source);
        }
    }
    m_chassis.route(SignalStart, SignalNone);
}

void BufferedFunction::releaseChildren()
{
    m_monitor.stop();
    m_monitor.forget();
    for (const Participant& participant : m_participants) {
        m_spec.calls.release(participant.child);
    }
    m_participants.clear();
    m_width = 0;
    m_filledScans = 0;
    m_outdated = false;
    m_work = std::vector<uint8_t>();
}

// ---------------------------------------------------------------------------------------------
// Preparing anew, with a setting that was taken over from another function

// An input that has ended may hold samples that are still to be read.
void BufferedFunction::renew()
{
    if (!prepared() || running()) {
        return;
    }
    if (m_spec.isOutput()) {
        refillRings();
    } else if (anyChildIs(Stopped)) {
        m_outdated = true;
    } else {
        prepareAgain();
    }
}

ErrorCode BufferedFunction::catchUp()
{
    return m_outdated ? prepareAgain() : Success;
}

ErrorCode BufferedFunction::prepareAgain()
{
    uint32_t count = m_askedCount;
    void* buffer = nullptr;
    const ErrorCode result = prepareChildren(count, buffer);
    return result == Success && !prepared() ? ErrorFuncNotInited : result;
}

// A child that is prepared with the length of its ring keeps what is in it, but forgets how far it was
// filled.
ErrorCode BufferedFunction::refillRings()
{
    const uint32_t scans = ringScans();
    if (anyChildIs(Stopped)) {
        m_filledScans = scans;
    }
    if (ErrorCode result = prepareRings(scans)) {
        return result;
    }
    EventStatus status = {sizeof status, {}};
    if (m_filledScans >= scans) {
        acknowledge(scans, status);
    }
    acknowledge(uint32_t(m_filledScans % scans), status);
    routeSignals();
    return Success;
}

} // namespace KodaFused
