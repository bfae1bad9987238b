// What the counters of the KX-615 do without a ring.
#include "drivers/zelkx615/counters.h"

#include <memory>

#include "linux/ioctls.h"

namespace {

// Registers of counter 0
constexpr uint32_t kPeriod = 0x26C; // or the high time, or the time between two edges
constexpr uint32_t kLowTime = 0x270;

constexpr double kClock = 20e6;
constexpr double kNanosecondsPerTick = 50;

// Events at which the card can note the counts, and where in the block it does
constexpr struct Snapshot {
    EventId source;
    uint32_t counts;
} kSnapshots[] = {
    {EvtUdIndex0, 0x34C}, {EvtUdIndex1, 0x35C},       {EvtUdIndex2, 0x36C},
    {EvtUdIndex3, 0x37C}, {EvtDiPmintPort000, 0x38C},
};

constexpr uint32_t kStartSnapshots = 0;
constexpr uint32_t kStopSnapshots = 1;

} // namespace

// The digital module has an event of the same number: the kernel driver tells them by the module's type.
ErrorCode Kx615Counters::EventGetHandle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (!hasHandle(id)) {
        return ErrorEventNotSpted;
    }
    return m_kernel.eventHandle(EventId(uint32_t(id) | uint32_t(DaqCounter) << 24), handle);
}

ErrorCode Kx615Counters::reset()
{
    CtReset(0, m_count);
    return BfdCtRelease();
}

// ---------------------------------------------------------------------------------------------
// Measuring

ErrorCode Kx615Counters::FmRead(uint32_t first, uint32_t count, double* hertz)
{
    return readEach(first, count, hertz, [this](uint32_t counter) {
        const uint32_t period = registerOf(counter, kPeriod);
        return period == 0 ? 0 : kClock / period;
    });
}

ErrorCode Kx615Counters::PiRead(uint32_t first, uint32_t count, double* high, double* low)
{
    return readWidths(first, count, high, low, [this](uint32_t counter) {
        return PulseWidth{registerOf(counter, kPeriod) * kCounterTick,
                          registerOf(counter, kLowTime) * kCounterTick};
    });
}

ErrorCode Kx615Counters::EsStart(uint32_t first, uint32_t count)
{
    return start(CapEdgeSeparation, first, count);
}

ErrorCode Kx615Counters::EsRead(uint32_t first, uint32_t count, double* nanoseconds)
{
    return readEach(first, count, nanoseconds,
                    [this](uint32_t counter) { return registerOf(counter, kPeriod) * kNanosecondsPerTick; });
}

// ---------------------------------------------------------------------------------------------
// Counting up and down

ErrorCode Kx615Counters::UdStart(uint32_t first, uint32_t count, uint32_t option)
{
    return start(CapUdCounter, first, count, option);
}

ErrorCode Kx615Counters::UdResetValue(uint32_t first, uint32_t count)
{
    return resetCounters(first, count, ResetKind::Value);
}

ErrorCode Kx615Counters::UdRead(uint32_t first, uint32_t count, uint32_t* values)
{
    return EcRead(first, count, values);
}

// The kernel driver hears of any source; one without a record is refused afterwards.
ErrorCode Kx615Counters::CtSnapStart(EventId source, uint32_t first, uint32_t count, uint32_t** values,
                                     uint32_t**)
{
    if (values) {
        *values = nullptr;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t firstSent = first % m_count;
    const uint32_t countSent = std::min(count, m_count - firstSent);
    const uint32_t request[] = {kStartSnapshots, uint32_t(source), firstSent, countSent};
    if (!m_kernel.request(IOCTL_CT_EXEC_SNAP, request)) {
        return ErrorParamNotSpted;
    }
    const Snapshot* const snapshot = std::ranges::find(kSnapshots, source, &Snapshot::source);
    if (snapshot == std::end(kSnapshots)) {
        return ErrorEventNotSpted;
    }
    if (values) {
        *values = reinterpret_cast<uint32_t*>(const_cast<uint8_t*>(m_kernel.block()) + snapshot->counts);
    }
    return firstSent == first && countSent == count ? Success : WarningParamOutOfRange;
}

ErrorCode Kx615Counters::CtSnapStop(EventId source)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t request[] = {kStopSnapshots, uint32_t(source), 0, 0};
    return m_kernel.request(IOCTL_CT_EXEC_SNAP, request) ? Success : ErrorParamNotSpted;
}

// ---------------------------------------------------------------------------------------------
// Comparing

ErrorCode Kx615Counters::CCmpSetTable(uint32_t counter, uint32_t count, uint32_t* table)
{
    return compareTable(SetTable, counter, count, table);
}

ErrorCode Kx615Counters::CCmpAppendTable(uint32_t counter, uint32_t count, uint32_t* table)
{
    return compareTable(AddTable, counter, count, table);
}

ErrorCode Kx615Counters::CCmpSetInterval(uint32_t counter, uint32_t start, uint32_t increment, uint32_t count)
{
    return compare(SetInterval, counter, {start, increment, count});
}

ErrorCode Kx615Counters::CCmpAppendInterval(uint32_t counter, uint32_t start, uint32_t increment,
                                            uint32_t count)
{
    return compare(AddInterval, counter, {start, increment, count});
}

ErrorCode Kx615Counters::CCmpClear(uint32_t counter)
{
    return compare(Clear, counter);
}

ErrorCode Kx615Counters::checkCompare(uint32_t counter) const
{
    if (counter >= m_count) {
        return ErrorParamOutOfRange;
    }
    return m_kernel.writable() ? Success : ErrorPrivilegeNotHeld;
}

ErrorCode Kx615Counters::compare(CompareCommand command, uint32_t counter, std::array<uint32_t, 3> interval)
{
    if (ErrorCode result = checkCompare(counter)) {
        return result;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t request[] = {command, counter, interval[0], interval[1], interval[2]};
    return m_kernel.request(IOCTL_CT_CCMP_CFG, request) ? Success : ErrorMemoryNotEnough;
}

ErrorCode Kx615Counters::compareTable(CompareCommand command, uint32_t counter, uint32_t count,
                                      const uint32_t* table)
{
    if (ErrorCode result = checkCompare(counter)) {
        return result;
    }
    if (count != 0 && !table) {
        return ErrorBufferIsNull;
    }
    const uint32_t head[] = {command, counter, count};
    const uint64_t words = std::size(head) + uint64_t(count);
    if (words * sizeof(uint32_t) > INT32_MAX) {
        return ErrorMemoryNotEnough;
    }
    const std::unique_ptr<uint32_t[]> request(new (std::nothrow) uint32_t[size_t(words)]);
    if (!request) {
        return ErrorMemoryNotEnough;
    }
    std::ranges::copy(head, request.get());
    std::copy_n(table, count, request.get() + std::size(head));
    const std::lock_guard hold(m_kernel);
    return m_kernel.request(IOCTL_CT_CCMP_CFG, request.get()) ? Success : ErrorMemoryNotEnough;
}
