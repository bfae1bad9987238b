#include "cscl/base/output_core.h"

#include <string.h>

#include <algorithm>

ErrorCode OutputCore::checkPrepared()
{
    if (ErrorCode result = isBlocking() ? ErrorFuncBusy : checkIdle()) {
        return result;
    }
    // Asked for an empty buffer, a module keeps the one of before, and would play that.
    return isPrepared() && capacity() != 0 ? Success : ErrorFuncNotInited;
}

ErrorCode OutputCore::Start()
{
    const Lock lock(m_mutex);
    const ErrorCode result = checkPrepared();
    return result ? result : startRun();
}

ErrorCode OutputCore::RunOnce()
{
    Visit visit(*this);
    const ErrorCode result = hasEnd() ? checkPrepared() : ErrorPropValueConflict;
    return result ? result : runWithin(visit, [this] { return runModuleOnce(false); });
}

ErrorCode OutputCore::Stop(int32_t action)
{
    Visit visit(*this);
    allowNextRun();
    if (!isBlocking() && !isPrepared()) {
        return Success;
    }
    endRun(); // before a handler can refill the buffer of a module that has stopped
    const ErrorCode result = visit.callUnlocked([&] { return stopModule(uint32_t(action)); });
    if (ZelFailed(result)) {
        resumeRun();
    } else if (action != StopAfterData) {
        visit.endCall(); // so that the next run can start at once
    }
    if (result == ErrorFuncNotInited) {
        Release(); // a fused device has lost the buffer by itself
    }
    return result;
}

// A write doesn't wait for room, so at most a whole buffer is written anew.
ErrorCode OutputCore::writeModule(Lane&, uint32_t& count, void* raw, double* scaled)
{
    count = std::min(count, uint32_t(capacity()));
    return buffer() == kNoSharedBuffer ? sendToModule(count, raw, scaled) : fillRing(count, raw, scaled);
}

// The ring's end may lie within the data.
ErrorCode OutputCore::fillRing(uint32_t count, const void* raw, double* scaled)
{
    const uint32_t length = uint32_t(capacity());
    uint32_t offset = statusOf(dataEvent()).Words[DataOffsetWord];
    if (offset > length) {
        return ErrorParamOutOfRange;
    }
    auto* const ring = static_cast<uint8_t*>(buffer());
    uint32_t position = offset % m_scanCount;
    for (uint32_t done = 0; done < count; offset = 0) {
        const uint32_t samples = std::min(count - done, length - offset);
        uint8_t* const target = ring + size_t(offset) * m_sampleSize;
        if (raw) {
            const auto* const source = static_cast<const uint8_t*>(raw) + size_t(done) * m_sampleSize;
            memcpy(target, source, size_t(samples) * m_sampleSize);
        } else if (ErrorCode result = scale(scaled + done, target, samples, position); ZelFailed(result)) {
            return result;
        }
        done += samples;
    }
    return Success;
}
