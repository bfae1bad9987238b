// The counters of a simulated card. They count and measure the pulses at their inputs, and make pulses by the
// dividers that the driver has programmed.
//
//     sim::Counters& counters = *card.module<sim::Counters>();
//     counters.connect(0, {.frequency = 1000, .duty = 0.25});
//     kernel.advance(10'000);
//     counters.output(1).pulses;
#ifndef ZELK_SIM_COUNTERS_H
#define ZELK_SIM_COUNTERS_H

#include "sim/card.h"
#include "sim/modules/counter_model.h"

namespace sim {

struct Pulses {
    double frequency = 0; // 0: no signal
    double duty = 0.5;    // the part of a period in which it is high

    double high() const { return frequency == 0 ? 0 : duty / frequency; }
    double low() const { return frequency == 0 ? 0 : (1 - duty) / frequency; }
};

// What every input carries on the bench.
constexpr Pulses kBenchPulses = {.frequency = 1000, .duty = 0.25};

class ZEL_EXPORT Counters : public Module {
public:
    Counters(Card& card, const CounterModel& model);

    uint32_t count() const { return m_model.counters; }

    void connect(uint32_t counter, Pulses signal);
    // The gate is high until it is told otherwise. Its edges also set off one-shots and triggered pulses.
    void setGate(uint32_t counter, bool high);

    struct Output {
        uint64_t pulses; // whole ones since the start
        PulseWidth width;
    };
    Output output(uint32_t counter) const;
    CounterCapability function(uint32_t counter) const; // that it was started for

    void powerUp() override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    void tick() override;
    void joinBench() override;

    // For the rings
    virtual void begin(uint32_t counter, CounterCapability function);
    void end(uint32_t counter) { begin(counter, CapNone); }
    virtual uint32_t valueAt(uint32_t counter, double seconds) const;
    Pulses input(uint32_t counter) const { return m_counters[counter].input; }
    void signal(EventId ofCounter0, uint32_t counter);
    const CounterModel& model() const { return m_model; }

protected:
    virtual void resetValue(uint32_t /*counter*/) {}

    uint32_t setting(PropertyId id, uint32_t counter) const;   // 0 when the card has none such
    uint64_t pulsesAt(uint32_t counter, double seconds) const; // that it has taken or made
    double now() const { return m_card.clock.seconds(); }

    Card& m_card;
    const CounterModel& m_model;

private:
    struct Counter {
        Pulses input;
        bool gate = true;
        CounterCapability function = CapNone;
        double startTime = 0;
        bool waits = false;    // for its trigger
        uint64_t reported = 0; // pulses of a timer, or shots

        // The counter has had `before` pulses up to the time `since`, and has `rate` a second from then on.
        double before = 0;
        double since = 0;
        double rate = 0;
    };

    uint32_t offsetOf(PropertyId id) const; // 0 when the card has no such setting
    void preset(PropertyId id, uint32_t value, uint32_t step = 0);
    int configure(const Request& request);
    int start(const Request& request);
    int reset(const Request& request);

    PulseWidth outputWidth(uint32_t counter) const;
    bool isOpen(uint32_t counter, PropertyId enabled, PropertyId polarity) const;
    double rateOf(uint32_t counter) const;
    void changePace(uint32_t counter);
    bool isTriggerActive(uint32_t counter) const;
    void trigger(uint32_t counter);

    // counter_meters.cpp
    void showRegisters(uint32_t counter);
    Pulses measured(uint32_t counter) const;
    uint32_t ticks(double seconds, uint32_t shortBy = 0) const;
    uint32_t edges(uint32_t counter) const;
    uint32_t firstTime(uint32_t counter) const;
    void collect(uint32_t counter);
    uint32_t measureByRequest(uint32_t counter);
    int read(const Request& request);

    std::vector<Counter> m_counters;
};

} // namespace sim

#endif
