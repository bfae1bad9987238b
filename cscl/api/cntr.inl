// Counters.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, void, TCounterIndexer_Dispose, (XCntrIndexer* indexer), indexer->Dispose())
ZEL_FN(1, int32_t, TCounterIndexer_getLength, (XCntrIndexer* indexer), indexer->getLength())
ZEL_FN(2, XArray*, TCounterIndexer_getItem, (XCntrIndexer* indexer, int32_t counter),
       indexer->getItem(counter))

ZEL_FN(3, int32_t, TCntrFeatures_getChannelCountMax, (CntrFeaturesImpl* features), features->channelCount())
ZEL_FN(4, int32_t, TCntrFeatures_getResolution, (CntrFeaturesImpl* features),
       features->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(5, int32_t, TCntrFeatures_getDataSize, (CntrFeaturesImpl* features),
       features->value<Result>(CFG_FeatureDataSize))
ZEL_FN(6, XCntrIndexer*, TCntrFeatures_getCapabilities, (CntrFeaturesImpl* features), &features->capabilities)
ZEL_FN(7, ZelFlag, TCntrFeatures_getNoiseFilterSupported, (CntrFeaturesImpl* features),
       features->offers(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(8, XArray*, TCntrFeatures_getNoiseFilterOfChannels, (CntrFeaturesImpl* features),
       features->byteList(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(9, void, TCntrFeatures_getNoiseFilterBlockTimeRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureNoiseFilterBlockTimeRange, required(range))))
ZEL_FN(10, XArray*, TCntrFeatures_getEcClockPolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcClkPolarities))
ZEL_FN(11, XArray*, TCntrFeatures_getEcGatePolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcGatePolarities))
ZEL_FN(12, XArray*, TCntrFeatures_getEcGateControlOfChannels, (CntrFeaturesImpl* features),
       features->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcGateControlOfCounters))
ZEL_FN(13, XArray*, TCntrFeatures_getFmMethods, (CntrFeaturesImpl* features),
       features->listFor(CtrlFreqMeter, CFG_FeatureFmMethods))
ZEL_FN(14, XCntrIndexer*, TCntrFeatures_getOsClockSources, (CntrFeaturesImpl* features),
       features->indexerFor(CtrlOneShot, features->osClockSources))
ZEL_FN(15, XArray*, TCntrFeatures_getOsClockPolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlOneShot, CFG_FeatureOsClkPolarities))
ZEL_FN(16, XCntrIndexer*, TCntrFeatures_getOsGateSources, (CntrFeaturesImpl* features),
       features->indexerFor(CtrlOneShot, features->osGateSources))
ZEL_FN(17, XArray*, TCntrFeatures_getOsGatePolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlOneShot, CFG_FeatureOsGatePolarities))
ZEL_FN(18, XArray*, TCntrFeatures_getOsOutSignals, (CntrFeaturesImpl* features),
       features->listFor(CtrlOneShot, CFG_FeatureOsOutSignals))
ZEL_FN(19, void, TCntrFeatures_getOsDelayCountRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureOsDelayCountRange, required(range))))
ZEL_FN(20, XArray*, TCntrFeatures_getTmrGateControlOfChannels, (CntrFeaturesImpl* features),
       features->listFor(CtrlTimerPulse, CFG_FeatureTmrGateControlOfCounters))
ZEL_FN(21, XArray*, TCntrFeatures_getTmrGatePolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlTimerPulse, CFG_FeatureTmrGatePolarities))
ZEL_FN(22, XArray*, TCntrFeatures_getTmrOutSignals, (CntrFeaturesImpl* features),
       features->listFor(CtrlTimerPulse, CFG_FeatureTmrOutSignals))
ZEL_FN(23, void, TCntrFeatures_getTmrFrequencyRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureTmrFrequencyRange, required(range))))
ZEL_FN(24, XArray*, TCntrFeatures_getPiCascadeGroup, (CntrFeaturesImpl* features),
       features->listFor(CtrlPwMeter | CtrlBfdPwMeter, CFG_FeaturePiCascadeGroups))
ZEL_FN(25, XArray*, TCntrFeatures_getPoGateControlOfChannels, (CntrFeaturesImpl* features),
       features->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoGateControlOfCounters))
ZEL_FN(26, XArray*, TCntrFeatures_getPoGatePolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoGatePolarities))
ZEL_FN(27, XArray*, TCntrFeatures_getPoOutSignals, (CntrFeaturesImpl* features),
       features->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoOutSignals))
ZEL_FN(28, void, TCntrFeatures_getPoHiPeriodRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeaturePoHiPeriodRange, required(range))))
ZEL_FN(29, void, TCntrFeatures_getPoLoPeriodRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeaturePoLoPeriodRange, required(range))))
ZEL_FN(30, void, TCntrFeatures_getPoOutCountRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeaturePoOutCountRange, required(range))))
ZEL_FN(31, XArray*, TCntrFeatures_getUdCountingTypes, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureUdCountingTypes))
ZEL_FN(32, XArray*, TCntrFeatures_getUdInitialValues, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureUdInitialValues))
ZEL_FN(33, XArray*, TCntrFeatures_getUdSnapEventSources, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureSnapEventSources))

ZEL_FN(34, CntrFeaturesImpl*, TCntrCtrlBase_getFeatures, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_features)
ZEL_FN(35, int32_t, TCntrCtrlBase_getChannelStart, (DaqCtrlBaseImpl* control),
       control->as<CntrCtrlBaseImpl>().getChannelStart())
ZEL_FN(36, ErrorCode, TCntrCtrlBase_setChannelStart, (DaqCtrlBaseImpl* control, int32_t start),
       control->as<CntrCtrlBaseImpl>().setChannelStart(start))
ZEL_FN(37, int32_t, TCntrCtrlBase_getChannelCount, (DaqCtrlBaseImpl* control),
       control->as<CntrCtrlBaseImpl>().getChannelCount())
ZEL_FN(38, ErrorCode, TCntrCtrlBase_setChannelCount, (DaqCtrlBaseImpl* control, int32_t count),
       control->as<CntrCtrlBaseImpl>().setChannelCount(count))
ZEL_FN(39, ZelFlag, TCntrCtrlBase_getEnabled, (DaqCtrlBaseImpl* control),
       control->as<CntrCtrlBaseImpl>().getEnabled())
ZEL_FN(40, ErrorCode, TCntrCtrlBase_setEnabled, (DaqCtrlBaseImpl* control, uint8_t enabled),
       control->as<CntrCtrlBaseImpl>().setEnabled(enabled != 0))
ZEL_FN(41, ZelFlag, TCntrCtrlBase_getRunning, (DaqCtrlBaseImpl* control), control->getState() == Running)
ZEL_FN(42, double, TCntrCtrlBase_getNoiseFilterBlockTime, (DaqCtrlBaseImpl* control),
       readValue<Result>(control->module(), CFG_NoiseFilterOverallBlockTime))
ZEL_FN(43, ErrorCode, TCntrCtrlBase_setNoiseFilterBlockTime, (DaqCtrlBaseImpl* control, double time),
       writeValue(control->module(), CFG_NoiseFilterOverallBlockTime, time))
ZEL_FN(44, NosFltChannelImpl*, TCntrCtrlBase_getNoiseFilter, (DaqCtrlBaseImpl* control),
       control->as<CntrCtrlBaseImpl>().getNoiseFilter())

ZEL_FN(45, int32_t, TEcChannel_getChannel, (EcChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(46, ZelFlag, TEcChannel_getNoiseFiltered, (EcChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(47, ErrorCode, TEcChannel_setNoiseFiltered, (EcChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(48, SignalPolarity, TEcChannel_getClockPolarity, (EcChannelImpl* channel),
       channel->element<Result>(CFG_EcClkPolarityOfCounters))
ZEL_FN(49, ErrorCode, TEcChannel_setClockPolarity, (EcChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_EcClkPolarityOfCounters, polarity))
ZEL_FN(50, SignalPolarity, TEcChannel_getGatePolarity, (EcChannelImpl* channel),
       channel->element<Result>(CFG_EcGatePolarityOfCounters))
ZEL_FN(51, ErrorCode, TEcChannel_setGatePolarity, (EcChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_EcGatePolarityOfCounters, polarity))
ZEL_FN(52, ZelFlag, TEcChannel_getGated, (EcChannelImpl* channel),
       channel->element<bool>(CFG_EcGateEnabledOfCounters))
ZEL_FN(53, ErrorCode, TEcChannel_setGated, (EcChannelImpl* channel, uint8_t gated),
       channel->setElement(CFG_EcGateEnabledOfCounters, gated != 0))

ZEL_FN(54, ErrorCode, TEventCounterCtrl_Read, (DaqCtrlBaseImpl* control, int32_t count, uint32_t* values),
       control->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::EcRead, countOf(count), &required(values)))
ZEL_FN(55, XArray*, TEventCounterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(56, int32_t, TFmChannel_getChannel, (FmChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(57, ZelFlag, TFmChannel_getNoiseFiltered, (FmChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(58, ErrorCode, TFmChannel_setNoiseFiltered, (FmChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(59, FreqMeasureMethod, TFmChannel_getFmMethod, (FmChannelImpl* channel),
       channel->element<Result>(CFG_FmMethodOfCounters))
ZEL_FN(60, ErrorCode, TFmChannel_setFmMethod, (FmChannelImpl* channel, FreqMeasureMethod method),
       channel->setElement(CFG_FmMethodOfCounters, method))
ZEL_FN(61, double, TFmChannel_getCollectionPeriod, (FmChannelImpl* channel),
       channel->element<Result>(CFG_FmCollectionPeriodOfCounters))
ZEL_FN(62, ErrorCode, TFmChannel_setCollectionPeriod, (FmChannelImpl* channel, double period),
       channel->setElement(CFG_FmCollectionPeriodOfCounters, period))

ZEL_FN(63, ErrorCode, TFreqMeterCtrl_Read, (DaqCtrlBaseImpl* control, int32_t count, double* values),
       control->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::FmRead, countOf(count), &required(values)))
ZEL_FN(64, XArray*, TFreqMeterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(65, int32_t, TOsChannel_getChannel, (OsChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(66, ZelFlag, TOsChannel_getNoiseFiltered, (OsChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(67, ErrorCode, TOsChannel_setNoiseFiltered, (OsChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(68, int32_t, TOsChannel_getDelayCount, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsDelayCountOfCounters))
ZEL_FN(69, ErrorCode, TOsChannel_setDelayCount, (OsChannelImpl* channel, int32_t count),
       channel->setElement(CFG_OsDelayCountOfCounters, count))
ZEL_FN(70, SignalDrop, TOsChannel_getClockSource, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsClkSourceOfCounters))
ZEL_FN(71, ErrorCode, TOsChannel_setClockSource, (OsChannelImpl* channel, SignalDrop source),
       channel->setElement(CFG_OsClkSourceOfCounters, source))
ZEL_FN(72, SignalPolarity, TOsChannel_getClockPolarity, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsClkPolarityOfCounters))
ZEL_FN(73, ErrorCode, TOsChannel_setClockPolarity, (OsChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_OsClkPolarityOfCounters, polarity))
ZEL_FN(74, SignalDrop, TOsChannel_getGateSource, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsGateSourceOfCounters))
ZEL_FN(75, ErrorCode, TOsChannel_setGateSource, (OsChannelImpl* channel, SignalDrop source),
       channel->setElement(CFG_OsGateSourceOfCounters, source))
ZEL_FN(76, SignalPolarity, TOsChannel_getGatePolarity, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsGatePolarityOfCounters))
ZEL_FN(77, ErrorCode, TOsChannel_setGatePolarity, (OsChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_OsGatePolarityOfCounters, polarity))
ZEL_FN(78, OutSignalType, TOsChannel_getOutSignal, (OsChannelImpl* channel),
       channel->element<Result>(CFG_OsOutSignalOfCounters))
ZEL_FN(79, ErrorCode, TOsChannel_setOutSignal, (OsChannelImpl* channel, OutSignalType signal),
       channel->setElement(CFG_OsOutSignalOfCounters, signal))

ZEL_FN(80, XArray*, TOneShotCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(81, int32_t, TTmrChannel_getChannel, (TmrChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(82, ZelFlag, TTmrChannel_getNoiseFiltered, (TmrChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(83, ErrorCode, TTmrChannel_setNoiseFiltered, (TmrChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(84, double, TTmrChannel_getFrequency, (TmrChannelImpl* channel),
       channel->element<Result>(CFG_TmrFrequencyOfCounters))
ZEL_FN(85, ErrorCode, TTmrChannel_setFrequency, (TmrChannelImpl* channel, double frequency),
       channel->setElement(CFG_TmrFrequencyOfCounters, frequency))
ZEL_FN(86, ZelFlag, TTmrChannel_getGated, (TmrChannelImpl* channel),
       channel->element<bool>(CFG_TmrGateEnabledOfCounters))
ZEL_FN(87, ErrorCode, TTmrChannel_setGated, (TmrChannelImpl* channel, uint8_t gated),
       channel->setElement(CFG_TmrGateEnabledOfCounters, gated != 0))
ZEL_FN(88, SignalPolarity, TTmrChannel_getGatePolarity, (TmrChannelImpl* channel),
       channel->element<Result>(CFG_TmrGatePolarityOfCounters))
ZEL_FN(89, ErrorCode, TTmrChannel_setGatePolarity, (TmrChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_TmrGatePolarityOfCounters, polarity))
ZEL_FN(90, OutSignalType, TTmrChannel_getOutSignal, (TmrChannelImpl* channel),
       channel->element<Result>(CFG_TmrOutSignalOfCounters))
ZEL_FN(91, ErrorCode, TTmrChannel_setOutSignal, (TmrChannelImpl* channel, OutSignalType signal),
       channel->setElement(CFG_TmrOutSignalOfCounters, signal))

ZEL_FN(92, XArray*, TTimerPulseCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(93, int32_t, TPiChannel_getChannel, (PiChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(94, ZelFlag, TPiChannel_getNoiseFiltered, (PiChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(95, ErrorCode, TPiChannel_setNoiseFiltered, (PiChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))

ZEL_FN(96, XArray*, TPwMeterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)
ZEL_FN(97, ErrorCode, TPwMeterCtrl_Read, (DaqCtrlBaseImpl* control, int32_t count, PulseWidth* values),
       control->as<InstantCntrCtrlImpl>().Read(readPulseWidths, countOf(count), &required(values)))

ZEL_FN(98, int32_t, TPoChannel_getChannel, (PoChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(99, ZelFlag, TPoChannel_getNoiseFiltered, (PoChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(100, ErrorCode, TPoChannel_setNoiseFiltered, (PoChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(101, void, TPoChannel_getPulseWidth, (PoChannelImpl* channel, PulseWidth* width),
       channel->getPulseWidth(CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, required(width)))
ZEL_FN(102, ErrorCode, TPoChannel_setPulseWidth, (PoChannelImpl* channel, const PulseWidth* width),
       channel->setPulseWidth(CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, required(width)))
ZEL_FN(103, ZelFlag, TPoChannel_getGated, (PoChannelImpl* channel),
       channel->element<bool>(CFG_PoGateEnabledOfCounters))
ZEL_FN(104, ErrorCode, TPoChannel_setGated, (PoChannelImpl* channel, uint8_t gated),
       channel->setElement(CFG_PoGateEnabledOfCounters, gated != 0))
ZEL_FN(105, SignalPolarity, TPoChannel_getGatePolarity, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoGatePolarityOfCounters))
ZEL_FN(106, ErrorCode, TPoChannel_setGatePolarity, (PoChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_PoGatePolarityOfCounters, polarity))
ZEL_FN(107, OutSignalType, TPoChannel_getOutSignal, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoOutSignalOfCounters))
ZEL_FN(108, ErrorCode, TPoChannel_setOutSignal, (PoChannelImpl* channel, OutSignalType signal),
       channel->setElement(CFG_PoOutSignalOfCounters, signal))
ZEL_FN(109, int32_t, TPoChannel_getOutCount, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoOutCountOfCounters))
ZEL_FN(110, ErrorCode, TPoChannel_setOutCount, (PoChannelImpl* channel, int32_t count),
       channel->setElement(CFG_PoOutCountOfCounters, count))

ZEL_FN(111, XArray*, TPwModulatorCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(112, int32_t, TUdChannel_getChannel, (UdChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(113, ZelFlag, TUdChannel_getNoiseFiltered, (UdChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(114, ErrorCode, TUdChannel_setNoiseFiltered, (UdChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(115, CountingType, TUdChannel_getCountingType, (UdChannelImpl* channel),
       channel->element<Result>(CFG_UdCountingTypeOfCounters))
ZEL_FN(116, ErrorCode, TUdChannel_setCountingType, (UdChannelImpl* channel, CountingType type),
       channel->setElement(CFG_UdCountingTypeOfCounters, type))
ZEL_FN(117, int32_t, TUdChannel_getInitialValue, (UdChannelImpl* channel),
       channel->element<Result>(CFG_UdInitialValueOfCounters))
ZEL_FN(118, ErrorCode, TUdChannel_setInitialValue, (UdChannelImpl* channel, int32_t value),
       channel->setElement(CFG_UdInitialValueOfCounters, value))
ZEL_FN(119, int32_t, TUdChannel_getResetTimesByIndex, (UdChannelImpl* channel),
       channel->element<Result>(CFG_UdCountValueResetTimesByIndexs))
ZEL_FN(120, ErrorCode, TUdChannel_setResetTimesByIndex, (UdChannelImpl* channel, int32_t times),
       channel->setElement(CFG_UdCountValueResetTimesByIndexs, times))

ZEL_FN(121, ErrorCode, TUdCounterCtrl_SnapStart, (DaqCtrlBaseImpl* control, EventId source),
       control->as<UdCounterCtrlImpl>().SnapStart(source))
ZEL_FN(122, ErrorCode, TUdCounterCtrl_SnapStop, (DaqCtrlBaseImpl* control, EventId source),
       control->as<UdCounterCtrlImpl>().SnapStop(source))
ZEL_FN(123, ErrorCode, TUdCounterCtrl_CompareSetTable, (DaqCtrlBaseImpl* control, int32_t counter,
       int32_t count, uint32_t* table),
       control->as<UdCounterCtrlImpl>().compareTable(&DaqCtModule::CCmpSetTable, counter,
       countOf(count, table), table))
ZEL_FN(124, ErrorCode, TUdCounterCtrl_CompareSetInterval, (DaqCtrlBaseImpl* control, int32_t counter,
       uint32_t start, uint32_t increment, int32_t count),
       control->as<UdCounterCtrlImpl>().compareInterval(&DaqCtModule::CCmpSetInterval, counter, start,
       increment, count))
ZEL_FN(125, ErrorCode, TUdCounterCtrl_CompareClear, (DaqCtrlBaseImpl* control, int32_t counter),
       control->as<UdCounterCtrlImpl>().CompareClear(counter))
ZEL_FN(126, ErrorCode, TUdCounterCtrl_ValueReset, (DaqCtrlBaseImpl* control),
       control->as<UdCounterCtrlImpl>().ValueReset())
ZEL_FN(127, ErrorCode, TUdCounterCtrl_Read, (DaqCtrlBaseImpl* control, int32_t count, uint32_t* values),
       control->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::UdRead, countOf(count), &required(values)))
ZEL_FN(128, XArray*, TUdCounterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(129, void, TCntrFeatures_getMeasurementTimeoutRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureMeasurementTimeoutRange, required(range))))

ZEL_FN(130, double, TCntrCtrlBase_getMeasurementTimeout, (DaqCtrlBaseImpl* control),
       readValue<Result>(control->module(), CFG_MeasurementTimeout))
ZEL_FN(131, ErrorCode, TCntrCtrlBase_setMeasurementTimeout, (DaqCtrlBaseImpl* control, double time),
       writeValue(control->module(), CFG_MeasurementTimeout, time))

ZEL_FN(132, int32_t, TCntrFeatures_getTriggerCount, (CntrFeaturesImpl* features),
       features->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(133, XArray*, TCntrFeatures_getTriggerSources, (CntrFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).sources))
ZEL_FN(134, XArray*, TCntrFeatures_getTriggerActions, (CntrFeaturesImpl* features, int32_t trigger),
       features->list(analogTrigger(trigger).actions))
ZEL_FN(135, XCntrIndexer*, TCntrFeatures_getEcSampleClockSources, (CntrFeaturesImpl* features),
       &features->ecSampleClockSources)
ZEL_FN(136, XCntrIndexer*, TCntrFeatures_getPiSampleClockSources, (CntrFeaturesImpl* features),
       &features->piSampleClockSources)
ZEL_FN(137, XCntrIndexer*, TCntrFeatures_getPoSampleClockSources, (CntrFeaturesImpl* features),
       &features->poSampleClockSources)
ZEL_FN(138, XCntrIndexer*, TCntrFeatures_getUdSampleClockSources, (CntrFeaturesImpl* features),
       &features->udSampleClockSources)

ZEL_FN(139, ErrorCode, TBfdEcCtrl_getChannelMap, (DaqCtrlBaseImpl* control, int32_t count, uint8_t* map),
       control->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(140, ErrorCode, TBfdEcCtrl_setChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       const uint8_t* map),
       control->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(141, TriggerImpl*, TBfdEcCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(142, RecordImpl*, TBfdEcCtrl_getRecord, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(143, ErrorCode, TBfdEcCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* control, SignalDrop source),
       control->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(144, SignalDrop, TBfdEcCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(145, XArray*, TBfdEcCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(146, ErrorCode, TBfdEcCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(147, void, TBfdEcCtrl_Release, (DaqCtrlBaseImpl* control), control->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(148, ErrorCode, TBfdEcCtrl_GetData, (DaqCtrlBaseImpl* control, int32_t channel, int32_t count,
       void* data, int32_t timeout, int32_t* returned),
       control->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(149, ErrorCode, TBfdPwMeterCtrl_getChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       uint8_t* map),
       control->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(150, ErrorCode, TBfdPwMeterCtrl_setChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       const uint8_t* map),
       control->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(151, TriggerImpl*, TBfdPwMeterCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(152, RecordImpl*, TBfdPwMeterCtrl_getRecord, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(153, ErrorCode, TBfdPwMeterCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* control, SignalDrop source),
       control->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(154, SignalDrop, TBfdPwMeterCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(155, XArray*, TBfdPwMeterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(156, ErrorCode, TBfdPwMeterCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(157, void, TBfdPwMeterCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(158, ErrorCode, TBfdPwMeterCtrl_GetData, (DaqCtrlBaseImpl* control, int32_t channel, int32_t count,
       void* data, int32_t timeout, int32_t* returned),
       control->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(159, ErrorCode, TBfdUdCounterCtrl_getChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       uint8_t* map),
       control->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(160, ErrorCode, TBfdUdCounterCtrl_setChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       const uint8_t* map),
       control->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(161, TriggerImpl*, TBfdUdCounterCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(162, RecordImpl*, TBfdUdCounterCtrl_getRecord, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(163, ErrorCode, TBfdUdCounterCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* control, SignalDrop source),
       control->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(164, SignalDrop, TBfdUdCounterCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(165, XArray*, TBfdUdCounterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(166, ErrorCode, TBfdUdCounterCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(167, void, TBfdUdCounterCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(168, ErrorCode, TBfdUdCounterCtrl_GetData, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t count, void* data, int32_t timeout, int32_t* returned),
       control->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(169, ErrorCode, TBfdPwModulatorCtrl_getChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       uint8_t* map),
       control->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(170, ErrorCode, TBfdPwModulatorCtrl_setChannelMap, (DaqCtrlBaseImpl* control, int32_t count,
       const uint8_t* map),
       control->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(171, TriggerImpl*, TBfdPwModulatorCtrl_getTrigger, (DaqCtrlBaseImpl* control, int32_t index),
       control->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(172, int32_t, TBfdPwModulatorCtrl_getSamples, (DaqCtrlBaseImpl* control),
       control->as<BfdPwModulatorCtrlImpl>().getSamples())
ZEL_FN(173, ErrorCode, TBfdPwModulatorCtrl_setSamples, (DaqCtrlBaseImpl* control, int32_t samples),
       control->as<BfdPwModulatorCtrlImpl>().setSamples(samples))
ZEL_FN(174, int32_t, TBfdPwModulatorCtrl_getIntervalCount, (DaqCtrlBaseImpl* control),
       control->as<BfdPwModulatorCtrlImpl>().getIntervalCount())
ZEL_FN(175, ErrorCode, TBfdPwModulatorCtrl_setIntervalCount, (DaqCtrlBaseImpl* control, int32_t count),
       control->as<BfdPwModulatorCtrlImpl>().setIntervalCount(count))
ZEL_FN(176, ErrorCode, TBfdPwModulatorCtrl_setStreaming, (DaqCtrlBaseImpl* control, uint8_t streaming),
       control->as<BfdPwModulatorCtrlImpl>().setStreaming(streaming != 0))
ZEL_FN(177, ErrorCode, TBfdPwModulatorCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* control, SignalDrop source),
       control->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(178, SignalDrop, TBfdPwModulatorCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(179, XArray*, TBfdPwModulatorCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(180, ErrorCode, TBfdPwModulatorCtrl_Prepare, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(181, void, TBfdPwModulatorCtrl_Release, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(182, ErrorCode, TBfdPwModulatorCtrl_SetData, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t count, void* data),
       control->as<BfdPwModulatorCtrlImpl>().SetData(channel, countOf(count, data), data))

ZEL_FN(183, int32_t, TBfdEcCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(184, int32_t, TBfdPwMeterCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(185, int32_t, TBfdUdCounterCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(186, int32_t, TBfdPwModulatorCtrl_getBufferCapacity, (DaqCtrlBaseImpl* control),
       control->as<BfdCntrCtrlImpl>().capacity())
ZEL_FN(187, ZelFlag, TBfdPwModulatorCtrl_getStreaming, (DaqCtrlBaseImpl* control),
       control->as<BfdPwModulatorCtrlImpl>().getStreaming())

ZEL_FN(188, ErrorCode, TBfdEcCtrl_getBufferStatus, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t* count, int32_t* offset),
       control->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(189, ErrorCode, TBfdPwMeterCtrl_getBufferStatus, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t* count, int32_t* offset),
       control->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(190, ErrorCode, TBfdUdCounterCtrl_getBufferStatus, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t* count, int32_t* offset),
       control->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(191, ErrorCode, TBfdPwModulatorCtrl_getBufferStatus, (DaqCtrlBaseImpl* control, int32_t channel,
       int32_t* count, int32_t* offset),
       control->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(192, void, TCntrFeatures_getUdValueResetTimes, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureUdCountValueResetTimes, required(range))))
ZEL_FN(193, XCntrIndexer*, TCntrFeatures_getEcClockSources, (CntrFeaturesImpl* features),
       features->indexerFor(CtrlEventCounter | CtrlBfdEventCounter, features->ecClockSources))

ZEL_FN(194, SignalDrop, TEcChannel_getClockSource, (EcChannelImpl* channel),
       channel->element<Result>(CFG_EcClkSourceOfCounters))
ZEL_FN(195, ErrorCode, TEcChannel_setClockSource, (EcChannelImpl* channel, SignalDrop source),
       channel->setElement(CFG_EcClkSourceOfCounters, source))

ZEL_FN(196, XArray*, TCntrFeatures_getCcpGateControlOfChannels, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpGateControlOfCounters))
ZEL_FN(197, XArray*, TCntrFeatures_getCcpGatePolarities, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpGatePolarities))
ZEL_FN(198, XArray*, TCntrFeatures_getCcpOutSignals, (CntrFeaturesImpl* features),
       features->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpOutSignals))
ZEL_FN(199, void, TCntrFeatures_getCcpHiPeriodRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureCcpHiPeriodRange, required(range))))
ZEL_FN(200, void, TCntrFeatures_getCcpLoPeriodRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureCcpLoPeriodRange, required(range))))
ZEL_FN(201, void, TCntrFeatures_getCcpOutCountRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeatureCcpOutCountRange, required(range))))

ZEL_FN(202, void, TUdChannel_getPulseWidth, (UdChannelImpl* channel, PulseWidth* width),
       channel->getPulseWidth(CFG_CcpHiPeriodOfCounters, CFG_CcpLoPeriodOfCounters, required(width)))
ZEL_FN(203, ErrorCode, TUdChannel_setPulseWidth, (UdChannelImpl* channel, const PulseWidth* width),
       channel->setPulseWidth(CFG_CcpHiPeriodOfCounters, CFG_CcpLoPeriodOfCounters, required(width)))
ZEL_FN(204, ZelFlag, TUdChannel_getGated, (UdChannelImpl* channel),
       channel->element<bool>(CFG_CcpGateEnabledOfCounters))
ZEL_FN(205, ErrorCode, TUdChannel_setGated, (UdChannelImpl* channel, uint8_t gated),
       channel->setElement(CFG_CcpGateEnabledOfCounters, gated != 0))
ZEL_FN(206, SignalPolarity, TUdChannel_getGatePolarity, (UdChannelImpl* channel),
       channel->element<Result>(CFG_CcpGatePolarityOfCounters))
ZEL_FN(207, ErrorCode, TUdChannel_setGatePolarity, (UdChannelImpl* channel, SignalPolarity polarity),
       channel->setElement(CFG_CcpGatePolarityOfCounters, polarity))
ZEL_FN(208, OutSignalType, TUdChannel_getOutSignal, (UdChannelImpl* channel),
       channel->element<Result>(CFG_CcpOutSignalOfCounters))
ZEL_FN(209, ErrorCode, TUdChannel_setOutSignal, (UdChannelImpl* channel, OutSignalType signal),
       channel->setElement(CFG_CcpOutSignalOfCounters, signal))
ZEL_FN(210, int32_t, TUdChannel_getOutCount, (UdChannelImpl* channel),
       channel->element<Result>(CFG_CcpOutCountOfCounters))
ZEL_FN(211, ErrorCode, TUdChannel_setOutCount, (UdChannelImpl* channel, int32_t count),
       channel->setElement(CFG_CcpOutCountOfCounters, count))

ZEL_FN(212, int32_t, TCntrFeatures_getPoTriggerCount, (CntrFeaturesImpl* features),
       features->value<Result>(CFG_FeaturePoTriggersCount))
ZEL_FN(213, XCntrIndexer*, TCntrFeatures_getPoTriggerSources, (CntrFeaturesImpl* features),
       features->indexerFor(CtrlPwModulator | CtrlBfdPwModulator, features->poTriggerSources))
ZEL_FN(214, XArray*, TCntrFeatures_getPoTriggerActions, (CntrFeaturesImpl* features),
       features->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoTriggerActions))
ZEL_FN(215, void, TCntrFeatures_getPoTriggerDelayRange, (CntrFeaturesImpl* features, MathInterval* range),
       void(features->range(CFG_FeaturePoTriggerDelayCountRange, required(range))))

ZEL_FN(216, SignalDrop, TPoChannel_getTriggerSource, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoTriggerSourceOfCounters))
ZEL_FN(217, ErrorCode, TPoChannel_setTriggerSource, (PoChannelImpl* channel, SignalDrop source),
       channel->setElement(CFG_PoTriggerSourceOfCounters, source))
ZEL_FN(218, ActiveSignal, TPoChannel_getTriggerEdge, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoTriggerEdgeOfCounters))
ZEL_FN(219, ErrorCode, TPoChannel_setTriggerEdge, (PoChannelImpl* channel, ActiveSignal edge),
       channel->setElement(CFG_PoTriggerEdgeOfCounters, edge))
ZEL_FN(220, TriggerAction, TPoChannel_getTriggerAction, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoTriggerActionOfCounters))
ZEL_FN(221, ErrorCode, TPoChannel_setTriggerAction, (PoChannelImpl* channel, TriggerAction action),
       channel->setElement(CFG_PoTriggerActionOfCounters, action))
ZEL_FN(222, double, TPoChannel_getTriggerDelayCount, (PoChannelImpl* channel),
       channel->element<Result>(CFG_PoTriggerDelayCountOfCounters))
ZEL_FN(223, ErrorCode, TPoChannel_setTriggerDelayCount, (PoChannelImpl* channel, double count),
       channel->setElement(CFG_PoTriggerDelayCountOfCounters, count))

ZEL_FN(224, ErrorCode, TUdCounterCtrl_CompareAppendTable, (DaqCtrlBaseImpl* control, int32_t counter,
       int32_t count, uint32_t* table),
       control->as<UdCounterCtrlImpl>().compareTable(&DaqCtModule::CCmpAppendTable, counter,
       countOf(count, table), table))
ZEL_FN(225, ErrorCode, TUdCounterCtrl_CompareAppendInterval, (DaqCtrlBaseImpl* control, int32_t counter,
       uint32_t start, uint32_t increment, int32_t count),
       control->as<UdCounterCtrlImpl>().compareInterval(&DaqCtModule::CCmpAppendInterval, counter, start,
       increment, count))

ZEL_FN(226, double, TFmChannel_getTimeup, (FmChannelImpl* channel),
       channel->element<Result>(CFG_FmTimeupOfCounters))
ZEL_FN(227, ErrorCode, TFmChannel_setTimeup, (FmChannelImpl* channel, double time),
       channel->setElement(CFG_FmTimeupOfCounters, time))

ZEL_FN(228, XArray*, TCntrFeatures_getAbsCodingTypes, (CntrFeaturesImpl* features),
       features->listFor(CtrlAbsCounter, CFG_FeatureAbsCodingTypes))
ZEL_FN(229, XArray*, TCntrFeatures_getAbsBaudrates, (CntrFeaturesImpl* features),
       features->listFor(CtrlAbsCounter, CFG_FeatureAbsBaudrates))
ZEL_FN(230, XArray*, TCntrFeatures_getAbsErrorRetTypes, (CntrFeaturesImpl* features),
       features->listFor(CtrlAbsCounter, CFG_FeatureAbsErrorDetectedReturnTypes))
ZEL_FN(231, XArray*, TCntrFeatures_getAbsOutSignals, (CntrFeaturesImpl* features),
       features->listFor(CtrlAbsCounter, CFG_FeatureAbsOutSignals))
ZEL_FN(232, XArray*, TCntrFeatures_getAbsLatchSignalEdges, (CntrFeaturesImpl* features),
       features->listFor(CtrlAbsCounter, CFG_FeatureAbsLatchSignalEdges))

ZEL_FN(233, int32_t, TAbsChannel_getChannel, (AbsChannelImpl* channel), int32_t(channel->tag))
ZEL_FN(234, ZelFlag, TAbsChannel_getNoiseFiltered, (AbsChannelImpl* channel),
       channel->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(235, ErrorCode, TAbsChannel_setNoiseFiltered, (AbsChannelImpl* channel, uint8_t filtered),
       channel->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(236, CodingType, TAbsChannel_getCodingType, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsCodingTypeOfCounters))
ZEL_FN(237, ErrorCode, TAbsChannel_setCodingType, (AbsChannelImpl* channel, CodingType type),
       channel->setElement(CFG_AbsCodingTypeOfCounters, type))
ZEL_FN(238, Baudrate, TAbsChannel_getBaudrate, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsBaudrateOfCounters))
ZEL_FN(239, ErrorCode, TAbsChannel_setBaudrate, (AbsChannelImpl* channel, Baudrate baudrate),
       channel->setElement(CFG_AbsBaudrateOfCounters, baudrate))
ZEL_FN(240, ErrorRetType, TAbsChannel_getErrorRetType, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsErrorDetectedReturnTypeOfCounters))
ZEL_FN(241, ErrorCode, TAbsChannel_setErrorRetType, (AbsChannelImpl* channel, ErrorRetType type),
       channel->setElement(CFG_AbsErrorDetectedReturnTypeOfCounters, type))
ZEL_FN(242, int32_t, TAbsChannel_getErrorRetValue, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsErrorReturnValueOfCounters))
ZEL_FN(243, ErrorCode, TAbsChannel_setErrorRetValue, (AbsChannelImpl* channel, int32_t value),
       channel->setElement(CFG_AbsErrorReturnValueOfCounters, value))
ZEL_FN(244, ActiveSignal, TAbsChannel_getLatchSigEdge, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsLatchSignalEdgeOfCounters))
ZEL_FN(245, ErrorCode, TAbsChannel_setLatchSigEdge, (AbsChannelImpl* channel, ActiveSignal edge),
       channel->setElement(CFG_AbsLatchSignalEdgeOfCounters, edge))
ZEL_FN(246, OutSignalType, TAbsChannel_getOutSignal, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsOutSignalsOfCounters))
ZEL_FN(247, ErrorCode, TAbsChannel_setOutSignal, (AbsChannelImpl* channel, OutSignalType signal),
       channel->setElement(CFG_AbsOutSignalsOfCounters, signal))
ZEL_FN(248, int32_t, TAbsChannel_getCompareValue0, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsCompareValue0OfCounters))
ZEL_FN(249, ErrorCode, TAbsChannel_setCompareValue0, (AbsChannelImpl* channel, int32_t value),
       channel->setElement(CFG_AbsCompareValue0OfCounters, value))
ZEL_FN(250, ZelFlag, TAbsChannel_getCompare0Enabled, (AbsChannelImpl* channel),
       channel->byteElement(CFG_AbsCompare0EnableOfCounters) != 0)
ZEL_FN(251, ErrorCode, TAbsChannel_setCompare0Enabled, (AbsChannelImpl* channel, uint8_t enabled),
       channel->setByteElement(CFG_AbsCompare0EnableOfCounters, enabled != 0))
ZEL_FN(252, int32_t, TAbsChannel_getCompareValue1, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsCompareValue1OfCounters))
ZEL_FN(253, ErrorCode, TAbsChannel_setCompareValue1, (AbsChannelImpl* channel, int32_t value),
       channel->setElement(CFG_AbsCompareValue1OfCounters, value))
ZEL_FN(254, ZelFlag, TAbsChannel_getCompare1Enabled, (AbsChannelImpl* channel),
       channel->byteElement(CFG_AbsCompare1EnableOfCounters) != 0)
ZEL_FN(255, ErrorCode, TAbsChannel_setCompare1Enabled, (AbsChannelImpl* channel, uint8_t enabled),
       channel->setByteElement(CFG_AbsCompare1EnableOfCounters, enabled != 0))
ZEL_FN(256, int32_t, TAbsChannel_getLatchedValue, (AbsChannelImpl* channel),
       channel->element<Result>(CFG_AbsLatchedValueofCounters))

ZEL_FN(257, XArray*, TAbsCounterCtrl_getChannels, (DaqCtrlBaseImpl* control),
       &control->as<CntrCtrlBaseImpl>().m_channels)
ZEL_FN(258, ErrorCode, TAbsCounterCtrl_Read, (DaqCtrlBaseImpl* control, int32_t count, uint32_t* values),
       control->as<InstantCntrCtrlImpl>().ReadOnce(&DaqCtModule::AbsCtRead, countOf(count),
       &required(values)))
ZEL_FN(259, ErrorCode, TAbsCounterCtrl_StatusRead, (DaqCtrlBaseImpl* control, int32_t count,
       uint32_t* status),
       control->as<InstantCntrCtrlImpl>().ReadOnce(&DaqCtModule::AbsCtStatusRead, countOf(count),
       &required(status)))

ZEL_FN(260, double, TPiChannel_getTimeup, (PiChannelImpl* channel),
       channel->element<Result>(CFG_PiTimeupOfCounters))
ZEL_FN(261, ErrorCode, TPiChannel_setTimeup, (PiChannelImpl* channel, double time),
       channel->setElement(CFG_PiTimeupOfCounters, time))

ZEL_FN(262, ZelFlag, TCntrFeatures_getCcpDataCtrlCodeSupported, (CntrFeaturesImpl* features),
       features->value<bool>(CFG_FeatureCcpDataCtrlCodeSupported))

ZEL_FN(263, ZelFlag, TUdCounterCtrl_getCcpDatCtrlCodeEnabled, (DaqCtrlBaseImpl* control),
       readValue<bool>(control->module(), CFG_CcpDataCtrlCodeEnabled))
ZEL_FN(264, ErrorCode, TUdCounterCtrl_setCcpDatCtrlCodeEnabled, (DaqCtrlBaseImpl* control,
       uint8_t enabled),
       writeValue(control->module(), CFG_CcpDataCtrlCodeEnabled, enabled != 0))
