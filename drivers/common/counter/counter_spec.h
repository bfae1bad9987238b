// What a plug-in says of a device's counters.
#ifndef COUNTER_SPEC_H
#define COUNTER_SPEC_H

#include <span>

#include "drivers/common/counter/counter_setting.h"
#include "drivers/common/device/event_set.h"
#include "drivers/common/digital/block_time.h"

// What the counters can be started for, as in `.functions = functions(CapEventCounter, CapFreqMeter)`.
constexpr uint32_t functions(auto... capabilities)
{
    return ((1u << capabilities) | ...);
}

// The filter of the counters' inputs. Programs write one blocking time for all, and read one for each code.
struct CounterFilterSpec {
    uint32_t enabled = 0; // in the block: a byte for each counter
    uint32_t time = 0;    // in the block: the codes of the blocking time
    uint32_t codes = 0;
    uint32_t codeSize = sizeof(uint32_t); // or one byte
    uint32_t announced = 0;               // the count that the request for the time names
    const BlockTimeScale* scale = nullptr;
    bool readsBytes = false;     // a short buffer gets the bytes that fit, not just whole times
    bool correctsCaller = false; // whose buffer gets the scale's end in place of a time beyond that
};

// A device leaves out the fields for what it does not have.
struct CounterSpec {
    uint32_t counters;    // up to `MAX_CNTR_CH_COUNT`
    uint32_t countAt = 0; // in the block, where the kernel driver counts them; `counters` is then the most
    uint32_t functions;

    // A card
    uint32_t valueRegister = 0; // of counter 0
    uint32_t registerStep = 0;  // from one counter's registers to those of the next

    std::span<const CounterSetting> settings;
    CounterFilterSpec filter = {};

    EventSpec events = {};
};

constexpr bool isWithinLimits(const CounterSpec& spec)
{
    return spec.counters <= MAX_CNTR_CH_COUNT;
}

#endif
