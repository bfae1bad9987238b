// Preparing, starting and stopping buffered counters.
#include "drivers/common/counter/buffered_counters.h"

#include "drivers/common/device/patience.h"
#include "linux/ioctls.h"

namespace {

struct Command {
    uint32_t code;
    uint32_t option;
};
constexpr Command kRunOnce = {0, 1};
constexpr Command kRunEndlessly = {0, 2};
constexpr Command kStop = {1, 0};
constexpr Command kStopAndFree = {1, 1};

// A ring whose size the program leaves open has about so many words, and two sections at least.
constexpr uint64_t kUsualRing = 4096;
constexpr uint64_t kFewestSections = 2;

} // namespace

BufferedCounters::BufferedCounters(DeviceModule& device, const CounterSpec& spec,
                                   const BufferedCountersSpec& buffered)
    : CounterModule(device, spec)
    , m_buffered(buffered)
    , m_rings(m_count)
    , m_parameters(buffered.layout.size / sizeof(uint32_t))
{
}

// What others have prepared, through another object or in another process, goes on.
BufferedCounters::~BufferedCounters()
{
    if (std::ranges::any_of(m_rings, &Mapping::data)) {
        BufferedCounters::BfdCtRelease();
    }
}

ErrorCode BufferedCounters::reset()
{
    CounterModule::reset();
    BfdCtRelease();
    return Success;
}

ControlState BufferedCounters::stateOf(uint32_t counter) const
{
    return ControlState(ringWord(counter, m_buffered.ring.state));
}

bool BufferedCounters::isTaken(uint32_t counter) const
{
    return isRunning(counter) ||
           m_kernel.read<uint32_t>(m_buffered.busy + counter * m_buffered.busyStep) != 0;
}

bool BufferedCounters::isReady(uint32_t counter) const
{
    const ControlState state = stateOf(counter);
    return state == Prepared || state == Stopped;
}

bool BufferedCounters::isAnyPrepared() const
{
    return std::ranges::any_of(allCounters(), [this](uint32_t counter) { return stateOf(counter) != Idle; });
}

bool BufferedCounters::isAnyRunning() const
{
    return std::ranges::any_of(allCounters(), [this](uint32_t counter) { return isRunning(counter); });
}

// ---------------------------------------------------------------------------------------------
// Preparing

ErrorCode BufferedCounters::BfdCtPrepare(uint32_t& count)
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    auto toFree = countersOf(countersToFree());
    // The kernel driver has one set of parameters, and one command to stop and free: new rings, even for
    // other counters, would take a run out of its program's hands.
    if (isAnyRunning() ||
        std::ranges::any_of(toFree, [this](uint32_t counter) { return isTaken(counter); })) {
        return ErrorFuncBusy;
    }
    uint32_t lastLength = 0;
    if (ErrorCode result = planRings(count, lastLength)) {
        return result;
    }
    for (uint32_t counter : toFree) {
        if (isReady(counter)) {
            m_kernel.requestSurely(IOCTL_FCT_EXEC, &kStopAndFree);
        }
    }
    if (lastLength == 0) { // no counter gets a ring
        count = 0;
        return Success;
    }
    if (count == 0) {
        count = lastLength;
    }
    const ErrorCode result = attachRings();
    if (result != Success) {
        BfdCtRelease();
    }
    return result;
}

uint64_t BufferedCounters::planRing(uint32_t counter, uint32_t wanted)
{
    uint32_t& sectionLength = parameter(m_buffered.layout.sectionLengths, counter);
    if (sectionLength == 0) {
        sectionLength = m_buffered.sectionLength;
    }
    if (wanted != 0) {
        return wanted;
    }
    uint64_t sections = parameter(m_buffered.layout.sectionCounts, counter);
    if (sections == 0) {
        sections =
            std::max(kFewestSections, kUsualRing / wordsPerSample(chosenMode(counter)) / sectionLength);
    }
    return sections * sectionLength;
}

// `lastLength` stays as it is when no counter gets a ring.
ErrorCode BufferedCounters::planRings(uint32_t wanted, uint32_t& lastLength)
{
    for (uint32_t counter : countersOf(chosenCounters())) {
        const uint64_t samples = planRing(counter, wanted);
        const uint32_t words = wordsPerSample(chosenMode(counter));
        if (samples > m_buffered.largestRing / sizeof(uint32_t) / words) {
            return ErrorMemoryNotEnough;
        }
        if (samples != 0) {
            lastLength = uint32_t(samples) * words;
            parameter(m_buffered.layout.ringLengths, counter) = lastLength;
        }
    }
    return Success;
}

ErrorCode BufferedCounters::attachRings()
{
    if (ErrorCode result = FctPrepareHardware()) {
        return result;
    }
    for (uint32_t counter : countersOf(countersInForce())) {
        const uint32_t bytes = parameter(m_buffered.layout.ringLengths, counter) * uint32_t(sizeof(uint32_t));
        m_ringModes[counter] = chosenMode(counter);
        if (m_ringModes[counter] != CapNone && !attachRing(counter, bytes)) {
            return ErrorMemoryNotEnough;
        }
    }
    return Success;
}

ErrorCode BufferedCounters::FctPrepareHardware()
{
    return m_kernel.request(IOCTL_FCT_SET_PARAM, m_parameters.data()) ? Success : ErrorFuncBusy;
}

// ---------------------------------------------------------------------------------------------
// Running

ErrorCode BufferedCounters::BfdCtStart()
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    Command command = kRunEndlessly; // one for all: the highest counter decides
    for (uint32_t counter : countersOf(countersInForce())) {
        if (isTaken(counter)) {
            return ErrorFuncBusy;
        }
        if (!isReady(counter)) {
            return ErrorFuncNotInited;
        }
        command = parameter(m_buffered.layout.sectionCounts, counter) != 0 ? kRunOnce : kRunEndlessly;
        beforeStart(counter);
    }
    return m_kernel.request(IOCTL_FCT_EXEC, &command) ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode BufferedCounters::BfdCtStop()
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    if (!isAnyPrepared() ||
        std::ranges::none_of(allCounters(), [this](uint32_t counter) { return isTaken(counter); })) {
        return Success;
    }
    if (!m_kernel.request(IOCTL_FCT_EXEC, &kStop)) {
        return ErrorDeviceIoTimeOut;
    }
    awaitEnd([this] { return isAnyRunning(); });
    return Success;
}

ErrorCode BufferedCounters::BfdCtRelease()
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    if (isAnyPrepared()) {
        m_kernel.requestSurely(IOCTL_FCT_EXEC, &kStopAndFree);
    }
    for (Mapping& ring : m_rings) {
        ring.unmap();
    }
    return Success;
}
