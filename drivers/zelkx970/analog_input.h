// The analog inputs of the KX-970: four channels of up to 200 million samples a second. A channel that gets
// too much voltage protects itself with its widest range.
#ifndef KX970_ANALOG_INPUT_H
#define KX970_ANALOG_INPUT_H

#include "drivers/common/analog/burnout.h"
#include "drivers/common/device/event_set.h"
#include "drivers/zelkx970/block_layout.h"
#include "drivers/zelkx970/sample_clocks.h"
#include "drivers/zelkx970/segment_ring.h"

constexpr VRG_INFO kRanges[] = {
    {V_Neg5To5, 1, -5, 5},          {V_Neg2To2, 2, -2, 2},          {V_Neg1To1, 4, -1, 1},
    {mV_Neg500To500, 5, -0.5, 0.5}, {mV_Neg200To200, 6, -0.2, 0.2}, {mV_Neg100To100, 7, -0.1, 0.1},
    {V_Neg10To10, 0, -10, 10},
};

constexpr AiSpec kInputs = {
    .channels = 4,
    .pairs = Pairs::ValuesTestedFirst,
    .ranges = kRanges,
    .filters = Bounds{20e6, 100e6},
    .codeMask = 0, // the card tells these two
    .codeBits = 0,
    .channelCount = 0x12C,
    .connection = {.bytes = 0x114, .internal = true},
    .gain = {0x118},
    .coupling = {0x11C, values(CouplingDirect, CouplingCapacitive)},
    .impedance = {0x120, values(ImpedanceHigh, Impedance50Ohm)},
    .bandwidth = {0x124},
    .triggerLevel = {.value = 0x10,
                     .code = 0x18,
                     .bounds = Bounds{-10, 10},
                     .scale = {32768.5, 3276.8, 0xFFFF},
                     .bits = 16},
    .triggerHysteresis = {.value = 0x1C,
                          .code = 0x24,
                          .bounds = Bounds{0, 0.025},
                          .scale = {0.5, 0xFF / 0.025, 0xFF},
                          .readBack = ReadBack::InForce},
};

constexpr BurnoutLayout kBurnout = {.returnTypes = 0x2C02A4, .openValues = 0x2C02B4};

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalReference};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0};  // of triggers 0 and 2
constexpr SignalDrop kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1}; // 1 and 3

constexpr RecordRingLayout kInputRecords = {
    .table = 0x298,
    .entries = 32768,
    .record = {.size = 88,
               .flags = 16,
               .closed = 0x10000000,
               .offset = 56,
               .written = 36,
               .read = 44,
               .countSize = 8},
    .timeBase = kTimeBase,
    .current = 0x28C,
    .last = 0x290,
    .recordCount = 0x240,
};

// Two or more whole records, for a second of data, and not more of them than there are cycles.
inline uint64_t repeatRecords(const RingDemand& demand, uint64_t samples)
{
    const uint64_t most = kInputRecords.entries;
    return demand.timesFor(1, samples, 2, demand.cycles == 0 ? most : std::min(most, demand.cycles));
}

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = kInputSettings,
    .state = kInputState,
    .sampleSize = 2,
    .ring = RingMemory::Kernel,
    .progress = progress<SegmentRing, kInputRecords>,
    .sizing = {.mostSamples = 0x7D00000, .repeats = repeatRecords},
    .clockSources = kClockSources,
    .clock = {}, // the card tells its rates
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources}},
};

class Kx970Inputs : public AiModule {
public:
    Kx970Inputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec);

    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override;
    ErrorCode BfdAiStop() override
    {
        return m_kernel.writable() ? AiModule::BfdAiStop() : ErrorPrivilegeNotHeld;
    }
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    void reload() override;
    ErrorCode adjustScanStart(uint32_t& start) const override;
    ErrorCode adjustScanCount(uint32_t start, uint32_t& count) const override;
    ErrorCode completeSettings(InputSettings& send) const override;
    Bounds rateBounds(const ScanCounts& counts) const override;
    double setClock(double rate, const ScanCounts& counts, InputSettings& send) const override;
    ErrorCode chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples) override;
    ErrorCode afterPrepare() override { return m_clocks.prepareAcquisition(); }
    ErrorCode beforeStart(RunMode& mode) override;

protected:
    ErrorCode property(const PropertyAccess& access) override;
    void completeRequest(ChannelRequest& request) const override;
    ErrorCode settingsTaken(const ChannelRequest& request) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;

private:
    struct Sample {
        uint16_t code;
        double value;
    };
    Sample takeSample(uint32_t channel);
    Sample replaceSample(uint32_t channel, bool above) const;
    double valueInForce(uint32_t channel, uint16_t code) const;

    ErrorCode checkInputs(uint32_t start, uint32_t count) const;
    bool isProtected(uint32_t channel) const;
    void requestRange(uint32_t channel);
    bool leaveProtection();
    ErrorCode adjustBaseRate(double& rate) const;
    BaseClockPlan basePlan() const;
    ErrorCode triggerProperty(const PropertyAccess& access);

    SampleClocks m_clocks;
    EventSet m_events;
    Burnout m_burnout{m_kernel, kBurnout, *this};
    // What the program has chosen. The card shows something else where it protects a channel.
    uint8_t m_coupling[4] = {};
    uint8_t m_impedance[4] = {};
    uint16_t m_lastCodes[4] = {};
};

#endif
