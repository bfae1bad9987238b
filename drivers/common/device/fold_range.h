// The rule by which modules read ports and counters that do not exist.
#ifndef FOLD_RANGE_H
#define FOLD_RANGE_H

#include "zelkctrl.h"

// Brings `count` items from `first` on within the `existing` ones, with a warning when that changes anything.
// Item i of the range is `(first + i) % existing`.
inline ErrorCode foldRange(uint32_t& first, uint32_t& count, uint32_t existing)
{
    if (existing == 0) {
        return ErrorFuncNotSpted;
    }
    if (first < existing && count <= existing) {
        return Success;
    }
    first %= existing;
    count = count < existing ? count : existing;
    return WarningParamOutOfRange;
}

#endif
