// Analog input.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, int32_t, TCjcSetting_getChannel, (CjcSettingImpl* self), self->value<Result>(CFG_CjcChannel, -1))
ZEL_FN(1, ErrorCode, TCjcSetting_setChannel, (CjcSettingImpl* self, int32_t channel),
       self->setValue(CFG_CjcChannel, channel, WhenSelected | WhenNotRunning))
ZEL_FN(2, double, TCjcSetting_getValue, (CjcSettingImpl* self), self->value<Result>(CFG_CjcValue))
ZEL_FN(3, ErrorCode, TCjcSetting_setValue, (CjcSettingImpl* self, double value),
       self->setValue(CFG_CjcValue, value, WhenSelected))
ZEL_FN(4, double, TCjcSetting_getUpdateFreq, (CjcSettingImpl* self),
       self->value<Result>(CFG_CjcUpdateFrequency))
ZEL_FN(5, ErrorCode, TCjcSetting_setUpdateFreq, (CjcSettingImpl* self, double frequency),
       self->setValue(CFG_CjcUpdateFrequency, frequency, WhenSelected))

ZEL_FN(6, int32_t, TAiChannel_getChannel, (AiChannelImpl* self), int32_t(self->tag))
ZEL_FN(7, ValueRange, TAiChannel_getValueRange, (AiChannelImpl* self),
       self->element<Result>(CFG_VrgTypeOfChannels))
ZEL_FN(8, ErrorCode, TAiChannel_setValueRange, (AiChannelImpl* self, ValueRange range),
       self->setValueRange(range))
ZEL_FN(9, AiSignalType, TAiChannel_getSignalType, (AiChannelImpl* self),
       self->element<Result>(CFG_ConnectionTypeOfChannels))
ZEL_FN(10, ErrorCode, TAiChannel_setSignalType, (AiChannelImpl* self, AiSignalType type),
       self->setSignalType(type))
ZEL_FN(11, BurnoutRetType, TAiChannel_getBurnoutRetType, (AiChannelImpl* self),
       self->element<Result>(CFG_BurnDetectedReturnTypeOfChannels))
ZEL_FN(12, ErrorCode, TAiChannel_setBurnoutRetType, (AiChannelImpl* self, BurnoutRetType type),
       self->setElement(CFG_BurnDetectedReturnTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(13, double, TAiChannel_getBurnoutRetValue, (AiChannelImpl* self),
       self->element<Result>(CFG_BurnoutReturnValueOfChannels))
ZEL_FN(14, ErrorCode, TAiChannel_setBurnoutRetValue, (AiChannelImpl* self, double value),
       self->setElement(CFG_BurnoutReturnValueOfChannels, value, WhenSelected | WhenNotRunning))
ZEL_FN(15, FilterType, TAiChannel_getFilterType, (AiChannelImpl* self),
       self->element<Result>(CFG_FilterTypeOfChannels))
ZEL_FN(16, ErrorCode, TAiChannel_setFilterType, (AiChannelImpl* self, FilterType type),
       self->setElement(CFG_FilterTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(17, double, TAiChannel_getFilterCutoffFreq, (AiChannelImpl* self),
       self->element<Result>(CFG_FilterCutoffFreqOfChannels))
ZEL_FN(18, ErrorCode, TAiChannel_setFilterCutoffFreq, (AiChannelImpl* self, double frequency),
       self->setElement(CFG_FilterCutoffFreqOfChannels, frequency, WhenSelected | WhenNotRunning))
ZEL_FN(19, double, TAiChannel_getFilterCutoffFreq1, (AiChannelImpl* self),
       self->element<Result>(CFG_FilterCutoffFreq1OfChannels))
ZEL_FN(20, ErrorCode, TAiChannel_setFilterCutoffFreq1, (AiChannelImpl* self, double frequency),
       self->setElement(CFG_FilterCutoffFreq1OfChannels, frequency, WhenSelected | WhenNotRunning))
ZEL_FN(21, int32_t, TAiChannel_getLogicalNumber, (AiChannelImpl* self),
       self->element<Result>(CFG_OrderOfChannels, -1))

ZEL_FN(22, int32_t, TAiFeatures_getResolution, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(23, int32_t, TAiFeatures_getDataSize, (AiFeaturesImpl* self), self->value<Result>(CFG_FeatureDataSize))
ZEL_FN(24, int32_t, TAiFeatures_getDataMask, (AiFeaturesImpl* self), self->value<Result>(CFG_FeatureDataMask))
ZEL_FN(25, int32_t, TAiFeatures_getChannelCountMax, (AiFeaturesImpl* self), self->channelCount())
ZEL_FN(26, int32_t, TAiFeatures_getChannelType, (AiFeaturesImpl* self), self->getChannelType())
ZEL_FN(27, ZelFlag, TAiFeatures_getOverallValueRange, (AiFeaturesImpl* self),
       self->value<bool>(CFG_FeatureOverallVrgType))
ZEL_FN(28, XArray*, TAiFeatures_getValueRanges, (AiFeaturesImpl* self), self->list(CFG_FeatureVrgTypes))
ZEL_FN(29, XArray*, TAiFeatures_getBurnoutReturnTypes, (AiFeaturesImpl* self),
       self->list(CFG_FeatureBurnDetectedReturnTypes))
ZEL_FN(30, XArray*, TAiFeatures_getFilterTypes, (AiFeaturesImpl* self), self->list(CFG_FeatureFilterTypes))
ZEL_FN(31, ErrorCode, TAiFeatures_getFilterCutoffFreqRange, (AiFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureFilterCutoffFreqRange, required(range)))
ZEL_FN(32, ErrorCode, TAiFeatures_getFilterCutoffFreq1Range, (AiFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureFilterCutoffFreq1Range, required(range)))
ZEL_FN(33, ZelFlag, TAiFeatures_getThermoSupported, (AiFeaturesImpl* self), self->getThermoSupported())
ZEL_FN(34, XArray*, TAiFeatures_getCjcChannels, (AiFeaturesImpl* self), self->list(CFG_FeatureCjcChannels))
ZEL_FN(35, ZelFlag, TAiFeatures_getBufferedAiSupported, (AiFeaturesImpl* self),
       self->offers(CFG_FeatureConvertClockSources))
ZEL_FN(36, int32_t, TAiFeatures_getSamplingMethod, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureChannelScanMethod))
ZEL_FN(37, int32_t, TAiFeatures_getChannelStartBase, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureScanChannelStartBase, 1))
ZEL_FN(38, int32_t, TAiFeatures_getChannelCountBase, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureScanChannelCountBase, 1))
ZEL_FN(39, XArray*, TAiFeatures_getConvertClockSources, (AiFeaturesImpl* self),
       self->list(CFG_FeatureConvertClockSources))
ZEL_FN(40, ErrorCode, TAiFeatures_getConvertClockRange, (AiFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureConvertClockRateRange, required(range)))
ZEL_FN(41, ZelFlag, TAiFeatures_getBurstScanSupported, (AiFeaturesImpl* self),
       self->offers(CFG_FeatureScanClockSources))
ZEL_FN(42, XArray*, TAiFeatures_getScanClockSources, (AiFeaturesImpl* self),
       self->list(CFG_FeatureScanClockSources))
ZEL_FN(43, ErrorCode, TAiFeatures_getScanClockRange, (AiFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureScanClockRateRange, required(range)))
ZEL_FN(44, int32_t, TAiFeatures_getScanCountMax, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureScanCountMax))
ZEL_FN(45, ZelFlag, TAiFeatures_getRetriggerable, (AiFeaturesImpl* self),
       self->value<bool>(CFG_FeatureRetriggerable))
ZEL_FN(46, int32_t, TAiFeatures_getTriggerCount, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(47, XArray*, TAiFeatures_getTriggerActions, (AiFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).actions))
ZEL_FN(48, ErrorCode, TAiFeatures_getTriggerDelayRange, (AiFeaturesImpl* self, int32_t trigger,
       MathInterval* range),
       self->range(findTrigger(kAnalogTriggers, trigger).delayRange, required(range)))
ZEL_FN(49, XArray*, TAiFeatures_getTriggerSources, (AiFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).sources))
ZEL_FN(50, int32_t, TAiFeatures_getTriggerSourceVrg, (AiFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kAnalogTriggers, trigger).sourceValueRange))
ZEL_FN(51, double, TAiFeatures_getTriggerHysteresisIndexMax, (AiFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kAnalogTriggers, trigger).hysteresisMax))
ZEL_FN(52, int32_t, TAiFeatures_getTriggerHysteresisIndexStep, (AiFeaturesImpl* self, int32_t trigger),
       self->value<Result>(findTrigger(kAnalogTriggers, trigger).hysteresisStep))

ZEL_FN(53, ErrorCode, TAiChannel_getScaleTable, (AiChannelImpl* self, int32_t* size, MapFuncPiece* pieces),
       self->getScaleTable(required(size), pieces))
ZEL_FN(54, ErrorCode, TAiChannel_setScaleTable, (AiChannelImpl* self, int32_t size, MapFuncPiece* pieces),
       self->setScaleTable(countOf(size), pieces))
ZEL_EMPTY(55)
ZEL_EMPTY(56)
ZEL_EMPTY(57)

ZEL_FN(58, AiFeaturesImpl*, TAiCtrlBase_getFeatures, (DaqCtrlBaseImpl* self),
       &self->as<AiCtrlBaseImpl>().m_features)
ZEL_FN(59, XArray*, TAiCtrlBase_getChannels, (DaqCtrlBaseImpl* self), &self->as<AiCtrlBaseImpl>().m_channels)
ZEL_FN(60, int32_t, TAiCtrlBase_getChannelCount, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_ChannelCount))

ZEL_FN(61, ErrorCode, TInstantAiCtrl_ReadAny, (DaqCtrlBaseImpl* self, int32_t start, int32_t count,
       void* raw, double* scaled),
       self->module<DaqAiModule>()->ReadSamples(uint32_t(start), countOf(count), raw, scaled))
ZEL_FN(62, CjcSettingImpl*, TInstantAiCtrl_getCjc, (DaqCtrlBaseImpl* self),
       self->as<InstantAiCtrlImpl>().getCjc())
ZEL_FN(63, double, TInstantAiCtrl_getAutoConvertClockRate, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_SaiAutoConvertClockRate))
ZEL_FN(64, ErrorCode, TInstantAiCtrl_setAutoConvertClockRate, (DaqCtrlBaseImpl* self, double rate),
       writeValue(self->module(), CFG_SaiAutoConvertClockRate, rate))
ZEL_FN(65, int32_t, TInstantAiCtrl_getAutoConvertChannelStart, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_SaiAutoConvertChannelStart))
ZEL_FN(66, ErrorCode, TInstantAiCtrl_setAutoConvertChannelStart, (DaqCtrlBaseImpl* self, int32_t start),
       writeValue(self->module(), CFG_SaiAutoConvertChannelStart, start))
ZEL_FN(67, int32_t, TInstantAiCtrl_getAutoConvertChannelCount, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_SaiAutoConvertChannelCount))
ZEL_FN(68, ErrorCode, TInstantAiCtrl_setAutoConvertChannelCount, (DaqCtrlBaseImpl* self, int32_t count),
       writeValue(self->module(), CFG_SaiAutoConvertChannelCount, count))

ZEL_FN(69, ErrorCode, TBufferedAiCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BufferedAiCtrlImpl>().Prepare())
ZEL_FN(70, ErrorCode, TBufferedAiCtrl_RunOnce, (DaqCtrlBaseImpl* self),
       self->as<BufferedAiCtrlImpl>().RunOnce())
ZEL_FN(71, ErrorCode, TBufferedAiCtrl_Start, (DaqCtrlBaseImpl* self), self->as<BufferedAiCtrlImpl>().Start())
ZEL_FN(72, ErrorCode, TBufferedAiCtrl_Stop, (DaqCtrlBaseImpl* self), self->as<BufferedAiCtrlImpl>().Stop())
ZEL_FN(73, void, TBufferedAiCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BufferedAiCtrlImpl>().Release())
ZEL_FN(74, ErrorCode, TBufferedAiCtrl_GetBufferStatus, (DaqCtrlBaseImpl* self, int32_t* count,
       int32_t* offset),
       self->as<BufferedAiCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(75, ErrorCode, TBufferedAiCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t elementSize,
       int32_t count, void* data),
       self->as<BufferedAiCtrlImpl>().GetData(elementSize, countOf(count, data), data))
ZEL_FN(76, void*, TBufferedAiCtrl_getBuffer, (DaqCtrlBaseImpl* self), self->as<BufferedAiCtrlImpl>().buffer())
ZEL_FN(77, int32_t, TBufferedAiCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BufferedAiCtrlImpl>().getBufferCapacity())
ZEL_FN(78, ScanChannelImpl*, TBufferedAiCtrl_getScanChannel, (DaqCtrlBaseImpl* self),
       &self->as<BufferedAiCtrlImpl>().m_scanChannel)
ZEL_FN(79, ConvertClockImpl*, TBufferedAiCtrl_getConvertClock, (DaqCtrlBaseImpl* self),
       &self->as<BufferedAiCtrlImpl>().m_convertClock)
ZEL_FN(80, ScanClockImpl*, TBufferedAiCtrl_getScanClock, (DaqCtrlBaseImpl* self),
       isOffered(self->module(),
        CFG_FeatureScanClockSources) ? &self->as<BufferedAiCtrlImpl>().m_scanClock : nullptr)
ZEL_FN(81, TriggerImpl*, TBufferedAiCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BufferedAiCtrlImpl>().trigger(index))
ZEL_FN(82, ZelFlag, TBufferedAiCtrl_getStreaming, (DaqCtrlBaseImpl* self),
       self->as<BufferedAiCtrlImpl>().isStreaming())
ZEL_FN(83, ErrorCode, TBufferedAiCtrl_setStreaming, (DaqCtrlBaseImpl* self, uint8_t streaming),
       self->as<BufferedAiCtrlImpl>().setStreaming(streaming))

ZEL_FN(84, ErrorCode, TWaveformAiCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<WaveformAiCtrlImpl>().Prepare())
ZEL_FN(85, ErrorCode, TWaveformAiCtrl_Start, (DaqCtrlBaseImpl* self), self->as<WaveformAiCtrlImpl>().Start())
ZEL_FN(86, ErrorCode, TWaveformAiCtrl_Stop, (DaqCtrlBaseImpl* self), self->as<WaveformAiCtrlImpl>().Stop())
ZEL_FN(87, void, TWaveformAiCtrl_Release, (DaqCtrlBaseImpl* self), self->as<WaveformAiCtrlImpl>().Release())
ZEL_FN(88, ErrorCode, TWaveformAiCtrl_GetBufferStatus, (DaqCtrlBaseImpl* self, int32_t* count,
       int32_t* offset),
       self->as<WaveformAiCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(89, ErrorCode, TWaveformAiCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t elementSize,
       int32_t count, void* data, int32_t timeout, int32_t* returned, double* startTime, int32_t* markCount,
       DataMark* marks),
       self->as<WaveformAiCtrlImpl>().GetData(elementSize, count, data, timeout, returned, startTime,
        markCount, marks))
ZEL_FN(90, void*, TWaveformAiCtrl_getBuffer, (DaqCtrlBaseImpl* self), self->as<WaveformAiCtrlImpl>().buffer())
ZEL_FN(91, int32_t, TWaveformAiCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<WaveformAiCtrlImpl>().capacity())
ZEL_FN(92, ConversionImpl*, TWaveformAiCtrl_getConversion, (DaqCtrlBaseImpl* self),
       &self->as<WaveformAiCtrlImpl>().m_conversion)
ZEL_FN(93, RecordImpl*, TWaveformAiCtrl_getRecord, (DaqCtrlBaseImpl* self),
       &self->as<WaveformAiCtrlImpl>().m_record)
ZEL_FN(94, TriggerImpl*, TWaveformAiCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<WaveformAiCtrlImpl>().trigger(index))

ZEL_FN(95, CouplingType, TAiChannel_getCouplingType, (AiChannelImpl* self),
       self->element<Result>(CFG_CouplingTypeOfChannels))
ZEL_FN(96, ErrorCode, TAiChannel_setCouplingType, (AiChannelImpl* self, CouplingType type),
       self->setElement(CFG_CouplingTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(97, IepeType, TAiChannel_getIepeType, (AiChannelImpl* self),
       self->element<Result>(CFG_IepeTypeOfChannels))
ZEL_FN(98, ErrorCode, TAiChannel_setIepeType, (AiChannelImpl* self, IepeType type),
       self->setElement(CFG_IepeTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(99, ImpedanceType, TAiChannel_getImpedanceType, (AiChannelImpl* self),
       self->element<Result>(CFG_ImpedanceTypeOfChannels))
ZEL_FN(100, ErrorCode, TAiChannel_setImpedanceType, (AiChannelImpl* self, ImpedanceType type),
       self->setElement(CFG_ImpedanceTypeOfChannels, type, WhenSelected | WhenNotRunning))

ZEL_FN(101, XArray*, TAiFeatures_getCouplingTypes, (AiFeaturesImpl* self),
       self->list(CFG_FeatureCouplingTypes))
ZEL_FN(102, XArray*, TAiFeatures_getIepeTypes, (AiFeaturesImpl* self), self->list(CFG_FeatureIepeTypes))
ZEL_FN(103, XArray*, TAiFeatures_getImpedanceTypes, (AiFeaturesImpl* self),
       self->list(CFG_FeatureImpedanceTypes))
ZEL_FN(104, XArray*, TAiFeatures_getTriggerFilterTypes, (AiFeaturesImpl* self, uint32_t /*trigger*/),
       self->list(CFG_FeatureTriggerFilterTypes))
ZEL_FN(105, ErrorCode, TAiFeatures_getTriggerFilterCutoffFreqRange, (AiFeaturesImpl* self,
       uint32_t /*trigger*/, MathInterval* range),
       self->range(CFG_FeatureTriggerFilterCutoffFreqRange, required(range)))
ZEL_FN(106, XArray*, TAiFeatures_getConnectionTypes, (AiFeaturesImpl* self),
       self->list(CFG_FeatureConnectionTypes))
ZEL_FN(107, ZelFlag, TAiFeatures_getOverallConnection, (AiFeaturesImpl* self),
       self->value<bool>(CFG_FeatureOverallConnection))
ZEL_FN(108, double, TAiFeatures_getTimestampResolution, (AiFeaturesImpl* self),
       self->value<Result>(CFG_FeatureTimestampResolution))

ZEL_FN(109, ErrorCode, TAiChannel_getSensorDescription, (AiChannelImpl* self, int32_t* length, wchar_t* text),
       readTextEntry(self->module(), CFG_SensorDescriptionOfChannels, self->tag, required(length), text))
ZEL_FN(110, ErrorCode, TAiChannel_setSensorDescription, (AiChannelImpl* self, int32_t /*length*/,
       const wchar_t* text),
       self->setSensorDescription(text))

ZEL_HIDDEN(111, ErrorCode, TAiCtrlBase_runSensorCalibration, (DaqCtrlBaseImpl* self, int32_t channel,
       const CalibrationData* data),
       self->module<DaqAiModule>()->RunSensorCalibration(channel, data))

ZEL_FN(112, XArray*, TAiFeatures_getMeasureTypes, (AiFeaturesImpl* self), self->list(CFG_FeatureMeasureTypes))
ZEL_FN(113, XArray*, TAiFeatures_getBridgeResistances, (AiFeaturesImpl* self),
       self->list(CFG_FeatureBridgeResistances))
ZEL_FN(114, ErrorCode, TAiFeatures_getExcitingVoltageRange, (AiFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureExcitingVoltageRange, required(range)))

ZEL_FN(115, double, TAiChannel_getBurnShortRetValue, (AiChannelImpl* self),
       self->element<Result>(CFG_BurnShortReturnValueOfChannels))
ZEL_FN(116, ErrorCode, TAiChannel_setBurnShortRetValue, (AiChannelImpl* self, double value),
       self->setElement(CFG_BurnShortReturnValueOfChannels, value, WhenSelected | WhenNotRunning))
