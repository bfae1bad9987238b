// What all buffered controls share: preparing, starting and releasing an acquisition or output, events, and
// readers that wait for data. `OutputCore` adds what only outputs need.
//
// A buffered control derives from `Buffered<Base>`, where `Base` is the control base of its module kind. It
// describes itself with a `BufferedKind` and overrides the module's calls below.
//
// The buffer belongs to the module: it comes from the module's prepare call and goes back with its release
// call.
//
// THREADS: The module's calls for buffered work are made with the core's lock held, one at a time. Not so a
// call that returns only when the hardware has stopped, and no thread holds the lock while it waits, calls a
// handler, or unregisters an event. A thread may take the lock again that it holds already.
#ifndef CSCL_BUFFERED_CORE_H
#define CSCL_BUFFERED_CORE_H

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <span>

#include "cscl/base/settings.h"

// How a kernel event reaches the program's handlers.
struct BufferedEvent {
    enum How {
        Plain = 0,
        Acknowledge = 1, // at the module, after the handlers have run
        // Counts whole scans and stays away when there is none. Acknowledged unless a handler took data.
        Data = 2,
    };

    EventId event;
    How how = Plain;
    EventId status = event; // the module's status of this event fills the arguments
    uint32_t arguments = 0; // how many of them, after `Id`: offset, count, mark count
};

struct BufferedKind {
    std::span<const BufferedEvent> events; // the first one reports data
    std::span<const EventId> wakes{};      // readers
    EventId stopped;                       // its status tells whether the hardware has stopped
    uint32_t stoppedWord;                  // which word of the status does
    PropertyId scanCount = kNoProperty;    // channels of a scan
    PropertyId scanMethod = kNoProperty;   // 0: a trigger's delay counts samples, else scans
    PropertyId triggerCount = kNoProperty; // without it, the device has all triggers of the control
    bool preparesEachRun = false;          // else only the first, and the next after a change of settings
};

class BufferedCore {
public:
    BufferedCore(DaqCtrlBaseImpl& control, const BufferedKind& kind)
        : m_control(control)
        , m_kind(kind)
    {
    }
    BufferedCore(const BufferedCore&) = delete;

    ErrorCode Prepare();
    void Release();
    // Samples that are ready, in whole scans, and where in the buffer they begin.
    ErrorCode GetBufferStatus(int32_t& count, int32_t& offset, uint32_t channel = 0);

    void* buffer() const { return m_buffer; }
    int32_t capacity() const { return m_length; }

    // Null for a trigger that the control doesn't have.
    TriggerImpl* trigger(int32_t index);

    // Where the program can choose: run without an end, or for one buffer.
    bool isStreaming() const { return m_streaming; }
    ErrorCode setStreaming(bool streaming);

protected:
    using Lock = std::unique_lock<std::recursive_mutex>;
    using Clock = std::chrono::steady_clock;

    // One stream of data. Most controls have one; a buffered counter control has one for each counter.
    struct Lane {
        uint32_t channel = 0; // its events follow those of channel 0
        std::atomic<bool> taken = false;
        bool isRead = false; // by a thread of the program's
    };

    // A call that may wait. It has the lock but for the waits, and ends before the control loses its module.
    class Visit {
    public:
        explicit Visit(BufferedCore& core);
        ~Visit();
        Visit(const Visit&) = delete;

        // `Success` when something has happened, or may have: look again. `WarningFuncTimeout` when `end` has
        // passed, `WarningFuncStopped` when the buffer isn't the one any more that the call began with.
        ErrorCode wait(Clock::time_point end);
        // Waits until the program's other readers have finished.
        ErrorCode takeTurn(Lane& lane, Clock::time_point end);
        // For a call of the module that takes its time.
        template <class Call>
        ErrorCode callUnlocked(Call call)
        {
            m_lock.unlock();
            const ErrorCode result = call();
            m_lock.lock();
            return result;
        }
        bool isOver() const { return m_core.m_releases != m_releases; }

    private:
        BufferedCore& m_core;
        Lock m_lock;
        const uint32_t m_releases;
        Lane* m_lane = nullptr; // that this visit reads
    };

    // What a reader gets beside the data; null where it is not wanted.
    struct ReadResult {
        int32_t* count = nullptr;
        double* startTime = nullptr;  // of the first sample
        int32_t* markCount = nullptr; // room on entry
        DataMark* marks = nullptr;
    };

    // ---- The module's part ----

    // `length` is the buffer's in samples: what the control wants, then what it gets.
    virtual ErrorCode prepareModule(uint32_t& length, void*& buffer) = 0;
    virtual ErrorCode releaseModule() = 0;
    virtual ErrorCode readModule(Lane& /*lane*/, uint32_t& /*count*/, uint32_t /*elementSize*/,
                                 void* /*data*/, double* /*startTime*/, uint32_t* /*markCount*/, DataMark*)
    {
        return ErrorFuncNotSpted;
    }
    virtual bool hasStopped() { return hasLaneStopped(0); }
    // The hardware has stopped by itself; the control's state follows.
    virtual void onStopped() {}
    // Calls the program's handlers. `arguments` has the kernel event.
    virtual void report(EventId event, const Lane&, BfdAiEventArgs& arguments)
    {
        m_control.fire(event, &arguments);
    }

    virtual void loadSettings() { loadDelays(); }
    virtual std::span<TriggerImpl> triggers() = 0;

    // ---- For use in the controls ----

    // `ErrorFuncNotInited` or `ErrorFuncBusy` when the control can't start now.
    ErrorCode checkIdle();
    // Lets `start` start the module, which is prepared.
    template <class Start>
    ErrorCode run(Start start)
    {
        const Lock lock(m_mutex);
        m_removed = false;
        m_recordsRead = 0;
        const ErrorCode result = start();
        if (result == Success) {
            setState(Running);
        }
        return result;
    }
    // The same for a module that may have to be prepared first.
    template <class Start>
    ErrorCode prepareAndRun(Start start)
    {
        const Lock lock(m_mutex);
        const ErrorCode result = Prepare();
        return result ? result : run(start);
    }
    // The same with a `start` that returns when the hardware has stopped.
    template <class Start>
    ErrorCode runWithin(Visit& visit, Start start)
    {
        const ErrorCode result = visit.callUnlocked(start);
        if (result == Success && !visit.isOver()) {
            setState(Stopped);
        }
        return result;
    }
    // Lets `stop` stop the module, unless there is nothing to stop.
    template <class Stop>
    ErrorCode stopWith(Stop stop)
    {
        const Lock lock(m_mutex);
        if (!isPrepared()) {
            return Success;
        }
        setState(Stopped);
        return stop();
    }
    ErrorCode waitForStop(Visit& visit);

    // Prepared, running or stopped.
    bool isPrepared() { return m_control.getState() >= Prepared; }
    void setState(ControlState state) { m_control.m_state = state; }

    // Reads what is there.
    ErrorCode readOnce(Lane& lane, uint32_t elementSize, uint32_t count, void* data);
    // Waits for what isn't there yet, up to `timeout` milliseconds, or without a limit when that is negative.
    ErrorCode read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                   ReadResult result);

    EventStatus statusOf(EventId event);
    bool hasLaneStopped(uint32_t channel)
    {
        return statusOf(EventId(m_kind.stopped + int32_t(channel))).Words[m_kind.stoppedWord] != 0;
    }
    EventId eventOf(EventId ofFirst, const Lane& lane) const
    {
        return EventId(ofFirst + int32_t(lane.channel));
    }
    EventId dataEvent(const Lane& lane) const { return eventOf(m_kind.events.front().event, lane); }
    void acknowledge(EventId event, uint32_t count) { m_control.clearEvent(event, count); }
    uint32_t wholeScans(uint32_t samples) const { return samples - samples % m_scanCount; }
    void loadDelays();
    // Whether a trigger ends records, each some time after it has come.
    bool hasStopTrigger();

    void select();
    void listenForReaders(const Lane& lane);
    void unbind();
    void reload();
    void refresh();
    void handle(EventId event, std::span<Lane> lanes);
    void wake(EventId event);

    DaqCtrlBaseImpl& m_control;
    const BufferedKind& m_kind;
    std::recursive_mutex m_mutex;
    std::atomic<uint32_t> m_scanCount = 1;
    std::atomic<uint32_t> m_sampleSize = 0; // of the device's raw samples, in bytes
    bool m_byRecord = false;                // data are read only when a record is complete

private:
    // What a reader still wants.
    struct Wanted {
        uint32_t elementSize;
        uint32_t count;
        uint8_t* data;
        double* startTime = nullptr;
        uint32_t markRoom = 0;
        DataMark* marks = nullptr;
    };

    std::span<TriggerImpl> devicesTriggers();
    void loadScanCount();
    void writeDelays();
    int32_t delayFactor();
    void giveBack();
    ErrorCode take(Lane& lane, Wanted& wanted);
    ErrorCode readUntil(Clock::time_point end, Visit& visit, Lane& lane, Wanted& wanted);

    std::atomic<bool> m_streaming = false;
    std::atomic<void*> m_buffer = nullptr;
    std::atomic<int32_t> m_length = 0;

    // With the lock
    std::condition_variable_any m_changed;
    uint32_t m_visits = 0;
    uint32_t m_releases = 0;
    uint32_t m_recordsRead = 0;
    bool m_removed = false; // the device, since the last start
};

// Joins a core and a control base.
template <class Base, class Core = BufferedCore, uint32_t laneCount = 1>
class Buffered : public Base, public Core {
public:
    Buffered(const ControlKind& kind, const BufferedKind& buffered)
        : Base(kind)
        , Core(static_cast<DaqCtrlBaseImpl&>(*this), buffered)
    {
        for (uint32_t channel = 0; channel < laneCount; channel++) {
            m_lanes[channel].channel = channel;
        }
    }

    void ReloadProperties() override { this->reload(); }

protected:
    ErrorCode onSelected() override
    {
        const ErrorCode result = Base::onSelected();
        if (result == Success) {
            this->select();
            for (const typename Core::Lane& lane : m_lanes) {
                this->listenForReaders(lane);
            }
        }
        return result;
    }
    void beforeRelease() override
    {
        this->unbind();
        Base::beforeRelease();
    }
    void RefreshState() override { this->refresh(); }
    std::vector<EventId> kernelEvents(EventId event) override
    {
        std::vector<EventId> ofLanes;
        for (const typename Core::Lane& lane : m_lanes) {
            ofLanes.push_back(this->eventOf(event, lane));
        }
        return ofLanes;
    }
    void OnKernEvent(EventId event) override { this->handle(event, m_lanes); }
    void wakeReaders(EventId event) override { this->wake(event); }

    typename Core::Lane m_lanes[laneCount];
};

#endif
