// What the multifunction cards of the first generation have in common: all but where the parts of their
// blocks begin.
#ifndef ZELK_SIM_FIRST_GENERATION_H
#define ZELK_SIM_FIRST_GENERATION_H

#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/cards/output_ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/first_generation_calibration.h"
#include "sim/modules/flash.h"

namespace sim {

constexpr Range kPciExpressRanges[] = {
    {0x00, -5, 5},   {0x01, -2.5, 2.5}, {0x02, -1.25, 1.25}, {0x03, -0.625, 0.625},
    {0x04, -10, 10}, {0x10, 0, 10},     {0x11, 0, 5},        {0x12, 0, 2.5},
    {0x13, 0, 1.25}, {0x80, -20, 20}, // 0 to 20 mA and 4 to 20 mA: 2 mA for each volt of the widest range
    {0x81, -20, 20},
};

// Some of the cards have no mark.
constexpr ParameterLayout firstGenerationParameters(int32_t mark)
{
    return {.size = 144,
            .mark = mark,
            .start = 0x04,
            .count = 0x08,
            .clockSource = 0x1C,
            .rate = 0x20,
            .sectionLength = 0x30,
            .sectionCount = 0x34,
            .cycles = 0x38,
            .ringLength = 0x3C};
}

// The pacer converts a row of channels while a bit of one register is set. Until a driver has loaded it, it
// takes all channels, as the kernel driver has left it.
template <uint32_t running>
bool pacerConverts(const Memory& registers, uint32_t channel)
{
    const bool loaded = registers.get<uint32_t>(0x13C) != 0;
    const uint32_t row = registers.get<uint32_t>(0x134);
    const bool runs = (registers.get<uint32_t>(running) & 1) != 0;
    return !loaded || (runs && (row & 0xF) <= channel && channel <= (row >> 16 & 0xF));
}

// `gains` begins the outputs' part of the block, `size` is that of their settings.
constexpr AnalogOutputModel firstGenerationOutputs(uint32_t bits, uint32_t loadRegister, uint32_t gains,
                                                   uint32_t size, uint32_t eventWords)
{
    return {
        .channels = 2,
        .bits = bits,
        .shift = 32 - bits,
        .registers = {.first = 0x274, .load = loadRegister},
        .ranges = kCardOutputRanges,
        .gains = gains,
        .gainSize = 4,
        .references = gains + 0x08,
        .clocked =
            {
                .layout = {.size = size,
                           .clockSource = 12,
                           .rate = 20,
                           .divider = 28,
                           .sectionLength = 32,
                           .ringLength = 40,
                           .triggers = {size - 80, size - 40}},
                .parameters = gains + 0x48,
                .scanRate = countingDown<100'000'000>,
                .state = gains + 0x2C,
                .ringLength = gains + 0x34,
                .userPosition = gains + 0x38,
                .kernelPosition = gains + 0x3C,
                .wrapped = gains + 0x40,
                .eventWords = eventWords,
            },
    };
}

// Three ports of either direction, or two input ports and an output port. `openStates` begins their part of
// the block.
constexpr DigitalLinesModel firstGenerationLines(uint32_t inputs, uint32_t openStates, uint32_t eventWords)
{
    const bool fixed = inputs == 2;
    return {
        .inputs = {inputs, 0x300},
        .outputs = {.count = fixed ? 1u : 3u, .registers = 0x300, .first = fixed ? 2u : 0u},
        .outputCopy = openStates + 0x09,
        .directions = {openStates + 0x03, fixed ? 0u : 3u},
        .openStates = {openStates, 3},
        .filterMasks = {openStates + 0x12, inputs},
        .blockTime = {.code = {openStates + 0x18, 4}, .count = inputs, .start = 1},
        .edgeCodes = {openStates + 0x0F, inputs},
        .changeMasks = {openStates + 0x49, inputs},
        .patternMasks = {openStates + 0x4C, inputs},
        .patternValues = {openStates + 0x4F, inputs},
        .events = {.words = eventWords, .portsInTurn = 3, .snapshots = openStates + 0x1E, .recordSize = 5},
    };
}

constexpr PropertyId kMultifunctionCounterSettings[] = {
    CFG_EcClkPolarityOfCounters,   CFG_EcGatePolarityOfCounters,
    CFG_EcGateEnabledOfCounters,   CFG_OsClkSourceOfCounters,
    CFG_OsGateSourceOfCounters,    CFG_OsDelayCountOfCounters,
    CFG_OsClkPolarityOfCounters,   CFG_OsGatePolarityOfCounters,
    CFG_OsOutSignalOfCounters,     CFG_TmrFrequencyOfCounters,
    CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters,
    CFG_TmrOutSignalOfCounters,    CFG_FmCollectionPeriodOfCounters,
    CFG_FmMethodOfCounters,        kUnusedList,
    CFG_PoHiPeriodOfCounters,      CFG_PoLoPeriodOfCounters,
    CFG_PoGatePolarityOfCounters,  CFG_PoGateEnabledOfCounters,
    CFG_PoOutSignalOfCounters,
};

constexpr CounterModel multifunctionCounters(uint32_t settings, uint32_t oneShotEvents)
{
    return {
        .counters = 2,
        .settings = settings,
        .order = kMultifunctionCounterSettings,
        .filter = {.enabled = settings - 12, .time = settings - 8, .codes = 2},
        .timer = {50e-9},
        .pulse = {50e-9},
        .meter = firstGenerationMeter(0x428),
        .timerEvents = oneShotEvents + 8,
        .oneShotEvents = oneShotEvents,
    };
}

constexpr CardFlashModel kFirstGenerationFlash = {
    .address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst};

} // namespace sim

#endif
