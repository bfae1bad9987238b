// A setting of the counters: a word for each of them, which the kernel driver keeps in the shared block, and
// the rule by which a program's value becomes that word.
#ifndef COUNTER_SETTING_H
#define COUNTER_SETTING_H

#include <variant>

#include "zelkctrl.h"

// For settings that programs write as words: tests the value of one counter, and may change it.
using WordRule = ErrorCode (*)(uint32_t counter, uint32_t& value);

template <auto... accepted>
constexpr WordRule oneOf = [](uint32_t, uint32_t& value) {
    return ((value == uint32_t(accepted)) || ...) ? Success : ErrorPropValueNotSpted;
};

// The counter's own member of a row of signals, or one of the others.
template <SignalDrop ofCounter0, SignalDrop... others>
constexpr WordRule ownOr = [](uint32_t counter, uint32_t& value) {
    return SignalDrop(value) == ofCounter0 + counter ? Success : oneOf<others...>(counter, value);
};

// The values of the other counters are sent untested.
template <uint32_t tested, WordRule rule>
constexpr WordRule onlyAt =
    [](uint32_t counter, uint32_t& value) { return counter == tested ? rule(counter, value) : Success; };

constexpr WordRule kAnyValue = [](uint32_t, uint32_t&) { return Success; };

constexpr WordRule kOnOrOff = [](uint32_t, uint32_t& value) {
    value = value != 0;
    return Success;
};

constexpr WordRule kAtLeastOne = [](uint32_t, uint32_t& value) {
    if (value != 0) {
        return Success;
    }
    value = 1;
    return WarningPropValueOutOfRange;
};

constexpr WordRule kPolarity = oneOf<PolarityInverted, PolarityNormal>;
constexpr WordRule kPulse = oneOf<PositivePulse, NegativePulse>;
constexpr WordRule kOwnClock = ownOr<SignalCounterClock0>;
constexpr WordRule kOwnGateOrNone = ownOr<SignalCounterGate0, SignalNone>;

// For times and frequencies, which programs write as real numbers.
struct Conversion {
    struct Limit {
        double value;
        uint32_t code;
    };

    Limit lowest; // also takes the place of what is no number
    Limit highest;
    double (*toCode)(double value); // between the limits; the fraction is cut off
    double (*toValue)(double code);
    ErrorCode beyondLimits = WarningPropValueOutOfRange; // what such a write answers
    bool correctsCaller = false; // the limit then replaces the value in the caller's buffer
    // The code is split in two, the first half taking what is odd. The first halves of all counters stand
    // before their second ones.
    bool inHalves = false;

    // Changes a value beyond the limits into the limit.
    ErrorCode encode(double& value, uint32_t& code) const;
};

struct CounterSetting {
    PropertyId id;
    uint32_t offset; // of the word of counter 0
    std::variant<WordRule, Conversion> rule;
};

#endif
