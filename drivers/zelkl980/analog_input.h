// The analog inputs of the KL-980U: 12 bits, 32 single-ended or 16 differential channels.
#ifndef KL980_ANALOG_INPUT_H
#define KL980_ANALOG_INPUT_H

#include "drivers/common/analog/pci_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 32,
    .pairs = Pairs::TestedOneByOne,
    .ranges = kPciInputRanges,
    .codeMask = 0xFFF00000,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .channelCount = 0x9C,
    .connection = {0x5C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x7C},
};

constexpr BufferedInputSpec kClockedInputs =
    pciInput(pciInputSettings(88),
             {.settings = 0xA0, .state = 0xFC, .length = 0x100, .overrun = 0x118, .events = 0x613C},
             progress<RecordRing, kPciInputRecords<0xFC>>, 500e3, RateSharing::WholeRates);

class Kl980Inputs : public AiModule {
public:
    using AiModule::AiModule;

protected:
    // Another count of cycles than 1 is an error here.
    ErrorCode property(const PropertyAccess& access) override
    {
        const ErrorCode result = AiModule::property(access);
        return access.id == CFG_RecordCycles && result == WarningPropValueNotSpted ? ErrorPropReadOnly
                                                                                   : result;
    }
};

#endif
