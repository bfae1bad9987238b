// An event handler that is a lambda. It must outlive the control.
//
//     Handler onStop([&] { ... });
//     onStop.listen(control, EvtBufferedAiStopped);
#ifndef TEST_HANDLER_H
#define TEST_HANDLER_H

#include <functional>

#include "zelkctrl.h"

struct Handler {
    std::function<void()> react;

    void listen(DaqCtrlBaseImpl* control, EventId event)
    {
        TDaqCtrlBase_addEventHandler(control, event, call, this);
    }
    void stop(DaqCtrlBaseImpl* control, EventId event)
    {
        TDaqCtrlBase_removeEventHandler(control, event, call, this);
    }

    static void call(void*, void*, void* self) { static_cast<Handler*>(self)->react(); }
};

#endif
