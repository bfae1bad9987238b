// The analog inputs of the KL-236: 12 bits, 16 single-ended or 8 differential channels.
#ifndef KL236_ANALOG_INPUT_H
#define KL236_ANALOG_INPUT_H

#include "drivers/common/analog/pci_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .pairs = Pairs::ValuesTestedFirst,
    .ranges = kPciInputRanges,
    .codeMask = 0xFFF00000,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .channelCount = 0x6C,
    .connection = {0x4C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x5C},
    .triggerLevel = {.value = 20,
                     .code = 16,
                     .bounds = Bounds{-10, 10},
                     .scale = {255 / 2.0, 255 / 20.0, 255}},
};

constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalAnalogTrigger0, SignalExternalTrigger0};

constexpr BufferedInputSpec kClockedInputs = [] {
    BufferedInputSpec spec =
        pciInput(pciInputSettings(84, 48),
                 {.settings = 0x70, .state = 0xC8, .length = 0xCC, .overrun = 0xE4, .events = 0xC650},
                 progress<RecordRing, kPciInputRecords<0xC8>>, 1e6, RateSharing::WholeRates);
    spec.triggers = {.sources = {kTriggerSources}, .delay = DelayCount::Signed};
    return spec;
}();

#endif
