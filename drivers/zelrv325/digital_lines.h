// The 16 digital inputs and 16 digital outputs of the RV-325-CE. The first line of each port has an
// interrupt.
#ifndef RV325_DIGITAL_LINES_H
#define RV325_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr EventRow kDigitalEvents[] = {
    {.id = EvtDiintChannel000, .word = 0, .count = 2, .idStep = kPortWidth}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 2, .inversion = {28, 2}},
    .outputs = {.ports = 2, .initialStates = {62, 2}},
    .edges = {.accepted = kOneOrNoEdge, .rising = {30, 2}, .falling = {32, 2}, .gates = {34, 2}},
    .events = {.words = 116, .own = kDigitalEvents, .snapshots = {.first = 38, .size = 4, .ports = 2}},
    .modeFirst = true,
};

#endif
