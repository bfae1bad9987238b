// Digital input and output.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, int32_t, TDioPort_getPort, (DioPortImpl* self), int32_t(self->tag))
ZEL_FN(1, DioPortDir, TDioPort_getDirection, (DioPortImpl* self), self->direction())
ZEL_FN(2, ErrorCode, TDioPort_setDirection, (DioPortImpl* self, DioPortDir direction),
       self->setDirection(direction))
ZEL_FN(3, uint8_t, TDioPort_getDiInversePort, (DioPortImpl* self), self->inputSetting(CFG_DiInversePorts))
ZEL_FN(4, ErrorCode, TDioPort_setDiInversePort, (DioPortImpl* self, uint8_t value),
       self->setInputSetting(CFG_DiInversePorts, value))
ZEL_EMPTY(5)
ZEL_EMPTY(6)

ZEL_FN(7, int32_t, TDiintChannel_getChannel, (DiintChannelImpl* self), int32_t(self->tag))
ZEL_FN(8, ZelFlag, TDiintChannel_getEnabled, (DiintChannelImpl* self), self->isEnabled())
ZEL_FN(9, ErrorCode, TDiintChannel_setEnabled, (DiintChannelImpl* self, uint8_t enabled),
       self->setEnabled(enabled))
ZEL_FN(10, ZelFlag, TDiintChannel_getGated, (DiintChannelImpl* self),
       self->byteElement(CFG_DiintGateEnabledChannels) != 0)
ZEL_FN(11, ErrorCode, TDiintChannel_setGated, (DiintChannelImpl* self, uint8_t gated),
       self->setByteElement(CFG_DiintGateEnabledChannels, gated != 0, WhenSelected))
ZEL_FN(12, ActiveSignal, TDiintChannel_getTrigEdge, (DiintChannelImpl* self),
       Result(self->byteElement(CFG_DiintTriggerEdgeOfChannels)))
ZEL_FN(13, ErrorCode, TDiintChannel_setTrigEdge, (DiintChannelImpl* self, ActiveSignal edge),
       self->setByteElement(CFG_DiintTriggerEdgeOfChannels, uint8_t(edge), WhenSelected))

ZEL_FN(14, int32_t, TDiCosintPort_getPort, (DiCosintPortImpl* self), int32_t(self->tag))
ZEL_FN(15, uint8_t, TDiCosintPort_getMask, (DiCosintPortImpl* self), self->mask(CFG_DiCosintEnabledChannels))
ZEL_FN(16, ErrorCode, TDiCosintPort_setMask, (DiCosintPortImpl* self, uint8_t mask),
       self->setMask(CFG_DiCosintEnabledChannels, mask))

ZEL_FN(17, int32_t, TDiPmintPort_getPort, (DiPmintPortImpl* self), int32_t(self->tag))
ZEL_FN(18, uint8_t, TDiPmintPort_getMask, (DiPmintPortImpl* self), self->mask(CFG_DiPmintEnabledChannels))
ZEL_FN(19, ErrorCode, TDiPmintPort_setMask, (DiPmintPortImpl* self, uint8_t mask),
       self->setMask(CFG_DiPmintEnabledChannels, mask))
ZEL_FN(20, uint8_t, TDiPmintPort_getPattern, (DiPmintPortImpl* self),
       self->byteElement(CFG_DiPmintValueOfPorts))
ZEL_FN(21, ErrorCode, TDiPmintPort_setPattern, (DiPmintPortImpl* self, uint8_t pattern),
       self->setByteElement(CFG_DiPmintValueOfPorts, pattern, WhenSelected))

ZEL_FN(22, ZelFlag, TDioFeatures_getPortProgrammable, (DioFeaturesImpl* self), self->isProgrammable())
ZEL_FN(23, int32_t, TDioFeatures_getChannelCountMax, (DioFeaturesImpl* self), self->channelCountMax())
ZEL_FN(24, int32_t, TDioFeatures_getPortCount, (DioFeaturesImpl* self), self->portCount())
ZEL_FN(25, XArray*, TDioFeatures_getPortsType, (DioFeaturesImpl* self), self->byteList(CFG_FeaturePortsType))
ZEL_FN(26, ZelFlag, TDioFeatures_getDiSupported, (DioFeaturesImpl* self), self->supports(hasInputs))
ZEL_FN(27, ZelFlag, TDioFeatures_getDoSupported, (DioFeaturesImpl* self), self->supports(hasOutputs))
ZEL_FN(28, XArray*, TDioFeatures_getDiDataMask, (DioFeaturesImpl* self),
       self->byteList(CFG_DiDataMaskOfPorts))
ZEL_FN(29, ZelFlag, TDioFeatures_getDiNoiseFilterSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(30, XArray*, TDioFeatures_getDiNoiseFilterOfChannels, (DioFeaturesImpl* self),
       self->byteList(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(31, ErrorCode, TDioFeatures_getDiNoiseFilterBlockTimeRange, (DioFeaturesImpl* self,
       MathInterval* range),
       self->range(CFG_FeatureNoiseFilterBlockTimeRange, required(range)))
ZEL_FN(32, ZelFlag, TDioFeatures_getDiintSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDiintOfChannels))
ZEL_FN(33, ZelFlag, TDioFeatures_getDiintGateSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDiintGateOfChannels))
ZEL_FN(34, ZelFlag, TDioFeatures_getDiCosintSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDiCosintOfChannels))
ZEL_FN(35, ZelFlag, TDioFeatures_getDiPmintSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDiPmintOfChannels))
ZEL_FN(36, XArray*, TDioFeatures_getDiintTriggerEdges, (DioFeaturesImpl* self),
       self->widenedList(CFG_FeatureDiintTriggerEdges))
ZEL_FN(37, XArray*, TDioFeatures_getDiintOfChannels, (DioFeaturesImpl* self),
       self->byteList(CFG_FeatureDiintOfChannels))
ZEL_FN(38, XArray*, TDioFeatures_getDiintGateOfChannels, (DioFeaturesImpl* self),
       self->byteList(CFG_FeatureDiintGateOfChannels))
ZEL_FN(39, XArray*, TDioFeatures_getDiCosintOfPorts, (DioFeaturesImpl* self),
       self->portMasks(CFG_FeatureDiCosintOfChannels))
ZEL_FN(40, XArray*, TDioFeatures_getDiPmintOfPorts, (DioFeaturesImpl* self),
       self->portMasks(CFG_FeatureDiPmintOfChannels))
ZEL_FN(41, XArray*, TDioFeatures_getDiSnapEventSources, (DioFeaturesImpl* self),
       self->list(CFG_FeatureDiSnapEventSources))
ZEL_FN(42, XArray*, TDioFeatures_getDoDataMask, (DioFeaturesImpl* self),
       self->byteList(CFG_DoDataMaskOfPorts))
ZEL_FN(43, XArray*, TDioFeatures_getDoFreezeSignalSources, (DioFeaturesImpl* self),
       self->list(CFG_FeatureDoFreezeSignalSources))
ZEL_FN(44, ErrorCode, TDioFeatures_getDoReflectWdtFeedIntervalRange, (DioFeaturesImpl* self,
       MathInterval* range),
       self->range(CFG_FeatureDoReflectWdtFeedIntervalRange, required(range)))

ZEL_FN(45, DioFeaturesImpl*, TDioCtrlBase_getFeatures, (DaqCtrlBaseImpl* self),
       &self->as<DioCtrlBaseImpl>().m_features)
ZEL_FN(46, int32_t, TDioCtrlBase_getPortCount, (DaqCtrlBaseImpl* self),
       self->as<DioCtrlBaseImpl>().m_features.portCount())
ZEL_FN(47, XArray*, TDioCtrlBase_getPorts, (DaqCtrlBaseImpl* self),
       self->isSelected() ? &self->as<DioCtrlBaseImpl>().m_ports : nullptr)

ZEL_FN(48, ErrorCode, TInstantDiCtrl_ReadAny, (DaqCtrlBaseImpl* self, int32_t start, int32_t count,
       uint8_t* data),
       self->module<DaqDioModule>()->DiReadPort(uint32_t(start), countOf(count, data), data))
ZEL_FN(49, ErrorCode, TInstantDiCtrl_ReadBit, (DaqCtrlBaseImpl* self, int32_t port, int32_t bit,
       uint8_t* value),
       self->as<DioCtrlBaseImpl>().readBit(&DaqDioModule::DiReadBit, port, bit, required(value)))
ZEL_FN(50, ErrorCode, TInstantDiCtrl_SnapStart, (DaqCtrlBaseImpl* self),
       self->as<InstantDiCtrlImpl>().SnapStart())
ZEL_FN(51, ErrorCode, TInstantDiCtrl_SnapStop, (DaqCtrlBaseImpl* self),
       self->as<InstantDiCtrlImpl>().SnapStop())
ZEL_FN(52, double, TInstantDiCtrl_getNoiseFilterBlockTime, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_NoiseFilterOverallBlockTime))
ZEL_FN(53, ErrorCode, TInstantDiCtrl_setNoiseFilterBlockTime, (DaqCtrlBaseImpl* self, double time),
       writeValue(self->module(), CFG_NoiseFilterOverallBlockTime, time))
ZEL_FN(54, XArray*, TInstantDiCtrl_getNoiseFilter, (DaqCtrlBaseImpl* self),
       isOffered(self->module(), CFG_FeatureNoiseFilterOfChannels)
           ? &self->as<InstantDiCtrlImpl>().m_noiseFilter : nullptr)
ZEL_FN(55, XArray*, TInstantDiCtrl_getDiintChannels, (DaqCtrlBaseImpl* self),
       isOffered(self->module(), CFG_FeatureDiintOfChannels)
           ? &self->as<InstantDiCtrlImpl>().m_interruptChannels : nullptr)
ZEL_FN(56, XArray*, TInstantDiCtrl_getDiCosintPorts, (DaqCtrlBaseImpl* self),
       isOffered(self->module(), CFG_FeatureDiCosintOfChannels)
           ? &self->as<InstantDiCtrlImpl>().m_changePorts : nullptr)
ZEL_FN(57, XArray*, TInstantDiCtrl_getDiPmintPorts, (DaqCtrlBaseImpl* self),
       isOffered(self->module(), CFG_FeatureDiPmintOfChannels)
           ? &self->as<InstantDiCtrlImpl>().m_patternPorts : nullptr)

ZEL_FN(58, ErrorCode, TInstantDoCtrl_WriteAny, (DaqCtrlBaseImpl* self, int32_t start, int32_t count,
       uint8_t* data),
       self->module<DaqDioModule>()->DoWritePort(uint32_t(start), countOf(count, data), data))
ZEL_FN(59, ErrorCode, TInstantDoCtrl_ReadAny, (DaqCtrlBaseImpl* self, int32_t start, int32_t count,
       uint8_t* data),
       self->module<DaqDioModule>()->DoReadPort(uint32_t(start), countOf(count, data), data))
ZEL_FN(60, ErrorCode, TInstantDoCtrl_WriteBit, (DaqCtrlBaseImpl* self, int32_t port, int32_t bit,
       uint8_t value),
       uint32_t(bit) < kChannelsPerPort
           ? self->module<DaqDioModule>()->DoWriteBit(uint32_t(port), uint32_t(bit), value)
           : ErrorParamOutOfRange)
ZEL_FN(61, ErrorCode, TInstantDoCtrl_ReadBit, (DaqCtrlBaseImpl* self, int32_t port, int32_t bit,
       uint8_t* value),
       self->as<DioCtrlBaseImpl>().readBit(&DaqDioModule::DoReadBit, port, bit, required(value)))

ZEL_HIDDEN(62, XArray*, TDioFeatures_getDataMask, (DioFeaturesImpl* self), self->byteList(self->dataMask()))
ZEL_FN(63, int32_t, TDioFeatures_getDoPresetValueDepository, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDoInitialStateDepository))

ZEL_FN(64, uint8_t, TDioPort_getDoPresetValue, (DioPortImpl* self),
       self->byteElement(CFG_DoInitialStateOfPorts))
ZEL_FN(65, ErrorCode, TDioPort_setDoPresetValue, (DioPortImpl* self, uint8_t value),
       self->setByteElement(CFG_DoInitialStateOfPorts, value))

ZEL_FN(66, XArray*, TDioFeatures_getDoCircuitSelectableTypes, (DioFeaturesImpl* self),
       self->widenedList(CFG_FeatureDoCircuitSelectableTypes))

ZEL_FN(67, DoCircuitType, TDioPort_getDoCircuitType, (DioPortImpl* self),
       DoCircuitType(self->byteElement(CFG_DoCircuitTypeOfPorts)))
ZEL_FN(68, ErrorCode, TDioPort_setDoCircuitType, (DioPortImpl* self, DoCircuitType type),
       self->setByteElement(CFG_DoCircuitTypeOfPorts, uint8_t(type)))

ZEL_FN(69, ZelFlag, TDioFeatures_getBufferedDiSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDiConvertClockSources))
ZEL_FN(70, int32_t, TDioFeatures_getDiSamplingMethod, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDiPortScanMethod))
ZEL_FN(71, XArray*, TDioFeatures_getDiConvertClockSources, (DioFeaturesImpl* self),
       self->list(CFG_FeatureDiConvertClockSources))
ZEL_FN(72, ErrorCode, TDioFeatures_getDiConvertClockRange, (DioFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureDiConvertClockRateRange, required(range)))
ZEL_FN(73, ZelFlag, TDioFeatures_getDiRetriggerable, (DioFeaturesImpl* self),
       self->value<bool>(CFG_FeatureRetriggerable))
ZEL_FN(74, int32_t, TDioFeatures_getDiTriggerCount, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDiTriggersCount))
ZEL_FN(75, XArray*, TDioFeatures_getDiTriggerActions, (DioFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kDiTriggers, trigger).actions))
ZEL_FN(76, ErrorCode, TDioFeatures_getDiTriggerDelayRange, (DioFeaturesImpl* self, int32_t trigger,
       MathInterval* range),
       self->range(findTrigger(kDiTriggers, trigger).delayRange, required(range)))
ZEL_FN(77, XArray*, TDioFeatures_getDiTriggerSources, (DioFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kDiTriggers, trigger).sources))
ZEL_FN(78, int32_t, TDioFeatures_getDiTriggerSourceVrg, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDiTriggers, trigger).sourceValueRange))
ZEL_FN(79, double, TDioFeatures_getDiTriggerHysteresisIndexMax, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDiTriggers, trigger).hysteresisMax))
ZEL_FN(80, int32_t, TDioFeatures_getDiTriggerHysteresisIndexStep, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDiTriggers, trigger).hysteresisStep))

ZEL_FN(81, ErrorCode, TBufferedDiCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BufferedDiCtrlImpl>().Prepare())
ZEL_FN(82, ErrorCode, TBufferedDiCtrl_Start, (DaqCtrlBaseImpl* self), self->as<BufferedDiCtrlImpl>().Start())
ZEL_FN(83, ErrorCode, TBufferedDiCtrl_Stop, (DaqCtrlBaseImpl* self), self->as<BufferedDiCtrlImpl>().Stop())
ZEL_FN(84, void, TBufferedDiCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BufferedDiCtrlImpl>().Release())
ZEL_FN(85, ErrorCode, TBufferedDiCtrl_GetBufferStatus, (DaqCtrlBaseImpl* self, int32_t* count,
       int32_t* offset),
       self->as<BufferedDiCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(86, ErrorCode, TBufferedDiCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t count, uint8_t* data,
       int32_t timeout, int32_t* returned, double* startTime, int32_t* markCount, DataMark* marks),
       self->as<BufferedDiCtrlImpl>().GetData(count, data, timeout, returned, startTime, markCount,
        marks))
ZEL_FN(87, void*, TBufferedDiCtrl_getBuffer, (DaqCtrlBaseImpl* self), self->as<BufferedDiCtrlImpl>().buffer())
ZEL_FN(88, int32_t, TBufferedDiCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BufferedDiCtrlImpl>().capacity())
ZEL_FN(89, ScanPortImpl*, TBufferedDiCtrl_getScanPort, (DaqCtrlBaseImpl* self),
       &self->as<BufferedDiCtrlImpl>().m_scanPort)
ZEL_FN(90, ConvertClockImpl*, TBufferedDiCtrl_getConvertClock, (DaqCtrlBaseImpl* self),
       &self->as<BufferedDiCtrlImpl>().m_convertClock)
ZEL_FN(91, TriggerImpl*, TBufferedDiCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BufferedDiCtrlImpl>().trigger(index))

ZEL_FN(92, int32_t, TDioFeatures_getDataSize, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDataSize))
ZEL_FN(93, int32_t, TDioFeatures_getResolution, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(94, ZelFlag, TDioFeatures_getBufferedDoSupported, (DioFeaturesImpl* self),
       self->offers(CFG_FeatureDoConvertClockSources))
ZEL_FN(95, int32_t, TDioFeatures_getDoSamplingMethod, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDoPortScanMethod))
ZEL_FN(96, XArray*, TDioFeatures_getDoConvertClockSources, (DioFeaturesImpl* self),
       self->list(CFG_FeatureDoConvertClockSources))
ZEL_FN(97, ErrorCode, TDioFeatures_getDoConvertClockRange, (DioFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureDoConvertClockRateRange, required(range)))
ZEL_FN(98, ZelFlag, TDioFeatures_getDoRetriggerable, (DioFeaturesImpl* /*features*/), 0)
ZEL_FN(99, int32_t, TDioFeatures_getDoTriggerCount, (DioFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDoTriggersCount))
ZEL_FN(100, XArray*, TDioFeatures_getDoTriggerActions, (DioFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kDoTriggers, trigger).actions))
ZEL_FN(101, ErrorCode, TDioFeatures_getDoTriggerDelayRange, (DioFeaturesImpl* self, int32_t trigger,
       MathInterval* range),
       self->range(findTrigger(kDoTriggers, trigger).delayRange, required(range)))
ZEL_FN(102, XArray*, TDioFeatures_getDoTriggerSources, (DioFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kDoTriggers, trigger).sources))
ZEL_FN(103, int32_t, TDioFeatures_getDoTriggerSourceVrg, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDoTriggers, trigger).sourceValueRange))
ZEL_FN(104, double, TDioFeatures_getDoTriggerHysteresisIndexMax, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDoTriggers, trigger).hysteresisMax))
ZEL_FN(105, int32_t, TDioFeatures_getDoTriggerHysteresisIndexStep, (DioFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kDoTriggers, trigger).hysteresisStep))

ZEL_FN(106, ErrorCode, TBufferedDoCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BufferedDoCtrlImpl>().Prepare())
ZEL_FN(107, ErrorCode, TBufferedDoCtrl_RunOnce, (DaqCtrlBaseImpl* self),
       self->as<BufferedDoCtrlImpl>().RunOnce())
ZEL_FN(108, ErrorCode, TBufferedDoCtrl_Start, (DaqCtrlBaseImpl* self), self->as<BufferedDoCtrlImpl>().Start())
ZEL_FN(109, ErrorCode, TBufferedDoCtrl_Stop, (DaqCtrlBaseImpl* self, int32_t action),
       self->as<BufferedDoCtrlImpl>().Stop(action))
ZEL_FN(110, void, TBufferedDoCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BufferedDoCtrlImpl>().Release())
ZEL_FN(111, ErrorCode, TBufferedDoCtrl_GetBufferStatus, (DaqCtrlBaseImpl* self, int32_t* count,
       int32_t* offset),
       self->as<BufferedDoCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(112, ErrorCode, TBufferedDoCtrl_SetData, (DaqCtrlBaseImpl* self, int32_t count, uint8_t* data),
       self->as<BufferedDoCtrlImpl>().SetData(countOf(count, data), data))
ZEL_FN(113, void*, TBufferedDoCtrl_getBuffer, (DaqCtrlBaseImpl* self),
       self->as<BufferedDoCtrlImpl>().buffer())
ZEL_FN(114, int32_t, TBufferedDoCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BufferedDoCtrlImpl>().capacity())
ZEL_FN(115, ScanPortImpl*, TBufferedDoCtrl_getScanPort, (DaqCtrlBaseImpl* self),
       &self->as<BufferedDoCtrlImpl>().m_scanPort)
ZEL_FN(116, ConvertClockImpl*, TBufferedDoCtrl_getConvertClock, (DaqCtrlBaseImpl* self),
       &self->as<BufferedDoCtrlImpl>().m_convertClock)
ZEL_FN(117, TriggerImpl*, TBufferedDoCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BufferedDoCtrlImpl>().trigger(index))
ZEL_EMPTY(118)
ZEL_EMPTY(119)
ZEL_EMPTY(120)

ZEL_FN(121, int32_t, TScanPort_getPortStart, (ScanPortImpl* self), self->value<Result>(self->ids.start))
ZEL_FN(122, ErrorCode, TScanPort_setPortStart, (ScanPortImpl* self, int32_t start),
       self->setValue(self->ids.start, start, kSettingRules))
ZEL_FN(123, int32_t, TScanPort_getPortCount, (ScanPortImpl* self), self->value<Result>(self->ids.count))
ZEL_FN(124, ErrorCode, TScanPort_setPortCount, (ScanPortImpl* self, int32_t count),
       self->setValue(self->ids.count, count, kSettingRules))
ZEL_FN(125, ErrorCode, TScanPort_getPortMap, (ScanPortImpl* self, int32_t count, int8_t* map),
       self->map(self->ids.map, countOf(count), map))
ZEL_FN(126, ErrorCode, TScanPort_setPortMap, (ScanPortImpl* self, int32_t count, const int8_t* map),
       self->setMap(self->ids.map, countOf(count), map))
ZEL_FN(127, int32_t, TScanPort_getSectionLength, (ScanPortImpl* self),
       self->value<Result>(self->ids.sectionLength))
ZEL_FN(128, ErrorCode, TScanPort_setSectionLength, (ScanPortImpl* self, int32_t length),
       self->setValue(self->ids.sectionLength, length, kSettingRules))
ZEL_FN(129, int32_t, TScanPort_getSectionCount, (ScanPortImpl* self),
       self->value<Result>(self->ids.sectionCount))
ZEL_FN(130, ErrorCode, TScanPort_setSectionCount, (ScanPortImpl* self, int32_t count),
       self->setValue(self->ids.sectionCount, count, kSettingRules))
ZEL_FN(131, int32_t, TScanPort_getCycles, (ScanPortImpl* self), self->value<Result>(self->ids.cycles, 1))
ZEL_FN(132, ErrorCode, TScanPort_setCycles, (ScanPortImpl* self, int32_t cycles),
       self->setValue(self->ids.cycles, cycles, kSettingRules))

ZEL_FN(133, uint8_t, TDioPort_getDiOpenState, (DioPortImpl* self),
       self->inputSetting(CFG_DiOpenStatesOfPorts))
ZEL_FN(134, ErrorCode, TDioPort_setDiOpenState, (DioPortImpl* self, uint8_t value),
       self->setInputSetting(CFG_DiOpenStatesOfPorts, value))
