// The four buffered functions of a fused device. They run on one clock, so they share their rate and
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

    // The children start when every prepared function has asked for it.
    ErrorCode start();
    // All functions; `action` is for the outputs.
    ErrorCode stop(uint32_t action);
    void release();

    void shareRate(const BufferedFunction& from, double rate);
    void shareTrigger(const BufferedFunction& from, uint32_t trigger, TriggerField field, uint32_t value);

private:
    std::vector<BufferedFunction*> m_all;     // that have children
    std::vector<BufferedFunction*> m_byStart; // the master's last
    std::vector<BufferedFunction*> m_byStop;  // the master's first
    bool m_stopFailed = false;
};

} // namespace KodaFused

#endif
