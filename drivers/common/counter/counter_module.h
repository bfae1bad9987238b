// The counters of a card or USB module. The kernel driver starts and resets them and keeps their settings;
// the module tests and converts what programs ask for, by a `CounterSpec`. A card shows the counts in its
// registers. How a device measures frequencies and pulse widths, a derived class says.
#ifndef COUNTER_MODULE_H
#define COUNTER_MODULE_H

#include <algorithm>
#include <array>

#include "drivers/common/counter/counter_spec.h"
#include "drivers/common/device/fold_range.h"
#include "drivers/common/device/module_part.h"

class CounterModule : public FunctionModule<DaqCtModule> {
public:
    CounterModule(DeviceModule& device, const CounterSpec& spec);

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    ErrorCode CtStart(uint32_t first, uint32_t count) override
    {
        return start(CapPlainCounter, first, count);
    }
    ErrorCode EcStart(uint32_t first, uint32_t count) override
    {
        return start(CapEventCounter, first, count);
    }
    ErrorCode OsStart(uint32_t first, uint32_t count) override { return start(CapOneShot, first, count); }
    ErrorCode TmrStart(uint32_t first, uint32_t count) override { return start(CapTimerPulse, first, count); }
    ErrorCode FmStart(uint32_t first, uint32_t count) override { return start(CapFreqMeter, first, count); }
    ErrorCode PiStart(uint32_t first, uint32_t count) override { return start(CapPwMeter, first, count); }
    ErrorCode PoStart(uint32_t first, uint32_t count) override { return start(CapPwModulator, first, count); }
    ErrorCode CtReset(uint32_t first, uint32_t count) override;
    ErrorCode CtRead(uint32_t first, uint32_t count, uint32_t* values, uint32_t* secondWords) override;
    ErrorCode EcRead(uint32_t first, uint32_t count, uint32_t* values) override;

    ErrorCode reset() override;
    void restore() override;

protected:
    // The values of a request that changes a setting: two for each counter at most.
    using Words = std::array<uint32_t, 2 * MAX_CNTR_CH_COUNT>;
    enum class ResetKind : uint32_t { Hardware = 0, Value = 1 };

    // Hooks
    virtual ErrorCode checkStart(CounterCapability function, uint32_t first, uint32_t count) const;
    ErrorCode accessProperty(const PropertyAccess& access) override;

    bool offers(CounterCapability function) const { return m_spec.functions >> function & 1; }
    bool hasHandle(EventId id) const { return m_events.contains(id); }
    bool hasFlag(EventId id) const { return m_events.position(id).has_value(); }
    // A range may go on past the last counter: what comes of that is up to the kernel driver.
    ErrorCode checkRange(uint32_t first, uint32_t count) const;
    ErrorCode start(CounterCapability function, uint32_t first, uint32_t count, uint32_t option = 0);
    ErrorCode resetCounters(uint32_t first, uint32_t count, ResetKind kind);

    bool sendSetting(PropertyId id, uint32_t count, const Words& values) const;
    // Sends what a program has written, and answers `verdict` when the kernel driver takes it.
    ErrorCode applySetting(const PropertyAccess& access, uint32_t count, const Words& values,
                           ErrorCode verdict);

    // A counter's element of a list of words in the block, and one of its registers; both by the offset that
    // counter 0 has.
    uint32_t wordOf(uint32_t counter, uint32_t offset) const;
    uint32_t registerOf(uint32_t counter, uint32_t offset) const;
    uint32_t storedSetting(PropertyId id, uint32_t counter) const; // one that the description lists

    // Fills `values` with what `read(counter)` answers for a range of counters, which goes on at counter 0
    // after the last one. A range that does not fit is made to, with a warning.
    template <class Value, class Read>
    ErrorCode readEach(uint32_t first, uint32_t count, Value* values, Read read)
    {
        if (!values) {
            return ErrorBufferIsNull;
        }
        const ErrorCode result = foldRange(first, count, m_count);
        if (ZelFailed(result)) {
            return result;
        }
        const std::lock_guard hold(m_kernel);
        for (uint32_t i = 0; i < count; i++) {
            values[i] = read((first + i) % m_count);
        }
        return result;
    }

    // Reads the pulse widths of a range of counters.
    template <class Read>
    ErrorCode readWidths(uint32_t first, uint32_t count, double* high, double* low, Read read)
    {
        if (!high || !low) {
            return ErrorBufferIsNull;
        }
        return readEach(first, count, high, [&](uint32_t counter) {
            const PulseWidth width = read(counter);
            *low++ = width.LoPeriod;
            return width.HiPeriod;
        });
    }

    // How a USB module is read: a word for each counter.
    ErrorCode requestValues(CounterCapability function, uint32_t first, uint32_t count, uint32_t* values);

    const CounterSpec& m_spec;
    const uint32_t m_count; // of counters

private:
    const CounterSetting* findSetting(PropertyId id) const;
    ErrorCode accessWords(const PropertyAccess& access, const CounterSetting& setting);
    ErrorCode accessReals(const PropertyAccess& access, const CounterSetting& setting,
                          const Conversion& conversion);
    ErrorCode accessFilter(const PropertyAccess& access);
    ErrorCode readFilterTime(const PropertyAccess& access) const;
    ErrorCode writeFilterTime(const PropertyAccess& access);
    bool hasEvents() const { return !m_spec.events.rows.empty(); }

    EventSet m_events;
};

#endif
