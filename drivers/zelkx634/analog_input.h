// The analog inputs of the KX-634: 8 channels of 24 bits for sensors of sound and vibration.
#ifndef KX634_ANALOG_INPUT_H
#define KX634_ANALOG_INPUT_H

#include "drivers/common/analog/burnout.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/analog/vibration_inputs.h"
#include "drivers/common/clocked/record_ring.h"

constexpr TimeBaseSpec kTimeBase = {.hostTime = 0x50, .origin = 0x48, .counter = 0xD0, .frequency = 100e6};

constexpr AiSpec kInputs = {
    .channels = 8,
    .ranges = kVibrationRanges,
    .calibration = {.codes = 120, .codeSize = 4, .shift = 8},
    .codeMask = 0xFFFFFF00,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 8},
    .channelCount = 184,
    .connection = {88, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {96},
    .coupling = {104, values(CouplingDirect, CouplingCapacitive)},
    .iepe = {112, values(IepeOff, IepeOn)},
    .triggerLevel = kVibrationLevel,
    .triggerHysteresis = kVibrationHysteresis,
};

constexpr BurnoutLayout kBurnout = {
    .returnTypes = 188, .openValues = 220, .shortedValues = 284, .lastValues = 348};

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger0,
                                          SignalAuxiliaryTrigger2, SignalAuxiliaryTrigger4};
constexpr SignalDrop kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger1,
                                           SignalAuxiliaryTrigger3, SignalAuxiliaryTrigger5};

constexpr Synthesizer kSynthesizer = vibrationClock(std::span(kVibrationBands).first(5));

constexpr RecordRingLayout kInputRecords = {
    .table = 608,
    .record = {.size = 20,
               .flags = 4,
               .closed = 0x18000000,
               .offset = 16,
               .written = 8,
               .read = 12,
               .countSize = 4},
    .timeBase = kTimeBase,
    .current = 596,
    .last = 600,
    .recordCount = 592,
    .hold = 564,
    .unit = 572,
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = kVibrationSettings,
    .state = {.settings = 412, .state = 552, .length = 556, .overrun = 580, .events = 21104},
    .settlingTime = 100'000,
    .sampleSize = 4,
    .ring = RingMemory::Kernel,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatForASecond},
    .clockSources = kClockSources,
    .clock = {.rates = {1e3, 128e3}},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}, .delay = DelayCount::Signed},
};

// The card watches the sensors that it excites.
class Kx634Inputs : public VibrationInputs {
public:
    using VibrationInputs::VibrationInputs;

protected:
    ErrorCode property(const PropertyAccess& access) override
    {
        return m_burnout.serves(access.id) ? m_burnout.property(access) : AiModule::property(access);
    }

    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override
    {
        constexpr uint32_t kSensorStatus = 0x190; // register
        const ErrorCode result = AiModule::readChannels(start, count, raw, scaled);
        if (scaled) {
            const uint32_t status = m_registers.read<uint32_t>(kSensorStatus);
            m_burnout.replaceBroken({.shorted = status & 0xFF, .open = status >> 8 & 0xFF}, start,
                                    {scaled, count});
        }
        return result;
    }

private:
    Burnout m_burnout{m_kernel, kBurnout, *this};
};

#endif
