// Simulated remote modules with counters.
#ifndef ZELK_SIM_ETHERCAT_COUNTERS_H
#define ZELK_SIM_ETHERCAT_COUNTERS_H

#include "sim/ethercat/slave.h"

namespace sim::ethercat {

// Two up/down counters. As encoder inputs they count the four edges of each period, else one for each.
class ZEL_EXPORT UpDownCounters : public Slave {
public:
    explicit UpDownCounters(const Place& place);

    // Periods a second from now on, backwards when negative.
    void feed(uint32_t counter, double frequency);
    void pulseIndex(uint32_t counter);
    // The module never tells that a request for a preset has ended.
    void hangInPreset();

    void joinBench() override;

private:
    struct Counter {
        double frequency = 0;
        double count = 0;
        bool presetDone = false;
    };

    void catchUp() override;
    void fillInputs(Memory& image) override;
    void outputsChanged() override;
    double filteredFrequency(uint32_t counter) const;

    Counter m_counters[2];
    uint64_t m_countedUntil;
    bool m_hangs = false;
};

// One input for an absolute encoder, with a latch and two comparators.
class ZEL_EXPORT EncoderInput : public Slave {
public:
    explicit EncoderInput(const Place& place);

    // The word that the encoder sends, in whatever code it has, and the errors of its link: 1 data, 2 frame,
    // 4 power.
    void send(uint32_t word, uint8_t errors = 0);
    void setLatchInput(bool level);
    // The level at a comparator's terminal. It is active from the compare value on.
    bool comparatorOutput(uint32_t comparator) const;

    void joinBench() override;

private:
    void fillInputs(Memory& image) override;
    uint32_t position() const;
    bool hasReached(uint32_t comparator) const;

    bool m_onBench = false;
    uint32_t m_word = 0;
    uint8_t m_errors = 0;
    bool m_latchLevel = false;
    uint32_t m_latched = 0;
};

} // namespace sim::ethercat

#endif
