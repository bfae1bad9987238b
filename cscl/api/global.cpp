// The functions for texts, fused devices, and the properties and events of any device or module; and the
// table that holds most of them.
#include "cscl/base/property.h"
#include "kvx_functions.h"
#include "xdev/fusion.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_handles.h"

namespace {

// Programs know one category by a name that the database does not have.
const wchar_t* storedCategory(const wchar_t* category)
{
    return category && wcscmp(category, L"SignalCountingType") == 0 ? L"CountingType" : category;
}

SignalClass connectionClass(SignalDrop signal)
{
    if (signal >= SignalNone && signal <= SignalLastInternal) {
        return SignalClassInternal;
    }
    const bool isReserved = signal >= SignalFirstReserved && signal <= SignalLastReserved;
    return isReserved ? SignalClassReserved : SignalClassGeneral;
}

ErrorCode describeSignal(SignalDrop signal, uint32_t size, wchar_t* text, int32_t* signalClass)
{
    if (text) {
        EnumToString(L"SignalDrop", signal, size / sizeof *text, text);
    }
    if (signalClass) {
        *signalClass = connectionClass(signal);
    }
    return Success;
}

ErrorCode findDevice(int32_t index, int32_t* deviceNumber, wchar_t* description, int32_t* reserved)
{
    if (!deviceNumber) {
        return ErrorBufferIsNull;
    }
    *deviceNumber = -1;
    if (description) {
        *description = 0;
    }
    if (reserved) {
        *reserved = 0;
    }
    int32_t active = 0;
    return XDevEnumerator::EnumDeviceInfo(index, active, *deviceNumber, description);
}

ErrorCode readProperty(void* handle, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
                       uint32_t* attribute, uint32_t flags)
{
    DaqModule* const module = XDevHandles::Find(handle);
    if (!module) {
        return ErrorHandleNotValid;
    }
    const ErrorCode result = PropReadHelper(*module, id, size, buffer, flags);
    if (length) {
        *length = size;
    }
    if (attribute) {
        PropertyAttribute word = ReadOnly;
        PropAttributeHelper(*module, id, word);
        *attribute = uint32_t(word);
    }
    return result;
}

ErrorCode writeProperty(void* handle, PropertyId id, uint32_t length, const void* value, uint32_t flags)
{
    DaqModule* const module = XDevHandles::Find(handle);
    if (!module) {
        return ErrorHandleNotValid;
    }
    if (!value) {
        return ErrorBufferIsNull;
    }
    return length ? writeProperty(*module, id, length, value, flags) : ErrorBufferTooSmall;
}

constexpr uint32_t writeFlags(uint32_t notify)
{
    return (notify & UpdHW) | (notify & ~UpdHW ? uint32_t(NtfNow) : 0);
}

ErrorCode clearFlag(void* handle, EventId event, uint32_t lParam, uint32_t rParam)
{
    DaqModule* const module = XDevHandles::Find(handle);
    EventStatus status = {};
    status.Size = sizeof status;
    status.General = {lParam, rParam};
    return module ? module->EventClearFlag(event, status) : ErrorHandleNotValid;
}

} // namespace

#define ROWS "cscl/api/global.inl"
#define TABLE_TYPE ZelGlobalFunctions
#define TABLE s_ov4_global
#include "cscl/api/function_table.h"

// ---------------------------------------------------------------------------------------------
// The others, which have no slot

ErrorCode KvxPropertyReadFromRegistry(void* handle, PropertyId id, uint32_t bufferSize, void* buffer,
                                      uint32_t* dataLength)
{
    return readProperty(handle, id, bufferSize, buffer, dataLength, nullptr, OpGet | SysDB);
}

ErrorCode KvxPropertyWriteToRegistry(void* handle, PropertyId id, uint32_t dataLength, void* buffer)
{
    return writeProperty(handle, id, dataLength, buffer, SysDB);
}

ErrorCode KvxEventGetHandle(void* handle, EventId id, void** event)
{
    DaqModule* const module = XDevHandles::Find(handle);
    if (!module) {
        return ErrorHandleNotValid;
    }
    return event ? module->EventGetHandle(id, *event) : ErrorBufferIsNull;
}

ErrorCode KvxEventGetLastStatus(void* handle, EventId id, uint32_t* lParam, uint32_t* rParam)
{
    DaqModule* const module = XDevHandles::Find(handle);
    if (!module) {
        return ErrorHandleNotValid;
    }
    EventStatus status = {};
    status.Size = sizeof status;
    const ErrorCode result = module->EventGetStatus(id, status);
    const bool tellsStop = id == EvtBufferedAiStopped;
    if (lParam) {
        *lParam = tellsStop ? status.AiDataReady.Stopped : status.General.lParam;
    }
    if (rParam) {
        *rParam = tellsStop ? status.AiDataReady.DataCount : status.General.rParam;
    }
    return result;
}
