// The analog inputs of a simulated card, opened through its driver.
#ifndef OPEN_INPUTS_H
#define OPEN_INPUTS_H

#include <vector>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "tests/support/plug_in.h"

struct Limits {
    double low;
    double high;

    double span() const { return high - low; }
    double at(double part) const { return low + part * span(); }
};

// In volts or milliamperes
inline Limits limitsOf(ValueRange range)
{
    MathInterval interval = {};
    int32_t unit = 0;
    QueryVrgInfoDB(range, &unit, &interval, 0, nullptr);
    const double scale = unit == UnitMillivolt ? 1e-3 : 1;
    return {interval.Min * scale, interval.Max * scale};
}

struct OpenInputs {
    // `preset` gets the card before it is opened.
    explicit OpenInputs(uint32_t product, AccessMode mode = ModeWrite,
                        const std::function<void(sim::Card&)>& preset = {})
        : m_card(plugIn(product, preset))
        , m_device(m_card, mode)
    {
    }

    sim::Card& plugIn(uint32_t product, const std::function<void(sim::Card&)>& preset)
    {
        sim::Card& card = m_kernel.plugIn(product);
        if (preset) {
            preset(card);
        }
        return card;
    }

    sim::AnalogInput& simulated() const { return *m_card.module<sim::AnalogInput>(); }

    // With 0 samples the driver chooses.
    ErrorCode prepare(uint32_t samples = 0)
    {
        m_ringLength = samples;
        return m_inputs.BfdAiPrepare(m_ringLength, m_ring);
    }

    EventStatus statusOf(EventId event)
    {
        EventStatus status = {};
        status.Size = sizeof status;
        m_inputs.EventGetStatus(event, status);
        return status;
    }

    uint32_t unread() { return statusOf(EvtBufferedAiDataReady).AiDataReady.DataCount; }

    void acknowledge(uint32_t count)
    {
        EventStatus status = {};
        status.AiDataReady.DataCount = count;
        m_inputs.EventClearFlag(EvtBufferedAiDataReady, status);
    }

    template <class Value>
    ErrorCode set(PropertyId id, Value value, uint32_t flags = 0)
    {
        uint32_t size = sizeof value;
        return m_inputs.PropAccess(id, size, &value, flags);
    }

    template <class Value>
    ErrorCode setList(PropertyId id, std::vector<Value> values, uint32_t flags = 0)
    {
        uint32_t size = uint32_t(values.size() * sizeof(Value));
        return m_inputs.PropAccess(id, size, values.data(), flags);
    }

    template <class Value>
    std::vector<Value> list(PropertyId id)
    {
        uint32_t size = 0;
        m_inputs.PropAccess(id, size, nullptr, OpGet);
        std::vector<Value> values(size / sizeof(Value));
        m_inputs.PropAccess(id, size, values.data(), OpGet);
        return values;
    }

    template <class Value>
    Value get(PropertyId id)
    {
        return list<Value>(id).at(0);
    }

    // Settings of clocked acquisition as the kernel driver got them last.
    template <class Value>
    Value sent(uint32_t offset) const
    {
        return m_card.requests(IOCTL_FAI_SET_PARAM).back().get<Value>(offset);
    }

    sim::Kernel m_kernel;
    sim::Card& m_card;
    const OpenDevice m_device;
    DaqAiModule& m_inputs = *m_device.module<DaqAiModule>();
    const uint32_t m_channels = m_card.module<sim::AnalogInput>()->channels();
    uint32_t m_ringLength = 0; // of the last preparation
    void* m_ring = nullptr;
};

#endif
