// The analog inputs of the RV-302, 12 bits, and the RV-318, 16 bits: 16 single-ended or 8 differential
// channels.
#ifndef RV302_ANALOG_INPUT_H
#define RV302_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/clocked/record_ring.h"

constexpr AiSpec inputs(uint32_t bits, std::span<const VRG_INFO> ranges)
{
    return {
        .channels = 16,
        .pairs = Pairs::ValuesTestedFirst,
        .ranges = ranges,
        .codeMask = (1u << bits) - 1,
        .codeBits = bits,
        .channelCount = 0x3C,
        .connection = {0x1C, values(ConnectionSingleEnded, ConnectionDifferential)},
        .gain = {0x2C},
    };
}
constexpr AiSpec kInputs302 = inputs(12, std::span(kPciInputRanges).first(5));
constexpr AiSpec kInputs318 = inputs(16, kPciInputRanges);

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock};

constexpr RecordRingLayout kInputRecords = {
    .table = 0xA4,
    .record = {.size = 24, .flags = 0, .closed = 0x2, .offset = 4, .written = 8, .read = 16, .countSize = 8},
    .current = 0x94,
    .recordCount = 0x90,
    .position = 0x84,
    .stopCount = 0x9C,
};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return {
        .kind = kAnalogInput,
        .settings = pciInputSettings(48),
        .state = {.settings = 0x40, .state = 0x74, .length = 0x78, .overrun = 0x88, .events = 0x6140},
        .sampleSize = 2,
        .ring = RingMemory::Kernel,
        .progress = progress<RecordRing, kInputRecords>,
        .sizing = {.mostSamples = 0xF00000, .repeats = repeatUpToCycles, .leastSections = 4},
        .clockSources = kClockSources,
        .clock = {.rates = {0.05, highestRate},
                  .sharing = RateSharing::WholeRates,
                  .timeBase = 10e6,
                  .divider = 28},
        .oneCycle = true,
    };
}
constexpr BufferedInputSpec kClockedInputs302 = clockedInputs(150e3);
constexpr BufferedInputSpec kClockedInputs318 = clockedInputs(200e3);

class Rv302Inputs : public AiModule {
public:
    using AiModule::AiModule;

    // The last channel stands for those that do not exist.
    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override
    {
        const ErrorCode result = AiModule::GetScaleTable(std::min(channel, channels() - 1), size, pieces);
        return result == Success && channel >= channels() ? WarningParamOutOfRange : result;
    }
};

#endif
