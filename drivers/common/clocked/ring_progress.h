// How far the kernel driver has filled the ring of samples, and how far the client has emptied it.
#ifndef RING_PROGRESS_H
#define RING_PROGRESS_H

#include <memory>

#include "drivers/common/clocked/buffered_input_spec.h"
#include "drivers/common/device/kern_stub.h"

// Called with the device locked.
class RingProgress {
public:
    // Of the kind that the card keeps.
    static std::unique_ptr<RingProgress> make(DaqKernStub& kernel, const BufferedInputSpec& spec);

    virtual ~RingProgress() = default;

    // Unread samples, and where in the ring they start.
    struct Unread {
        uint32_t count;
        uint32_t offset;
    };
    virtual Unread unread() const = 0;
    // The same for a client that hears of the acquisition's end.
    virtual Unread unreadAtStop() const { return unread(); }

    // The client has read `count` samples; with 0 it only leaves a record that it has finished.
    virtual void take(uint32_t count) = 0;

    // After an overrun: gives up what the kernel driver has overwritten.
    virtual void skipLost() = 0;

    // A read stays within one record. Shortens `count` to that and answers whether a finished record ends
    // with it.
    virtual bool endsRecord(uint32_t& /*count*/) const { return false; }
    virtual uint32_t recordCount() const { return 0; }

    // What went wrong in the record that the client has read to its end.
    virtual ErrorCode recordProblem() const { return Success; }

    // Makes memory in which the kernel driver marks what happens between samples; 0: it does not do that.
    virtual bool makeMarkBuffer(uintptr_t& /*address*/) { return true; }
    virtual uint32_t markCount(uint32_t /*samples*/) const { return 0; } // among the next samples
    virtual void copyMarks(DataMark* /*marks*/, uint32_t /*count*/) const {}

    // When the first unread sample was taken, in seconds; 0 when the card does not tell.
    virtual double startTime() const { return 0; }

    uint32_t length() const { return m_kernel.read<uint32_t>(m_spec.state.length); } // of the ring

protected:
    RingProgress(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : m_kernel(kernel)
        , m_spec(spec)
    {
    }

    double hostTime(const TimeStampLayout& stamp, uint64_t ticks) const; // in seconds

    // The scans of the acquisition, never 0.
    uint32_t channelCount() const;
    double rate() const; // a second
    double sampleRate() const { return channelCount() * rate(); }

    DaqKernStub& m_kernel;
    const BufferedInputSpec& m_spec;
};

#endif
