// What clocked input and output of all modules have in common.
#ifndef KODA_CLOCKED_H
#define KODA_CLOCKED_H

#include "drivers/common/clocked/record_ring.h"

constexpr std::initializer_list<SignalDrop> kClockSources = {SignalInternalClock, SignalChassisLine0,
                                                             SignalChassisLine1};
constexpr double kLowestRate = 0.02; // of those that divide the chassis's clock

// Some triggers also take the module's own inputs.
constexpr std::initializer_list<SignalDrop> kTrigger0Sources = {SignalNone, SignalChassisLine0};
constexpr std::initializer_list<SignalDrop> kTrigger1Sources = {SignalNone, SignalChassisLine1};
constexpr std::initializer_list<TriggerAction> kTriggerActions = {TriggerStarts, TriggerStops};

// An input has its state at `state` in the block, and the settings in force before it.
template <uint32_t state>
constexpr RecordRingLayout kInputRecords = {
    .table = state + 0x2C,
    .record = kStampedRecord,
    .timeBase = {.hostTime = 0x28, .origin = 0x20, .frequency = 100e6},
    .current = state + 0x24,
    .recordCount = state + 0x20,
    .stopCount = state + 0x1C,
};

#endif
