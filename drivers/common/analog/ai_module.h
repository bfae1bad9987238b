// The analog inputs of every card: channel settings, instant reads, scaling maps and their properties.
// Clocked acquisition is `BufferedInput`'s.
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

class AiModule : public DaqAiModule, public ModulePart, public InputModule {
public:
    // The settings of a channel, in the order of a request.
    enum Setting : uint32_t { Connection, Gain, Coupling, Impedance, Bandwidth, Iepe, SettingCount };

    AiModule(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec);

    AccessMode getMode() override { return m_kernel.mode(); }
    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override;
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
    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override
    {
        return m_buffered.prepare(count, buffer);
    }
    ErrorCode BfdAiStart() override { return m_buffered.start(); }
    ErrorCode BfdAiStop() override { return m_buffered.stop(); }
    ErrorCode BfdAiRelease() override { return m_buffered.release(); }
    ErrorCode BfdAiGetData(uint32_t& count, void* raw, double* scaled, double* startTime, uint32_t* markCount,
                           DataMark* marks) override
    {
        return m_buffered.getData(count, raw, scaled, startTime, markCount, marks);
    }

    ErrorCode reload() override;
    ErrorCode reset() override { return m_buffered.release(); }
    void restore() override;

    uint32_t channels() const override { return m_spec.channels; }
    uint32_t channelCount() const override;
    bool differential(uint32_t channel) const override;
    void scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
               uint32_t position) const override;
    TriggerScale triggerScale(uint32_t source) const override;

protected:
    // Carries all settings of every channel; the kernel driver takes over the flagged ones.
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

    // Signals a successful change to those who watch the device, when the program wants it.
    ErrorCode notify(const PropertyAccess& access, ErrorCode result);

    // Makes the card take samples of these channels, if it does not do so by itself.
    virtual ErrorCode prepareRead(const ChannelList&) { return Success; }
    // Masks of the channels whose sensors the card reports to be broken.
    struct BrokenSensors {
        uint32_t shorted = 0;
        uint32_t open = 0;
    };
    virtual BrokenSensors brokenSensors(const ChannelList& scan, const void* raw);
    // A program has chosen other channels for the conversions that instant reads use.
    virtual void autoConvertChanged() {}
    // `ErrorPropNotSpted` for a property that the family does not have of its own.
    virtual ErrorCode ownProperty(const PropertyAccess&) { return ErrorPropNotSpted; }

    ErrorCode channelProperty(const PropertyAccess& access);
    ErrorCode autoConvertRate(const PropertyAccess& access);

    const ScaleMap& mapOf(uint32_t channel) const { return m_maps[channel]; }
    const VRG_INFO& rangeOf(const ScaleMap& map) const;
    const VRG_INFO* rangeInForce(uint32_t channel) const;
    void buildMap(uint32_t channel, const VRG_INFO& range);
    uint32_t calibrationCode(uint32_t channel, uint32_t gain,
                             uint32_t ofPair) const; // at its place in a sample

    AiSpec m_spec; // a copy: some cards tell a part of it themselves
    BufferedInput m_buffered;

private:
    uint32_t gainOf(uint32_t channel) const;
    void rebuildMaps();
    CalibrationReference referenceOf(const VRG_INFO& range) const;
    ChannelList mappedChannels() const;

    ErrorCode readScan(const ChannelList& scan, void* raw, double* scaled);
    ErrorCode fetch(const ChannelList& scan, void* samples);
    template <class Sample>
    void scaleSamples(const Sample* raw, double* values, uint32_t count, const ChannelList& scan,
                      uint32_t position) const;

    void replaceBroken(const BrokenSensors& broken, const ChannelList& scan, double* values);

    ErrorCode readOrder(const PropertyAccess& access) const;
    ErrorCode readRanges(const PropertyAccess& access);
    ErrorCode settingProperty(const PropertyAccess& access, uint32_t index);
    template <class Limit>
    ErrorCode autoConvertProperty(const PropertyAccess& access, uint32_t offset, Limit limit);
    uint32_t autoConvertStart() const;
    uint32_t autoConvertCount(uint32_t count) const;
    ErrorCode writeSetting(const PropertyAccess& access, uint32_t index);
    ErrorCode filterTypeProperty(const PropertyAccess& access) const;
    ErrorCode filterFrequencyProperty(const PropertyAccess& access);
    template <class Value>
    ErrorCode burnoutProperty(const PropertyAccess& access, uint32_t offset);
    ErrorCode sendRanges(const PropertyAccess& access, const uint32_t* types, const uint32_t* gains);
    ErrorCode sendSetting(const PropertyAccess& access, uint32_t index, const uint32_t* bytes);
    bool encode(uint32_t index, uint32_t& value) const;

    ScaleMap m_maps[kMaxChannels]; // of the physical channels
};

#endif
