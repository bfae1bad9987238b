#include "drivers/zelkoda/fused/samples.h"

#include <string.h>

#include <algorithm>

namespace KodaFused {

namespace {

// In steps of a size that the compiler knows: a call of `memcpy` would cost more than a short row.
template <size_t step>
void copyRows(Scans from, Scans to, size_t bytes, uint32_t scans)
{
    for (; scans != 0; scans--, from.data += from.step, to.data += to.step) {
        for (size_t at = 0; at < bytes; at += step) {
            memcpy(to.data + at, from.data + at, step);
        }
    }
}

void convertRows(Scans from, Scans to, uint32_t columns, uint32_t scans)
{
    for (; scans != 0; scans--, from.data += from.step, to.data += to.step) {
        memset(to.data, 0, columns * to.sampleSize);
        for (uint32_t column = 0; column < columns; column++) {
            memcpy(to.data + column * to.sampleSize, from.data + column * from.sampleSize,
                   std::min(from.sampleSize, to.sampleSize));
        }
    }
}

} // namespace

void copyColumns(Scans from, Scans to, uint32_t columns, uint32_t scans)
{
    const size_t bytes = columns * from.sampleSize;
    if (from.sampleSize != to.sampleSize) {
        convertRows(from, to, columns, scans);
    } else if (bytes % 32 == 0) {
        copyRows<32>(from, to, bytes, scans);
    } else if (bytes % 8 == 0) {
        copyRows<8>(from, to, bytes, scans);
    } else {
        copyRows<1>(from, to, bytes, scans);
    }
}

} // namespace KodaFused
