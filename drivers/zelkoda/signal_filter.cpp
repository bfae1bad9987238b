#include "drivers/zelkoda/signal_filter.h"

#include <math.h>

#include <algorithm>

#include "linux/ioctls.h"

namespace {

// The filter blocks for 20 ns x 2^exponent. Programs set milliseconds.
constexpr double kShortest = 20;
constexpr double kLongest = 83'900'000; // what exponent 22 is told as
constexpr uint32_t kLargestExponent = 22;
constexpr double kNanoseconds = 1e6; // in a millisecond

struct Request {
    enum Command : uint32_t { Read = 0, Write = 1 };

    uint32_t command;
    uint32_t enabled = 0;
    uint32_t exponent = 0;
};

double blockTime(const Request& filter)
{
    const bool off = !filter.enabled && (filter.exponent == 0 || filter.exponent == kLargestExponent);
    if (off) {
        return 0;
    }
    return filter.exponent == kLargestExponent ? kLongest : ldexp(kShortest, int(filter.exponent));
}

} // namespace

ErrorCode SignalFilter::accessDeviceProperty(const PropertyAccess& access)
{
    if (access.id != CFG_DeviceSignalOverallNoiseFilterBlockTime) {
        return ErrorPropNotSpted;
    }
    return access.reads() ? read(access) : write(access);
}

ErrorCode SignalFilter::read(const PropertyAccess& access) const
{
    Request filter = {.command = Request::Read};
    if (!m_kernel.request(IOCTL_DEV_SIG_FLT_CFG, &filter)) {
        return ErrorDeviceIoTimeOut;
    }
    return access.answer(blockTime(filter) / kNanoseconds);
}

ErrorCode SignalFilter::write(const PropertyAccess& access) const
{
    double time;
    if (ErrorCode result = access.take(time)) {
        return result;
    }
    if (isnan(time)) {
        return ErrorPropValueNotSpted;
    }
    time *= kNanoseconds;
    Request filter = {.command = Request::Write, .enabled = time != 0};
    if (time > 0) {
        const double exponent = trunc(log2(time / kShortest) + 0.5);
        filter.exponent = uint32_t(std::clamp(exponent, 0.0, double(kLargestExponent)));
    }
    if (!m_kernel.request(IOCTL_DEV_SIG_FLT_CFG, &filter)) {
        return ErrorDeviceIoTimeOut;
    }
    return time >= 0 && time <= kLongest ? Success : WarningPropValueOutOfRange;
}
