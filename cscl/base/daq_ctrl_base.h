// The base of every control but the device control: binding to a device, state, and events.
//
// HOW A CONTROL IS ADDED
//
//   1. A class in the folder of its module kind (`cscl/ai`, `ao`, `dio`, `cntr`) derives from
//      `DaqCtrlBaseImpl` and overrides the hooks below that it needs. Most need few.
//   2. Its row in `control_kinds.cpp` says what it binds to and how it is made.
//   3. Each of its functions has a row in `cscl/api/*.inl`, with the expression that does the work: often one
//      property access or one call of the module.
//
//          ZEL_FN(61, ErrorCode, TInstantAiCtrl_ReadAny, (DaqCtrlBaseImpl* self, int32_t start, ...),
//                 self->module<DaqAiModule>()->ReadSamples(start, count, raw, scaled))
//          ZEL_FN(69, ErrorCode, TBufferedAiCtrl_Prepare, (DaqCtrlBaseImpl* self),
//                 self->as<BufferedAiCtrlImpl>().Prepare())
//
//      `Result` is the function's result type. The `.cpp` beside the `.inl` includes the headers it needs.
//      `cscl/api/function_table.h` says where the prototype and the slot go.
//   4. A test makes the control as a program does, binds it to a fake device with `selectFake`, and checks it
//      through the C functions; `tests/controls/control_test.cpp` begins with one.
//
// Channels, clocks, triggers and the like are sub-objects (`sub_object.h`): members of the control, or
// elements of its arrays, that read and write the properties of the control's module.
//
// LIFE: a control is bound completely before it listens to events. It lets go in this order: waits end,
// events are withdrawn, running handlers return, it is taken apart, calls that other threads have in the
// module return, and the device is closed. Its own handler may do that too; a control is deleted only when
// none of its handlers runs.
//
// THREADS: handlers and `OnKernEvent` run on the device's event thread, beside the program's calls, and may
// call the control, even dispose of it. So no lock of a control is held while it calls a handler or waits for
// one, opens or closes a device. Only `m_bindLock` is, while the control gets a device or lets go of it.
//
// REMOVAL: the device forgets what a control has prepared or started, so the control is `Idle` then, whoever
// in the process has heard of the removal. Its settings, and what it listens to, stay.
#ifndef CSCL_DAQ_CTRL_BASE_H
#define CSCL_DAQ_CTRL_BASE_H

#include <atomic>
#include <mutex>
#include <vector>

#include "cscl/base/array.h"
#include "cscl/base/control_kinds.h"
#include "cscl/base/device_ctrl.h"

// What a setter tests before it writes, and does afterwards.
enum SetterRule {
    WhenSelected = 1,   // refuse without a device that is open for writing
    WhenNotRunning = 2, // refuse while the control runs
    ThenNotify = 4,     // a prepared control has to prepare again
    EvenIfEqual = 8,    // write an element that has the value already, too
};

class DaqCtrlBaseImpl {
public:
    // Null for a value that is not exactly one kind of control.
    static DaqCtrlBaseImpl* Create(uint32_t kind);
    static void Dispose(DaqCtrlBaseImpl* control);

    explicit DaqCtrlBaseImpl(const ControlKind& kind);
    virtual ~DaqCtrlBaseImpl();
    DaqCtrlBaseImpl(const DaqCtrlBaseImpl&) = delete;

    ErrorCode setSelectedDevice(const DeviceInformation& selection);
    void getSelectedDevice(DeviceInformation& selection);
    void DeinitializeControl();
    XArray* getSupportedDevices();
    XArray* getSupportedModes();

    DeviceCtrlImpl& device() { return m_device; }
    // The module that the control works with, or one that refuses everything while there is no device.
    template <class Module = DaqModule>
    Lent<Module> module()
    {
        return m_module.lend<Module>();
    }
    template <class Control>
    Control& as()
    {
        return static_cast<Control&>(*this);
    }
    const ControlKind& kind() const { return m_kind; }

    // Up to date with the hardware.
    ControlState getState();
    bool isSelected() const { return m_state != Uninited; }
    // On its way to `Uninited`: nothing may begin that would have to be waited for.
    bool isLeaving() const { return m_leaving != 0; }
    // Tests the conditions among the rules: `Success`, or why a setter has to refuse.
    ErrorCode checkRules(int rules);
    // Sets what the control keeps to itself, unless it runs.
    template <class Value>
    ErrorCode keep(std::atomic<Value>& setting, Value value)
    {
        const ErrorCode refusal = checkRules(WhenNotRunning);
        if (!refusal) {
            setting = value;
        }
        return refusal;
    }

    virtual void addEventHandler(EventId event, ZelEventHandler handler, void* user);
    virtual void removeEventHandler(EventId event, ZelEventHandler handler, void* user);

    // A setting has changed: a prepared control has to prepare again.
    void OnPropChanged();

    // How often the device has been removed. Who prepares or starts something notes the count from before.
    uint32_t removals() const
    {
        const std::atomic<uint32_t>* const count = m_removals;
        return count ? count->load() : 0;
    }
    void keepWorkSince(uint32_t removals) { m_removalsBefore = removals; }
    bool isRemoved() const { return removals() != m_removalsBefore; } // since then
    void forgetLostWork();

    // Writes the settings that an XML file holds for the control's module.
    ErrorCode LoadProfile(const wchar_t* path);
    // After a profile wrote properties: load again what the control keeps of them.
    virtual void ReloadProperties() {}

    // ---- Hooks that the device control calls, on the dispatcher thread ----

    // A kernel event for the program's handlers: ask the module about it, `fire`, and clear the module's
    // flag.
    virtual void OnKernEvent(EventId) {}
    // A kernel event for which readers wait.
    virtual void wakeReaders() {}

protected:
    // ---- Hooks ----

    // The control has its module and is `Idle`. Any answer but `Success` unbinds it again.
    virtual ErrorCode onSelected() { return Success; }
    // The control still has its module, but hears no events any more: stop the hardware, drop the objects.
    virtual void beforeRelease() {}
    // Brings `m_state` up to date with the hardware. Controls that prepare or start something call
    // `forgetLostWork`, with the lock that keeps others from beginning anew.
    virtual void RefreshState() {}
    // Whether programs can listen to the event; the device's own events aside.
    virtual bool IsValidEvent(EventId) { return false; }
    // The kernel events behind such an event, as things stand now. Two events may share one.
    virtual std::vector<EventId> kernelEvents(EventId event) { return {event}; }

    // ---- The steps of binding and letting go, in their order; buffered controls add to them ----

    virtual ErrorCode bind(DaqModule& module);
    virtual void startListening(DaqModule& module);
    virtual void endWaits() {}
    virtual void unbind();

    // ---- For use in the hooks ----

    EventLink& events() { return m_device.events(); }
    // Listens to the kernel events behind an event that has handlers. True when there is one.
    bool listenForHandlers(EventId event);

    void fire(EventId event, void* args);
    // Clears the kernel event afterwards, unless a handler has taken the module from the control.
    void fireAndClear(EventId event, EventId kernelEvent, void* args);
    // Handlers know the control by this address.
    void* sender() { return this; }

    std::atomic<ControlState> m_state = Uninited;

private:
    ErrorCode InitializeControl(const DeviceInformation& selection);
    void release();

    const ControlKind& m_kind;
    DeviceCtrlImpl m_device{this};
    ModuleSlot m_module;
    std::atomic<const std::atomic<uint32_t>*> m_removals = nullptr; // of the device that is selected, or was
    std::atomic<uint32_t> m_removalsBefore = 0;                     // the binding, or the control's work
    std::mutex m_bindLock;          // held while a control gets its device, and while it is taken apart
    std::atomic<int> m_leaving = 0; // calls of `DeinitializeControl` whose work isn't done
};

#endif
