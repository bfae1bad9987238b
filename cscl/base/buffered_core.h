// What all buffered controls share: preparing, starting, stopping and releasing an acquisition or output,
// events, and readers that wait for data.
//
// A buffered control derives from `Buffered<Base>`, where `Base` is the control base of its module kind. It
// describes itself with a `BufferedKind` and overrides the module's calls below.
//
// The buffer belongs to the module: it comes from the module's prepare call and goes back with its release
// call.
//
// THREADS: `m_prepareLock` is held during a preparation, `m_dataLock` while data is copied; neither while a
// thread waits or a handler runs.
#ifndef CSCL_BUFFERED_CORE_H
#define CSCL_BUFFERED_CORE_H

#include <atomic>
#include <mutex>
#include <span>

#include "cscl/base/settings.h"
#include "cscl/base/signal.h"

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
    std::span<const EventId> wakes;        // readers
    EventId stopped;                       // its status tells whether the hardware has stopped
    uint32_t stoppedWord;                  // which word of the status does
    PropertyId scanCount;                  // channels of a scan
    PropertyId scanMethod;                 // 0: a trigger's delay counts samples, else scans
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
    ErrorCode Stop();
    void Release();
    // Samples that are ready, in whole scans, and where in the buffer they begin.
    void GetBufferStatus(int32_t* count, int32_t* offset);

    void* buffer() const { return m_buffer; }
    int32_t capacity() const { return m_length; }

protected:
    // One stream of data. Most controls have one; a buffered counter control has one for each counter.
    struct Lane {
        uint32_t channel = 0; // its events follow those of channel 0
        std::atomic<bool> taken = false;
        Signal wake;
        std::mutex reader; // the program's readers come one after the other
    };

    // What a reader gets beside the data; null where it is not wanted.
    struct ReadResult {
        int32_t* count = nullptr;
        double* startTime = nullptr;
        int32_t* markCount = nullptr; // room on entry
        DataMark* marks = nullptr;
    };

    // ---- The module's part ----

    // `length` is the buffer's in samples: what the control wants, then what it gets.
    virtual ErrorCode prepareModule(uint32_t& length, void*& buffer) = 0;
    virtual ErrorCode stopModule() = 0;
    virtual ErrorCode releaseModule() = 0;
    virtual ErrorCode readModule(Lane& /*lane*/, uint32_t& /*count*/, uint32_t /*elementSize*/,
                                 void* /*data*/, double* /*startTime*/, uint32_t* /*markCount*/, DataMark*)
    {
        return ErrorFuncNotSpted;
    }

    virtual void loadSettings() { loadDelays(); }
    virtual std::span<TriggerImpl> triggers() = 0; // as many as the device has

    // ---- For use in the controls ----

    // A start: prepares if need be, then `start` runs the module.
    template <class Start>
    ErrorCode startWith(Start start)
    {
        if (ErrorCode result = Prepare()) {
            return result;
        }
        m_removed = false;
        m_recordsRead = 0;
        const ErrorCode result = start();
        if (result == Success) {
            m_control.m_state = Running;
        }
        return result;
    }
    // `ErrorFuncNotInited` or `ErrorFuncBusy` when the control can't start now.
    ErrorCode checkIdle();
    // Waits until the hardware has stopped.
    ErrorCode waitForStop(Lane& lane);

    // Reads `count` elements and waits for them up to `timeout` milliseconds, without a limit when that is
    // negative.
    ErrorCode read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                   ReadResult result);
    // Reads what is there.
    ErrorCode readOnce(Lane& lane, uint32_t elementSize, int32_t count, void* data);

    bool hasStopped(Lane& lane);
    EventStatus statusOf(EventId event);
    uint32_t wholeScans(uint32_t samples) const { return samples / m_scanCount * m_scanCount; }
    void loadScanCount();
    void loadDelays();

    void select(std::span<Lane> lanes);
    void unbind(std::span<Lane> lanes);
    void refresh(Lane& lane);
    void handle(EventId event, Lane& lane);
    void wake(EventId event, Lane& lane);

    DaqCtrlBaseImpl& m_control;
    const BufferedKind& m_kind;
    uint32_t m_scanCount = 1;
    bool m_byRecord = false; // data are read only when a record is complete
    Lane m_lane;

private:
    void writeDelays();
    int32_t delayFactor();
    void giveBack();
    // Removed, released or unbound: no data will come.
    bool isOver() const { return m_removed || !m_buffer; }
    void acknowledge(EventId event, uint32_t count);

    std::mutex m_prepareLock;
    std::mutex m_dataLock; // of the next two
    std::atomic<void*> m_buffer = nullptr;
    std::atomic<int32_t> m_length = 0;
    std::atomic<bool> m_removed = false;
    std::atomic<uint32_t> m_recordsRead = 0;
};

// Joins the core and a control base, for controls with one lane.
template <class Base>
class Buffered : public Base, public BufferedCore {
public:
    Buffered(const ControlKind& kind, const BufferedKind& buffered)
        : Base(kind)
        , BufferedCore(static_cast<DaqCtrlBaseImpl&>(*this), buffered)
    {
    }

    void ReloadProperties() override { loadSettings(); }

protected:
    ErrorCode onSelected() override
    {
        const ErrorCode result = Base::onSelected();
        if (result == Success) {
            select({&m_lane, 1});
        }
        return result;
    }
    void beforeRelease() override
    {
        unbind({&m_lane, 1});
        Base::beforeRelease();
    }
    void RefreshState() override { refresh(m_lane); }
    void OnKernEvent(EventId event) override { handle(event, m_lane); }
    void wakeReaders(EventId event) override { wake(event, m_lane); }
};

#endif
