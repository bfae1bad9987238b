// The analog inputs of the KX-970: four channels of up to 200 million samples a second. A channel that gets
// too much voltage protects itself with its widest range.
#ifndef KX970_ANALOG_INPUT_H
#define KX970_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/device/event_set.h"
#include "drivers/zelkx970/sample_clocks.h"
#include "drivers/zelkx970/segment_ring.h"

constexpr VRG_INFO kRanges[] = {
    {V_Neg5To5, 1, -5, 5},          {V_Neg2To2, 2, -2, 2},          {V_Neg1To1, 4, -1, 1},
    {mV_Neg500To500, 5, -0.5, 0.5}, {mV_Neg200To200, 6, -0.2, 0.2}, {mV_Neg100To100, 7, -0.1, 0.1},
    {V_Neg10To10, 0, -10, 10},
};

constexpr AiSpec kInputs = {
    .channels = 4,
    .paired = true,
    .ranges = kRanges,
    .filters = {20e6, 100e6},
    .sampleSize = 2,
    .logicalMaps = true,
    .channelCount = 0x12C,
    .connection = {.bytes = 0x114, .internal = true},
    .gain = {0x118},
    .coupling = {0x11C, values(CouplingDirect, CouplingCapacitive)},
    .impedance = {0x120, values(ImpedanceHigh, Impedance50Ohm)},
    .bandwidth = {0x124},
    .burnout = {.returnTypes = 0x2C02A4, .openValues = 0x2C02B4},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalReference};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0};  // of triggers 0 and 2
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1}; // 1 and 3

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 224,
                 .command = 0x44,
                 .scanStart = 0x00,
                 .scanCount = 0x04,
                 .enabledChannels = kAbsent,
                 .clockSource = 0x08,
                 .rate = 0x0C,
                 .sectionLength = 0x48,
                 .askedSectionLength = 0x4C,
                 .sectionCount = 0x54,
                 .cycles = 0x5C,
                 .sampleCount = 0x60,
                 .recordSamples = 0x50,
                 .triggers = {0x64, 0x90},
                 .trigger = {.levelCode = 0x18,
                             .hysteresisCode = 0x24,
                             .level = 0x10,
                             .hysteresis = 0x1C,
                             .filter = 0x28},
                 .plainTriggers = {0xBC, 0xC8}},
    .state = {.settings = 0x138, .state = 0x21C, .length = 0x228, .overrun = 0x234, .events = 0x2C0304},
    .records =
        {.records = 0x298,
         .size = 32768,
         .record = {.size = 88, .flags = 16, .closed = 0x10000000, .offset = 56, .written = 36, .read = 44},
         .current = 0x28C,
         .last = 0x290,
         .recordCount = 0x240},
    .progress = SegmentRing::make,
    .sampleSize = 2,
    .kernelRing = true,
    .sizing = {.maxSamples = 0x7D00000, .maxRecords = 32768},
    .clockSources = kClockSources,
    .scanCounts = ScanCounts::HigherPower,
    .scansFromFirst = true,
    .sectionStep = 4,
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources, kTriggerSources, kTrigger1Sources},
                 .goesRound = false,
                 .levelLimit = 10,
                 .hysteresisLimit = 0.025,
                 .hysteresisFlag = 0x70,
                 .hysteresisInForce = true,
                 .delay = DelayCount::Unlimited,
                 .scale = {.codeAtZero = 32768.5,
                           .codesPerUnit = 3276.8,
                           .highestCode = 0xFFFF,
                           .codesPerHysteresis = 0xFF / 0.025,
                           .highestHysteresisCode = 0xFF},
                 .levelBits = 16},
};

class Kx970Inputs : public AiModule {
public:
    Kx970Inputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec);

    ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    ErrorCode BfdAiStart() override;
    ErrorCode BfdAiStop() override
    {
        return m_kernel.writable() ? AiModule::BfdAiStop() : ErrorPrivilegeNotHeld;
    }
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    ErrorCode reload() override;
    ErrorCode adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                         InputSettings* send) const override;
    ErrorCode prepareClock() override { return m_clocks.serveAcquisition(); }
    ErrorCode completeSettings(InputSettings& send) const override;

protected:
    void completeRequest(ChannelRequest& request) const override;
    ErrorCode settingsTaken(const ChannelRequest& request) override;
    ErrorCode ownProperty(const PropertyAccess& access) override;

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
    double limitBaseRate(double rate) const;
    double baseRate() const;

    SampleClocks m_clocks;
    EventSet m_events;
    // What the program has chosen. The card shows something else where it protects a channel.
    uint8_t m_coupling[4] = {};
    uint8_t m_impedance[4] = {};
    uint16_t m_lastCodes[4] = {};
};

#endif
