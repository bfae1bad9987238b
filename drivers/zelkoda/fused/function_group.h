// The four buffered functions of a fused device. They run on one clock, so they have one rate and the same
// triggers, start together and stop together.
#ifndef KODA_FUSED_FUNCTION_GROUP_H
#define KODA_FUSED_FUNCTION_GROUP_H

#include "drivers/zelkoda/fused/buffered_function.h"

namespace KodaFused {

class FunctionGroup {
public:
    explicit FunctionGroup(const Chassis& chassis);

    BufferedFunction analogInput;
    BufferedFunction analogOutput;
    BufferedFunction digitalInput;
    BufferedFunction digitalOutput;

    // A function that was prepared with others than these is prepared again when it starts.
    SharedSettings shared;

    // Of the next run: what the module in the lowest slot makes of the rate that all are told.
    double rate() const { return m_all.front()->rate(); }
    // Tells the modules the rate that a program has asked for, as far as all of them and their scans allow
    // it.
    ErrorCode settleRate();

    // The children start when every prepared function has asked for it.
    ErrorCode start();
    // All functions; `action` is for the outputs.
    ErrorCode stop(uint32_t action);
    void release();

private:
    const std::vector<BufferedFunction*>& inStopOrder();

    const Chassis& m_chassis;
    std::vector<BufferedFunction*> m_all; // that have children, by the first of these
    std::vector<BufferedFunction*> m_inStopOrder;
    bool m_stopFailed = false;
};

} // namespace KodaFused

#endif
