// The record and the triggers of the clocked counter controls.
#ifndef CSCL_BUFFERED_CNTR_OBJECTS_H
#define CSCL_BUFFERED_CNTR_OBJECTS_H

#include "cscl/cntr/cntr_ctrl.h"

// Kept here until the control prepares.
class BfdCntrRecordImpl : public RecordImpl {
public:
    using RecordImpl::RecordImpl;

    int32_t get(PropertyId id) const override;
    ErrorCode set(PropertyId id, int32_t value) override;

    std::atomic<int32_t> sectionLength = kDefaultSamples;
    std::atomic<int32_t> sectionCount = 0; // 0: without an end
};

// The device has the source, edge, level and hysteresis of each counter; the program works with those of the
// range's first one. The other settings are only kept: no property carries them.
class BfdCntrTriggerImpl : public TriggerImpl {
public:
    BfdCntrTriggerImpl(DaqCtrlBaseImpl* control, uint32_t index)
        : TriggerImpl(control, index, kAnalogTriggers)
    {
    }

    SignalDrop source() const override { return first().element<SignalDrop>(CFG_TriggerSources); }
    ActiveSignal edge() const override
    {
        return first().element<ActiveSignal>(CFG_TriggerSourcesEdge, RisingEdge);
    }
    double level() const override { return first().element<double>(CFG_TriggerSourcesLevel); }
    double hysteresisIndex() const override
    {
        return first().element<double>(CFG_TriggerSourcesHysteresisIndex);
    }
    TriggerAction action() const override { return m_action; }
    FilterType filterType() const override { return m_filterType; }
    double filterCutoffFreq() const override { return m_filterCutoffFreq; }

    ErrorCode setSource(SignalDrop source) override { return set(CFG_TriggerSources, source); }
    ErrorCode setEdge(ActiveSignal edge) override { return set(CFG_TriggerSourcesEdge, edge); }
    ErrorCode setLevel(double level) override { return set(CFG_TriggerSourcesLevel, level); }
    ErrorCode setHysteresisIndex(double index) override
    {
        return set(CFG_TriggerSourcesHysteresisIndex, index);
    }
    ErrorCode setAction(TriggerAction action) override;
    ErrorCode setFilterType(FilterType type) override { return owner->keep(m_filterType, type); }
    ErrorCode setFilterCutoffFreq(double frequency) override
    {
        return owner->keep(m_filterCutoffFreq, frequency);
    }
    ErrorCode setDelayCount(int32_t count) override { return owner->keep(m_delayCount, count); }

    // Gives another counter the same trigger.
    ErrorCode copyTo(uint32_t counter) const;

private:
    SubObject first() const { return {owner, uint32_t(owner->as<CntrCtrlBaseImpl>().getChannelStart())}; }
    template <class Value>
    ErrorCode set(PropertyId list, Value value) const
    {
        return first().setElement(list, value, kSettingRules);
    }

    std::atomic<TriggerAction> m_action = TriggerAction();
    std::atomic<FilterType> m_filterType = FilterType();
    std::atomic<double> m_filterCutoffFreq = 0;
};

#endif
