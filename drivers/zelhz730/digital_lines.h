// The 16 digital inputs and 16 digital outputs of the HZ-730. The first twelve inputs have interrupts.
#ifndef HZ730_DIGITAL_LINES_H
#define HZ730_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr DoublingTimes kDigitalBlockTimes({.unit = 25e-6, .shortest = 25e-6, .longest = 105});

constexpr EventRow kOwnDigitalEvents[] = {{EvtDiintChannel000, 0, 12}, {EvtDiPmintPort000, 12, 2}};
constexpr EventRow kOtherDigitalEvents[] = {{EvtPropertyChanged, 14}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 2, .registers = 0x154, .inversion = {0x54, 2}},
    .outputs = {.ports = 2, .registers = 0x1D0, .copy = 0x56, .circuitTypes = {0x62, 2}},
    .filter = {.masks = {0x5C, 2}, .blockTime = {0x58, 4}, .timeCount = 16, .scale = &kDigitalBlockTimes},
    .edges = {.accepted = kAnyEdges, .rising = {0x64, 2}, .falling = {0x66, 2}},
    .pattern = {.masks = {0xB4, 2}, .values = {0xB6, 2}},
    .events = {0x1AC, kOwnDigitalEvents, kOtherDigitalEvents, {.first = 0x6A, .size = 4, .ports = 2}},
};

class Hz730Lines final : public DioModule {
public:
    using DioModule::DioModule;

private:
    bool takesSnapshots(EventId id) const override
    {
        return id == EvtPropertyChanged || DioModule::takesSnapshots(id);
    }

    // A program that writes a block time beyond the scale gets the one in its place back.
    ErrorCode accessProperty(const PropertyAccess& access) override
    {
        const ErrorCode result = DioModule::accessProperty(access);
        double time;
        if (access.id == CFG_NoiseFilterOverallBlockTime && !access.reads() && access.take(time) == Success &&
            kDigitalBlockTimes.limit(time) != time) {
            time = kDigitalBlockTimes.limit(time);
            memcpy(access.buffer, &time, sizeof time);
        }
        return result;
    }
};

#endif
