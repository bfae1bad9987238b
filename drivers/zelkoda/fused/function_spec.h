// What tells the four buffered functions of a fused device apart: analog and digital, input and output.
#ifndef KODA_FUSED_FUNCTION_SPEC_H
#define KODA_FUSED_FUNCTION_SPEC_H

#include <optional>
#include <span>

#include "drivers/zelkoda/fused/chassis.h"

namespace KodaFused {

using OptionalId = std::optional<PropertyId>;

// The settings of a trigger that all functions have.
enum TriggerField : uint32_t { Source, Edge, Delay, Action, TriggerFields };

struct Trigger {
    uint32_t fields[TriggerFields] = {SignalNone, RisingEdge, 0, TriggerStarts};
    double level = 0; // it and the hysteresis are for analog inputs alone
    double hysteresis = 0;
};

// What counts for all functions, since they run on one clock.
struct SharedSettings {
    double askedRate = 1000; // by a program
    double rate = 0;         // that the modules are told
    Trigger triggers[kTriggers];
    uint32_t changes = 0; // of these, and of the time base

    template <class Value>
    void set(Value& setting, Value value)
    {
        changes += setting != value;
        setting = value;
    }
};

struct TriggerIds {
    PropertyId fields[TriggerFields];
    PropertyId sources;
    OptionalId level = {};
    OptionalId hysteresis = {};
    OptionalId highestHysteresis = {};
};

struct ClockIds {
    PropertyId source;
    PropertyId rate;
    PropertyId sources;
    PropertyId range;
};

// Children learn their part of a scan from their slice of the table; where there is none, from start and
// count.
struct ScanIds {
    PropertyId start;
    PropertyId count;
    OptionalId table = {};
    std::span<const PropertyId> record = {}; // all children get the values of the first
    OptionalId sectionSamples = {};          // of all items together, so that each child gets its share
};

// The operations of a child.
struct ChildCalls {
    uint32_t (*state)(const Child& child);
    ErrorCode (*prepare)(const Child& child, uint32_t& count, void*& ring);
    ErrorCode (*start)(const Child& child, bool endless);
    ErrorCode (*stop)(const Child& child, uint32_t action);
    ErrorCode (*release)(const Child& child);
    ErrorCode (*read)(const Child& child, uint32_t& count, void* raw, double* scaled,
                      double* startTime) = nullptr;
    // Samples of an input's run, before those that it gave last, or gives next.
    uint64_t (*passed)(const Child& child) = [](const Child&) { return uint64_t(0); };
};

struct FunctionSpec {
    ModuleType type;
    Side side;
    EventId firstEvent;
    ClockIds clock;
    ScanIds scan;
    TriggerIds triggers[kTriggers];
    ChildCalls calls;

    bool signedDelay = false;     // a negative count reads 0
    bool tellsScanAtOnce = false; // and not only when it is prepared

    bool isOutput() const { return side == Side::Outputs; }
};

// Each stands with its module.
extern const FunctionSpec kAnalogInputFunction;
extern const FunctionSpec kAnalogOutputFunction;
extern const FunctionSpec kDigitalInputFunction;
extern const FunctionSpec kDigitalOutputFunction;

} // namespace KodaFused

#endif
