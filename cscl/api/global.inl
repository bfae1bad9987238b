// Texts, the device table, properties and fused devices.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, ErrorCode, KvxGetValueRangeInformation, (ValueRange type, uint32_t size, wchar_t* text,
       MathInterval* range, int32_t* unit),
       QueryVrgInfoDB(type, unit, range, size, text))
ZEL_FN(1, ErrorCode, KvxGetSignalConnectionInformation, (SignalDrop signal, uint32_t size, wchar_t* text,
       int32_t* connectionClass),
       Kvx::describeSignal(signal, size, text, connectionClass))
ZEL_FN(2, double, KvxTranslateTemperatureScale, (int32_t scale, double celsius),
       TemperatureScales(celsius, scale))
ZEL_FN(3, ErrorCode, KvxEnumToString, (const wchar_t* category, int32_t value, uint32_t length,
       wchar_t* text),
       EnumToString(Kvx::storedCategory(category), value, length, text))
ZEL_FN(4, ErrorCode, KvxStringToEnum, (const wchar_t* category, const wchar_t* text, int32_t* value),
       StringToEnum(Kvx::storedCategory(category), text, value))

ZEL_FN(5, ErrorCode, KvxDeviceGetLinkageInfo, (int32_t, int32_t index, int32_t* deviceNumber,
       wchar_t* description, int32_t* reserved),
       Kvx::findDevice(index, required(deviceNumber), description, reserved))

ZEL_FN(6, ErrorCode, KvxEventClearFlag, (void* handle, EventId event, uint32_t lParam, uint32_t rParam),
       clearEvent(XDevHandles::Require(handle), event, lParam, rParam))
ZEL_FN(7, ErrorCode, KvxPropertyRead, (void* handle, PropertyId id, uint32_t size, void* buffer,
       uint32_t* length, uint32_t* attribute),
       Kvx::readProperty(handle, id, size, buffer, length, attribute))
ZEL_FN(8, ErrorCode, KvxPropertyWrite, (void* handle, PropertyId id, uint32_t length, void* buffer,
       uint32_t notify),
       Kvx::writeProperty(handle, id, length, buffer, notify))

ZEL_FN(9, ErrorCode, KvxFusionDeviceCreate, (uint32_t count, const int32_t* children, int32_t* fusedDevice),
       FusionDevice::Create(count, children, required(fusedDevice)))
ZEL_FN(10, ErrorCode, KvxFusionDeviceAddChildren, (int32_t fusedDevice, uint32_t count,
       const int32_t* children), FusionDevice::AddChildren(fusedDevice, count, children))
ZEL_FN(11, ErrorCode, KvxFusionDeviceDeleteChildren, (int32_t fusedDevice, uint32_t count,
       const int32_t* children), FusionDevice::DeleteChildren(fusedDevice, count, children))
ZEL_FN(12, ErrorCode, KvxFusionDeviceGetChildren, (int32_t fusedDevice, int32_t* count, int32_t* children),
       FusionDevice::GetChildren(fusedDevice, count, children))
ZEL_HIDDEN(13, ErrorCode, KvxDeviceFusionableCheck, (int32_t fusedDevice, uint32_t count,
       const int32_t* devices), FusionDevice::FusionableCheck(fusedDevice, count, devices))
ZEL_HIDDEN(14, ErrorCode, KvxIsFusionDevice, (int32_t deviceNumber),
       FusionDevice::IsFusionDevice(deviceNumber))
