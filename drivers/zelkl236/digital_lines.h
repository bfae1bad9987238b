// The 16 digital lines of the KL-236, in two ports that are inputs or outputs.
#ifndef KL236_DIGITAL_LINES_H
#define KL236_DIGITAL_LINES_H

#include "drivers/common/digital/pci_lines.h"

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtBufferedAiDataReady, 0},     {EvtBufferedAiOverrun, 1},         {EvtBufferedAiStopped, 2},
    {EvtBufferedAiCacheOverflow, 3}, {EvtBufferedAoDataTransmitted, 4}, {EvtBufferedAoUnderrun, 5},
    {EvtBufferedAoTransStopped, 6},  {EvtBufferedAoStopped, 7},         {EvtBufferedAoCacheEmptied, 8},
    {EvtCntTimer0, 36, 3},           {EvtCntOneShot0, 39, 3},           {EvtPropertyChanged, 42},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 2, .registers = 0x378, .inversion = {0x61DA, 2}},
    .outputs = {.ports = 2, .registers = 0x3F4, .initialStates = {0x61E4, 2}},
    .directions = {{0x61D0, 2}, asWholePort},
    .filter = {.masks = {0x61D8, 2}, .blockTime = {0x61D4, 4}, .scale = &kTimesFrom25},
    .edges = {.accepted = kAnyEdges, .rising = {0x61DC, 2}, .falling = {0x61DE, 2}},
    .pattern = {.masks = {0x61E0, 2}, .values = {0x61E2, 2}},
    .events = {0xC650, kPciPortEvents<9>, kOtherDigitalEvents, {.first = 0x61E8, .size = 4, .ports = 2}},
    .busy = {.inputReads = true, .directions = true},
};

constexpr BufferedInputSpec kClockedPortInput = longPortInput<0x6238>(kDigitalLines);
constexpr BufferedDoSpec kClockedPortOutput = longPortOutput(0xC2CC, kDigitalLines);

// A register for each port tells whether it drives its lines. One that does not is not written.
class Kl236Lines final : public PciLines {
public:
    using PciLines::PciLines;

private:
    static constexpr uint8_t kDrives = 0x01;

    uint8_t descriptor(uint32_t port) const { return readRegister(0x3F9 + 16 * port); }

    uint8_t outputLines(uint32_t port) const override
    {
        return descriptor(port) != 0 ? AllLinesOut : AllLinesIn;
    }

    void writePort(uint32_t port, uint8_t& value) override
    {
        if ((descriptor(port) & kDrives) != 0) {
            DioModule::writePort(port, value);
        }
    }
};

#endif
