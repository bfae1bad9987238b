#include "drivers/zelkoda/fused/function_group.h"

#include <math.h>

#include <ranges>

namespace KodaFused {

FunctionGroup::FunctionGroup(const Chassis& chassis)
    : analogInput(kAnalogInputFunction, chassis, *this)
    , analogOutput(kAnalogOutputFunction, chassis, *this)
    , digitalInput(kDigitalInputFunction, chassis, *this)
    , digitalOutput(kDigitalOutputFunction, chassis, *this)
    , m_chassis(chassis)
    , m_all{&analogInput, &analogOutput, &digitalInput, &digitalOutput}
{
    std::erase_if(m_all, std::not_fn(&BufferedFunction::firstChild));
    std::ranges::stable_sort(m_all, {},
                             [](const BufferedFunction* each) { return each->firstChild()->slotIndex; });
    m_inStopOrder = m_all;
}

ErrorCode FunctionGroup::settleRate()
{
    double highest = HUGE_VAL;
    for (const BufferedFunction* function : m_all) {
        highest = fmin(highest, function->highestRate());
    }
    double rate = shared.askedRate;
    const ErrorCode result = m_chassis.fitRate(rate, highest);
    shared.set(shared.rate, rate);
    for (const BufferedFunction* function : m_all) {
        function->tellRate(rate);
    }
    return result;
}

// The modules wait for the start of the one in the lowest slot. It is in the first of these functions, which
// themselves stop their modules in the order of their slots, and start them in the opposite one. A device
// that closes stops them, so this takes no memory.
const std::vector<BufferedFunction*>& FunctionGroup::inStopOrder()
{
    std::ranges::sort(m_inStopOrder, {}, &BufferedFunction::lowestSlot);
    return m_inStopOrder;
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
    std::vector<BufferedFunction*> waiting = inStopOrder();
    std::erase_if(waiting, std::not_fn(&BufferedFunction::waits));
    for (BufferedFunction* function : waiting | std::views::reverse) {
        if (ErrorCode result = function->startChildren()) {
            std::ranges::for_each(waiting, &BufferedFunction::waitAgain);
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
    for (BufferedFunction* function : inStopOrder()) {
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
