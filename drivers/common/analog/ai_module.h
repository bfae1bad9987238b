// The analog inputs of every card: channel settings, instant reads, scaling maps, trigger levels and their
// properties. Clocked acquisition is `BufferedInput`'s.
//
// A driver offers them as `part<AiModule, kInputs, kClockedInputs>` with its two descriptions. What these
// cannot say, a family puts into a class of its own, derived from this one, in the hooks below and in those
// of `InputModule`.
#ifndef AI_MODULE_H
#define AI_MODULE_H

#include "drivers/common/analog/ai_spec.h"
#include "drivers/common/analog/scale_map.h"
#include "drivers/common/clocked/buffered_input.h"
#include "drivers/common/device/module_part.h"

extern const InputKind kAnalogInput;

class AiModule : public FunctionModule<DaqAiModule>, public InputModule {
public:
    // The settings of a channel, in the order of a request.
    enum Setting : uint32_t { Connection, Gain, Coupling, Impedance, Bandwidth, Iepe, SettingCount };

    AiModule(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec);

    ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override;
    ErrorCode SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces) override;

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override
    {
        return m_buffered.eventHandle(id, handle);
    }
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        return m_buffered.eventStatus(id, status);
    }
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override
    {
        return m_buffered.clearEvent(id, status);
    }
    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override;
    ErrorCode BfdAiStart() override;
    ErrorCode BfdAiStop() override { return m_buffered.stop(); }
    ErrorCode BfdAiRelease() override { return m_buffered.release(); }
    ErrorCode BfdAiGetData(uint32_t& count, void* raw, double* scaled, double* startTime, uint32_t* markCount,
                           DataMark* marks) override
    {
        return m_buffered.getData(count, raw, scaled, startTime, markCount, marks);
    }

    void reload() override;
    ErrorCode reset() override { return m_buffered.release(); }
    void restore() override { resendSettings(); }
    void restored() override { rebuildMaps(); }

    uint32_t channels() const override { return m_spec.channels; }
    uint32_t channelCount() const override;
    bool differential(uint32_t channel) const override;
    void scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
               uint32_t position) const override;
    bool isTriggerSource(SignalDrop source) const override;
    ErrorCode completeSettings(InputSettings& send) const override;
    ErrorCode beforeStart(RunMode& mode) override;

    // For the other parts of the driver, which hold the device's lock.
    bool isRunning() const { return m_buffered.state() == Running; } // clocked acquisition
    const AiSpec& spec() const { return m_spec; }
    uint32_t settingOf(Setting setting, uint32_t channel) const; // in force
    const VRG_INFO& rangeOf(uint32_t channel) const;             // that its map was built for
    // Sends all channel settings again and builds the ranges' maps anew.
    ErrorCode resendSettings();
    // How often the card has been sent channel settings, each time in place of those of a calibration.
    uint32_t settingsSent() const { return m_settingsSent; }

protected:
    // Properties. A family serves its own and leaves the others to this one; the database is asked for those
    // that answer `ErrorPropNotSpted`.
    virtual ErrorCode property(const PropertyAccess& access);

    // Channel settings. A request carries all of every channel; the kernel driver takes the flagged ones.
    struct ChannelRequest {
        uint32_t changed = 0; // a bit for each setting
        uint32_t first = 0;
        uint32_t count = 0;
        uint8_t settings[kMaxChannels][SettingCount] = {};

        bool changes(Setting setting) const { return (changed >> setting & 1) != 0; }
        void set(Setting setting, uint32_t channel, uint32_t value)
        {
            changed |= 1u << setting;
            settings[channel][setting] = uint8_t(value);
        }
    };
    ChannelRequest currentSettings() const;
    ErrorCode configure(const ChannelRequest& request);
    // Settings that must go along with the ones that a program changes.
    virtual void completeRequest(ChannelRequest&) const {}
    // The card has the settings of this request.
    virtual ErrorCode settingsTaken(const ChannelRequest& request);

    // Instant reads: the samples of one or more channels that exist; `scaled` can be null.
    virtual ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled);

    // Scaling maps
    const ScaleMap& mapOf(uint32_t channel) const { return m_maps[channel]; }
    virtual const VRG_INFO* rangeInForce(uint32_t channel) const; // null for one that we don't know
    // Every channel gets the map of its range and calibration codes.
    void rebuildMaps();
    void buildMap(uint32_t channel, const VRG_INFO& range);
    // The range's own map: a line through its ends, or through the channel's calibration codes.
    virtual void drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const;
    struct CalibrationCodes {
        uint32_t first; // at their place in a sample
        uint32_t second;
    };
    CalibrationCodes calibrationCodes(uint32_t channel, const VRG_INFO& range) const;
    // Which of the card's pairs of codes belongs to a channel in a range.
    virtual uint32_t calibrationPair(uint32_t channel, const VRG_INFO&) const { return channel; }

    // Triggers. The channel whose range sets the scale of a source; none: the description's scale counts.
    virtual std::optional<uint32_t> comparedChannel(SignalDrop source) const;
    CodeScale levelScale(SignalDrop source) const;
    CodeScale hysteresisScale(SignalDrop source) const;
    ErrorCode checkLevel(SignalDrop source, double level) const;
    bool hasOldLevels() const;

    AiSpec m_spec; // a copy: some cards tell a part of it themselves
    BufferedInput m_buffered;

private:
    void followRange(uint32_t channel);
    void followRanges(const ChannelList& scan);
    ErrorCode fetch(const ChannelList& scan, void* samples);
    template <class Sample>
    void scaleSamples(const Sample* raw, double* values, uint32_t count, const ChannelList& scan,
                      uint32_t position) const;

    ErrorCode accessProperty(const PropertyAccess& access) final;
    ErrorCode numberingProperty(const PropertyAccess& access) const;
    ErrorCode readRanges(const PropertyAccess& access);
    ErrorCode settingProperty(const PropertyAccess& access, Setting setting);
    ErrorCode writeSetting(const PropertyAccess& access, Setting setting);
    ErrorCode sendSetting(const PropertyAccess& access, Setting setting, const uint32_t* bytes);
    bool encode(Setting setting, uint32_t channel, uint32_t& value) const;
    ErrorCode filterTypeProperty(const PropertyAccess& access) const;
    ErrorCode filterFrequencyProperty(const PropertyAccess& access);
    ErrorCode comparatorProperty(const PropertyAccess& access, uint32_t trigger,
                                 const ComparatorSetting& setting);

    ScaleMap m_maps[kMaxChannels]; // of the physical channels
    uint32_t m_settingsSent = 0;
};

#endif
