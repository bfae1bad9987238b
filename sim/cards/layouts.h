// Blocks of memory that several families have in common.
#ifndef ZELK_SIM_LAYOUTS_H
#define ZELK_SIM_LAYOUTS_H

#include "sim/family.h"
#include "sim/modules/clocked_input_model.h"

namespace sim {

// The head of the PCI cards and what was made after them.
constexpr BlockHead kPciHead = {0x0C, 0x10, 0x14, 0x24, {0x28, 24}};
// The head of later cards for analog input.
constexpr BlockHead kInputCardHead = {0x0C, 0x10, 0x14, 0x20, {0x24, 24}};
constexpr BlockHead kFirstGenerationHead = {0x10, 0x1C, 0x20, 0x28, {0x2C, 32}};
constexpr BlockHead kDigitalHead = {0x10, 0x1C, 0x20, 0x2C, {0x30, 32}};
constexpr BlockHead kUsbHead = {0x0C, 0x10, 0x14};

constexpr std::initializer_list<EventWords> kInputEvents = {
    {EvtBufferedAiDataReady}, {EvtBufferedAiOverrun}, {EvtBufferedAiStopped}, {EvtBufferedAiCacheOverflow}};
constexpr std::initializer_list<EventWords> kFirstGenerationEvents = {{EvtPropertyChanged},
                                                                      {EvtBufferedAiDataReady},
                                                                      {EvtBufferedAiOverrun},
                                                                      {EvtBufferedAiStopped},
                                                                      {EvtBufferedAiCacheOverflow}};

// The settings of a clocked acquisition on the PCI cards and what was made after them.
constexpr ParameterLayout pciParameters(uint32_t size, bool oneRecord = true)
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
            .oneRecord = oneRecord,
            .ringLength = 0x2C};
}

// The records of the PCI cards.
constexpr RecordLayout pciRecords(uint32_t table, uint8_t closed)
{
    return {.table = table, .size = 24, .flags = 0, .closed = closed, .offset = 4, .written = 8, .read = 16};
}

// Records that begin with a time stamp, on later cards and modules.
constexpr RecordLayout stampedRecords(uint32_t table, uint8_t closed)
{
    return {.table = table,
            .size = 28,
            .timeStamp = true,
            .flags = 7,
            .closed = closed,
            .offset = 8,
            .written = 12,
            .read = 20};
}

// The records of cards for sound and vibration, whose counts are shorter.
constexpr RecordLayout vibrationRecords(uint32_t table, uint8_t closed)
{
    return {.table = table,
            .size = 20,
            .timeStamp = true,
            .flags = 7,
            .closed = closed,
            .offset = 16,
            .written = 8,
            .read = 12,
            .longCounts = false};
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

} // namespace sim

#endif
