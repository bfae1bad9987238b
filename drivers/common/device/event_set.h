// The events that one module offers: their event objects, and the pending words that the kernel driver
// keeps for them in the shared block.
#ifndef EVENT_SET_H
#define EVENT_SET_H

#include <span>

#include "drivers/common/device/kern_stub.h"

// `count` events with consecutive ids and consecutive pending words.
struct EventRow {
    EventId id;
    uint32_t word; // position in the table of pending words
    uint32_t count = 1;
};

struct EventSpec {
    uint32_t words; // offset of the table of pending words in the block
    std::span<const EventRow> rows;
};

class EventSet {
public:
    EventSet(DaqKernStub& kernel, const EventSpec& spec)
        : m_kernel(kernel)
        , m_spec(spec)
    {
    }

    // These answer `ErrorEventNotSpted` for an event that is not in the set.
    ErrorCode handle(EventId id, HANDLE& handle);
    ErrorCode status(EventId id, EventStatus& status) const; // writes the pending word as the first one
    ErrorCode clear(EventId id);

private:
    uint32_t wordOf(EventId id) const; // its offset in the block, 0 when the event is not in the set

    DaqKernStub& m_kernel;
    const EventSpec& m_spec;
};

#endif
