// The parts of the analog-input controls.
#ifndef CSCL_AI_OBJECTS_H
#define CSCL_AI_OBJECTS_H

#include "cscl/base/analog_ctrl.h"

struct AiChannelImpl : AnalogChannel<DaqAiModule> {
    // These change the setting of other channels, too, where the hardware ties them to this one.
    ErrorCode setValueRange(ValueRange range) const;
    ErrorCode setSignalType(AiSignalType type) const;

    ErrorCode setSensorDescription(const wchar_t* text) const;

private:
    static constexpr uint32_t kAllChannels = UINT32_MAX;

    // The channel that has the setting in common with this one; this one when there is none.
    uint32_t rangePartner() const;
    uint32_t signalPartner() const;
    ErrorCode setWithPartner(PropertyId id, int32_t value, uint32_t (AiChannelImpl::*partner)() const) const;
};

struct AiFeaturesImpl : SubObject {
    int32_t getChannelType() const;
    bool getThermoSupported() const;
};

// Cold-junction compensation.
struct CjcSettingImpl : SubObject {};

#endif
