// How long a ring of samples is when the program leaves that to the driver: all sections of a finite
// acquisition, or about a second of an endless one, and that several times over.
#ifndef RING_SIZE_H
#define RING_SIZE_H

#include <stdint.h>

// What the program has set.
struct RingDemand {
    uint64_t channels;      // never 0
    uint64_t sectionLength; // scans, never 0
    uint64_t sections;      // of a record; 0: without end
    uint64_t cycles;        // records; 0: without end
    uint64_t samplesPerSecond;
    bool hasStopTrigger;

    uint64_t section() const { return channels * sectionLength; }
    // How many times so many samples it takes to last for these seconds, within limits.
    uint64_t timesFor(uint64_t seconds, uint64_t samples, uint64_t least, uint64_t most) const;
};

// How many times a ring holds the samples of a record, or those of about a second.
using RingRepeats = uint64_t (*)(const RingDemand& demand, uint64_t samples);
constexpr uint64_t kMostRepeats = 1024;

uint64_t repeatNever(const RingDemand& demand, uint64_t samples);
// At least twice and until a second fits, unless there is one cycle.
uint64_t repeatForASecond(const RingDemand& demand, uint64_t samples);
// Until a second fits, but not more often than there are cycles. One section is read while the next one
// comes.
uint64_t repeatUpToCycles(const RingDemand& demand, uint64_t samples);

constexpr uint64_t kLeastRingSamples = 4096;

struct RingSizing {
    uint32_t mostSamples; // of an endless acquisition, before the repeats
    RingRepeats repeats;
    uint64_t leastSamples = kLeastRingSamples; // of an endless run, as far as whole sections reach
    uint32_t leastSections = 2;                // also when these are more samples
    uint32_t halvedAbove = 10;                 // see `lowered`
};

// The samples to try first, with `attempt` 0, and then each time that memory was short; at last 0.
uint64_t ringSize(const RingDemand& demand, const RingSizing& sizing, uint32_t attempt);

// The steps of `ringSize`, for a family that takes them in its own way.
uint64_t sectionsOfASecond(const RingDemand& demand, const RingSizing& sizing);
// A large factor is halved, a small one becomes less by 1.
uint64_t lowered(uint64_t factor, const RingSizing& sizing);
// The largest number in place of a product that does not fit.
uint64_t boundedProduct(uint64_t left, uint64_t right);

#endif
