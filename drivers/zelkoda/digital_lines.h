// The digital modules of the modular line.
#ifndef KODA_DIGITAL_LINES_H
#define KODA_DIGITAL_LINES_H

#include "drivers/zelkoda/clocked_lines.h"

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
    .busy = {.inputReads = true, .snapshots = true, .outputReads = true},
};

constexpr BufferedInputSpec kPortInput161 =
    portInput<424>({.eventWords = inputEventWords(kLines161), .highestRate = 10'000});
constexpr BufferedDoSpec kPortOutput161 = portOutput(
    29272, {.eventWords = outputEventWords(kLines161), .highestRate = 10'000, .emptiedTellsWord = true});

// Its inputs can trigger its output too.
class Koda161Lines final : public KodaInputsAndOutputs {
public:
    using KodaInputsAndOutputs::KodaInputsAndOutputs;

private:
    bool isOutputTriggerSource(SignalDrop source) const override { return isTriggerSource(source); }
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
    .busy = {.inputReads = true, .snapshots = true, .outputReads = true, .directions = true},
};

constexpr BufferedInputSpec kPortInput173 =
    portInput<1120>({.eventWords = inputEventWords(kLines173), .highestRate = 100'000});
constexpr BufferedDoSpec kPortOutput173 =
    portOutput(29968, {.eventWords = outputEventWords(kLines173), .highestRate = 100'000});

class Koda173Lines final : public KodaInputsAndOutputs {
public:
    using KodaInputsAndOutputs::KodaInputsAndOutputs;

private:
    // A number beyond the ports is masked with that of the last one.
    ErrorCode adjustFirstPort(uint32_t& first) const override
    {
        if (first < ports()) {
            return Success;
        }
        first &= ports() - 1;
        return WarningPropValueOutOfRange;
    }
};

// KODA-185: 16 outputs
constexpr DioSpec kLines185 = {
    .outputs = {.ports = 2, .highestBit = 15},
    .busy = {.outputReads = true},
    .modeFirst = true,
};

constexpr BufferedDoSpec kPortOutput185 =
    portOutput(192, {.eventWords = 228, .highestRate = 500, .emptiedTellsWord = true});

class Koda185Lines final : public KodaLines<BufferedDoModule> {
public:
    using KodaLines::KodaLines;

private:
    ErrorCode adjustFirstPort(uint32_t& first) const override { return limitTo(first, 0u, ports() - 1); }
};

#endif
