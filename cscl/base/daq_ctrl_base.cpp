#include "cscl/base/daq_ctrl_base.h"

#include <algorithm>
#include <assert.h>
#include <string>

#include "cscl/base/dummy_modules.h"
#include "cscl/base/event_monitor.h"
#include "cscl/base/property.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_handles.h"

namespace {

// The control whose kernel event this thread is working on. It is deleted only when that is done.
thread_local struct {
    DaqCtrlBaseImpl* control = nullptr;
    bool isDisposed = false;
} t_running;

} // namespace

DaqCtrlBaseImpl* DaqCtrlBaseImpl::Create(uint32_t bit)
{
    const ControlKind* kind = findControlKind(bit);
    return kind ? kind->make(*kind) : nullptr;
}

bool DaqCtrlBaseImpl::isInHandler()
{
    return t_running.control != nullptr;
}

void DaqCtrlBaseImpl::Dispose(DaqCtrlBaseImpl* control)
{
    if (!control) {
        return;
    }
    control->DeinitializeControl();
    if (control == t_running.control) {
        t_running.isDisposed = true;
    } else {
        delete control;
    }
}

DaqCtrlBaseImpl::DaqCtrlBaseImpl(const ControlKind& kind)
    : m_kind(kind)
    , m_module(dummyModule(kind.module))
{
}

DaqCtrlBaseImpl::~DaqCtrlBaseImpl()
{
    assert(!isSelected());
    for (EventId event : kDeviceEvents) {
        UserEventManager::Remove(m_sender, event);
    }
    for (EventId event : m_kind.events) {
        UserEventManager::Remove(m_sender, event);
    }
}

ErrorCode DaqCtrlBaseImpl::setSelectedDevice(const DeviceInformation& selection)
{
    DeinitializeControl();
    if (selection.ModuleIndex < 0) {
        return ErrorFuncNotSpted;
    }
    const std::wstring description(selection.Description,
                                   wcsnlen(selection.Description, MAX_DEVICE_DESC_LEN));
    const ErrorCode result =
        m_device.Initialize(selection.DeviceNumber, description.c_str(), selection.DeviceMode);
    return result == Success ? bindModule(selection.ModuleIndex) : result;
}

ErrorCode DaqCtrlBaseImpl::attach(DaqDevModule& device, int32_t moduleIndex)
{
    DeinitializeControl();
    m_device.attach(device);
    return bindModule(moduleIndex);
}

ErrorCode DaqCtrlBaseImpl::bindModule(int32_t moduleIndex)
{
    DaqModule* module = nullptr;
    m_device.module().GetModule(m_kind.module, uint32_t(moduleIndex), module);
    ErrorCode result = ErrorFuncNotSpted;
    if (module && (suitableKinds(*module) & m_kind.bit)) {
        XDevHandles::Add(m_device.module(), *module);
        m_module = module;
        m_state = Idle;
        result = onSelected();
    }
    if (result != Success) {
        DeinitializeControl();
        return result;
    }
    for (EventId event : m_kind.events) {
        listenForHandlers(event);
    }
    return Success;
}

void DaqCtrlBaseImpl::DeinitializeControl()
{
    if (isSelected()) {
        beforeRelease();
        stopListening();
        m_module = dummyModule(m_kind.module);
        m_state = Uninited;
    }
    m_device.Deinitialize();
    CloseOrvelloConfigDB();
}

void DaqCtrlBaseImpl::getSelectedDevice(DeviceInformation& selection)
{
    selection.DeviceNumber = m_device.module().getNumber();
    selection.DeviceMode = m_device.module().getMode();
    selection.ModuleIndex = module().getNumber();
    selection.Description[0] = L'\0';
    m_device.getDescription(MAX_DEVICE_DESC_LEN, selection.Description);
}

XArray* DaqCtrlBaseImpl::getSupportedDevices()
{
    const auto isSuitable = [this](DaqModule& module) { return (suitableKinds(module) & m_kind.bit) != 0; };
    return ArrayImpl<DeviceTreeNode>::makeForCaller(
        XDevEnumerator::EnumerateDevice(m_kind.module, isSuitable));
}

XArray* DaqCtrlBaseImpl::getSupportedModes()
{
    std::vector<AccessMode> modes{ModeWrite, ModeWriteWithReset};
    if (m_kind.canOnlyRead) {
        modes.insert(modes.begin(), ModeRead);
    }
    return ArrayImpl<AccessMode>::makeForCaller(std::move(modes));
}

ControlState DaqCtrlBaseImpl::getState()
{
    RefreshState();
    return m_state;
}

ErrorCode DaqCtrlBaseImpl::checkRules(int rules)
{
    if ((rules & WhenSelected) && (!isSelected() || m_device.module().getMode() == ModeRead)) {
        return ErrorPrivilegeNotHeld;
    }
    return (rules & WhenNotRunning) && getState() == Running ? ErrorFuncBusy : Success;
}

void DaqCtrlBaseImpl::OnPropChanged()
{
    for (ControlState state : {Prepared, Stopped}) {
        m_state.compare_exchange_strong(state, Idle);
    }
}

void DaqCtrlBaseImpl::OnDeviceStateChanged(bool removed)
{
    if (!removed) {
        return;
    }
    for (ControlState state : {Prepared, Running, Stopped}) {
        m_state.compare_exchange_strong(state, Idle);
    }
}

void DaqCtrlBaseImpl::addEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    if (isDeviceEvent(event)) {
        UserEventManager::Add(m_sender, event, handler, user);
        m_device.updateListening(event);
    } else if (std::ranges::count(m_kind.events, event)) {
        UserEventManager::Add(m_sender, event, handler, user);
        listenForHandlers(event);
    }
}

void DaqCtrlBaseImpl::removeEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    UserEventManager::Remove(m_sender, event, handler, user);
    if (isDeviceEvent(event)) {
        m_device.updateListening(event);
    } else if (!UserEventManager::IsExist(m_sender, event)) {
        for (EventId source : kernelEvents(event)) {
            stopListening(source, ForHandlers);
        }
    }
}

bool DaqCtrlBaseImpl::listenForHandlers(EventId event)
{
    bool isListening = false;
    if (UserEventManager::IsExist(m_sender, event)) {
        for (EventId source : kernelEvents(event)) {
            isListening |= listen(source, ForHandlers) == Success;
        }
    }
    return isListening;
}

ErrorCode DaqCtrlBaseImpl::listen(EventId event, int listeners)
{
    if (!isSelected()) {
        return ErrorFuncNotInited;
    }
    DaqModule& source = isDeviceEvent(event) ? m_device.module() : module();
    HANDLE handle = nullptr;
    source.EventGetHandle(event, handle);
    if (!handle) {
        return ErrorEventNotSpted;
    }
    {
        std::lock_guard lock(m_listenersLock);
        m_listeners[event] |= listeners;
    }
    KernEventMonitor::Register(m_device.module().getNumber(), handle, event, ProcessKernEvent, this);
    return Success;
}

void DaqCtrlBaseImpl::stopListening(EventId event, int listeners)
{
    {
        std::lock_guard lock(m_listenersLock);
        const auto entry = m_listeners.find(event);
        if (entry == m_listeners.end() || (entry->second &= ~listeners) != 0) {
            return;
        }
        m_listeners.erase(entry);
    }
    KernEventMonitor::Unregister(m_device.module().getNumber(), event, ProcessKernEvent, this);
}

void DaqCtrlBaseImpl::stopListening()
{
    KernEventMonitor::Unregister(m_device.module().getNumber(), ProcessKernEvent, this);
    std::lock_guard lock(m_listenersLock);
    m_listeners.clear();
}

int DaqCtrlBaseImpl::listenersOf(EventId event)
{
    std::lock_guard lock(m_listenersLock);
    const auto entry = m_listeners.find(event);
    return entry == m_listeners.end() ? 0 : entry->second;
}

void DaqCtrlBaseImpl::ProcessKernEvent(EventId event, void* user)
{
    auto* const control = static_cast<DaqCtrlBaseImpl*>(user);
    t_running = {control, false};
    const int listeners = control->listenersOf(event);
    if (listeners & ForReaders) {
        control->wakeReaders(event);
    }
    if (listeners & ForHandlers) {
        control->OnKernEvent(event);
    }
    const bool isDisposed = t_running.isDisposed;
    t_running = {};
    if (isDisposed) {
        delete control;
    }
}

void DaqCtrlBaseImpl::fire(EventId event, void* args)
{
    UserEventManager::Fire(m_sender, event, args);
}

void DaqCtrlBaseImpl::fireAndClear(EventId event, EventId kernelEvent, void* args)
{
    const DaqModule* const source = &module();
    fire(event, args);
    if (source == &module()) {
        clearEvent(kernelEvent);
    }
}

ErrorCode DaqCtrlBaseImpl::clearEvent(EventId event, uint32_t lParam, uint32_t rParam)
{
    EventStatus status = {};
    status.Size = sizeof status;
    status.General = {lParam, rParam};
    return module().EventClearFlag(event, status);
}
