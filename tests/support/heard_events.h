// The events that a handler heard, one after the other. Dispose of the control first.
//
//     HeardEvents<CntrEventArgs> heard;
//     heard.listen(control, EvtCntOneShot0);
//     ...
//     heard.next().Channel; // waits for it
#ifndef HEARD_EVENTS_H
#define HEARD_EVENTS_H

#include <condition_variable>
#include <deque>
#include <mutex>

#include "zelkctrl.h"

template <class Arguments>
class HeardEvents {
public:
    void listen(DaqCtrlBaseImpl* control, EventId event)
    {
        TDaqCtrlBase_addEventHandler(control, event, hear, this);
    }

    Arguments next()
    {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return !m_events.empty(); });
        const Arguments event = m_events.front();
        m_events.pop_front();
        return event;
    }

private:
    static void hear(void*, void* arguments, void* user)
    {
        auto& self = *static_cast<HeardEvents*>(user);
        const std::lock_guard lock(self.m_mutex);
        self.m_events.push_back(*static_cast<Arguments*>(arguments));
        self.m_changed.notify_all();
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Arguments> m_events;
};

#endif
