// The analog-input controls: what they share, and instant reading.
#ifndef CSCL_AI_CTRL_H
#define CSCL_AI_CTRL_H

#include "cscl/ai/ai_objects.h"
#include "cscl/base/analog_ctrl.h"

class AiCtrlBaseImpl : public AnalogCtrlBase<AiFeaturesImpl, AiChannelImpl> {
public:
    using AnalogCtrlBase::AnalogCtrlBase;

    Lent<DaqAiModule> inputs() { return module<DaqAiModule>(); }
};

class InstantAiCtrlImpl : public AiCtrlBaseImpl {
public:
    using AiCtrlBaseImpl::AiCtrlBaseImpl;

    // Null when the device doesn't measure temperatures.
    CjcSettingImpl* getCjc() { return m_features.getThermoSupported() ? &m_cjc : nullptr; }

private:
    CjcSettingImpl m_cjc{{this}};
};

#endif
