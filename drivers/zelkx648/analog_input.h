// The analog inputs of the KX-648: 18 bits, 32 single-ended or 16 differential channels.
#ifndef KX648_ANALOG_INPUT_H
#define KX648_ANALOG_INPUT_H

#include "drivers/common/analog/auto_convert.h"
#include "drivers/common/clocked/record_ring.h"

constexpr TimeBaseSpec kTimeBase = {.hostTime = 0x50, .origin = 0x48, .counter = 0xD0, .frequency = 100e6};

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg10To10, 0, -10, 10}, {V_Neg5To5, 1, -5, 5},     {V_Neg2To2, 2, -2, 2},
    {V_Neg1To1, 3, -1, 1},     {mA_0To20, 0x80, -10, 10}, {mA_4To20, 0x81, -10, 10},
};

constexpr AiSpec kInputs = {
    .channels = 32,
    .pairs = Pairs::Untested,
    .ranges = kInputRanges,
    .calibration = {.codes = 156, .codeSize = 4, .shift = 14},
    .codeMask = 0xFFFFC000,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 8},
    .channelCount = 152,
    .connection = {88, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {120},
    .triggerLevel = {.value = 24, .code = 16, .bits = 18, .readBack = ReadBack::AsCoded},
    .triggerHysteresis = codedHysteresis(10),
};

constexpr AutoConvertLayout kAutoConvert = {.rate = 188, .divider = 196, .start = 200, .count = 204};

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger2};
constexpr SignalDrop kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger3};

constexpr RecordRingLayout kInputRecords = {
    .table = 404,
    .record = kStampedRecord,
    .timeBase = kTimeBase,
    .current = 392,
    .last = 396,
    .recordCount = 388,
    .hold = 356,
    .unit = 364,
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = pciInputSettings(128, 48, 88),
    .state = {.settings = 212, .state = 344, .length = 348, .overrun = 372, .events = 29080},
    .sampleSize = 4,
    .ring = RingMemory::Kernel,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatForASecond},
    .clockSources = kClockSources,
    .clock = {.rates = {0.023, 1e6},
              .sharing = RateSharing::Even,
              .timeBase = 100e6,
              .divider = 28,
              .lessOne = true},
    .scanWraps = true,
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}, .delay = DelayCount::Signed},
};

class Kx648Inputs : public AutoConvertInputs {
public:
    using AutoConvertInputs::AutoConvertInputs;

    // The channels that are really scanned share the rates.
    Bounds rateBounds(const ScanCounts& counts) const override
    {
        return AiModule::rateBounds({counts.scanned, counts.scanned});
    }

    // For a calibration: at 1 MHz, until the pace is written again.
    void convertFirstChannelAlone();

protected:
    ErrorCode property(const PropertyAccess& access) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    void drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const override;
    uint32_t calibrationPair(uint32_t channel, const VRG_INFO& range) const override;
    void storePace(double rate) override;
    void loadPace() override;
    void convertedChannelsChanged() override { paceChanged(); }

private:
    void switchChannels(bool on);
};

#endif
