// How far the kernel driver has filled the ring of samples, and how far the client has emptied it. Kernel
// drivers tell that in two ways, `PointerRing` and `RecordRing`.
#ifndef RING_PROGRESS_H
#define RING_PROGRESS_H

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
    // The same for a client that hears of the acquisition's end.
    virtual Unread unreadAtStop() const { return unread(); }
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
    virtual void take(uint32_t count) = 0;
    // Gives up what the kernel driver has written over, and answers how many samples that were.
    virtual uint64_t skipLost() = 0;
    // A new run has begun.
    virtual void restart() {}

    // Of the first unread sample: how many came before it in its record, and when it was taken, in seconds;
    // 0 when the card does not tell that.
    virtual uint64_t samplesRead() const = 0;
    virtual double startTime() const = 0;

    // Makes memory in which the kernel driver marks what happens between samples; 0: it does not do that.
    virtual bool makeMarkBuffer(uintptr_t& /*address*/) { return true; }
    // Those among the next samples, as far as they fit. Answers their number.
    virtual uint32_t copyMarks(uint32_t /*samples*/, std::span<DataMark> /*marks*/) const { return 0; }

    uint32_t length() const { return m_kernel.read<uint32_t>(m_spec.state.length); } // of the ring
    uint32_t overrunCount() const { return m_kernel.read<uint32_t>(m_spec.state.overrun + 4); }
    InputSettings settingsInForce() const;

protected:
    RingProgress(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : m_kernel(kernel)
        , m_spec(spec)
    {
    }

    // The scans of the acquisition, never 0.
    uint32_t channelCount() const;
    double rate() const; // a second

    DaqKernStub& m_kernel;
    const BufferedInputSpec& m_spec;
};

#endif
