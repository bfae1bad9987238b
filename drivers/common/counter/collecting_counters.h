// The counters of the PCI cards and of the digital cards of revision B. A register shows the period of a
// signal; beside it the kernel driver collects pulses over a time, which is more exact for a fast one.
#ifndef COLLECTING_COUNTERS_H
#define COLLECTING_COUNTERS_H

#include <optional>

#include "drivers/common/counter/counter_module.h"

namespace collecting {

constexpr uint32_t kRegisterStep = 0x80;

constexpr uint32_t kAllFunctions =
    functions(CapEventCounter, CapOneShot, CapTimerPulse, CapFreqMeter, CapPwMeter, CapPwModulator);

constexpr WordRule kMethod = oneOf<FmAutomatic, FmCountOverTime, FmPeriod>;

constexpr Conversion kCollectionPeriod = {
    .lowest = {0, 0},
    .highest = {4294967295.0, 0xFFFFFFFF},
    .toCode = [](double period) { return period; },
    .toValue = [](double code) { return code; },
};

constexpr Conversion kTimeUp = {
    .lowest = {0, 0},
    .highest = {107, 107'000},
    .toCode = [](double seconds) { return seconds * 1000; },
    .toValue = [](double milliseconds) { return milliseconds / 1000; },
};

// Each phase is a tick of 40 MHz longer than its half of the code says.
constexpr Conversion kTimerFrequency = {
    .lowest = {0.1, 399'999'998},
    .highest = {10e6, 2},
    .toCode = [](double hertz) { return 40e6 / hertz - 1.5; },
    .toValue = [](double code) { return std::clamp(40e6 / (code + 2), 0.1, 10e6); },
    .inHalves = true,
};

constexpr Conversion kPulseTime = {
    .lowest = {1e-7, 3},
    .highest = {1, 39'999'999},
    .toCode = [](double seconds) { return seconds / 2.5e-8 - 1; },
    .toValue = [](double code) { return (code + 1) * 2.5e-8; },
};

template <SignalDrop... further>
constexpr WordRule oneShotClock = oneOf<SignalOnboardClock0, SignalOnboardClock0 + 1, SignalOnboardClock0 + 2,
                                        SignalOnboardClock0 + 3, SignalCounterClock0, further...>;

} // namespace collecting

struct MeasurementSpec {
    uint32_t periodRegister;   // of counter 0. For pulse widths it holds the high time, the next the low one
    uint32_t collection;       // in the block: the pulses that counter 0 has collected, then their time
    uint32_t missingTicks = 0; // by which the registers fall short of a pulse width
    bool noticesSilence = false; // after a collection without a pulse, the period is one of the past
};

class CollectingCounters : public CounterModule {
public:
    CollectingCounters(DeviceModule& device, const CounterSpec& spec, const MeasurementSpec& measurement);

    ErrorCode FmRead(uint32_t first, uint32_t count, double* hertz) override;
    ErrorCode PiRead(uint32_t first, uint32_t count, double* high, double* low) override;

protected:
    static constexpr double kClock = 40e6;

    // A signal's frequency in both ways.
    struct Measurement {
        double byPeriod;
        std::optional<double> byCollection; // none before the first one has ended
    };

    // Hooks
    virtual Measurement measure(uint32_t counter) const;
    virtual double fastFrequency(const Measurement& measured) const; // of a signal above 20 kHz
    virtual PulseWidth pulseWidth(uint32_t counter) const;

    uint64_t collectedPulses(uint32_t counter) const;

    const MeasurementSpec& m_measurement;

private:
    double frequency(uint32_t counter) const;
};

#endif
