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
    int32_t samples = 0;       // in the buffer
    int32_t intervalCount = 0; // from one report of data to the next

    ErrorCode keep(int32_t ScanChannelImpl::*member, int32_t value);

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

    virtual int32_t get(PropertyId id) const;
    virtual ErrorCode set(PropertyId id, int32_t value);
};

// One of a trigger's settings, for example `&TriggerIds::edge`.
using TriggerSetting = PropertyId TriggerIds::*;

class TriggerImpl : public SubObject {
public:
    TriggerImpl(DaqCtrlBaseImpl* control, uint32_t index, std::span<const TriggerIds> triggers)
        : SubObject{control, index}
        , ids(triggers[index])
    {
    }
    virtual ~TriggerImpl() = default;

    // Every setting fits a double.
    virtual double get(TriggerSetting setting) const;
    virtual ErrorCode set(TriggerSetting setting, double value);

    const TriggerIds& ids;
    int32_t delayCount = 0; // in the control's unit; the control hands it on when it prepares

protected:
    ErrorCode setDelayCount(int32_t count);
};

#endif
