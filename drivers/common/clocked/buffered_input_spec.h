// What a driver says of its card's clocked acquisition, analog or digital: one `constexpr
// BufferedInputSpec` for each kind of card. `BufferedInput` does the rest, and asks the hooks of
// `InputModule` for what only one family does.
//
// Fields are named by their byte offsets. Where one has the default 0, a card can be without it.
#ifndef BUFFERED_INPUT_SPEC_H
#define BUFFERED_INPUT_SPEC_H

#include <memory>
#include <optional>
#include <span>

#include "drivers/common/clocked/clocked_engine.h"
#include "drivers/common/clocked/ring_size.h"
#include "zelkctrl.h"

constexpr uint32_t kMaxChannels = 32;

class DaqKernStub;
class RingProgress;
struct BufferedInputSpec;

// Counted from the id of the first.
enum InputEvent : uint32_t { DataReady, Overrun, CacheOverflow, HasStopped, InputEventCount };

// The numbers by which programs and the kernel driver address one kind of clocked input.
struct InputKind {
    uint32_t setSettings; // requests
    uint32_t setBuffer;
    uint32_t execute;
    EventId dataReady; // the first `InputEvent`

    PropertyId clockSource;
    PropertyId rate;
    PropertyId scanStart;
    PropertyId scanCount;
    PropertyId enabledChannels;
    PropertyId sectionLength;
    PropertyId sectionCount;
    PropertyId cycles;
    TriggerIds triggers[2];
};

struct FixedWord {
    uint32_t offset;
    uint32_t value;
};

// The block of settings that a program fills through the properties and that a request carries to the kernel
// driver. Words are of 32 bits.
struct InputSettingsLayout {
    uint32_t size; // up to `kMaxSettingsSize`
    std::optional<FixedWord> command = {};
    uint32_t scanStart;
    uint32_t scanCount;
    uint32_t enabledChannels = 0; // a bit for each channel
    uint32_t clockSource;
    uint32_t rate; // of each channel, 64-bit floating point
    uint32_t sectionLength;
    uint32_t askedSectionLength = 0; // what the program wrote, where the card takes multiples of 4 alone
    uint32_t sectionCount;
    uint32_t cycles;
    uint32_t sampleCount;      // that the ring holds
    uint32_t triggers[2] = {}; // see `TriggerWord`
};

// What the kernel driver reports in the shared block.
struct InputStateLayout {
    uint32_t settings; // those in force
    uint32_t state;    // a `ControlState`
    uint32_t length;   // of the ring in samples
    uint32_t overrun;  // where the samples were lost and, in the next word, how many
    uint32_t events;   // pending words (`EventSet`): data ready, overrun, stopped, cache overflow

    uint32_t lostCount() const { return overrun + 4; }
    uint32_t pendingWord(uint32_t event) const
    {
        constexpr uint32_t kWords[InputEventCount] = {0, 4, 12, 8};
        return events + kWords[event];
    }
};

// Who provides the ring of samples.
enum class RingMemory {
    Kernel,
    Process,
    ProcessKeepsIt, // over a release, and uses it again when it is long enough
};

// How the kernel driver tells of new samples: a kind of `RingProgress` and its layout, as in
// `.progress = progress<RecordRing, kRecords>`.
using MakeProgress = std::unique_ptr<RingProgress> (*)(DaqKernStub& kernel, const BufferedInputSpec& spec);

template <class Ring, const auto& layout>
std::unique_ptr<RingProgress> progress(DaqKernStub& kernel, const BufferedInputSpec& spec)
{
    return std::make_unique<Ring>(kernel, spec, layout);
}

// How the channels of a scan come by the rates of the clock.
enum class RateSharing {
    None,       // they are sampled together
    Even,       // one converter takes them in turn, and each gets its part
    WholeRates, // the same, and the highest rate of a channel is a whole number
};

// The rates that programs can ask for, and the divider that makes them. A family with another kind of clock
// leaves that out and overrides `InputModule::setClock`.
struct SampleClock {
    Bounds rates; // samples a second
    RateSharing sharing = RateSharing::None;
    double timeBase = 0;  // Hz
    uint32_t divider = 0; // its word in the settings
    bool lessOne = false; // which holds the divider less 1
};

struct InputTriggers {
    std::span<const SignalDrop> sources[2] = {};
    DelayCount delay = DelayCount::Unlimited;
};

struct BufferedInputSpec {
    const InputKind& kind;
    InputSettingsLayout settings;
    InputStateLayout state;
    uint32_t settlingTime = 0; // microseconds after each request with settings

    uint32_t sampleSize; // bytes
    RingMemory ring;
    MakeProgress progress;
    RingSizing sizing;

    std::span<const SignalDrop> clockSources;
    SampleClock clock;
    bool scanWraps = false; // a scan can go on from the last channel to the first
    bool oneCycle = false;  // programs cannot choose the number of records
    InputTriggers triggers = {};
};

constexpr bool isWithinLimits(const BufferedInputSpec& spec)
{
    return spec.settings.size <= kMaxSettingsSize;
}

// The settings of the PCI cards and of what was made after them.
constexpr InputSettingsLayout pciInputSettings(uint32_t size, uint32_t trigger0 = 0, uint32_t trigger1 = 0)
{
    return {
        .size = size,
        .command = FixedWord{0, 0x100},
        .scanStart = 4,
        .scanCount = 8,
        .enabledChannels = 12,
        .clockSource = 16,
        .rate = 20,
        .sectionLength = 32,
        .sectionCount = 36,
        .cycles = 40,
        .sampleCount = 44,
        .triggers = {trigger0, trigger1},
    };
}

// The same with the section's length as the program wrote it, for cards that take multiples of 4 alone.
constexpr InputSettingsLayout settingsWithAskedLength(uint32_t size, uint32_t trigger0 = 0,
                                                      uint32_t trigger1 = 0)
{
    InputSettingsLayout settings = pciInputSettings(size, trigger0, trigger1);
    settings.askedSectionLength = 36;
    settings.sectionCount = 40;
    settings.cycles = 44;
    settings.sampleCount = 48;
    return settings;
}

#endif
