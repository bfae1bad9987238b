// Clocked output: preparing, running and releasing the ring.
#include "drivers/common/clocked/buffered_output.h"

BufferedOutput::BufferedOutput(DaqKernStub& kernel, const OutputKind& kind, const BufferedOutputSpec& spec,
                               OutputModule& module)
    : ClockedEngine(kernel, spec.state.state, kind.execute)
    , m_kind(kind)
    , m_spec(spec)
    , m_module(module)
{
}

// What others have prepared, through another object or in another process, goes on.
BufferedOutput::~BufferedOutput()
{
    if (m_ring.size() != 0) {
        release();
    }
}

ErrorCode BufferedOutput::prepare(uint32_t samples, void*& ring)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    ring = nullptr;
    if (samples == 0) {
        return Success;
    }
    if (state() != Idle) {
        execute(Stop, FreeRing);
    }
    ErrorCode result = sendSettings(samples);
    if (result == Success) {
        result = provideRing(samples);
    }
    if (result != Success) {
        release();
    }
    ring = m_ring.data();
    return result;
}

ErrorCode BufferedOutput::provideRing(uint32_t samples)
{
    const uint64_t size = uint64_t(samples) * m_kind.sampleSize;
    const std::vector<uint32_t> scanAtRest = m_module.scanAtRest();
    const bool isKept = size == m_ring.size() && scanAtRest == m_scanAtRest;
    const bool hasRing = isKept || (size <= SIZE_MAX && m_ring.allocate(size_t(size)));
    if (!hasRing || !m_kernel.request(m_kind.setRing, m_ring.data())) {
        return ErrorMemoryNotEnough;
    }
    const uint32_t inForce = m_kernel.read<uint32_t>(m_spec.state.settings + m_spec.settings.sampleCount);
    if (inForce > samples) { // another program's, by now
        return ErrorFuncBusy;
    }
    // Only now: a ring that the kernel driver refuses can be larger than the machine's memory.
    if (!isKept) {
        m_scanAtRest.assign(scanAtRest.size(), 0); // as new memory is
        followRanges();
    }
    return Success;
}

void BufferedOutput::followRanges()
{
    const std::vector<uint32_t> scanAtRest = m_module.scanAtRest();
    if (state() == Running || scanAtRest.size() != m_scanAtRest.size()) {
        return;
    }
    auto* const ring = reinterpret_cast<uint32_t*>(m_ring.data());
    const size_t samples = m_ring.size() / sizeof *ring;
    for (size_t column = 0; column < scanAtRest.size(); column++) {
        const bool isOther = scanAtRest[column] != m_scanAtRest[column];
        for (size_t i = column; isOther && i < samples; i += scanAtRest.size()) {
            ring[i] = scanAtRest[column];
        }
    }
    m_scanAtRest = scanAtRest;
}

ErrorCode BufferedOutput::start(StartOption option)
{
    std::unique_lock hold(m_kernel);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    if (m_module.hindersRun()) {
        return ErrorFuncBusy;
    }
    if (const ControlState now = state(); now != Prepared && now != Stopped) {
        return ErrorFuncNotInited;
    }
    m_module.beforeRun();
    if (option == OnceAndWait) {
        hold.unlock(); // others must be able to stop the output, and to use the rest of the device
        return playOnce() ? Success : ErrorDeviceIoTimeOut;
    }
    return execute(Start, option) ? Success : ErrorDeviceIoTimeOut;
}

// A signal to the process can interrupt the request before the output begins, or while it plays.
bool BufferedOutput::playOnce()
{
    const uint32_t endWord = m_spec.state.pendingWord(OutputEvent::Stopped);
    const uint32_t block[] = {Start, OnceAndWait};
    m_kernel.clearFlag(endWord);
    while (zelPlatform.ioctl(m_kernel.descriptor(), m_kind.execute, uintptr_t(block)) != 0) {
        if (errno != EINTR) {
            return false;
        }
        const bool hasBegun = state() == Running || m_kernel.read<uint32_t>(endWord) != 0;
        while (state() == Running && !m_kernel.isGone()) {
            rest(10);
        }
        if (hasBegun) {
            return !m_kernel.isGone();
        }
    }
    awaitStop();
    return true;
}

ErrorCode BufferedOutput::stop(uint32_t action)
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    if (state() == Running && !execute(Stop, action == StopAfterData ? KeepRing : BreakNow)) {
        return ErrorDeviceIoTimeOut;
    }
    if (action != StopAfterData) {
        awaitStop();
    }
    return Success;
}

ErrorCode BufferedOutput::release()
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    if (state() != Idle) {
        const uint32_t block[] = {Stop, m_spec.releaseBreaks ? FreeRing | BreakNow : FreeRing};
        m_kernel.requestSurely(m_kind.execute, block);
    }
    m_ring.unmap();
    return Success;
}
