// The samples of a buffered function, on their way between a program's scans and the children's rings.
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
    const uint32_t wanted = std::min(std::exchange(count, 0) / m_width, m_ringScans);
    if (childrenLag()) {
        return Success;
    }
    // What is left may lie behind the scans that were asked for, and is there at the second reading.
    for (bool isFirst = true;; isFirst = false) {
        const ErrorCode result = readChildren(wanted, target, scaled != nullptr, startTime);
        if (ZelFailed(result)) {
            return result;
        }
        const bool wereInStep = alignScans(target, scaled != nullptr, startTime);
        const auto [least, most] = std::ranges::minmax_element(m_participants, {}, &Participant::scans);
        count = least->scans * m_width;
        if (count != 0 || wereInStep || !isFirst) {
            // A child that is ahead has seen an end that these scans do not reach.
            return result == WarningRecordEnd && least->scans != most->scans ? Success : result;
        }
    }
}

// Each into its columns. Answers `WarningRecordEnd` when all do.
ErrorCode BufferedFunction::readChildren(uint32_t scans, void* data, bool scaled, double* startTime)
{
    ErrorCode result = Success;
    int64_t ended = 0;
    for (Participant& participant : m_participants) {
        const uint32_t size = scaled ? sizeof(double) : participant.child.sampleSize;
        uint32_t samples = scans * participant.width;
        void* const work = reserveWork(samples, size);
        result = m_spec.calls.read(participant.child, samples, scaled ? nullptr : work,
                                   scaled ? static_cast<double*>(work) : nullptr,
                                   std::exchange(startTime, nullptr));
        if (ZelFailed(result)) {
            return result;
        }
        ended += result == WarningRecordEnd;
        participant.scans = samples / participant.width;
        participant.first = m_spec.calls.passed(participant.child) / participant.width;
        copyColumns(Scans(work, size, participant.width), columnsOf(participant, data, scaled),
                    participant.width, participant.scans);
    }
    return result == WarningRecordEnd && ended != std::ssize(m_participants) ? Success : result;
}

Scans BufferedFunction::columnsOf(const Participant& participant, void* data, bool scaled) const
{
    return Scans(data, scaled ? sizeof(double) : m_children.sampleSize(), m_width, participant.column);
}

// A child that has lost scans, because the program reads too late, goes on with the oldest that it has. The
// others give up those from before, so that each scan is of one moment. Answers whether there were none.
bool BufferedFunction::alignScans(void* data, bool scaled, double* startTime)
{
    const uint64_t first = std::ranges::max_element(m_participants, {}, &Participant::first)->first;
    if (startTime) {
        *startTime += double(first - m_participants.front().first) / m_settings.rate;
    }
    bool wereInStep = true;
    for (Participant& participant : m_participants) {
        if (const auto surplus = uint32_t(first - participant.first); surplus != 0) {
            wereInStep = false;
            acknowledge(participant, surplus);
            participant.scans -= std::min(participant.scans, surplus);
            const Scans columns = columnsOf(participant, data, scaled);
            Scans kept = columns;
            kept.data += surplus * kept.step;
            copyColumns(kept, columns, participant.width, participant.scans);
        }
    }
    return wereInStep;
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

// Puts them where the child expects the next ones. The ring's end may lie within them.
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
    const uint64_t bytes = std::max<uint64_t>(1, samples) * sampleSize;
    if (bytes > m_work.max_size()) {
        throw std::bad_alloc();
    }
    m_work.resize(std::max(m_work.size(), size_t(bytes)));
    return m_work.data();
}

} // namespace KodaFused
