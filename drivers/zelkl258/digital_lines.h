// The 16 digital lines of the KL-258-BE, in two ports whose halves are inputs or outputs.
#ifndef KL258_DIGITAL_LINES_H
#define KL258_DIGITAL_LINES_H

#include "drivers/common/digital/pci_lines.h"

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtBufferedAoDataTransmitted, 0},
    {EvtBufferedAoUnderrun, 1},
    {EvtBufferedAoTransStopped, 2},
    {EvtBufferedAoStopped, 3},
    {EvtBufferedAoCacheEmptied, 4},
    {EvtCntTimer0, 32},
    {EvtCntOneShot0, 33},
    {EvtPropertyChanged, 34},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 2, .registers = 0x200, .inversion = {0x136, 2}},
    .outputs = {.ports = 2, .registers = 0x27C, .initialStates = {0x140, 2}},
    .directions = {{0x12C, 2}, inHalves},
    .filter = {.masks = {0x134, 2}, .blockTime = {0x130, 4}, .scale = &kTimesFrom25},
    .edges = {.accepted = kAnyEdges, .rising = {0x138, 2}, .falling = {0x13A, 2}},
    .pattern = {.masks = {0x13C, 2}, .values = {0x13E, 2}},
    .events = {0x63B0, kPciPortEvents<5>, kOtherDigitalEvents, {.first = 0x144, .size = 4, .ports = 2}},
    .busy = {.inputReads = true},
};

constexpr BufferedInputSpec kClockedPortInput = longPortInput<0x194>(kDigitalLines);
constexpr BufferedDoSpec kClockedPortOutput = longPortOutput(0x6228, kDigitalLines);

// A register for each port has a bit for each half that is an output.
class Kl258Lines final : public PciLines {
public:
    using PciLines::PciLines;

private:
    static constexpr uint8_t kHalvesDrive = 0x11;

    uint8_t outputLines(uint32_t port) const override
    {
        return outputLinesOf(readRegister(0x281 + 16 * port) & kHalvesDrive);
    }
};

#endif
