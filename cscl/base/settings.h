// The objects through which programs set up a buffered control: channels to scan, clocks, triggers, record.
// The control has them as members:
//
//     ScanChannelImpl m_scanChannel{{this}};
//     ConvertClockImpl m_convertClock{{this}, kAnalogClock};
//     TriggerImpl m_triggers[2] = {{this, 0, kAnalogTriggers}, {this, 1, kAnalogTriggers}};
#ifndef CSCL_SETTINGS_H
#define CSCL_SETTINGS_H

#include "cscl/base/sub_object.h"
#include "cscl/base/trigger_ids.h"

constexpr int32_t kDefaultSamples = 1024;

struct ScanChannelImpl : SubObject {
    // Of each channel. Kept here until the control prepares.
    std::atomic<int32_t> samples = 0;       // in the buffer
    std::atomic<int32_t> intervalCount = 0; // from one report of data to the next

    ErrorCode keep(std::atomic<int32_t>& setting, int32_t value) const;

    // For the control, when it gets a device, prepares, and loses the device.
    void load(int32_t sectionLength);
    ErrorCode apply(uint32_t channels, uint32_t& bufferLength) const;
    void clear() { samples = intervalCount = 0; }
};

struct ScanClockImpl : SubObject {};

struct ConversionImpl : SubObject {};

struct NosFltChannelImpl : SubObject {};

struct ClockIds {
    PropertyId source;
    PropertyId rate;
};

constexpr ClockIds kAnalogClock = {CFG_ConvertClockSource, CFG_ConvertClockRatePerChannel};
constexpr ClockIds kDiClock = {CFG_DiConvertClockSource, CFG_DiConvertClockRatePerPort};
constexpr ClockIds kDoClock = {CFG_DoConvertClockSource, CFG_DoConvertClockRatePerPort};

struct ConvertClockImpl : SubObject {
    ClockIds ids;
};

// Lengths and counts of a record, named by their analog properties.
class RecordImpl : public SubObject {
public:
    explicit RecordImpl(DaqCtrlBaseImpl* control)
        : SubObject{control}
    {
    }
    virtual ~RecordImpl() = default;

    virtual int32_t get(PropertyId id) const { return value<int32_t>(id, id == CFG_RecordCycles ? 1 : 0); }
    virtual ErrorCode set(PropertyId id, int32_t value) { return setValue(id, value, kSettingRules); }
};

class TriggerImpl : public SubObject {
public:
    TriggerImpl(DaqCtrlBaseImpl* control, uint32_t index, std::span<const TriggerIds> triggers)
        : SubObject{control, index}
        , m_ids(triggers[index])
    {
    }
    virtual ~TriggerImpl() = default;

    virtual SignalDrop source() const { return value<SignalDrop>(m_ids.source); }
    virtual ActiveSignal edge() const { return value<ActiveSignal>(m_ids.edge); }
    virtual double level() const { return value<double>(m_ids.level); }
    virtual double hysteresisIndex() const { return value<double>(m_ids.hysteresisIndex); }
    virtual TriggerAction action() const { return value<TriggerAction>(m_ids.action); }
    virtual FilterType filterType() const { return value<FilterType>(m_ids.filterType); }
    virtual double filterCutoffFreq() const { return value<double>(m_ids.filterCutoffFreq); }
    int32_t delayCount() const { return m_delayCount; }

    virtual ErrorCode setSource(SignalDrop source) { return setValue(m_ids.source, source, kSettingRules); }
    virtual ErrorCode setEdge(ActiveSignal edge) { return setValue(m_ids.edge, edge, kSettingRules); }
    virtual ErrorCode setLevel(double level) { return setValue(m_ids.level, level, kSettingRules); }
    virtual ErrorCode setHysteresisIndex(double index) // also while the control runs
    {
        return setValue(m_ids.hysteresisIndex, index, ThenNotify);
    }
    virtual ErrorCode setAction(TriggerAction action)
    {
        return setValue(m_ids.action, action, kSettingRules);
    }
    virtual ErrorCode setFilterType(FilterType type)
    {
        return setValue(m_ids.filterType, type, kSettingRules);
    }
    virtual ErrorCode setFilterCutoffFreq(double frequency)
    {
        return setValue(m_ids.filterCutoffFreq, frequency, kSettingRules);
    }
    virtual ErrorCode setDelayCount(int32_t count);

    // For the control, when it gets a device, prepares, and loses the device. The device's unit of delay is
    // `factor` times finer than the program's.
    void loadDelay(int32_t factor);
    void applyDelay(int32_t factor);
    void clear() { m_delayCount = 0; }

protected:
    const TriggerIds& m_ids;
    std::atomic<int32_t> m_delayCount = 0; // kept here until the control prepares
};

#endif
