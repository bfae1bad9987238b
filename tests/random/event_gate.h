// Decides when the handlers of a device are called. What its cards signal is held back until the test calls
// `letThrough`, so that handlers run at the same place in each repetition, and never beside the test's own
// calls.
#ifndef EVENT_GATE_H
#define EVENT_GATE_H

#include <condition_variable>
#include <mutex>

#include "user/zelutil.h"

class EventGate {
public:
    // Before the device's controls are opened.
    explicit EventGate(int32_t deviceNumber);
    ~EventGate();
    EventGate(const EventGate&) = delete;
    EventGate& operator=(const EventGate&) = delete;

    // Lets an event through, and returns when the handlers of all that came of it have returned. False when
    // there was none.
    bool letThrough();
    // A start takes what is held back, to leave it out. Returns when that is done; for the test's own thread.
    void settle();

private:
    static void hear(EventId id, void* gate);
    void awaitHandlers();

    const int32_t m_deviceNumber;
    const HANDLE m_marker = CreateEvent(nullptr, false, false, nullptr);
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_isHeard = false;
};

#endif
