// What a driver says of its card's analog inputs: one `constexpr AiSpec` for each kind of card, laid out
// like the card's data sheet. `AiModule` does the rest.
#ifndef AI_SPEC_H
#define AI_SPEC_H

#include <span>

#include "user/zelutil.h"

// A setting that every channel has. The kernel driver keeps the settings in the shared block, a byte for
// each channel.
struct ChannelSetting {
    uint32_t bytes = 0;        // their offset; 0: the card does not have this setting
    uint32_t accepted = 0;     // the values that a program may write, a bit for each
    uint32_t settlingTime = 0; // microseconds for channels that get another value than 0
    bool internal = false;     // no property shows it
};

// The values that a setting takes, as in `.accepted = values(IepeOff, IepeOn)`.
constexpr uint32_t values(auto... numbers)
{
    return ((1u << numbers) | ...);
}

// Two channels that form a differential one have the same connection. What a program hears when it writes
// several wrong values depends on the order of the tests.
enum class PairTest {
    ValuesFirst, // every value first, then every pair
    PairByPair,  // the first value of a pair, then the pair
    None,        // the second value of a pair does not count
};

// A calibrated card keeps two codes for each channel: what its converter makes of two reference values in the
// channel's range.
struct CalibrationReference {
    uint32_t gain; // of the range
    double span;   // from the first value to the second one
    double first;
};

struct CalibrationLayout {
    uint32_t codes = 0; // the pairs of codes in the shared block; 0: the card has none
    uint32_t codeSize = 4;
    uint32_t shift = 0;  // to the place of the code in a sample
    bool byGain = false; // pairs for the gain codes, not for the channels; current ranges have that of gain 0
    bool byExcitation = false; // after the pairs of all channels come those for channels with `iepe`
    std::span<const CalibrationReference> references =
        {}; // without them, the values are 0 and the range's end
};

// Low-pass filters that a channel can have. Any frequency that a program asks for selects one.
struct FilterFrequencies {
    double low = 0; // Hz; 0: the card's filters are fixed
    double high = 0;
};

// What cards with excitation return for a channel whose sensor is shorted or open. Only the plug-in writes
// these fields of the shared block, and all but the return types are 64-bit floating point.
struct BurnoutLayout {
    uint32_t returnTypes = 0; // 0: the card does not watch its sensors
    uint32_t openValues = 0;
    uint32_t shortedValues = 0; // 0: a shorted sensor is not told from an open one
    uint32_t lastValues = 0;
};

// What the default map of a range looks like.
enum class MapShape {
    Line,          // from the low to the high end of the range
    LineOrCurrent, // the current ranges measure +-10 V at 2 mA per volt and start at 0 or 4 mA
    FlatEnds,      // a line, but the lowest and highest code of 24 bits stand for the ends of the range
};

// Registers that hold the latest sample of each channel; one of 16 bits stands in the upper half.
struct SampleRegisters {
    uint32_t page = 0; // of the register window
    uint32_t first = 0;
    uint32_t step = 0; // from one channel to the next; 0: samples come by request
};

// Cards that sample their inputs all the time, for instant reads: fields of the shared block that tell how.
// Only the plug-in writes them.
struct AutoConvertLayout {
    uint32_t rate = 0; // 64-bit floating point, samples a second; 0: the card has none of this
    uint32_t divider = 0;
    uint32_t clockSource = 0; // the one that programs choose for clocked acquisition
    uint32_t start = 0;       // channels
    uint32_t count = 0;
    uint32_t mask = 0; // of these channels, which then do not go on from the last one to the first
};

struct AiSpec {
    uint32_t channels;   // inputs of the card, a power of two
    bool paired = false; // inputs 0 and 1, 2 and 3, ... can each form one differential channel
    PairTest pairTest = PairTest::ValuesFirst;

    std::span<const VRG_INFO> ranges;
    uint32_t rangeTypes =
        0; // where the plug-in keeps the `ValueRange` of each channel: the ranges share codes
    std::span<const RTD_INFO> thermometers = {}; // what the ranges mean when they are resistance thermometers
    MapShape map = MapShape::Line;
    bool currentFromZero = false; // inputs below 0 read as 0 in `mA_0To20`
    CalibrationLayout calibration = {};
    FilterFrequencies filters = {};

    uint32_t sampleSize = 4;        // bytes of a raw sample
    uint32_t codeMask = 0xFFFFFFFF; // what of it is the code
    uint32_t codeBits = 32;         // the codes of a range run from 0 to 2^codeBits
    SampleRegisters sampleRegisters = {};
    bool readsWhileRunning = false; // clocked acquisition leaves instant reads alone

    // The answer to a program that writes the channel count or order; with this one, the database answers
    // for both.
    ErrorCode countWritten = ErrorPropNotSpted;
    bool logicalMaps = false; // scaling maps go by logical channel numbers, not by physical ones

    // Fields of the shared block.
    uint32_t channelCount; // channels that can be read: a differential pair counts once
    ChannelSetting connection = {};
    ChannelSetting gain = {};
    ChannelSetting coupling = {};
    ChannelSetting impedance = {};
    ChannelSetting bandwidth = {};
    ChannelSetting iepe = {};
    AutoConvertLayout autoConvert = {};
    BurnoutLayout burnout = {};
};

#endif
