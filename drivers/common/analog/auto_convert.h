// Analog inputs that convert their channels over and over, for instant reads. Programs set the pace and the
// channels with three properties.
#ifndef AUTO_CONVERT_H
#define AUTO_CONVERT_H

#include "drivers/common/analog/ai_module.h"

// Fields of the shared block. Only the plug-in writes them.
struct AutoConvertLayout {
    uint32_t rate; // 64-bit floating point, samples a second
    uint32_t divider;
    uint32_t start; // channels
    uint32_t count;
};

// Offered as `part<..., kInputs, kClockedInputs, kAutoConvert>`. The pace has the bounds and the time base of
// clocked acquisition.
class AutoConvertInputs : public AiModule {
public:
    AutoConvertInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec,
                      const AutoConvertLayout& layout)
        : AiModule(device, spec, bufferedSpec)
        , m_autoConvert(layout)
    {
    }

protected:
    ErrorCode property(const PropertyAccess& access) override;

    // Keeps a program's rate and its divider in the block.
    virtual void storePace(double rate);
    // Gives the card what the block says.
    virtual void loadPace() {}
    // Does so at once, unless a clocked acquisition has the converters: then the next read has to.
    void paceChanged();
    bool m_paceDeferred = false;
    // A program has written which channels are converted.
    virtual void convertedChannelsChanged() {}

    // Of all conversions together. Without a rate, which nobody has set then, they are as fast as can be.
    uint32_t dividerOf(double rate) const;
    uint32_t firstConverted() const;
    virtual uint32_t mostConverted() const { return channelCount(); }

    const AutoConvertLayout& m_autoConvert;

private:
    ErrorCode paceProperty(const PropertyAccess& access);
    template <class Adjust>
    ErrorCode channelsProperty(const PropertyAccess& access, uint32_t offset, Adjust adjust);
};

#endif
