// The counter controls: what they share, and the instant ones.
//
// A control works on a range of counters, which goes on at counter 0 after the last one. It runs them while
// it is enabled and has a range; the two can be set in any order.
#ifndef CSCL_CNTR_CTRL_H
#define CSCL_CNTR_CTRL_H

#include <algorithm>
#include <functional>
#include <optional>
#include <string.h>

#include "cscl/base/settings.h"
#include "cscl/cntr/cntr_objects.h"

class CntrCtrlBaseImpl : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    Lent<DaqCtModule> counters() { return module<DaqCtModule>(); }

    int32_t getChannelStart() const { return m_channelStart; } // -1 without a range
    int32_t getChannelCount() const { return m_channelCount; }
    virtual ErrorCode setChannelStart(int32_t start) = 0;
    virtual ErrorCode setChannelCount(int32_t count) = 0;
    bool getEnabled() const { return m_enabled; }
    ErrorCode setEnabled(bool enabled);
    // Null without a range, or when the device has no noise filter. It is that of the first counter; a new
    // range shows when the program asks again.
    NosFltChannelImpl* getNoiseFilter();

    CntrFeaturesImpl m_features{{this}};
    // As many as the device has counters. They stay until the control gets its next device.
    ArrayImpl<CntrChannelImpl> m_channels;

protected:
    ErrorCode onSelected() override;
    void beforeRelease() override;

    // Starts the counters of the range, afresh when they run, or stops them. With the lock.
    virtual ErrorCode StartCounter(bool start) = 0;

    // `ErrorFuncNotInited` without a device, and while the control lets go of it.
    ErrorCode checkBound() const { return isSelected() && !isLeaving() ? Success : ErrorFuncNotInited; }
    int32_t counterCount() const { return m_counterCount; }
    bool IsValidChannel() const;

    std::recursive_mutex m_ctrlLock; // of the range and of starting and stopping
    std::atomic<int32_t> m_channelStart = -1;
    std::atomic<int32_t> m_channelCount = 1;
    std::atomic<bool> m_enabled = false;

private:
    std::atomic<int32_t> m_counterCount = 0;
    NosFltChannelImpl m_noiseFilters[MAX_CNTR_CH_COUNT] = {{{this, 0}}, {{this, 1}}, {{this, 2}},
                                                           {{this, 3}}, {{this, 4}}, {{this, 5}},
                                                           {{this, 6}}, {{this, 7}}};
};

// Counting and measuring on request, and pulse output. The kinds differ in the module's operation that starts
// them.
class InstantCntrCtrlImpl : public CntrCtrlBaseImpl {
public:
    using StartOperation = ErrorCode (*)(DaqCtModule& counters, uint32_t start, uint32_t count);

    // Programs listen to `event`, which is that of counter 0, for that event of every counter.
    InstantCntrCtrlImpl(const ControlKind& kind, StartOperation start, std::optional<EventId> event = {})
        : CntrCtrlBaseImpl(kind)
        , m_startOperation(start)
        , m_event(event)
    {
    }

    ErrorCode setChannelStart(int32_t start) override;
    ErrorCode setChannelCount(int32_t count) override;
    void addEventHandler(EventId event, ZelEventHandler handler, void* user) override;

    // Reads the first `count` counters of the range with one of the module's operations.
    template <class Operation, class Value>
    ErrorCode ReadOnce(Operation read, uint32_t count, Value* values)
    {
        if (isSelected() && !IsValidChannel()) {
            return ErrorFuncNotInited; // some modules would read a counter
        }
        const uint32_t part = std::min(count, uint32_t(m_channelCount));
        const ErrorCode result = std::invoke(read, counters(), uint32_t(m_channelStart), part, values);
        return result == Success && part < count ? WarningParamOutOfRange : result;
    }
    // After any answer of the module but `Success` the values are the last good ones.
    template <class Operation, class Value>
    ErrorCode Read(Operation read, uint32_t count, Value* values)
    {
        const ErrorCode result = ReadOnce(read, count, values);
        const bool isNew = result == Success || result == WarningParamOutOfRange;
        const std::lock_guard lock(m_lastValuesLock);
        for (uint32_t i = 0; i < std::min(count, uint32_t(m_channelCount)); i++) {
            void* const last = m_lastValues[(uint32_t(m_channelStart) + i) % MAX_CNTR_CH_COUNT];
            if (isNew) {
                memcpy(last, &values[i], sizeof *values);
            } else {
                memcpy(&values[i], last, sizeof *values);
            }
        }
        return result;
    }

protected:
    void beforeRelease() override;
    bool IsValidEvent(EventId event) override { return event == m_event; }
    std::vector<EventId> kernelEvents(EventId event) override;
    void OnKernEvent(EventId event) override;
    ErrorCode StartCounter(bool start) override;
    void RefreshState() override;

    // Snapshots end with the range they were begun for. Without the lock, since handlers may be waited for.
    virtual void endSnapshots() {}

private:
    ErrorCode setRange(std::atomic<int32_t>& part, int32_t value);
    void forgetLastValues();

    const StartOperation m_startOperation;
    const std::optional<EventId> m_event;
    std::mutex m_lastValuesLock; // of the next
    std::byte m_lastValues[MAX_CNTR_CH_COUNT][sizeof(PulseWidth)]{};
};

// High and low periods as pairs, for `Read`.
ErrorCode readPulseWidths(DaqCtModule& counters, uint32_t start, uint32_t count, PulseWidth* values);

#endif
