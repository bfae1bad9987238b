// The analog-input controls: what they share, and instant reading.
#ifndef CSCL_AI_CTRL_H
#define CSCL_AI_CTRL_H

#include "cscl/ai/ai_objects.h"

class AiCtrlBaseImpl : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    DaqAiModule& inputs() { return module<DaqAiModule>(); }
    int32_t channelCount() { return isSelected() ? readValue<int32_t>(module(), CFG_ChannelCount) : 0; }

    AiFeaturesImpl m_features{{this}};
    ArrayImpl<AiChannelImpl> m_channels; // empty while no device is selected

protected:
    ErrorCode onSelected() override;
    void beforeRelease() override { m_channels.elements.clear(); }
};

class InstantAiCtrlImpl : public AiCtrlBaseImpl {
public:
    using AiCtrlBaseImpl::AiCtrlBaseImpl;

    CjcSettingImpl m_cjc{{this}};
};

#endif
