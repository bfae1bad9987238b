#include "drivers/zelrv302/counters.h"

namespace {

constexpr double kClock = 48e6;

ErrorCode checkRole(uint32_t counter, uint32_t first, uint32_t count)
{
    return first == counter && count == 1 ? Success : ErrorFuncNotSpted;
}

} // namespace

ErrorCode Rv302Counters::checkStart(CounterCapability function, uint32_t first, uint32_t count) const
{
    if (function == CapEventCounter && checkRange(first, count) != Success) {
        return ErrorParamOutOfRange;
    }
    return checkRole(function == CapTimerPulse ? kTimer : kMeter, first, count);
}

ErrorCode Rv302Counters::EcRead(uint32_t first, uint32_t count, uint32_t* value)
{
    if (ErrorCode result = value ? checkRole(kMeter, first, count) : ErrorBufferIsNull) {
        return result;
    }
    return requestValues(CapEventCounter, first, count, value);
}

ErrorCode Rv302Counters::FmRead(uint32_t first, uint32_t count, double* hertz)
{
    if (ErrorCode result = hertz ? checkRole(kMeter, first, count) : ErrorBufferIsNull) {
        return result;
    }
    uint32_t period = 0;
    if (ErrorCode result = requestValues(CapFreqMeter, first, count, &period)) {
        return result;
    }
    *hertz = period == 0 ? 0 : kClock / period;
    return Success;
}

// Of the two frequencies only the timer's counts; the other one is 0 in both directions.
ErrorCode Rv302Counters::accessProperty(const PropertyAccess& access)
{
    if (access.id != CFG_TmrFrequencyOfCounters) {
        return CounterModule::accessProperty(access);
    }
    double frequencies[2] = {};
    if (access.reads()) {
        frequencies[kTimer] = kTimerFrequency.toValue(storedSetting(access.id, kTimer));
        return access.answer(frequencies, m_count);
    }
    if (ErrorCode result = access.take(frequencies, m_count)) {
        return result;
    }
    Words dividers = {};
    const ErrorCode verdict = kTimerFrequency.encode(frequencies[kTimer], dividers[kTimer]);
    return applySetting(access, m_count, dividers, verdict);
}
