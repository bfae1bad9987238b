// The channels of a module and what clocked acquisition asks of it. A module derives from this class, and a
// family overrides what its description cannot say. All hooks are called with the device locked.
#ifndef INPUT_MODULE_H
#define INPUT_MODULE_H

#include "drivers/common/clocked/buffered_input_spec.h"
#include "drivers/common/clocked/settings_block.h"

// Physical channels in the order in which they are read.
struct ChannelList {
    uint8_t channels[kMaxChannels];
    uint32_t count = 0;

    void add(uint32_t channel) { channels[count++] = uint8_t(channel); }
    const uint8_t* begin() const { return channels; }
    const uint8_t* end() const { return channels + count; }
};

using InputSettings = SettingsBlock;

// Whether a trigger ends the acquisition.
bool hasStopTrigger(const InputSettings& settings, const InputSettingsLayout& layout);

// The channels of a scan: as many as the program asked for, and as the card reads. Neither is 0.
struct ScanCounts {
    uint32_t asked;
    uint32_t scanned;
};

// How an acquisition is started.
enum class RunMode : uint32_t { None = 0, Finite = 1, Endless = 2 };

class InputModule {
public:
    // Channels
    virtual uint32_t channels() const = 0;     // physical ones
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
    // `count` channels from `start` on, or each channel once.
    ChannelList channelsFrom(uint32_t start, uint32_t count) const;
    ChannelList allChannelsFrom(uint32_t start) const;

    // Values of raw samples, where they have any; the first one stands at `position` of the scan.
    virtual void scale(const void* /*raw*/, double* /*values*/, uint32_t /*count*/,
                       const ChannelList& /*scan*/, uint32_t /*position*/) const
    {
    }

    // Settings. The two that adjust make of a program's value what the card makes of it, and answer a warning
    // when that is something else. `start` is as the program wrote it.
    virtual ErrorCode adjustScanStart(uint32_t& start) const;
    virtual ErrorCode adjustScanCount(uint32_t start, uint32_t& count) const;
    // Whether triggers take a source beside those that the description lists.
    virtual bool isTriggerSource(SignalDrop /*source*/) const { return false; }
    // A program's value has been stored at this offset of the settings; others may have to follow it.
    virtual void settingWritten(uint32_t /*offset*/, InputSettings& /*settings*/) {}
    // The last word on settings that are about to be sent.
    virtual ErrorCode completeSettings(InputSettings& /*send*/) const { return Success; }

    // The clock: the rates that a channel can have, and the words that come closest to one of these.
    // `setClock` answers the rate that these make.
    virtual Bounds rateBounds(const ScanCounts& counts) const;
    virtual double setClock(double rate, const ScanCounts& counts, InputSettings& send) const;
    virtual double timeBase() const { return m_bufferedSpec.clock.timeBase; } // of the divider, in Hz

    // A run. `chooseRing` answers as `ringSize` does; an error ends the preparation.
    virtual ErrorCode chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples);
    // The kernel driver has the settings and the ring.
    virtual ErrorCode afterPrepare() { return Success; }
    // The acquisition is about to start in this way; with `RunMode::None` it does not.
    virtual ErrorCode beforeStart(RunMode& /*mode*/) { return Success; }

protected:
    explicit InputModule(const BufferedInputSpec& spec)
        : m_bufferedSpec(spec)
    {
    }
    ~InputModule() = default;

    const BufferedInputSpec& m_bufferedSpec;
};

#endif
