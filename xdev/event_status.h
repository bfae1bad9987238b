// What a module tells of an event, and how it learns that the event has been dealt with.
#ifndef EVENT_STATUS_H
#define EVENT_STATUS_H

#include "user/daq_module.h"

// The words that the module leaves out are 0.
inline ErrorCode readEventStatus(DaqModule& module, EventId event, EventStatus& status)
{
    status = {};
    status.Size = sizeof status;
    return module.EventGetStatus(event, status);
}

// For an event that reports data, `lParam` is the count that was taken.
inline ErrorCode clearEvent(DaqModule& module, EventId event, uint32_t lParam = 0, uint32_t rParam = 0)
{
    EventStatus status = {};
    status.Size = sizeof status;
    status.General = {lParam, rParam};
    return module.EventClearFlag(event, status);
}

#endif
