// What a driver says of its card's clocked output, analog or digital: one `constexpr BufferedOutputSpec` for
// each kind of card. `BufferedOutput` does the rest.
#ifndef BUFFERED_OUTPUT_SPEC_H
#define BUFFERED_OUTPUT_SPEC_H

#include <initializer_list>
#include <optional>

#include "drivers/common/clocked/clocked_engine.h"

// ---------------------------------------------------------------------------------------------
// What tells analog output from digital output

// Counted from the id of the first.
enum class OutputEvent : uint32_t { Transmitted, Underrun, CacheEmptied, TransmissionStopped, Stopped };

struct OutputKind {
    uint32_t sampleSize; // bytes

    // Requests
    uint32_t setSettings;
    uint32_t setRing;
    uint32_t execute;

    EventId firstEvent; // the first `OutputEvent`

    PropertyId clockSource;
    PropertyId rate;
    TriggerIds triggers[2];
};

// ---------------------------------------------------------------------------------------------
// A card

// The block of settings. Byte offsets; words are of 32 bits, rates 64-bit floating point.
struct OutputSettingsLayout {
    uint32_t size;                            // up to `kMaxSettingsSize`
    std::optional<uint32_t> commandWord = {}; // not an offset: what the block's first word always holds
    uint32_t scanStart = 4;
    uint32_t scanCount = 8;
    uint32_t clockSource;
    uint32_t rate;           // scans a second
    uint32_t sharedRate = 0; // unless it is 0: the rate divided by the channels, as they were when last sent
    uint32_t divider;
    uint32_t sectionLength; // samples between two reports of transmitted data
    uint32_t sampleCount;   // that the ring holds
};

// What the kernel driver reports in the shared block. Lengths and positions count samples.
struct OutputStateLayout {
    uint32_t settings; // those in force
    uint32_t state;    // a `ControlState`
    uint32_t length;   // of the ring
    uint32_t filled;   // where the program writes next
    uint32_t played;   // where the kernel driver reads next
    uint32_t wrapped;  // `filled` has passed the ring's end, and `played` not yet
    uint32_t events;   // pending words: transmitted, underrun, transmission stopped, stopped, cache emptied
    bool eventsById = false; // which are then in the order of `OutputEvent`

    uint32_t pendingWord(OutputEvent event) const
    {
        constexpr uint32_t kWords[] = {0, 4, 16, 8, 12};
        return events + (eventsById ? 4 * uint32_t(event) : kWords[uint32_t(event)]);
    }
};

// Where the kernel drivers of cards keep it.
constexpr OutputStateLayout cardOutputState(uint32_t settings, uint32_t state, uint32_t events)
{
    return {.settings = settings,
            .state = state,
            .length = state + 8,
            .filled = state + 12,
            .played = state + 16,
            .wrapped = state + 20,
            .events = events};
}

struct OutputClock {
    std::initializer_list<SignalDrop> sources;
    Bounds rates;         // scans a second
    double timeBase = 0;  // Hz
    bool lessOne = false; // the divider is sent less 1
};

struct OutputTriggers {
    uint32_t at[2] = {}; // see `TriggerWord`
    std::initializer_list<SignalDrop> sources[2] = {};
    std::initializer_list<TriggerAction> actions = {};
    DelayCount delay = DelayCount::None;
    bool delayAsWritten = false; // it is sent without its limits
};

struct BufferedOutputSpec {
    OutputSettingsLayout settings;
    OutputStateLayout state;
    OutputClock clock;
    OutputTriggers triggers = {};
    bool emptiedTellsWord = false; // the status of "cache emptied" is its pending word, not 1
    bool releaseBreaks = false;    // a release also asks to break off at once
};

constexpr bool isWithinLimits(const BufferedOutputSpec& spec)
{
    return spec.settings.size <= kMaxSettingsSize;
}

#endif
