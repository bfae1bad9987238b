// The eight digital inputs and eight digital outputs of the RV-343-CE.
#ifndef RV343_DIGITAL_LINES_H
#define RV343_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr EventRow kDigitalEvents[] = {{EvtDiintChannel000, 0, 8}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .inversion = {28, 1}},
    .outputs = {.ports = 1, .initialStates = {121, 1}},
    .edges = {.accepted = kOneOrNoEdge, .rising = {29, 1}, .falling = {30, 1}},
    .events = {.words = 124, .own = kDigitalEvents, .snapshots = {.first = 33, .size = 3, .ports = 1}},
    .modeFirst = true,
};

#endif
