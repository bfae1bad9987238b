// The events that a handler heard, one after the other. Dispose of the control first.
//
//     HeardEvents<CntrEventArgs> heard;
//     heard.listen(control, EvtCntOneShot0);
//     ...
//     heard.next().Channel; // waits for it
#ifndef HEARD_EVENTS_H
#define HEARD_EVENTS_H

#include "tests/support/log.h"
#include "zelkctrl.h"

template <class Arguments>
class HeardEvents : public Log<Arguments> {
public:
    void listen(DaqCtrlBaseImpl* control, EventId event)
    {
        TDaqCtrlBase_addEventHandler(control, event, hear, this);
    }
    void stop(DaqCtrlBaseImpl* control, EventId event)
    {
        TDaqCtrlBase_removeEventHandler(control, event, hear, this);
    }

private:
    static void hear(void*, void* arguments, void* user)
    {
        static_cast<HeardEvents*>(user)->add(*static_cast<Arguments*>(arguments));
    }
};

#endif
