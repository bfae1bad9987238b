// Counters on request: a kind of control for each thing that a counter can do. Those that work by a clock
// stand in zelk_buffered_counters.h.
//
// A control works on a RANGE of counters, which goes on at counter 0 after the last, and has one counter
// until `setChannelCount`. It runs them while it is enabled and has a range; the two can be set in any order.
// Each start begins at 0 or the initial value, but for absolute encoders. A counter does one thing at a time:
// while one control runs it, starting another answers `ErrorFuncBusy`, and what one of another kind reads
// means nothing. Counters of remote modules serve all controls at once.
//
// Each kind has its `getChannels`: an object for every counter of the device, in the range or not. Their
// setters write to the device, also while the control runs. A gated counter works only while its gate input
// is active; one that has no gate can tell 1, too, and refuses 0 then.
//
// `Read` gives a value for each of the first `count` counters of the range, without waiting; when the range
// has fewer, it warns with `WarningParamOutOfRange` and leaves the rest of `values` as it was. After any
// other answer but `Success` the values are the last good ones. A counter that isn't enabled reads 0 with
// `Success`, like a dead signal; those of remote modules count always, and keep their count until a
// `CtrlUdCounter` starts them. Without a range the answer is `ErrorFuncNotInited`.
#ifndef ZELK_COUNTERS_H
#define ZELK_COUNTERS_H

#include "zelk_clocked.h"

typedef struct AbsChannelImpl AbsChannelImpl;
typedef struct CntrFeaturesImpl CntrFeaturesImpl;
typedef struct EcChannelImpl EcChannelImpl;
typedef struct FmChannelImpl FmChannelImpl;
typedef struct OsChannelImpl OsChannelImpl;
typedef struct PiChannelImpl PiChannelImpl;
typedef struct PoChannelImpl PoChannelImpl;
typedef struct TmrChannelImpl TmrChannelImpl;
typedef struct UdChannelImpl UdChannelImpl;
typedef struct XCntrIndexer XCntrIndexer;

// ---------------------------------------------------------------------------------------------
// All counter controls, the buffered ones too

ZEL_API CntrFeaturesImpl* TCntrCtrlBase_getFeatures(DaqCtrlBaseImpl* control);

// The range. An instant control has none at first, which is a start of -1; it answers `ErrorFuncNotSpted` for
// a first counter that can't do its work, and starts afresh when the range changes. A buffered control
// answers `ErrorFuncBusy` while it runs, and warns when a new start leaves it fewer counters.
ZEL_API int32_t TCntrCtrlBase_getChannelStart(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TCntrCtrlBase_setChannelStart(DaqCtrlBaseImpl* control, int32_t start);
ZEL_API int32_t TCntrCtrlBase_getChannelCount(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TCntrCtrlBase_setChannelCount(DaqCtrlBaseImpl* control, int32_t count);

// Starts and stops the control. Without a range, `setEnabled` starts nothing and answers `Success`; `Running`
// tells whether the control does run.
ZEL_API ZelFlag TCntrCtrlBase_getEnabled(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TCntrCtrlBase_setEnabled(DaqCtrlBaseImpl* control, uint8_t enabled);
ZEL_API ZelFlag TCntrCtrlBase_getRunning(DaqCtrlBaseImpl* control);

// The filter of the range's first counter. Null without a range, or when the device has no filters.
ZEL_API NosFltChannelImpl* TCntrCtrlBase_getNoiseFilter(DaqCtrlBaseImpl* control);

// The filters hold back pulses that are shorter than this, in seconds or milliseconds: see the list of
// devices.
ZEL_API double TCntrCtrlBase_getNoiseFilterBlockTime(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TCntrCtrlBase_setNoiseFilterBlockTime(DaqCtrlBaseImpl* control, double time);

// Only where the features have a range for it.
ZEL_API double TCntrCtrlBase_getMeasurementTimeout(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TCntrCtrlBase_setMeasurementTimeout(DaqCtrlBaseImpl* control, double time);

// ---------------------------------------------------------------------------------------------
// `CtrlEventCounter` counts pulses

ZEL_API XArray* TEventCounterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `EcChannelImpl`
ZEL_API ErrorCode TEventCounterCtrl_Read(DaqCtrlBaseImpl* control, int32_t count, uint32_t* values);

ZEL_API int32_t TEcChannel_getChannel(EcChannelImpl* channel);
ZEL_API ZelFlag TEcChannel_getNoiseFiltered(EcChannelImpl* channel);
ZEL_API ErrorCode TEcChannel_setNoiseFiltered(EcChannelImpl* channel, uint8_t filtered);
ZEL_API SignalDrop TEcChannel_getClockSource(EcChannelImpl* channel);
ZEL_API ErrorCode TEcChannel_setClockSource(EcChannelImpl* channel, SignalDrop source);
ZEL_API SignalPolarity TEcChannel_getClockPolarity(EcChannelImpl* channel);
ZEL_API ErrorCode TEcChannel_setClockPolarity(EcChannelImpl* channel, SignalPolarity polarity);
ZEL_API ZelFlag TEcChannel_getGated(EcChannelImpl* channel);
ZEL_API ErrorCode TEcChannel_setGated(EcChannelImpl* channel, uint8_t gated);
ZEL_API SignalPolarity TEcChannel_getGatePolarity(EcChannelImpl* channel);
ZEL_API ErrorCode TEcChannel_setGatePolarity(EcChannelImpl* channel, SignalPolarity polarity);

// ---------------------------------------------------------------------------------------------
// `CtrlFreqMeter` measures frequencies

ZEL_API XArray* TFreqMeterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `FmChannelImpl`
ZEL_API ErrorCode TFreqMeterCtrl_Read(DaqCtrlBaseImpl* control, int32_t count, double* values); // hertz

ZEL_API int32_t TFmChannel_getChannel(FmChannelImpl* channel);
ZEL_API ZelFlag TFmChannel_getNoiseFiltered(FmChannelImpl* channel);
ZEL_API ErrorCode TFmChannel_setNoiseFiltered(FmChannelImpl* channel, uint8_t filtered);
ZEL_API FreqMeasureMethod TFmChannel_getFmMethod(FmChannelImpl* channel);
ZEL_API ErrorCode TFmChannel_setFmMethod(FmChannelImpl* channel, FreqMeasureMethod method);

// The milliseconds over which pulses are counted.
ZEL_API double TFmChannel_getCollectionPeriod(FmChannelImpl* channel);
ZEL_API ErrorCode TFmChannel_setCollectionPeriod(FmChannelImpl* channel, double period);

// The seconds after which a measurement gives up waiting for a pulse. An RV-325 takes whole numbers only, in
// a unit of its own.
ZEL_API double TFmChannel_getTimeup(FmChannelImpl* channel);
ZEL_API ErrorCode TFmChannel_setTimeup(FmChannelImpl* channel, double time);

// ---------------------------------------------------------------------------------------------
// `CtrlOneShot` gives one pulse, some time after an edge at the gate
//
// The length of the pulse can't be set.
//
// Handlers of `EvtCntOneShot0` hear the pulses of all counters of the range, with `CntrEventArgs`. Adding the
// first one starts a running control afresh. The KX-615 and counters 3 to 7 of the KX-4xx have no such
// events.

ZEL_API XArray* TOneShotCtrl_getChannels(DaqCtrlBaseImpl* control); // of `OsChannelImpl`

ZEL_API int32_t TOsChannel_getChannel(OsChannelImpl* channel);
ZEL_API ZelFlag TOsChannel_getNoiseFiltered(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setNoiseFiltered(OsChannelImpl* channel, uint8_t filtered);

// In pulses of the clock source.
ZEL_API int32_t TOsChannel_getDelayCount(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setDelayCount(OsChannelImpl* channel, int32_t count);
ZEL_API SignalDrop TOsChannel_getClockSource(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setClockSource(OsChannelImpl* channel, SignalDrop source);
ZEL_API SignalPolarity TOsChannel_getClockPolarity(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setClockPolarity(OsChannelImpl* channel, SignalPolarity polarity);
ZEL_API SignalDrop TOsChannel_getGateSource(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setGateSource(OsChannelImpl* channel, SignalDrop source);
ZEL_API SignalPolarity TOsChannel_getGatePolarity(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setGatePolarity(OsChannelImpl* channel, SignalPolarity polarity);
ZEL_API OutSignalType TOsChannel_getOutSignal(OsChannelImpl* channel);
ZEL_API ErrorCode TOsChannel_setOutSignal(OsChannelImpl* channel, OutSignalType signal);

// ---------------------------------------------------------------------------------------------
// `CtrlTimerPulse` gives pulses at a frequency
//
// Handlers of `EvtCntTimer0` hear the pulses of all counters of the range, with `CntrEventArgs`. Adding the
// first one starts a running control afresh. The RV-339 and counters 3 to 7 of the KX-4xx have no such
// events.

ZEL_API XArray* TTimerPulseCtrl_getChannels(DaqCtrlBaseImpl* control); // of `TmrChannelImpl`

ZEL_API int32_t TTmrChannel_getChannel(TmrChannelImpl* channel);
ZEL_API ZelFlag TTmrChannel_getNoiseFiltered(TmrChannelImpl* channel);
ZEL_API ErrorCode TTmrChannel_setNoiseFiltered(TmrChannelImpl* channel, uint8_t filtered);

// In hertz. Read it back for the frequency that the device has taken.
ZEL_API double TTmrChannel_getFrequency(TmrChannelImpl* channel);
ZEL_API ErrorCode TTmrChannel_setFrequency(TmrChannelImpl* channel, double frequency);
ZEL_API ZelFlag TTmrChannel_getGated(TmrChannelImpl* channel);
ZEL_API ErrorCode TTmrChannel_setGated(TmrChannelImpl* channel, uint8_t gated);
ZEL_API SignalPolarity TTmrChannel_getGatePolarity(TmrChannelImpl* channel);
ZEL_API ErrorCode TTmrChannel_setGatePolarity(TmrChannelImpl* channel, SignalPolarity polarity);
ZEL_API OutSignalType TTmrChannel_getOutSignal(TmrChannelImpl* channel);
ZEL_API ErrorCode TTmrChannel_setOutSignal(TmrChannelImpl* channel, OutSignalType signal);

// ---------------------------------------------------------------------------------------------
// `CtrlPwMeter` measures the widths of pulses
//
// `EvtCntPwmInOverflow0` is for pulses that are too long for a counter. None of today's devices has it.

ZEL_API XArray* TPwMeterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `PiChannelImpl`
ZEL_API ErrorCode TPwMeterCtrl_Read(DaqCtrlBaseImpl* control, int32_t count, PulseWidth* values);

ZEL_API int32_t TPiChannel_getChannel(PiChannelImpl* channel);
ZEL_API ZelFlag TPiChannel_getNoiseFiltered(PiChannelImpl* channel);
ZEL_API ErrorCode TPiChannel_setNoiseFiltered(PiChannelImpl* channel, uint8_t filtered);

// The seconds after which a measurement gives up waiting for a pulse.
ZEL_API double TPiChannel_getTimeup(PiChannelImpl* channel);
ZEL_API ErrorCode TPiChannel_setTimeup(PiChannelImpl* channel, double time);

// ---------------------------------------------------------------------------------------------
// `CtrlPwModulator` gives pulses of set widths

ZEL_API XArray* TPwModulatorCtrl_getChannels(DaqCtrlBaseImpl* control); // of `PoChannelImpl`

ZEL_API int32_t TPoChannel_getChannel(PoChannelImpl* channel);
ZEL_API ZelFlag TPoChannel_getNoiseFiltered(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setNoiseFiltered(PoChannelImpl* channel, uint8_t filtered);
ZEL_API void TPoChannel_getPulseWidth(PoChannelImpl* channel, PulseWidth* width);
ZEL_API ErrorCode TPoChannel_setPulseWidth(PoChannelImpl* channel, const PulseWidth* width);

// How many pulses it gives, where the device can count them; 0 for no end. The control stays `Running` after
// the last: disable and enable it for the next ones.
ZEL_API int32_t TPoChannel_getOutCount(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setOutCount(PoChannelImpl* channel, int32_t count);
ZEL_API OutSignalType TPoChannel_getOutSignal(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setOutSignal(PoChannelImpl* channel, OutSignalType signal);
ZEL_API ZelFlag TPoChannel_getGated(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setGated(PoChannelImpl* channel, uint8_t gated);
ZEL_API SignalPolarity TPoChannel_getGatePolarity(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setGatePolarity(PoChannelImpl* channel, SignalPolarity polarity);

// The trigger of this one counter. Its delay is in seconds.
ZEL_API SignalDrop TPoChannel_getTriggerSource(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setTriggerSource(PoChannelImpl* channel, SignalDrop source);
ZEL_API ActiveSignal TPoChannel_getTriggerEdge(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setTriggerEdge(PoChannelImpl* channel, ActiveSignal edge);
ZEL_API TriggerAction TPoChannel_getTriggerAction(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setTriggerAction(PoChannelImpl* channel, TriggerAction action);
ZEL_API double TPoChannel_getTriggerDelayCount(PoChannelImpl* channel);
ZEL_API ErrorCode TPoChannel_setTriggerDelayCount(PoChannelImpl* channel, double count);

// ---------------------------------------------------------------------------------------------
// `CtrlUdCounter` counts up and down, as for an incremental encoder
//
// Handlers of `EvtUdIndex0` hear all its events, with `UdCntrEventArgs` whose `Id` tells which: the index
// pulse of a counter (`EvtUdIndex0` + counter), a match (`EvtCntPatternMatch0` + counter), the end of the
// compare values (`EvtCntCompareTableEnd0` + counter), or the source of a snap. Adding the first one starts a
// running control afresh, and removing the last one ends the snaps. Without a range, the functions for
// resetting, snapping and comparing answer `ErrorFuncNotInited`.

ZEL_API XArray* TUdCounterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `UdChannelImpl`
ZEL_API ErrorCode TUdCounterCtrl_Read(DaqCtrlBaseImpl* control, int32_t count, uint32_t* values);

// Sets the counters of the range back to their initial values.
ZEL_API ErrorCode TUdCounterCtrl_ValueReset(DaqCtrlBaseImpl* control);

// Takes the counts whenever `source` comes, which is one of `TCntrFeatures_getUdSnapEventSources`. Handlers
// get them in `Data`, by the numbers of the counters; not so for a match or the end of compare values.
ZEL_API ErrorCode TUdCounterCtrl_SnapStart(DaqCtrlBaseImpl* control, EventId source);
ZEL_API ErrorCode TUdCounterCtrl_SnapStop(DaqCtrlBaseImpl* control, EventId source);

// The values that a counter's count is compared with, one after the other: a table, or `count` values from
// `start` on, where -1 is no end. `Set` replaces the values that the counter has, `Append` adds to them. Set
// them anew before a reset or a start: the counter goes on with the next value, and waits for it for ever
// when the count has passed it.
ZEL_API ErrorCode TUdCounterCtrl_CompareSetTable(DaqCtrlBaseImpl* control, int32_t counter, int32_t count,
                                                 uint32_t* table);
ZEL_API ErrorCode TUdCounterCtrl_CompareAppendTable(DaqCtrlBaseImpl* control, int32_t counter, int32_t count,
                                                    uint32_t* table);
ZEL_API ErrorCode TUdCounterCtrl_CompareSetInterval(DaqCtrlBaseImpl* control, int32_t counter, uint32_t start,
                                                    uint32_t increment, int32_t count);
ZEL_API ErrorCode TUdCounterCtrl_CompareAppendInterval(DaqCtrlBaseImpl* control, int32_t counter,
                                                       uint32_t start, uint32_t increment, int32_t count);
ZEL_API ErrorCode TUdCounterCtrl_CompareClear(DaqCtrlBaseImpl* control, int32_t counter);

// Only where `TCntrFeatures_getCcpDataCtrlCodeSupported`.
ZEL_API ZelFlag TUdCounterCtrl_getCcpDatCtrlCodeEnabled(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TUdCounterCtrl_setCcpDatCtrlCodeEnabled(DaqCtrlBaseImpl* control, uint8_t enabled);

ZEL_API int32_t TUdChannel_getChannel(UdChannelImpl* channel);
ZEL_API ZelFlag TUdChannel_getNoiseFiltered(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setNoiseFiltered(UdChannelImpl* channel, uint8_t filtered);
ZEL_API CountingType TUdChannel_getCountingType(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setCountingType(UdChannelImpl* channel, CountingType type);
ZEL_API int32_t TUdChannel_getInitialValue(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setInitialValue(UdChannelImpl* channel, int32_t value);

// How many index pulses set the count back: 0 for none and, where the range allows it, -1 for all.
ZEL_API int32_t TUdChannel_getResetTimesByIndex(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setResetTimesByIndex(UdChannelImpl* channel, int32_t times);

// The pulses that the counter gives at a match; the features call them `Ccp`.
ZEL_API void TUdChannel_getPulseWidth(UdChannelImpl* channel, PulseWidth* width);
ZEL_API ErrorCode TUdChannel_setPulseWidth(UdChannelImpl* channel, const PulseWidth* width);
ZEL_API int32_t TUdChannel_getOutCount(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setOutCount(UdChannelImpl* channel, int32_t count);
ZEL_API OutSignalType TUdChannel_getOutSignal(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setOutSignal(UdChannelImpl* channel, OutSignalType signal);
ZEL_API ZelFlag TUdChannel_getGated(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setGated(UdChannelImpl* channel, uint8_t gated);
ZEL_API SignalPolarity TUdChannel_getGatePolarity(UdChannelImpl* channel);
ZEL_API ErrorCode TUdChannel_setGatePolarity(UdChannelImpl* channel, SignalPolarity polarity);

// ---------------------------------------------------------------------------------------------
// `CtrlAbsCounter` reads absolute encoders

ZEL_API XArray* TAbsCounterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `AbsChannelImpl`

// Positions. Unlike the other controls, it doesn't give the last good values after a failure.
ZEL_API ErrorCode TAbsCounterCtrl_Read(DaqCtrlBaseImpl* control, int32_t count, uint32_t* values);

// The status bytes that came with the last `Read`.
ZEL_API ErrorCode TAbsCounterCtrl_StatusRead(DaqCtrlBaseImpl* control, int32_t count, uint32_t* status);

ZEL_API int32_t TAbsChannel_getChannel(AbsChannelImpl* channel);
ZEL_API ZelFlag TAbsChannel_getNoiseFiltered(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setNoiseFiltered(AbsChannelImpl* channel, uint8_t filtered);
ZEL_API CodingType TAbsChannel_getCodingType(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setCodingType(AbsChannelImpl* channel, CodingType type);
ZEL_API Baudrate TAbsChannel_getBaudrate(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setBaudrate(AbsChannelImpl* channel, Baudrate baudrate);

// What the channel reads after an error of the encoder, and the value for `ParticularValue`.
ZEL_API ErrorRetType TAbsChannel_getErrorRetType(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setErrorRetType(AbsChannelImpl* channel, ErrorRetType type);
ZEL_API int32_t TAbsChannel_getErrorRetValue(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setErrorRetValue(AbsChannelImpl* channel, int32_t value);

// The position at the last such edge of the latch input.
ZEL_API ActiveSignal TAbsChannel_getLatchSigEdge(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setLatchSigEdge(AbsChannelImpl* channel, ActiveSignal edge);
ZEL_API int32_t TAbsChannel_getLatchedValue(AbsChannelImpl* channel);

// Two positions, each with an output that tells when it is reached. A Lumo-327 watches one of them at a time:
// enabling one turns the other off, with `Success`.
ZEL_API int32_t TAbsChannel_getCompareValue0(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setCompareValue0(AbsChannelImpl* channel, int32_t value);
ZEL_API ZelFlag TAbsChannel_getCompare0Enabled(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setCompare0Enabled(AbsChannelImpl* channel, uint8_t enabled);
ZEL_API int32_t TAbsChannel_getCompareValue1(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setCompareValue1(AbsChannelImpl* channel, int32_t value);
ZEL_API ZelFlag TAbsChannel_getCompare1Enabled(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setCompare1Enabled(AbsChannelImpl* channel, uint8_t enabled);
ZEL_API OutSignalType TAbsChannel_getOutSignal(AbsChannelImpl* channel);
ZEL_API ErrorCode TAbsChannel_setOutSignal(AbsChannelImpl* channel, OutSignalType signal);

// ---------------------------------------------------------------------------------------------
// A list for each counter
//
// An indexer belongs to its control, and `Dispose` does nothing.

ZEL_API void TCounterIndexer_Dispose(XCntrIndexer* indexer);
ZEL_API int32_t TCounterIndexer_getLength(XCntrIndexer* indexer); // the number of counters

// An array for the caller to free; null where the counter has nothing to list.
ZEL_API XArray* TCounterIndexer_getItem(XCntrIndexer* indexer, int32_t counter);

// ---------------------------------------------------------------------------------------------
// What the device offers

ZEL_API int32_t TCntrFeatures_getChannelCountMax(CntrFeaturesImpl* features);
ZEL_API int32_t TCntrFeatures_getResolution(CntrFeaturesImpl* features);         // bits
ZEL_API int32_t TCntrFeatures_getDataSize(CntrFeaturesImpl* features);           // bytes of a count
ZEL_API XCntrIndexer* TCntrFeatures_getCapabilities(CntrFeaturesImpl* features); // of `CounterCapability`
ZEL_API ZelFlag TCntrFeatures_getNoiseFilterSupported(CntrFeaturesImpl* features);

// A `uint8_t` for each counter, not 0 where it has a filter.
ZEL_API XArray* TCntrFeatures_getNoiseFilterOfChannels(CntrFeaturesImpl* features);
ZEL_API void TCntrFeatures_getNoiseFilterBlockTimeRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getMeasurementTimeoutRange(CntrFeaturesImpl* features, MathInterval* range);

// What the buffered controls can use. Actions are `TriggerAction`, sources `SignalDrop`.
ZEL_API int32_t TCntrFeatures_getTriggerCount(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getTriggerSources(CntrFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TCntrFeatures_getTriggerActions(CntrFeaturesImpl* features, int32_t trigger);
ZEL_API XCntrIndexer* TCntrFeatures_getEcSampleClockSources(CntrFeaturesImpl* features);
ZEL_API XCntrIndexer* TCntrFeatures_getPiSampleClockSources(CntrFeaturesImpl* features);
ZEL_API XCntrIndexer* TCntrFeatures_getPoSampleClockSources(CntrFeaturesImpl* features);
ZEL_API XCntrIndexer* TCntrFeatures_getUdSampleClockSources(CntrFeaturesImpl* features);

// The rest is by function, and its arrays and indexers are null when no counter has that function. Sources
// are `SignalDrop`, polarities `SignalPolarity` and out signals `OutSignalType`. `GateControlOfChannels` has
// an `int32_t` for each counter, not 0 where it can be gated. Ranges are in the unit of their setting.

// Event counting
ZEL_API XCntrIndexer* TCntrFeatures_getEcClockSources(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getEcClockPolarities(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getEcGateControlOfChannels(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getEcGatePolarities(CntrFeaturesImpl* features);

// Frequency measurement
ZEL_API XArray* TCntrFeatures_getFmMethods(CntrFeaturesImpl* features); // of `FreqMeasureMethod`

// One-shot
ZEL_API XCntrIndexer* TCntrFeatures_getOsClockSources(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getOsClockPolarities(CntrFeaturesImpl* features);
ZEL_API XCntrIndexer* TCntrFeatures_getOsGateSources(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getOsGatePolarities(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getOsOutSignals(CntrFeaturesImpl* features);
ZEL_API void TCntrFeatures_getOsDelayCountRange(CntrFeaturesImpl* features, MathInterval* range);

// Timer pulse
ZEL_API void TCntrFeatures_getTmrFrequencyRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API XArray* TCntrFeatures_getTmrGateControlOfChannels(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getTmrGatePolarities(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getTmrOutSignals(CntrFeaturesImpl* features);

// Pulse-width measurement
ZEL_API XArray* TCntrFeatures_getPiCascadeGroup(CntrFeaturesImpl* features); // of `CounterCascadeGroup`

// Pulse-width modulation
ZEL_API void TCntrFeatures_getPoHiPeriodRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getPoLoPeriodRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getPoOutCountRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API XArray* TCntrFeatures_getPoOutSignals(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getPoGateControlOfChannels(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getPoGatePolarities(CntrFeaturesImpl* features);
ZEL_API int32_t TCntrFeatures_getPoTriggerCount(CntrFeaturesImpl* features);
ZEL_API XCntrIndexer* TCntrFeatures_getPoTriggerSources(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getPoTriggerActions(CntrFeaturesImpl* features); // of `TriggerAction`
ZEL_API void TCntrFeatures_getPoTriggerDelayRange(CntrFeaturesImpl* features, MathInterval* range);

// Up/down counting, and its pulses at a match
ZEL_API XArray* TCntrFeatures_getUdCountingTypes(CntrFeaturesImpl* features);    // of `CountingType`
ZEL_API XArray* TCntrFeatures_getUdInitialValues(CntrFeaturesImpl* features);    // of `int32_t`
ZEL_API XArray* TCntrFeatures_getUdSnapEventSources(CntrFeaturesImpl* features); // of `EventId`
ZEL_API void TCntrFeatures_getUdValueResetTimes(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getCcpHiPeriodRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getCcpLoPeriodRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API void TCntrFeatures_getCcpOutCountRange(CntrFeaturesImpl* features, MathInterval* range);
ZEL_API XArray* TCntrFeatures_getCcpOutSignals(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getCcpGateControlOfChannels(CntrFeaturesImpl* features);
ZEL_API XArray* TCntrFeatures_getCcpGatePolarities(CntrFeaturesImpl* features);
ZEL_API ZelFlag TCntrFeatures_getCcpDataCtrlCodeSupported(CntrFeaturesImpl* features);

// Absolute encoders
ZEL_API XArray* TCntrFeatures_getAbsCodingTypes(CntrFeaturesImpl* features);      // of `CodingType`
ZEL_API XArray* TCntrFeatures_getAbsBaudrates(CntrFeaturesImpl* features);        // of `Baudrate`
ZEL_API XArray* TCntrFeatures_getAbsErrorRetTypes(CntrFeaturesImpl* features);    // of `ErrorRetType`
ZEL_API XArray* TCntrFeatures_getAbsLatchSignalEdges(CntrFeaturesImpl* features); // of `ActiveSignal`
ZEL_API XArray* TCntrFeatures_getAbsOutSignals(CntrFeaturesImpl* features);

#endif
