// Clocked output: its settings as programs read and write them, and as the kernel driver gets them.
#include "drivers/common/clocked/buffered_output.h"
#include "drivers/common/device/bounds.h"

namespace {

constexpr ActiveSignal kEdges[] = {RisingEdge, FallingEdge};

// The words of a trigger
constexpr uint32_t kAction = 0;
constexpr uint32_t kSource = 4;
constexpr uint32_t kEdge = 8;
constexpr uint32_t kDelayCount = 12;

// No section is longer than the ring, and one without a length is half of it.
uint32_t fitSection(uint32_t section, uint32_t samples)
{
    return section == 0 ? samples - samples / 2 : std::min(section, samples);
}

} // namespace

void BufferedOutput::reload()
{
    memcpy(m_settings.bytes(), m_kernel.block() + m_spec.state.settings, m_spec.settings.size);
}

SettingsBlock BufferedOutput::settingsToSend() const
{
    const OutputSettingsLayout& layout = m_spec.settings;
    SettingsBlock send = m_settings;
    if (layout.commandWord != kAbsent) {
        send.set(0, layout.commandWord);
    }
    m_module.limitScan(send);
    const double asked = m_settings.get<double>(layout.rate);
    const double made = m_module.tuneClock(asked, send);
    const bool isOwn = isOwnClock(m_settings.get<SignalDrop>(layout.clockSource));
    send.set(layout.rate, isOwn ? made : m_module.limitRate(asked));
    for (const uint32_t trigger : m_spec.triggers.at) {
        if (trigger != kAbsent && !m_spec.triggers.delayAsWritten) {
            uint32_t delay = send.get(trigger + kDelayCount);
            adjustDelay(delay);
            send.set(trigger + kDelayCount, delay);
        }
    }
    return send;
}

ErrorCode BufferedOutput::sendSettings(uint32_t samples)
{
    const OutputSettingsLayout& layout = m_spec.settings;
    m_settings.set(layout.sampleCount, samples);
    m_settings.set(layout.sectionLength, fitSection(m_settings.get(layout.sectionLength), samples));
    SettingsBlock send = settingsToSend();
    if (layout.sharedRate != kAbsent) {
        const uint32_t channels = std::max(1u, m_settings.get(layout.scanCount));
        m_settings.set(layout.sharedRate, m_settings.get<double>(layout.rate) / channels);
    }
    return m_kernel.request(m_kind.setSettings, send.bytes()) ? Success : ErrorFuncBusy;
}

ErrorCode BufferedOutput::written(const PropertyAccess& access, uint32_t offset, ErrorCode answer)
{
    const OutputSettingsLayout& layout = m_spec.settings;
    if (offset == layout.rate && layout.sharedRate != kAbsent) {
        m_settings.set(layout.sharedRate, m_settings.get<double>(layout.rate));
    }
    const ErrorCode problem = access.applies() ? sendSettings(m_settings.get(layout.sectionLength)) : Success;
    return problem ? problem : answer;
}

ErrorCode BufferedOutput::property(const PropertyAccess& access)
{
    const std::lock_guard hold(m_kernel);
    if (access.id == m_kind.clockSource) {
        return choiceProperty<SignalDrop>(access, m_spec.settings.clockSource, m_spec.clock.sources);
    }
    if (access.id == m_kind.rate) {
        return numberProperty<double>(access, m_spec.settings.rate,
                                      [this](double& rate) { return adjustRate(rate); });
    }
    const ErrorCode result = triggerProperty(access, 0);
    return result == ErrorPropNotSpted ? triggerProperty(access, 1) : result;
}

// The highest rate that is told can be a little above the bound.
ErrorCode BufferedOutput::adjustRate(double& rate) const
{
    const double asked = rate;
    rate = settingsToSend().get<double>(m_spec.settings.rate);
    return rate == asked || m_module.limitRate(asked) == asked ? Success : WarningPropValueOutOfRange;
}

ErrorCode BufferedOutput::adjustDelay(uint32_t& count) const
{
    if (m_spec.triggers.signedDelay && int32_t(count) < 0) {
        count = 0;
        return WarningPropValueOutOfRange;
    }
    return limitTo(count, 0u, m_spec.triggers.longestDelay);
}

ErrorCode BufferedOutput::triggerProperty(const PropertyAccess& access, uint32_t trigger)
{
    const OutputTriggers& triggers = m_spec.triggers;
    const OutputTriggerIds& ids = m_kind.triggers[trigger];
    const uint32_t at = triggers.at[trigger];
    if (at == kAbsent) {
        return ErrorPropNotSpted;
    }
    if (access.id == ids.action) {
        return choiceProperty<TriggerAction>(access, at + kAction, triggers.actions);
    }
    if (access.id == ids.source) {
        SignalDrop source;
        if (!access.reads() && access.take(source) == Success && m_module.isOutputTriggerSource(source)) {
            return plainProperty(access, at + kSource);
        }
        return choiceProperty<SignalDrop>(access, at + kSource, triggers.sources[trigger]);
    }
    if (access.id == ids.edge) {
        return choiceProperty<ActiveSignal>(access, at + kEdge, kEdges);
    }
    if (access.id == ids.delayCount) {
        return numberProperty(access, at + kDelayCount,
                              [this](uint32_t& count) { return adjustDelay(count); });
    }
    if (access.id == ids.level && triggers.level != kAbsent) {
        return plainProperty<double>(access, at + triggers.level);
    }
    return ErrorPropNotSpted;
}
