// The channels of a module and what clocked acquisition asks of it. A module derives from this class, and a
// family overrides what its description cannot say.
#ifndef INPUT_MODULE_H
#define INPUT_MODULE_H

#include <string.h>

#include <algorithm>

#include "drivers/common/clocked/buffered_input_spec.h"

constexpr uint32_t kMaxChannels = 32;

// Physical channels in the order in which they are read.
struct ChannelList {
    uint8_t channels[kMaxChannels];
    uint32_t count = 0;

    void add(uint32_t channel) { channels[count++] = uint8_t(channel); }
    const uint8_t* begin() const { return channels; }
    const uint8_t* end() const { return channels + count; }
};

using InputSettings = SettingsBlock;

class InputModule {
public:
    virtual uint32_t channels() const = 0;     // physical ones, a power of two
    virtual uint32_t channelCount() const = 0; // that can be read: a differential pair counts once
    virtual bool differential(uint32_t /*channel*/) const { return false; }

    // A differential pair is read through its even channel.
    uint32_t readChannel(uint32_t channel) const { return differential(channel) ? channel & ~1u : channel; }
    // The channel after this one, from the last to the first.
    uint32_t nextChannel(uint32_t channel) const
    {
        return (readChannel(channel) + (differential(channel) ? 2 : 1)) % channels();
    }
    // The channels that these stand for in a mask.
    uint32_t bitsOf(uint32_t channel) const { return (differential(channel) ? 3u : 1u) << channel; }
    // `count` channels from `start` on.
    ChannelList channelsFrom(uint32_t start, uint32_t count) const;

    // Values of raw samples; the first one stands at `position` of the scan.
    virtual void scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                       uint32_t position) const = 0;

    // The sample rate of each channel that comes closest to the one asked for. The program asked for
    // `stored` channels, `scanned` ones are read. With `send`, the clock's words go into these settings.
    virtual ErrorCode adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                                 InputSettings* send) const;
    virtual double timeBase() const { return m_bufferedSpec.clock.timeBase; } // of the clock, in Hz
    virtual TriggerScale triggerScale(uint32_t source) const;
    // Loads the clock of the settings in force, on cards where the kernel driver does not do that.
    virtual ErrorCode prepareClock() { return Success; }
    // The last word on settings that are about to be sent.
    virtual ErrorCode completeSettings(InputSettings& /*send*/) const { return Success; }

protected:
    explicit InputModule(const BufferedInputSpec& spec)
        : m_bufferedSpec(spec)
    {
    }
    ~InputModule() = default;

    // What the clock makes of a rate of all conversions together.
    double limitRate(double rate) const;
    uint32_t dividerOf(double rate) const;

private:
    // Both answer the rate that the clock makes.
    double tuneClock(double rate, InputSettings* send) const;
    double divideClock(double rate, uint32_t scanned, InputSettings* send) const;

protected:
    const BufferedInputSpec& m_bufferedSpec;
};

#endif
