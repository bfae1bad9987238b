#include "drivers/common/clocked/ring_progress.h"

#include <algorithm>

InputSettings RingProgress::settingsInForce() const
{
    InputSettings settings;
    memcpy(settings.bytes(), m_kernel.block() + m_spec.state.settings, m_spec.settings.size);
    return settings;
}

uint32_t RingProgress::channelCount() const
{
    return std::max(1u, setting(m_spec.settings.scanCount));
}

double RingProgress::rate() const
{
    constexpr double kSlowest = 1e-4; // slower than any card
    return std::max(kSlowest, m_kernel.read<double>(m_spec.state.settings + m_spec.settings.rate));
}

// ---------------------------------------------------------------------------------------------
// Overruns

void RingProgress::restart(RunMode mode)
{
    const InputSettingsLayout& at = m_spec.settings;
    const uint64_t ringLength = length();
    m_passed = 0;
    m_lost = m_toldLost = 0;
    m_section = std::max<uint64_t>(1, uint64_t(channelCount()) * setting(at.sectionLength));
    const uint64_t record = boundedProduct(m_section, setting(at.sectionCount));
    const bool isWhole = record != 0 && record <= ringLength && pausesBetweenRecords();
    const uint64_t whole = isWhole ? record : m_section;
    m_spare = ringLength - std::min(ringLength, whole);
    const uint32_t cycles = m_spec.oneCycle ? 1 : setting(at.cycles);
    m_samplesOfRun = mode == RunMode::Finite && cycles != 0 ? boundedProduct(record, cycles) : UINT64_MAX;
}

// Until the next start trigger nothing is written over, and a stop trigger is to leave a whole record.
bool RingProgress::pausesBetweenRecords() const
{
    return std::ranges::any_of(m_spec.settings.triggers, [this](uint32_t trigger) {
        return trigger != 0 && setting(trigger + TriggerSourceAt) != SignalNone;
    });
}

// The kernel driver tells of new samples when a section is complete, at the latest. However short the ring
// is, a program can read whole sections as they come, or the records of a trigger.
uint64_t RingProgress::mostUntold(uint64_t told) const
{
    const uint32_t state = m_kernel.read<uint32_t>(m_spec.state.state);
    if (state == Prepared || state == Stopped) {
        return 0;
    }
    return std::min({m_section, m_samplesOfRun - std::min(told, m_samplesOfRun), m_spare});
}

// The client goes on with a whole scan.
uint64_t RingProgress::overwritten(uint64_t unread, uint64_t untold) const
{
    const uint64_t end = unread + untold;
    if (end <= length() || length() == 0) {
        return 0;
    }
    const uint32_t scan = channelCount();
    return (end - length() + scan - 1) / scan * scan;
}

uint32_t RingProgress::lasting(uint32_t unread) const
{
    return uint32_t(unread - std::min<uint64_t>(unread, overwritten(unread, mostUntold(m_passed + unread))));
}

uint64_t RingProgress::lost() const
{
    const uint64_t unread = allUnread();
    const uint64_t told = m_passed + unread;
    return overwritten(unread, std::min(m_section - told % m_section, mostUntold(told)));
}

uint64_t RingProgress::skipLost()
{
    const bool wasReported = overrunReported();
    const uint64_t samples = lost();
    if (samples != 0) {
        const uint32_t offset = unread().offset;
        pass(samples);
        reportLost(offset, samples);
    }
    if (wasReported) {
        m_kernel.clearFlag(m_spec.state.pendingWord(Overrun));
    }
    return samples;
}

// The kernel driver finds an overrun when it tells of the new samples, and none if we have made room by then.
// What it reports while we signal ours is another one, which stays to be counted.
void RingProgress::reportLost(uint32_t offset, uint64_t samples)
{
    m_lost += samples;
    m_kernel.store(m_spec.state.overrun, offset);
    m_kernel.store(m_spec.state.lostCount(), uint32_t(samples));
    if (!overrunReported()) {
        m_kernel.triggerEvent(EventId(uint32_t(m_spec.kind.dataReady) + Overrun));
        m_kernel.lowerCounter(m_spec.state.pendingWord(Overrun), 1);
    }
}
