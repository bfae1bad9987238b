// The samples of a buffered function, on their way between a program's scans and the children's rings.
#include <string.h>

#include <utility>

#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/samples.h"

namespace KodaFused {

ErrorCode BufferedFunction::checkScans(uint32_t& count, const void* data) const
{
    if (!data) {
        return ErrorBufferIsNull;
    }
    if (count < (prepared() ? m_width : m_window.count())) {
        return ErrorBufferTooSmall;
    }
    if (!prepared()) {
        count = 0;
        return ErrorFuncNotInited;
    }
    return Success;
}

// The scans that all children have. They stay in the rings until they are acknowledged.
ErrorCode BufferedFunction::getData(uint32_t& count, void* raw, double* scaled, double* startTime,
                                    uint32_t* markCount)
{
    void* const target = scaled ? scaled : raw;
    if (startTime) {
        *startTime = 0;
    }
    if (markCount) {
        *markCount = 0;
    }
    if (ErrorCode refusal = checkScans(count, target)) {
        return refusal;
    }
    if (childrenLag()) {
        count = 0;
        return Success;
    }
    const uint32_t wanted = std::min(std::exchange(count, 0) / m_width, ringScans());
    uint32_t least = wanted;
    uint32_t most = 0;
    bool allEndRecord = true;
    ErrorCode result = Success;
    for (const Participant& participant : m_participants) {
        const uint32_t size = scaled ? sizeof *scaled : participant.child.sampleSize;
        uint32_t samples = wanted * participant.width;
        void* const work = reserveWork(samples, size);
        result = m_spec.calls.read(participant.child, samples, scaled ? nullptr : work,
                                   scaled ? static_cast<double*>(work) : nullptr,
                                   std::exchange(startTime, nullptr));
        if (ZelFailed(result)) {
            return result;
        }
        least = std::min(least, samples / participant.width);
        most = std::max(most, samples / participant.width);
        allEndRecord = allEndRecord && result == WarningRecordEnd;
        const Scans fused(target, scaled ? size : m_children.sampleSize(), m_width, participant.column);
        copyColumns(Scans(work, size, participant.width), fused, participant.width, least);
    }
    count = least * m_width;
    // A child that is ahead has seen an end that these scans do not reach.
    const bool endsEarly = result == WarningRecordEnd && !(allEndRecord && least == most);
    return endsEarly ? Success : result;
}

ErrorCode BufferedFunction::setData(uint32_t& count, void* raw, double* scaled)
{
    void* const source = scaled ? scaled : raw;
    if (!m_chassis.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (ErrorCode refusal = checkScans(count, source)) {
        return refusal;
    }
    const uint32_t scans = std::min(std::exchange(count, 0) / m_width, ringScans());
    for (const Participant& participant : m_participants) {
        const uint32_t size = scaled ? sizeof *scaled : participant.child.sampleSize;
        const uint32_t samples = scans * participant.width;
        const Scans fused(source, scaled ? size : m_children.sampleSize(), m_width, participant.column);
        copyColumns(fused, Scans(reserveWork(samples, size), size, participant.width), participant.width,
                    scans);
        if (ErrorCode result = fillRing(participant, samples, scaled != nullptr)) {
            return result;
        }
    }
    count = scans * m_width;
    return Success;
}

// From the work buffer to where the child expects the next data. The ring's end may lie within them.
ErrorCode BufferedFunction::fillRing(const Participant& participant, uint32_t count, bool scaled)
{
    const Child& child = participant.child;
    uint32_t offset = statusOf(participant, m_spec.firstEvent).General.rParam;
    if (stateOf(child) == Idle || offset > participant.ringLength) {
        return ErrorFuncNotInited; // it is no longer what we have prepared
    }
    uint32_t position = offset % participant.width;
    for (uint32_t done = 0; done < count; offset = 0) {
        const uint32_t samples = std::min(count - done, participant.ringLength - offset);
        void* const target = static_cast<uint8_t*>(participant.ring) + size_t(offset) * child.sampleSize;
        if (scaled) {
            double* const values = reinterpret_cast<double*>(m_work.data()) + done;
            const ErrorCode result =
                child.as<DaqAoModule>().BfdAoScaleData(values, target, samples, &position);
            if (ZelFailed(result)) {
                return result;
            }
        } else {
            memcpy(target, m_work.data() + size_t(done) * child.sampleSize,
                   size_t(samples) * child.sampleSize);
        }
        done += samples;
    }
    return Success;
}

void* BufferedFunction::reserveWork(uint32_t samples, uint32_t sampleSize)
{
    const uint64_t bytes = std::max<uint64_t>(1, samples) * sampleSize;
    if (bytes > m_work.max_size()) {
        throw std::bad_alloc();
    }
    m_work.resize(std::max(m_work.size(), size_t(bytes)));
    return m_work.data();
}

} // namespace KodaFused
