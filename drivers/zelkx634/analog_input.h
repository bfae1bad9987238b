// The analog inputs of the KX-634: 8 channels of 24 bits for sensors of sound and vibration.
#ifndef KX634_ANALOG_INPUT_H
#define KX634_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/analog/vibration_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 8,
    .ranges = kVibrationRanges,
    .calibration = {.codes = 120, .shift = 8},
    .codeMask = 0xFFFFFF00,
    .sampleRegisters = {.first = 0x154, .step = 8},
    .channelCount = 184,
    .connection = {88, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {96},
    .coupling = {104, values(CouplingDirect, CouplingCapacitive)},
    .iepe = {112, values(IepeOff, IepeOn)},
    .burnout = {.returnTypes = 188, .openValues = 220, .shortedValues = 284, .lastValues = 348},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger0,
                                        SignalAuxiliaryTrigger2, SignalAuxiliaryTrigger4};
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger1,
                                         SignalAuxiliaryTrigger3, SignalAuxiliaryTrigger5};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = kVibrationSettings,
    .state = {.settings = 412, .state = 552, .length = 556, .overrun = 580, .events = 21104},
    .records = {.records = 608,
                .record = kShortStampedRecord,
                .timeStamp = {.tick = 1e-8, .origin = 72, .hostTime = 80},
                .current = 596,
                .last = 600,
                .recordCount = 592,
                .hold = 564,
                .unit = 572},
    .kernelRing = true,
    .settlingTime = 100'000,
    .clockSources = kClockSources,
    .clock = {.lowest = 1e3, .highest = 128e3, .shared = false},
    .synthesizer = vibrationClock(std::span(kVibrationBands).first(5)),
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources},
                 .hysteresisLimit = 0.0039,
                 .scale = {.codesPerHysteresis = 65535 / 0.0039},
                 .levelBits = 24},
};

class Kx634Inputs : public AiModule {
public:
    using AiModule::AiModule;

protected:
    BrokenSensors brokenSensors(const ChannelList&, const void*) override
    {
        const uint32_t status = m_registers.read<uint32_t>(0x190);
        return {.shorted = status & 0xFF, .open = status >> 8 & 0xFF};
    }
};

#endif
