// What a channel returns when its sensor is broken. Programs choose that with three properties; how a card
// learns of a broken sensor is its own affair.
#ifndef BURNOUT_H
#define BURNOUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/device/device_spec.h"

// Fields of the shared block, for each channel. Only the plug-in writes them, and all but the return types
// are 64-bit floating point.
struct BurnoutLayout {
    uint32_t returnTypes;
    uint32_t openValues;
    uint32_t shortedValues = 0; // 0: a shorted sensor is not told from an open one
    uint32_t lastValues = 0;

    // All of them, where the last values come last.
    constexpr BlockRange fields(uint32_t channels) const
    {
        return {returnTypes, lastValues + channels * uint32_t(sizeof(double)) - returnTypes};
    }
};

// A bit for each channel.
struct BrokenSensors {
    uint32_t shorted = 0;
    uint32_t open = 0;
};

class Burnout {
public:
    Burnout(DaqKernStub& kernel, const BurnoutLayout& layout, const AiModule& inputs)
        : m_kernel(kernel)
        , m_layout(layout)
        , m_inputs(inputs)
    {
    }

    bool serves(PropertyId id) const { return fieldOf(id) != 0; }
    ErrorCode property(const PropertyAccess& access);

    // Puts what programs have chosen in place of the values of broken sensors; the values are those of the
    // channels from `start` on. Where channels can excite their sensors, only those that do are watched.
    void replaceBroken(const BrokenSensors& broken, uint32_t start, std::span<double> values);

    BurnoutRetType returnType(uint32_t channel) const;
    double openValue(uint32_t channel) const { return valueOf(m_layout.openValues, channel); }

private:
    uint32_t fieldOf(PropertyId id) const;
    template <class Value>
    ErrorCode valuesProperty(const PropertyAccess& access, uint32_t offset);
    double valueOf(uint32_t field, uint32_t channel) const;
    double replacement(uint32_t channel, bool shorted, double measured) const;

    DaqKernStub& m_kernel;
    const BurnoutLayout& m_layout;
    const AiModule& m_inputs;
};

#endif
