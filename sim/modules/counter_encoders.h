// Counters that also follow an encoder up and down: with an index pulse, snapshots, and values to compare
// with. Pulses at an input turn its encoder forwards, a period each.
#ifndef ZELK_SIM_COUNTER_ENCODERS_H
#define ZELK_SIM_COUNTER_ENCODERS_H

#include <deque>

#include "sim/modules/counters.h"

namespace sim {

struct EncoderModel {
    uint32_t snapshots; // in the block: the counts at each index, then at a pattern of the digital inputs
    uint32_t events;    // the words of matches, table ends, indexes and that pattern
};

class ZEL_EXPORT EncoderCounters : public Counters {
public:
    EncoderCounters(Card& card, const CounterModel& model, const EncoderModel& encoders);

    void turn(uint32_t counter, int32_t periods);
    void passIndex(uint32_t counter);

    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    void tick() override;
    void begin(uint32_t counter, CounterCapability function) override;
    uint32_t valueAt(uint32_t counter, double seconds) const override;

private:
    struct Interval {
        uint32_t next;
        uint32_t increment;
        uint32_t count; // all ones: without an end
    };

    struct Encoder {
        uint32_t position = 0;
        uint64_t pulsesTaken = 0; // of the input
        uint32_t indexResets = 0;
        std::deque<Interval> toMatch;
    };

    void resetValue(uint32_t counter) override;
    bool followsEncoder(uint32_t counter) const;
    uint32_t stepsPerPeriod(uint32_t counter) const;
    void move(uint32_t counter, int64_t periods);
    void match(uint32_t counter);
    void takeSnapshot(EventId source, uint32_t record);
    int setCompareValues(const Request& request);

    const EncoderModel& m_encoderModel;
    std::vector<Encoder> m_encoders;
    std::set<EventId> m_snapshotSources;
};

} // namespace sim

#endif
