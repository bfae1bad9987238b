// What a driver says of its card's analog inputs: one `constexpr AiSpec` for each kind of card, laid out
// like the card's data sheet. `AiModule` does the rest, and has hooks for what only one family does.
#ifndef AI_SPEC_H
#define AI_SPEC_H

#include <bit>
#include <optional>
#include <span>

#include "drivers/common/clocked/buffered_input_spec.h"
#include "drivers/common/device/bounds.h"
#include "user/zelutil.h"

// A setting that every channel has. The kernel driver keeps the settings in the shared block, a byte for
// each channel.
struct ChannelSetting {
    uint32_t bytes = 0;    // their offset; 0: the card does not have this setting
    uint32_t accepted = 0; // the values that a program may write, a bit for each
    bool internal = false; // no property shows it
};

// The values that a setting takes, as in `.accepted = values(IepeOff, IepeOn)`.
constexpr uint32_t values(auto... numbers)
{
    return ((1u << numbers) | ...);
}

// Inputs 0 and 1, 2 and 3, ... can each form one differential channel, and then have the same connection.
// What a program hears when it writes several wrong values depends on the order of the tests.
enum class Pairs {
    None,
    ValuesTestedFirst, // every value first, then every pair
    TestedOneByOne,    // the first value of a pair, then the pair
    Untested,          // the second value of a pair does not count
};

// A calibrated card keeps two codes for each channel: what its converter makes of two reference values in the
// channel's range.
struct CalibrationReference {
    uint32_t gain; // of the range
    double span;   // from the first value to the second one
    double first;
};

struct CalibrationLayout {
    uint32_t codes = 0;    // the pairs of codes in the shared block; 0: the card has none
    uint32_t codeSize = 0; // bytes
    uint32_t shift = 0;    // to the place of the code in a sample
    std::span<const CalibrationReference> references = {};
};

// Without one for the range, the values are 0 and the range's end.
CalibrationReference referenceOf(const VRG_INFO& range, std::span<const CalibrationReference> references);

// Registers that hold the latest sample of each channel. With a `BufferedInputSpec::sampleSize` of 2 it is
// the upper half of its register.
struct SampleRegisters {
    uint32_t page = 0; // of the register window
    uint32_t first = 0;
    uint32_t step = 0; // from one channel to the next; 0: samples come by request
};

// Values as a card's comparators take them.
struct CodeScale {
    double codeAtZero = 0; // with a half more, codes are rounded, not cut
    double codesPerUnit = 0;
    uint32_t highestCode = 0;

    uint32_t codeOf(double value) const
    {
        return uint32_t(std::max(0.0, std::min<double>(codeAtZero + value * codesPerUnit, highestCode)));
    }
    // What the code of a value stands for.
    double quantized(double value) const
    {
        return codesPerUnit == 0 ? value : (codeOf(value) - codeAtZero) / codesPerUnit;
    }
};

enum class ReadBack {
    AsWritten,
    AsCoded,
    InForce, // what the kernel driver got last
};

// The level of an analog trigger, or its hysteresis. Offsets count from the start of a trigger's settings.
struct ComparatorSetting {
    uint32_t value = 0; // 64-bit floating point; 0: the triggers do not have this setting
    uint32_t code = 0;  // 0: the driver leaves it alone
    std::optional<Bounds> bounds = {};
    bool boundsOnlyWarn = false; // the card gets the value as it was written
    CodeScale scale = {};
    // Bits of the code, where the comparators look at the converters' codes. The channels are sources then,
    // and set the scale: a hysteresis is a part of their range. For other sources the scale above counts or,
    // without one, that of the first channel.
    uint32_t bits = 0;
    ReadBack readBack = ReadBack::AsWritten;
};

// A hysteresis of which the comparators take so many bits.
constexpr ComparatorSetting codedHysteresis(uint32_t bits)
{
    return {.value = 32,
            .code = 20,
            .bounds = Bounds{0, 0.0039},
            .boundsOnlyWarn = true,
            .bits = bits,
            .readBack = ReadBack::AsCoded};
}

struct AiSpec {
    uint32_t channels; // inputs of the card: a power of two, up to `kMaxChannels`
    Pairs pairs = Pairs::None;

    std::span<const VRG_INFO> ranges;
    CalibrationLayout calibration = {};
    std::optional<Bounds> filters = {}; // Hz: the two low-pass filters of a channel

    uint32_t codeMask; // what of a raw sample is the code
    uint32_t codeBits; // the codes of a range run from 0 to 2^codeBits
    SampleRegisters sampleRegisters = {};
    bool readsWhileRunning = false; // clocked acquisition leaves instant reads alone

    // Fields of the shared block
    uint32_t channelCount; // channels that can be read: a differential pair counts once
    ChannelSetting connection = {};
    ChannelSetting gain = {};
    ChannelSetting coupling = {};
    ChannelSetting impedance = {};
    ChannelSetting bandwidth = {};
    ChannelSetting iepe = {};

    ComparatorSetting triggerLevel = {};
    ComparatorSetting triggerHysteresis = {};
};

constexpr bool isWithinLimits(const AiSpec& spec)
{
    return std::has_single_bit(spec.channels) && spec.channels <= kMaxChannels;
}

#endif
