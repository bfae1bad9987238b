// The analog outputs of the KL-236: 2 channels of 12 bits.
#ifndef KL236_ANALOG_OUTPUT_H
#define KL236_ANALOG_OUTPUT_H

#include "drivers/common/analog/card_outputs.h"
#include "drivers/common/analog/pci_outputs.h"

constexpr AoSpec kOutputs = cardOutputs(12, {.first = 0x2F4, .step = 4, .unusedBits = 0xFFFFF}, 0x610C);

constexpr uint32_t kTriggerAt = 52; // in the settings

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = kLongPciOutputSettings,
    .state = cardOutputState(0x6134, 0x6190, 0xC660),
    .clock = pciOutputClock(1e6),
    .triggers =
        {
            .at = {kTriggerAt},
            .sources = {{SignalNone, SignalExternalTrigger0}},
            .actions = {TriggerStarts, TriggerStops},
            .delay = DelayCount::Signed,
            .delayAsWritten = true,
        },
};

// Its trigger has a level, too.
class Kl236Outputs final : public BufferedAoModule {
public:
    using BufferedAoModule::BufferedAoModule;

private:
    ErrorCode property(const PropertyAccess& access) override
    {
        constexpr uint32_t kLevelAt = kTriggerAt + 20;
        return access.id == CFG_TriggerSourceLevel ? m_output.plainProperty<double>(access, kLevelAt)
                                                   : BufferedAoModule::property(access);
    }
};

#endif
