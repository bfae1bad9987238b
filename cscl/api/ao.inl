// Analog output.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, int32_t, TAoChannel_getChannel, (AoChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(1, ValueRange, TAoChannel_getValueRange, (AoChannelImpl* channel),
       channel->element<Result>(CFG_VrgTypeOfChannels))
ZEL_FN(2, ErrorCode, TAoChannel_setValueRange, (AoChannelImpl* channel, ValueRange range),
       channel->setElement(CFG_VrgTypeOfChannels, range, WhenSelected | WhenNotRunning))
ZEL_EMPTY(3)
ZEL_EMPTY(4)

ZEL_FN(5, int32_t, TAoFeatures_getResolution, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(6, int32_t, TAoFeatures_getDataSize, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureDataSize))
ZEL_FN(7, int32_t, TAoFeatures_getDataMask, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureDataMask))
ZEL_FN(8, int32_t, TAoFeatures_getChannelCountMax, (AoFeaturesImpl* features), features->channelCount())
ZEL_FN(9, XArray*, TAoFeatures_getValueRanges, (AoFeaturesImpl* features),
       features->list(CFG_FeatureVrgTypes))
ZEL_FN(10, ZelFlag, TAoFeatures_getExternalRefAntiPolar, (AoFeaturesImpl* features),
       features->value<bool>(CFG_FeatureExtRefAntiPolar))
ZEL_FN(11, ErrorCode, TAoFeatures_getExternalRefRange, (AoFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureExtRefRange, required(range)))
ZEL_FN(12, ZelFlag, TAoFeatures_getBufferedAoSupported, (AoFeaturesImpl* features),
       features->offers(CFG_FeatureConvertClockSources))
ZEL_FN(13, int32_t, TAoFeatures_getSamplingMethod, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureChannelScanMethod))
ZEL_FN(14, int32_t, TAoFeatures_getChannelStartBase, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureScanChannelStartBase, 1))
ZEL_FN(15, int32_t, TAoFeatures_getChannelCountBase, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureScanChannelCountBase, 1))
ZEL_FN(16, XArray*, TAoFeatures_getConvertClockSources, (AoFeaturesImpl* features),
       features->list(CFG_FeatureConvertClockSources))
ZEL_FN(17, ErrorCode, TAoFeatures_getConvertClockRange, (AoFeaturesImpl* features, MathInterval* range),
       features->range(CFG_FeatureConvertClockRateRange, required(range)))
ZEL_FN(18, int32_t, TAoFeatures_getTriggerCount, (AoFeaturesImpl* features),
       features->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(19, XArray*, TAoFeatures_getTriggerSources, (AoFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).sources))
ZEL_FN(20, XArray*, TAoFeatures_getTriggerActions, (AoFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).actions))
ZEL_FN(21, ErrorCode, TAoFeatures_getTriggerDelayRange, (AoFeaturesImpl* features, int32_t trigger,
       MathInterval* range),
       features->range(analogTrigger(trigger).delayRange, required(range)))

ZEL_FN(22, ErrorCode, TAoChannel_getScaleTable, (AoChannelImpl* channel, int32_t* size,
       MapFuncPiece* pieces),
       channel->getScaleTable(required(size), pieces))
ZEL_FN(23, ErrorCode, TAoChannel_setScaleTable, (AoChannelImpl* channel, int32_t size,
       MapFuncPiece* pieces),
       channel->setScaleTable(countOf(size), pieces))
ZEL_EMPTY(24)

ZEL_FN(25, AoFeaturesImpl*, TAoCtrlBase_getFeatures, (DaqCtrlBaseImpl* control),
       &control->as<AoCtrlBaseImpl>().m_features)
ZEL_FN(26, XArray*, TAoCtrlBase_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<AoCtrlBaseImpl>().m_channels)
ZEL_FN(27, int32_t, TAoCtrlBase_getChannelCount, (DaqCtrlBaseImpl* control),
       control->as<AoCtrlBaseImpl>().m_features.channelCount())
ZEL_FN(28, double, TAoCtrlBase_getExtRefValueForUnipolar, (DaqCtrlBaseImpl* control),
       readElement<double>(control->module(), CFG_ExtRefValueForUnipolar, 0))
ZEL_FN(29, ErrorCode, TAoCtrlBase_setExtRefValueForUnipolar, (DaqCtrlBaseImpl* control, double value),
       control->as<AoCtrlBaseImpl>().setExternalReference(CFG_ExtRefValueForUnipolar, value))
ZEL_FN(30, double, TAoCtrlBase_getExtRefValueForBipolar, (DaqCtrlBaseImpl* control),
       readElement<double>(control->module(), CFG_ExtRefValueForBipolar, 0))
ZEL_FN(31, ErrorCode, TAoCtrlBase_setExtRefValueForBipolar, (DaqCtrlBaseImpl* control, double value),
       control->as<AoCtrlBaseImpl>().setExternalReference(CFG_ExtRefValueForBipolar, value))

ZEL_FN(32, ErrorCode, TInstantAoCtrl_WriteAny, (DaqCtrlBaseImpl* control, int32_t start, int32_t count,
       void* raw, double* scaled),
       control->module<DaqAoModule>()->WriteSamples(uint32_t(start), countOf(count), raw, scaled))

ZEL_FN(33, ErrorCode, TBufferedAoCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().Prepare())
ZEL_FN(34, ErrorCode, TBufferedAoCtrl_RunOnce, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().RunOnce())
ZEL_FN(35, ErrorCode, TBufferedAoCtrl_Start, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().Start())
ZEL_FN(36, ErrorCode, TBufferedAoCtrl_Stop, (DaqCtrlBaseImpl* control, int32_t action),
       control->as<BufferedAoCtrlImpl>().Stop(action))
ZEL_FN(37, void, TBufferedAoCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().Release())
ZEL_FN(38, ErrorCode, TBufferedAoCtrl_GetBufferStatus, (DaqCtrlBaseImpl* control, int32_t* count,
       int32_t* offset),
       control->as<BufferedAoCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(39, ErrorCode, TBufferedAoCtrl_SetData, (DaqCtrlBaseImpl* control, int32_t elementSize,
       int32_t count, void* data),
       control->as<BufferedAoCtrlImpl>().SetData(elementSize, countOf(count, data), data))
ZEL_FN(40, void*, TBufferedAoCtrl_getBuffer, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().buffer())
ZEL_FN(41, int32_t, TBufferedAoCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().capacity())
ZEL_FN(42, ScanChannelImpl*, TBufferedAoCtrl_getScanChannel, (DaqCtrlBaseImpl* control),
       &control->as<BufferedAoCtrlImpl>().m_scanChannel)
ZEL_FN(43, ConvertClockImpl*, TBufferedAoCtrl_getConvertClock, (DaqCtrlBaseImpl* control),
       &control->as<BufferedAoCtrlImpl>().m_convertClock)
ZEL_FN(44, TriggerImpl*, TBufferedAoCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BufferedAoCtrlImpl>().trigger(index))
ZEL_FN(45, ZelFlag, TBufferedAoCtrl_getStreaming, (DaqCtrlBaseImpl* control),
       control->as<BufferedAoCtrlImpl>().isStreaming())
ZEL_FN(46, ErrorCode, TBufferedAoCtrl_setStreaming, (DaqCtrlBaseImpl* control, uint8_t streaming),
       control->as<BufferedAoCtrlImpl>().setStreaming(streaming))

ZEL_FN(47, double, TAoChannel_getExtRefBipolar, (AoChannelImpl* channel),
       channel->getExternalReference(CFG_ExtRefValueForBipolar))
ZEL_FN(48, ErrorCode, TAoChannel_setExtRefBipolar, (AoChannelImpl* channel, double value),
       channel->setExternalReference(CFG_ExtRefValueForBipolar, value))
ZEL_FN(49, double, TAoChannel_getExtRefUnipolar, (AoChannelImpl* channel),
       channel->getExternalReference(CFG_ExtRefValueForUnipolar))
ZEL_FN(50, ErrorCode, TAoChannel_setExtRefUnipolar, (AoChannelImpl* channel, double value),
       channel->setExternalReference(CFG_ExtRefValueForUnipolar, value))

ZEL_FN(51, ZelFlag, TAoFeatures_getRetriggerable, (AoFeaturesImpl* features),
       features->value<bool>(CFG_FeatureRetriggerable))
