// Starting, resetting and reading counters, and their events.
#include "drivers/common/counter/counter_module.h"

#include "linux/ioctls.h"

namespace {

#pragma pack(push, 4)
struct ReadRequest {
    CounterCapability function;
    uint32_t first;
    uint32_t count;
    uint64_t values; // address
    uint32_t reserved;
};
#pragma pack(pop)
static_assert(sizeof(ReadRequest) == 24);

} // namespace

CounterModule::CounterModule(DeviceModule& device, const CounterSpec& spec)
    : FunctionModule(device)
    , m_spec(spec)
    , m_count(spec.countAt ? std::min(m_kernel.read<uint32_t>(spec.countAt), spec.counters) : spec.counters)
    , m_events(m_kernel, spec.events)
{
}

// ---------------------------------------------------------------------------------------------
// Starting and resetting

ErrorCode CounterModule::checkRange(uint32_t first, uint32_t count) const
{
    return first < m_count && count <= m_count ? Success : ErrorParamOutOfRange;
}

ErrorCode CounterModule::checkStart(CounterCapability, uint32_t first, uint32_t count) const
{
    return checkRange(first, count);
}

ErrorCode CounterModule::start(CounterCapability function, uint32_t first, uint32_t count, uint32_t option)
{
    if (!offers(function)) {
        return ErrorFuncNotSpted;
    }
    if (ErrorCode result = checkStart(function, first, count)) {
        return result;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t request[] = {uint32_t(function), first, count, option};
    return m_kernel.request(IOCTL_CT_START, request) ? Success : ErrorFuncBusy;
}

ErrorCode CounterModule::CtReset(uint32_t first, uint32_t count)
{
    return resetCounters(first, count, ResetKind::Hardware);
}

ErrorCode CounterModule::resetCounters(uint32_t first, uint32_t count, ResetKind kind)
{
    if (ErrorCode result = checkRange(first, count)) {
        return result;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t request[] = {first, count, uint32_t(kind)};
    return m_kernel.send(IOCTL_CT_RESET, request);
}

// Counters that cannot be reset do not keep a program from the rest of the device.
ErrorCode CounterModule::reset()
{
    CtReset(0, m_count);
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Reading

uint32_t CounterModule::wordOf(uint32_t counter, uint32_t offset) const
{
    return m_kernel.read<uint32_t>(offset + counter * uint32_t(sizeof(uint32_t)));
}

uint32_t CounterModule::registerOf(uint32_t counter, uint32_t offset) const
{
    return m_registers.read<uint32_t>(offset + counter * m_spec.registerStep);
}

ErrorCode CounterModule::CtRead(uint32_t first, uint32_t count, uint32_t* values, uint32_t* secondWords)
{
    if (!offers(CapPlainCounter)) {
        return ErrorFuncNotSpted;
    }
    if (!secondWords) {
        return ErrorBufferIsNull;
    }
    return readEach(first, count, values, [&](uint32_t counter) {
        *secondWords++ = 0;
        return registerOf(counter, m_spec.valueRegister);
    });
}

ErrorCode CounterModule::EcRead(uint32_t first, uint32_t count, uint32_t* values)
{
    if (!offers(CapEventCounter)) {
        return ErrorFuncNotSpted;
    }
    return readEach(first, count, values,
                    [this](uint32_t counter) { return registerOf(counter, m_spec.valueRegister); });
}

ErrorCode CounterModule::requestValues(CounterCapability function, uint32_t first, uint32_t count,
                                       uint32_t* values)
{
    const std::lock_guard hold(m_kernel);
    const ReadRequest request = {function, first, count, uintptr_t(values), 0};
    return m_kernel.send(IOCTL_CT_READ, &request);
}

// ---------------------------------------------------------------------------------------------
// Events

ErrorCode CounterModule::EventGetHandle(EventId id, HANDLE& handle)
{
    return hasEvents() ? m_events.handle(id, handle) : ErrorFuncNotSpted;
}

ErrorCode CounterModule::EventGetStatus(EventId id, EventStatus& status)
{
    return hasEvents() ? m_events.status(id, status) : ErrorFuncNotSpted;
}

ErrorCode CounterModule::EventClearFlag(EventId id, EventStatus&)
{
    return hasEvents() ? m_events.clear(id) : ErrorFuncNotSpted;
}
