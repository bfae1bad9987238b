#include "drivers/zelkx492b/counters.h"

#include <float.h>

// In place of collected pulses, the kernel driver notes here that the signal stayed away for too long.
PulseWidth Kx492Counters::pulseWidth(uint32_t counter) const
{
    if (collectedPulses(counter) == 0) {
        return CollectingCounters::pulseWidth(counter);
    }
    const double timeUp = collecting::kTimeUp.toValue(storedSetting(CFG_PiTimeupOfCounters, counter));
    return {timeUp + DBL_MIN, timeUp + DBL_MIN};
}

// The whole period is a tick longer than its register says, too.
CollectingCounters::Measurement Kx438Counters::measure(uint32_t counter) const
{
    Measurement measured = Kx492Counters::measure(counter);
    const double period = registerOf(counter, m_measurement.periodRegister);
    measured.byPeriod = period == 0 ? 0 : kClock / (period + 1);
    return measured;
}

double Kx438Counters::fastFrequency(const Measurement& measured) const
{
    return measured.byCollection.value_or(0);
}
