// A ring that a program fills while the kernel driver plays it, as their positions tell.
#ifndef PLAYED_RING_H
#define PLAYED_RING_H

#include <stdint.h>

// The flag must be read first: the kernel driver clears it after `played` has passed the ring's end, and a
// clear flag with an older position would make the whole ring look free.
struct PlayedRing {
    bool wrapped; // `filled` has passed the ring's end, and `played` not yet
    uint32_t played;
    uint32_t filled;
    uint32_t length;

    // What the program can write without touching anything that is still to be played.
    uint32_t room() const
    {
        if (played < filled) {
            return played + length - filled;
        }
        return wrapped ? played - filled : length;
    }

    // What was played before the program had written it.
    uint32_t missed() const { return !wrapped && played > filled ? played - filled : 0; }
};

#endif
