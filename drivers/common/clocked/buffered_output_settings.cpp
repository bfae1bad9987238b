// Clocked output: its settings as programs read and write them, and as the kernel driver gets them.
#include "drivers/common/clocked/buffered_output.h"

namespace {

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
            send.set(trigger + kDelayCount, limitDelay(send.get(trigger + kDelayCount)));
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

ErrorCode BufferedOutput::apply(const PropertyAccess& access, ErrorCode result)
{
    if (!access.applies()) {
        return result;
    }
    const ErrorCode failure = sendSettings(m_settings.get(m_spec.settings.sectionLength));
    return failure ? failure : result;
}

template <class Choice>
ErrorCode BufferedOutput::choiceProperty(const PropertyAccess& access, uint32_t offset,
                                         std::initializer_list<Choice> choices)
{
    if (access.reads()) {
        return access.answer(m_settings.get(offset));
    }
    Choice choice;
    if (ErrorCode result = access.take(choice)) {
        return result;
    }
    if (std::ranges::find(choices, choice) == choices.end()) {
        return ErrorPropValueNotSpted;
    }
    m_settings.set(offset, choice);
    return apply(access, Success);
}

ErrorCode BufferedOutput::property(const PropertyAccess& access)
{
    const std::lock_guard hold(m_kernel);
    if (access.id == m_kind.clockSource) {
        return choiceProperty(access, m_spec.settings.clockSource, m_spec.clock.sources);
    }
    if (access.id == m_kind.rate) {
        return rateProperty(access);
    }
    const ErrorCode result = triggerProperty(access, 0);
    return result == ErrorPropNotSpted ? triggerProperty(access, 1) : result;
}

ErrorCode BufferedOutput::rateProperty(const PropertyAccess& access)
{
    const OutputSettingsLayout& layout = m_spec.settings;
    const auto told = [&] { return settingsToSend().get<double>(layout.rate); };
    if (access.reads()) {
        return access.answer(told());
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    m_settings.set(layout.rate, rate);
    if (layout.sharedRate != kAbsent) {
        m_settings.set(layout.sharedRate, rate);
    }
    // The highest rate that is told can be a little above the bound.
    const bool isTaken = m_module.limitRate(rate) == rate || told() == rate;
    return apply(access, isTaken ? Success : WarningPropValueOutOfRange);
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
        return choiceProperty(access, at + kAction, triggers.actions);
    }
    if (access.id == ids.source) {
        SignalDrop source;
        if (!access.reads() && access.take(source) == Success && m_module.isOutputTriggerSource(source)) {
            return choiceProperty(access, at + kSource, {source});
        }
        return choiceProperty(access, at + kSource, triggers.sources[trigger]);
    }
    if (access.id == ids.edge) {
        return choiceProperty(access, at + kEdge, {RisingEdge, FallingEdge});
    }
    if (access.id == ids.delayCount) {
        return delayProperty(access, at + kDelayCount);
    }
    if (access.id == ids.level && triggers.level != kAbsent) {
        return levelProperty(access, at + triggers.level);
    }
    return ErrorPropNotSpted;
}

ErrorCode BufferedOutput::delayProperty(const PropertyAccess& access, uint32_t offset)
{
    if (access.reads()) {
        return access.answer(limitDelay(m_settings.get(offset)));
    }
    uint32_t count;
    if (ErrorCode result = access.take(count)) {
        return result;
    }
    m_settings.set(offset, count);
    return apply(access, limitDelay(count) == count ? Success : WarningPropValueOutOfRange);
}

uint32_t BufferedOutput::limitDelay(uint32_t count) const
{
    const OutputTriggers& triggers = m_spec.triggers;
    return triggers.signedDelay && int32_t(count) < 0 ? 0 : std::min(count, triggers.longestDelay);
}

ErrorCode BufferedOutput::levelProperty(const PropertyAccess& access, uint32_t offset)
{
    if (access.reads()) {
        return access.answer(m_settings.get<double>(offset));
    }
    double level;
    if (ErrorCode result = access.take(level)) {
        return result;
    }
    m_settings.set(offset, level);
    return apply(access, Success);
}
