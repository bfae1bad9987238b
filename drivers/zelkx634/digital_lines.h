// The digital input and the two digital outputs of the KX-634.
#ifndef KX634_DIGITAL_LINES_H
#define KX634_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr DoublingTimes
    kDigitalBlockTimes({.unit = 250e-6, .shortest = 0.016, .longest = 131.072, .zeroIsNone = true});

constexpr EventRow kOwnDigitalEvents[] = {{EvtDiintChannel000, 4}};

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtBufferedAiDataReady, 0},     {EvtBufferedAiOverrun, 1}, {EvtBufferedAiStopped, 2},
    {EvtBufferedAiCacheOverflow, 3}, {EvtPropertyChanged, 5},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .channelsOfPort = 1, .registers = 0x258, .inversion = {21097, 1}},
    .outputs = {.ports = 1, .highestBit = 1, .registers = 0x2D8, .copy = 21098},
    .filter = {.masks = {21096, 1}, .blockTime = {21092, 4}, .scale = &kDigitalBlockTimes},
    .edges = {.accepted = kAnyEdges, .rising = {21099, 1}, .falling = {21100, 1}},
    .events = {21104, kOwnDigitalEvents, kOtherDigitalEvents, {.first = 21103, .size = 1, .ports = 1}},
};

#endif
