// The analog inputs of the RV-874: 16 bits, 8 differential channels.
#ifndef RV874_ANALOG_INPUT_H
#define RV874_ANALOG_INPUT_H

#include "drivers/common/analog/auto_convert.h"
#include "drivers/common/clocked/pointer_ring.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg10To10, 0, -10, 10},
    {mA_0To20, 1, -20, 20},
};

constexpr AiSpec kInputs = {
    .channels = 8,
    .ranges = kInputRanges,
    .codeMask = 0xFFFF,
    .codeBits = 16,
    .channelCount = 68,
    .connection = {52, values(ConnectionDifferential)},
    .gain = {60},
};

constexpr AutoConvertLayout kAutoConvert = {.rate = 72, .divider = 84, .start = 88, .count = 92};

constexpr SignalDrop kClockSources[] = {SignalInternalClock};

constexpr PointerRingLayout kInputPointers = {.written = 184, .taken = 188, .wrapped = 192, .startTime = 212};

// Its start time is in seconds, 64-bit floating point. As long as that is 0, the module's counter tells it.
class SecondsRing : public PointerRing {
public:
    using PointerRing::PointerRing;

protected:
    double roundStart() const override;
    void postponeRoundStart(double seconds) override
    {
        m_kernel.store(m_ring.startTime, roundStart() + seconds);
    }
};

// In the place of the cycles, the kernel driver says how often a ring may hold the sections.
inline uint64_t repeatUpToLimit(const RingDemand& demand, uint64_t samples)
{
    return demand.timesFor(1, samples, 1, std::clamp<uint64_t>(demand.cycles, 1, kMostRepeats));
}

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = {.size = 48,
                 .command = FixedWord{0, 0},
                 .scanStart = 4,
                 .scanCount = 8,
                 .enabledChannels = 12,
                 .clockSource = 16,
                 .rate = 20,
                 .sectionLength = 32,
                 .sectionCount = 36,
                 .cycles = 40,
                 .sampleCount = 44},
    .state = {.settings = 104, .state = 156, .length = 164, .overrun = 196, .events = 256},
    .sampleSize = 4,
    .ring = RingMemory::Kernel,
    .progress = progress<SecondsRing, kInputPointers>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatUpToLimit},
    .clockSources = kClockSources,
    .clock = {.rates = {1, 200e3}, .sharing = RateSharing::WholeRates, .timeBase = 40e6, .divider = 28},
    .oneCycle = true,
};

class Rv874Inputs : public AutoConvertInputs {
public:
    using AutoConvertInputs::AutoConvertInputs;

    void scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
               uint32_t position) const override;
    void settingWritten(uint32_t offset, InputSettings& settings) override;

protected:
    ErrorCode property(const PropertyAccess& access) override;
    uint32_t mostConverted() const override;
    void convertedChannelsChanged() override;
};

#endif
