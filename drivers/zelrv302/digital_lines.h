// The eight digital inputs and eight digital outputs of the RV-302 and the RV-318.
#ifndef RV302_DIGITAL_LINES_H
#define RV302_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr EventRow kDigitalEvents[] = {{EvtDiintChannel000, 4, 8}, {EvtDiPmintPort000, 12}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .inversion = {0x60B0, 1}},
    .outputs = {.ports = 1},
    .filter = {.masks = {0x60B1, 1}, .blockTime = {0x60B2, 1}, .scale = &kTimesFrom20},
    .edges = {.accepted = kAnyEdges, .rising = {0x60B4, 1}, .falling = {0x60B5, 1}},
    .pattern = {.masks = {0x60B6, 1}, .values = {0x60B7, 1}},
    .events = {.words = 0x6140, .own = kDigitalEvents, .snapshots = {.first = 0x60BA, .size = 3, .ports = 1}},
    .modeFirst = true,
};

#endif
