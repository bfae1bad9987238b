// The digital modules of the modular line.
#ifndef KODA_DIGITAL_LINES_H
#define KODA_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

// KODA-161: 16 inputs and 16 outputs
constexpr EventRow kEvents161[] = {
    {EvtDiintChannel000, 0, 16}, {EvtDiPmintPort000, 16, 2}, {EvtBufferedDiDataReady, 18}};

constexpr DioSpec kLines161 = {
    .inputs = {.ports = 2, .inversion = {56, 2}},
    .outputs = {.ports = 2, .highestBit = 15, .circuitTypes = {290, 2}},
    .filter = {.masks = {58, 2}, .blockTime = {60, 1}, .timeCount = 2, .scale = &kTimesFrom20},
    .edges = {.accepted = kAnyEdges, .rising = {63, 2}, .falling = {65, 2}},
    .pattern = {.masks = {67, 2}, .values = {69, 2}},
    .events = {.words = 29308, .own = kEvents161, .snapshots = {.first = 73, .size = 4, .ports = 2}},
};

// KODA-173: six ports that are inputs or outputs
constexpr DoublingTimes kTimes173({.unit = 20e-6, .shortest = 5120e-6, .longest = 83.9, .roundedTop = true});

constexpr EventRow kEvents173[] = {
    {EvtDiintChannel000, 0, 48}, {EvtDiPmintPort000, 48, 6}, {EvtBufferedDiDataReady, 54}};

constexpr DioSpec kLines173 = {
    .inputs = {.ports = 6, .inversion = {70, 6}},
    .outputs = {.ports = 6, .highestBit = 47},
    .directions = {{64, 6}},
    .filter = {.masks = {76, 6}, .blockTime = {82, 1}, .timeCount = 6, .scale = &kTimes173},
    .edges = {.accepted = kAnyEdges, .rising = {89, 6}, .falling = {95, 6}},
    .pattern = {.masks = {101, 6}, .values = {107, 6}},
    .events = {.words = 30004, .own = kEvents173, .snapshots = {.first = 115, .size = 8, .ports = 6}},
};

// KODA-185: 16 outputs
constexpr DioSpec kLines185 = {
    .outputs = {.ports = 2, .highestBit = 15},
    .modeFirst = true,
};

class KodaLines final : public DioModule {
public:
    using DioModule::DioModule;

private:
    // Nothing else tells the kernel driver of a new inversion, so the answer says whether this did.
    ErrorCode notify(const PropertyAccess& access, ErrorCode result) override
    {
        const bool tells = access.id == CFG_DiInversePorts && result == Success && access.notifies();
        return tells ? m_kernel.triggerEvent() : DioModule::notify(access, result);
    }
};

#endif
