// The 16 digital inputs and 16 digital outputs of the KL-247.
#ifndef KL247_DIGITAL_LINES_H
#define KL247_DIGITAL_LINES_H

#include "drivers/common/digital/pci_lines.h"

constexpr EventRow kOtherDigitalEvents[] = {
    {EvtBufferedAiDataReady, 0},
    {EvtBufferedAiOverrun, 1},
    {EvtBufferedAiStopped, 2},
    {EvtBufferedAiCacheOverflow, 3},
    {EvtBufferedAoDataTransmitted, 4},
    {EvtBufferedAoUnderrun, 5},
    {EvtBufferedAoTransStopped, 6},
    {EvtBufferedAoStopped, 7},
    {EvtBufferedAoCacheEmptied, 8},
    {EvtCntTimer0, 36},
    {EvtCntOneShot0, 37},
    {EvtPropertyChanged, 38},
};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 2, .registers = 0x36C, .inversion = {0x6152, 2}},
    .outputs = {.ports = 2, .registers = 0x3E8, .copy = 0x6154, .initialStates = {0x615E, 2}},
    .filter = {.masks = {0x6150, 2}, .blockTime = {0x614C, 4}, .scale = &kTimesFrom25},
    .edges = {.accepted = kAnyEdges, .rising = {0x6156, 2}, .falling = {0x6158, 2}},
    .pattern = {.masks = {0x615A, 2}, .values = {0x615C, 2}},
    .events = {0xC360, kPciPortEvents<9>, kOtherDigitalEvents, {.first = 0x6162, .size = 4, .ports = 2}},
};

constexpr std::initializer_list<SignalDrop> kPortClockSources = {SignalInternalClock, SignalExternalClock};

constexpr RecordRingLayout kPortRecords = {
    .table = 0x621C, .record = kPlainRecord, .current = 0x620C, .recordCount = 0x6208, .unit = 0x61F8};

constexpr InputStateLayout kPortInputState = {
    .settings = 0x61B0,
    .state = 0x61E8,
    .length = 0x61EC,
    .overrun = 0x6200,
    .events = inputEventWords(kDigitalLines),
};

constexpr BufferedInputSpec kClockedPortInput =
    pciPortInput(52, kPortInputState, progress<RecordRing, kPortRecords>, kPortClockSources);

constexpr OutputStateLayout kPortOutputState =
    cardOutputState(0xC21C, 0xC250, outputEventWords(kDigitalLines));

constexpr BufferedDoSpec kClockedPortOutput = {
    .output = pciPortOutput(48, kPortOutputState, kPortClockSources),
    .sectionCount = 36,
    .cycles = 40,
};

#endif
