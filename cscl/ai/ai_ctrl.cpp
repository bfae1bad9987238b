#include "cscl/ai/ai_ctrl.h"

#include <algorithm>

ErrorCode AiCtrlBaseImpl::onSelected()
{
    const int32_t count = std::min(m_features.channelCount(), MAX_AI_CH_COUNT);
    if (count < 1) {
        return ErrorFuncNotSpted;
    }
    for (int32_t channel = 0; channel < count; channel++) {
        m_channels.elements.push_back({{this, uint32_t(channel)}});
    }
    return Success;
}
