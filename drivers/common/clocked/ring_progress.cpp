#include "drivers/common/clocked/ring_progress.h"

InputSettings RingProgress::settingsInForce() const
{
    InputSettings settings;
    memcpy(settings.bytes(), m_kernel.block() + m_spec.state.settings, m_spec.settings.size);
    return settings;
}

uint32_t RingProgress::channelCount() const
{
    return std::max(1u, m_kernel.read<uint32_t>(m_spec.state.settings + m_spec.settings.scanCount));
}

double RingProgress::rate() const
{
    constexpr double kSlowest = 1e-4; // slower than any card
    return std::max(kSlowest, m_kernel.read<double>(m_spec.state.settings + m_spec.settings.rate));
}
