// What a driver says of its card's analog outputs: one `constexpr AoSpec` for each kind of card. `AoModule`
// does the rest.
#ifndef AO_SPEC_H
#define AO_SPEC_H

#include <span>

#include "user/zelutil.h"

constexpr uint32_t kMaxOutputs = 32;

// The range is scaled by a voltage from outside.
constexpr bool isExternal(ValueRange range)
{
    return range == V_ExternalRefUnipolar || range == V_ExternalRefBipolar;
}

// The registers that take the samples of instant output.
struct OutputRegisters {
    uint32_t first = 0; // 0: a request carries the samples
    uint32_t step = 0;
    bool upperHalf = false;  // they are 16 bits wide and take that half of a sample
    uint32_t unusedBits = 0; // must be written as 0
};

// Whose map a program gets, or replaces, when it names a channel that the card does not have.
enum class WrongChannel {
    Refused,
    MeansLast, // with a warning, as the next one
    WrapsAround,
};

struct AoSpec {
    uint32_t channels; // up to `kMaxOutputs`
    uint32_t highestCode;
    uint32_t codeShift = 0; // the bit of a sample where its code begins
    uint32_t sampleSize = 4;
    OutputRegisters registers = {};

    std::span<const VRG_INFO> ranges;
    uint32_t gains;    // in the shared block: each channel's range, as its gain code
    uint32_t gainSize; // bytes
    // Where it has the voltages at the inputs for an external reference, as programs have told them:
    // unipolar, bipolar, and one for each channel, in 64-bit floating point. 0: the card has no such input.
    uint32_t references = 0;

    WrongChannel getMap;
    WrongChannel setMap = WrongChannel::Refused;
};

constexpr bool isWithinLimits(const AoSpec& spec)
{
    return spec.channels <= kMaxOutputs;
}

#endif
