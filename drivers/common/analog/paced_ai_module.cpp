#include "drivers/common/analog/paced_ai_module.h"

#include "drivers/common/analog/current_inputs.h"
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

constexpr SignalDrop kScanClockSources[] = {SignalNone, SignalInternalClock, SignalExternalClock};

ErrorCode adjustScans(uint32_t& count)
{
    return limitTo(count, 1u, 0xFFFFFFu);
}

} // namespace

ErrorCode PacedAiModule::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_ScanClockSource:
        return m_buffered.choiceProperty<SignalDrop>(access, kScanClockSource, kScanClockSources);
    case CFG_ScanClockRate:
        return m_buffered.numberProperty<double>(access, kScanRate,
                                                 [this](double& rate) { return adjustScanRate(rate); });
    case CFG_ScanCount:
        return m_buffered.numberProperty<uint32_t>(access, kScanCount, adjustScans);
    case CFG_OrderOfChannels: {
        // Programs read the first channels' numbers alone and expect success.
        const ErrorCode result = AutoConvertInputs::property(access);
        return result == ErrorBufferTooSmall ? Success : result;
    }
    default:
        return AutoConvertInputs::property(access);
    }
}

void PacedAiModule::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    AiModule::drawMap(channel, range, table);
    addSecondPiece(range, table);
}

// ---------------------------------------------------------------------------------------------
// Instant reads

// Whoever owns the card decides what the pacer converts.
ErrorCode PacedAiModule::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (m_kernel.writable()) {
        coverChannels(channelsFrom(start, count));
    }
    return AiModule::readChannels(start, count, raw, scaled);
}

// The pacer's row only grows.
void PacedAiModule::coverChannels(const ChannelList& scan)
{
    uint32_t first = scan.channels[0];
    uint32_t last = scan.channels[scan.count - 1];
    if (last < first) {
        first = 0;
        last = channels() - 1;
    }
    const uint32_t row = m_registers.read<uint32_t>(ChannelRow);
    const uint32_t rowFirst = row & kChannelMask;
    const uint32_t rowLast = row >> 16 & kChannelMask;
    if (isPacerRunning() && !m_paceDeferred && rowFirst <= first && last <= rowLast) {
        return;
    }
    startPacer(std::min(rowFirst, first) | std::max(rowLast, last) << 16,
               dividerOf(m_kernel.read<double>(m_autoConvert.rate)));
    m_paceDeferred = false;
    zelPlatform.pause(kSettlingTime);
}

void PacedAiModule::writeRegisters(std::initializer_list<std::pair<Register, uint32_t>> values)
{
    for (const auto& [offset, value] : values) {
        m_registers.write(offset, value);
    }
}

// ---------------------------------------------------------------------------------------------
// Clocked acquisition

double PacedAiModule::setClock(double rate, const ScanCounts& counts, InputSettings& send) const
{
    const uint64_t ofScan = uint64_t(dividerOf(rate * counts.asked)) * counts.asked;
    const auto word = uint32_t(std::min<uint64_t>(ofScan / counts.scanned - 1, UINT32_MAX));
    const auto wordFor = [&](uint32_t source) {
        return send.get<SignalDrop>(source) == SignalInternalClock ? word : 1;
    };
    send.set(kConversionDivider, wordFor(m_bufferedSpec.settings.clockSource));
    send.set(kScanDivider, wordFor(kScanClockSource));
    return timeBase() / double(ofScan);
}

ErrorCode PacedAiModule::adjustScanRate(double& rate) const
{
    const ErrorCode warning = m_bufferedSpec.clock.rates.limit(rate);
    rate = timeBase() / dividerOf(rate);
    return warning;
}

ErrorCode PacedAiModule::completeSettings(InputSettings& send) const
{
    double scanRate = send.get<double>(kScanRate);
    adjustScanRate(scanRate);
    send.set(kScanRate, scanRate);
    uint32_t scans = send.get(kScanCount);
    adjustScans(scans);
    send.set(kScanCount, scans);

    // A section is not longer than the ring.
    const uint32_t total = send.get(m_bufferedSpec.settings.sampleCount);
    const uint32_t length = send.get(m_bufferedSpec.settings.sectionLength);
    send.set(m_bufferedSpec.settings.sectionLength, length != 0 ? std::min(length, total) : (total + 1) / 2);
    return AiModule::completeSettings(send);
}
