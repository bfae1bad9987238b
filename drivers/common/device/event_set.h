// The events that one module offers: their event objects and their pending words. In an event's pending word,
// which is in the shared block, the kernel driver counts how often it has happened since a client cleared it.
#ifndef EVENT_SET_H
#define EVENT_SET_H

#include <optional>
#include <span>

#include "drivers/common/device/kern_stub.h"

constexpr bool isInRow(EventId id, EventId first, uint32_t count, uint32_t idStep = 1)
{
    const uint32_t distance = uint32_t(id) - uint32_t(first);
    return distance % idStep == 0 && distance / idStep < count;
}

// `count` events whose ids and pending words follow each other in even steps.
struct EventRow {
    EventId id;
    uint32_t word; // position in the table of pending words
    uint32_t count = 1;
    uint32_t idStep = 1;
    uint32_t wordStep = 1;

    constexpr bool has(EventId event) const { return isInRow(event, id, count, idStep); }
};

struct EventSpec {
    uint32_t words; // offset of the table of pending words in the block
    std::span<const EventRow> rows;
    std::span<const EventRow> others = {}; // of the device, whose words the module reads and clears as well
};

class EventSet {
public:
    EventSet(DaqKernStub& kernel, const EventSpec& spec)
        : m_kernel(kernel)
        , m_spec(spec)
    {
    }

    bool contains(EventId id) const;                    // as one that the module offers
    std::optional<uint32_t> position(EventId id) const; // of its pending word in the table

    // These answer `ErrorEventNotSpted` for an event that is not in the set.
    ErrorCode handle(EventId id, HANDLE& handle) { return m_kernel.eventHandle(id, handle, contains(id)); }
    ErrorCode status(EventId id, EventStatus& status) const; // writes the pending word as the first one
    ErrorCode clear(EventId id);

private:
    uint32_t wordOf(EventId id) const; // its offset in the block, 0 when the event is not in the set

    DaqKernStub& m_kernel;
    const EventSpec m_spec;
};

#endif
