// What a plug-in says of counters that a clock samples into a ring each.
#ifndef BUFFERED_COUNTERS_SPEC_H
#define BUFFERED_COUNTERS_SPEC_H

#include "drivers/common/counter/counter_setting.h"

// The parameters that are sent as one block. It begins with the first counter, their count and their mask;
// these lists follow, with a word for each counter.
struct CounterParameterLayout {
    uint32_t size;
    uint32_t modes;
    uint32_t clockSources;
    uint32_t sectionLengths;
    uint32_t sectionCounts;
    uint32_t ringLengths;
};

// What the kernel driver tells of one counter's ring. Lengths and positions count words.
struct CounterRingLayout {
    uint32_t size;
    uint32_t state;
    uint32_t length;
    uint32_t written;
    uint32_t read;
    uint32_t wrapped; // the writer has gone round the end, and the reader not yet
    uint32_t overrunOffset;
    uint32_t overrunCount;
};

struct BufferedCountersSpec {
    CounterParameterLayout layout;
    CounterRingLayout ring;

    // In the shared block
    uint32_t parameters; // as they were sent last
    uint32_t rings;
    uint32_t busy; // not 0 while another function has counter 0
    uint32_t busyStep;

    WordRule mode;
    WordRule clockSource;
    uint32_t sectionLength; // when the program has set none
    uint32_t largestRing;   // in bytes
};

#endif
