// Analog input.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, int32_t, TCjcSetting_getChannel, (CjcSettingImpl* setting),
       setting->value<Result>(CFG_CjcChannel, -1))
ZEL_FN(1, ErrorCode, TCjcSetting_setChannel, (CjcSettingImpl* setting, int32_t channel),
       setting->setValue(CFG_CjcChannel, channel, WhenSelected | WhenNotRunning))
ZEL_FN(2, double, TCjcSetting_getValue, (CjcSettingImpl* setting), setting->value<Result>(CFG_CjcValue))
ZEL_FN(3, ErrorCode, TCjcSetting_setValue, (CjcSettingImpl* setting, double value),
       setting->setValue(CFG_CjcValue, value, WhenSelected))
ZEL_FN(4, double, TCjcSetting_getUpdateFreq, (CjcSettingImpl* setting),
       setting->value<Result>(CFG_CjcUpdateFrequency))
ZEL_FN(5, ErrorCode, TCjcSetting_setUpdateFreq, (CjcSettingImpl* setting, double frequency),
       setting->setValue(CFG_CjcUpdateFrequency, frequency, WhenSelected))

ZEL_FN(6, int32_t, TAiChannel_getChannel, (AiChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(7, ValueRange, TAiChannel_getValueRange, (AiChannelImpl* channel),
       channel->element<Result>(CFG_VrgTypeOfChannels))
ZEL_FN(8, ErrorCode, TAiChannel_setValueRange, (AiChannelImpl* channel, ValueRange range),
       channel->setValueRange(range))
ZEL_FN(9, AiSignalType, TAiChannel_getSignalType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_ConnectionTypeOfChannels))
ZEL_FN(10, ErrorCode, TAiChannel_setSignalType, (AiChannelImpl* channel, AiSignalType type),
       channel->setSignalType(type))
ZEL_FN(11, BurnoutRetType, TAiChannel_getBurnoutRetType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_BurnDetectedReturnTypeOfChannels))
ZEL_FN(12, ErrorCode, TAiChannel_setBurnoutRetType, (AiChannelImpl* channel, BurnoutRetType type),
       channel->setElement(CFG_BurnDetectedReturnTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(13, double, TAiChannel_getBurnoutRetValue, (AiChannelImpl* channel),
       channel->element<Result>(CFG_BurnoutReturnValueOfChannels))
ZEL_FN(14, ErrorCode, TAiChannel_setBurnoutRetValue, (AiChannelImpl* channel, double value),
       channel->setElement(CFG_BurnoutReturnValueOfChannels, value, WhenSelected | WhenNotRunning))
ZEL_FN(15, FilterType, TAiChannel_getFilterType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_FilterTypeOfChannels))
ZEL_FN(16, ErrorCode, TAiChannel_setFilterType, (AiChannelImpl* channel, FilterType type),
       channel->setElement(CFG_FilterTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(17, double, TAiChannel_getFilterCutoffFreq, (AiChannelImpl* channel),
       channel->element<Result>(CFG_FilterCutoffFreqOfChannels))
ZEL_FN(18, ErrorCode, TAiChannel_setFilterCutoffFreq, (AiChannelImpl* channel, double frequency),
       channel->setElement(CFG_FilterCutoffFreqOfChannels, frequency, WhenSelected | WhenNotRunning))
ZEL_FN(19, double, TAiChannel_getFilterCutoffFreq1, (AiChannelImpl* channel),
       channel->element<Result>(CFG_FilterCutoffFreq1OfChannels))
ZEL_FN(20, ErrorCode, TAiChannel_setFilterCutoffFreq1, (AiChannelImpl* channel, double frequency),
       channel->setElement(CFG_FilterCutoffFreq1OfChannels, frequency, WhenSelected | WhenNotRunning))
ZEL_FN(21, int32_t, TAiChannel_getLogicalNumber, (AiChannelImpl* channel),
       channel->element<Result>(CFG_OrderOfChannels, -1))

ZEL_FN(22, int32_t, TAiFeatures_getResolution, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(23, int32_t, TAiFeatures_getDataSize, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureDataSize))
ZEL_FN(24, int32_t, TAiFeatures_getDataMask, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureDataMask))
ZEL_FN(25, int32_t, TAiFeatures_getChannelCountMax, (AiFeaturesImpl* features), features->channelCount())
ZEL_FN(26, int32_t, TAiFeatures_getChannelType, (AiFeaturesImpl* features),
       features->getChannelType())
ZEL_FN(27, ZelFlag, TAiFeatures_getOverallValueRange, (AiFeaturesImpl* features),
       features->value<bool>(CFG_FeatureOverallVrgType))
ZEL_FN(28, XArray*, TAiFeatures_getValueRanges, (AiFeaturesImpl* features),
       features->list(CFG_FeatureVrgTypes))
ZEL_FN(29, XArray*, TAiFeatures_getBurnoutReturnTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureBurnDetectedReturnTypes))
ZEL_FN(30, XArray*, TAiFeatures_getFilterTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureFilterTypes))
ZEL_FN(31, ErrorCode, TAiFeatures_getFilterCutoffFreqRange, (AiFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureFilterCutoffFreqRange, required(range)))
ZEL_FN(32, ErrorCode, TAiFeatures_getFilterCutoffFreq1Range, (AiFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureFilterCutoffFreq1Range, required(range)))
ZEL_FN(33, ZelFlag, TAiFeatures_getThermoSupported, (AiFeaturesImpl* features),
       features->getThermoSupported())
ZEL_FN(34, XArray*, TAiFeatures_getCjcChannels, (AiFeaturesImpl* features),
       features->list(CFG_FeatureCjcChannels))
ZEL_FN(35, ZelFlag, TAiFeatures_getBufferedAiSupported, (AiFeaturesImpl* features),
       features->offers(CFG_FeatureConvertClockSources))
ZEL_FN(36, int32_t, TAiFeatures_getSamplingMethod, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureChannelScanMethod))
ZEL_FN(37, int32_t, TAiFeatures_getChannelStartBase, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureScanChannelStartBase, 1))
ZEL_FN(38, int32_t, TAiFeatures_getChannelCountBase, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureScanChannelCountBase, 1))
ZEL_FN(39, XArray*, TAiFeatures_getConvertClockSources, (AiFeaturesImpl* features),
       features->list(CFG_FeatureConvertClockSources))
ZEL_FN(40, ErrorCode, TAiFeatures_getConvertClockRange, (AiFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureConvertClockRateRange, required(range)))
ZEL_FN(41, ZelFlag, TAiFeatures_getBurstScanSupported, (AiFeaturesImpl* features),
       features->offers(CFG_FeatureScanClockSources))
ZEL_FN(42, XArray*, TAiFeatures_getScanClockSources, (AiFeaturesImpl* features),
       features->list(CFG_FeatureScanClockSources))
ZEL_FN(43, ErrorCode, TAiFeatures_getScanClockRange, (AiFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureScanClockRateRange, required(range)))
ZEL_FN(44, int32_t, TAiFeatures_getScanCountMax, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureScanCountMax))
ZEL_FN(45, ZelFlag, TAiFeatures_getRetriggerable, (AiFeaturesImpl* features),
       features->value<bool>(CFG_FeatureRetriggerable))
ZEL_FN(46, int32_t, TAiFeatures_getTriggerCount, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(47, XArray*, TAiFeatures_getTriggerActions, (AiFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).actions))
ZEL_FN(48, ErrorCode, TAiFeatures_getTriggerDelayRange, (AiFeaturesImpl* features, int32_t trigger,
       MathInterval* range),
       features->range(analogTrigger(trigger).delayRange, required(range)))
ZEL_FN(49, XArray*, TAiFeatures_getTriggerSources, (AiFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).sources))
ZEL_FN(50, int32_t, TAiFeatures_getTriggerSourceVrg, (AiFeaturesImpl* features, int32_t trigger),
       features->value<Result>(analogTrigger(trigger).sourceValueRange))
ZEL_FN(51, double, TAiFeatures_getTriggerHysteresisIndexMax, (AiFeaturesImpl* features, int32_t trigger),
       features->value<Result>(analogTrigger(trigger).hysteresisMax))
ZEL_FN(52, int32_t, TAiFeatures_getTriggerHysteresisIndexStep, (AiFeaturesImpl* features, int32_t trigger),
       features->value<Result>(analogTrigger(trigger).hysteresisStep))

ZEL_FN(53, ErrorCode, TAiChannel_getScaleTable, (AiChannelImpl* channel, int32_t* size,
       MapFuncPiece* pieces),
       channel->getScaleTable(required(size), pieces))
ZEL_FN(54, ErrorCode, TAiChannel_setScaleTable, (AiChannelImpl* channel, int32_t size,
       MapFuncPiece* pieces),
       channel->setScaleTable(countOf(size), pieces))
ZEL_EMPTY(55)
ZEL_EMPTY(56)
ZEL_EMPTY(57)

ZEL_FN(58, AiFeaturesImpl*, TAiCtrlBase_getFeatures, (DaqCtrlBaseImpl* control),
       &control->as<AiCtrlBaseImpl>().m_features)
ZEL_FN(59, XArray*, TAiCtrlBase_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<AiCtrlBaseImpl>().m_channels)
ZEL_FN(60, int32_t, TAiCtrlBase_getChannelCount, (DaqCtrlBaseImpl* control),
       control->as<AiCtrlBaseImpl>().channelCount())

ZEL_FN(61, ErrorCode, TInstantAiCtrl_ReadAny, (DaqCtrlBaseImpl* control, int32_t start, int32_t count,
       void* raw, double* scaled),
       control->module<DaqAiModule>()->ReadSamples(uint32_t(start), countOf(count), raw, scaled))
ZEL_FN(62, CjcSettingImpl*, TInstantAiCtrl_getCjc, (DaqCtrlBaseImpl* control),
       control->as<InstantAiCtrlImpl>().getCjc())
ZEL_FN(63, double, TInstantAiCtrl_getAutoConvertClockRate, (DaqCtrlBaseImpl* control),
       readValue<Result>(control->module(), CFG_SaiAutoConvertClockRate))
ZEL_FN(64, ErrorCode, TInstantAiCtrl_setAutoConvertClockRate, (DaqCtrlBaseImpl* control, double rate),
       writeValue(control->module(), CFG_SaiAutoConvertClockRate, rate))
ZEL_FN(65, int32_t, TInstantAiCtrl_getAutoConvertChannelStart, (DaqCtrlBaseImpl* control),
       readValue<Result>(control->module(), CFG_SaiAutoConvertChannelStart))
ZEL_FN(66, ErrorCode, TInstantAiCtrl_setAutoConvertChannelStart, (DaqCtrlBaseImpl* control, int32_t start),
       writeValue(control->module(), CFG_SaiAutoConvertChannelStart, start))
ZEL_FN(67, int32_t, TInstantAiCtrl_getAutoConvertChannelCount, (DaqCtrlBaseImpl* control),
       readValue<Result>(control->module(), CFG_SaiAutoConvertChannelCount))
ZEL_FN(68, ErrorCode, TInstantAiCtrl_setAutoConvertChannelCount, (DaqCtrlBaseImpl* control, int32_t count),
       writeValue(control->module(), CFG_SaiAutoConvertChannelCount, count))

ZEL_FN(69, ErrorCode, TBufferedAiCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().Prepare())
ZEL_FN(70, ErrorCode, TBufferedAiCtrl_RunOnce, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().RunOnce())
ZEL_FN(71, ErrorCode, TBufferedAiCtrl_Start, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().Start())
ZEL_FN(72, ErrorCode, TBufferedAiCtrl_Stop, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().Stop())
ZEL_FN(73, void, TBufferedAiCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().Release())
ZEL_FN(74, ErrorCode, TBufferedAiCtrl_GetBufferStatus, (DaqCtrlBaseImpl* control, int32_t* count,
       int32_t* offset),
       control->as<BufferedAiCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(75, ErrorCode, TBufferedAiCtrl_GetData, (DaqCtrlBaseImpl* control, int32_t elementSize,
       int32_t count, void* data),
       control->as<BufferedAiCtrlImpl>().GetData(elementSize, countOf(count, data), data))
ZEL_FN(76, void*, TBufferedAiCtrl_getBuffer, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().buffer())
ZEL_FN(77, int32_t, TBufferedAiCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().getBufferCapacity())
ZEL_FN(78, ScanChannelImpl*, TBufferedAiCtrl_getScanChannel, (DaqCtrlBaseImpl* control),
       &control->as<BufferedAiCtrlImpl>().m_scanChannel)
ZEL_FN(79, ConvertClockImpl*, TBufferedAiCtrl_getConvertClock, (DaqCtrlBaseImpl* control),
       &control->as<BufferedAiCtrlImpl>().m_convertClock)
ZEL_FN(80, ScanClockImpl*, TBufferedAiCtrl_getScanClock, (DaqCtrlBaseImpl* control),
       isOffered(control->module(),
        CFG_FeatureScanClockSources) ? &control->as<BufferedAiCtrlImpl>().m_scanClock : nullptr)
ZEL_FN(81, TriggerImpl*, TBufferedAiCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BufferedAiCtrlImpl>().trigger(index))
ZEL_FN(82, ZelFlag, TBufferedAiCtrl_getStreaming, (DaqCtrlBaseImpl* control),
       control->as<BufferedAiCtrlImpl>().isStreaming())
ZEL_FN(83, ErrorCode, TBufferedAiCtrl_setStreaming, (DaqCtrlBaseImpl* control, uint8_t streaming),
       control->as<BufferedAiCtrlImpl>().setStreaming(streaming))

ZEL_FN(84, ErrorCode, TWaveformAiCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().Prepare())
ZEL_FN(85, ErrorCode, TWaveformAiCtrl_Start, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().Start())
ZEL_FN(86, ErrorCode, TWaveformAiCtrl_Stop, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().Stop())
ZEL_FN(87, void, TWaveformAiCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().Release())
ZEL_FN(88, ErrorCode, TWaveformAiCtrl_GetBufferStatus, (DaqCtrlBaseImpl* control, int32_t* count,
       int32_t* offset),
       control->as<WaveformAiCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(89, ErrorCode, TWaveformAiCtrl_GetData, (DaqCtrlBaseImpl* control, int32_t elementSize,
       int32_t count, void* data, int32_t timeout, int32_t* returned, double* startTime, int32_t* markCount,
       DataMark* marks),
       control->as<WaveformAiCtrlImpl>().GetData(elementSize, count, data, timeout, returned, startTime,
        markCount, marks))
ZEL_FN(90, void*, TWaveformAiCtrl_getBuffer, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().buffer())
ZEL_FN(91, int32_t, TWaveformAiCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<WaveformAiCtrlImpl>().capacity())
ZEL_FN(92, ConversionImpl*, TWaveformAiCtrl_getConversion, (DaqCtrlBaseImpl* control),
       &control->as<WaveformAiCtrlImpl>().m_conversion)
ZEL_FN(93, RecordImpl*, TWaveformAiCtrl_getRecord, (DaqCtrlBaseImpl* control),
       &control->as<WaveformAiCtrlImpl>().m_record)
ZEL_FN(94, TriggerImpl*, TWaveformAiCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<WaveformAiCtrlImpl>().trigger(index))

ZEL_FN(95, CouplingType, TAiChannel_getCouplingType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_CouplingTypeOfChannels))
ZEL_FN(96, ErrorCode, TAiChannel_setCouplingType, (AiChannelImpl* channel, CouplingType type),
       channel->setElement(CFG_CouplingTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(97, IepeType, TAiChannel_getIepeType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_IepeTypeOfChannels))
ZEL_FN(98, ErrorCode, TAiChannel_setIepeType, (AiChannelImpl* channel, IepeType type),
       channel->setElement(CFG_IepeTypeOfChannels, type, WhenSelected | WhenNotRunning))
ZEL_FN(99, ImpedanceType, TAiChannel_getImpedanceType, (AiChannelImpl* channel),
       channel->element<Result>(CFG_ImpedanceTypeOfChannels))
ZEL_FN(100, ErrorCode, TAiChannel_setImpedanceType, (AiChannelImpl* channel, ImpedanceType type),
       channel->setElement(CFG_ImpedanceTypeOfChannels, type, WhenSelected | WhenNotRunning))

ZEL_FN(101, XArray*, TAiFeatures_getCouplingTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureCouplingTypes))
ZEL_FN(102, XArray*, TAiFeatures_getIepeTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureIepeTypes))
ZEL_FN(103, XArray*, TAiFeatures_getImpedanceTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureImpedanceTypes))
ZEL_FN(104, XArray*, TAiFeatures_getTriggerFilterTypes, (AiFeaturesImpl* features, uint32_t /*trigger*/),
       features->list(CFG_FeatureTriggerFilterTypes))
ZEL_FN(105, ErrorCode, TAiFeatures_getTriggerFilterCutoffFreqRange, (AiFeaturesImpl* features,
       uint32_t /*trigger*/, MathInterval* range),
       features->range(CFG_FeatureTriggerFilterCutoffFreqRange, required(range)))
ZEL_FN(106, XArray*, TAiFeatures_getConnectionTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureConnectionTypes))
ZEL_FN(107, ZelFlag, TAiFeatures_getOverallConnection, (AiFeaturesImpl* features),
       features->value<bool>(CFG_FeatureOverallConnection))
ZEL_FN(108, double, TAiFeatures_getTimestampResolution, (AiFeaturesImpl* features),
       features->value<Result>(CFG_FeatureTimestampResolution))

ZEL_FN(109, ErrorCode, TAiChannel_getSensorDescription, (AiChannelImpl* channel, int32_t* length,
       wchar_t* text),
       readTextEntry(channel->module(), CFG_SensorDescriptionOfChannels, channel->tag, required(length),
       text))
ZEL_FN(110, ErrorCode, TAiChannel_setSensorDescription, (AiChannelImpl* channel, int32_t /*length*/,
       const wchar_t* text),
       channel->setSensorDescription(text))

ZEL_HIDDEN(111, ErrorCode, TAiCtrlBase_runSensorCalibration, (DaqCtrlBaseImpl* control, int32_t channel,
       const CalibrationData* data),
       control->module<DaqAiModule>()->RunSensorCalibration(channel, data))

ZEL_FN(112, XArray*, TAiFeatures_getMeasureTypes, (AiFeaturesImpl* features),
       features->list(CFG_FeatureMeasureTypes))
ZEL_FN(113, XArray*, TAiFeatures_getBridgeResistances, (AiFeaturesImpl* features),
       features->list(CFG_FeatureBridgeResistances))
ZEL_FN(114, ErrorCode, TAiFeatures_getExcitingVoltageRange, (AiFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureExcitingVoltageRange, required(range)))

ZEL_FN(115, double, TAiChannel_getBurnShortRetValue, (AiChannelImpl* channel),
       channel->element<Result>(CFG_BurnShortReturnValueOfChannels))
ZEL_FN(116, ErrorCode, TAiChannel_setBurnShortRetValue, (AiChannelImpl* channel, double value),
       channel->setElement(CFG_BurnShortReturnValueOfChannels, value, WhenSelected | WhenNotRunning))
