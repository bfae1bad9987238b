// The 32 digital lines of the NM-527, in four ports that are inputs or outputs.
#ifndef NM527_DIGITAL_LINES_H
#define NM527_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr FourTimes kDigitalBlockTimes(1.31072);

constexpr EventRow kOwnDigitalEvents[] = {{EvtDiintChannel000, 4, 32}, {EvtDiPmintPort000, 36, 4}};

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtBufferedAiDataReady, 0},     {EvtBufferedAiOverrun, 1}, {EvtBufferedAiStopped, 2},
    {EvtBufferedAiCacheOverflow, 3}, {EvtPropertyChanged, 40},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 4, .registers = 0x354, .inversion = {0xB17C, 4}},
    .outputs = {.ports = 4, .registers = 0x454, .copy = 0xB180},
    .directions = {{0xB178, 4}, asWholePort},
    .filter = {.masks = {0xB188, 4}, .blockTime = {0xB184, 4}, .timeCount = 4, .scale = &kDigitalBlockTimes},
    .edges = {.accepted = kAnyEdges, .rising = {0xB18C, 4}, .falling = {0xB190, 4}},
    .pattern = {.masks = {0xB270, 4}, .values = {0xB274, 4}},
    .events = {0xB278, kOwnDigitalEvents, kOtherDigitalEvents, {.first = 0xB196, .size = 6, .ports = 4}},
};

#endif
