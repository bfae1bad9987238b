#include "cscl/base/daq_ctrl_base.h"

#include <assert.h>

#include <algorithm>
#include <string>

#include "cscl/base/dummy_modules.h"
#include "cscl/base/event_monitor.h"
#include "xdev/event_status.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_handles.h"

DaqCtrlBaseImpl* DaqCtrlBaseImpl::Create(uint32_t bit)
{
    const ControlKind* kind = findControlKind(bit);
    return kind ? kind->make(*kind) : nullptr;
}

void DaqCtrlBaseImpl::Dispose(DaqCtrlBaseImpl* control)
{
    UserEventManager::RemoveAll(control->sender());
    UserEventManager::RemoveAll(&control->m_device);
    control->DeinitializeControl();
    control->events().whenQuiet([control] { delete control; });
}

DaqCtrlBaseImpl::DaqCtrlBaseImpl(const ControlKind& kind)
    : m_kind(kind)
    , m_module(dummyModule(kind.module))
{
}

DaqCtrlBaseImpl::~DaqCtrlBaseImpl()
{
    assert(!isSelected());
    UserEventManager::RemoveAll(sender());
}

ErrorCode DaqCtrlBaseImpl::setSelectedDevice(const DeviceInformation& selection)
{
    DeinitializeControl();
    std::unique_lock lock(m_bindLock);
    if (isLeaving() || m_device.isBound()) {
        return ErrorFuncBusy; // another thread was faster, or waits for this handler to let go of the device
    }
    const ErrorCode result = guarded([&] { return InitializeControl(selection); });
    lock.unlock();
    if (result != Success) {
        DeinitializeControl();
    }
    return result;
}

ErrorCode DaqCtrlBaseImpl::InitializeControl(const DeviceInformation& selection)
{
    if (selection.ModuleIndex < 0) {
        return ErrorFuncNotSpted;
    }
    const std::wstring description(selection.Description,
                                   wcsnlen(selection.Description, MAX_DEVICE_DESC_LEN));
    if (ErrorCode result =
            m_device.Initialize(selection.DeviceNumber, description.c_str(), selection.DeviceMode)) {
        return result;
    }
    m_removals = &KernEventMonitor::Removals(m_device.module()->getNumber());
    keepWorkSince(removals());
    DaqModule* module = nullptr;
    const ErrorCode found =
        m_device.module()->GetModule(m_kind.module, uint32_t(selection.ModuleIndex), module);
    if (!module || !(suitableKinds(*module) & m_kind.bit)) {
        return found == ErrorMemoryNotEnough ? found : ErrorFuncNotSpted;
    }
    XDevHandles::Add(m_device.module(), *module);
    if (ErrorCode result = bind(*module)) {
        return result;
    }
    startListening(*module);
    return Success;
}

ErrorCode DaqCtrlBaseImpl::bind(DaqModule& module)
{
    m_module.fill(module);
    m_state = Idle;
    return onSelected();
}

void DaqCtrlBaseImpl::startListening(DaqModule& module)
{
    m_device.startListening(&module);
    for (EventId event : UserEventManager::EventsOf(sender())) {
        if (!isDeviceEvent(event)) {
            listenForHandlers(event);
        }
    }
}

void DaqCtrlBaseImpl::DeinitializeControl()
{
    m_leaving++;
    endWaits();
    if (events().close()) {
        release();
    } else {
        events().whenQuiet([this] { release(); });
    }
}

void DaqCtrlBaseImpl::release()
{
    const std::lock_guard lock(m_bindLock);
    if (isSelected()) {
        unbind();
    }
    m_module.awaitReturn();
    m_device.Deinitialize();
    CloseOrvelloConfigDB();
    m_leaving--;
}

void DaqCtrlBaseImpl::unbind()
{
    guarded([this] { beforeRelease(); }); // the module has to go, even if memory is short
    m_module.empty();
    m_state = Uninited;
}

void DaqCtrlBaseImpl::getSelectedDevice(DeviceInformation& selection)
{
    selection.DeviceNumber = m_device.module()->getNumber();
    selection.DeviceMode = m_device.module()->getMode();
    selection.ModuleIndex = module()->getNumber();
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
    if ((rules & WhenSelected) && (!isSelected() || m_device.module()->getMode() == ModeRead)) {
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

void DaqCtrlBaseImpl::forgetLostWork()
{
    if (isRemoved()) {
        for (ControlState state : {Prepared, Running, Stopped}) {
            m_state.compare_exchange_strong(state, Idle);
        }
    }
}

void DaqCtrlBaseImpl::addEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    if (isDeviceEvent(event)) {
        UserEventManager::Add(sender(), event, handler, user);
        m_device.updateListening();
    } else if (IsValidEvent(event)) {
        UserEventManager::Add(sender(), event, handler, user);
        listenForHandlers(event);
    }
}

void DaqCtrlBaseImpl::removeEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    UserEventManager::Remove(sender(), event, handler, user);
    if (isDeviceEvent(event)) {
        m_device.updateListening();
    } else if (IsValidEvent(event) && !UserEventManager::IsExist(sender(), event)) {
        for (EventId source : kernelEvents(event)) {
            const auto needsSource = [&](EventId other) { // it may have got its handler just now
                return std::ranges::count(kernelEvents(other), source) != 0;
            };
            if (std::ranges::none_of(UserEventManager::EventsOf(sender()), needsSource)) {
                events().stop(source, ForHandlers);
            }
        }
    }
}

bool DaqCtrlBaseImpl::listenForHandlers(EventId event)
{
    bool isListening = false;
    if (UserEventManager::IsExist(sender(), event)) {
        for (EventId source : kernelEvents(event)) {
            isListening |= events().listen(source, ForHandlers) == Success;
        }
    }
    return isListening;
}

void DaqCtrlBaseImpl::fire(EventId event, void* args)
{
    UserEventManager::Fire(sender(), event, args);
}

void DaqCtrlBaseImpl::fireAndClear(EventId event, EventId kernelEvent, void* args)
{
    const DaqModule* const source = module().get();
    if (!events().isOfFormerRun()) {
        fire(event, args);
    }
    if (source == module().get()) {
        clearEvent(module(), kernelEvent);
    }
}
