// The analog inputs of the KX-648: 18 bits, 32 single-ended or 16 differential channels.
#ifndef KX648_ANALOG_INPUT_H
#define KX648_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg10To10, 0, -10, 10}, {V_Neg5To5, 1, -5, 5},     {V_Neg2To2, 2, -2, 2},
    {V_Neg1To1, 3, -1, 1},     {mA_0To20, 0x80, -10, 10}, {mA_4To20, 0x81, -10, 10},
};

constexpr AiSpec kInputs = {
    .channels = 32,
    .paired = true,
    .pairTest = PairTest::None,
    .ranges = kInputRanges,
    .map = MapShape::LineOrCurrent,
    .calibration = {.codes = 156, .shift = 14, .byGain = true},
    .codeMask = 0xFFFFC000,
    .sampleRegisters = {.first = 0x154, .step = 8},
    .countWritten = ErrorPropReadOnly,
    .channelCount = 152,
    .connection = {88, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {120},
    .autoConvert = {.rate = 188, .divider = 196, .start = 200, .count = 204},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger2};
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger3};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 128, .triggers = {48, 88}},
    .state = {.settings = 212, .state = 344, .length = 348, .overrun = 372, .events = 29080},
    .records = {.records = 404,
                .record = kStampedRecord,
                .timeStamp = {.tick = 1e-8, .origin = 72, .hostTime = 80},
                .current = 392,
                .last = 396,
                .recordCount = 388,
                .hold = 356,
                .unit = 364},
    .kernelRing = true,
    .clockSources = kClockSources,
    .clock = {.lowest = 0.023, .highest = 1e6, .timeBase = 100e6, .divider = 28, .exact = true},
    .scanWraps = true,
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources},
                 .levelBits = 18,
                 .hysteresisBits = 10,
                 .quantized = QuantizedLevels::Read},
};

// The card converts its channels over and over for instant reads, at a pace that programs can set.
class Kx648Inputs : public AiModule {
public:
    using AiModule::AiModule;

protected:
    ErrorCode prepareRead(const ChannelList& scan) override;
    ErrorCode ownProperty(const PropertyAccess& access) override;
    void autoConvertChanged() override;

private:
    void replaceBits(uint32_t offset, uint32_t mask, uint32_t value);
    void switchChannels(bool on);
    void startConversions();

    bool m_paceChanged = false; // while a clocked acquisition had the converters
};

#endif
