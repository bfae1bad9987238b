// Analog inputs of the cards whose pacer converts a row of channels over and over, into a window that instant
// reads take the latest samples from. In clocked acquisition such a card has a scan clock, too.
#ifndef PACED_AI_MODULE_H
#define PACED_AI_MODULE_H

#include "drivers/common/ai_module.h"

class PacedAiModule : public AiModule {
public:
    using AiModule::AiModule;

    ErrorCode adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                         InputSettings* send) const override;
    void completeSettings(InputSettings& send) const override;

protected:
    ErrorCode prepareRead(const ChannelList& scan) override;
    ErrorCode ownProperty(const PropertyAccess& access) override;

    virtual bool isPacerRunning() const = 0;
    // Lets the pacer convert the channels that `row` names, for the range register.
    virtual void startPacer(uint32_t row, uint32_t divider) = 0;
    virtual void changePace(uint32_t divider) = 0;

private:
    double limitRate(double rate) const; // of conversions or scans
    uint32_t dividerOf(double rate) const;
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
