// Analog inputs of the cards whose pacer converts a row of channels over and over, into a window that instant
// reads take the latest samples from. In clocked acquisition such a card has a scan clock, too.
#ifndef PACED_AI_MODULE_H
#define PACED_AI_MODULE_H

#include "drivers/common/analog/ai_module.h"

constexpr VRG_INFO kPacedInputRanges[] = {
    {V_Neg5To5, 0x00, -5, 5},
    {V_Neg2pt5To2pt5, 0x01, -2.5, 2.5},
    {V_Neg1pt25To1pt25, 0x02, -1.25, 1.25},
    {mV_Neg625To625, 0x03, -0.625, 0.625},
    {V_Neg10To10, 0x04, -10, 10},
    {V_0To10, 0x10, 0, 10},
    {V_0To5, 0x11, 0, 5},
    {V_0To2pt5, 0x12, 0, 2.5},
    {V_0To1pt25, 0x13, 0, 1.25},
    {mA_0To20, 0x80, -10, 10},
    {mA_4To20, 0x81, -10, 10},
};

// The signals that these cards take.
constexpr uint32_t kPacedClockSources[] = {SignalInternalClock, SignalExternalClock};
constexpr uint32_t kPacedTriggerSources[] = {SignalNone, SignalAnalogTrigger0, SignalExternalTrigger0};
constexpr uint32_t kPacedTrigger1Sources[] = {SignalNone, SignalAnalogTrigger1, SignalExternalTrigger1};

// Registers of the pacer
enum PacerRegister : uint32_t {
    Restart = 0x000,
    ClockGate = 0x100,
    TriggerGate = 0x110,
    ScanGate = 0x118,
    SectionGate = 0x11C,
    Control = 0x130,
    ChannelRow = 0x134, // first channel in bits 0 to 3, last one in bits 16 to 19
    Load = 0x13C,
    Enable = 0x160,
    ConversionDivider = 0x170,
    ScanDivider = 0x174,
};

class PacedAiModule : public AiModule {
public:
    using AiModule::AiModule;

    ErrorCode adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                         InputSettings* send) const override;
    ErrorCode completeSettings(InputSettings& send) const override;

protected:
    ErrorCode prepareRead(const ChannelList& scan) override;
    ErrorCode ownProperty(const PropertyAccess& access) override;

    virtual bool isPacerRunning() const = 0;
    // Lets the pacer convert the channels that `row` names, for the range register.
    virtual void startPacer(uint32_t row, uint32_t divider) = 0;
    virtual void changePace(uint32_t divider) = 0;

    void writeRegisters(std::initializer_list<std::pair<PacerRegister, uint32_t>> values);

private:
    ErrorCode paceProperty(const PropertyAccess& access);
    ErrorCode scanSourceProperty(const PropertyAccess& access);
    ErrorCode scanRateProperty(const PropertyAccess& access);
    ErrorCode scanCountProperty(const PropertyAccess& access);

    bool m_paceChanged = false; // while a clocked acquisition had the pacer
};

// The settings of clocked acquisition.
constexpr InputSettingsLayout pacedInputSettings(uint32_t commandWord)
{
    return {
        .size = 144,
        .commandWord = commandWord,
        .enabledChannels = kAbsent,
        .clockSource = 28,
        .rate = 32,
        .sectionLength = 48,
        .sectionCount = 52,
        .cycles = 56,
        .sampleCount = 60,
        .triggers = {64, 104},
    };
}

#endif
