// The analog inputs of the KX-621 and KX-621L: 8 or 4 channels of 24 bits with a converter each.
#ifndef KX621_ANALOG_INPUT_H
#define KX621_ANALOG_INPUT_H

#include "drivers/common/analog/vibration_inputs.h"
#include "drivers/common/clocked/record_ring.h"

constexpr TimeBaseSpec kTimeBase = {.hostTime = 0x64, .origin = 0x5C, .counter = 0x1E8, .frequency = 25e6};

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
        .codeBits = 32,
        .sampleRegisters = {.first = 0x1A0, .step = 4},
        .channelCount = 0x8C,
        .connection = {0x6C, values(ConnectionDifferential, ConnectionPseudoDifferential)},
        .gain = {0x74},
        .coupling = {0x7C, values(CouplingDirect, CouplingCapacitive)},
        .iepe = {0x84, values(IepeOff, IepeLevel1, IepeLevel2)},
        .triggerLevel = kVibrationLevel,
        .triggerHysteresis = {.value = 32,
                              .code = 20,
                              .bounds = Bounds{0, 1},
                              .scale = {0.5, 0xFFFFFF, 0xFFFFFF}},
    };
}
constexpr AiSpec kInputs8 = inputs(8);
constexpr AiSpec kInputs4 = inputs(4);

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalReference};

// Beside the channels that it has, the smaller card takes those of the larger one.
constexpr SignalDrop kTriggerSources[] = {SignalNone,
                                          SignalExternalTrigger0,
                                          SignalAnalogInput0 + 4,
                                          SignalAnalogInput0 + 5,
                                          SignalAnalogInput0 + 6,
                                          SignalAnalogInput0 + 7};
constexpr SignalDrop kTrigger1Sources[] = {SignalNone,
                                           SignalExternalTrigger1,
                                           SignalAnalogInput0 + 4,
                                           SignalAnalogInput0 + 5,
                                           SignalAnalogInput0 + 6,
                                           SignalAnalogInput0 + 7};

// The codes select a ratio and an octave.
constexpr SynthesizerBand kClockBands[] = {
    {200, 65536, {0, 8}}, {400, 32768, {0, 7}},  {800, 16384, {0, 6}},  {1600, 8192, {0, 5}},
    {3200, 4096, {0, 4}}, {6400, 2048, {0, 3}},  {12800, 1024, {0, 2}}, {25600, 512, {0, 1}},
    {54000, 256, {0, 0}}, {108000, 128, {1, 0}}, {216000, 64, {2, 0}},
};

constexpr Synthesizer kSynthesizer = {
    .bands = kClockBands, .reference = 100e6, .tuningBits = 32, .tuning = 32, .codes = {28, 36}};

constexpr RecordRingLayout kInputRecords = {
    .table = 0x178,
    .record = {.size = 20,
               .flags = 4,
               .closed = 0x08000000,
               .offset = 16,
               .written = 8,
               .read = 12,
               .countSize = 4},
    .timeBase = kTimeBase,
    .current = 0x16C,
    .recordCount = 0x168,
};

// A word of the block counts the unread samples, and a record can end before it is closed.
class CountedRing : public RecordRing {
public:
    using RecordRing::RecordRing;

    Unread unread() const override;
    Unread unreadAtStop() const override { return unread(); }
    Read read(uint32_t wanted) const override;

private:
    void advance(Record& record, uint64_t count) override;
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = kVibrationSettings,
    .state = {.settings = 0xA8, .state = 0x134, .length = 0x13C, .overrun = 0x158, .events = 0x519C},
    .sampleSize = 4,
    .ring = RingMemory::Kernel,
    .progress = progress<CountedRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatUpToCycles},
    .clockSources = kClockSources,
    .clock = {.rates = {100, 216e3}},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}},
};

// One clock serves instant reads and clocked acquisition. It takes half a second to settle.
class Kx621Inputs : public VibrationInputs {
public:
    using VibrationInputs::VibrationInputs;

    void settingWritten(uint32_t offset, InputSettings& settings) override;
    ErrorCode afterPrepare() override;
    ErrorCode beforeStart(RunMode& mode) override;

    // The clock of a calibration holds until the next read, acquisition or rate of a program.
    void loadCalibrationClock(double rate);

protected:
    ErrorCode property(const PropertyAccess& access) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;

private:
    struct Clock {
        bool isExternal;
        uint32_t ratio;
        uint32_t tuning;
        uint32_t octave;
    };
    enum class Loaded { Nothing, ForReads, ForAcquisition };

    double readRate() const;
    ErrorCode writeReadRate(const PropertyAccess& access);
    bool holds(const Clock& clock) const;
    void loadReadClock();

    Loaded m_loaded = Loaded::Nothing;
};

#endif
