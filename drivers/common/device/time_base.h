// Ties the time counter of a card to the host's monotonic clock, so that the card's time stamps can be told
// as host time.
#ifndef TIME_BASE_H
#define TIME_BASE_H

#include "drivers/common/device/kern_stub.h"
#include "drivers/common/device/reg_window.h"

struct TimeBaseSpec {
    uint32_t hostTime = 0;    // in the block: microseconds of host time at the origin; 0: no time base
    uint32_t origin = 0;      // in the block: what the counter read then
    uint32_t counter = 0;     // register, 64 bits; 0: the origin is the last synchronisation
    double frequency = 0;     // of the counter in Hz
    uint32_t frequencyAt = 0; // where the block has it when the card can change it

    double frequencyIn(const DaqKernStub& kernel) const;
    // When the counter read this, in seconds of host time.
    double hostTimeOf(uint64_t ticks, const DaqKernStub& kernel) const;
};

class TimeBase {
public:
    TimeBase(const TimeBaseSpec& spec, DaqKernStub& kernel, const RegWindow& registers)
        : m_spec(spec)
        , m_kernel(kernel)
        , m_registers(registers)
    {
    }

    ErrorCode synchronize();
    void restart(); // after the card's counter has got another clock
    // From seconds after the origin to seconds of host time.
    double hostTime(double sinceOrigin) const;

private:
    const TimeBaseSpec& m_spec;
    DaqKernStub& m_kernel;
    const RegWindow& m_registers;
};

#endif
