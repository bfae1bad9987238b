// The base of every control but the device control: binding to a device, state, and events.
//
// HOW A CONTROL IS ADDED
//
//   1. A class in the folder of its module kind (`cscl/ai`, `ao`, `dio`, `cntr`) derives from
//      `DaqCtrlBaseImpl` and overrides the hooks below that it needs. Most need few.
//   2. Its row in `control_kinds.cpp` says what it binds to, which events it has, and how it is made.
//   3. Each of its functions has a row in `cscl/api/*.inl`, with the expression that does the work: often one
//      property access or one call of the module.
//
//          ZEL_FN(61, ErrorCode, TInstantAiCtrl_ReadAny, (DaqCtrlBaseImpl* control, int32_t start, ...),
//                 control->module<DaqAiModule>().ReadSamples(start, count, raw, scaled))
//          ZEL_FN(69, ErrorCode, TBufferedAiCtrl_Prepare, (DaqCtrlBaseImpl* control),
//                 control->as<BufferedAiCtrlImpl>().Prepare())
//
//      `Result` is the function's result type. The `.cpp` beside the `.inl` includes the headers it needs.
//   4. A test makes the control as a program does, binds it to a fake device with `attach`, and checks it
//      through the C functions; `tests/controls/control_test.cpp` begins with one.
//
// Channels, clocks, triggers and the like are sub-objects (`sub_object.h`): members of the control, or
// elements of its arrays, that read and write the properties of the control's module.
//
// THREADS: handlers and `OnKernEvent` run on the device's event thread, beside the program's calls, and may
// call the control, even dispose of it. So no lock of a control is held while it registers or unregisters an
// event, calls a handler, opens or closes a device, or waits.
#ifndef CSCL_DAQ_CTRL_BASE_H
#define CSCL_DAQ_CTRL_BASE_H

#include <atomic>
#include <map>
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
    // What a kernel event is for.
    enum Listener {
        ForHandlers = 1, // call `OnKernEvent`
        ForReaders = 2,  // call `wakeReaders`
    };

    // Null for a value that is not exactly one kind of control.
    static DaqCtrlBaseImpl* Create(uint32_t kind);
    // Whether the calling thread is working on a control's kernel event.
    static bool isInHandler();
    // Null is ignored.
    static void Dispose(DaqCtrlBaseImpl* control);

    explicit DaqCtrlBaseImpl(const ControlKind& kind);
    virtual ~DaqCtrlBaseImpl();
    DaqCtrlBaseImpl(const DaqCtrlBaseImpl&) = delete;

    ErrorCode setSelectedDevice(const DeviceInformation& selection);
    void getSelectedDevice(DeviceInformation& selection);
    // Binds the control to a module of a device object that is open already.
    ErrorCode attach(DaqDevModule& device, int32_t moduleIndex = 0);
    void DeinitializeControl();
    XArray* getSupportedDevices();
    XArray* getSupportedModes();

    DeviceCtrlImpl& device() { return m_device; }
    // The module that the control works with, or one that refuses everything while there is no device.
    DaqModule& module() { return *m_module; }
    template <class Module>
    Module& module()
    {
        return static_cast<Module&>(module());
    }
    template <class Control>
    Control& as()
    {
        return static_cast<Control&>(*this);
    }
    const ControlKind& kind() const { return m_kind; }
    // The object that handlers hear of as the sender.
    void* sender() const { return m_sender; }

    // Up to date with the hardware.
    ControlState getState();
    bool isSelected() const { return m_state != Uninited; }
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
    void OnDeviceStateChanged(bool removed);

    // Writes the settings that an XML file holds for the control's module.
    ErrorCode LoadProfile(const wchar_t* path);
    // After a profile wrote properties: load again what the control keeps of them.
    virtual void ReloadProperties() {}

protected:
    // ---- Hooks ----

    // The control has its module and is `Idle`. Any answer but `Success` unbinds it again.
    virtual ErrorCode onSelected() { return Success; }
    // The control still has its module: stop the hardware, give back buffers. Kernel events that the module
    // must not signal any more then are withdrawn first, with `stopListening`.
    virtual void beforeRelease() {}
    // Brings `m_state` up to date with the hardware.
    virtual void RefreshState() {}
    // The kernel events behind an event that programs listen to, as things stand now.
    virtual std::vector<EventId> kernelEvents(EventId event) { return {event}; }
    // A kernel event for the program's handlers: ask the module about it, `fire`, and clear the module's
    // flag.
    virtual void OnKernEvent(EventId) {}
    // A kernel event for which readers wait.
    virtual void wakeReaders(EventId) {}

    // ---- For use in the hooks ----

    // `ErrorEventNotSpted` when the module doesn't have the event. The device's own events count as well.
    ErrorCode listen(EventId event, int listeners);
    // Returns after the last call of a hook for the event, or for any event, except in a hook.
    void stopListening(EventId event, int listeners);
    void stopListening();
    // Listens to the kernel events behind an event that has handlers. True when there is one.
    bool listenForHandlers(EventId event);

    ErrorCode clearEvent(EventId event, uint32_t lParam = 0, uint32_t rParam = 0);
    void fire(EventId event, void* args);
    // Clears the kernel event afterwards, unless a handler has taken the module from the control.
    void fireAndClear(EventId event, EventId kernelEvent, void* args);

    std::atomic<ControlState> m_state = Uninited;

private:
    friend class BufferedCore;

    static void ProcessKernEvent(EventId event, void* user);

    ErrorCode bindModule(int32_t moduleIndex);
    int listenersOf(EventId event);

    const ControlKind& m_kind;
    DeviceCtrlImpl m_device{this};
    std::atomic<DaqModule*> m_module;
    void* m_sender = this;

    std::mutex m_listenersLock; // of the next, never held during a call
    std::map<EventId, int> m_listeners;
};

#endif
