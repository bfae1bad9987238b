// What analog controls share, whether for input or output: the features of the device's module and an object
// for each of its channels.
#ifndef CSCL_ANALOG_CTRL_H
#define CSCL_ANALOG_CTRL_H

#include <algorithm>

#include "cscl/base/sub_object.h"

template <class Module>
struct AnalogChannel : SubObject {
    // The channel's map between codes and values. Sizes are in bytes.
    ErrorCode getScaleTable(int32_t& size, MapFuncPiece* pieces) const
    {
        uint32_t bytes = uint32_t(std::max(0, size));
        const ErrorCode result = owner->module<Module>()->GetScaleTable(tag, bytes, pieces);
        size = int32_t(bytes);
        return result;
    }
    ErrorCode setScaleTable(uint32_t size, MapFuncPiece* pieces) const
    {
        if (const ErrorCode refusal = owner->checkRules(WhenSelected | WhenNotRunning)) {
            return refusal;
        }
        return owner->module<Module>()->SetScaleTable(tag, size, pieces);
    }
};

template <class Features, class Channel>
class AnalogCtrlBase : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    Features m_features{{this}};
    ArrayImpl<Channel> m_channels; // empty while no device is selected

protected:
    ErrorCode onSelected() override
    {
        static_assert(MAX_AI_CH_COUNT == MAX_AO_CH_COUNT);
        const int32_t count = std::min(m_features.channelCount(), MAX_AI_CH_COUNT);
        for (int32_t channel = 0; channel < count; channel++) {
            m_channels.elements.push_back({{{this, uint32_t(channel)}}});
        }
        return count < 1 ? ErrorFuncNotSpted : Success;
    }
    void beforeRelease() override { m_channels.elements.clear(); }
};

#endif
