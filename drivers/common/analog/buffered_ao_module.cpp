#include "drivers/common/analog/buffered_ao_module.h"

#include "linux/ioctls.h"

namespace {

constexpr OutputKind kAnalogOutput = {
    .sampleSize = sizeof(uint32_t),
    .setSettings = IOCTL_FAO_SET_PARAM,
    .setRing = IOCTL_FAO_SET_BUFFER,
    .execute = IOCTL_FAO_EXEC,
    .firstEvent = EvtBufferedAoDataTransmitted,
    .clockSource = CFG_ConvertClockSource,
    .rate = CFG_ConvertClockRatePerChannel,
    .triggers = {{CFG_TriggerSource, CFG_TriggerSourceEdge, CFG_TriggerDelayCount, CFG_TriggerAction},
                 {CFG_Trigger1Source, CFG_Trigger1SourceEdge, CFG_Trigger1DelayCount, CFG_Trigger1Action}},
};

} // namespace

BufferedAoModule::BufferedAoModule(DeviceModule& device, const AoSpec& spec,
                                   const BufferedOutputSpec& outputSpec)
    : AoModule(device, spec)
    , OutputModule(outputSpec)
    , m_output(m_kernel, kAnalogOutput, outputSpec, *this)
{
}

ErrorCode BufferedAoModule::BfdAoPrepare(uint32_t count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    return m_kernel.claim().barsUse() ? ErrorFuncBusy : m_output.prepare(count, buffer);
}

void BufferedAoModule::reload()
{
    m_output.reload();
    AoModule::reload();
}

// The scan in force need not be the one that the program has set since.
AoModule::Scan BufferedAoModule::scanInForce() const
{
    const uint32_t settings = m_outputSpec.state.settings;
    const uint32_t start = m_kernel.read<uint32_t>(settings + m_outputSpec.settings.scanStart);
    const uint32_t count = m_kernel.read<uint32_t>(settings + m_outputSpec.settings.scanCount);
    return {start, std::min(count, m_spec.channels)};
}

std::vector<uint32_t> BufferedAoModule::scanAtRest() const
{
    const Scan scan = scanInForce();
    std::vector<uint32_t> samples;
    for (uint32_t i = 0; i < scan.count; i++) {
        samples.push_back(sampleAtRest((scan.start + i) % m_spec.channels));
    }
    return samples;
}

ErrorCode BufferedAoModule::BfdAoScaleData(double* values, void* samples, uint32_t count, uint32_t* position)
{
    if (!values || !samples) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    const Scan scan = scanInForce();
    const uint32_t first = position ? *position : 0;
    if (first >= scan.count) {
        return ErrorParamOutOfRange;
    }
    followRanges(scan);
    const ErrorCode result = scale(values, static_cast<uint32_t*>(samples), count, scan, first);
    if (result == Success && position) {
        *position = (first + count % scan.count) % scan.count;
    }
    return result;
}

// Unlike an instant write, a clocked scan ends with the last channel.
void BufferedAoModule::limitScan(SettingsBlock& send) const
{
    const OutputSettingsLayout& layout = m_outputSpec.settings;
    const uint32_t start = std::min(send.get(layout.scanStart), m_spec.channels - 1);
    send.set(layout.scanStart, start);
    send.set(layout.scanCount, std::clamp(send.get(layout.scanCount), 1u, m_spec.channels - start));
}

ErrorCode BufferedAoModule::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_SectionDataCount: // never sent at once
        return m_output.plainProperty(
            {access.id, access.size, access.buffer, access.flags & ~uint32_t(UpdHW)},
            m_outputSpec.settings.sectionLength);
    case CFG_ScanChannelStart:
        return scanProperty(access, m_outputSpec.settings.scanStart);
    case CFG_ScanChannelCount:
        return scanProperty(access, m_outputSpec.settings.scanCount);
    case CFG_VrgTypeOfChannels:
        return rangeProperty(access);
    default:
        const ErrorCode result = m_output.property(access);
        return result == ErrorPropNotSpted ? AoModule::property(access) : result;
    }
}

// A prepared buffer holds codes of the former ranges.
ErrorCode BufferedAoModule::rangeProperty(const PropertyAccess& access)
{
    const ErrorCode result = AoModule::property(access);
    if (!access.reads() && (access.flags & kBorrowRanges) == 0) {
        m_output.followRanges();
    }
    return result;
}

// The first channel or the number of channels: read as it will be scanned.
ErrorCode BufferedAoModule::scanProperty(const PropertyAccess& access, uint32_t offset)
{
    return m_output.numberProperty(access, offset, [&](uint32_t& value) {
        const uint32_t asked = value;
        value = m_output.settingsToSend().get(offset);
        if (value == asked) {
            return Success;
        }
        // A count that would be fine from another first channel
        const bool conflicts = access.id == CFG_ScanChannelCount && asked != 0 && asked <= m_spec.channels;
        return conflicts ? WarningPropValueConflict : WarningPropValueOutOfRange;
    });
}
