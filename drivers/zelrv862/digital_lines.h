// The four digital inputs and four digital outputs of the RV-862.
#ifndef RV862_DIGITAL_LINES_H
#define RV862_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr DoublingTimes
    kDigitalBlockTimes({.unit = 125e-6, .shortest = 0.016, .longest = 131.072, .zeroIsNone = true});

constexpr EventRow kDigitalEvents[] = {{EvtDiintChannel000, 9, 4}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .channelsOfPort = 4, .inversion = {0x71B5, 1}},
    .outputs = {.ports = 1, .highestBit = 3},
    .filter = {.masks = {0x71B4, 1}, .blockTime = {0x71B0, 4}, .scale = &kDigitalBlockTimes},
    .edges = {.accepted = kOneOrBothEdges, .rising = {0x71B7, 1}, .falling = {0x71B8, 1}},
    .events = {.words = 0x7264, .own = kDigitalEvents, .snapshots = {.first = 0x71BB, .size = 3, .ports = 1}},
    .modeFirst = true,
};

#endif
