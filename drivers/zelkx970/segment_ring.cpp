#include "drivers/zelkx970/segment_ring.h"

#include <algorithm>

namespace {

// Fields of the shared block
constexpr uint32_t kTriggerPhase = 0x218;
constexpr uint32_t kProblems = 0x224;
constexpr uint32_t kMarkPosition = 0x26C;
constexpr uint32_t kMarksWrapped = 0x270;
constexpr uint32_t kStopIndex = 0x294;

// Fields of a record besides those of every ring
enum Field : uint32_t {
    StartStamp = 0, // the counter, 64 bits
    TriggerStamp = 8,
    TransferStart = 28, // in bytes
    TransferEnd = 32,
    MarksWritten = 60,
    MarksRead = 64,
    NextMark = 68,
    NextSample = 80, // 64 bits
};
constexpr uint32_t kActive = 0x08000000; // in the flags

constexpr uint32_t kBurnout = 0x10; // in the problems
constexpr uint32_t kCacheOverflow = 0x02;

constexpr uint32_t kMarks = 4096;
constexpr uint32_t kTransferRange = 0x80000000; // where its positions start again
constexpr uint32_t kResumeTransfer = 2;         // a command

} // namespace

// Counts what the card has still in its own memory, too.
RingProgress::Unread SegmentRing::unreadAtStop() const
{
    const auto recordsUpTo = [&](uint32_t field) {
        return (index(field) + m_ring.entries - index(m_ring.current)) % m_ring.entries;
    };
    const uint32_t transferred = recordsUpTo(m_ring.last);
    const uint32_t taken = recordsUpTo(kStopIndex) + 1;
    const InputSettings settings = settingsInForce();
    const uint64_t ofRecord =
        boundedProduct(uint64_t(channelCount()) * settings.get(m_spec.settings.sectionLength),
                       settings.get(m_spec.settings.sectionCount));
    const uint64_t longest = stopsByTrigger() ? ofRecord : UINT32_MAX;
    uint64_t count = 0;
    uint32_t entry = index(m_ring.current);
    for (uint32_t i = 0; i < transferred && isActive(record(entry)); i++) {
        count += record(entry).unread;
        entry = next(entry);
    }
    for (uint32_t i = transferred; i < taken; i++) {
        const Record waiting = record(entry);
        if (isActive(waiting)) {
            const uint32_t bytes = fieldOf(waiting, TransferEnd) - fieldOf(waiting, TransferStart);
            count += std::min<uint64_t>(longest, bytes % kTransferRange / m_spec.sampleSize);
        }
        entry = next(entry);
    }
    return {uint32_t(std::min<uint64_t>(count, UINT32_MAX)), current().offset};
}

// An entry that is not in use holds what was there before.
bool SegmentRing::isActive(const Record& record) const
{
    return (record.flags & kActive) != 0;
}

bool SegmentRing::stopsByTrigger() const
{
    constexpr uint32_t kPhasesWithTrigger = 2;
    return m_kernel.read<uint32_t>(kTriggerPhase) < kPhasesWithTrigger &&
           hasStopTrigger(settingsInForce(), m_spec.settings);
}

// Older programs have a status that ends before the count of records.
void SegmentRing::completeStatus(EventStatus& status) const
{
    status.AiDataReady.MarkCount = markCount(status.AiDataReady.DataCount);
    if (status.Size >= offsetof(EventStatus, AiDataReady.RecordCount) + sizeof(uint32_t)) {
        RecordRing::completeStatus(status);
    }
}

void SegmentRing::take(uint32_t count)
{
    Record now = current();
    const auto part = uint32_t(std::min<uint64_t>(count, now.unread));
    takeMarks(now, part);
    advance(now, part);
    if (now.closed && now.unread != 0) {
        if (part != 0) {
            m_kernel.triggerEvent(EvtBufferedAiDataReady); // there is more to read at once
        }
        return;
    }
    if (now.closed) {
        m_kernel.store<uint32_t>(now.address + m_layout.flags, 0);
        m_kernel.store<uint64_t>(now.address + m_layout.written, 0);
        m_kernel.store<uint64_t>(now.address + m_layout.read, 0);
        leaveRecord();
        if (part < count) {
            take(count - part);
            return;
        }
    }
    const uint32_t resume[] = {kResumeTransfer, 0};
    m_kernel.requestSurely(m_spec.kind.execute, resume);
}

ErrorCode SegmentRing::recordProblem() const
{
    const uint32_t problems = m_kernel.read<uint32_t>(kProblems);
    return (problems & kBurnout) != 0         ? WarningBurnout
           : (problems & kCacheOverflow) != 0 ? WarningCacheOverflow
                                              : Success;
}

// With a trigger that stops, the record's last sample is the one whose time the card tells.
double SegmentRing::startTime() const
{
    const Record now = current();
    const auto timeOf = [&](Field stamp) {
        return m_ring.timeBase.hostTimeOf(fieldOf<uint64_t>(now, stamp), m_kernel);
    };
    if (stopsByTrigger()) {
        return timeOf(TriggerStamp) - double(now.unread / channelCount()) / rate();
    }
    return timeOf(StartStamp) + double(now.read / channelCount()) / rate();
}

// ---------------------------------------------------------------------------------------------
// Marks

bool SegmentRing::makeMarkBuffer(uintptr_t& address)
{
    const bool made = m_marks.allocate(kMarks * sizeof(DataMark));
    address = uintptr_t(m_marks.data());
    return made;
}

// Marks stand in the order of the scans that they belong to.
uint32_t SegmentRing::markCount(uint32_t samples) const
{
    if (!m_marks.data()) {
        return 0;
    }
    const Record now = current();
    const auto unread = uint32_t(std::max(0, int32_t(fieldOf(now, MarksWritten) - fieldOf(now, MarksRead))));
    const auto end = int64_t((fieldOf<uint64_t>(now, NextSample) + samples) / channelCount());
    uint32_t count = 0;
    while (count < std::min(unread, kMarks) && markAt(fieldOf(now, NextMark) + count).DataIndex < end) {
        count++;
    }
    return count;
}

uint32_t SegmentRing::copyMarks(uint32_t samples, std::span<DataMark> marks) const
{
    const uint32_t first = fieldOf(current(), NextMark);
    const auto count = uint32_t(std::min<size_t>(markCount(samples), marks.size()));
    for (uint32_t i = 0; i < count; i++) {
        marks[i] = markAt(first + i);
    }
    return count;
}

const DataMark& SegmentRing::markAt(uint32_t position) const
{
    return reinterpret_cast<const DataMark*>(m_marks.data())[position % kMarks];
}

void SegmentRing::takeMarks(const Record& record, uint32_t samples)
{
    const uint32_t count = markCount(samples);
    const uint32_t next = fieldOf(record, NextMark) + count;
    if (next >= kMarks) {
        m_kernel.clearFlag(kMarksWrapped);
    }
    m_kernel.store(record.address + NextMark, next % kMarks);
    m_kernel.store(kMarkPosition, next % kMarks);
    m_kernel.store(record.address + MarksRead, fieldOf(record, MarksRead) + count);
    m_kernel.store(record.address + NextSample, fieldOf<uint64_t>(record, NextSample) + samples);
}
