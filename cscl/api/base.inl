// Arrays, settings of buffered controls, devices, what all controls share, calibration and firmware.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, void, TArray_Dispose, (XArray* array), array->Dispose())
ZEL_FN(1, int32_t, TArray_getLength, (XArray* array), array->getLength())
ZEL_FN(2, void*, TArray_getItem, (XArray* array, int32_t index), array->getItem(index))

ZEL_FN(3, int32_t, TScanChannel_getChannelStart, (ScanChannelImpl* channels),
       channels->value<Result>(CFG_ScanChannelStart))
ZEL_FN(4, ErrorCode, TScanChannel_setChannelStart, (ScanChannelImpl* channels, int32_t start),
       channels->setValue(CFG_ScanChannelStart, start, kSettingRules))
ZEL_FN(5, int32_t, TScanChannel_getChannelCount, (ScanChannelImpl* channels),
       channels->value<Result>(CFG_ScanChannelCount))
ZEL_FN(6, ErrorCode, TScanChannel_setChannelCount, (ScanChannelImpl* channels, int32_t count),
       channels->setValue(CFG_ScanChannelCount, count, kSettingRules))
ZEL_FN(7, int32_t, TScanChannel_getIntervalCount, (ScanChannelImpl* channels), channels->intervalCount)
ZEL_FN(8, ErrorCode, TScanChannel_setIntervalCount, (ScanChannelImpl* channels, int32_t count),
       channels->keep(channels->intervalCount, count))
ZEL_FN(9, int32_t, TScanChannel_getSamples, (ScanChannelImpl* channels), channels->samples)
ZEL_FN(10, ErrorCode, TScanChannel_setSamples, (ScanChannelImpl* channels, int32_t samples),
       channels->keep(channels->samples, samples))

ZEL_FN(11, SignalDrop, TConvertClock_getSource, (ConvertClockImpl* clock),
       clock->value<Result>(clock->ids.source))
ZEL_FN(12, ErrorCode, TConvertClock_setSource, (ConvertClockImpl* clock, SignalDrop source),
       clock->setValue(clock->ids.source, source, kSettingRules))
ZEL_FN(13, double, TConvertClock_getRate, (ConvertClockImpl* clock), clock->value<Result>(clock->ids.rate))
ZEL_FN(14, ErrorCode, TConvertClock_setRate, (ConvertClockImpl* clock, double rate),
       clock->setValue(clock->ids.rate, rate, kSettingRules))

ZEL_FN(15, SignalDrop, TScanClock_getSource, (ScanClockImpl* clock),
       clock->value<Result>(CFG_ScanClockSource))
ZEL_FN(16, ErrorCode, TScanClock_setSource, (ScanClockImpl* clock, SignalDrop source),
       clock->setValue(CFG_ScanClockSource, source, kSettingRules))
ZEL_FN(17, double, TScanClock_getRate, (ScanClockImpl* clock), clock->value<Result>(CFG_ScanClockRate))
ZEL_FN(18, ErrorCode, TScanClock_setRate, (ScanClockImpl* clock, double rate),
       clock->setValue(CFG_ScanClockRate, rate, kSettingRules))
ZEL_FN(19, int32_t, TScanClock_getScanCount, (ScanClockImpl* clock), clock->value<Result>(CFG_ScanCount))
ZEL_FN(20, ErrorCode, TScanClock_setScanCount, (ScanClockImpl* clock, int32_t count),
       clock->setValue(CFG_ScanCount, count, kSettingRules))

ZEL_FN(21, SignalDrop, TTrigger_getSource, (TriggerImpl* trigger), trigger->source())
ZEL_FN(22, ErrorCode, TTrigger_setSource, (TriggerImpl* trigger, SignalDrop source),
       trigger->setSource(source))
ZEL_FN(23, ActiveSignal, TTrigger_getEdge, (TriggerImpl* trigger), trigger->edge())
ZEL_FN(24, ErrorCode, TTrigger_setEdge, (TriggerImpl* trigger, ActiveSignal edge),
       trigger->setEdge(edge))
ZEL_FN(25, double, TTrigger_getLevel, (TriggerImpl* trigger), trigger->level())
ZEL_FN(26, ErrorCode, TTrigger_setLevel, (TriggerImpl* trigger, double level),
       trigger->setLevel(level))
ZEL_FN(27, TriggerAction, TTrigger_getAction, (TriggerImpl* trigger),
       trigger->action())
ZEL_FN(28, ErrorCode, TTrigger_setAction, (TriggerImpl* trigger, TriggerAction action),
       trigger->setAction(action))
ZEL_FN(29, int32_t, TTrigger_getDelayCount, (TriggerImpl* trigger),
       trigger->delayCount())
ZEL_FN(30, ErrorCode, TTrigger_setDelayCount, (TriggerImpl* trigger, int32_t count),
       trigger->setDelayCount(count))
ZEL_FN(31, double, TTrigger_getHysteresisIndex, (TriggerImpl* trigger),
       trigger->hysteresisIndex())
ZEL_FN(32, ErrorCode, TTrigger_setHysteresisIndex, (TriggerImpl* trigger, double index),
       trigger->setHysteresisIndex(index))

ZEL_FN(33, SignalDrop, TConversion_getClockSource, (ConversionImpl* conversion),
       conversion->value<Result>(CFG_ConvertClockSource))
ZEL_FN(34, ErrorCode, TConversion_setClockSource, (ConversionImpl* conversion, SignalDrop source),
       conversion->setValue(CFG_ConvertClockSource, source, kSettingRules))
ZEL_FN(35, double, TConversion_getClockRate, (ConversionImpl* conversion),
       conversion->value<Result>(CFG_ConvertClockRatePerChannel))
ZEL_FN(36, ErrorCode, TConversion_setClockRate, (ConversionImpl* conversion, double rate),
       conversion->setValue(CFG_ConvertClockRatePerChannel, rate, kSettingRules))
ZEL_FN(37, int32_t, TConversion_getChannelStart, (ConversionImpl* conversion),
       conversion->value<Result>(CFG_ScanChannelStart))
ZEL_FN(38, ErrorCode, TConversion_setChannelStart, (ConversionImpl* conversion, int32_t start),
       conversion->setValue(CFG_ScanChannelStart, start, kSettingRules))
ZEL_FN(39, int32_t, TConversion_getChannelCount, (ConversionImpl* conversion),
       conversion->value<Result>(CFG_ScanChannelCount))
ZEL_FN(40, ErrorCode, TConversion_setChannelCount, (ConversionImpl* conversion, int32_t count),
       conversion->setValue(CFG_ScanChannelCount, count, kSettingRules))
ZEL_FN(41, ErrorCode, TConversion_getChannelMap, (ConversionImpl* conversion, int32_t count, int8_t* map),
       conversion->map(CFG_ScanEnabledChannels, countOf(count), map))
ZEL_FN(42, ErrorCode, TConversion_setChannelMap, (ConversionImpl* conversion, int32_t count,
       const int8_t* map),
       conversion->setMap(CFG_ScanEnabledChannels, countOf(count), map))

ZEL_FN(43, int32_t, TRecord_getSectionLength, (RecordImpl* record), record->get(CFG_RecordSectionLength))
ZEL_FN(44, ErrorCode, TRecord_setSectionLength, (RecordImpl* record, int32_t length),
       record->set(CFG_RecordSectionLength, length))
ZEL_FN(45, int32_t, TRecord_getSectionCount, (RecordImpl* record), record->get(CFG_RecordSectionCount))
ZEL_FN(46, ErrorCode, TRecord_setSectionCount, (RecordImpl* record, int32_t count),
       record->set(CFG_RecordSectionCount, count))
ZEL_FN(47, int32_t, TRecord_getCycles, (RecordImpl* record), record->get(CFG_RecordCycles))
ZEL_FN(48, ErrorCode, TRecord_setCycles, (RecordImpl* record, int32_t cycles),
       record->set(CFG_RecordCycles, cycles))

ZEL_FN(49, int32_t, TNosFltChannel_getChannel, (NosFltChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(50, ZelFlag, TNosFltChannel_getEnabled, (NosFltChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(51, ErrorCode, TNosFltChannel_setEnabled, (NosFltChannelImpl* channel, uint8_t enabled),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, enabled != 0, WhenSelected))

ZEL_FN(52, void, TDeviceCtrl_addEventHandler, (DeviceCtrlImpl* device, EventId event,
       ZelEventHandler handler, void* user),
       device->addEventHandler(event, handler, user))
ZEL_FN(53, void, TDeviceCtrl_removeEventHandler, (DeviceCtrlImpl* device, EventId event,
       ZelEventHandler handler, void* user),
       device->removeEventHandler(event, handler, user))
ZEL_FN(54, ErrorCode, TDeviceCtrl_Refresh, (DeviceCtrlImpl* device), device->module()->Refresh())
ZEL_FN(55, ErrorCode, TDeviceCtrl_ReadRegister, (DeviceCtrlImpl* device, uint32_t space, uint32_t offset,
       uint32_t length, void* data),
       device->module()->ReadRegister(space, offset, length, data))
ZEL_FN(56, ErrorCode, TDeviceCtrl_WriteRegister, (DeviceCtrlImpl* device, uint32_t space, uint32_t offset,
       uint32_t length, void* data),
       device->module()->WriteRegister(space, offset, length, data))
ZEL_FN(57, ErrorCode, TDeviceCtrl_ReadPrivateRegion, (DeviceCtrlImpl* device, uint32_t signature,
       uint32_t length, uint8_t* data),
       device->module()->ReadPrivRgn(signature, length, data))
ZEL_FN(58, ErrorCode, TDeviceCtrl_WritePrivateRegion, (DeviceCtrlImpl* device, uint32_t signature,
       uint32_t length, uint8_t* data),
       device->module()->WritePrivRgn(signature, length, data))
ZEL_FN(59, int32_t, TDeviceCtrl_getDeviceNumber, (DeviceCtrlImpl* device), device->module()->getNumber())
ZEL_FN(60, ErrorCode, TDeviceCtrl_getDescription, (DeviceCtrlImpl* device, int32_t length, wchar_t* text),
       device->getDescription(length, text))
ZEL_FN(61, AccessMode, TDeviceCtrl_getAccessMode, (DeviceCtrlImpl* device), device->module()->getMode())
ZEL_FN(62, int32_t, TDeviceCtrl_getProductId, (DeviceCtrlImpl* device),
       readValue<Result>(device->module(), CFG_DeviceProductID))
ZEL_FN(63, int32_t, TDeviceCtrl_getBoardId, (DeviceCtrlImpl* device),
       readValue<Result>(device->module(), CFG_DeviceBoardID))
ZEL_FN(64, ErrorCode, TDeviceCtrl_getBoardVersion, (DeviceCtrlImpl* device, int32_t length, wchar_t* text),
       device->getText(CFG_DeviceBoardVersion, length, text))
ZEL_FN(65, ErrorCode, TDeviceCtrl_getDriverVersion, (DeviceCtrlImpl* device, int32_t length, wchar_t* text),
       device->getText(CFG_DeviceDriverVersion, length, text))
ZEL_FN(66, ErrorCode, TDeviceCtrl_getDllVersion, (DeviceCtrlImpl* device, int32_t length, wchar_t* text),
       device->getText(CFG_DeviceDllVersion, length, text))
ZEL_FN(67, ErrorCode, TDeviceCtrl_getLocation, (DeviceCtrlImpl* device, int32_t length, wchar_t* text),
       device->getText(CFG_DeviceLocation, length, text))
ZEL_FN(68, int32_t, TDeviceCtrl_getPrivateRegionLength, (DeviceCtrlImpl* device),
       readValue<Result>(device->module(), CFG_DevicePrivateRegionLength))
ZEL_FN(69, ZelFlag, TDeviceCtrl_getHotResetPreventable, (DeviceCtrlImpl* device),
       readValue<bool>(device->module(), CFG_DeviceHotResetPreventable))
ZEL_FN(70, XArray*, TDeviceCtrl_getBaseAddresses, (DeviceCtrlImpl* device), device->getBaseAddresses())
ZEL_FN(71, XArray*, TDeviceCtrl_getInterrupts, (DeviceCtrlImpl* device),
       device->getList(CFG_DeviceInterrupts))
ZEL_FN(72, XArray*, TDeviceCtrl_getSupportedTerminalBoard, (DeviceCtrlImpl* device),
       device->getList(CFG_DeviceSupportedTerminalBoardTypes))
ZEL_FN(73, XArray*, TDeviceCtrl_getSupportedEvents, (DeviceCtrlImpl* device),
       device->getList(CFG_DeviceSupportedEvents))
ZEL_FN(74, TerminalBoard, TDeviceCtrl_getTerminalBoard, (DeviceCtrlImpl* device),
       readValue<Result>(device->module(), CFG_DeviceTerminalBoardType))
ZEL_FN(75, ErrorCode, TDeviceCtrl_setTerminalBoard, (DeviceCtrlImpl* device, TerminalBoard board),
       device->setStoredValue(CFG_DeviceTerminalBoardType, DFN_TERMBD, board))
ZEL_FN(76, ErrorCode, TDeviceCtrl_setDescription, (DeviceCtrlImpl* device, int32_t length,
       const wchar_t* text),
       device->setDescription(length, text))
ZEL_FN(77, ErrorCode, TDeviceCtrl_setBoardId, (DeviceCtrlImpl* device, int32_t boardId),
       device->setStoredValue(CFG_DeviceBoardID, DFN_BOARDID, boardId))
ZEL_FN(78, int32_t, TDeviceCtrl_getSupportedScenarios, (DeviceCtrlImpl* device),
       device->getSupportedScenarios())
ZEL_FN(79, void, TDeviceCtrl_Dispose, (DeviceCtrlImpl* device), device->Dispose())
ZEL_FN(80, DeviceCtrlImpl*, TDeviceCtrl_Create, (int32_t deviceNumber, const wchar_t* description,
       AccessMode mode),
       DeviceCtrlImpl::Create(deviceNumber, description, mode))

ZEL_FN(81, void, TDaqCtrlBase_addEventHandler, (DaqCtrlBaseImpl* control, EventId event,
       ZelEventHandler handler, void* user),
       control->addEventHandler(event, handler, user))
ZEL_FN(82, void, TDaqCtrlBase_removeEventHandler, (DaqCtrlBaseImpl* control, EventId event,
       ZelEventHandler handler, void* user),
       control->removeEventHandler(event, handler, user))
ZEL_FN(83, void, TDaqCtrlBase_Cleanup, (DaqCtrlBaseImpl* control), control->DeinitializeControl())
ZEL_FN(84, void, TDaqCtrlBase_Dispose, (DaqCtrlBaseImpl* control), DaqCtrlBaseImpl::Dispose(control))
ZEL_FN(85, void, TDaqCtrlBase_getSelectedDevice, (DaqCtrlBaseImpl* control, DeviceInformation* device),
       control->getSelectedDevice(required(device)))
ZEL_FN(86, ErrorCode, TDaqCtrlBase_setSelectedDevice, (DaqCtrlBaseImpl* control,
       const DeviceInformation* device),
       control->setSelectedDevice(required(device)))
ZEL_FN(87, ControlState, TDaqCtrlBase_getState, (DaqCtrlBaseImpl* control), control->getState())
ZEL_FN(88, DeviceCtrlImpl*, TDaqCtrlBase_getDevice, (DaqCtrlBaseImpl* control), &control->device())
ZEL_FN(89, XArray*, TDaqCtrlBase_getSupportedDevices, (DaqCtrlBaseImpl* control),
       control->getSupportedDevices())
ZEL_FN(90, XArray*, TDaqCtrlBase_getSupportedModes, (DaqCtrlBaseImpl* control), control->getSupportedModes())
ZEL_FN(91, DaqCtrlBaseImpl*, TDaqCtrlBase_Create, (uint32_t kind), DaqCtrlBaseImpl::Create(kind))

ZEL_FN(92, void*, TDeviceCtrl_getDevice, (DeviceCtrlImpl* device), device->module().get())

ZEL_FN(93, void*, TDaqCtrlBase_getModule, (DaqCtrlBaseImpl* control), control->module().get())

ZEL_FN(94, FilterType, TTrigger_getFilterType, (TriggerImpl* trigger),
       trigger->filterType())
ZEL_FN(95, ErrorCode, TTrigger_setFilterType, (TriggerImpl* trigger, FilterType type),
       trigger->setFilterType(type))
ZEL_FN(96, double, TTrigger_getFilterCutoffFreq, (TriggerImpl* trigger),
       trigger->filterCutoffFreq())
ZEL_FN(97, ErrorCode, TTrigger_setFilterCutoffFreq, (TriggerImpl* trigger, double frequency),
       trigger->setFilterCutoffFreq(frequency))

ZEL_FN(98, ErrorCode, TDaqCtrlBase_LoadProfile, (DaqCtrlBaseImpl* control, const wchar_t* fileName),
       control->LoadProfile(fileName))

ZEL_FN(99, ErrorCode, TDeviceCtrl_setLocateEnabled, (DeviceCtrlImpl* device, int32_t enabled),
       writeValue(device->module(), CFG_DeviceLocateEnabled, enabled))
ZEL_FN(100, XArray*, TDeviceCtrl_getInstalledDevices, (void),
       ArrayImpl<DeviceTreeNode>::makeForCaller(XDevEnumerator::EnumerateDevice()))
ZEL_FN(101, ErrorCode, TDeviceCtrl_SynchronizeTimebase, (DeviceCtrlImpl* device),
       device->module()->SynchronizeTimebase())
ZEL_FN(102, double, TDeviceCtrl_CalculateAbsoluteTime, (DeviceCtrlImpl* device, double relativeTime),
       device->module()->CalculateAbsoluteTime(relativeTime))
ZEL_FN(103, ErrorCode, TDeviceCtrl_getHwSpecific, (DeviceCtrlImpl* device, const wchar_t* name,
       uint32_t* size, void* buffer),
       device->getHwSpecific(name, required(size), buffer))
ZEL_FN(104, ErrorCode, TDeviceCtrl_setHwSpecific, (DeviceCtrlImpl* device, const wchar_t* name,
       uint32_t size, const void* buffer),
       device->setHwSpecific(name, size, buffer))

ZEL_FN(105, const wchar_t*, TCaliSubject_getDescription, (CaliSubjectImpl* subject),
       subject->keep(subject->description, &DaqCaliModule::subject_getDescription))
ZEL_FN(106, const wchar_t*, TCaliSubject_getInstruction, (CaliSubjectImpl* subject),
       subject->keep(subject->instruction, &DaqCaliModule::subject_getInstruction))
ZEL_FN(107, const wchar_t*, TCaliSubject_getTargetRange, (CaliSubjectImpl* subject),
       subject->keep(subject->targetRange, &DaqCaliModule::subject_getTargetRange))
ZEL_FN(108, uint32_t, TCaliSubject_AdjCodeGetCurrentState, (CaliSubjectImpl* subject, double* value,
       uint32_t* codeCount, uint32_t* codes),
       subject->module()->subject_AdjCodeGetCurrentState(subject->id, value, codeCount, codes))
ZEL_FN(109, void, TCaliSubject_AdjCodeGetRange, (CaliSubjectImpl* subject, uint32_t* low, uint32_t* high),
       subject->module()->subject_AdjCodeGetRange(subject->id, low, high))
ZEL_FN(110, ErrorCode, TCaliSubject_ManualAdjStart, (CaliSubjectImpl* subject),
       subject->begin(&DaqCaliModule::subject_ManualAdjStart))
ZEL_FN(111, ErrorCode, TCaliSubject_ManualAdjStop, (CaliSubjectImpl* subject),
       subject->module()->subject_ManualAdjStop(subject->id))
ZEL_FN(112, ErrorCode, TCaliSubject_ManualAdjSetCode, (CaliSubjectImpl* subject, uint32_t count,
       uint32_t* codes),
       subject->module()->subject_ManualAdjSetCode(subject->id, count, codes))

ZEL_FN(113, const wchar_t*, TCaliSection_getTypeName, (CaliSectionImpl* section),
       section->keep(section->typeName, &DaqCaliModule::section_getTypeName))
ZEL_FN(114, const wchar_t*, TCaliSection_getDescription, (CaliSectionImpl* section),
       section->keep(section->description, &DaqCaliModule::section_getDescription))
ZEL_FN(115, const wchar_t*, TCaliSection_getInstruction, (CaliSectionImpl* section),
       section->keep(section->instruction, &DaqCaliModule::section_getInstruction))
ZEL_FN(116, XArray*, TCaliSection_getSubjects, (CaliSectionImpl* section), section->getSubjects())
ZEL_FN(117, ErrorCode, TCaliSection_BatchStart, (CaliSectionImpl* section),
       section->begin(&DaqCaliModule::section_BatchStart))
ZEL_FN(118, void, TCaliSection_BatchTerminate, (CaliSectionImpl* section),
       section->module()->section_BatchTerminate(section->id))

ZEL_FN(119, const wchar_t*, TCaliSolution_getTypeName, (CaliSolutionImpl* solution),
       solution->keep(solution->typeName, &DaqCaliModule::solution_getTypeName))
ZEL_FN(120, const wchar_t*, TCaliSolution_getDescription, (CaliSolutionImpl* solution),
       solution->keep(solution->description, &DaqCaliModule::solution_getDescription))
ZEL_FN(121, const wchar_t*, TCaliSolution_getInstruction, (CaliSolutionImpl* solution),
       solution->keep(solution->instruction, &DaqCaliModule::solution_getInstruction))
ZEL_FN(122, uint32_t, TCaliSolution_getAuxiliaryImage, (CaliSolutionImpl* solution, uint32_t* image),
       solution->module()->solution_getAuxImage(solution->id, image))
ZEL_FN(123, XArray*, TCaliSolution_getSections, (CaliSolutionImpl* solution), solution->getSections())
ZEL_FN(124, ErrorCode, TCaliSolution_AdjCodesSave, (CaliSolutionImpl* solution),
       solution->module()->solution_AdjCodesSave(solution->id))
ZEL_FN(125, ErrorCode, TCaliSolution_AdjCodesLoad, (CaliSolutionImpl* solution),
       solution->module()->solution_AdjCodesLoad(solution->id))
ZEL_FN(126, ErrorCode, TCaliSolution_AdjCodesSaveToGoldBackup, (CaliSolutionImpl* solution),
       solution->module()->solution_AdjCodesSaveToGoldBackup(solution->id))
ZEL_FN(127, ErrorCode, TCaliSolution_AdjCodesLoadFromGoldBackup, (CaliSolutionImpl* solution,
       int32_t backup),
       solution->module()->solution_AdjCodesLoadFromGoldBackup(solution->id, backup))

ZEL_FN(128, XArray*, TCalibrationCtrl_getSolutions, (DaqCtrlBaseImpl* control),
       control->as<CalibrationCtrlImpl>().getSolutions())

ZEL_FN(129, const wchar_t*, TFirmware_getDescription, (FirmwareImpl* firmware),
       firmware->keep(firmware->description, &DaqFwModule::getDescription))
ZEL_FN(130, const wchar_t*, TFirmware_getNotice, (FirmwareImpl* firmware),
       firmware->keep(firmware->notice, &DaqFwModule::getNotice))
ZEL_HIDDEN(131, int32_t, reservedSlot, (void), 0)
ZEL_FN(132, const wchar_t*, TFirmware_getVersionOnDevice, (FirmwareImpl* firmware),
       firmware->keep(firmware->versionOnDevice, &DaqFwModule::getVersionOnDevice))
ZEL_FN(133, const wchar_t*, TFirmware_getVersionOnFile, (FirmwareImpl* firmware),
       firmware->fetch(firmware->versionOnFile, &DaqFwModule::getVersionOnFile))
ZEL_FN(134, int32_t, TFirmware_getOverwriteProgressing, (FirmwareImpl* firmware),
       firmware->module()->getOverwriteProgressing(firmware->id))
ZEL_FN(135, ErrorCode, TFirmware_LoadFwFile, (FirmwareImpl* firmware, const wchar_t* fileName),
       firmware->module()->LoadFwFile(firmware->id, fileName))
ZEL_FN(136, ErrorCode, TFirmware_Overwrite, (FirmwareImpl* firmware, FwAction action,
       const wchar_t* fileName),
       firmware->module()->Overwrite(firmware->id, action, fileName))

ZEL_FN(137, XArray*, TFirmwareCtrl_getFirmwares, (DaqCtrlBaseImpl* control),
       control->as<FirmwareCtrlImpl>().getFirmwares())

ZEL_FN(138, XArray*, TDeviceCtrl_getSupportedFusionTypes, (DeviceCtrlImpl* device),
       device->getList(CFG_DeviceSupportedFusionTypes))
ZEL_FN(139, XArray*, TDeviceCtrl_getProgrammableSignals, (DeviceCtrlImpl* device),
       device->getList(CFG_FeatureDeviceRtProgrammableSignals))
ZEL_FN(140, ErrorCode, TDeviceCtrl_getProgrammableSignalsDirection, (DeviceCtrlImpl* device, int32_t count,
       int32_t* directions),
       device->getDirections(countOf(count), directions))
ZEL_FN(141, ErrorCode, TDeviceCtrl_setProgrammableSignalsDirection, (DeviceCtrlImpl* device, int32_t count,
       const int32_t* directions),
       device->setDirections(countOf(count), directions))
ZEL_FN(142, XArray*, TDeviceCtrl_getRtSignalEndpoints, (DeviceCtrlImpl* device),
       device->getList(CFG_FeatureDeviceRtSignalEndpoints))
ZEL_FN(143, XArray*, TDeviceCtrl_getRtEndpointXSupportedSources, (DeviceCtrlImpl* device,
       SignalDrop endpoint),
       device->getEndpointSources(endpoint))
ZEL_FN(144, SignalDrop, TDeviceCtrl_getRtEndpointXSource, (DeviceCtrlImpl* device, SignalDrop endpoint),
       device->getEndpointSource(endpoint))
ZEL_FN(145, ErrorCode, TDeviceCtrl_setRtEndpointXSource, (DeviceCtrlImpl* device, SignalDrop endpoint,
       SignalDrop source),
       device->setEndpointSource(endpoint, source))

ZEL_FN(146, ErrorCode, TCaliSection_Prepare, (CaliSectionImpl* section),
       section->begin(&DaqCaliModule::section_Prepare, true))

ZEL_HIDDEN(147, int32_t, TDeviceCtrl_getBusSlot, (DeviceCtrlImpl* device), device->getBusSlot())

ZEL_FN(148, ErrorCode, TFirmwareCtrl_setLanguageType, (DaqCtrlBaseImpl* control, int32_t language),
       control->module<DaqFwModule>()->setLanguageType(language))

ZEL_FN(149, ErrorCode, TCalibrationCtrl_setLanguageType, (DaqCtrlBaseImpl* control, int32_t language),
       control->module<DaqCaliModule>()->setLanguageType(language))

ZEL_FN(150, double, TDeviceCtrl_getSignalNoiseFilterBlockTime, (DeviceCtrlImpl* device),
       readValue<Result>(device->module(), CFG_DeviceSignalOverallNoiseFilterBlockTime))
ZEL_FN(151, ErrorCode, TDeviceCtrl_setSignalNoiseFilterBlockTime, (DeviceCtrlImpl* device, double time),
       writeValue(device->module(), CFG_DeviceSignalOverallNoiseFilterBlockTime, time))
