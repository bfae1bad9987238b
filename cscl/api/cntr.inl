// Counters.
// function_table.h says how a row reads.
// clang-format off

ZEL_FN(0, void, TCounterIndexer_Dispose, (XCntrIndexer* self), self->Dispose())
ZEL_FN(1, int32_t, TCounterIndexer_getLength, (XCntrIndexer* self), self->getLength())
ZEL_FN(2, XArray*, TCounterIndexer_getItem, (XCntrIndexer* self, int32_t counter), self->getItem(counter))

ZEL_FN(3, int32_t, TCntrFeatures_getChannelCountMax, (CntrFeaturesImpl* self), self->channelCount())
ZEL_FN(4, int32_t, TCntrFeatures_getResolution, (CntrFeaturesImpl* self),
       self->value<Result>(CFG_FeatureResolutionInBit))
ZEL_FN(5, int32_t, TCntrFeatures_getDataSize, (CntrFeaturesImpl* self),
       self->value<Result>(CFG_FeatureDataSize))
ZEL_FN(6, XCntrIndexer*, TCntrFeatures_getCapabilities, (CntrFeaturesImpl* self), &self->capabilities)
ZEL_FN(7, ZelFlag, TCntrFeatures_getNoiseFilterSupported, (CntrFeaturesImpl* self),
       self->offers(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(8, XArray*, TCntrFeatures_getNoiseFilterOfChannels, (CntrFeaturesImpl* self),
       self->byteList(CFG_FeatureNoiseFilterOfChannels))
ZEL_FN(9, void, TCntrFeatures_getNoiseFilterBlockTimeRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureNoiseFilterBlockTimeRange, required(range))))
ZEL_FN(10, XArray*, TCntrFeatures_getEcClockPolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcClkPolarities))
ZEL_FN(11, XArray*, TCntrFeatures_getEcGatePolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcGatePolarities))
ZEL_FN(12, XArray*, TCntrFeatures_getEcGateControlOfChannels, (CntrFeaturesImpl* self),
       self->listFor(CtrlEventCounter | CtrlBfdEventCounter, CFG_FeatureEcGateControlOfCounters))
ZEL_FN(13, XArray*, TCntrFeatures_getFmMethods, (CntrFeaturesImpl* self),
       self->listFor(CtrlFreqMeter, CFG_FeatureFmMethods))
ZEL_FN(14, XCntrIndexer*, TCntrFeatures_getOsClockSources, (CntrFeaturesImpl* self),
       self->indexerFor(CtrlOneShot, self->osClockSources))
ZEL_FN(15, XArray*, TCntrFeatures_getOsClockPolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlOneShot, CFG_FeatureOsClkPolarities))
ZEL_FN(16, XCntrIndexer*, TCntrFeatures_getOsGateSources, (CntrFeaturesImpl* self),
       self->indexerFor(CtrlOneShot, self->osGateSources))
ZEL_FN(17, XArray*, TCntrFeatures_getOsGatePolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlOneShot, CFG_FeatureOsGatePolarities))
ZEL_FN(18, XArray*, TCntrFeatures_getOsOutSignals, (CntrFeaturesImpl* self),
       self->listFor(CtrlOneShot, CFG_FeatureOsOutSignals))
ZEL_FN(19, void, TCntrFeatures_getOsDelayCountRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureOsDelayCountRange, required(range))))
ZEL_FN(20, XArray*, TCntrFeatures_getTmrGateControlOfChannels, (CntrFeaturesImpl* self),
       self->listFor(CtrlTimerPulse, CFG_FeatureTmrGateControlOfCounters))
ZEL_FN(21, XArray*, TCntrFeatures_getTmrGatePolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlTimerPulse, CFG_FeatureTmrGatePolarities))
ZEL_FN(22, XArray*, TCntrFeatures_getTmrOutSignals, (CntrFeaturesImpl* self),
       self->listFor(CtrlTimerPulse, CFG_FeatureTmrOutSignals))
ZEL_FN(23, void, TCntrFeatures_getTmrFrequencyRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureTmrFrequencyRange, required(range))))
ZEL_FN(24, XArray*, TCntrFeatures_getPiCascadeGroup, (CntrFeaturesImpl* self),
       self->listFor(CtrlPwMeter | CtrlBfdPwMeter, CFG_FeaturePiCascadeGroups))
ZEL_FN(25, XArray*, TCntrFeatures_getPoGateControlOfChannels, (CntrFeaturesImpl* self),
       self->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoGateControlOfCounters))
ZEL_FN(26, XArray*, TCntrFeatures_getPoGatePolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoGatePolarities))
ZEL_FN(27, XArray*, TCntrFeatures_getPoOutSignals, (CntrFeaturesImpl* self),
       self->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoOutSignals))
ZEL_FN(28, void, TCntrFeatures_getPoHiPeriodRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeaturePoHiPeriodRange, required(range))))
ZEL_FN(29, void, TCntrFeatures_getPoLoPeriodRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeaturePoLoPeriodRange, required(range))))
ZEL_FN(30, void, TCntrFeatures_getPoOutCountRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeaturePoOutCountRange, required(range))))
ZEL_FN(31, XArray*, TCntrFeatures_getUdCountingTypes, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureUdCountingTypes))
ZEL_FN(32, XArray*, TCntrFeatures_getUdInitialValues, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureUdInitialValues))
ZEL_FN(33, XArray*, TCntrFeatures_getUdSnapEventSources, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureSnapEventSources))

ZEL_FN(34, CntrFeaturesImpl*, TCntrCtrlBase_getFeatures, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_features)
ZEL_FN(35, int32_t, TCntrCtrlBase_getChannelStart, (DaqCtrlBaseImpl* self),
       self->as<CntrCtrlBaseImpl>().getChannelStart())
ZEL_FN(36, ErrorCode, TCntrCtrlBase_setChannelStart, (DaqCtrlBaseImpl* self, int32_t start),
       self->as<CntrCtrlBaseImpl>().setChannelStart(start))
ZEL_FN(37, int32_t, TCntrCtrlBase_getChannelCount, (DaqCtrlBaseImpl* self),
       self->as<CntrCtrlBaseImpl>().getChannelCount())
ZEL_FN(38, ErrorCode, TCntrCtrlBase_setChannelCount, (DaqCtrlBaseImpl* self, int32_t count),
       self->as<CntrCtrlBaseImpl>().setChannelCount(count))
ZEL_FN(39, ZelFlag, TCntrCtrlBase_getEnabled, (DaqCtrlBaseImpl* self),
       self->as<CntrCtrlBaseImpl>().getEnabled())
ZEL_FN(40, ErrorCode, TCntrCtrlBase_setEnabled, (DaqCtrlBaseImpl* self, uint8_t enabled),
       self->as<CntrCtrlBaseImpl>().setEnabled(enabled != 0))
ZEL_FN(41, ZelFlag, TCntrCtrlBase_getRunning, (DaqCtrlBaseImpl* self), self->getState() == Running)
ZEL_FN(42, double, TCntrCtrlBase_getNoiseFilterBlockTime, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_NoiseFilterOverallBlockTime))
ZEL_FN(43, ErrorCode, TCntrCtrlBase_setNoiseFilterBlockTime, (DaqCtrlBaseImpl* self, double time),
       writeValue(self->module(), CFG_NoiseFilterOverallBlockTime, time))
ZEL_FN(44, NosFltChannelImpl*, TCntrCtrlBase_getNoiseFilter, (DaqCtrlBaseImpl* self),
       self->as<CntrCtrlBaseImpl>().getNoiseFilter())

ZEL_FN(45, int32_t, TEcChannel_getChannel, (EcChannelImpl* self), int32_t(self->tag))
ZEL_FN(46, ZelFlag, TEcChannel_getNoiseFiltered, (EcChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(47, ErrorCode, TEcChannel_setNoiseFiltered, (EcChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(48, SignalPolarity, TEcChannel_getClockPolarity, (EcChannelImpl* self),
       self->element<Result>(CFG_EcClkPolarityOfCounters))
ZEL_FN(49, ErrorCode, TEcChannel_setClockPolarity, (EcChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_EcClkPolarityOfCounters, polarity))
ZEL_FN(50, SignalPolarity, TEcChannel_getGatePolarity, (EcChannelImpl* self),
       self->element<Result>(CFG_EcGatePolarityOfCounters))
ZEL_FN(51, ErrorCode, TEcChannel_setGatePolarity, (EcChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_EcGatePolarityOfCounters, polarity))
ZEL_FN(52, ZelFlag, TEcChannel_getGated, (EcChannelImpl* self),
       self->element<bool>(CFG_EcGateEnabledOfCounters))
ZEL_FN(53, ErrorCode, TEcChannel_setGated, (EcChannelImpl* self, uint8_t gated),
       self->setElement(CFG_EcGateEnabledOfCounters, gated != 0))

ZEL_FN(54, ErrorCode, TEventCounterCtrl_Read, (DaqCtrlBaseImpl* self, int32_t count, uint32_t* values),
       self->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::EcRead, countOf(count), &required(values)))
ZEL_FN(55, XArray*, TEventCounterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(56, int32_t, TFmChannel_getChannel, (FmChannelImpl* self), int32_t(self->tag))
ZEL_FN(57, ZelFlag, TFmChannel_getNoiseFiltered, (FmChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(58, ErrorCode, TFmChannel_setNoiseFiltered, (FmChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(59, FreqMeasureMethod, TFmChannel_getFmMethod, (FmChannelImpl* self),
       self->element<Result>(CFG_FmMethodOfCounters))
ZEL_FN(60, ErrorCode, TFmChannel_setFmMethod, (FmChannelImpl* self, FreqMeasureMethod method),
       self->setElement(CFG_FmMethodOfCounters, method))
ZEL_FN(61, double, TFmChannel_getCollectionPeriod, (FmChannelImpl* self),
       self->element<Result>(CFG_FmCollectionPeriodOfCounters))
ZEL_FN(62, ErrorCode, TFmChannel_setCollectionPeriod, (FmChannelImpl* self, double period),
       self->setElement(CFG_FmCollectionPeriodOfCounters, period))

ZEL_FN(63, ErrorCode, TFreqMeterCtrl_Read, (DaqCtrlBaseImpl* self, int32_t count, double* values),
       self->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::FmRead, countOf(count), &required(values)))
ZEL_FN(64, XArray*, TFreqMeterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(65, int32_t, TOsChannel_getChannel, (OsChannelImpl* self), int32_t(self->tag))
ZEL_FN(66, ZelFlag, TOsChannel_getNoiseFiltered, (OsChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(67, ErrorCode, TOsChannel_setNoiseFiltered, (OsChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(68, int32_t, TOsChannel_getDelayCount, (OsChannelImpl* self),
       self->element<Result>(CFG_OsDelayCountOfCounters))
ZEL_FN(69, ErrorCode, TOsChannel_setDelayCount, (OsChannelImpl* self, int32_t count),
       self->setElement(CFG_OsDelayCountOfCounters, count))
ZEL_FN(70, SignalDrop, TOsChannel_getClockSource, (OsChannelImpl* self),
       self->element<Result>(CFG_OsClkSourceOfCounters))
ZEL_FN(71, ErrorCode, TOsChannel_setClockSource, (OsChannelImpl* self, SignalDrop source),
       self->setElement(CFG_OsClkSourceOfCounters, source))
ZEL_FN(72, SignalPolarity, TOsChannel_getClockPolarity, (OsChannelImpl* self),
       self->element<Result>(CFG_OsClkPolarityOfCounters))
ZEL_FN(73, ErrorCode, TOsChannel_setClockPolarity, (OsChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_OsClkPolarityOfCounters, polarity))
ZEL_FN(74, SignalDrop, TOsChannel_getGateSource, (OsChannelImpl* self),
       self->element<Result>(CFG_OsGateSourceOfCounters))
ZEL_FN(75, ErrorCode, TOsChannel_setGateSource, (OsChannelImpl* self, SignalDrop source),
       self->setElement(CFG_OsGateSourceOfCounters, source))
ZEL_FN(76, SignalPolarity, TOsChannel_getGatePolarity, (OsChannelImpl* self),
       self->element<Result>(CFG_OsGatePolarityOfCounters))
ZEL_FN(77, ErrorCode, TOsChannel_setGatePolarity, (OsChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_OsGatePolarityOfCounters, polarity))
ZEL_FN(78, OutSignalType, TOsChannel_getOutSignal, (OsChannelImpl* self),
       self->element<Result>(CFG_OsOutSignalOfCounters))
ZEL_FN(79, ErrorCode, TOsChannel_setOutSignal, (OsChannelImpl* self, OutSignalType signal),
       self->setElement(CFG_OsOutSignalOfCounters, signal))

ZEL_FN(80, XArray*, TOneShotCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(81, int32_t, TTmrChannel_getChannel, (TmrChannelImpl* self), int32_t(self->tag))
ZEL_FN(82, ZelFlag, TTmrChannel_getNoiseFiltered, (TmrChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(83, ErrorCode, TTmrChannel_setNoiseFiltered, (TmrChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(84, double, TTmrChannel_getFrequency, (TmrChannelImpl* self),
       self->element<Result>(CFG_TmrFrequencyOfCounters))
ZEL_FN(85, ErrorCode, TTmrChannel_setFrequency, (TmrChannelImpl* self, double frequency),
       self->setElement(CFG_TmrFrequencyOfCounters, frequency))
ZEL_FN(86, ZelFlag, TTmrChannel_getGated, (TmrChannelImpl* self),
       self->element<bool>(CFG_TmrGateEnabledOfCounters))
ZEL_FN(87, ErrorCode, TTmrChannel_setGated, (TmrChannelImpl* self, uint8_t gated),
       self->setElement(CFG_TmrGateEnabledOfCounters, gated != 0))
ZEL_FN(88, SignalPolarity, TTmrChannel_getGatePolarity, (TmrChannelImpl* self),
       self->element<Result>(CFG_TmrGatePolarityOfCounters))
ZEL_FN(89, ErrorCode, TTmrChannel_setGatePolarity, (TmrChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_TmrGatePolarityOfCounters, polarity))
ZEL_FN(90, OutSignalType, TTmrChannel_getOutSignal, (TmrChannelImpl* self),
       self->element<Result>(CFG_TmrOutSignalOfCounters))
ZEL_FN(91, ErrorCode, TTmrChannel_setOutSignal, (TmrChannelImpl* self, OutSignalType signal),
       self->setElement(CFG_TmrOutSignalOfCounters, signal))

ZEL_FN(92, XArray*, TTimerPulseCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(93, int32_t, TPiChannel_getChannel, (PiChannelImpl* self), int32_t(self->tag))
ZEL_FN(94, ZelFlag, TPiChannel_getNoiseFiltered, (PiChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(95, ErrorCode, TPiChannel_setNoiseFiltered, (PiChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))

ZEL_FN(96, XArray*, TPwMeterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)
ZEL_FN(97, ErrorCode, TPwMeterCtrl_Read, (DaqCtrlBaseImpl* self, int32_t count, PulseWidth* values),
       self->as<InstantCntrCtrlImpl>().Read(readPulseWidths, countOf(count), &required(values)))

ZEL_FN(98, int32_t, TPoChannel_getChannel, (PoChannelImpl* self), int32_t(self->tag))
ZEL_FN(99, ZelFlag, TPoChannel_getNoiseFiltered, (PoChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(100, ErrorCode, TPoChannel_setNoiseFiltered, (PoChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(101, void, TPoChannel_getPulseWidth, (PoChannelImpl* self, PulseWidth* width),
       self->getPulseWidth(CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, required(width)))
ZEL_FN(102, ErrorCode, TPoChannel_setPulseWidth, (PoChannelImpl* self, const PulseWidth* width),
       self->setPulseWidth(CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, required(width)))
ZEL_FN(103, ZelFlag, TPoChannel_getGated, (PoChannelImpl* self),
       self->element<bool>(CFG_PoGateEnabledOfCounters))
ZEL_FN(104, ErrorCode, TPoChannel_setGated, (PoChannelImpl* self, uint8_t gated),
       self->setElement(CFG_PoGateEnabledOfCounters, gated != 0))
ZEL_FN(105, SignalPolarity, TPoChannel_getGatePolarity, (PoChannelImpl* self),
       self->element<Result>(CFG_PoGatePolarityOfCounters))
ZEL_FN(106, ErrorCode, TPoChannel_setGatePolarity, (PoChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_PoGatePolarityOfCounters, polarity))
ZEL_FN(107, OutSignalType, TPoChannel_getOutSignal, (PoChannelImpl* self),
       self->element<Result>(CFG_PoOutSignalOfCounters))
ZEL_FN(108, ErrorCode, TPoChannel_setOutSignal, (PoChannelImpl* self, OutSignalType signal),
       self->setElement(CFG_PoOutSignalOfCounters, signal))
ZEL_FN(109, int32_t, TPoChannel_getOutCount, (PoChannelImpl* self),
       self->element<Result>(CFG_PoOutCountOfCounters))
ZEL_FN(110, ErrorCode, TPoChannel_setOutCount, (PoChannelImpl* self, int32_t count),
       self->setElement(CFG_PoOutCountOfCounters, count))

ZEL_FN(111, XArray*, TPwModulatorCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(112, int32_t, TUdChannel_getChannel, (UdChannelImpl* self), int32_t(self->tag))
ZEL_FN(113, ZelFlag, TUdChannel_getNoiseFiltered, (UdChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(114, ErrorCode, TUdChannel_setNoiseFiltered, (UdChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(115, CountingType, TUdChannel_getCountingType, (UdChannelImpl* self),
       self->element<Result>(CFG_UdCountingTypeOfCounters))
ZEL_FN(116, ErrorCode, TUdChannel_setCountingType, (UdChannelImpl* self, CountingType type),
       self->setElement(CFG_UdCountingTypeOfCounters, type))
ZEL_FN(117, int32_t, TUdChannel_getInitialValue, (UdChannelImpl* self),
       self->element<Result>(CFG_UdInitialValueOfCounters))
ZEL_FN(118, ErrorCode, TUdChannel_setInitialValue, (UdChannelImpl* self, int32_t value),
       self->setElement(CFG_UdInitialValueOfCounters, value))
ZEL_FN(119, int32_t, TUdChannel_getResetTimesByIndex, (UdChannelImpl* self),
       self->element<Result>(CFG_UdCountValueResetTimesByIndexs))
ZEL_FN(120, ErrorCode, TUdChannel_setResetTimesByIndex, (UdChannelImpl* self, int32_t times),
       self->setElement(CFG_UdCountValueResetTimesByIndexs, times))

ZEL_FN(121, ErrorCode, TUdCounterCtrl_SnapStart, (DaqCtrlBaseImpl* self, EventId source),
       self->as<UdCounterCtrlImpl>().SnapStart(source))
ZEL_FN(122, ErrorCode, TUdCounterCtrl_SnapStop, (DaqCtrlBaseImpl* self, EventId source),
       self->as<UdCounterCtrlImpl>().SnapStop(source))
ZEL_FN(123, ErrorCode, TUdCounterCtrl_CompareSetTable, (DaqCtrlBaseImpl* self, int32_t counter,
       int32_t count, uint32_t* table),
       self->as<UdCounterCtrlImpl>().compareTable(&DaqCtModule::CCmpSetTable, counter,
       countOf(count, table), table))
ZEL_FN(124, ErrorCode, TUdCounterCtrl_CompareSetInterval, (DaqCtrlBaseImpl* self, int32_t counter,
       uint32_t start, uint32_t increment, int32_t count),
       self->as<UdCounterCtrlImpl>().compareInterval(&DaqCtModule::CCmpSetInterval, counter, start,
       increment, count))
ZEL_FN(125, ErrorCode, TUdCounterCtrl_CompareClear, (DaqCtrlBaseImpl* self, int32_t counter),
       self->as<UdCounterCtrlImpl>().CompareClear(counter))
ZEL_FN(126, ErrorCode, TUdCounterCtrl_ValueReset, (DaqCtrlBaseImpl* self),
       self->as<UdCounterCtrlImpl>().ValueReset())
ZEL_FN(127, ErrorCode, TUdCounterCtrl_Read, (DaqCtrlBaseImpl* self, int32_t count, uint32_t* values),
       self->as<InstantCntrCtrlImpl>().Read(&DaqCtModule::UdRead, countOf(count), &required(values)))
ZEL_FN(128, XArray*, TUdCounterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)

ZEL_FN(129, void, TCntrFeatures_getMeasurementTimeoutRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureMeasurementTimeoutRange, required(range))))

ZEL_FN(130, double, TCntrCtrlBase_getMeasurementTimeout, (DaqCtrlBaseImpl* self),
       readValue<Result>(self->module(), CFG_MeasurementTimeout))
ZEL_FN(131, ErrorCode, TCntrCtrlBase_setMeasurementTimeout, (DaqCtrlBaseImpl* self, double time),
       writeValue(self->module(), CFG_MeasurementTimeout, time))

ZEL_FN(132, int32_t, TCntrFeatures_getTriggerCount, (CntrFeaturesImpl* self),
       self->value<Result>(CFG_FeatureTriggersCount))
ZEL_FN(133, XArray*, TCntrFeatures_getTriggerSources, (CntrFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).sources))
ZEL_FN(134, XArray*, TCntrFeatures_getTriggerActions, (CntrFeaturesImpl* self, int32_t trigger),
       self->list(findTrigger(kAnalogTriggers, trigger).actions))
ZEL_FN(135, XCntrIndexer*, TCntrFeatures_getEcSampleClockSources, (CntrFeaturesImpl* self),
       &self->ecSampleClockSources)
ZEL_FN(136, XCntrIndexer*, TCntrFeatures_getPiSampleClockSources, (CntrFeaturesImpl* self),
       &self->piSampleClockSources)
ZEL_FN(137, XCntrIndexer*, TCntrFeatures_getPoSampleClockSources, (CntrFeaturesImpl* self),
       &self->poSampleClockSources)
ZEL_FN(138, XCntrIndexer*, TCntrFeatures_getUdSampleClockSources, (CntrFeaturesImpl* self),
       &self->udSampleClockSources)

ZEL_FN(139, ErrorCode, TBfdEcCtrl_getChannelMap, (DaqCtrlBaseImpl* self, int32_t count, uint8_t* map),
       self->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(140, ErrorCode, TBfdEcCtrl_setChannelMap, (DaqCtrlBaseImpl* self, int32_t count, const uint8_t* map),
       self->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(141, TriggerImpl*, TBfdEcCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(142, RecordImpl*, TBfdEcCtrl_getRecord, (DaqCtrlBaseImpl* self), &self->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(143, ErrorCode, TBfdEcCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* self, SignalDrop source),
       self->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(144, SignalDrop, TBfdEcCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(145, XArray*, TBfdEcCtrl_getChannels, (DaqCtrlBaseImpl* self), &self->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(146, ErrorCode, TBfdEcCtrl_Prepare, (DaqCtrlBaseImpl* self), self->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(147, void, TBfdEcCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(148, ErrorCode, TBfdEcCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t channel, int32_t count,
       void* data, int32_t timeout, int32_t* returned),
       self->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(149, ErrorCode, TBfdPwMeterCtrl_getChannelMap, (DaqCtrlBaseImpl* self, int32_t count, uint8_t* map),
       self->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(150, ErrorCode, TBfdPwMeterCtrl_setChannelMap, (DaqCtrlBaseImpl* self, int32_t count,
       const uint8_t* map),
       self->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(151, TriggerImpl*, TBfdPwMeterCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(152, RecordImpl*, TBfdPwMeterCtrl_getRecord, (DaqCtrlBaseImpl* self),
       &self->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(153, ErrorCode, TBfdPwMeterCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* self, SignalDrop source),
       self->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(154, SignalDrop, TBfdPwMeterCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(155, XArray*, TBfdPwMeterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(156, ErrorCode, TBfdPwMeterCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(157, void, TBfdPwMeterCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(158, ErrorCode, TBfdPwMeterCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t channel, int32_t count,
       void* data, int32_t timeout, int32_t* returned),
       self->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(159, ErrorCode, TBfdUdCounterCtrl_getChannelMap, (DaqCtrlBaseImpl* self, int32_t count, uint8_t* map),
       self->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(160, ErrorCode, TBfdUdCounterCtrl_setChannelMap, (DaqCtrlBaseImpl* self, int32_t count,
       const uint8_t* map),
       self->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(161, TriggerImpl*, TBfdUdCounterCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(162, RecordImpl*, TBfdUdCounterCtrl_getRecord, (DaqCtrlBaseImpl* self),
       &self->as<BfdCntrCtrlImpl>().m_record)
ZEL_FN(163, ErrorCode, TBfdUdCounterCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* self, SignalDrop source),
       self->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(164, SignalDrop, TBfdUdCounterCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(165, XArray*, TBfdUdCounterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(166, ErrorCode, TBfdUdCounterCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(167, void, TBfdUdCounterCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(168, ErrorCode, TBfdUdCounterCtrl_GetData, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t count, void* data, int32_t timeout, int32_t* returned),
       self->as<BfdCntrInputCtrlImpl>().GetData(channel, count, data, timeout, returned))

ZEL_FN(169, ErrorCode, TBfdPwModulatorCtrl_getChannelMap, (DaqCtrlBaseImpl* self, int32_t count,
       uint8_t* map),
       self->as<BfdCntrCtrlImpl>().getChannelMap(countOf(count), map))
ZEL_FN(170, ErrorCode, TBfdPwModulatorCtrl_setChannelMap, (DaqCtrlBaseImpl* self, int32_t count,
       const uint8_t* map),
       self->as<BfdCntrCtrlImpl>().setChannelMap(countOf(count), map))
ZEL_FN(171, TriggerImpl*, TBfdPwModulatorCtrl_getTrigger, (DaqCtrlBaseImpl* self, int32_t index),
       self->as<BfdCntrCtrlImpl>().trigger(index))
ZEL_FN(172, int32_t, TBfdPwModulatorCtrl_getSamples, (DaqCtrlBaseImpl* self),
       self->as<BfdPwModulatorCtrlImpl>().getSamples())
ZEL_FN(173, ErrorCode, TBfdPwModulatorCtrl_setSamples, (DaqCtrlBaseImpl* self, int32_t samples),
       self->as<BfdPwModulatorCtrlImpl>().setSamples(samples))
ZEL_FN(174, int32_t, TBfdPwModulatorCtrl_getIntervalCount, (DaqCtrlBaseImpl* self),
       self->as<BfdPwModulatorCtrlImpl>().getIntervalCount())
ZEL_FN(175, ErrorCode, TBfdPwModulatorCtrl_setIntervalCount, (DaqCtrlBaseImpl* self, int32_t count),
       self->as<BfdPwModulatorCtrlImpl>().setIntervalCount(count))
ZEL_FN(176, ErrorCode, TBfdPwModulatorCtrl_setStreaming, (DaqCtrlBaseImpl* self, uint8_t streaming),
       self->as<BfdPwModulatorCtrlImpl>().setStreaming(streaming != 0))
ZEL_FN(177, ErrorCode, TBfdPwModulatorCtrl_setSampleClkSrc, (DaqCtrlBaseImpl* self, SignalDrop source),
       self->as<BfdCntrCtrlImpl>().setSampleClkSrc(source))
ZEL_FN(178, SignalDrop, TBfdPwModulatorCtrl_getSampleClkSrc, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().getSampleClkSrc())
ZEL_FN(179, XArray*, TBfdPwModulatorCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<BfdCntrCtrlImpl>().m_channels)
ZEL_FN(180, ErrorCode, TBfdPwModulatorCtrl_Prepare, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().Prepare())
ZEL_FN(181, void, TBfdPwModulatorCtrl_Release, (DaqCtrlBaseImpl* self), self->as<BfdCntrCtrlImpl>().Release())
ZEL_FN(182, ErrorCode, TBfdPwModulatorCtrl_SetData, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t count, void* data),
       self->as<BfdPwModulatorCtrlImpl>().SetData(channel, countOf(count, data), data))

ZEL_FN(183, int32_t, TBfdEcCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(184, int32_t, TBfdPwMeterCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(185, int32_t, TBfdUdCounterCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().capacity())

ZEL_FN(186, int32_t, TBfdPwModulatorCtrl_getBufferCapacity, (DaqCtrlBaseImpl* self),
       self->as<BfdCntrCtrlImpl>().capacity())
ZEL_FN(187, ZelFlag, TBfdPwModulatorCtrl_getStreaming, (DaqCtrlBaseImpl* self),
       self->as<BfdPwModulatorCtrlImpl>().getStreaming())

ZEL_FN(188, ErrorCode, TBfdEcCtrl_getBufferStatus, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t* count, int32_t* offset),
       self->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(189, ErrorCode, TBfdPwMeterCtrl_getBufferStatus, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t* count, int32_t* offset),
       self->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(190, ErrorCode, TBfdUdCounterCtrl_getBufferStatus, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t* count, int32_t* offset),
       self->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(191, ErrorCode, TBfdPwModulatorCtrl_getBufferStatus, (DaqCtrlBaseImpl* self, int32_t channel,
       int32_t* count, int32_t* offset),
       self->as<BfdCntrCtrlImpl>().getBufferStatus(channel, required(count), required(offset)))

ZEL_FN(192, void, TCntrFeatures_getUdValueResetTimes, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureUdCountValueResetTimes, required(range))))
ZEL_FN(193, XCntrIndexer*, TCntrFeatures_getEcClockSources, (CntrFeaturesImpl* self),
       self->indexerFor(CtrlEventCounter | CtrlBfdEventCounter, self->ecClockSources))

ZEL_FN(194, SignalDrop, TEcChannel_getClockSource, (EcChannelImpl* self),
       self->element<Result>(CFG_EcClkSourceOfCounters))
ZEL_FN(195, ErrorCode, TEcChannel_setClockSource, (EcChannelImpl* self, SignalDrop source),
       self->setElement(CFG_EcClkSourceOfCounters, source))

ZEL_FN(196, XArray*, TCntrFeatures_getCcpGateControlOfChannels, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpGateControlOfCounters))
ZEL_FN(197, XArray*, TCntrFeatures_getCcpGatePolarities, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpGatePolarities))
ZEL_FN(198, XArray*, TCntrFeatures_getCcpOutSignals, (CntrFeaturesImpl* self),
       self->listFor(CtrlUdCounter | CtrlBfdUdCounter, CFG_FeatureCcpOutSignals))
ZEL_FN(199, void, TCntrFeatures_getCcpHiPeriodRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureCcpHiPeriodRange, required(range))))
ZEL_FN(200, void, TCntrFeatures_getCcpLoPeriodRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureCcpLoPeriodRange, required(range))))
ZEL_FN(201, void, TCntrFeatures_getCcpOutCountRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeatureCcpOutCountRange, required(range))))

ZEL_FN(202, void, TUdChannel_getPulseWidth, (UdChannelImpl* self, PulseWidth* width),
       self->getPulseWidth(CFG_CcpHiPeriodOfCounters, CFG_CcpLoPeriodOfCounters, required(width)))
ZEL_FN(203, ErrorCode, TUdChannel_setPulseWidth, (UdChannelImpl* self, const PulseWidth* width),
       self->setPulseWidth(CFG_CcpHiPeriodOfCounters, CFG_CcpLoPeriodOfCounters, required(width)))
ZEL_FN(204, ZelFlag, TUdChannel_getGated, (UdChannelImpl* self),
       self->element<bool>(CFG_CcpGateEnabledOfCounters))
ZEL_FN(205, ErrorCode, TUdChannel_setGated, (UdChannelImpl* self, uint8_t gated),
       self->setElement(CFG_CcpGateEnabledOfCounters, gated != 0))
ZEL_FN(206, SignalPolarity, TUdChannel_getGatePolarity, (UdChannelImpl* self),
       self->element<Result>(CFG_CcpGatePolarityOfCounters))
ZEL_FN(207, ErrorCode, TUdChannel_setGatePolarity, (UdChannelImpl* self, SignalPolarity polarity),
       self->setElement(CFG_CcpGatePolarityOfCounters, polarity))
ZEL_FN(208, OutSignalType, TUdChannel_getOutSignal, (UdChannelImpl* self),
       self->element<Result>(CFG_CcpOutSignalOfCounters))
ZEL_FN(209, ErrorCode, TUdChannel_setOutSignal, (UdChannelImpl* self, OutSignalType signal),
       self->setElement(CFG_CcpOutSignalOfCounters, signal))
ZEL_FN(210, int32_t, TUdChannel_getOutCount, (UdChannelImpl* self),
       self->element<Result>(CFG_CcpOutCountOfCounters))
ZEL_FN(211, ErrorCode, TUdChannel_setOutCount, (UdChannelImpl* self, int32_t count),
       self->setElement(CFG_CcpOutCountOfCounters, count))

ZEL_FN(212, int32_t, TCntrFeatures_getPoTriggerCount, (CntrFeaturesImpl* self),
       self->value<Result>(CFG_FeaturePoTriggersCount))
ZEL_FN(213, XCntrIndexer*, TCntrFeatures_getPoTriggerSources, (CntrFeaturesImpl* self),
       self->indexerFor(CtrlPwModulator | CtrlBfdPwModulator, self->poTriggerSources))
ZEL_FN(214, XArray*, TCntrFeatures_getPoTriggerActions, (CntrFeaturesImpl* self),
       self->listFor(CtrlPwModulator | CtrlBfdPwModulator, CFG_FeaturePoTriggerActions))
ZEL_FN(215, void, TCntrFeatures_getPoTriggerDelayRange, (CntrFeaturesImpl* self, MathInterval* range),
       void(self->range(CFG_FeaturePoTriggerDelayCountRange, required(range))))

ZEL_FN(216, SignalDrop, TPoChannel_getTriggerSource, (PoChannelImpl* self),
       self->element<Result>(CFG_PoTriggerSourceOfCounters))
ZEL_FN(217, ErrorCode, TPoChannel_setTriggerSource, (PoChannelImpl* self, SignalDrop source),
       self->setElement(CFG_PoTriggerSourceOfCounters, source))
ZEL_FN(218, ActiveSignal, TPoChannel_getTriggerEdge, (PoChannelImpl* self),
       self->element<Result>(CFG_PoTriggerEdgeOfCounters))
ZEL_FN(219, ErrorCode, TPoChannel_setTriggerEdge, (PoChannelImpl* self, ActiveSignal edge),
       self->setElement(CFG_PoTriggerEdgeOfCounters, edge))
ZEL_FN(220, TriggerAction, TPoChannel_getTriggerAction, (PoChannelImpl* self),
       self->element<Result>(CFG_PoTriggerActionOfCounters))
ZEL_FN(221, ErrorCode, TPoChannel_setTriggerAction, (PoChannelImpl* self, TriggerAction action),
       self->setElement(CFG_PoTriggerActionOfCounters, action))
ZEL_FN(222, double, TPoChannel_getTriggerDelayCount, (PoChannelImpl* self),
       self->element<Result>(CFG_PoTriggerDelayCountOfCounters))
ZEL_FN(223, ErrorCode, TPoChannel_setTriggerDelayCount, (PoChannelImpl* self, double count),
       self->setElement(CFG_PoTriggerDelayCountOfCounters, count))

ZEL_FN(224, ErrorCode, TUdCounterCtrl_CompareAppendTable, (DaqCtrlBaseImpl* self, int32_t counter,
       int32_t count, uint32_t* table),
       self->as<UdCounterCtrlImpl>().compareTable(&DaqCtModule::CCmpAppendTable, counter,
       countOf(count, table), table))
ZEL_FN(225, ErrorCode, TUdCounterCtrl_CompareAppendInterval, (DaqCtrlBaseImpl* self, int32_t counter,
       uint32_t start, uint32_t increment, int32_t count),
       self->as<UdCounterCtrlImpl>().compareInterval(&DaqCtModule::CCmpAppendInterval, counter, start,
       increment, count))

ZEL_FN(226, double, TFmChannel_getTimeup, (FmChannelImpl* self),
       self->element<Result>(CFG_FmTimeupOfCounters))
ZEL_FN(227, ErrorCode, TFmChannel_setTimeup, (FmChannelImpl* self, double time),
       self->setElement(CFG_FmTimeupOfCounters, time))

ZEL_FN(228, XArray*, TCntrFeatures_getAbsCodingTypes, (CntrFeaturesImpl* self),
       self->listFor(CtrlAbsCounter, CFG_FeatureAbsCodingTypes))
ZEL_FN(229, XArray*, TCntrFeatures_getAbsBaudrates, (CntrFeaturesImpl* self),
       self->listFor(CtrlAbsCounter, CFG_FeatureAbsBaudrates))
ZEL_FN(230, XArray*, TCntrFeatures_getAbsErrorRetTypes, (CntrFeaturesImpl* self),
       self->listFor(CtrlAbsCounter, CFG_FeatureAbsErrorDetectedReturnTypes))
ZEL_FN(231, XArray*, TCntrFeatures_getAbsOutSignals, (CntrFeaturesImpl* self),
       self->listFor(CtrlAbsCounter, CFG_FeatureAbsOutSignals))
ZEL_FN(232, XArray*, TCntrFeatures_getAbsLatchSignalEdges, (CntrFeaturesImpl* self),
       self->listFor(CtrlAbsCounter, CFG_FeatureAbsLatchSignalEdges))

ZEL_FN(233, int32_t, TAbsChannel_getChannel, (AbsChannelImpl* self), int32_t(self->tag))
ZEL_FN(234, ZelFlag, TAbsChannel_getNoiseFiltered, (AbsChannelImpl* self),
       self->byteElement(CFG_NoiseFilterEnabledChannels) != 0)
ZEL_FN(235, ErrorCode, TAbsChannel_setNoiseFiltered, (AbsChannelImpl* self, uint8_t filtered),
       self->setByteElement(CFG_NoiseFilterEnabledChannels, filtered != 0))
ZEL_FN(236, CodingType, TAbsChannel_getCodingType, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsCodingTypeOfCounters))
ZEL_FN(237, ErrorCode, TAbsChannel_setCodingType, (AbsChannelImpl* self, CodingType type),
       self->setElement(CFG_AbsCodingTypeOfCounters, type))
ZEL_FN(238, Baudrate, TAbsChannel_getBaudrate, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsBaudrateOfCounters))
ZEL_FN(239, ErrorCode, TAbsChannel_setBaudrate, (AbsChannelImpl* self, Baudrate baudrate),
       self->setElement(CFG_AbsBaudrateOfCounters, baudrate))
ZEL_FN(240, ErrorRetType, TAbsChannel_getErrorRetType, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsErrorDetectedReturnTypeOfCounters))
ZEL_FN(241, ErrorCode, TAbsChannel_setErrorRetType, (AbsChannelImpl* self, ErrorRetType type),
       self->setElement(CFG_AbsErrorDetectedReturnTypeOfCounters, type))
ZEL_FN(242, int32_t, TAbsChannel_getErrorRetValue, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsErrorReturnValueOfCounters))
ZEL_FN(243, ErrorCode, TAbsChannel_setErrorRetValue, (AbsChannelImpl* self, int32_t value),
       self->setElement(CFG_AbsErrorReturnValueOfCounters, value))
ZEL_FN(244, ActiveSignal, TAbsChannel_getLatchSigEdge, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsLatchSignalEdgeOfCounters))
ZEL_FN(245, ErrorCode, TAbsChannel_setLatchSigEdge, (AbsChannelImpl* self, ActiveSignal edge),
       self->setElement(CFG_AbsLatchSignalEdgeOfCounters, edge))
ZEL_FN(246, OutSignalType, TAbsChannel_getOutSignal, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsOutSignalsOfCounters))
ZEL_FN(247, ErrorCode, TAbsChannel_setOutSignal, (AbsChannelImpl* self, OutSignalType signal),
       self->setElement(CFG_AbsOutSignalsOfCounters, signal))
ZEL_FN(248, int32_t, TAbsChannel_getCompareValue0, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsCompareValue0OfCounters))
ZEL_FN(249, ErrorCode, TAbsChannel_setCompareValue0, (AbsChannelImpl* self, int32_t value),
       self->setElement(CFG_AbsCompareValue0OfCounters, value))
ZEL_FN(250, ZelFlag, TAbsChannel_getCompare0Enabled, (AbsChannelImpl* self),
       self->byteElement(CFG_AbsCompare0EnableOfCounters) != 0)
ZEL_FN(251, ErrorCode, TAbsChannel_setCompare0Enabled, (AbsChannelImpl* self, uint8_t enabled),
       self->setByteElement(CFG_AbsCompare0EnableOfCounters, enabled != 0))
ZEL_FN(252, int32_t, TAbsChannel_getCompareValue1, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsCompareValue1OfCounters))
ZEL_FN(253, ErrorCode, TAbsChannel_setCompareValue1, (AbsChannelImpl* self, int32_t value),
       self->setElement(CFG_AbsCompareValue1OfCounters, value))
ZEL_FN(254, ZelFlag, TAbsChannel_getCompare1Enabled, (AbsChannelImpl* self),
       self->byteElement(CFG_AbsCompare1EnableOfCounters) != 0)
ZEL_FN(255, ErrorCode, TAbsChannel_setCompare1Enabled, (AbsChannelImpl* self, uint8_t enabled),
       self->setByteElement(CFG_AbsCompare1EnableOfCounters, enabled != 0))
ZEL_FN(256, int32_t, TAbsChannel_getLatchedValue, (AbsChannelImpl* self),
       self->element<Result>(CFG_AbsLatchedValueofCounters))

ZEL_FN(257, XArray*, TAbsCounterCtrl_getChannels, (DaqCtrlBaseImpl* self),
       &self->as<CntrCtrlBaseImpl>().m_channels)
ZEL_FN(258, ErrorCode, TAbsCounterCtrl_Read, (DaqCtrlBaseImpl* self, int32_t count, uint32_t* values),
       self->as<InstantCntrCtrlImpl>().ReadOnce(&DaqCtModule::AbsCtRead, countOf(count), &required(values)))
ZEL_FN(259, ErrorCode, TAbsCounterCtrl_StatusRead, (DaqCtrlBaseImpl* self, int32_t count,
       uint32_t* status),
       self->as<InstantCntrCtrlImpl>().ReadOnce(&DaqCtModule::AbsCtStatusRead, countOf(count),
       &required(status)))

ZEL_FN(260, double, TPiChannel_getTimeup, (PiChannelImpl* self),
       self->element<Result>(CFG_PiTimeupOfCounters))
ZEL_FN(261, ErrorCode, TPiChannel_setTimeup, (PiChannelImpl* self, double time),
       self->setElement(CFG_PiTimeupOfCounters, time))

ZEL_FN(262, ZelFlag, TCntrFeatures_getCcpDataCtrlCodeSupported, (CntrFeaturesImpl* self),
       self->value<bool>(CFG_FeatureCcpDataCtrlCodeSupported))

ZEL_FN(263, ZelFlag, TUdCounterCtrl_getCcpDatCtrlCodeEnabled, (DaqCtrlBaseImpl* self),
       readValue<bool>(self->module(), CFG_CcpDataCtrlCodeEnabled))
ZEL_FN(264, ErrorCode, TUdCounterCtrl_setCcpDatCtrlCodeEnabled, (DaqCtrlBaseImpl* self, uint8_t enabled),
       writeValue(self->module(), CFG_CcpDataCtrlCodeEnabled, enabled != 0))
