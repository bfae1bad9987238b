// The counters of the cards of the first generation: they count events downwards, and measure the two phases
// of a signal with 40 MHz.
#ifndef FIRST_GENERATION_COUNTERS_H
#define FIRST_GENERATION_COUNTERS_H

#include "drivers/common/counter/counter_module.h"

namespace firstGeneration {

constexpr uint32_t kRegisterStep = 0x100;

constexpr uint32_t kAllFunctions = functions(CapPlainCounter, CapEventCounter, CapOneShot, CapTimerPulse,
                                             CapFreqMeter, CapPwMeter, CapPwModulator);

constexpr Conversion kTimerFrequency = {
    .lowest = {0.005, 4'000'000'000},
    .highest = {5e6, 4},
    .toCode = [](double hertz) { return 20e6 / hertz + 0.5; },
    .toValue = [](double divisor) { return divisor == 0 ? 0.005 : std::clamp(20e6 / divisor, 0.005, 5e6); },
};

constexpr Conversion kPulseTime = {
    .lowest = {1e-7, 2},
    .highest = {214.74836475, 0xFFFFFFFF},
    .toCode = [](double seconds) { return seconds / 5e-8 + 0.5; },
    .toValue = [](double ticks) { return ticks * 5e-8; },
};

// The code counts thousandths. Unlike the digital inputs' filter, this one tests a time before rounding it.
class FilterTimes final : public BlockTimeScale {
public:
    Choice choose(double time) const override;
    double timeOf(uint32_t code) const override;
};

constexpr FilterTimes kFilterTimes;

template <SignalDrop... further>
constexpr WordRule ownOrSharedGate = ownOr<SignalCounterGate0, SignalSharedGate0, SignalSharedGate0 + 1,
                                           SignalSharedGate0 + 2, SignalSharedGate0 + 3, further...>;

} // namespace firstGeneration

class FirstGenerationCounters : public CounterModule {
public:
    using CounterModule::CounterModule;

    ErrorCode EcRead(uint32_t first, uint32_t count, uint32_t* values) override;
    ErrorCode FmRead(uint32_t first, uint32_t count, double* hertz) override;
    ErrorCode PiRead(uint32_t first, uint32_t count, double* high, double* low) override;

protected:
    struct Measurement {
        uint32_t status;
        uint32_t edges; // both kinds, within the collection period
        uint32_t high;  // ticks
        uint32_t low;

        bool hasOverflowed() const;
        bool isFast() const; // too fast to be measured by its period
        double frequency() const;
    };

    virtual double frequency(uint32_t counter, const Measurement& measured) const;

private:
    Measurement measure(uint32_t counter) const;
};

#endif
