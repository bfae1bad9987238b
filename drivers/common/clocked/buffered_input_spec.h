// What a driver says of its card's clocked acquisition, analog or digital: one `constexpr
// BufferedInputSpec` for each kind of card. `BufferedInput` does the rest.
#ifndef BUFFERED_INPUT_SPEC_H
#define BUFFERED_INPUT_SPEC_H

#include <algorithm>
#include <memory>
#include <span>

#include "drivers/common/clocked/settings_block.h"
#include "linux/ioctls.h"
#include "zelkctrl.h"

class DaqKernStub;
class RingProgress;

// ---------------------------------------------------------------------------------------------
// The block of settings that a program fills through the properties and that a request carries to the
// kernel driver. Byte offsets; words are of 32 bits, rates and levels 64-bit floating point.

struct TriggerLayout {
    uint32_t action = 0;
    uint32_t source = 4;
    uint32_t edge = 8;
    uint32_t delayCount = 12;
    uint32_t levelCode = 16;
    uint32_t hysteresisCode = 20;
    uint32_t level = 24;
    uint32_t hysteresis = 32;
    uint32_t filter = kAbsent;
};

struct InputSettingsLayout {
    uint32_t size;
    uint32_t command = 0; // the word that leads the block, and what it always holds
    uint32_t commandWord = 0x100;
    uint32_t scanStart = 4;
    uint32_t scanCount = 8;
    uint32_t enabledChannels = 12; // a bit for each channel
    uint32_t clockSource = 16;
    uint32_t rate = 20; // of each channel
    uint32_t sectionLength = 32;
    uint32_t askedSectionLength = kAbsent; // what the program wrote, where the card rounds it up
    uint32_t sectionCount = 36;
    uint32_t cycles = 40;
    uint32_t sampleCount = 44;        // that the ring holds
    uint32_t recordSamples = kAbsent; // that a record holds
    uint32_t triggers[2] = {kAbsent, kAbsent};
    TriggerLayout trigger = {};                     // within each of them
    uint32_t plainTriggers[2] = {kAbsent, kAbsent}; // triggers 2 and 3: action, source and edge alone
};

// ---------------------------------------------------------------------------------------------
// What the kernel driver reports in the shared block.

struct InputStateLayout {
    uint32_t settings; // those in force
    uint32_t state;    // a `ControlState`
    uint32_t length;   // of the ring in samples
    uint32_t overrun;  // where the samples were lost and, in the next word, how many
    uint32_t events;   // pending words: data ready, overrun, one more, cache overflow
};

// How the card's counter tells time.
struct TimeStampLayout {
    double tick = 0;       // seconds; 0: the card does not tell the time of its samples
    uint32_t origin = 0;   // what the counter read, 64 bits
    uint32_t hostTime = 0; // at this time of the host, in microseconds
};

// Cards that keep two positions in the ring.
struct PointerRingLayout {
    uint32_t written = 0; // 0: not this kind
    uint32_t taken = 0;
    uint32_t wrapped = 0;   // not 0 when the kernel driver has passed the ring's end and the client has not
    uint32_t startTime = 0; // of the ring's first sample, in microseconds; 0: these two tell it
    uint32_t startSeconds = 0; // 64-bit floating point; not yet known when it holds 0 ...
    uint32_t startTicks = 0;   // ... but then the card's counter tells when the acquisition began
    TimeStampLayout timeStamp = {};
    uint32_t unit = 0;     // samples can be read in multiples of this ...
    uint32_t anyCount = 0; // ... unless this is not 0
};

// Cards that keep a ring of records, each a closed or still growing part of the acquisition.
struct RecordLayout {
    uint32_t size = 24;
    uint32_t flags = 0;
    uint32_t closed = 6;  // the flags of a record that the kernel driver has closed
    uint32_t offset = 4;  // of the next unread sample in the ring of samples
    uint32_t written = 8; // samples, 64 bits
    uint32_t read = 16;
    bool shortCounts = false; // 32 bits each
};

// The usual layouts of records that begin with a time stamp of 56 bits.
constexpr RecordLayout kStampedRecord = {
    .size = 28, .flags = 4, .closed = 0x18000000, .offset = 8, .written = 12, .read = 20};
constexpr RecordLayout kShortStampedRecord = {.size = 20,
                                              .flags = 4,
                                              .closed = 0x18000000,
                                              .offset = 16,
                                              .written = 8,
                                              .read = 12,
                                              .shortCounts = true};

struct RecordRingLayout {
    uint32_t records = 0; // 0: not this kind
    uint32_t size = 1024; // records in the ring
    RecordLayout record = {};
    TimeStampLayout timeStamp = {};
    uint32_t current = 0;     // index of the record that the client reads
    uint32_t last = 0;        // and of the one that the kernel driver writes; 0: only the first one counts
    uint32_t recordCount = 0; // that are complete
    uint32_t hold = 0;        // not 0: a growing record gives no samples; 0: the card has no such word
    uint32_t unit = 0;        // a growing record gives samples in multiples of this
    uint32_t position = 0;    // where the kernel driver writes next: all samples up to there can be read
    uint32_t stopCount = 0;   // not 0: the most samples that are left when the acquisition has stopped
    uint32_t available = 0;   // counts the unread samples
    uint32_t endCount = 0;    // not 0: a record also ends after so many samples
    bool wholeScans = false;  // a growing record can end within a scan, which is then kept back
};

// ---------------------------------------------------------------------------------------------

struct FixedRate {
    double rate; // samples a second
    uint32_t code;
};

// How a clock divider makes the sample rate.
struct SampleClock {
    double lowest; // samples a second
    double highest;
    double timeBase = 0;       // Hz; 0: another part of the device tells it
    uint32_t divider = 0;      // its word in the settings
    bool lessOne = true;       // which holds the divider less 1
    bool shared = true;        // by the channels of a scan, which are converted one after the other
    bool ofScans = false;      // shared is only the highest rate: the clock makes whole scans
    bool wholeHighest = false; // the highest rate of a channel is a whole number
    bool exact = false;        // programs read the rate that the divider makes, not the one they asked for
    bool internalOnly = false; // with any other source than the internal clock the word is 0

    std::span<const FixedRate> rates = {}; // the only ones that the card has
    uint32_t rateCode = 0;                 // the word that selects one
};

// A synthesiser that is tuned in fine steps, and dividers behind it.
struct SynthesizerBand {
    double highest; // samples a second; lower ones belong to the bands before
    uint32_t divisor;
    uint32_t codes[2]; // that select it
};

struct Synthesizer {
    std::span<const SynthesizerBand> bands = {}; // none: the card has a divider alone
    double reference = 0;                        // Hz
    uint32_t tuningBits = 0; // a word of 2^tuningBits would make the reference's frequency
    uint32_t tuning = 0;     // words in the settings
    uint32_t codes[2] = {};

    struct Setting {
        const SynthesizerBand* band;
        uint32_t tuning;
        double rate; // that this makes
    };
    // For a rate that the bands reach.
    Setting tune(double rate) const;
};

// Levels as the card's comparators take them.
struct TriggerScale {
    double codeAtZero = 0; // with a half more, codes are rounded, not cut
    double codesPerUnit = 0;
    uint32_t highestCode = 0;
    double codesPerHysteresis = 0; // 0: its code is sent as it stands
    uint32_t highestHysteresisCode = 0xFFFFFF;

    uint32_t levelCode(double level) const { return code(codeAtZero + level * codesPerUnit, highestCode); }
    uint32_t hysteresisCode(double hysteresis) const
    {
        return code(hysteresis * codesPerHysteresis + 0.5, highestHysteresisCode);
    }

    // What the codes stand for.
    double level(uint32_t code) const { return (code - codeAtZero) / codesPerUnit; }
    double hysteresis(uint32_t code) const { return std::max(0.0, (code - 0.5) / codesPerHysteresis); }

private:
    static uint32_t code(double value, uint32_t highest)
    {
        return uint32_t(std::max(0.0, std::min<double>(value, highest)));
    }
};

// How a program's delay counts.
enum class DelayCount {
    Signed,   // a negative one as none
    Unsigned, // a negative one as the longest
    Unlimited,
};

// A trigger's level and hysteresis are what their codes stand for.
enum class QuantizedLevels {
    No,
    Read, // when a program reads them
    Sent, // the level, when the kernel driver gets it
};

struct InputTriggers {
    std::span<const uint32_t> sources[4] = {};
    bool goesRound = true;          // until a stop trigger comes, also when the sections are counted
    double levelLimit = 0;          // levels reach from -limit to limit; 0: any level
    double hysteresisLimit = 0;     // 0: any hysteresis
    uint32_t hysteresisFlag = 0;    // a word of the shared block that is 0 when the card has no hysteresis
    bool hysteresisInForce = false; // a program reads the one in force, not the one it wrote last
    DelayCount delay = DelayCount::Signed;
    TriggerScale scale = {};

    // Cards whose comparators look at the converters' codes. The channels are sources as well; for those that
    // are none the scale above counts or, without one, that of the first channel.
    uint32_t levelBits = 0;      // of a code; 0: the scale above is that of all sources
    uint32_t hysteresisBits = 0; // not 0: the hysteresis is a part of the channel's range
    QuantizedLevels quantized = QuantizedLevels::No;
    bool leftAligned = false; // the codes end at the left of their words
};

// How many times a ring holds the sections that a program asks for, when the driver may choose.
enum class RingRepeats {
    Once,
    SecondOfData, // at least twice and until a second fits, unless there is one cycle
    UpToCycles,   // until a second fits, but not more often than there are cycles
    EveryCycle,   // as often as there are cycles; the endless ones as with `SecondOfData`
    ManyCycles,   // at least four times for each cycle and until two seconds fit, twice for one cycle
};

struct RingSizing {
    uint32_t maxSamples = 0x780000; // of an endless acquisition, before the repeats
    uint32_t minSections = 1;       // also when these are more samples
    RingRepeats repeats = RingRepeats::SecondOfData;
    uint32_t longestRecord = 0xFFFFFFFF; // samples, unless a trigger stops the acquisition
    uint32_t shortestStopped = 0;        // sections that a trigger stops count as at least so long
    uint32_t maxRecords = 0; // not 0: the ring holds 2 or more whole records, for a second of data, and not
                             // more of them than there are cycles
};

// The settings that programs reach through properties.
enum class InputProperty : uint8_t {
    ClockSource,
    Rate,
    ScanStart,
    ScanCount,
    EnabledChannels,
    SectionLength,
    SectionCount,
    Cycles,
    TriggerAction,
    TriggerSource,
    TriggerEdge,
    TriggerDelay,
    TriggerLevel,
    TriggerHysteresis,
    TriggerFilter,
};

struct InputPropertyId {
    PropertyId id;
    InputProperty property;
    uint8_t trigger = 0;
};

// The numbers by which programs and the kernel driver address one kind of clocked input.
struct InputKind {
    uint32_t setSettings; // requests
    uint32_t setBuffer;
    uint32_t execute;
    EventId dataReady; // the first of four events: data ready, overrun, cache overflow, stopped
    std::span<const InputPropertyId> properties;
};

constexpr InputPropertyId kAnalogInputProperties[] = {
    {CFG_ConvertClockSource, InputProperty::ClockSource},
    {CFG_ConvertClockRatePerChannel, InputProperty::Rate},
    {CFG_ScanChannelStart, InputProperty::ScanStart},
    {CFG_ScanChannelCount, InputProperty::ScanCount},
    {CFG_ScanEnabledChannels, InputProperty::EnabledChannels},
    {CFG_RecordSectionLength, InputProperty::SectionLength},
    {CFG_RecordSectionCount, InputProperty::SectionCount},
    {CFG_RecordCycles, InputProperty::Cycles},
    {CFG_TriggerAction, InputProperty::TriggerAction, 0},
    {CFG_TriggerSource, InputProperty::TriggerSource, 0},
    {CFG_TriggerSourceEdge, InputProperty::TriggerEdge, 0},
    {CFG_TriggerDelayCount, InputProperty::TriggerDelay, 0},
    {CFG_TriggerSourceLevel, InputProperty::TriggerLevel, 0},
    {CFG_TriggerHysteresisIndex, InputProperty::TriggerHysteresis, 0},
    {CFG_Trigger1Action, InputProperty::TriggerAction, 1},
    {CFG_Trigger1Source, InputProperty::TriggerSource, 1},
    {CFG_Trigger1SourceEdge, InputProperty::TriggerEdge, 1},
    {CFG_Trigger1DelayCount, InputProperty::TriggerDelay, 1},
    {CFG_Trigger1SourceLevel, InputProperty::TriggerLevel, 1},
    {CFG_Trigger1HysteresisIndex, InputProperty::TriggerHysteresis, 1},
    {CFG_TriggerFilterType, InputProperty::TriggerFilter, 0},
    {CFG_Trigger1FilterType, InputProperty::TriggerFilter, 1},
    {CFG_Trigger2Action, InputProperty::TriggerAction, 2},
    {CFG_Trigger2Source, InputProperty::TriggerSource, 2},
    {CFG_Trigger2SourceEdge, InputProperty::TriggerEdge, 2},
    {CFG_Trigger3Action, InputProperty::TriggerAction, 3},
    {CFG_Trigger3Source, InputProperty::TriggerSource, 3},
    {CFG_Trigger3SourceEdge, InputProperty::TriggerEdge, 3},
};

constexpr InputKind kAnalogInput = {IOCTL_FAI_SET_PARAM, IOCTL_FAI_SET_BUFFER, IOCTL_FAI_EXEC,
                                    EvtBufferedAiDataReady, kAnalogInputProperties};

// How many channels a scan has when a program asks for 3, say.
enum class ScanCounts {
    Any,
    LowerPower,  // of 2: 2
    HigherPower, // 4
};

struct BufferedInputSpec {
    const InputKind& kind = kAnalogInput;
    InputSettingsLayout settings;
    InputStateLayout state;
    PointerRingLayout pointers = {};
    RecordRingLayout records = {};
    // For a ring that neither of the two describes.
    std::unique_ptr<RingProgress> (*progress)(DaqKernStub& kernel, const BufferedInputSpec& spec) = nullptr;

    uint32_t sampleSize = 4;
    bool kernelRing = false; // the kernel driver provides the ring, else the process
    RingSizing sizing = {};
    uint32_t settlingTime = 0;     // microseconds after each request with settings
    uint32_t ringSettlingTime = 0; // and after the kernel driver has got the ring

    std::span<const uint32_t> clockSources;
    SampleClock clock = {};
    Synthesizer synthesizer = {};
    bool scanWraps = false; // a scan can go on from the last channel to the first
    ScanCounts scanCounts = ScanCounts::Any;
    bool scansFromFirst = false;     // whatever channel a program wants to start with
    bool alwaysScans = false;        // without any enabled channel, the first one is scanned
    uint32_t sectionStep = 1;        // the length of a section is a multiple of this
    ErrorCode otherCycles = Success; // the answer to a record cycle count other than 1, when it is not taken
    InputTriggers triggers = {};
};

#endif
