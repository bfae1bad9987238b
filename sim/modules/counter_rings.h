// The rings of buffered counters, as the kernel driver works them: it writes a sample at each pulse of the
// sample clock, or plays one pulse after the other. A family lists this module after its counters.
#ifndef ZELK_SIM_COUNTER_RINGS_H
#define ZELK_SIM_COUNTER_RINGS_H

#include "sim/modules/counters.h"

namespace sim {

class ZEL_EXPORT CounterRings : public Module {
public:
    CounterRings(Card& card, const CounterRingsModel& model);

    // Gives all counters one sample clock. Those that have no source for it are sampled at each pulse of
    // their own input.
    void connectSampleClock(double frequency);
    // The pulses that a counter has played since it was asked last.
    std::vector<PulseWidth> takePlayed(uint32_t counter);

    void powerUp() override;
    void unmapped(const void* address, size_t length) override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    const MemoryFile* fileAt(uint64_t offset) const override;
    void tick() override;
    void joinBench() override { connectSampleClock(kBenchPulses.frequency); }

private:
    // Words of a ring's record, from its length on
    enum Word : uint32_t { Length, Written, Read, Wrapped };

    struct Ring {
        std::unique_ptr<MemoryFile> file; // when the memory is the kernel driver's
        uint32_t* words = nullptr;
        CounterCapability mode = CapNone;
        double time = 0;      // up to which the work is done
        uint64_t samples = 0; // since the start
        // Times of samples are reckoned from the last change of their rate: added up, they would drift.
        struct {
            double rate = 0;
            double since = 0;
            uint64_t samplesBefore = 0;
        } pace;
        std::vector<PulseWidth> played;
    };

    uint32_t parameter(uint32_t list, uint32_t counter) const;
    uint32_t at(uint32_t counter, uint32_t field) const { return field + counter * m_model.recordSize; }
    uint32_t get(uint32_t counter, Word word) const;
    void set(uint32_t counter, Word word, uint32_t value);
    ControlState state(uint32_t counter) const;
    void setState(uint32_t counter, ControlState state);

    int attach(const Request& request);
    int start(bool once);
    void stop(uint32_t counter);
    void free(uint32_t counter);

    void sampleUntil(uint32_t counter, double time);
    void store(uint32_t counter, std::initializer_list<uint32_t> sample);
    void playUntil(uint32_t counter, double time);
    void finishSample(uint32_t counter, uint32_t words, EventId atSectionEnd);

    Card& m_card;
    const CounterRingsModel& m_model;
    Counters& m_counters;
    std::vector<Ring> m_rings;
    double m_sampleClock = 0;
    bool m_once = false; // the run ends with the rings
};

} // namespace sim

#endif
