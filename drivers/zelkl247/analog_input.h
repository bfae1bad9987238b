// The analog inputs of the KL-247 cards: 16 bits, 16 single-ended or 8 differential channels.
#ifndef KL247_ANALOG_INPUT_H
#define KL247_ANALOG_INPUT_H

#include "drivers/common/analog/pci_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .pairs = Pairs::ValuesTestedFirst,
    .ranges = kPciInputRanges,
    .codeMask = 0xFFFF0000,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .channelCount = 0x6C,
    .connection = {0x4C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x5C},
};

constexpr RecordRingLayout kInputRecords = {
    .table = 0xD8,
    .record = kPlainRecord,
    .current = 0xC8,
    .recordCount = 0xC4,
    .unit = 0xB4,
};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return pciInput(pciInputSettings(48),
                    {.settings = 0x70, .state = 0xA4, .length = 0xA8, .overrun = 0xBC, .events = 0xC360},
                    progress<RecordRing, kInputRecords>, highestRate, RateSharing::Even);
}
constexpr BufferedInputSpec kClockedInputs = clockedInputs(500e3);
constexpr BufferedInputSpec kFastClockedInputs = clockedInputs(1e6);

#endif
