// The analog inputs of the NM-527 and NM-527L: 8 or 4 fast channels of 14 bits that sample at the same time.
#ifndef NM527_ANALOG_INPUT_H
#define NM527_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/clocked/record_ring.h"

constexpr TimeBaseSpec kTimeBase = {.hostTime = 0x50, .origin = 0x48, .counter = 0xD0, .frequency = 100e6};

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg5To5, 0, -5, 5},
    {V_Neg2pt5To2pt5, 1, -2.5, 2.5},
    {V_Neg1To1, 2, -1, 1},
    {mV_Neg500To500, 3, -0.5, 0.5},
};

constexpr AiSpec inputs(uint32_t channels)
{
    return {
        .channels = channels,
        .ranges = kInputRanges,
        .calibration = {.codes = 0x68, .codeSize = 4, .shift = 2},
        .codeMask = 0xFFFC,
        .codeBits = 16,
        .sampleRegisters = {.first = 0x154, .step = 8},
        .readsWhileRunning = true,
        .channelCount = 0xA8,
        .connection = {0x58},
        .gain = {0x60},
        .triggerLevel = {.value = 24, .code = 16, .bits = 14},
        .triggerHysteresis =
            {.value = 32, .code = 20, .bounds = Bounds{0, 0.0039}, .bits = 6, .readBack = ReadBack::AsCoded},
    };
}
constexpr AiSpec kInputs8 = inputs(8);
constexpr AiSpec kInputs4 = inputs(4);

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalAuxiliaryClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0};
constexpr SignalDrop kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1};

constexpr RecordRingLayout kInputRecords = {
    .table = 0x174,
    .record = {.size = 44,
               .flags = 4,
               .closed = 0x08000000,
               .offset = 20,
               .written = 28,
               .read = 36,
               .countSize = 8},
    .timeBase = kTimeBase,
    .current = 0x164,
    .last = 0x168,
    .recordCount = 0x160,
    .hold = 0x140,
    .unit = 0x14C,
};

// Twice for one cycle; else at least four times for each cycle, and until two seconds fit.
uint64_t repeatForTwoSeconds(const RingDemand& demand, uint64_t samples);

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = settingsWithAskedLength(132, 52, 92),
    .state = {.settings = 0xAC, .state = 0x134, .length = 0x138, .overrun = 0x150, .events = 0xB278},
    .sampleSize = 2,
    .ring = RingMemory::Process,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0xF00000, .repeats = repeatForTwoSeconds, .halvedAbove = 20},
    .clockSources = kClockSources,
    .clock = {.rates = {0.005, 20e6}, .timeBase = 20e6, .divider = 28, .lessOne = true},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}, .delay = DelayCount::Signed},
};

class Nm527Inputs : public AiModule {
public:
    using AiModule::AiModule;

    ErrorCode adjustScanCount(uint32_t start, uint32_t& count) const override;
    ErrorCode completeSettings(InputSettings& send) const override;
    ErrorCode chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples) override;
};

#endif
