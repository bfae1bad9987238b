// The settings of clocked acquisition: as programs read and write them, and as the kernel driver gets them.
#include <algorithm>
#include <bit>

#include "drivers/common/clocked/buffered_input.h"
#include "user/platform.h"

ErrorCode BufferedInput::property(const PropertyAccess& access)
{
    const InputKind& kind = m_spec.kind;
    const InputSettingsLayout& at = m_spec.settings;
    if (access.id == kind.clockSource) {
        return choiceProperty(access, at.clockSource, m_spec.clockSources);
    }
    if (access.id == kind.rate) {
        return rateProperty(access, at.rate);
    }
    if (access.id == kind.scanStart) {
        return numberProperty(access, at.scanStart,
                              [this](uint32_t& start) { return m_module.adjustScanStart(start); });
    }
    if (access.id == kind.scanCount) {
        return numberProperty(access, at.scanCount, [&](uint32_t& count) {
            return m_module.adjustScanCount(m_settings.get(at.scanStart), count);
        });
    }
    if (access.id == kind.enabledChannels && at.enabledChannels != 0) {
        return access.reads() ? access.answerMask(m_settings.get(at.enabledChannels), m_module.channels())
                              : writeEnabledChannels(access);
    }
    if (access.id == kind.sectionLength) {
        return numberProperty(access, at.sectionLength, [&](uint32_t& length) {
            const uint32_t asked = length;
            length = settingsToSend().get(at.sectionLength);
            return length == asked ? Success : WarningPropValueConflict;
        });
    }
    if (access.id == kind.sectionCount) {
        return plainProperty(access, at.sectionCount);
    }
    if (access.id == kind.cycles) {
        return cyclesProperty(access);
    }
    constexpr TriggerAction kActions[] = {TriggerStarts, TriggerStops};
    const auto isOther = [this](SignalDrop source) { return m_module.isTriggerSource(source); };
    return triggerProperty(access, kind.triggers, at.triggers, m_spec.triggers.sources, isOther, kActions,
                           m_spec.triggers.delay);
}

ErrorCode BufferedInput::cyclesProperty(const PropertyAccess& access)
{
    if (access.reads() || !m_spec.oneCycle) {
        return plainProperty(access, m_spec.settings.cycles);
    }
    uint32_t cycles;
    if (ErrorCode result = access.take(cycles)) {
        return result;
    }
    return cycles == 1 ? Success : WarningPropValueNotSpted;
}

ErrorCode BufferedInput::writeEnabledChannels(const PropertyAccess& access)
{
    uint32_t mask = 0;
    if (ErrorCode result = access.takeMask(mask, m_module.channels())) {
        return result;
    }
    const InputSettingsLayout& at = m_spec.settings;
    m_settings.set(at.enabledChannels, mask);
    ErrorCode warning = Success;
    if (mask != 0) {
        const auto start = uint32_t(std::countr_zero(mask));
        uint32_t count = enabledChannels(m_settings).count;
        m_settings.set(at.scanStart, start);
        m_settings.set(at.scanCount, count);
        warning = m_module.adjustScanCount(start, count); // some devices leave channels out
    }
    return written(access, at.enabledChannels, warning);
}

ErrorCode BufferedInput::written(const PropertyAccess& access, uint32_t offset, ErrorCode answer)
{
    const InputSettingsLayout& at = m_spec.settings;
    if (at.enabledChannels != 0 && (offset == at.scanStart || offset == at.scanCount)) {
        m_settings.set(at.enabledChannels, rowMask());
    }
    m_module.settingWritten(offset, m_settings);
    const ErrorCode problem = access.applies() ? send(m_settings.get(at.sectionLength)) : Success;
    return problem != Success ? problem : answer;
}

// ---------------------------------------------------------------------------------------------
// What the hardware makes of them

InputSettings BufferedInput::settingsToSend() const
{
    const InputSettingsLayout& at = m_spec.settings;
    InputSettings send = m_settings;
    if (at.command) {
        send.set(at.command->offset, at.command->value);
    }
    const ScanCounts counts = scanCounts();
    send.set(at.scanStart, scanStart());
    send.set(at.scanCount, counts.scanned);
    setRate(send, at.rate, at.clockSource,
            [&](double rate) { return m_module.setClock(rate, counts, send); });
    if (at.askedSectionLength != 0) {
        const uint32_t length = m_settings.get(at.sectionLength);
        send.set(at.askedSectionLength, length);
        send.set(at.sectionLength, inFours(length));
    }
    limitDelays(send, at.triggers, m_spec.triggers.delay);
    return send;
}

double BufferedInput::limitRate(double asked) const
{
    return m_module.rateBounds(scanCounts()).limited(asked);
}

ErrorCode BufferedInput::send(uint32_t sampleCount)
{
    InputSettings send = settingsToSend();
    send.set(m_spec.settings.sampleCount, sampleCount);
    if (ErrorCode result = m_module.completeSettings(send)) {
        return result;
    }
    const bool taken = m_kernel.request(m_spec.kind.setSettings, send.bytes());
    if (m_spec.settlingTime != 0) {
        zelPlatform.pause(m_spec.settlingTime);
    }
    return taken ? Success : ErrorFuncBusy;
}

// ---------------------------------------------------------------------------------------------
// The channels of a scan

uint32_t BufferedInput::scanStart() const
{
    uint32_t start = m_settings.get(m_spec.settings.scanStart);
    m_module.adjustScanStart(start);
    return start;
}

ScanCounts BufferedInput::scanCounts() const
{
    const uint32_t asked =
        std::max(1u, std::min(m_settings.get(m_spec.settings.scanCount), m_module.channels()));
    uint32_t scanned = asked;
    m_module.adjustScanCount(m_settings.get(m_spec.settings.scanStart), scanned);
    return {asked, std::max(1u, scanned)};
}

// The mask of all channels in a row from the start on.
uint32_t BufferedInput::rowMask() const
{
    uint32_t count = m_settings.get(m_spec.settings.scanCount);
    m_module.adjustScanCount(m_settings.get(m_spec.settings.scanStart), count);
    uint32_t mask = 0;
    for (uint32_t channel : m_module.channelsFrom(scanStart(), count)) {
        mask |= m_module.bitsOf(channel);
    }
    return mask;
}

void BufferedInput::completeMask(InputSettings& send) const
{
    const InputSettingsLayout& at = m_spec.settings;
    if (at.enabledChannels != 0 && enabledChannels(send).count < send.get(at.scanCount)) {
        send.set(at.enabledChannels, rowMask());
    }
}

// In the order in which they are scanned: from the start on.
ChannelList BufferedInput::enabledChannels(const InputSettings& settings) const
{
    const InputSettingsLayout& at = m_spec.settings;
    const uint32_t mask = at.enabledChannels != 0 ? settings.get(at.enabledChannels) : UINT32_MAX;
    ChannelList enabled;
    for (uint32_t channel : m_module.allChannelsFrom(settings.get(at.scanStart))) {
        if ((m_module.bitsOf(channel) & mask) != 0) {
            enabled.add(channel);
        }
    }
    return enabled;
}

// The card takes the first of the enabled channels, as many as the settings say. Never none.
ChannelList BufferedInput::scanInForce() const
{
    const InputSettings settings = settingsInForce();
    ChannelList scan = enabledChannels(settings);
    scan.count = std::min(scan.count, settings.get(m_spec.settings.scanCount));
    return scan.count != 0 ? scan : m_module.channelsFrom(settings.get(m_spec.settings.scanStart), 1);
}

bool BufferedInput::lacksChannels() const
{
    return scanInForce().count < settingsInForce().get(m_spec.settings.scanCount);
}

ErrorCode BufferedInput::resend()
{
    return send(m_progress->length());
}
