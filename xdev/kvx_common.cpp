// The flat functions for texts, the device table, and the properties and events of any handle.
#include "xdev/kvx_common.h"

#include "kvx_functions.h"
#include "xdev/event_status.h"
#include "xdev/prop_access.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_handles.h"

namespace {

SignalClass classOf(SignalDrop signal)
{
    if (signal >= SignalNone && signal <= SignalLastInternal) {
        return SignalClassInternal;
    }
    const bool isReserved = signal >= SignalFirstReserved && signal <= SignalLastReserved;
    return isReserved ? SignalClassReserved : SignalClassGeneral;
}

ErrorCode read(DaqModule& module, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
               uint32_t flags)
{
    // The length and the attribute are told beside any answer.
    const ErrorCode result = guarded([&] { return PropReadHelper(module, id, size, buffer, flags); });
    if (length) {
        *length = size;
    }
    return result;
}

ErrorCode write(DaqModule& module, PropertyId id, uint32_t length, const void* value, uint32_t flags)
{
    if (!value) {
        return ErrorBufferIsNull;
    }
    return length ? PropWriteHelper(module, id, length, value, flags) : ErrorBufferTooSmall;
}

ErrorCode lastStatus(DaqModule& module, EventId id, uint32_t* lParam, uint32_t* rParam)
{
    EventStatus status;
    const ErrorCode result = readEventStatus(module, id, status);
    const bool tellsStop = id == EvtBufferedAiStopped;
    if (lParam) {
        *lParam = tellsStop ? status.AiDataReady.Stopped : status.General.lParam;
    }
    if (rParam) {
        *rParam = tellsStop ? status.AiDataReady.DataCount : status.General.rParam;
    }
    return result;
}

} // namespace

// ---------------------------------------------------------------------------------------------
// Texts and the device table

const wchar_t* Kvx::storedCategory(const wchar_t* category)
{
    return category && wcscmp(category, L"SignalCountingType") == 0 ? L"CountingType" : category;
}

ErrorCode Kvx::describeSignal(SignalDrop signal, uint32_t size, wchar_t* text, int32_t* signalClass)
{
    if (signalClass) {
        *signalClass = classOf(signal);
    }
    // A signal without a text has the empty one.
    const ErrorCode result = text ? EnumToString(L"SignalDrop", signal, size / sizeof *text, text) : Success;
    return result == ErrorMemoryNotEnough ? result : Success;
}

ErrorCode Kvx::findDevice(int32_t index, int32_t& deviceNumber, wchar_t* description, int32_t* reserved)
{
    if (reserved) {
        *reserved = 0;
    }
    return XDevEnumerator::EnumDeviceInfo(index, deviceNumber, description);
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode Kvx::readProperty(void* handle, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
                            uint32_t* attribute)
{
    const Lent<DaqModule> module = XDevHandles::Require(handle);
    const ErrorCode result = read(module, id, size, buffer, length, OpGet);
    if (attribute) {
        *attribute = uint32_t(PropAttributeHelper(module, id));
    }
    return result;
}

ErrorCode Kvx::writeProperty(void* handle, PropertyId id, uint32_t length, const void* value, uint32_t notify)
{
    const uint32_t flags = (notify & UpdHW) | (notify & ~UpdHW ? uint32_t(NtfNow) : 0);
    return write(XDevHandles::Require(handle), id, length, value, flags);
}

ErrorCode KvxPropertyReadFromRegistry(void* handle, PropertyId id, uint32_t bufferSize, void* buffer,
                                      uint32_t* dataLength)
{
    return guarded([&] {
        return read(XDevHandles::Require(handle), id, bufferSize, buffer, dataLength, OpGet | SysDB);
    });
}

ErrorCode KvxPropertyWriteToRegistry(void* handle, PropertyId id, uint32_t dataLength, void* buffer)
{
    return guarded([&] { return write(XDevHandles::Require(handle), id, dataLength, buffer, SysDB); });
}

// ---------------------------------------------------------------------------------------------
// Events

ErrorCode KvxEventGetHandle(void* handle, EventId id, void** event)
{
    return guarded([&] { return XDevHandles::Require(handle)->EventGetHandle(id, required(event)); });
}

ErrorCode KvxEventGetLastStatus(void* handle, EventId id, uint32_t* lParam, uint32_t* rParam)
{
    return guarded([&] { return lastStatus(XDevHandles::Require(handle), id, lParam, rParam); });
}
