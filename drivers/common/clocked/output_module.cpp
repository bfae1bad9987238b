#include "drivers/common/clocked/output_module.h"

double OutputModule::tuneClock(double asked, SettingsBlock& send) const
{
    const OutputClock& clock = m_outputSpec.clock;
    const uint32_t divider = std::max(1u, wholeDivider(timeBase() / limitRate(asked)));
    send.set(m_outputSpec.settings.divider, divider - clock.lessOne);
    return timeBase() / divider;
}
