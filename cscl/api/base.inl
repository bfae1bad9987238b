// Arrays, settings of buffered controls, devices, what all controls share, calibration and firmware.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, void, TArray_Dispose, (XArray* self), self->Dispose())
ZEL_FN(1, int32_t, TArray_getLength, (XArray* self), self->getLength())
ZEL_FN(2, void*, TArray_getItem, (XArray* self, int32_t index), self->getItem(index))

ZEL_FN(3, int32_t, TScanChannel_getChannelStart, (ScanChannelImpl* self),
       self->value<Result>(CFG_ScanChannelStart))
ZEL_FN(4, ErrorCode, TScanChannel_setChannelStart, (ScanChannelImpl* self, int32_t start),
       self->setValue(CFG_ScanChannelStart, start, kSettingRules))
ZEL_FN(5, int32_t, TScanChannel_getChannelCount, (ScanChannelImpl* self),
       self->value<Result>(CFG_ScanChannelCount))
ZEL_FN(6, ErrorCode, TScanChannel_setChannelCount, (ScanChannelImpl* self, int32_t count),
       self->setValue(CFG_ScanChannelCount, count, kSettingRules))
ZEL_FN(7, int32_t, TScanChannel_getIntervalCount, (ScanChannelImpl* self), self->intervalCount)
ZEL_FN(8, ErrorCode, TScanChannel_setIntervalCount, (ScanChannelImpl* self, int32_t count),
       self->keep(self->intervalCount, count))
ZEL_FN(9, int32_t, TScanChannel_getSamples, (ScanChannelImpl* self), self->samples)
ZEL_FN(10, ErrorCode, TScanChannel_setSamples, (ScanChannelImpl* self, int32_t samples),
       self->keep(self->samples, samples))

ZEL_FN(11, SignalDrop, TConvertClock_getSource, (ConvertClockImpl* self),
       self->value<Result>(self->ids.source))
ZEL_FN(12, ErrorCode, TConvertClock_setSource, (ConvertClockImpl* self, SignalDrop source),
       self->setValue(self->ids.source, source, kSettingRules))
ZEL_FN(13, double, TConvertClock_getRate, (ConvertClockImpl* self), self->value<Result>(self->ids.rate))
ZEL_FN(14, ErrorCode, TConvertClock_setRate, (ConvertClockImpl* self, double rate),
       self->setValue(self->ids.rate, rate, kSettingRules))

ZEL_FN(15, SignalDrop, TScanClock_getSource, (ScanClockImpl* self), self->value<Result>(CFG_ScanClockSource))
ZEL_FN(16, ErrorCode, TScanClock_setSource, (ScanClockImpl* self, SignalDrop source),
       self->setValue(CFG_ScanClockSource, source, kSettingRules))
ZEL_FN(17, double, TScanClock_getRate, (ScanClockImpl* self), self->value<Result>(CFG_ScanClockRate))
ZEL_FN(18, ErrorCode, TScanClock_setRate, (ScanClockImpl* self, double rate),
       self->setValue(CFG_ScanClockRate, rate, kSettingRules))
ZEL_FN(19, int32_t, TScanClock_getScanCount, (ScanClockImpl* self), self->value<Result>(CFG_ScanCount))
ZEL_FN(20, ErrorCode, TScanClock_setScanCount, (ScanClockImpl* self, int32_t count),
       self->setValue(CFG_ScanCount, count, kSettingRules))

ZEL_FN(21, SignalDrop, TTrigger_getSource, (TriggerImpl* self), self->source())
ZEL_FN(22, ErrorCode, TTrigger_setSource, (TriggerImpl* self, SignalDrop source), self->setSource(source))
ZEL_FN(23, ActiveSignal, TTrigger_getEdge, (TriggerImpl* self), self->edge())
ZEL_FN(24, ErrorCode, TTrigger_setEdge, (TriggerImpl* self, ActiveSignal edge), self->setEdge(edge))
ZEL_FN(25, double, TTrigger_getLevel, (TriggerImpl* self), self->level())
ZEL_FN(26, ErrorCode, TTrigger_setLevel, (TriggerImpl* self, double level), self->setLevel(level))
ZEL_FN(27, TriggerAction, TTrigger_getAction, (TriggerImpl* self), self->action())
ZEL_FN(28, ErrorCode, TTrigger_setAction, (TriggerImpl* self, TriggerAction action), self->setAction(action))
ZEL_FN(29, int32_t, TTrigger_getDelayCount, (TriggerImpl* self), self->delayCount())
ZEL_FN(30, ErrorCode, TTrigger_setDelayCount, (TriggerImpl* self, int32_t count), self->setDelayCount(count))
ZEL_FN(31, double, TTrigger_getHysteresisIndex, (TriggerImpl* self), self->hysteresisIndex())
ZEL_FN(32, ErrorCode, TTrigger_setHysteresisIndex, (TriggerImpl* self, double index),
       self->setHysteresisIndex(index))

ZEL_FN(33, SignalDrop, TConversion_getClockSource, (ConversionImpl* self),
       self->value<Result>(CFG_ConvertClockSource))
ZEL_FN(34, ErrorCode, TConversion_setClockSource, (ConversionImpl* self, SignalDrop source),
       self->setValue(CFG_ConvertClockSource, source, kSettingRules))
ZEL_FN(35, double, TConversion_getClockRate, (ConversionImpl* self),
       self->value<Result>(CFG_ConvertClockRatePerChannel))
ZEL_FN(36, ErrorCode, TConversion_setClockRate, (ConversionImpl* self, double rate),
       self->setValue(CFG_ConvertClockRatePerChannel, rate, kSettingRules))
ZEL_FN(37, int32_t, TConversion_getChannelStart, (ConversionImpl* self),
       self->value<Result>(CFG_ScanChannelStart))
ZEL_FN(38, ErrorCode, TConversion_setChannelStart, (ConversionImpl* self, int32_t start),
       self->setValue(CFG_ScanChannelStart, start, kSettingRules))
ZEL_FN(39, int32_t, TConversion_getChannelCount, (ConversionImpl* self),
       self->value<Result>(CFG_ScanChannelCount))
ZEL_FN(40, ErrorCode, TConversion_setChannelCount, (ConversionImpl* self, int32_t count),
       self->setValue(CFG_ScanChannelCount, count, kSettingRules))
ZEL_FN(41, ErrorCode, TConversion_getChannelMap, (ConversionImpl* self, int32_t count, int8_t* map),
       self->map(CFG_ScanEnabledChannels, countOf(count), map))
ZEL_FN(42, ErrorCode, TConversion_setChannelMap, (ConversionImpl* self, int32_t count, const int8_t* map),
       self->setMap(CFG_ScanEnabledChannels, countOf(count), map))

ZEL_FN(43, int32_t, TRecord_getSectionLength, (RecordImpl* self), self->get(CFG_RecordSectionLength))
ZEL_FN(44, ErrorCode, TRecord_setSectionLength, (RecordImpl* self, int32_t length),
       self->set(CFG_RecordSectionLength, length))
ZEL_FN(45, int32_t, TRecord_getSectionCount, (RecordImpl* self), self->get(CFG_RecordSectionCount))
ZEL_FN(46, ErrorCode, TRecord_setSectionCount, (RecordImpl* self, int32_t count),
       self->set(CFG_RecordSectionCount, count))
ZEL_FN(47, int32_t, TRecord_getCycles, (RecordImpl* self), self->get(CFG_RecordCycles))
ZEL_FN(48, ErrorCode, TRecord_setCycles, (RecordImpl* self, int32_t cycles),
       self->set(CFG_RecordCycles, cycles))

ZEL_FN(49, int32_t, TNosFltChannel_getChannel, (NosFltChannelImpl* self), int32_t(self->tag))
ZEL_FN(50, ZelFlag, TNosFltChannel_getEnabled, (NosFltChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(51, ErrorCode, TNosFltChannel_setEnabled, (NosFltChannelImpl* self, uint8_t enabled),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, enabled != 0, WhenSelected))

ZEL_FN(52, void, TDeviceCtrl_addEventHandler, (DeviceCtrlImpl* self, EventId event,
       ZelEventHandler handler, void* user),
       self->addEventHandler(event, handler, user))
ZEL_FN(53, void, TDeviceCtrl_removeEventHandler, (DeviceCtrlImpl* self, EventId event,
       ZelEventHandler handler, void* user),
       self->removeEventHandler(event, handler, user))
ZEL_FN(54, ErrorCode, TDeviceCtrl_Refresh, (DeviceCtrlImpl* self), self->module()->Refresh())
ZEL_FN(55, ErrorCode, TDeviceCtrl_ReadRegister, (DeviceCtrlImpl* self, uint32_t space, uint32_t offset,
       uint32_t length, void* data),
       self->module()->ReadRegister(space, offset, length, data))
ZEL_FN(56, ErrorCode, TDeviceCtrl_WriteRegister, (DeviceCtrlImpl* self, uint32_t space, uint32_t offset,
       uint32_t length, void* data),
       self->module()->WriteRegister(space, offset, length, data))
ZEL_FN(57, ErrorCode, TDeviceCtrl_ReadPrivateRegion, (DeviceCtrlImpl* self, uint32_t signature,
       uint32_t length, uint8_t* data),
       self->module()->ReadPrivRgn(signature, length, data))
ZEL_FN(58, ErrorCode, TDeviceCtrl_WritePrivateRegion, (DeviceCtrlImpl* self, uint32_t signature,
       uint32_t length, uint8_t* data),
       self->module()->WritePrivRgn(signature, length, data))
ZEL_FN(59, int32_t, TDeviceCtrl_getDeviceNumber, (DeviceCtrlImpl* self), self->module()->getNumber())
ZEL_FN(60, ErrorCode, TDeviceCtrl_getDescription, (DeviceCtrlImpl* self, int32_t length, wchar_t* text),
       self->getDescription(length, text))
ZEL_FN(61, AccessMode, TDeviceCtrl_getAccessMode, (DeviceCtrlImpl* self), self->module()->getMode())
ZEL_FN(62, int32_t, TDeviceCtrl_getProductId, (DeviceCtrlImpl* self),
       readValue<Result>(self->module(), CFG_DeviceProductID))
ZEL_FN(63, int32_t, TDeviceCtrl_getBoardId, (DeviceCtrlImpl* self),
       readValue<Result>(self->module(), CFG_DeviceBoardID))
ZEL_FN(64, ErrorCode, TDeviceCtrl_getBoardVersion, (DeviceCtrlImpl* self, int32_t length, wchar_t* text),
       self->getText(CFG_DeviceBoardVersion, length, text))
ZEL_FN(65, ErrorCode, TDeviceCtrl_getDriverVersion, (DeviceCtrlImpl* self, int32_t length, wchar_t* text),
       self->getText(CFG_DeviceDriverVersion, length, text))
ZEL_FN(66, ErrorCode, TDeviceCtrl_getDllVersion, (DeviceCtrlImpl* self, int32_t length, wchar_t* text),
       self->getText(CFG_DeviceDllVersion, length, text))
ZEL_FN(67, ErrorCode, TDeviceCtrl_getLocation, (DeviceCtrlImpl* self, int32_t length, wchar_t* text),
       self->getText(CFG_DeviceLocation, length, text))
ZEL_FN(68, int32_t, TDeviceCtrl_getPrivateRegionLength, (DeviceCtrlImpl* self),
       readValue<Result>(self->module(), CFG_DevicePrivateRegionLength))
ZEL_FN(69, ZelFlag, TDeviceCtrl_getHotResetPreventable, (DeviceCtrlImpl* self),
       readValue<bool>(self->module(), CFG_DeviceHotResetPreventable))
ZEL_FN(70, XArray*, TDeviceCtrl_getBaseAddresses, (DeviceCtrlImpl* self), self->getBaseAddresses())
ZEL_FN(71, XArray*, TDeviceCtrl_getInterrupts, (DeviceCtrlImpl* self), self->getList(CFG_DeviceInterrupts))
ZEL_FN(72, XArray*, TDeviceCtrl_getSupportedTerminalBoard, (DeviceCtrlImpl* self),
       self->getList(CFG_DeviceSupportedTerminalBoardTypes))
ZEL_FN(73, XArray*, TDeviceCtrl_getSupportedEvents, (DeviceCtrlImpl* self),
       self->getList(CFG_DeviceSupportedEvents))
ZEL_FN(74, TerminalBoard, TDeviceCtrl_getTerminalBoard, (DeviceCtrlImpl* self),
       readValue<Result>(self->module(), CFG_DeviceTerminalBoardType))
ZEL_FN(75, ErrorCode, TDeviceCtrl_setTerminalBoard, (DeviceCtrlImpl* self, TerminalBoard board),
       self->setStoredValue(CFG_DeviceTerminalBoardType, DFN_TERMBD, board))
ZEL_FN(76, ErrorCode, TDeviceCtrl_setDescription, (DeviceCtrlImpl* self, int32_t length, const wchar_t* text),
       self->setDescription(length, text))
ZEL_FN(77, ErrorCode, TDeviceCtrl_setBoardId, (DeviceCtrlImpl* self, int32_t boardId),
       self->setStoredValue(CFG_DeviceBoardID, DFN_BOARDID, boardId))
ZEL_FN(78, int32_t, TDeviceCtrl_getSupportedScenarios, (DeviceCtrlImpl* self), self->getSupportedScenarios())
ZEL_FN(79, void, TDeviceCtrl_Dispose, (DeviceCtrlImpl* self), self->Dispose())
ZEL_FN(80, DeviceCtrlImpl*, TDeviceCtrl_Create, (int32_t deviceNumber, const wchar_t* description,
       AccessMode mode),
       DeviceCtrlImpl::Create(deviceNumber, description, mode))

ZEL_FN(81, void, TDaqCtrlBase_addEventHandler, (DaqCtrlBaseImpl* self, EventId event,
       ZelEventHandler handler, void* user),
       self->addEventHandler(event, handler, user))
ZEL_FN(82, void, TDaqCtrlBase_removeEventHandler, (DaqCtrlBaseImpl* self, EventId event,
       ZelEventHandler handler, void* user),
       self->removeEventHandler(event, handler, user))
ZEL_FN(83, void, TDaqCtrlBase_Cleanup, (DaqCtrlBaseImpl* self), self->DeinitializeControl())
ZEL_FN(84, void, TDaqCtrlBase_Dispose, (DaqCtrlBaseImpl* self), DaqCtrlBaseImpl::Dispose(self))
ZEL_FN(85, void, TDaqCtrlBase_getSelectedDevice, (DaqCtrlBaseImpl* self, DeviceInformation* device),
       self->getSelectedDevice(required(device)))
ZEL_FN(86, ErrorCode, TDaqCtrlBase_setSelectedDevice, (DaqCtrlBaseImpl* self,
       const DeviceInformation* device),
       self->setSelectedDevice(required(device)))
ZEL_FN(87, ControlState, TDaqCtrlBase_getState, (DaqCtrlBaseImpl* self), self->getState())
ZEL_FN(88, DeviceCtrlImpl*, TDaqCtrlBase_getDevice, (DaqCtrlBaseImpl* self), &self->device())
ZEL_FN(89, XArray*, TDaqCtrlBase_getSupportedDevices, (DaqCtrlBaseImpl* self), self->getSupportedDevices())
ZEL_FN(90, XArray*, TDaqCtrlBase_getSupportedModes, (DaqCtrlBaseImpl* self), self->getSupportedModes())
ZEL_FN(91, DaqCtrlBaseImpl*, TDaqCtrlBase_Create, (uint32_t kind), DaqCtrlBaseImpl::Create(kind))

ZEL_FN(92, void*, TDeviceCtrl_getDevice, (DeviceCtrlImpl* self), self->module().get())

ZEL_FN(93, void*, TDaqCtrlBase_getModule, (DaqCtrlBaseImpl* self), self->module().get())

ZEL_FN(94, FilterType, TTrigger_getFilterType, (TriggerImpl* self), self->filterType())
ZEL_FN(95, ErrorCode, TTrigger_setFilterType, (TriggerImpl* self, FilterType type), self->setFilterType(type))
ZEL_FN(96, double, TTrigger_getFilterCutoffFreq, (TriggerImpl* self), self->filterCutoffFreq())
ZEL_FN(97, ErrorCode, TTrigger_setFilterCutoffFreq, (TriggerImpl* self, double frequency),
       self->setFilterCutoffFreq(frequency))

ZEL_FN(98, ErrorCode, TDaqCtrlBase_LoadProfile, (DaqCtrlBaseImpl* self, const wchar_t* fileName),
       self->LoadProfile(fileName))

ZEL_FN(99, ErrorCode, TDeviceCtrl_setLocateEnabled, (DeviceCtrlImpl* self, int32_t enabled),
       writeValue(self->module(), CFG_DeviceLocateEnabled, enabled))
ZEL_FN(100, XArray*, TDeviceCtrl_getInstalledDevices, (void),
       ArrayImpl<DeviceTreeNode>::makeForCaller(XDevEnumerator::EnumerateDevice()))
ZEL_FN(101, ErrorCode, TDeviceCtrl_SynchronizeTimebase, (DeviceCtrlImpl* self),
       self->module()->SynchronizeTimebase())
ZEL_FN(102, double, TDeviceCtrl_CalculateAbsoluteTime, (DeviceCtrlImpl* self, double relativeTime),
       self->module()->CalculateAbsoluteTime(relativeTime))
ZEL_FN(103, ErrorCode, TDeviceCtrl_getHwSpecific, (DeviceCtrlImpl* self, const wchar_t* name,
       uint32_t* size, void* buffer),
       self->getHwSpecific(name, required(size), buffer))
ZEL_FN(104, ErrorCode, TDeviceCtrl_setHwSpecific, (DeviceCtrlImpl* self, const wchar_t* name,
       uint32_t size, const void* buffer),
       self->setHwSpecific(name, size, buffer))

ZEL_FN(105, const wchar_t*, TCaliSubject_getDescription, (CaliSubjectImpl* self),
       self->keep(self->description, &DaqCaliModule::subject_getDescription))
ZEL_FN(106, const wchar_t*, TCaliSubject_getInstruction, (CaliSubjectImpl* self),
       self->keep(self->instruction, &DaqCaliModule::subject_getInstruction))
ZEL_FN(107, const wchar_t*, TCaliSubject_getTargetRange, (CaliSubjectImpl* self),
       self->keep(self->targetRange, &DaqCaliModule::subject_getTargetRange))
ZEL_FN(108, uint32_t, TCaliSubject_AdjCodeGetCurrentState, (CaliSubjectImpl* self, double* value,
       uint32_t* codeCount, uint32_t* codes),
       self->module()->subject_AdjCodeGetCurrentState(self->id, value, codeCount, codes))
ZEL_FN(109, void, TCaliSubject_AdjCodeGetRange, (CaliSubjectImpl* self, uint32_t* low, uint32_t* high),
       self->module()->subject_AdjCodeGetRange(self->id, low, high))
ZEL_FN(110, ErrorCode, TCaliSubject_ManualAdjStart, (CaliSubjectImpl* self),
       self->begin(&DaqCaliModule::subject_ManualAdjStart))
ZEL_FN(111, ErrorCode, TCaliSubject_ManualAdjStop, (CaliSubjectImpl* self),
       self->module()->subject_ManualAdjStop(self->id))
ZEL_FN(112, ErrorCode, TCaliSubject_ManualAdjSetCode, (CaliSubjectImpl* self, uint32_t count,
       uint32_t* codes),
       self->module()->subject_ManualAdjSetCode(self->id, count, codes))

ZEL_FN(113, const wchar_t*, TCaliSection_getTypeName, (CaliSectionImpl* self),
       self->keep(self->typeName, &DaqCaliModule::section_getTypeName))
ZEL_FN(114, const wchar_t*, TCaliSection_getDescription, (CaliSectionImpl* self),
       self->keep(self->description, &DaqCaliModule::section_getDescription))
ZEL_FN(115, const wchar_t*, TCaliSection_getInstruction, (CaliSectionImpl* self),
       self->keep(self->instruction, &DaqCaliModule::section_getInstruction))
ZEL_FN(116, XArray*, TCaliSection_getSubjects, (CaliSectionImpl* self), self->getSubjects())
ZEL_FN(117, ErrorCode, TCaliSection_BatchStart, (CaliSectionImpl* self),
       self->begin(&DaqCaliModule::section_BatchStart))
ZEL_FN(118, void, TCaliSection_BatchTerminate, (CaliSectionImpl* self),
       self->module()->section_BatchTerminate(self->id))

ZEL_FN(119, const wchar_t*, TCaliSolution_getTypeName, (CaliSolutionImpl* self),
       self->keep(self->typeName, &DaqCaliModule::solution_getTypeName))
ZEL_FN(120, const wchar_t*, TCaliSolution_getDescription, (CaliSolutionImpl* self),
       self->keep(self->description, &DaqCaliModule::solution_getDescription))
ZEL_FN(121, const wchar_t*, TCaliSolution_getInstruction, (CaliSolutionImpl* self),
       self->keep(self->instruction, &DaqCaliModule::solution_getInstruction))
ZEL_FN(122, uint32_t, TCaliSolution_getAuxiliaryImage, (CaliSolutionImpl* self, uint32_t* image),
       self->module()->solution_getAuxImage(self->id, image))
ZEL_FN(123, XArray*, TCaliSolution_getSections, (CaliSolutionImpl* self), self->getSections())
ZEL_FN(124, ErrorCode, TCaliSolution_AdjCodesSave, (CaliSolutionImpl* self),
       self->module()->solution_AdjCodesSave(self->id))
ZEL_FN(125, ErrorCode, TCaliSolution_AdjCodesLoad, (CaliSolutionImpl* self),
       self->module()->solution_AdjCodesLoad(self->id))
ZEL_FN(126, ErrorCode, TCaliSolution_AdjCodesSaveToGoldBackup, (CaliSolutionImpl* self),
       self->module()->solution_AdjCodesSaveToGoldBackup(self->id))
ZEL_FN(127, ErrorCode, TCaliSolution_AdjCodesLoadFromGoldBackup, (CaliSolutionImpl* self, int32_t backup),
       self->module()->solution_AdjCodesLoadFromGoldBackup(self->id, backup))

ZEL_FN(128, XArray*, TCalibrationCtrl_getSolutions, (DaqCtrlBaseImpl* self),
       self->as<CalibrationCtrlImpl>().getSolutions())

ZEL_FN(129, const wchar_t*, TFirmware_getDescription, (FirmwareImpl* self),
       self->keep(self->description, &DaqFwModule::getDescription))
ZEL_FN(130, const wchar_t*, TFirmware_getNotice, (FirmwareImpl* self),
       self->keep(self->notice, &DaqFwModule::getNotice))
ZEL_HIDDEN(131, int32_t, reservedSlot, (void), 0)
ZEL_FN(132, const wchar_t*, TFirmware_getVersionOnDevice, (FirmwareImpl* self),
       self->keep(self->versionOnDevice, &DaqFwModule::getVersionOnDevice))
ZEL_FN(133, const wchar_t*, TFirmware_getVersionOnFile, (FirmwareImpl* self),
       self->fetch(self->versionOnFile, &DaqFwModule::getVersionOnFile))
ZEL_FN(134, int32_t, TFirmware_getOverwriteProgressing, (FirmwareImpl* self),
       self->module()->getOverwriteProgressing(self->id))
ZEL_FN(135, ErrorCode, TFirmware_LoadFwFile, (FirmwareImpl* self, const wchar_t* fileName),
       self->module()->LoadFwFile(self->id, fileName))
ZEL_FN(136, ErrorCode, TFirmware_Overwrite, (FirmwareImpl* self, FwAction action, const wchar_t* fileName),
       self->module()->Overwrite(self->id, action, fileName))

ZEL_FN(137, XArray*, TFirmwareCtrl_getFirmwares, (DaqCtrlBaseImpl* self),
       self->as<FirmwareCtrlImpl>().getFirmwares())

ZEL_FN(138, XArray*, TDeviceCtrl_getSupportedFusionTypes, (DeviceCtrlImpl* self),
       self->getList(CFG_DeviceSupportedFusionTypes))
ZEL_FN(139, XArray*, TDeviceCtrl_getProgrammableSignals, (DeviceCtrlImpl* self),
       self->getList(CFG_FeatureDeviceRtProgrammableSignals))
ZEL_FN(140, ErrorCode, TDeviceCtrl_getProgrammableSignalsDirection, (DeviceCtrlImpl* self, int32_t count,
       int32_t* directions),
       self->getDirections(countOf(count), directions))
ZEL_FN(141, ErrorCode, TDeviceCtrl_setProgrammableSignalsDirection, (DeviceCtrlImpl* self, int32_t count,
       const int32_t* directions),
       self->setDirections(countOf(count), directions))
ZEL_FN(142, XArray*, TDeviceCtrl_getRtSignalEndpoints, (DeviceCtrlImpl* self),
       self->getList(CFG_FeatureDeviceRtSignalEndpoints))
ZEL_FN(143, XArray*, TDeviceCtrl_getRtEndpointXSupportedSources, (DeviceCtrlImpl* self, SignalDrop endpoint),
       self->getList(self->endpointProperty(endpoint, CFG_FeatureDeviceRtEndpoint0Sources)))
ZEL_FN(144, SignalDrop, TDeviceCtrl_getRtEndpointXSource, (DeviceCtrlImpl* self, SignalDrop endpoint),
       readValue<Result>(self->module(), self->endpointProperty(endpoint, CFG_DeviceRtEndpoint0Source)))
ZEL_FN(145, ErrorCode, TDeviceCtrl_setRtEndpointXSource, (DeviceCtrlImpl* self, SignalDrop endpoint,
       SignalDrop source),
       writeValue(self->module(), self->endpointProperty(endpoint, CFG_DeviceRtEndpoint0Source), source))

ZEL_FN(146, ErrorCode, TCaliSection_Prepare, (CaliSectionImpl* self),
       self->begin(&DaqCaliModule::section_Prepare, true))

ZEL_HIDDEN(147, int32_t, TDeviceCtrl_getBusSlot, (DeviceCtrlImpl* self), self->getBusSlot())

ZEL_FN(148, ErrorCode, TFirmwareCtrl_setLanguageType, (DaqCtrlBaseImpl* self, int32_t language),
       self->module<DaqFwModule>()->setLanguageType(language))

ZEL_FN(149, ErrorCode, TCalibrationCtrl_setLanguageType, (DaqCtrlBaseImpl* self, int32_t language),
       self->module<DaqCaliModule>()->setLanguageType(language))

ZEL_FN(150, double, TDeviceCtrl_getSignalNoiseFilterBlockTime, (DeviceCtrlImpl* self),
       readValue<Result>(self->module(), CFG_DeviceSignalOverallNoiseFilterBlockTime))
ZEL_FN(151, ErrorCode, TDeviceCtrl_setSignalNoiseFilterBlockTime, (DeviceCtrlImpl* self, double time),
       writeValue(self->module(), CFG_DeviceSignalOverallNoiseFilterBlockTime, time))
