// The digital input and the two digital outputs of the KX-621.
#ifndef KX621_DIGITAL_LINES_H
#define KX621_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr EventRow kOwnDigitalEvents[] = {{EvtDiintChannel000, 5}};

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtPropertyChanged, 0},   {EvtBufferedAiDataReady, 1},     {EvtBufferedAiOverrun, 2},
    {EvtBufferedAiStopped, 3}, {EvtBufferedAiCacheOverflow, 4},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .channelsOfPort = 1, .registers = 0x300, .inversion = {0x518C, 1}},
    .outputs = {.ports = 1, .highestBit = 1, .registers = 0x304, .copy = 0x518D},
    .filter = {.masks = {0x518F, 1}, .blockTime = {0x5190, 4}, .scale = &kThousandths},
    .edges = {.accepted = kOneOrBothEdges, .codes = {0x518E, 1}},
    .events = {0x5198, kOwnDigitalEvents, kOtherDigitalEvents, {.first = 0x5196, .size = 1, .ports = 1}},
};

#endif
