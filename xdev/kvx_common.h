// What the flat functions do that have a slot in the library's global table: texts, the device table, and the
// properties and events of any handle. They are defined by the table's rows; zelk_device.h says what they
// answer.
#ifndef KVX_COMMON_H
#define KVX_COMMON_H

#include "zelkctrl.h"

namespace Kvx {

ErrorCode enumToString(const wchar_t* category, int32_t value, uint32_t length, wchar_t* text);
ErrorCode stringToEnum(const wchar_t* category, const wchar_t* text, int32_t* value);
ErrorCode describeSignal(SignalDrop signal, uint32_t size, wchar_t* text, int32_t* signalClass);

ErrorCode findDevice(int32_t index, int32_t& deviceNumber, wchar_t* description, int32_t* reserved);

ErrorCode readProperty(void* handle, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
                       uint32_t* attribute);
ErrorCode writeProperty(void* handle, PropertyId id, uint32_t length, const void* value, uint32_t notify);
ErrorCode clearEvent(void* handle, EventId event, uint32_t lParam, uint32_t rParam);

} // namespace Kvx

#endif
