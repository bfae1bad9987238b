// The clock, the triggers and the routes that the children of a fused device share.
#include <math.h>

#include "drivers/zelkoda/fused/chassis.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

namespace {

// The signals that stand for the items of a kind of module.
struct SignalRow {
    SignalDrop first;
    uint32_t count;
    ModuleType type;
    uint32_t perItem;

    bool holds(SignalDrop signal) const { return uint32_t(signal - first) < count; }

    // A child's signal by the fused number of its item; none when the row is too short for that.
    SignalDrop fused(SignalDrop own, const Child& child) const
    {
        const SignalDrop signal = own + child.first * perItem;
        return holds(signal) ? signal : SignalNone;
    }
};

constexpr SignalRow kChannels = {SignalAnalogInput0, 64, DaqAi, 1};
constexpr SignalRow kLines = {SignalDigitalInput0, 256, DaqDio, 8};
constexpr SignalRow kPorts = {SignalDigitalPort0, 32, DaqDio, 1};
constexpr SignalRow kSignalRows[] = {kChannels, kLines, kPorts};

struct SourceList {
    ModuleType type;
    PropertyId ids[kTriggers];
    bool offersPorts = true;
};

constexpr SourceList kSourceLists[] = {
    {DaqAi, {CFG_FeatureTriggerSources, CFG_FeatureTrigger1Sources}},
    {DaqAo, {CFG_FeatureTriggerSources, CFG_FeatureTrigger1Sources}},
    {DaqDio, {CFG_FeatureDiTriggerSources, CFG_FeatureDiTrigger1Sources}, false},
    {DaqDio, {CFG_FeatureDoTriggerSources, CFG_FeatureDoTrigger1Sources}},
};

constexpr std::pair<ModuleType, PropertyId> kRateRanges[] = {
    {DaqAi, CFG_FeatureConvertClockRateRange},
    {DaqAo, CFG_FeatureConvertClockRateRange},
    {DaqDio, CFG_FeatureDiConvertClockRateRange},
    {DaqDio, CFG_FeatureDoConvertClockRateRange},
};

constexpr auto kNoLine = SignalDrop(-1); // no child takes it

bool isChassisLine(SignalDrop signal)
{
    return signal == SignalChassisLine0 || signal == SignalChassisLine1;
}

const SignalRow* rowOf(SignalDrop signal)
{
    const auto row = std::ranges::find_if(kSignalRows, [&](const auto& each) { return each.holds(signal); });
    return row != std::end(kSignalRows) ? row : nullptr;
}

// A module with fixed rates takes the nearest, which may be too high for the others.
double fitFixedRate(DaqModule& inputs, double rate, double highest)
{
    for (double before = HUGE_VAL;; rate /= 2) {
        tell(inputs, CFG_ConvertClockRatePerChannel, rate);
        rate = ask<double>(inputs, CFG_ConvertClockRatePerChannel).value_or(rate);
        const bool tooHigh = rate > highest;
        if (!tooHigh || rate >= before) {
            return rate;
        }
        before = rate;
    }
}

} // namespace

// ---------------------------------------------------------------------------------------------
// Clock

std::optional<MathInterval> Chassis::commonRates() const
{
    std::vector<MathInterval> ranges;
    for (const auto& [type, id] : kRateRanges) {
        const auto own = answersOf<MathInterval>(children(type), id);
        ranges.insert(ranges.end(), own.begin(), own.end());
    }
    return intersect(ranges);
}

ErrorCode Chassis::fitRate(double& rate, double limit) const
{
    const std::optional<MathInterval> range = commonRates();
    const bool hasRange = range && range->Min <= range->Max;
    const double lowest = hasRange ? range->Min : -HUGE_VAL;
    const double highest = hasRange ? fmin(range->Max, limit) : limit;
    const bool inRange = rate >= lowest && rate <= highest;
    rate = fmin(fmax(rate, lowest), highest);
    for (const ProductId product : {ProductKODA214, ProductKODA268}) {
        if (const Slot* const slot = find(product)) {
            rate = fitFixedRate(*moduleOf(*slot->device, DaqAi), rate, highest);
        }
    }
    return inRange ? Success : WarningPropValueOutOfRange;
}

void Chassis::fitClockSources(std::vector<SignalDrop>& sources) const
{
    const auto dividesItsClock = [](const Slot& slot) {
        return slot.product != ProductKODA214 && slot.product != ProductKODA268;
    };
    if (find(ProductKODA214) && std::ranges::any_of(m_slots, dividesItsClock)) {
        std::erase_if(sources, isChassisLine);
    }
}

// ---------------------------------------------------------------------------------------------
// Triggers

std::vector<SignalDrop> Chassis::triggerSources(uint32_t trigger) const
{
    std::vector<SignalDrop> sources;
    for (const SourceList& list : kSourceLists) {
        for (const Child& child : children(list.type)) {
            for (const SignalDrop own : askList<SignalDrop>(*child.module, list.ids[trigger]).list) {
                const SignalRow* const row = rowOf(own);
                const SignalDrop fused = row && row->type == list.type ? row->fused(own, child) : own;
                sources.push_back(kPorts.holds(own) && !list.offersPorts ? SignalNone : fused);
            }
        }
    }
    sortUnique(sources);
    return sources;
}

std::optional<Chassis::ItemSignal> Chassis::itemOf(SignalDrop source) const
{
    const SignalRow* const row = rowOf(source);
    if (!row) {
        return std::nullopt;
    }
    const auto index = uint32_t(source - row->first);
    const Child* const child = children(row->type).holderOf(index / row->perItem);
    return ItemSignal{child, child ? row->first + (index - child->first * row->perItem) : SignalNone};
}

// ---------------------------------------------------------------------------------------------
// Routes

std::optional<PropertyId> sourceProperty(DaqDevModule& child, SignalDrop endpoint)
{
    const auto endpoints = askList<SignalDrop>(child, CFG_FeatureDeviceRtSignalEndpoints).list;
    const auto found = std::ranges::find(endpoints, endpoint);
    if (found == endpoints.end()) {
        return std::nullopt;
    }
    return PropertyId(CFG_DeviceRtEndpoint0Source + (found - endpoints.begin()));
}

ErrorCode Chassis::route(SignalDrop endpoint, SignalDrop source) const
{
    const SignalDrop line = lineFor(endpoint, source);
    ErrorCode first = Success;
    for (const Slot& slot : m_slots) {
        const std::optional<PropertyId> id = sourceProperty(*slot.device, endpoint);
        const ErrorCode result = id ? tell(*slot.device, *id, line) : Success;
        keepFirst(first, result == ErrorPropValueNotSpted ? Success : result);
    }
    return first;
}

void Chassis::restoreRoutes() const
{
    for (const Slot& slot : m_slots) {
        for (uint32_t endpoint = 0; endpoint < slot.sources.size(); endpoint++) {
            const auto id = PropertyId(CFG_DeviceRtEndpoint0Source + endpoint);
            if (ask<SignalDrop>(*slot.device, id) != slot.sources[endpoint]) {
                tell(*slot.device, id, slot.sources[endpoint]);
            }
        }
    }
}

// What the children call a source of the fused device.
SignalDrop Chassis::lineFor(SignalDrop endpoint, SignalDrop source) const
{
    const bool internal = source == SignalInternalClock;
    switch (endpoint) {
    case SignalConvertClock:
        return internal ? SignalSlotConvertClock0 + (m_masterStart - SignalSlotStart0) : source;
    case SignalTimeBase:
        return !internal ? source : find(ProductKODA214) ? SignalChassisTimeBase : SignalModuleTimeBase;
    case SignalStart:
        return source == SignalNone ? m_masterStart : source;
    case SignalStartTrigger:
    case SignalStopTrigger:
        return triggerLineFor(source);
    default:
        return source;
    }
}

SignalDrop Chassis::triggerLineFor(SignalDrop source) const
{
    if (source == SignalNone || isChassisLine(source)) {
        return source;
    }
    const std::optional<ItemSignal> item = itemOf(source);
    const bool hasLine = item && item->child && item->child->slotIndex >= 0;
    return hasLine ? SignalSlotTrigger0 + item->child->slotIndex : kNoLine;
}

} // namespace KodaFused
