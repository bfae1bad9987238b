// The settings of a buffered function: clock, scan and triggers. Rate and triggers are those of its group.
#include <math.h>

#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/function_group.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

namespace {

constexpr uint32_t kLongestDelay = 0xFFFFFF;

} // namespace

std::optional<ErrorCode> BufferedFunction::property(const PropertyAccess& access)
{
    std::optional<ErrorCode> result = clockProperty(access);
    if (!result) {
        result = scanProperty(access);
    }
    for (uint32_t trigger = 0; !result && trigger < kTriggers; trigger++) {
        result = triggerProperty(access, trigger);
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Clock

std::optional<ErrorCode> BufferedFunction::clockProperty(const PropertyAccess& access)
{
    const ClockIds& ids = m_spec.clock;
    if (access.id == ids.source) {
        return clockSourceProperty(access);
    }
    if (access.id == ids.rate) {
        return rateProperty(access);
    }
    if (access.id == ids.sources) {
        return access.reads() ? answerList(access, clockSources()) : ErrorPropReadOnly;
    }
    if (access.id == ids.range) {
        constexpr MathInterval kNoRange = {IntervalClosed, 0, 0};
        return access.reads() ? access.answer(m_chassis.commonRates().value_or(kNoRange)) : ErrorPropReadOnly;
    }
    return std::nullopt;
}

// The sources that all children offer, in the order of the first. A digital one may lack this direction.
std::vector<SignalDrop> BufferedFunction::clockSources() const
{
    std::optional<std::vector<SignalDrop>> common;
    for (const Child& child : m_children) {
        const auto own = askList<SignalDrop>(*child.module, m_spec.clock.sources);
        if (m_spec.type == DaqDio && own.result == ErrorPropNotSpted) {
            continue;
        }
        common = common.value_or(own.list);
        std::erase_if(*common, [&](SignalDrop source) { return !contains(own.list, source); });
    }
    std::vector<SignalDrop> sources = common.value_or(std::vector<SignalDrop>());
    m_chassis.fitClockSources(sources);
    return sources;
}

ErrorCode BufferedFunction::clockSourceProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return firstAnswering(m_children, access);
    }
    SignalDrop source;
    if (ErrorCode refusal = access.take(source)) {
        return refusal;
    }
    return contains(clockSources(), source)
               ? tellAll(m_children, m_spec.side, access.id, source, access.flags)
               : ErrorPropValueNotSpted;
}

ErrorCode BufferedFunction::rateProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(m_group.rate());
    }
    if (ErrorCode refusal = firstChild() ? access.take(m_group.shared.askedRate) : ErrorPropNotSpted) {
        return refusal;
    }
    const ErrorCode settled = m_group.settleRate();
    const ErrorCode taken = tellRate(m_group.shared.rate, access.flags);
    return taken ? taken : settled;
}

ErrorCode BufferedFunction::tellRate(double rate, uint32_t flags) const
{
    return tellAll(m_children, m_spec.side, m_spec.clock.rate, rate, flags);
}

double BufferedFunction::rate() const
{
    return ask<double>(*firstChild()->module, m_spec.clock.rate).value_or(0);
}

double BufferedFunction::highestRate() const
{
    double highest = HUGE_VAL;
    for (const Child& child : m_children) {
        if (const auto range = ask<MathInterval>(*child.module, m_spec.clock.range)) {
            highest = fmin(highest, range->Max / samplesInTurn(child));
        }
    }
    return highest;
}

// A child that converts the items of a scan in turn shares its rates among them, and waits for so many
// samples when it delays a trigger by a scan.
uint32_t BufferedFunction::samplesInTurn(const Child& child) const
{
    const auto method = ask<SamplingMethod>(*child.module, CFG_FeatureChannelScanMethod);
    return method == SamplingInTurn ? std::max(1u, countEnabled(m_window.sliceOf(child))) : 1;
}

// ---------------------------------------------------------------------------------------------
// Scan

std::optional<ErrorCode> BufferedFunction::scanProperty(const PropertyAccess& access)
{
    const ScanIds& ids = m_spec.scan;
    if (access.id == ids.sectionSamples) {
        return access.reads() ? access.answer(m_sectionSamples) : access.take(m_sectionSamples);
    }
    if (access.id != ids.start && access.id != ids.count && access.id != ids.table) {
        return std::nullopt;
    }
    const ErrorCode result = access.id == ids.start   ? m_window.startProperty(access)
                             : access.id == ids.count ? m_window.countProperty(access)
                                                      : m_window.tableProperty(access);
    if (m_spec.tellsScanAtOnce && !access.reads() && !ZelFailed(result)) {
        for (const Child& child : m_children) {
            const std::span<const uint8_t> slice = m_window.sliceOf(child);
            tellList(*child.module, *ids.table, slice.data(), slice.size());
        }
        m_group.settleRate();
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Triggers

std::optional<ErrorCode> BufferedFunction::triggerProperty(const PropertyAccess& access, uint32_t trigger)
{
    const TriggerIds& ids = m_spec.triggers[trigger];
    for (const TriggerField field : {Source, Edge, Delay, Action}) {
        if (access.id == ids.fields[field]) {
            return fieldProperty(access, trigger, field);
        }
    }
    if (access.id == ids.sources) {
        return access.reads() ? answerList(access, m_chassis.triggerSources(trigger)) : ErrorPropReadOnly;
    }
    Trigger& settings = m_group.shared.triggers[trigger];
    if (access.id == ids.level) {
        return levelProperty(access, settings.level, HUGE_VAL);
    }
    if (access.id == ids.hysteresis) {
        return levelProperty(access, settings.hysteresis, largestOf(m_children, *ids.highestHysteresis));
    }
    return std::nullopt;
}

ErrorCode BufferedFunction::fieldProperty(const PropertyAccess& access, uint32_t trigger, TriggerField field)
{
    uint32_t& setting = m_group.shared.triggers[trigger].fields[field];
    if (access.reads()) {
        return access.answer(field == Delay ? delayInForce(trigger) : setting);
    }
    uint32_t value;
    if (ErrorCode refusal = access.take(value)) {
        return refusal;
    }
    const bool isOffered = field == Source   ? contains(m_chassis.triggerSources(trigger), SignalDrop(value))
                           : field == Edge   ? value == RisingEdge || value == FallingEdge
                           : field == Action ? value == TriggerStarts || value == TriggerStops
                                             : true;
    if (!isOffered) {
        return ErrorPropValueNotSpted;
    }
    m_group.shared.set(setting, value);
    return field == Delay && delayInForce(trigger) != value ? WarningPropValueOutOfRange : Success;
}

// In scans, and as long as all children can wait.
uint32_t BufferedFunction::delayInForce(uint32_t trigger) const
{
    const uint32_t delay = m_group.shared.triggers[trigger].fields[Delay];
    uint32_t longest = kLongestDelay;
    for (const Child& child : m_children) {
        longest = std::min(longest, kLongestDelay / samplesInTurn(child));
    }
    return m_spec.signedDelay && int32_t(delay) < 0 ? 0 : std::min(delay, longest);
}

ErrorCode BufferedFunction::levelProperty(const PropertyAccess& access, double& setting, double highest)
{
    if (access.reads()) {
        return access.answer(setting);
    }
    double value;
    if (ErrorCode refusal = access.take(value)) {
        return refusal;
    }
    m_group.shared.set(setting, std::min(value, highest));
    return value > highest ? WarningPropValueOutOfRange : Success;
}

} // namespace KodaFused
