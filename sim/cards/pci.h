// Clocked work and digital lines as several PCI cards have them.
#ifndef ZELK_SIM_PCI_H
#define ZELK_SIM_PCI_H

#include "sim/cards/layouts.h"
#include "sim/modules/clocked_ports.h"
#include "sim/modules/digital_lines_model.h"

namespace sim {

// Analog input. As with all clocked work of these cards, the ring's state stands a word behind the settings.
constexpr ClockedInputModel pciInput(uint32_t parameters, uint32_t size)
{
    const uint32_t state = parameters + size + 4;
    return {
        .layout = pciParameters(size),
        .parameters = parameters,
        .divider = {.timeBase = 40e6, .word = 0x1C, .shared = true},
        .driverRing = true,
        .state = state,
        .ringLength = state + 0x04,
        .overrun = state + 0x1C,
        .holdOpenRecords = state + 0x0C,
        .unit = state + 0x10,
        .recordCount = state + 0x24,
        .firstRecord = state + 0x28,
        .record = pciRecords(state + 0x3C, 2),
    };
}

// The settings of digital input have the length of a section twice: as it counts, and as it was asked for.
constexpr ParameterLayout pciPortParameters(uint32_t size)
{
    ParameterLayout layout = pciParameters(size);
    layout.sectionCount = 10 * 4;
    layout.cycles = 11 * 4;
    layout.ringLength = 12 * 4;
    return layout;
}

constexpr ClockedInputModel pciPortInput(uint32_t parameters, uint32_t eventWords)
{
    const ParameterLayout layout = pciPortParameters(88);
    const uint32_t state = parameters + layout.size + 4;
    return {
        .kind = kDigitalAcquisition,
        .layout = layout,
        .parameters = parameters,
        .divider = {.timeBase = 40e6, .word = 7 * 4},
        .driverRing = true,
        .state = state,
        .ringLength = state + 0x04,
        .overrun = state + 0x1C,
        .recordCount = state + 0x24,
        .firstRecord = state + 0x28,
        .record = pciRecords(state + 0x38, 2),
        .eventWords = eventWords,
    };
}

constexpr OutputParameters pciPortOutputParameters(uint32_t size, uint32_t sectionsWord, uint32_t cyclesWord)
{
    return {.size = size,
            .marked = true,
            .clockSource = 4 * 4,
            .rate = 5 * 4,
            .divider = 7 * 4,
            .sectionLength = 8 * 4,
            .ringLength = 11 * 4,
            .sectionCount = sectionsWord * 4,
            .cycles = cyclesWord * 4};
}

// Output, analog or digital.
constexpr ClockedOutputModel pciOutput(const OutputParameters& layout, uint32_t parameters,
                                       uint32_t eventWords)
{
    const uint32_t state = parameters + layout.size + 4;
    return {
        .layout = layout,
        .parameters = parameters,
        .scanRate = countingDown<40'000'000>,
        .state = state,
        .ringLength = state + 0x08,
        .userPosition = state + 0x0C,
        .kernelPosition = state + 0x10,
        .wrapped = state + 0x14,
        .eventWords = eventWords,
    };
}

constexpr std::initializer_list<EventWords> kPciLineEvents = {{EvtDiintChannel000, 16},
                                                              {EvtDiPmintPort000, 2}};

// Two ports of either direction.
constexpr DigitalLinesModel pciLines(uint32_t registers, uint32_t settings, uint32_t eventWords,
                                     uint8_t firstDirection)
{
    return {
        .inputs = {2, registers},
        .outputs = {2, registers + 0x7C},
        .directions = {settings, 2},
        .firstDirection = firstDirection,
        .descriptors = registers + 0x81,
        .filterMasks = {settings + 0x08, 2},
        .blockTime = {{settings + 0x04, 4}},
        .rising = {settings + 0x0C, 2},
        .falling = {settings + 0x0E, 2},
        .patternMasks = {settings + 0x10, 2},
        .patternValues = {settings + 0x12, 2},
        .events = {.words = eventWords,
                   .rows = kPciLineEvents,
                   .snapshots = settings + 0x18,
                   .recordSize = 4},
    };
}

} // namespace sim

#endif
