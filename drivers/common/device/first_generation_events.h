// The pending words of the multifunction cards of the first generation. Their digital module and their
// counters both read and clear all of them.
#ifndef FIRST_GENERATION_EVENTS_H
#define FIRST_GENERATION_EVENTS_H

#include "drivers/common/device/event_set.h"

constexpr EventRow kFirstGenerationEvents[] = {
    {EvtPropertyChanged, 0},
    {EvtBufferedAiDataReady, 1},
    {EvtBufferedAiOverrun, 2},
    {EvtBufferedAiStopped, 3},
    {EvtBufferedAiCacheOverflow, 4},
    {EvtBufferedAoDataTransmitted, 5},
    {EvtBufferedAoUnderrun, 6},
    {EvtBufferedAoTransStopped, 7},
    {EvtBufferedAoStopped, 8},
    {EvtBufferedAoCacheEmptied, 9},
    {.id = EvtDiintChannel000, .word = 10, .count = 3, .idStep = 8, .wordStep = 3},
    {.id = EvtDiCosintPort000, .word = 11, .count = 3, .wordStep = 3},
    {.id = EvtDiPmintPort000, .word = 12, .count = 3, .wordStep = 3},
    {EvtCntOneShot0, 19, 2},
    {EvtCntTimer0, 21, 2},
};

#endif
