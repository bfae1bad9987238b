#include "drivers/zelrv862/counters.h"

#include "linux/ioctls.h"

ErrorCode Rv862Counters::EcRead(uint32_t first, uint32_t count, uint32_t* values)
{
    if (!values) {
        return ErrorBufferIsNull;
    }
    const ErrorCode folded = foldRange(first, count, m_count);
    const ErrorCode result = requestValues(CapEventCounter, first, count, values);
    return result ? result : folded;
}

// Without a counter to prepare, even the last run stays as it is.
ErrorCode Rv862Counters::BfdCtPrepare(uint32_t& count)
{
    const std::lock_guard hold(m_kernel);
    return m_kernel.writable() && chosenCounters() == 0 ? Success : BufferedCounters::BfdCtPrepare(count);
}

// The memory is the process's own, and serves again while its size is right.
bool Rv862Counters::attachRing(uint32_t counter, uint32_t bytes)
{
    Mapping& ring = m_rings[counter];
    if (ring.size() != bytes && !ring.allocate(bytes)) {
        return false;
    }
    const struct {
        uint32_t counter;
        uint32_t bytes;
        uint64_t address;
    } request = {counter, bytes, uintptr_t(ring.data())};
    static_assert(sizeof request == 16);
    return m_kernel.request(IOCTL_FCT_SET_BUFFER, &request);
}

void Rv862Counters::restore()
{
    const CounterFilterSpec& filter = m_spec.filter;
    sendSetting(CFG_NoiseFilterOverallBlockTime, m_count, {m_kernel.read<uint32_t>(filter.time)});
    sendSetting(CFG_NoiseFilterEnabledChannels, m_count, {m_kernel.read<uint16_t>(filter.enabled)});
    BufferedCounters::restore();
}
