// The samples of a buffered function, on their way between a program's scans and the children's rings.
#include <utility>

#include "drivers/zelkoda/fused/buffered_function.h"
#include "drivers/zelkoda/fused/samples.h"

namespace KodaFused {

constexpr int kMostAttempts = 4;

ErrorCode BufferedFunction::checkScans(uint32_t& count, const void* data) const
{
    if (!data) {
        return ErrorBufferIsNull;
    }
    if (!prepared()) {
        count = 0;
        return ErrorFuncNotInited;
    }
    return count < m_width ? ErrorBufferTooSmall : Success;
}

// The scans that all children have. They stay in the rings until they are acknowledged.
ErrorCode BufferedFunction::getData(uint32_t& count, void* raw, double* scaled, double* startTime,
                                    uint32_t* markCount)
{
    const std::lock_guard hold(m_chassis);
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
    const uint32_t wanted = std::min(std::exchange(count, 0) / m_width, m_ringScans);
    if (childrenLag()) {
        return Success;
    }
    // A participant that loses scans while it is read makes the others give up as many; all are read again.
    for (int attempt = 0; attempt < kMostAttempts; attempt++) {
        progress(m_spec.firstEvent); // brings all into step, so that they have what they have told of
        const ErrorCode result = readScans(wanted, target, scaled != nullptr, startTime);
        if (ZelFailed(result)) {
            return result;
        }
        if (keepInStep()) {
            count = m_common.count() * m_width;
            return result;
        }
    }
    return Success;
}

// Reads each participant's scans into its columns. Answers `WarningRecordEnd` when all do.
ErrorCode BufferedFunction::readScans(uint32_t wanted, void* data, bool scaled, double* startTime)
{
    ErrorCode result = WarningRecordEnd;
    for (Participant& participant : m_participants) {
        const uint32_t size = scaled ? sizeof(double) : participant.child.sampleSize;
        uint32_t samples = wanted * participant.width;
        void* const work = reserveWork(samples, size);
        const ErrorCode answer = m_spec.calls.read(participant.child, samples, scaled ? nullptr : work,
                                                   scaled ? static_cast<double*>(work) : nullptr,
                                                   participant.column == 0 ? startTime : nullptr);
        if (ZelFailed(answer)) {
            return answer;
        }
        result = answer == WarningRecordEnd ? result : answer;
        noteScans(participant, samples);
        copyColumns(Scans(work, size, participant.width), columnsOf(participant, data, scaled),
                    participant.width, participant.scans.count());
    }
    return result;
}

void BufferedFunction::noteScans(Participant& participant, uint32_t samples) const
{
    const uint64_t first = m_spec.calls.passed(participant.child) / participant.width;
    participant.scans = {first, first + samples / participant.width};
}

// A participant that lost scans, as the program reads too late, goes on with the oldest that it has. The
// others give up those from before, so that each scan is of one moment. Answers whether there were none.
bool BufferedFunction::keepInStep()
{
    m_common = {};
    for (const Participant& each : m_participants) {
        m_common.first = std::max(m_common.first, each.scans.first);
        m_common.end = std::min(m_common.end, each.scans.end);
    }
    bool wereInStep = true;
    for (const Participant& each : m_participants) {
        wereInStep = wereInStep && each.scans.first == m_common.first;
        if (const uint64_t surplus = std::min(m_common.first, each.scans.end) - each.scans.first) {
            acknowledge(each, uint32_t(surplus));
        }
    }
    return wereInStep;
}

Scans BufferedFunction::columnsOf(const Participant& participant, void* data, bool scaled) const
{
    return Scans(data, scaled ? sizeof(double) : m_children.sampleSize(), m_width, participant.column);
}

ErrorCode BufferedFunction::setData(uint32_t& count, void* raw, double* scaled)
{
    const std::lock_guard hold(m_chassis);
    void* const source = scaled ? scaled : raw;
    if (!m_chassis.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (ErrorCode refusal = checkScans(count, source)) {
        return refusal;
    }
    const uint32_t scans = std::min(std::exchange(count, 0) / m_width, m_ringScans);
    for (const Participant& participant : m_participants) {
        const Scans columns = columnsOf(participant, source, scaled != nullptr);
        if (ErrorCode result = fillRing(participant, columns, scans, scaled != nullptr)) {
            return result;
        }
    }
    count = scans * m_width;
    return Success;
}

// Puts scans where the child expects the next ones. The ring's end may lie within them.
ErrorCode BufferedFunction::fillRing(const Participant& participant, Scans from, uint32_t count, bool scaled)
{
    const Child& child = participant.child;
    const uint32_t width = participant.width;
    uint32_t at = statusOf(participant, m_spec.firstEvent).General.rParam / width;
    if (stateOf(child) == Idle || at > m_ringScans) {
        return ErrorFuncNotInited; // it is no longer what we have prepared
    }
    for (uint32_t scans = 0; count != 0; count -= scans, at = 0) {
        scans = std::min(count, m_ringScans - at);
        const Scans ring(participant.ring, child.sampleSize, width, at * width);
        if (scaled) {
            auto* const values = static_cast<double*>(reserveWork(scans * width, sizeof(double)));
            copyColumns(from, Scans(values, sizeof *values, width), width, scans);
            uint32_t position = 0;
            const ErrorCode result =
                child.as<DaqAoModule>().BfdAoScaleData(values, ring.data, scans * width, &position);
            if (ZelFailed(result)) {
                return result;
            }
        } else {
            copyColumns(from, ring, width, scans);
        }
        from.data += scans * from.step;
    }
    return Success;
}

void* BufferedFunction::reserveWork(uint32_t samples, uint32_t sampleSize)
{
    m_work.resize(std::max(m_work.size(), size_t(samples) * sampleSize));
    return m_work.data();
}

} // namespace KodaFused
