// What all buffered controls share: preparing, starting and releasing an acquisition or output, events, and
// readers that wait for data. `ScanCore` adds scans and triggers, `OutputCore` what only outputs need.
//
// A buffered control derives from `Buffered` (`buffered_ctrl.h`), describes itself with a `BufferedKind`, and
// overrides the hooks below.
//
// THE BUFFER comes from the module's prepare call and goes back with its release call. Somebody else may take
// it meanwhile (`ModuleBuffer`); the control finds that out whenever it is asked for its state, and is
// `Idle`. So it is after a removal of the device that any control has heard of.
//
// A RUN lasts from a start to the next start or preparation, or until the buffer is gone. A call that waits
// is a `Visit` of the present run, or of the coming one when the control has not started yet, and ends with
// it. Handlers hear nothing of a run once the next one has started, and what they acknowledge is what they
// were told. They hear of its end once, when the state shows it, and of no data afterwards, in whatever order
// the kernel driver signals.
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

#include "cscl/base/buffered_kind.h"
#include "cscl/base/daq_ctrl_base.h"

class BufferedCore {
public:
    // The core moves the control's state between `Idle` and `Stopped`.
    BufferedCore(DaqCtrlBaseImpl& control, std::atomic<ControlState>& state, const BufferedKind& kind);

    ErrorCode Prepare();
    void Release();
    // Samples that are ready, in whole scans, and where in the buffer they begin.
    ErrorCode GetBufferStatus(int32_t& count, int32_t& offset, uint32_t channel = 0);

    // Null and 0 without a buffer.
    void* buffer();
    int32_t capacity();

protected:
    using Lock = std::unique_lock<std::recursive_mutex>;
    using Clock = std::chrono::steady_clock;

    // One stream of data. Most controls have one; a buffered counter control has one for each counter.
    struct Lane {
        uint32_t channel = 0;
        bool takesPart = true; // in what the module is prepared for
        bool taken = false;    // data, since the handler at work was called
        bool isRead = false;   // by a thread of the program's
        EventId endTold = {};  // the last end of the present run that the handlers have heard of
        uint32_t late = 0;     // samples: played before the program wrote them, and not told yet

        EventId event(EventId ofChannel0) const { return EventId(ofChannel0 + int32_t(channel)); }
    };

    // A call that may wait. It has the lock but for the waits, and ends before the control loses its module.
    class Visit {
    public:
        explicit Visit(BufferedCore& core);
        ~Visit();

        // `Success` when something has happened, or may have: look again. `WarningFuncTimeout` when `end` has
        // passed, `WarningFuncStopped` when the run is over or the control is losing its device.
        ErrorCode wait(Clock::time_point end = Clock::time_point::max());
        // Waits until the program's other readers have finished.
        ErrorCode takeTurn(Lane& lane, Clock::time_point end);
        // For a call of the module that takes its time.
        ErrorCode callUnlocked(const std::function<ErrorCode()>& call);
        // After `endRun`: stops the hardware until a call of `runWithin` has left the module, or the next run
        // has begun. It may not have got there yet.
        void endCall();

    private:
        BufferedCore& m_core;
        Lock m_lock;
        uint32_t m_run = 0;
        Lane* m_lane = nullptr; // that this visit reads
    };

    // What a reader gets beside the data; null where it is not wanted.
    struct ReadResult {
        int32_t* count = nullptr;
        double* startTime = nullptr;  // of the first sample
        int32_t* markCount = nullptr; // room on entry
        DataMark* marks = nullptr;
    };

    // ---- Hooks: the settings that the control keeps ----

    virtual void loadSettings() = 0;
    // Before the module is prepared. `length` is the buffer's in samples; 0 lets the module choose.
    virtual ErrorCode applySettings(uint32_t& length) = 0;
    virtual void clearSettings() {}
    // Whether data can be read only when a record is complete.
    virtual bool readsByRecord() { return false; }

    // ---- Hooks: the module's calls ----

    // `length` is what the control wants, then what it gets.
    virtual ErrorCode prepareModule(uint32_t& length, void*& buffer) = 0;
    virtual ErrorCode startModule() = 0;
    virtual ErrorCode stopModule(uint32_t action) = 0; // a `StopAction`, where the module has a choice
    virtual ErrorCode releaseModule() = 0;
    virtual ErrorCode readModule(Lane& /*lane*/, uint32_t& /*count*/, uint32_t /*elementSize*/,
                                 void* /*data*/, double* /*startTime*/, uint32_t* /*markCount*/, DataMark*)
    {
        return ErrorFuncNotSpted;
    }
    // Puts data, raw or scaled, where the hardware will play next. `count` is what is there, then what was
    // taken.
    virtual ErrorCode writeModule(Lane& /*lane*/, uint32_t& /*count*/, void* /*raw*/, double* /*scaled*/)
    {
        return ErrorFuncNotSpted;
    }

    // ---- Hooks: what has happened ----

    // The hardware has stopped, and not because the control told it to.
    virtual void onStopped() {}
    // Calls the program's handlers. `arguments` has the kernel event.
    virtual void report(EventId event, const Lane& lane, BufferedEventArgs& arguments) = 0;

    // ---- For use in the controls ----

    // `ErrorFuncNotInited` or `ErrorFuncBusy` when the control can't start now.
    ErrorCode checkIdle();
    // Prepared, running or stopped.
    bool isPrepared() { return m_control.getState() >= Prepared; }
    // The handler that ends a run itself may write for the next one.
    void allowNextRun();
    // Nobody reads or refills the buffer for the present run from now on. Its events are still told.
    void endRun();
    void resumeRun() { m_run.started = m_run.number; } // that could not be stopped

    ErrorCode prepareAndStart();
    ErrorCode startRun(); // of a prepared control
    ErrorCode stopRun();
    // These return when the hardware has stopped: after `startRun`, or with a call of the module that does.
    ErrorCode waitForStop(Visit& visit);
    ErrorCode runWithin(Visit& visit, const std::function<ErrorCode()>& run);
    // For a prepared control: makes a call unless the buffer has just become somebody else's. A fused device
    // may also have lost it by itself.
    template <class Call>
    ErrorCode withBuffer(Call call)
    {
        const ErrorCode result = m_moduleBuffer->use(this, call);
        if (result == ErrorFuncNotInited) {
            giveBack();
        }
        return result;
    }

    // Reads what is there.
    ErrorCode readOnce(Lane& lane, uint32_t elementSize, uint32_t count, void* data);
    // Waits for what isn't there yet, up to `timeout` milliseconds, or without a limit when that is negative.
    ErrorCode read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                   ReadResult result);
    // Prepares if need be. `WarningFuncStopped` when the data come from a handler that refills the buffer for
    // a run which is over.
    ErrorCode write(Lane& lane, uint32_t count, void* raw, double* scaled);

    EventStatus statusOf(EventId event);
    EventId dataEvent() const { return m_buffered.events[0].event; }
    std::span<Lane> lanes() { return {m_lanes, m_buffered.laneCount}; }

    // ---- For `Buffered` ----

    void select(DaqModule& module);
    void listenForReaders();
    void sendWaitersHome();
    // Gives the buffer back. While the lock is held nobody is in the module, or can get in.
    Lock leave();
    void refresh();
    void handle(EventId event);
    void wake();

    DaqCtrlBaseImpl& m_control;
    const BufferedKind& m_buffered;
    std::recursive_mutex m_mutex;
    Lane m_lanes[MAX_CNTR_CH_COUNT];           // with the lock
    std::atomic<uint32_t> m_scanCount = 1;     // samples that belong together
    std::atomic<uint32_t> m_callsInModule = 0; // of `runWithin`; changes with the lock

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

    bool needsPreparation();
    void giveBack();
    void forgetBuffer();
    bool isPlaying() const { return m_controlState == Running || m_callsInModule != 0; }
    void stopCall();
    void beginRun();
    void markStopped();
    bool hasStopped(const Lane& lane);
    bool showsStop(const Lane& lane, EventId event);
    void handle(const BufferedEvent& rule, Lane& lane);
    BufferedEventArgs tell(Lock& lock, EventId event, const BufferedEvent& rule, Lane& lane);
    BufferedEventArgs argumentsOf(EventId event, const BufferedEvent& rule, const Lane& lane);
    void acknowledge(Lane& lane, uint32_t count);
    uint32_t wholeScans(uint32_t samples) const { return samples - samples % m_scanCount; }
    ErrorCode take(Lane& lane, Wanted& wanted);
    ErrorCode takeReady(Lane& lane, Wanted& wanted);
    ErrorCode readUntil(Clock::time_point end, Visit& visit, Lane& lane, Wanted& wanted);

    std::atomic<ControlState>& m_controlState;

    // With the lock: the buffer
    ModuleBuffer* m_moduleBuffer = nullptr; // null without a device
    bool m_ownsBuffer = false;              // as far as the control knows
    void* m_buffer = nullptr;
    int32_t m_length = 0;
    bool m_byRecord = false;

    // With the lock. An event belongs to the run that has `started`, unless it was signalled before that one
    // (`EventLink::isOfFormerRun`). What its handler writes is for the same run, and is refused when that has
    // ended meanwhile: `number` has gone on.
    struct Run {
        uint32_t number = 1;  // of the present run, or of the coming one
        uint32_t started = 0; // the last one since the control has its buffer; 0: none
        uint32_t stopped = 0; // the last one that has come to its end
        uint32_t recordsRead = 0;
        uint32_t refilled = 0; // by the handler that is at work; 0: none

        bool hasStarted() const { return started == number; }
        bool hasEvents() const { return started != 0; }
    } m_run;
    uint32_t m_unasked = 0; // samples, since `wake` asked the module

    // With the lock: who waits
    std::condition_variable_any m_changed;
    uint32_t m_visits = 0;
};

#endif
