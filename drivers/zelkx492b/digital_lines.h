// The digital lines of the cards of revision B: eight inputs and eight outputs on the KX-492-BE, ports whose
// halves are inputs or outputs on the others.
#ifndef KX492B_DIGITAL_LINES_H
#define KX492B_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

// The code counts thousandths, less one.
class Kx492Times final : public BlockTimeScale {
public:
    Choice choose(double time) const override
    {
        const double thousandths = time * 1000;
        if (!(thousandths >= 1)) {
            return {0, WarningPropValueOutOfRange};
        }
        return thousandths > 256 ? Choice{255, WarningPropValueOutOfRange}
                                 : Choice{uint32_t(thousandths - 1), Success};
    }

    double timeOf(uint32_t code) const override { return (code + 1) / 1000.0; }
};

constexpr Kx492Times kTimes492;
constexpr DoublingTimes kTimesFrom32({.unit = 16e-6, .shortest = 32e-6, .longest = 67, .roundedTop = true});

// The block tells which halves of a port are outputs.
class HalfPortLines final : public DioModule {
public:
    using DioModule::DioModule;

private:
    uint8_t outputLines(uint32_t port) const override
    {
        return outputLinesOf(m_kernel.read<uint8_t>(m_spec.directions.masks.offset + port));
    }
};

// KX-492-BE
constexpr EventRow kOwnEvents492[] = {
    {EvtDiintChannel000, 0, 8}, {EvtDiPmintPort000, 8}, {EvtDiCosintPort000, 9}};
constexpr EventRow kOtherEvents492[] = {
    {EvtCntTimer0, 10, 2}, {EvtCntOneShot0, 12, 2}, {EvtPropertyChanged, 14}};

constexpr DioSpec kLines492 = {
    .inputs = {.ports = 1, .registers = 0x184, .inversion = {0x4C, 1}},
    .outputs = {.ports = 1, .registers = 0x284, .copy = 0x4D},
    .filter = {.masks = {0x4F, 1}, .blockTime = {0x4E, 1}, .scale = &kTimes492},
    .edges = {.accepted = kAnyEdges, .rising = {0x50, 1}, .falling = {0x51, 1}},
    .changeMasks = {0x52, 1},
    .pattern = {.masks = {0x53, 1}, .values = {0x54, 1}},
    .events = {0x28C, kOwnEvents492, kOtherEvents492, {.first = 0x57, .size = 3, .ports = 1}},
};

// KX-459-B
constexpr EventRow kOwnEvents459[] = {
    {EvtDiintChannel000, 0, 96}, {EvtDiPmintPort000, 96, 12}, {EvtDiCosintPort000, 108, 12}};
constexpr EventRow kOtherEvents459[] = {{EvtPropertyChanged, 120}};

constexpr DioSpec kLines459 = {
    .inputs = {.ports = 12, .registers = 0x184, .inversion = {0x64, 12}, .openStates = {0x58, 12}},
    .outputs = {.ports = 12, .registers = 0x384, .initialStates = {0x749, 12}},
    .directions = {{0x4C, 12}, inHalves},
    .filter = {.masks = {0x71, 12}, .blockTime = {0x70, 1}, .scale = &kTimesFrom32},
    .edges = {.accepted = kAnyEdges, .rising = {0x7D, 12}, .falling = {0x89, 12}},
    .changeMasks = {0x95, 12},
    .pattern = {.masks = {0xA1, 12}, .values = {0xAD, 12}},
    .events = {0x758, kOwnEvents459, kOtherEvents459, {.first = 0xBB, .size = 14, .ports = 12}},
};

// KX-438-B
constexpr EventRow kOwnEvents438[] = {
    {EvtDiintChannel000, 0, 48}, {EvtDiPmintPort000, 48, 6}, {EvtDiCosintPort000, 54, 6}};
constexpr EventRow kOtherEvents438[] = {
    {EvtCntTimer0, 60, 3}, {EvtCntOneShot0, 63, 3}, {EvtPropertyChanged, 66}};

constexpr DioSpec kLines438 = {
    .inputs = {.ports = 6, .registers = 0x184, .inversion = {0x58, 6}, .openStates = {0x52, 6}},
    .outputs = {.ports = 6, .registers = 0x284, .initialStates = {0x263, 6}},
    .directions = {{0x4C, 6}, inHalves},
    .filter = {.masks = {0x5F, 6}, .blockTime = {0x5E, 1}, .scale = &kTimesFrom32},
    .edges = {.accepted = kAnyEdges, .rising = {0x65, 6}, .falling = {0x6B, 6}},
    .changeMasks = {0x71, 6},
    .pattern = {.masks = {0x77, 6}, .values = {0x7D, 6}},
    .events = {0x58C, kOwnEvents438, kOtherEvents438, {.first = 0x85, .size = 8, .ports = 6}},
};

#endif
