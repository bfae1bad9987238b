// The settings of a buffered function: clock, scan and triggers. Rate and triggers are the same for all
// functions of a device, so what one is set to, the others take over.
#include <math.h>

#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/function_group.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

namespace {

constexpr uint32_t kLongestDelay = 0xFFFFFF;

template <class Value>
ErrorCode plainProperty(const PropertyAccess& access, Value& value)
{
    return access.reads() ? access.answer(value) : access.take(value);
}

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

// Those that all children offer, in the order of the first. A digital one may lack this direction altogether.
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

double BufferedFunction::currentRate() const
{
    if (m_spec.keepsRate) {
        return m_rate;
    }
    const auto rates = answersOf<double>(m_children, m_spec.clock.rate);
    return rates.empty() ? 0 : rates.front();
}

ErrorCode BufferedFunction::rateProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(currentRate());
    }
    double rate;
    if (ErrorCode refusal = access.take(rate)) {
        return refusal;
    }
    const ErrorCode result = setRate(rate, access.flags);
    if (!m_spec.keepsRate || !ZelFailed(result)) {
        m_group.shareRate(*this, rate);
    }
    return result;
}

ErrorCode BufferedFunction::setRate(double& rate, uint32_t flags)
{
    m_askedRate = rate;
    const ErrorCode fitted = m_chassis.fitRate(rate);
    const ErrorCode taken = m_spec.keepsRate
                                ? agreeOnRate(rate, flags)
                                : tellAll(m_children, m_spec.side, m_spec.clock.rate, rate, flags);
    m_rate = rate;
    return taken ? taken : fitted;
}

// While a child takes another rate than it is told, all try the lowest that any has.
ErrorCode BufferedFunction::agreeOnRate(double& rate, uint32_t flags) const
{
    for (;;) {
        const ErrorCode result = tellAll(m_children, m_spec.side, m_spec.clock.rate, rate, flags);
        if (result != WarningPropValueOutOfRange) {
            return result;
        }
        double lowest = rate;
        for (const double taken : answersOf<double>(m_children, m_spec.clock.rate)) {
            lowest = fmin(lowest, taken);
        }
        m_chassis.fitRate(lowest, lowest);
        if (!(lowest < rate)) {
            return result;
        }
        rate = lowest;
    }
}

void BufferedFunction::adoptRate(double rate)
{
    if (trunc(rate) != trunc(currentRate())) {
        setRate(rate, 0);
        renew();
    }
}

// ---------------------------------------------------------------------------------------------
// Scan

std::optional<ErrorCode> BufferedFunction::scanProperty(const PropertyAccess& access)
{
    const ScanIds& ids = m_spec.scan;
    if (access.id == ids.sectionSamples) {
        return plainProperty(access, m_sectionSamples);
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
    if (access.id == ids.level) {
        return plainProperty(access, m_triggers[trigger].level);
    }
    if (access.id == ids.hysteresis) {
        return hysteresisProperty(access, trigger);
    }
    return std::nullopt;
}

ErrorCode BufferedFunction::fieldProperty(const PropertyAccess& access, uint32_t trigger, TriggerField field)
{
    uint32_t value = m_triggers[trigger].fields[field];
    if (access.reads()) {
        if (field == Delay) {
            value = m_spec.signedDelay && int32_t(value) < 0 ? 0 : std::min(value, kLongestDelay);
        }
        return access.answer(value);
    }
    if (ErrorCode refusal = access.take(value)) {
        return refusal;
    }
    const ErrorCode result = setField(trigger, field, value);
    if (!ZelFailed(result)) {
        m_group.shareTrigger(*this, trigger, field, value);
    }
    return result;
}

ErrorCode BufferedFunction::setField(uint32_t trigger, TriggerField field, uint32_t value)
{
    bool offered = true;
    if (field == Source) {
        const std::vector<SignalDrop> sources = m_chassis.triggerSources(trigger);
        if (sources.empty()) {
            return ErrorPropNotSpted;
        }
        offered = contains(sources, SignalDrop(value));
    } else if (field == Edge) {
        offered = value == RisingEdge || value == FallingEdge;
    } else if (field == Action) {
        offered = value == TriggerStarts || value == TriggerStops;
    }
    if (!offered) {
        return ErrorPropValueNotSpted;
    }
    m_triggers[trigger].fields[field] = value;
    return field == Delay && value > kLongestDelay ? WarningPropValueOutOfRange : Success;
}

ErrorCode BufferedFunction::hysteresisProperty(const PropertyAccess& access, uint32_t trigger)
{
    double& hysteresis = m_triggers[trigger].hysteresis;
    if (const ErrorCode result = plainProperty(access, hysteresis); result || access.reads()) {
        return result;
    }
    const double highest = largestOf(m_children, *m_spec.triggers[trigger].highestHysteresis);
    if (hysteresis > highest) {
        hysteresis = highest;
        return WarningPropValueOutOfRange;
    }
    return Success;
}

void BufferedFunction::adoptTrigger(uint32_t trigger, TriggerField field, uint32_t value)
{
    if (value != m_triggers[trigger].fields[field] && !ZelFailed(setField(trigger, field, value))) {
        renew();
    }
}

} // namespace KodaFused
