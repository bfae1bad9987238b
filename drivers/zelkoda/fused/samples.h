// Moving samples between the scans of a fused module and those of one child, which has some of their columns.
#ifndef KODA_FUSED_SAMPLES_H
#define KODA_FUSED_SAMPLES_H

#include <stddef.h>
#include <stdint.h>

namespace KodaFused {

// Scans in memory, from one of their columns on.
struct Scans {
    Scans(void* data, uint32_t sampleSize, uint32_t width = 0, uint32_t column = 0)
        : data(static_cast<uint8_t*>(data) + size_t(column) * sampleSize)
        , sampleSize(sampleSize)
        , step(size_t(width) * sampleSize)
    {
    }

    uint8_t* data;
    size_t sampleSize;
    size_t step; // from one scan to the next
};

// Samples that get wider are filled up with zeros, those that get narrower keep their low bits.
void copyColumns(Scans from, Scans to, uint32_t columns, uint32_t scans);

} // namespace KodaFused

#endif
