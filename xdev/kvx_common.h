// What the flat functions do that have a slot in the library's global table: texts, the device table, and the
// properties of any handle. They are defined by the table's rows; zelk_device.h says what they answer.
#ifndef KVX_COMMON_H
#define KVX_COMMON_H

#include "zelkctrl.h"

namespace Kvx {

// Programs know one category by a name that the database does not have.
const wchar_t* storedCategory(const wchar_t* category);
ErrorCode describeSignal(SignalDrop signal, uint32_t size, wchar_t* text, int32_t* signalClass);

ErrorCode findDevice(int32_t index, int32_t& deviceNumber, wchar_t* description, int32_t* reserved);

ErrorCode readProperty(void* handle, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
                       uint32_t* attribute);
ErrorCode writeProperty(void* handle, PropertyId id, uint32_t length, const void* value, uint32_t notify);

} // namespace Kvx

#endif
