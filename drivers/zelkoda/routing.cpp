#include "drivers/zelkoda/routing.h"

#include <algorithm>

#include "drivers/zelkoda/control_transfer.h"
#include "linux/ioctls.h"

namespace {

constexpr uint32_t kSlots = 16;
constexpr uint32_t kSlotsWithClock = 4;

// In the order of their properties
enum Endpoint : uint32_t { Line0, Line1, StartTrigger, StopTrigger, Start, ConvertClock, ClockBase };

// The lines of the chassis that signals stand for; all others have line 0.
struct LineRange {
    SignalDrop first;
    uint32_t count;
    uint32_t line; // of the first
};

constexpr LineRange kLines[] = {
    {SignalChassisTimeBase, 1, 1},         {SignalChassisSpare, 1, 95},
    {SignalConvertClock, 1, 16},           {SignalStart, 1, 48},
    {SignalSlotConvertClock0, kSlots, 16}, {SignalSlotStart0, kSlots, 48},
    {SignalSlotTimeBase0, kSlots, 32},     {SignalSlotSpare0, kSlots, 80},
    {SignalSlotTrigger0, kSlots, 64},      {SignalChassisLine0, 8, 8},
    {SignalChassisClock0, 4, 1},
};

uint32_t chassisLine(SignalDrop signal)
{
    for (const LineRange& range : kLines) {
        if (signal >= range.first && signal < range.first + range.count) {
            return range.line + uint32_t(signal - range.first);
        }
    }
    return 0;
}

} // namespace

Routing::Routing(DeviceModule& device, const RoutingSpec& spec)
    : ModulePart(device)
    , m_spec(spec)
{
    const uint32_t slot = slotOf(m_kernel);
    const SignalDrop sources[] = {
        SignalChassisLine1,        SignalChassisLine0,      SignalSlotTrigger0 + slot,
        SignalSlotTrigger0 + slot, SignalSlotStart0 + slot, SignalSlotConvertClock0 + slot,
        m_spec.timeBase,
    };
    std::ranges::copy(sources, m_sources);
}

uint32_t Routing::baseClock() const
{
    return m_sources[ClockBase] == SignalChassisTimeBase ? 16'384'000 : 50'000'000;
}

ErrorCode Routing::accessDeviceProperty(const PropertyAccess& access)
{
    if (access.id == CFG_DeviceRtProgrammableSignalDirections) {
        if (access.reads()) {
            return access.answer(m_directions.value_or(Directions()));
        }
        Directions directions;
        if (ErrorCode result = access.take(directions)) {
            return result;
        }
        return setDirections(directions);
    }
    const uint32_t endpoint = uint32_t(access.id) - CFG_DeviceRtEndpoint0Source;
    if (endpoint >= kEndpoints) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        return access.answer(m_sources[endpoint]);
    }
    SignalDrop source;
    const ErrorCode result = access.take(source);
    return result ? result : setSource(endpoint, source);
}

ErrorCode Routing::setSource(uint32_t endpoint, SignalDrop source)
{
    if (ErrorCode result = checkSource(endpoint, source)) {
        return result;
    }
    const uint32_t line = lineOf(endpoint, source);
    if (ErrorCode result = connect(endpoint, line)) {
        return result;
    }
    m_sources[endpoint] = source;
    m_lines[endpoint] = line;
    return Success;
}

// The configuration database lists the sources of each endpoint.
ErrorCode Routing::checkSource(uint32_t endpoint, SignalDrop source) const
{
    SignalDrop sources[64];
    uint32_t size = sizeof sources;
    if (ErrorCode result = PropReadValueDB(m_kernel.productId(), DaqDevice,
                                           CFG_FeatureDeviceRtEndpoint0Sources + endpoint, &size, sources)) {
        return result;
    }
    const SignalDrop* const end = sources + size / sizeof source;
    return std::find<const SignalDrop*>(sources, end, source) != end ? Success : ErrorPropValueNotSpted;
}

// The first two endpoints lead out of the module. Its convert clock and its start have a line for each slot
// there.
uint32_t Routing::lineOf(uint32_t endpoint, SignalDrop source) const
{
    const bool clockOnLine = m_spec.sharesConvertClock &&
                             uint32_t(m_sources[ConvertClock] - SignalSlotConvertClock0) < kSlotsWithClock;
    const bool ownSignal = source == SignalStart || (source == SignalConvertClock && clockOnLine);
    const uint32_t slot = endpoint <= Line1 && ownSignal ? uint32_t(m_sources[Start] - SignalSlotStart0) : 0;
    return chassisLine(source) + slot;
}

// Who only reads has no say, but must know what a fused device's writer has connected.
ErrorCode Routing::connect(uint32_t endpoint, uint32_t line) const
{
    const uint32_t block[] = {endpoint, line};
    const bool connected = !m_kernel.writable() || m_kernel.request(IOCTL_DEV_SET_REP_CFG, block);
    return connected ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode Routing::setDirections(const Directions& directions)
{
    if (!m_kernel.request(IOCTL_DEV_SET_PFP_DIR, &directions)) {
        return ErrorDeviceIoTimeOut;
    }
    m_directions = directions;
    return Success;
}

void Routing::restore()
{
    for (uint32_t endpoint = 0; endpoint < kEndpoints; endpoint++) {
        if (m_lines[endpoint]) {
            connect(endpoint, *m_lines[endpoint]);
        }
    }
    if (m_directions) {
        setDirections(*m_directions);
    }
}
