#include "drivers/common/analog/first_generation_inputs.h"

#include "drivers/common/analog/current_inputs.h"
#include "user/platform.h"

namespace {

constexpr uint32_t kChannelMask = 0xF;
constexpr uint32_t kLastChannelShift = 16;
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

ErrorCode FirstGenerationInputs::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_ScanClockSource:
        return m_buffered.choiceProperty(access, kScanClockSource, kScanClockSources);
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

void FirstGenerationInputs::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    AiModule::drawMap(channel, range, table);
    addSecondPiece(range, table);
}

// ---------------------------------------------------------------------------------------------
// Instant reads

// The pacer's row only grows, and only whoever owns the card can make it do so. Others get no channel beside
// the row: the window holds an old sample of it.
ErrorCode FirstGenerationInputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    const Row row = rowInForce();
    const Row needed = widened(row, channelsFrom(start, count));
    if (!m_kernel.writable()) {
        if (isPacerRunning() && needed != row) {
            return ErrorPrivilegeNotHeld;
        }
    } else if (!isPacerRunning() || m_paceDeferred || needed != row) {
        startPacer(needed.first | needed.last << kLastChannelShift,
                   dividerOf(m_kernel.read<double>(m_autoConvert.rate)));
        m_paceDeferred = false;
        zelPlatform.pause(kSettlingTime);
    }
    return AiModule::readChannels(start, count, raw, scaled);
}

FirstGenerationInputs::Row FirstGenerationInputs::rowInForce() const
{
    const uint32_t word = m_registers.read<uint32_t>(ChannelRow);
    return {word & kChannelMask, word >> kLastChannelShift & kChannelMask};
}

// A scan that goes on from the last channel to the first needs all of them.
FirstGenerationInputs::Row FirstGenerationInputs::widened(const Row& row, const ChannelList& scan) const
{
    const uint32_t first = scan.channels[0];
    const uint32_t last = scan.channels[scan.count - 1];
    return last < first ? Row{0, channels() - 1} : Row{std::min(row.first, first), std::max(row.last, last)};
}

void FirstGenerationInputs::writeRegisters(std::initializer_list<std::pair<Register, uint32_t>> values)
{
    for (const auto& [offset, value] : values) {
        m_registers.write(offset, value);
    }
}

// ---------------------------------------------------------------------------------------------
// Clocked acquisition

double FirstGenerationInputs::setClock(double rate, const ScanCounts& counts, InputSettings& send) const
{
    const uint64_t divider = uint64_t(dividerOf(rate * counts.asked)) * counts.asked / counts.scanned;
    const auto word = uint32_t(std::min<uint64_t>(divider - 1, UINT32_MAX));
    const auto wordFor = [&](uint32_t source) {
        return send.get<SignalDrop>(source) == SignalInternalClock ? word : 1;
    };
    send.set(kConversionDivider, wordFor(m_bufferedSpec.settings.clockSource));
    send.set(kScanDivider, wordFor(kScanClockSource));
    return timeBase() / double(divider * counts.scanned);
}

ErrorCode FirstGenerationInputs::adjustScanRate(double& rate) const
{
    const ErrorCode warning = m_bufferedSpec.clock.rates.limit(rate);
    rate = timeBase() / dividerOf(rate);
    return warning;
}

ErrorCode FirstGenerationInputs::completeSettings(InputSettings& send) const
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
