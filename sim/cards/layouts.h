// Blocks of memory that several families have in common.
#ifndef ZELK_SIM_LAYOUTS_H
#define ZELK_SIM_LAYOUTS_H

#include "sim/modules/clocked_input_model.h"
#include "sim/modules/clocked_output_model.h"

namespace sim {

// The settings of a clocked acquisition on the PCI cards and what was made after them.
constexpr ParameterLayout pciParameters(uint32_t size)
{
    return {.size = size,
            .mark = 0x00,
            .start = 0x04,
            .count = 0x08,
            .mask = 0x0C,
            .clockSource = 0x10,
            .rate = 0x14,
            .sectionLength = 0x20,
            .sectionCount = 0x24,
            .cycles = 0x28,
            .ringLength = 0x2C};
}

// Of their digital inputs, which have the length of a section twice: as it counts, and as it was asked for.
constexpr ParameterLayout pciPortParameters(uint32_t size)
{
    ParameterLayout layout = pciParameters(size);
    layout.sectionCount = 10 * 4;
    layout.cycles = 11 * 4;
    layout.ringLength = 12 * 4;
    return layout;
}

// Of their digital outputs.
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

// Their records.
constexpr RecordLayout pciRecords(uint32_t table, uint8_t closed)
{
    return {.table = table, .size = 24, .flags = 0, .closed = closed, .offset = 4, .written = 8, .read = 16};
}

// The settings on cards and modules for sound and vibration, whose clocks take two words more.
constexpr ParameterLayout kVibrationParameters = {.size = 136,
                                                  .mark = 0x00,
                                                  .start = 0x04,
                                                  .count = 0x08,
                                                  .mask = 0x0C,
                                                  .clockSource = 0x10,
                                                  .rate = 0x14,
                                                  .sectionLength = 0x28,
                                                  .sectionCount = 0x2C,
                                                  .cycles = 0x30,
                                                  .ringLength = 0x34};

// And on the multifunction cards of the first generation, some of which have no mark.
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

// Their pacer converts a row of channels while a bit of one register is set. Until a driver has loaded it, it
// takes all channels, as the kernel driver has left it.
template <uint32_t running>
bool pacerConverts(const Memory& registers, uint32_t channel)
{
    const bool loaded = registers.get<uint32_t>(0x13C) != 0;
    const uint32_t row = registers.get<uint32_t>(0x134);
    const bool runs = (registers.get<uint32_t>(running) & 1) != 0;
    return !loaded || (runs && (row & 0xF) <= channel && channel <= (row >> 16 & 0xF));
}

} // namespace sim

#endif
