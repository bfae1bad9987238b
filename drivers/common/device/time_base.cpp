#include "drivers/common/device/time_base.h"

#include "user/platform.h"

namespace {

constexpr double kMicroseconds = 1e6; // in a second

} // namespace

double TimeBaseSpec::frequencyIn(const DaqKernStub& kernel) const
{
    return frequencyAt ? kernel.read<double>(frequencyAt) : frequency;
}

// A stamp can be a little older than the origin.
double TimeBaseSpec::hostTimeOf(uint64_t ticks, const DaqKernStub& kernel) const
{
    const double perSecond = frequencyIn(kernel);
    const auto fromOrigin = int64_t(ticks - kernel.read<uint64_t>(origin));
    const double sinceOrigin = perSecond > 0 ? double(fromOrigin) / perSecond : 0;
    return double(kernel.read<uint64_t>(hostTime)) / kMicroseconds + sinceOrigin;
}

ErrorCode TimeBase::synchronize()
{
    if (!m_spec.hostTime) {
        return ErrorFuncNotSpted;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (!m_spec.counter) {
        m_kernel.store(m_spec.hostTime, zelPlatform.now());
        return Success;
    }
    const double frequency = m_spec.frequencyIn(m_kernel);
    if (!(frequency > 0)) {
        return ErrorFuncNotInited; // the card's clocks were never set
    }
    const uint64_t ticks = readCount(m_registers, m_spec.counter) - m_kernel.read<uint64_t>(m_spec.origin);
    const uint64_t elapsed = uint64_t(double(ticks) / (frequency / kMicroseconds));
    m_kernel.store(m_spec.hostTime, zelPlatform.now() - elapsed);
    return Success;
}

void TimeBase::restart()
{
    m_kernel.store(m_spec.origin, readCount(m_registers, m_spec.counter));
    m_kernel.store(m_spec.hostTime, zelPlatform.now());
}

double TimeBase::hostTime(double sinceOrigin) const
{
    if (!m_spec.hostTime) {
        return sinceOrigin;
    }
    return sinceOrigin + double(m_kernel.read<uint64_t>(m_spec.hostTime)) / kMicroseconds;
}
