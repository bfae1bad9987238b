// The analog inputs of the KX-606-A and KX-606L-A: 16 or 8 channels of 18 bits that sample at the same time.
#ifndef KX606_ANALOG_INPUT_H
#define KX606_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/clocked/record_ring.h"

constexpr TimeBaseSpec kTimeBase = {.hostTime = 0x54, .origin = 0x4C, .counter = 0xC0, .frequency = 100e6};

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg5To5, 0, -5, 5},     {V_Neg10To10, 4, -10, 10},   {V_Neg12pt5To12pt5, 5, -12.5, 12.5},
    {V_Neg20To20, 6, -20, 20}, {mA_Neg20To20, 16, -20, 20},
};

constexpr CalibrationReference kReferences[] = {
    {0, 10, -5}, {4, 20, -10}, {5, 20, -10}, {6, 20, -10}, {16, 40, -20},
};

constexpr AiSpec inputs(uint32_t channels)
{
    return {
        .channels = channels,
        .ranges = kInputRanges,
        .calibration = {.codes = 0x8C, .codeSize = 4, .shift = 14, .references = kReferences},
        .filters = Bounds{25e3, 220e3},
        .codeMask = 0xFFFFC000,
        .codeBits = 32,
        .sampleRegisters = {.first = 0x184, .step = 4},
        .readsWhileRunning = true,
        .channelCount = 0x10C,
        .connection = {0x5C},
        .gain = {0x6C},
        .bandwidth = {0x7C},
        .triggerLevel = {.value = 24, .code = 16, .bits = 18, .readBack = ReadBack::AsCoded},
        .triggerHysteresis = codedHysteresis(10),
    };
}
constexpr AiSpec kInputs16 = inputs(16);
constexpr AiSpec kInputs8 = inputs(8);

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger2};
constexpr SignalDrop kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger3};

constexpr RecordRingLayout kInputRecords = {
    .table = 0x1C8,
    .record = {.size = 36,
               .flags = 4,
               .closed = 0x02000000,
               .offset = 16,
               .written = 20,
               .read = 28,
               .countSize = 8},
    .timeBase = kTimeBase,
    .current = 0x1C0,
    .last = 0x1C4,
    .recordCount = 0x1B8,
    .hold = 0x19C,
    .unit = 0x1A0,
};

// The ring holds every record of a run whose end is known.
inline uint64_t repeatEveryCycle(const RingDemand& demand, uint64_t samples)
{
    const bool endIsKnown = demand.sections != 0 && demand.cycles != 0 && !demand.hasStopTrigger;
    return endIsKnown ? demand.cycles : repeatForASecond(demand, samples);
}

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = {.size = 124,
                 .scanStart = 0,
                 .scanCount = 4,
                 .enabledChannels = 8,
                 .clockSource = 12,
                 .rate = 16,
                 .sectionLength = 28,
                 .sectionCount = 32,
                 .cycles = 36,
                 .sampleCount = 40,
                 .triggers = {44, 84}},
    .state = {.settings = 0x110, .state = 0x190, .length = 0x194, .overrun = 0x1A4, .events = 0x91CC},
    .sampleSize = 4,
    .ring = RingMemory::ProcessKeepsIt,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatEveryCycle},
    .clockSources = kClockSources,
    .clock = {.rates = {0.01, 1e6}, .timeBase = 40e6, .divider = 24, .lessOne = true},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}, .delay = DelayCount::Signed},
};

class Kx606Inputs : public AiModule {
public:
    using AiModule::AiModule;

    // A clock from outside is not divided.
    ErrorCode completeSettings(InputSettings& send) const override
    {
        if (send.get<SignalDrop>(m_bufferedSpec.settings.clockSource) != SignalInternalClock) {
            send.set(m_bufferedSpec.clock.divider, 0u);
        }
        return AiModule::completeSettings(send);
    }

    ErrorCode chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples) override
    {
        constexpr uint64_t kLongestRecord = 0xFFFFFF; // samples, unless a trigger stops the acquisition
        if (!demand.hasStopTrigger && boundedProduct(demand.sections, demand.section()) > kLongestRecord) {
            return ErrorDataLenExceedLimit;
        }
        return AiModule::chooseRing(demand, attempt, samples);
    }
};

#endif
