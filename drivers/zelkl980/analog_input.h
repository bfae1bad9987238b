// The analog inputs of the KL-980U: 12 bits, 32 single-ended or 16 differential channels.
#ifndef KL980_ANALOG_INPUT_H
#define KL980_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/clocked/record_ring.h"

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

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock};

constexpr RecordRingLayout kInputRecords = {
    .table = 0x138,
    .entries = 1024,
    .record = kPlainRecord,
    .current = 0x124,
    .recordCount = 0x120,
    .hold = 0x108,
    .unit = 0x10C,
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = pciInputSettings(88),
    .state = {.settings = 0xA0, .state = 0xFC, .length = 0x100, .overrun = 0x118, .events = 0x613C},
    .sampleSize = 4,
    .ring = RingMemory::Process,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatForASecond},
    .clockSources = kClockSources,
    .clock = {.rates = {0.05, 500e3},
              .sharing = RateSharing::WholeRates,
              .timeBase = 40e6,
              .divider = 28,
              .lessOne = true},
    .oneCycle = true,
};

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
