// The data sheet of a card's counters.
#ifndef ZELK_SIM_COUNTER_MODEL_H
#define ZELK_SIM_COUNTER_MODEL_H

#include <span>

#include "zelkctrl.h"

namespace sim {

// How a divider makes a time of a code.
struct Divider {
    double tick = 0; // seconds
    int32_t extraTicks = 0;

    double seconds(double code) const { return (code + extraTicks) * tick; }
    uint32_t code(double seconds) const { return uint32_t(seconds / tick + 0.5 - extraTicks); }
};

// Lists of settings that no request names
constexpr PropertyId kUnusedList = PropertyId(-1);
constexpr PropertyId kTimerLowHalves = PropertyId(-2);
constexpr PropertyId kMethodsInForce = PropertyId(-3);

// How counts and measurements get to the driver.
struct MeterModel {
    enum Kind {
        ValueOnly,
        FirstGeneration, // counts events downwards; status, edges, high and low time follow the value
        RevisionB,       // period or high time and low time stand before the value
        ByRequest,
    };

    Kind kind;
    uint32_t value = 0; // register of counter 0
    uint32_t step = 0;
    double clock = 0;
    uint32_t periodShortBy = 0; // ticks that the registers leave out
    uint32_t widthShortBy = 0;
    uint32_t collection = 0;  // in the block: pulses and their time
    uint32_t corrections = 0; // in the block: says that periods are reported a tick too long
};

struct CounterModel {
    uint32_t counters;
    uint32_t countAt = 0; // where the block tells it

    // The settings are lists of a word for each counter, back to back in the block.
    uint32_t settings;
    std::span<const PropertyId> order;
    uint32_t listLength = counters;

    struct {
        uint32_t enabled = 0;
        uint32_t time = 0;
        uint32_t codes = 0;
        uint32_t codeSize = 4;
    } filter = {};

    Divider timer = {};         // gives the period
    Divider pulse = {};         // gives a high or low time
    uint32_t pulseKeptPlus = 0; // what the kernel driver adds to such a code before it keeps it
    MeterModel meter;

    // In the block: the words that count the events of counter 0, and that which tells that it is in use
    uint32_t timerEvents = 0;
    uint32_t oneShotEvents = 0;
    uint32_t busy = 0;
    uint32_t busyStep = 0;
    uint32_t eventTag = 0; // that drivers add to an event's number when they register for it
};

struct CounterRingsModel {
    // The parameters, and their lists
    uint32_t parameters;
    uint32_t parameterSize;
    uint32_t modes;
    uint32_t clockSources;
    uint32_t sectionLengths;
    uint32_t ringLengths;

    // The record of counter 0's ring. Write position, read position and wrap flag follow the length.
    uint32_t state;
    uint32_t length;
    uint32_t full = 0;
    uint32_t overrun; // offset and count
    uint32_t recordSize;

    uint32_t events = 0;  // the words that count them, unless the family lists them
    uint64_t spacing = 0; // of the kernel driver's own rings in the device node; 0: drivers bring the memory
};

} // namespace sim

#endif
