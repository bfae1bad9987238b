// Clocked output: its settings as programs read and write them, and as the kernel driver gets them.
#include "drivers/common/clocked/buffered_output.h"

namespace {

// No section is longer than the ring, and one without a length is half of it.
uint32_t fitSection(uint32_t section, uint32_t samples)
{
    return section == 0 ? samples - samples / 2 : std::min(section, samples);
}

} // namespace

void BufferedOutput::reload()
{
    SettingsBlock inForce;
    memcpy(inForce.bytes(), m_kernel.block() + m_spec.state.settings, m_spec.settings.size);
    takeOver(inForce, m_spec.settings, m_spec.triggers.at);
}

SettingsBlock BufferedOutput::settingsToSend() const
{
    const OutputSettingsLayout& layout = m_spec.settings;
    SettingsBlock send = m_settings;
    if (layout.commandWord) {
        send.set(0, *layout.commandWord);
    }
    m_module.limitScan(send);
    setRate(send, layout.rate, layout.clockSource,
            [&](double rate) { return m_module.tuneClock(rate, send); });
    if (!m_spec.triggers.delayAsWritten) {
        limitDelays(send, m_spec.triggers.at, m_spec.triggers.delay);
    }
    return send;
}

ErrorCode BufferedOutput::sendSettings(uint32_t samples)
{
    const OutputSettingsLayout& layout = m_spec.settings;
    m_settings.set(layout.sampleCount, samples);
    m_settings.set(layout.sectionLength, fitSection(m_settings.get(layout.sectionLength), samples));
    SettingsBlock send = settingsToSend();
    if (layout.sharedRate != 0) { // for the next time that they are sent
        const uint32_t channels = std::max(1u, m_settings.get(layout.scanCount));
        m_settings.set(layout.sharedRate, m_settings.get<double>(layout.rate) / channels);
    }
    return m_kernel.request(m_kind.setSettings, send.bytes()) ? Success : ErrorFuncBusy;
}

ErrorCode BufferedOutput::written(const PropertyAccess& access, uint32_t offset, ErrorCode answer)
{
    const OutputSettingsLayout& layout = m_spec.settings;
    if (offset == layout.rate && layout.sharedRate != 0) {
        m_settings.set(layout.sharedRate, m_settings.get<double>(layout.rate));
    }
    if (!access.applies()) {
        return answer;
    }
    const ErrorCode failure = sendSettings(m_settings.get(layout.sectionLength));
    return failure ? failure : answer;
}

ErrorCode BufferedOutput::property(const PropertyAccess& access)
{
    const std::lock_guard hold(m_kernel);
    if (access.id == m_kind.clockSource) {
        return choiceProperty(access, m_spec.settings.clockSource, m_spec.clock.sources);
    }
    if (access.id == m_kind.rate) {
        return rateProperty(access, m_spec.settings.rate);
    }
    const OutputTriggers& triggers = m_spec.triggers;
    const auto isOther = [this](SignalDrop source) { return m_module.isOutputTriggerSource(source); };
    return triggerProperty(access, m_kind.triggers, triggers.at, triggers.sources, isOther, triggers.actions,
                           triggers.delay);
}

// Not-a-number counts as too low.
double BufferedOutput::limitRate(double asked) const
{
    return m_spec.clock.rates.limited(asked > 0 ? asked : 0);
}
