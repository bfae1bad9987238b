// The analog inputs of the KX-621 and KX-621L: 8 or 4 channels of 24 bits with a converter each.
#ifndef KX621_ANALOG_INPUT_H
#define KX621_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/vibration_inputs.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg10To10, 0, -10, 10}, {V_Neg5To5, 1, -5, 5},          {V_Neg2To2, 2, -2, 2},
    {V_Neg1To1, 4, -1, 1},     {mV_Neg500To500, 5, -0.5, 0.5}, {mV_Neg200To200, 6, -0.2, 0.2},
};

constexpr AiSpec inputs(uint32_t channels)
{
    return {
        .channels = channels,
        .ranges = kInputRanges,
        .codeMask = 0xFFFFFF00,
        .sampleRegisters = {.first = 0x1A0, .step = 4},
        .channelCount = 0x8C,
        .connection = {0x6C, values(ConnectionDifferential, ConnectionPseudoDifferential)},
        .gain = {0x74},
        .coupling = {0x7C, values(CouplingDirect, CouplingCapacitive)},
        .iepe = {0x84, values(IepeOff, IepeLevel1, IepeLevel2)},
        .autoConvert = {.clockSource = 0x98},
    };
}
constexpr AiSpec kInputs8 = inputs(8);
constexpr AiSpec kInputs4 = inputs(4);

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalReference};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0};
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1};

// The codes select a ratio and an octave.
constexpr SynthesizerBand kClockBands[] = {
    {200, 65536, {0, 8}}, {400, 32768, {0, 7}},  {800, 16384, {0, 6}},  {1600, 8192, {0, 5}},
    {3200, 4096, {0, 4}}, {6400, 2048, {0, 3}},  {12800, 1024, {0, 2}}, {25600, 512, {0, 1}},
    {54000, 256, {0, 0}}, {108000, 128, {1, 0}}, {216000, 64, {2, 0}},
};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = kVibrationSettings,
    .state = {.settings = 0xA8, .state = 0x134, .length = 0x13C, .overrun = 0x158, .events = 0x519C},
    .records = {.records = 0x178,
                .record = kShortStampedRecord,
                .timeStamp = {.tick = 4e-8, .origin = 0x5C, .hostTime = 0x64},
                .current = 0x16C,
                .recordCount = 0x168,
                .available = 0x160,
                .endCount = 0x164},
    .kernelRing = true,
    .sizing = {.repeats = RingRepeats::UpToCycles},
    .clockSources = kClockSources,
    .clock = {.lowest = 100, .highest = 216e3, .shared = false},
    .synthesizer =
        {.bands = kClockBands, .reference = 100e6, .tuningBits = 32, .tuning = 32, .codes = {28, 36}},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources},
                 .hysteresisLimit = 1,
                 .delay = DelayCount::Unlimited,
                 .scale = {.codesPerHysteresis = 0xFFFFFF},
                 .levelBits = 24},
};

// One clock serves instant reads and clocked acquisition. It takes half a second to settle.
class Kx621Inputs : public AiModule {
public:
    using AiModule::AiModule;

    ErrorCode prepareClock() override;

protected:
    ErrorCode prepareRead(const ChannelList& scan) override;
    ErrorCode ownProperty(const PropertyAccess& access) override;

private:
    void loadClock(uint32_t source, uint32_t ratio, uint32_t tuning, uint32_t octave);
};

#endif
