#include "drivers/common/analog/paced_ai_module.h"

#include "user/platform.h"

namespace {

constexpr uint32_t kChannelMask = 0xF;
constexpr uint32_t kSettlingTime = 1000; // microseconds until each channel has a new sample

// Settings of clocked acquisition that only these cards have.
constexpr uint32_t kScanCount = 12;
constexpr uint32_t kScanClockSource = 16;
constexpr uint32_t kScanRate = 20;
constexpr uint32_t kConversionDivider = 40; // each less 1
constexpr uint32_t kScanDivider = 44;

constexpr uint32_t kScanClockSources[] = {SignalNone, SignalInternalClock, SignalExternalClock};
constexpr uint32_t kMostScans = 0xFFFFFF;

} // namespace

// ---------------------------------------------------------------------------------------------
// Instant reads

ErrorCode PacedAiModule::prepareRead(const ChannelList& scan)
{
    if (!m_kernel.writable()) {
        return Success; // whoever owns the card decides what the pacer converts
    }
    uint32_t first = scan.channels[0];
    uint32_t last = scan.channels[scan.count - 1];
    if (last < first) {
        first = 0;
        last = channels() - 1;
    }
    const uint32_t row = m_registers.read<uint32_t>(ChannelRow);
    const uint32_t rowFirst = row & kChannelMask;
    const uint32_t rowLast = row >> 16 & kChannelMask;
    if (isPacerRunning() && !m_paceChanged && rowFirst <= first && last <= rowLast) {
        return Success;
    }
    startPacer(std::min(rowFirst, first) | std::max(rowLast, last) << 16,
               dividerOf(m_kernel.read<double>(m_spec.autoConvert.rate)));
    m_paceChanged = false;
    zelPlatform.pause(kSettlingTime);
    return Success;
}

void PacedAiModule::writeRegisters(std::initializer_list<std::pair<PacerRegister, uint32_t>> values)
{
    for (const auto& [offset, value] : values) {
        m_registers.write(offset, value);
    }
}

ErrorCode PacedAiModule::paceProperty(const PropertyAccess& access)
{
    const ErrorCode result = autoConvertRate(access);
    if (access.reads() || ZelFailed(result)) {
        return result;
    }
    m_paceChanged = m_buffered.state() == Running;
    if (!m_paceChanged) {
        changePace(m_kernel.read<uint32_t>(m_spec.autoConvert.divider));
    }
    return notify(access, result);
}

// ---------------------------------------------------------------------------------------------
// Clocked acquisition

ErrorCode PacedAiModule::adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                                    InputSettings* send) const
{
    const double total = asked * stored;
    const uint64_t divider = dividerOf(total);
    rate = m_bufferedSpec.clock.timeBase / double(divider * stored);
    if (send) {
        const uint64_t ofScan = std::min<uint64_t>(divider * stored / scanned - 1, UINT32_MAX);
        const auto dividerFor = [&](uint32_t source) {
            return send->get(source) == SignalInternalClock ? uint32_t(ofScan) : 1;
        };
        send->set(kConversionDivider, dividerFor(m_bufferedSpec.settings.clockSource));
        send->set(kScanDivider, dividerFor(kScanClockSource));
    }
    return limitRate(total) == total ? Success : WarningPropValueOutOfRange;
}

ErrorCode PacedAiModule::completeSettings(InputSettings& send) const
{
    send.set(kScanRate, m_bufferedSpec.clock.timeBase / dividerOf(send.get<double>(kScanRate)));

    // A section is not longer than the ring.
    const uint32_t total = send.get(m_bufferedSpec.settings.sampleCount);
    const uint32_t length = send.get(m_bufferedSpec.settings.sectionLength);
    send.set(m_bufferedSpec.settings.sectionLength, length != 0 ? std::min(length, total) : (total + 1) / 2);
    return Success;
}

ErrorCode PacedAiModule::scanSourceProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(m_buffered.settings().get(kScanClockSource));
    }
    uint32_t source;
    if (ErrorCode result = access.take(source)) {
        return result;
    }
    if (std::ranges::find(kScanClockSources, source) == std::end(kScanClockSources)) {
        return ErrorPropValueNotSpted;
    }
    return m_buffered.store(access, kScanClockSource, source);
}

ErrorCode PacedAiModule::scanRateProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        const double rate = m_buffered.settings().get<double>(kScanRate);
        return access.answer(m_bufferedSpec.clock.timeBase / dividerOf(rate));
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    return m_buffered.store(access, kScanRate, rate,
                            limitRate(rate) == rate ? Success : WarningPropValueOutOfRange);
}

ErrorCode PacedAiModule::scanCountProperty(const PropertyAccess& access)
{
    const auto limit = [](uint32_t count) { return std::max(1u, std::min(kMostScans, count)); };
    if (access.reads()) {
        return access.answer(limit(m_buffered.settings().get(kScanCount)));
    }
    uint32_t count;
    if (ErrorCode result = access.take(count)) {
        return result;
    }
    return m_buffered.store(access, kScanCount, limit(count),
                            limit(count) == count ? Success : WarningPropValueOutOfRange);
}

// ---------------------------------------------------------------------------------------------

ErrorCode PacedAiModule::ownProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_SaiAutoConvertClockRate:
        return paceProperty(access);
    case CFG_ScanClockSource:
        return scanSourceProperty(access);
    case CFG_ScanClockRate:
        return scanRateProperty(access);
    case CFG_ScanCount:
        return scanCountProperty(access);
    case CFG_OrderOfChannels: {
        // Programs read the first channels' numbers alone and expect success.
        const ErrorCode result = channelProperty(access);
        return result == ErrorBufferTooSmall ? Success : result;
    }
    default:
        return ErrorPropNotSpted;
    }
}
