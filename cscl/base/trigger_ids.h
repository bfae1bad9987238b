// The properties of each trigger.
#ifndef CSCL_TRIGGER_IDS_H
#define CSCL_TRIGGER_IDS_H

#include <span>

#include "cscl/base/property.h"

struct TriggerIds {
    // settings
    PropertyId source;
    PropertyId edge;
    PropertyId level;
    PropertyId action;
    PropertyId delayCount;
    PropertyId hysteresisIndex;
    PropertyId filterType;
    PropertyId filterCutoffFreq;
    // what they can be
    PropertyId sources;
    PropertyId actions;
    PropertyId delayRange;
    PropertyId sourceValueRange;
    PropertyId hysteresisMax;
    PropertyId hysteresisStep;
};

// Digital triggers share the filter and the source's value range with the analog one of the same index.
#define TRIGGER_IDS(name, analog)                                                                            \
    {                                                                                                        \
        .source = CFG_##name##Source, .edge = CFG_##name##SourceEdge, .level = CFG_##name##SourceLevel,      \
        .action = CFG_##name##Action, .delayCount = CFG_##name##DelayCount,                                  \
        .hysteresisIndex = CFG_##name##HysteresisIndex, .filterType = CFG_##analog##FilterType,              \
        .filterCutoffFreq = CFG_##analog##FilterCutoffFreq, .sources = CFG_Feature##name##Sources,           \
        .actions = CFG_Feature##name##Actions, .delayRange = CFG_Feature##name##DelayCountRange,             \
        .sourceValueRange = CFG_Feature##analog##SourceVRG,                                                  \
        .hysteresisMax = CFG_Feature##name##HysteresisIndexMax,                                              \
        .hysteresisStep = CFG_Feature##name##HysteresisIndexStep,                                            \
    }

constexpr TriggerIds kAnalogTriggers[] = {
    TRIGGER_IDS(Trigger, Trigger),
    TRIGGER_IDS(Trigger1, Trigger1),
    TRIGGER_IDS(Trigger2, Trigger2),
    TRIGGER_IDS(Trigger3, Trigger3),
};
constexpr TriggerIds kDiTriggers[] = {
    TRIGGER_IDS(DiTrigger, Trigger),
    TRIGGER_IDS(DiTrigger1, Trigger1),
};
constexpr TriggerIds kDoTriggers[] = {
    TRIGGER_IDS(DoTrigger, Trigger),
    TRIGGER_IDS(DoTrigger1, Trigger1),
};

#undef TRIGGER_IDS

// A trigger that doesn't exist has identifiers that name no property.
inline const TriggerIds& findTrigger(std::span<const TriggerIds> triggers, int32_t index)
{
    static constexpr TriggerIds kNoTrigger = {kNoProperty, kNoProperty, kNoProperty, kNoProperty, kNoProperty,
                                              kNoProperty, kNoProperty, kNoProperty, kNoProperty, kNoProperty,
                                              kNoProperty, kNoProperty, kNoProperty, kNoProperty};
    return size_t(uint32_t(index)) < triggers.size() ? triggers[uint32_t(index)] : kNoTrigger;
}

#endif
