// Clocked input or output of a fused device: one buffered operation on each child that has items in the scan.
// Programs see whole scans, in which these children, the participants, follow each other by their slots.
//
// What a module calls takes the chassis's lock itself. `notify` is called without it, all else with it.
#ifndef KODA_FUSED_BUFFERED_FUNCTION_H
#define KODA_FUSED_BUFFERED_FUNCTION_H

#include "drivers/zelkoda/fused/event_monitor.h"
#include "drivers/zelkoda/fused/function_spec.h"
#include "drivers/zelkoda/fused/samples.h"
#include "drivers/zelkoda/fused/scan_window.h"

namespace KodaFused {

class FunctionGroup;

// Scans of a run, counted from its beginning. For an output, those that it has room for.
struct ScanRange {
    uint64_t first = 0;
    uint64_t end = UINT64_MAX;

    uint32_t count() const { return uint32_t(end - std::min(first, end)); }
};

class BufferedFunction {
public:
    BufferedFunction(const FunctionSpec& spec, const Chassis& chassis, FunctionGroup& group);

    // For its module

    // Clock, scan and triggers; none for any other property.
    std::optional<ErrorCode> property(const PropertyAccess& access);

    ErrorCode prepare(uint32_t& count, void*& buffer);
    // An input ends as its records say, whatever `endless` is.
    ErrorCode start(bool endless = true, bool asynchronous = true);
    ErrorCode stop(uint32_t action = StopAtOnce);
    ErrorCode release();
    bool running() const { return anyChildIs(Running); } // whoever has started it

    ErrorCode getData(uint32_t& count, void* raw, double* scaled, double* startTime, uint32_t* markCount);
    ErrorCode setData(uint32_t& count, void* raw, double* scaled);

    bool hasEvent(EventId id) const;
    ErrorCode eventHandle(EventId id, HANDLE& handle);
    ErrorCode eventStatus(EventId id, EventStatus& status);
    ErrorCode clearEvent(EventId id, EventStatus& status);

    // For its group

    const Child* firstChild() const; // that has items; null when none has
    bool prepared() const { return !m_participants.empty(); }
    bool asked() const { return m_start == Start::Waiting || m_start == Start::Done; } // since the last stop
    bool waits() const { return prepared() && m_start == Start::Waiting; }

    int32_t lowestSlot() const { return prepared() ? m_participants.front().child.slotIndex : INT32_MAX; }

    double highestRate() const; // that its scan allows
    double rate() const;        // that its first child takes
    ErrorCode tellRate(double rate, uint32_t flags = 0) const;

    ErrorCode catchUp(); // with settings that have changed since it was prepared
    ErrorCode startChildren();
    void waitAgain(); // after a start that not all functions could follow
    ErrorCode stopChildren(uint32_t action);

private:
    // Counted from the first one's id
    enum Event : uint32_t {
        Data,
        DataLost,
        CacheFault,
        InputStopped, // the last one of an input
        TransferStopped = InputStopped,
        OutputStopped,
        MostEvents
    };

    // What has become of the program's last request to start.
    enum class Start {
        NotAsked,
        Waiting,   // for the other functions
        Done,      // whether the children still run or not
        CalledOff, // by a stop, while it waited
    };

    struct Participant {
        const Child& child;
        uint32_t column; // in a fused scan, of its first item
        uint32_t width;  // its items there
        void* ring = nullptr;
        ScanRange scans = {}; // that it had when it was last asked
    };

    // buffered_settings.cpp
    std::optional<ErrorCode> clockProperty(const PropertyAccess& access);
    std::optional<ErrorCode> scanProperty(const PropertyAccess& access);
    std::optional<ErrorCode> triggerProperty(const PropertyAccess& access, uint32_t trigger);
    ErrorCode clockSourceProperty(const PropertyAccess& access);
    ErrorCode rateProperty(const PropertyAccess& access);
    ErrorCode fieldProperty(const PropertyAccess& access, uint32_t trigger, TriggerField field);
    ErrorCode levelProperty(const PropertyAccess& access, double& setting, double highest);
    std::vector<SignalDrop> clockSources() const;
    uint32_t samplesInTurn(const Child& child) const;
    uint32_t delayInForce(uint32_t trigger) const;

    // buffered_preparation.cpp
    ErrorCode prepareScan();
    ErrorCode allOrNone(const std::function<ErrorCode()>& steps);
    ErrorCode prepareParticipants(uint32_t scans);
    ErrorCode prepareRing(Participant& participant, uint32_t scans);
    ErrorCode refillRings();
    uint32_t filledScans(); // of an output's rings, that are still to be played
    void tellScan(const Participant& participant) const;
    void tellTrigger(const Child& child, uint32_t trigger) const;
    SignalDrop childSource(const Child& child, uint32_t trigger) const;
    SignalDrop clockSource() const;
    ErrorCode routeSignals() const;
    void releaseChildren();

    // buffered_function.cpp
    ErrorCode checkPrepared() const;
    ControlState stateOf(const Child& child) const { return ControlState(m_spec.calls.state(child)); }
    bool anyChildIs(ControlState state) const;
    bool isOver() const; // the program's last run
    // The program's run has not reached the children: what they have to tell is of the one before.
    bool childrenLag() const { return m_start == Start::Waiting || m_start == Start::CalledOff; }

    // buffered_data.cpp
    ErrorCode checkScans(uint32_t& count, const void* data) const;
    Scans columnsOf(const Participant& participant, void* data, bool scaled) const;
    ErrorCode readScans(uint32_t wanted, void* data, bool scaled, double* startTime);
    void noteScans(Participant& participant, uint32_t samples) const;
    bool keepInStep();
    ErrorCode fillRing(const Participant& participant, Scans from, uint32_t count, bool scaled);
    void* reserveWork(uint32_t samples, uint32_t sampleSize);

    // buffered_events.cpp
    Event eventOf(EventId id) const { return Event(uint32_t(id) - uint32_t(m_spec.firstEvent)); }
    EventStatus statusOf(const Participant& participant, EventId id) const;
    EventStatus progress(EventId id);
    void acknowledge(const Participant& participant, uint32_t scans) const;
    ErrorCode watch(Event event);
    ErrorCode watchAnew();
    bool isStop(Event event) const { return event == (m_spec.isOutput() ? OutputStopped : InputStopped); }
    static bool isFault(Event event) { return event == DataLost || event == CacheFault; }
    EventMonitor& monitorOf(Event event) { return m_monitors[isFault(event)]; }
    uint64_t allParticipants() const { return (uint64_t(1) << m_participants.size()) - 1; }
    void notify(EventId id, uint32_t participant);
    void signal(Event event, uint64_t participants);
    void signalEnd();

    const FunctionSpec& m_spec;
    const Chassis& m_chassis;
    const Children& m_children;
    FunctionGroup& m_group;

    ScanWindow m_window;
    uint32_t m_sectionSamples = 1024;

    // The prepared scan
    std::vector<Participant> m_participants;
    uint32_t m_width = 0;
    uint32_t m_ringScans = 0; // that each ring holds
    uint32_t m_askedCount = 0;
    uint32_t m_changes = 0; // of the shared settings, when it was prepared
    std::atomic<Start> m_start = Start::NotAsked;
    bool m_endless = false;
    uint32_t m_filled = 0;       // scans of an output when it started
    ScanRange m_common;          // that all participants have
    uint64_t m_accounted = 0;    // scans that the program has read, or knows to be lost
    uint32_t m_toldLost = 0;     // scans, by the last status
    std::vector<uint8_t> m_work; // samples on their way

    OwnEvent m_events[MostEvents];
    std::atomic<uint64_t> m_awaited[MostEvents] = {}; // who has yet to signal it: a bit for each participant
    EventMonitor m_monitors[2];                       // for what becomes of a run, and for its faults
};

} // namespace KodaFused

#endif
