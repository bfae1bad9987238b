#include "drivers/common/digital/buffered_do_module.h"

#include <math.h>

#include <bit>

#include "drivers/common/device/bounds.h"

namespace {

constexpr OutputKind kDigitalOutput = {
    .sampleSize = 1,
    .setSettings = IOCTL_FDO_SET_PARAM,
    .setRing = IOCTL_FDO_SET_BUFFER,
    .execute = IOCTL_FDO_EXEC,
    .firstEvent = EvtBufferedDoDataTransmitted,
    .clockSource = CFG_DoConvertClockSource,
    .rate = CFG_DoConvertClockRatePerPort,
    .triggers = {{CFG_DoTriggerSource, CFG_DoTriggerSourceEdge, CFG_DoTriggerDelayCount, CFG_DoTriggerAction},
                 {CFG_DoTrigger1Source, CFG_DoTrigger1SourceEdge, CFG_DoTrigger1DelayCount,
                  CFG_DoTrigger1Action}},
};

} // namespace

BufferedDoModule::BufferedDoModule(DeviceModule& device, const DioSpec& spec,
                                   const BufferedDoSpec& outputSpec)
    : DioModule(device, spec)
    , OutputModule(outputSpec.output)
    , m_doSpec(outputSpec)
    , m_output(m_kernel, kDigitalOutput, outputSpec.output, *this)
{
}

ErrorCode BufferedDoModule::EventGetHandle(EventId id, HANDLE& handle)
{
    const ErrorCode result = m_output.eventHandle(id, handle);
    return result == ErrorEventNotSpted ? DioModule::EventGetHandle(id, handle) : result;
}

ErrorCode BufferedDoModule::EventGetStatus(EventId id, EventStatus& status)
{
    const ErrorCode result = m_output.eventStatus(id, status);
    return result == ErrorEventNotSpted ? DioModule::EventGetStatus(id, status) : result;
}

ErrorCode BufferedDoModule::EventClearFlag(EventId id, EventStatus& status)
{
    const ErrorCode result = m_output.clearEvent(id, status);
    return result == ErrorEventNotSpted ? DioModule::EventClearFlag(id, status) : result;
}

// ---------------------------------------------------------------------------------------------
// The ring

ErrorCode BufferedDoModule::BfdDoPrepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = m_output.checkIdle()) {
        return result;
    }
    buffer = nullptr;
    SettingsBlock& settings = m_output.settings();
    settings.setUnlessSet(m_outputSpec.settings.sectionLength, kUsualSectionLength);
    ErrorCode result = ErrorPropValueOutOfRange;
    if (scannedPorts(settings) != 0) {
        result = count != 0 ? m_output.prepare(count, buffer) : prepareBestRing(count, buffer);
    }
    if (result != Success) {
        m_output.release();
    }
    return result;
}

// All sections of a finite output, or about a second of an endless one; less of that when memory is short.
ErrorCode BufferedDoModule::prepareBestRing(uint32_t& count, void*& buffer)
{
    const OutputSettingsLayout& at = m_outputSpec.settings;
    const RingDemand demand =
        ringDemand(m_output.settings(), at.rate, at.sectionLength, m_doSpec.sectionCount);
    const RingSizing sizing = {.mostSamples = kMostRingBytes,
                               .repeats = repeatNever,
                               .leastSamples = leastOutputRing(demand.section())};
    ErrorCode result = ErrorMemoryNotEnough;
    for (uint32_t attempt = 0; result == ErrorMemoryNotEnough; attempt++) {
        const uint64_t bytes = ringSize(demand, sizing, attempt);
        if (bytes == 0) {
            break;
        }
        if (bytes <= UINT32_MAX) {
            count = uint32_t(bytes);
            result = m_output.prepare(count, buffer);
        }
    }
    return result;
}

// By the rate as the program wrote it, also beyond the clock's limits.
RingDemand BufferedDoModule::ringDemand(const SettingsBlock& settings, uint32_t rateAt,
                                        uint32_t sectionLengthAt, uint32_t sectionCountAt) const
{
    constexpr Bounds kCountable = {0, 1e15};
    const uint32_t ports = portsOfRing(settings);
    return {
        .channels = ports,
        .sectionLength = settings.get(sectionLengthAt),
        .sections = settings.get(sectionCountAt),
        .cycles = 1,
        .samplesPerSecond = uint64_t(llround(kCountable.limited(ports * settings.get<double>(rateAt)))),
        .hasStopTrigger = false,
    };
}

// ---------------------------------------------------------------------------------------------
// The ports of a scan

ErrorCode BufferedDoModule::adjustFirstPort(uint32_t& first) const
{
    const bool exists = first < ports();
    first %= ports();
    return exists ? Success : WarningPropValueOutOfRange;
}

// A scan ends with the last port.
ErrorCode BufferedDoModule::adjustPortCount(uint32_t writtenFirst, uint32_t& count) const
{
    adjustFirstPort(writtenFirst);
    return limitTo(count, 1u, ports() - writtenFirst);
}

uint32_t BufferedDoModule::scannedPorts(const SettingsBlock& settings) const
{
    uint32_t count = settings.get(kScanCountAt);
    adjustPortCount(settings.get(kScanStartAt), count);
    return count;
}

void BufferedDoModule::limitScan(SettingsBlock& send) const
{
    uint32_t first = send.get(kScanStartAt);
    adjustFirstPort(first);
    send.set(kScanCountAt, std::max(1u, scannedPorts(send)));
    send.set(kScanStartAt, first);
}

void BufferedDoModule::enableScannedPorts(SettingsBlock& settings) const
{
    uint32_t first = settings.get(kScanStartAt);
    adjustFirstPort(first);
    settings.set(kEnabledPortsAt, ((1u << scannedPorts(settings)) - 1) << first);
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode BufferedDoModule::accessProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_DoScanPortStart:
        return accessScan(access, kScanStartAt);
    case CFG_DoScanPortCount:
        return accessScan(access, kScanCountAt);
    case CFG_DoScanEnabledPort:
        return accessEnabledPorts(access);
    case CFG_DoPortSectionLength:
        return m_output.plainProperty(access, m_outputSpec.settings.sectionLength);
    case CFG_DoPortSectionCount:
        return m_output.plainProperty(access, m_doSpec.sectionCount);
    case CFG_DoPortCycles:
        return m_output.plainProperty(access, m_doSpec.cycles);
    default:
        const ErrorCode result = m_output.property(access);
        return result == ErrorPropNotSpted ? DioModule::accessProperty(access) : result;
    }
}

// The first port or the number of ports: read as it will be scanned.
ErrorCode BufferedDoModule::accessScan(const PropertyAccess& access, uint32_t offset)
{
    return m_output.numberProperty(access, offset, [&](uint32_t& value) {
        SettingsBlock& settings = m_output.settings();
        if (!access.reads()) {
            enableScannedPorts(settings);
        }
        return offset == kScanStartAt ? adjustFirstPort(value)
                                      : adjustPortCount(settings.get(kScanStartAt), value);
    });
}

ErrorCode BufferedDoModule::accessEnabledPorts(const PropertyAccess& access)
{
    SettingsBlock& settings = m_output.settings();
    if (access.reads()) {
        return access.answerMask(settings.get(kEnabledPortsAt), ports());
    }
    uint32_t mask = 0;
    if (ErrorCode result = access.takeMask(mask, ports())) {
        return result;
    }
    settings.set(kEnabledPortsAt, mask);
    if (mask != 0) {
        settings.set(kScanStartAt, uint32_t(std::countr_zero(mask)));
        settings.set(kScanCountAt, uint32_t(std::popcount(mask)));
    } else {
        enableNoPorts(settings);
    }
    return m_output.written(access, kEnabledPortsAt, Success);
}
