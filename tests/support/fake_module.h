// Modules for tests that need no driver: their properties and events are whatever the test says.
//
//     class Ai : public FakeModule<DaqAiModule> {
//         ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override ...
//     };
//
//     Ai ai;
//     ai.set(CFG_FeatureChannelNumberMax, 15);            // one 32-bit value
//     ai.set(CFG_FeatureVrgTypes, V_Neg5To5, V_0To10);    // a list
//     ai.set<uint8_t>(CFG_FeatureNoiseFilterOfChannels, 1, 0, 1);
//     ai.set(CFG_Description, L"AI of a test");
//     ai.refuseWrite(CFG_ChannelCount, ErrorPropReadOnly);
//     ai.mode = ModeRead;
//     ...                                                 // run the code under test
//     ai.get<double>(CFG_ConvertClockRatePerChannel);     // what was written
//     ai.writes();                                        // all writes in their order
//
// A property that was never set answers `ErrorPropNotSpted` to reads and writes. Operations of the module
// are overridden as above, or scripted with the mocks of mock_modules.h, which are `FakeModule`s too.
// This header needs no GoogleTest, so a plug-in built for tests can use it.
#ifndef FAKE_MODULE_H
#define FAKE_MODULE_H

#include <map>
#include <mutex>
#include <string.h>
#include <type_traits>
#include <utility>
#include <vector>

#include "user/daq_module.h"
#include "user/prop_copy.h"

// The words of an event's status as buffered inputs and outputs use them.
inline EventStatus dataStatus(uint32_t count, uint32_t offset = 0, uint32_t stopped = 0, uint32_t records = 0)
{
    EventStatus status = {};
    status.AiDataReady = {count, offset, 0, stopped, records};
    return status;
}

struct PropertyWrite {
    PropertyId id;
    uint32_t flags;
    std::vector<uint8_t> value;
};

template <class Interface>
class FakeModule : public Interface {
public:
    int32_t number = 0;
    AccessMode mode = ModeWrite;

    template <class Value, class... More>
    void set(PropertyId id, Value first, More... more)
    {
        static_assert(std::is_trivially_copyable_v<Value> && !std::is_pointer_v<Value>);
        const Value values[] = {first, static_cast<Value>(more)...};
        setBytes(id, values, sizeof values);
    }

    void set(PropertyId id, const wchar_t* text) { setBytes(id, text, (wcslen(text) + 1) * sizeof *text); }

    void setBytes(PropertyId id, const void* value, size_t size)
    {
        const auto* bytes = static_cast<const uint8_t*>(value);
        std::lock_guard lock(m_mutex);
        m_values[id].assign(bytes, bytes + size);
    }

    void remove(PropertyId id)
    {
        std::lock_guard lock(m_mutex);
        m_values.erase(id);
    }

    // From now on reads or writes of the property get this answer and do nothing. `Success` ends it.
    void refuseRead(PropertyId id, ErrorCode answer) { refuse(m_readRefusals, id, answer); }
    void refuseWrite(PropertyId id, ErrorCode answer) { refuse(m_writeRefusals, id, answer); }

    // The first element of a property; zero when there is none.
    template <class Value>
    Value get(PropertyId id) const
    {
        std::lock_guard lock(m_mutex);
        Value value{};
        const auto entry = m_values.find(id);
        if (entry != m_values.end() && entry->second.size() >= sizeof value) {
            memcpy(&value, entry->second.data(), sizeof value);
        }
        return value;
    }

    // Every write that reached the module, refused ones too.
    std::vector<PropertyWrite> writes() const
    {
        std::lock_guard lock(m_mutex);
        return m_writes;
    }

    // Makes the module offer an event, which `signal` then raises. The machine must have an event device, a
    // simulated one for instance.
    void addEvent(EventId id)
    {
        HANDLE handle = CreateEvent(nullptr, false, false, nullptr);
        std::lock_guard lock(m_mutex);
        m_events[id].handle = handle;
    }

    void setStatus(EventId id, const EventStatus& status)
    {
        std::lock_guard lock(m_mutex);
        m_events[id].status = status;
    }

    void signal(EventId id, const EventStatus& status = {})
    {
        setStatus(id, status);
        HANDLE handle = nullptr;
        EventGetHandle(id, handle);
        SetEvent(handle);
    }

    // Every event that was cleared, and the count of data that this acknowledged.
    std::vector<std::pair<EventId, uint32_t>> clears() const
    {
        std::lock_guard lock(m_mutex);
        return m_clears;
    }

    int32_t getNumber() override { return number; }
    AccessMode getMode() override { return mode; }

    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override
    {
        std::lock_guard lock(m_mutex);
        return flags & OpGet ? read(id, size, buffer) : write(id, size, buffer, flags);
    }

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override
    {
        std::lock_guard lock(m_mutex);
        const auto event = m_events.find(id);
        if (event == m_events.end()) {
            return ErrorEventNotSpted;
        }
        handle = event->second.handle;
        return Success;
    }

    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        std::lock_guard lock(m_mutex);
        const auto event = m_events.find(id);
        if (event == m_events.end()) {
            return ErrorEventNotSpted;
        }
        memcpy(status.Words, event->second.status.Words, sizeof status.Words);
        return Success;
    }

    ErrorCode EventClearFlag(EventId id, EventStatus& status) override
    {
        std::lock_guard lock(m_mutex);
        if (!m_events.count(id)) {
            return ErrorEventNotSpted;
        }
        m_clears.push_back({id, status.General.lParam});
        return Success;
    }

private:
    struct Event {
        HANDLE handle = nullptr;
        EventStatus status = {};
    };
    using Refusals = std::map<PropertyId, ErrorCode>;

    void refuse(Refusals& refusals, PropertyId id, ErrorCode answer)
    {
        std::lock_guard lock(m_mutex);
        refusals[id] = answer;
    }

    ErrorCode read(PropertyId id, uint32_t& size, void* buffer)
    {
        if (const ErrorCode refusal = m_readRefusals[id]) {
            return refusal;
        }
        const auto entry = m_values.find(id);
        if (entry == m_values.end()) {
            return ErrorPropNotSpted;
        }
        return DefCopyPtr(entry->second.data(), uint32_t(entry->second.size()), buffer, size);
    }

    ErrorCode write(PropertyId id, uint32_t size, const void* buffer, uint32_t flags)
    {
        const auto* bytes = static_cast<const uint8_t*>(buffer);
        m_writes.push_back({id, flags, {bytes, bytes + size}});
        if (const ErrorCode refusal = m_writeRefusals[id]) {
            return refusal;
        }
        const auto entry = m_values.find(id);
        if (entry == m_values.end()) {
            return ErrorPropNotSpted;
        }
        entry->second = m_writes.back().value;
        return Success;
    }

    mutable std::mutex m_mutex;
    std::map<PropertyId, std::vector<uint8_t>> m_values;
    Refusals m_readRefusals;
    Refusals m_writeRefusals;
    std::vector<PropertyWrite> m_writes;
    std::map<EventId, Event> m_events;
    std::vector<std::pair<EventId, uint32_t>> m_clears;
};

// A device that hands out the modules which the test puts into `modules`, under their type and index. The
// test owns all of them; `Close` only counts.
class FakeDevice : public FakeModule<DaqDevModule> {
public:
    std::map<std::pair<ModuleType, uint32_t>, DaqModule*> modules;
    std::vector<uint32_t> resets; // the states given to `Reset`
    int refreshes = 0;
    int closes = 0;

    void Close() override { closes++; }

    ErrorCode Refresh() override
    {
        refreshes++;
        return Success;
    }

    ErrorCode Reset(uint32_t state) override
    {
        resets.push_back(state);
        return Success;
    }

    ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) override
    {
        const auto entry = modules.find({type, index});
        if (entry == modules.end()) {
            return ErrorFuncNotSpted;
        }
        module = entry->second;
        return Success;
    }
};

#endif
