// How far the kernel driver has filled the ring of samples, and how far the client has emptied it. Kernel
// drivers tell that in two ways, `PointerRing` and `RecordRing`.
//
// OVERRUNS: The card never waits for the client, and its samples are told of when a section is complete, at
// the latest. So the section under way counts as written already. An example: a ring holds 4,000 samples, a
// section 1,000, and the client has read nothing. With three sections told, the fourth has room beside them.
// With four, the fifth goes over the first, and its 1,000 samples are lost: `skipLost` has the client go on
// with sample 1,000, and `m_lost` has the 1,000 until the client acknowledges the overrun.
#ifndef RING_PROGRESS_H
#define RING_PROGRESS_H

#include <utility>

#include "drivers/common/clocked/input_module.h"
#include "drivers/common/device/kern_stub.h"

// Called with the device locked.
class RingProgress {
public:
    virtual ~RingProgress() = default;

    // Unread samples, and where in the ring they start.
    struct Unread {
        uint32_t count;
        uint32_t offset;
    };
    virtual Unread unread() const = 0;
    // The unread samples for a client that hears of the acquisition's end.
    virtual Unread unreadAtStop() const { return unread(); }
    // How many of `unread` samples are still there when the kernel driver has written another section.
    uint32_t lasting(uint32_t unread) const;
    // Adds the records and marks to the status of these samples, where the card counts any.
    virtual void completeStatus(EventStatus& /*status*/) const {}

    // What a client gets that asks for so many samples.
    struct Read {
        uint32_t count;
        uint32_t offset;
        bool endsRecord;
    };
    virtual Read read(uint32_t wanted) const = 0;
    // What went wrong in the record that the client has read to its end.
    virtual ErrorCode recordProblem() const { return Success; }

    // The client has read `count` samples; with 0 it only leaves a record that it has finished.
    virtual void take(uint32_t count) { pass(count); }
    // Gives up what is lost, which an overrun event then tells. Answers how many samples that were.
    uint64_t skipLost();
    // All that was lost and that the client has not acknowledged: it may have been busy for several overruns.
    virtual uint32_t tellLost() { return m_toldLost = uint32_t(std::min<uint64_t>(m_lost, INT32_MAX)); }
    // 0 stands for what was told last.
    void acknowledgeLost(uint32_t count)
    {
        const uint32_t told = std::exchange(m_toldLost, 0);
        m_lost -= std::min<uint64_t>(count != 0 ? count : told, m_lost);
    }
    // The kernel driver has told of an overrun. Its count leaves out the section under way until `skipLost`.
    bool overrunReported() const { return m_kernel.read<uint32_t>(m_spec.state.pendingWord(Overrun)) != 0; }
    // A new run has begun.
    virtual void restart(RunMode mode);
    uint64_t passed() const { return m_passed; } // samples of this run that the client has behind it
    bool isComplete() const { return m_passed >= m_samplesOfRun; } // which are all of a finite one

    // Of the first unread sample: how many came before it in its record, and when it was taken, in seconds;
    // 0 when the card does not tell that.
    virtual uint64_t samplesRead() const = 0;
    virtual double startTime() const = 0;

    // Makes memory in which the kernel driver marks what happens between samples; 0: it does not do that.
    virtual bool makeMarkBuffer(uintptr_t& /*address*/) { return true; }
    // Gives the marks among the next samples, as far as they fit. Answers their number.
    virtual uint32_t copyMarks(uint32_t /*samples*/, std::span<DataMark> /*marks*/) const { return 0; }

    uint32_t length() const { return m_kernel.read<uint32_t>(m_spec.state.length); } // of the ring
    uint32_t overrunCount() const { return m_kernel.read<uint32_t>(m_spec.state.lostCount()); }
    InputSettings settingsInForce() const;

protected:
    RingProgress(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : m_kernel(kernel)
        , m_spec(spec)
    {
    }

    // Of the unread samples, those up to the end of a unit. Units count from the first of the samples that
    // came before: what is ready must stay so while the client reads it in pieces.
    static uint64_t upToWholeUnit(uint64_t before, uint64_t unread, uint32_t unit)
    {
        return unread - std::min(unread, (before + unread) % unit);
    }

    // All that the client has not read, also what was written over since.
    virtual uint64_t allUnread() const = 0;
    // How many of `unread` samples are gone when the kernel driver has written `untold` more.
    virtual uint64_t overwritten(uint64_t unread, uint64_t untold) const;
    // The client goes on so many samples later.
    virtual void pass(uint64_t samples) = 0;

    // The scans of the acquisition, never 0.
    uint32_t channelCount() const;
    double rate() const; // a second
    uint32_t setting(uint32_t offset) const
    {
        return m_kernel.read<uint32_t>(m_spec.state.settings + offset);
    }

    DaqKernStub& m_kernel;
    const BufferedInputSpec& m_spec;
    uint64_t m_passed = 0;

private:
    // The oldest of all unread samples: the kernel driver has written over them, or may be about to.
    uint64_t lost() const;
    void reportLost(uint32_t offset, uint64_t samples);
    bool pausesBetweenRecords() const;
    // How many samples the kernel driver can write beyond the first `told` of this run before it tells of
    // more.
    uint64_t mostUntold(uint64_t told) const;

    // Counts of this run, in samples
    uint64_t m_lost = 0; // those that the client has not acknowledged
    uint32_t m_toldLost = 0;
    uint64_t m_section = 1;
    uint64_t m_spare = 0; // what the ring holds beside a section or a record
    uint64_t m_samplesOfRun = UINT64_MAX;
};

#endif
