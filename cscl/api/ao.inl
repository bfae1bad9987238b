// Analog output.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, int32_t, TAoChannel_getChannel, (AoChannelImpl* self), int32_t(self->tag))
ZEL_FN(1, ValueRange, TAoChannel_getValueRange, (AoChannelImpl* self),
       self->element<Result>(CFG_VrgTypeOfChannels))
ZEL_FN(2, ErrorCode, TAoChannel_setValueRange, (AoChannelImpl* self, ValueRange range),
       self->setElement(CFG_VrgTypeOfChannels, range, WhenSelected | WhenNotRunning))
ZEL_EMPTY(3)
ZEL_EMPTY(4)

ZEL_FN(5, int32_t, TAoFeatures_getResolution, (AoFeaturesImpl* self),
       self->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(6, int32_t, TAoFeatures_getDataSize, (AoFeaturesImpl* self), self->value<Result>(CFG_FeatureDataSize))
ZEL_FN(7, int32_t, TAoFeatures_getDataMask, (AoFeaturesImpl* self), self->value<Result>(CFG_FeatureDataMask))
ZEL_FN(8, int32_t, TAoFeatures_getChannelCountMax, (AoFeaturesImpl* self), self->channelCount())
ZEL_FN(9, XArray*, TAoFeatures_getValueRanges, (AoFeaturesImpl* self), self->list(CFG_FeatureVrgTypes))
ZEL_FN(10, ZelFlag, TAoFeatures_getExternalRefAntiPolar, (AoFeaturesImpl* self),
       self->value<bool>(CFG_FeatureExtRefAntiPolar))
ZEL_FN(11, ErrorCode, TAoFeatures_getExternalRefRange, (AoFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureExtRefRange, required(range)))
ZEL_FN(12, ZelFlag, TAoFeatures_getBufferedAoSupported, (AoFeaturesImpl* self),
       self->offers(CFG_FeatureConvertClockSources))
ZEL_FN(13, int32_t, TAoFeatures_getSamplingMethod, (AoFeaturesImpl* self),
       self->value<Result>(CFG_FeatureChannelScanMethod))
ZEL_FN(14, int32_t, TAoFeatures_getChannelStartBase, (AoFeaturesImpl* self),
       self->value<Result>(CFG_FeatureScanChannelStartBase, 1))
ZEL_FN(15, int32_t, TAoFeatures_getChannelCountBase, (AoFeaturesImpl* self),
       self->value<Result>(CFG_FeatureScanChannelCountBase, 1))
ZEL_FN(16, XArray*, TAoFeatures_getConvertClockSources, (AoFeaturesImpl* self),
       self->list(CFG_FeatureConvertClockSources))
ZEL_FN(17, ErrorCode, TAoFeatures_getConvertClockRange, (AoFeaturesImpl* self, MathInterval* range),
       self->range(CFG_FeatureConvertClockRateRange, required(range)))
ZEL_FN(18, int32_t, TAoFeatures_getTriggerCount, (AoFeaturesImpl* self),
       self->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(19, XArray*, TAoFeatures_getTriggerSources, (AoFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).sources))
ZEL_FN(20, XArray*, TAoFeatures_getTriggerActions, (AoFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).actions))
ZEL_FN(21, ErrorCode, TAoFeatures_getTriggerDelayRange, (AoFeaturesImpl* self, int32_t trigger,
       MathInterval* range),
       self->range(findTrigger(kAnalogTriggers, trigger).delayRange, required(range)))

ZEL_FN(22, ErrorCode, TAoChannel_getScaleTable, (AoChannelImpl* self, int32_t* size, MapFuncPiece* pieces),
       self->getScaleTable(required(size), pieces))
ZEL_FN(23, ErrorCode, TAoChannel_setScaleTable, (AoChannelImpl* self, int32_t size, MapFuncPiece* pieces),
       self->setScaleTable(countOf(size), pieces))
ZEL_EMPTY(24)

ZEL_FN(25, AoFeaturesImpl*, TAoCtrlBase_getFeatures, (DaqCtrlBaseImpl* self),
       &self->as<AoCtrlBaseImpl>().m_features)
ZEL_FN(26, XArray*, TAoCtrlBase_getChannels, (DaqCtrlBaseImpl* self), &self->as<AoCtrlBaseImpl>().m_channels)
ZEL_FN(27, int32_t, TAoCtrlBase_getChannelCount, (DaqCtrlBaseImpl* self),
       self->as<AoCtrlBaseImpl>().m_features.channelCount())
ZEL_FN(28, double, TAoCtrlBase_getExtRefValueForUnipolar, (DaqCtrlBaseImpl* self),
       readElement<double>(self->module(), CFG_ExtRefValueForUnipolar, 0))
ZEL_FN(29, ErrorCode, TAoCtrlBase_setExtRefValueForUnipolar, (DaqCtrlBaseImpl* self, double value),
       self->as<AoCtrlBaseImpl>().setExternalReference(CFG_ExtRefValueForUnipolar, value))
ZEL_FN(30, double, TAoCtrlBase_getExtRefValueForBipolar, (DaqCtrlBaseImpl* self),
       readElement<double>(self->module(), CFG_ExtRefValueForBipolar, 0))
ZEL_FN(31, ErrorCode, TAoCtrlBase_setExtRefValueForBipolar, (DaqCtrlBaseImpl* self, double value),
       self->as<AoCtrlBaseImpl>().setExternalReference(CFG_ExtRefValueForBipolar, value))

ZEL_FN(32, ErrorCode, TInstantAoCtrl_WriteAny, (DaqCtrlBaseImpl* self, int32_t start, int32_t count,
       void* raw, double* scaled),
       self->module<DaqAoModule>()->WriteSamples(uint32_t(start), countOf(count), raw, scaled))

ZEL_FN(33, ErrorCode, TBufferedAoCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BufferedAoCtrlImpl>().Prepare())
ZEL_FN(34, ErrorCode, TBufferedAoCtrl_RunOnce, (DaqCtrlBaseImpl* self),
       self->as<BufferedAoCtrlImpl>().RunOnce())
ZEL_FN(35, ErrorCode, TBufferedAoCtrl_Start, (DaqCtrlBaseImpl* self), self->as<BufferedAoCtrlImpl>().Start())
ZEL_FN(36, ErrorCode, TBufferedAoCtrl_Stop, (DaqCtrlBaseImpl* self, int32_t action),
       self->as<BufferedAoCtrlImpl>().Stop(action))
ZEL_FN(37, void, TBufferedAoCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BufferedAoCtrlImpl>().Release())
ZEL_FN(38, ErrorCode, TBufferedAoCtrl_GetBufferStatus, (DaqCtrlBaseImpl* self, int32_t* count,
       int32_t* offset),
       self->as<BufferedAoCtrlImpl>().GetBufferStatus(required(count), required(offset)))
ZEL_FN(39, ErrorCode, TBufferedAoCtrl_SetData, (DaqCtrlBaseImpl* self, int32_t elementSize,
       int32_t count, void* data),
       self->as<BufferedAoCtrlImpl>().SetData(elementSize, countOf(count, data), data))
ZEL_FN(40, void*, TBufferedAoCtrl_getBuffer, (DaqCtrlBaseImpl* self), self->as<BufferedAoCtrlImpl>().buffer())
ZEL_FN(41, int32_t, TBufferedAoCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BufferedAoCtrlImpl>().capacity())
ZEL_FN(42, ScanChannelImpl*, TBufferedAoCtrl_getScanChannel, (DaqCtrlBaseImpl* self),
       &self->as<BufferedAoCtrlImpl>().m_scanChannel)
ZEL_FN(43, ConvertClockImpl*, TBufferedAoCtrl_getConvertClock, (DaqCtrlBaseImpl* self),
       &self->as<BufferedAoCtrlImpl>().m_convertClock)
ZEL_FN(44, TriggerImpl*, TBufferedAoCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BufferedAoCtrlImpl>().trigger(index))
ZEL_FN(45, ZelFlag, TBufferedAoCtrl_getStreaming, (DaqCtrlBaseImpl* self),
       self->as<BufferedAoCtrlImpl>().isStreaming())
ZEL_FN(46, ErrorCode, TBufferedAoCtrl_setStreaming, (DaqCtrlBaseImpl* self, uint8_t streaming),
       self->as<BufferedAoCtrlImpl>().setStreaming(streaming))

ZEL_FN(47, double, TAoChannel_getExtRefBipolar, (AoChannelImpl* self),
       self->getExternalReference(CFG_ExtRefValueForBipolar))
ZEL_FN(48, ErrorCode, TAoChannel_setExtRefBipolar, (AoChannelImpl* self, double value),
       self->setExternalReference(CFG_ExtRefValueForBipolar, value))
ZEL_FN(49, double, TAoChannel_getExtRefUnipolar, (AoChannelImpl* self),
       self->getExternalReference(CFG_ExtRefValueForUnipolar))
ZEL_FN(50, ErrorCode, TAoChannel_setExtRefUnipolar, (AoChannelImpl* self, double value),
       self->setExternalReference(CFG_ExtRefValueForUnipolar, value))

ZEL_FN(51, ZelFlag, TAoFeatures_getRetriggerable, (AoFeaturesImpl* self),
       self->value<bool>(CFG_FeatureRetriggerable))
