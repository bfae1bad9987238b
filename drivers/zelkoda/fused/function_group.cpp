#include "drivers/zelkoda/fused/function_group.h"

#include <math.h>

namespace KodaFused {

FunctionGroup::FunctionGroup(const Chassis& chassis)
    : analogInput(kAnalogInputFunction, chassis, *this)
    , analogOutput(kAnalogOutputFunction, chassis, *this)
    , digitalInput(kDigitalInputFunction, chassis, *this)
    , digitalOutput(kDigitalOutputFunction, chassis, *this)
    , m_chassis(chassis)
    , m_all{&analogInput, &analogOutput, &digitalInput, &digitalOutput}
{
    std::erase_if(m_all, [](const BufferedFunction* function) { return !function->hasItems(); });
    const auto isMaster = [&](const BufferedFunction* function) {
        return chassis.isMaster(function->type());
    };
    m_byStart = m_all;
    m_byStop = m_all;
    std::ranges::stable_partition(m_byStart, std::not_fn(isMaster));
    std::ranges::stable_partition(m_byStop, isMaster);
}

double FunctionGroup::rate() const
{
    return m_byStop.empty() ? 0 : m_byStop.front()->rate();
}

ErrorCode FunctionGroup::setRate(double asked)
{
    m_askedRate = asked;
    return settleRate();
}

ErrorCode FunctionGroup::settleRate()
{
    double highest = HUGE_VAL;
    for (const BufferedFunction* function : m_all) {
        highest = fmin(highest, function->highestRate());
    }
    shared.rate = m_askedRate;
    const ErrorCode result = m_chassis.fitRate(shared.rate, highest);
    for (const BufferedFunction* function : m_all) {
        function->tellRate(shared.rate);
    }
    return result;
}

// A function that was started is left alone when another asks later, whether it runs or has ended.
ErrorCode FunctionGroup::start()
{
    for (const BufferedFunction* function : m_all) {
        if (function->prepared() && !function->asked()) {
            return Success;
        }
    }
    for (BufferedFunction* function : m_all) {
        if (ErrorCode result = function->waits() ? function->catchUp() : Success) {
            return result;
        }
    }
    for (BufferedFunction* function : m_byStart) {
        if (ErrorCode result = function->waits() ? function->startChildren() : Success) {
            return result;
        }
    }
    return Success;
}

// A second stop does nothing, unless the first has failed: an output may still be playing to its end.
ErrorCode FunctionGroup::stop(uint32_t action)
{
    if (!m_stopFailed && std::ranges::none_of(m_all, &BufferedFunction::asked)) {
        return Success;
    }
    ErrorCode first = Success;
    for (BufferedFunction* function : m_byStop) {
        keepFirst(first, function->stopChildren(action));
    }
    m_stopFailed = ZelFailed(first);
    return first;
}

void FunctionGroup::release()
{
    for (BufferedFunction* function : m_all) {
        function->release();
    }
}

} // namespace KodaFused
