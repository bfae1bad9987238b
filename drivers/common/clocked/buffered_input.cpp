#include "drivers/common/clocked/buffered_input.h"

#include <math.h>

#include <algorithm>
#include <utility>

namespace {

constexpr uint64_t kRingOffset = 0x200000; // where a device node shows the kernel driver's ring

} // namespace

BufferedInput::BufferedInput(DaqKernStub& kernel, const BufferedInputSpec& spec, InputModule& module)
    : ClockedEngine(kernel, spec.state.state, spec.kind.execute)
    , m_spec(spec)
    , m_module(module)
    , m_progress(spec.progress(kernel, spec))
{
}

// What others have prepared, through another object or in another process, goes on.
BufferedInput::~BufferedInput()
{
    if (m_ringLength != 0) {
        release();
    }
}

void BufferedInput::reload()
{
    takeOver(settingsInForce(), m_spec.settings, m_spec.settings.triggers);
    takeOverCycles(m_spec.settings.cycles, m_spec.settings.sampleCount);
}

// ---------------------------------------------------------------------------------------------
// Preparation

ErrorCode BufferedInput::prepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    buffer = nullptr;
    if (state() != Idle) {
        release();
    }
    m_settings.setUnlessSet(m_spec.settings.sectionLength, kUsualSectionLength);
    ErrorCode result = count != 0 ? allocate(count) : allocateBest(count);
    if (result == Success) {
        result = m_module.afterPrepare();
    }
    if (result != Success) {
        release();
        return result;
    }
    m_scan = scanInForce();
    buffer = m_ring.data();
    return Success;
}

RingDemand BufferedInput::demand() const
{
    const InputSettingsLayout& at = m_spec.settings;
    const InputSettings send = settingsToSend();
    const uint32_t channels = send.get(at.scanCount);
    return {
        .channels = channels,
        .sectionLength = send.get(at.sectionLength),
        .sections = send.get(at.sectionCount),
        .cycles = send.get(at.cycles),
        .samplesPerSecond = uint64_t(llround(channels * send.get<double>(at.rate))),
        .hasStopTrigger = hasStopTrigger(send, at),
    };
}

// When memory is short, a smaller ring has to do.
ErrorCode BufferedInput::allocateBest(uint32_t& count)
{
    const RingDemand wanted = demand();
    for (uint32_t attempt = 0;; attempt++) {
        uint64_t samples = 0;
        if (ErrorCode result = m_module.chooseRing(wanted, attempt, samples)) {
            return result;
        }
        if (samples == 0) {
            return ErrorMemoryNotEnough;
        }
        if (ErrorCode result = allocate(samples); result != ErrorMemoryNotEnough) {
            count = uint32_t(samples);
            return result;
        }
    }
}

ErrorCode BufferedInput::allocate(uint64_t sampleCount)
{
    if (sampleCount > UINT32_MAX / m_spec.sampleSize) {
        return ErrorMemoryNotEnough;
    }
    const auto count = uint32_t(sampleCount);
    if (ErrorCode result = send(count)) {
        return result;
    }
    if (!makeRing(count * m_spec.sampleSize)) {
        return ErrorMemoryNotEnough;
    }
    if (settingsInForce().get(m_spec.settings.sampleCount) > count) { // of another program by now
        return ErrorFuncBusy;
    }
    m_ringLength = count;
    return Success;
}

bool BufferedInput::makeRing(uint32_t size)
{
    if (m_spec.ring != RingMemory::Kernel) {
        const bool fits =
            m_spec.ring == RingMemory::ProcessKeepsIt ? m_ring.size() >= size : m_ring.size() == size;
        return (fits || m_ring.allocate(size)) &&
               m_kernel.requestValue(m_spec.kind.setBuffer, uintptr_t(m_ring.data()));
    }
    m_ring.unmap();
    uintptr_t marks = 0;
    if (!m_progress->makeMarkBuffer(marks) || !m_kernel.requestValue(m_spec.kind.setBuffer, marks) ||
        !m_ring.map(m_kernel, kRingOffset, size)) {
        return false;
    }
    memset(m_ring.data(), 0, size);
    return true;
}

// ---------------------------------------------------------------------------------------------
// Operation

ErrorCode BufferedInput::start()
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    if (state() != Prepared && state() != Stopped) {
        return ErrorFuncNotInited;
    }
    // Until a stop trigger comes, the card goes round also when the sections are counted.
    const bool endless = m_settings.get(m_spec.settings.sectionCount) == 0 ||
                         hasStopTrigger(settingsInForce(), m_spec.settings);
    RunMode mode = endless ? RunMode::Endless : RunMode::Finite;
    if (ErrorCode result = m_module.beforeStart(mode); result != Success || mode == RunMode::None) {
        return result;
    }
    if (!execute(Start, uint32_t(mode))) {
        return ErrorDeviceIoTimeOut;
    }
    m_scan = scanInForce(); // settings and differential pairs may have changed since the preparation
    m_progress->restart(mode);
    return Success;
}

ErrorCode BufferedInput::stop()
{
    const std::lock_guard hold(m_kernel);
    if (state() == Running && !execute(Stop, KeepRing)) {
        return ErrorDeviceIoTimeOut;
    }
    awaitStop();
    return Success;
}

ErrorCode BufferedInput::release()
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    m_ringLength = 0;
    if (m_spec.ring == RingMemory::Kernel) {
        m_ring.unmap(); // which may already free it
    }
    if (state() != Idle) {
        const uint32_t block[] = {Stop, FreeRing};
        m_kernel.requestSurely(m_spec.kind.execute, block);
    }
    if (m_spec.ring == RingMemory::Process) {
        m_ring.unmap();
    }
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Samples

ErrorCode BufferedInput::getData(uint32_t& count, void* raw, double* values, double* startTime,
                                 uint32_t* markCount, DataMark* marks)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t markRoom = markCount ? std::exchange(*markCount, 0) : 0;
    if (startTime) {
        *startTime = 0;
    }
    if (m_ringLength == 0) {
        return ErrorFuncNotInited;
    }
    if (!raw && !values) {
        return ErrorBufferIsNull;
    }
    m_progress->skipLost();
    RingProgress::Read read = m_progress->read(count);
    if (read.count == 0 && m_progress->unread().count != 0) { // in the next record: this one was closed late
        m_progress->take(0);
        read = m_progress->read(count);
    }
    count = read.count;
    copyOut(read.offset, count, static_cast<uint8_t*>(raw), values);

    // The kernel driver does not wait for a copy: the first samples may have been written over meanwhile.
    if (const uint64_t lost = m_progress->skipLost(); lost != 0) {
        if (lost >= count) {
            count = 0;
            return Success;
        }
        count -= uint32_t(lost);
        dropFirst(uint32_t(lost), count, static_cast<uint8_t*>(raw), values);
    }
    if (startTime && count != 0) {
        *startTime = m_progress->startTime();
    }
    if (markRoom != 0 && marks && count != 0) {
        *markCount = m_progress->copyMarks(count, {marks, markRoom});
    }
    if (!read.endsRecord) {
        return Success;
    }
    const ErrorCode problem = m_progress->recordProblem();
    const bool isOnly = m_spec.oneCycle || m_settings.get(m_spec.settings.cycles) == 1;
    return problem == Success && !isOnly ? WarningRecordEnd : problem;
}

// The ring's end may lie within the samples, and even within a scan.
void BufferedInput::copyOut(uint32_t offset, uint32_t count, uint8_t* raw, double* values) const
{
    const uint32_t length = std::min(m_progress->length(), m_ringLength);
    auto position =
        uint32_t((length % m_scan.count == 0 ? offset : m_progress->samplesRead()) % m_scan.count);
    while (count != 0 && offset < length) {
        const uint32_t samples = std::min(count, length - offset);
        const uint8_t* source = m_ring.data() + offset * m_spec.sampleSize;
        if (raw) {
            raw = std::copy_n(source, samples * m_spec.sampleSize, raw);
        }
        if (values) {
            m_module.scale(source, values, samples, m_scan, position);
            values += samples;
            position = (position + samples) % m_scan.count;
        }
        count -= samples;
        offset = 0;
    }
}

// `count` samples stay.
void BufferedInput::dropFirst(uint32_t lost, uint32_t count, uint8_t* raw, double* values) const
{
    if (raw) {
        memmove(raw, raw + lost * m_spec.sampleSize, count * m_spec.sampleSize);
    }
    if (values) {
        memmove(values, values + lost, count * sizeof *values);
    }
}

// ---------------------------------------------------------------------------------------------
// Events

ErrorCode BufferedInput::eventHandle(EventId id, HANDLE& handle)
{
    return m_kernel.eventHandle(id, handle, eventOf(id) < InputEventCount);
}

// Lost samples are given up first, so that the statuses, `getData` and the overrun event tell the same. Those
// who have no ring only watch.
ErrorCode BufferedInput::eventStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    const bool reads = m_ringLength != 0;
    switch (eventOf(id)) {
    case DataReady:
    case HasStopped: {
        // The state first: the counts are final when it says that the acquisition has stopped.
        status.AiDataReady.Stopped = state() == Stopped;
        if (reads) {
            m_progress->skipLost();
        }
        const RingProgress::Unread unread =
            eventOf(id) == DataReady ? m_progress->unread() : m_progress->unreadAtStop();
        status.AiDataReady.DataCount = m_progress->lasting(unread.count);
        status.AiDataReady.DataOffset = unread.offset;
        m_progress->completeStatus(status);
        return Success;
    }
    case Overrun:
        if (reads && m_progress->overrunReported()) {
            m_progress->skipLost();
        }
        status.AiOverrun.DataOffset = m_kernel.read<uint32_t>(m_spec.state.overrun);
        status.AiOverrun.DataCount = reads ? m_progress->tellLost() : m_progress->overrunCount();
        return Success;
    case CacheOverflow:
        status.General.lParam = m_kernel.read<uint32_t>(m_spec.state.pendingWord(CacheOverflow));
        return Success;
    default:
        return ErrorEventNotSpted;
    }
}

ErrorCode BufferedInput::clearEvent(EventId id, const EventStatus& status)
{
    std::unique_lock hold(m_kernel);
    const uint32_t event = eventOf(id);
    if (event >= InputEventCount) {
        return ErrorEventNotSpted;
    }
    if (!m_kernel.writable()) {
        return Success; // whoever acquires takes the samples
    }
    if (event == Overrun) {
        m_progress->acknowledgeLost(status.AiOverrun.DataCount);
        m_progress->skipLost(); // which also takes the kernel driver's report back
    } else if (event != HasStopped) {
        m_kernel.clearFlag(m_spec.state.pendingWord(event));
    }
    if (event == DataReady) {
        m_progress->take(status.AiDataReady.DataCount);
    }
    if (event == HasStopped || m_progress->isComplete()) {
        hold.unlock(); // the rest of the device works on
        awaitStop();
    }
    return Success;
}
