// The control of a device as a whole: its settings, registers and events. Programs make one of their own with
// `TDeviceCtrl_Create`; besides, every other control has one, which holds the control's device.
#ifndef CSCL_DEVICE_CTRL_H
#define CSCL_DEVICE_CTRL_H

#include "cscl/base/array.h"
#include "cscl/base/event_link.h"
#include "xdev/module_slot.h"

class DaqCtrlBaseImpl;

class DeviceCtrlImpl {
public:
    // Null when the device can't be opened.
    static DeviceCtrlImpl* Create(int32_t deviceNumber, const wchar_t* description, AccessMode mode);
    // Does nothing to one that belongs to a control.
    void Dispose();

    explicit DeviceCtrlImpl(DaqCtrlBaseImpl* owner = nullptr);
    ~DeviceCtrlImpl();
    DeviceCtrlImpl(const DeviceCtrlImpl&) = delete;

    // Opens the device that a `DeviceInformation` names so.
    ErrorCode Initialize(int32_t deviceNumber, const wchar_t* description, AccessMode mode);
    // Opens the link to the events of the device and of the owner's module.
    void startListening(DaqModule* ownersModule = nullptr);
    // Lets go of the device; the link is closed by then.
    void Deinitialize();

    bool isBound() const { return m_deviceObject.isFilled(); }
    // The device, or one that refuses everything while there is none.
    Lent<DaqDevModule> module() { return m_deviceObject.lend<DaqDevModule>(); }
    EventLink& events() { return m_events; }

    // Of the device's removal, return and changed properties; other events are ignored.
    void addEventHandler(EventId event, ZelEventHandler handler, void* user);
    void removeEventHandler(EventId event, ZelEventHandler handler, void* user);
    // Follows a change of the handlers.
    void updateListening();

    // Lengths are in characters, terminator included.
    ErrorCode getDescription(int32_t length, wchar_t* text);
    ErrorCode setDescription(int32_t length, const wchar_t* text);
    ErrorCode getText(PropertyId id, int32_t length, wchar_t* text);
    // Sets the device's value first, then the one in the device table.
    ErrorCode setStoredValue(PropertyId id, const char* field, int32_t value);
    int32_t getBusSlot();
    // The kinds of controls that the device can serve.
    int32_t getSupportedScenarios();

    // Null where the device has no such list.
    XArray* getList(PropertyId id);
    XArray* getBaseAddresses();

    // Settings of single device families, by name.
    ErrorCode getHwSpecific(const wchar_t* name, uint32_t& size, void* buffer);
    ErrorCode setHwSpecific(const wchar_t* name, uint32_t size, const void* buffer);

    // The directions of the signals that the device can route.
    ErrorCode getDirections(uint32_t count, int32_t* directions);
    ErrorCode setDirections(uint32_t count, const int32_t* directions);
    // Each endpoint has two properties of its own: the sources it can have, and the one that it has.
    PropertyId endpointProperty(SignalDrop endpoint, PropertyId ofEndpoint0);

private:
    void OnKernEvent(EventId event, int purposes);
    void onDeviceEvent(EventId event);

    bool hasHandler(EventId event);

    DaqCtrlBaseImpl* const m_owner;
    ModuleSlot m_deviceObject;
    EventLink m_events{[this](EventId event, int purposes) { OnKernEvent(event, purposes); }};
};

#endif
