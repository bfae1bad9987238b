// Digital input and output: `CtrlInstantDi` and `CtrlInstantDo` work on request, `CtrlBufferedDi` and
// `CtrlBufferedDo` by the device's clock.
//
// A port is a byte with a bit for each of its lines. Channel n is bit n % 8 of port n / 8.
#ifndef ZELK_DIGITAL_H
#define ZELK_DIGITAL_H

#include "zelk_clocked.h"

typedef struct DiCosintPortImpl DiCosintPortImpl;
typedef struct DiintChannelImpl DiintChannelImpl;
typedef struct DioFeaturesImpl DioFeaturesImpl;
typedef struct DioPortImpl DioPortImpl;
typedef struct DiPmintPortImpl DiPmintPortImpl;

// ---------------------------------------------------------------------------------------------
// All four controls

ZEL_API DioFeaturesImpl* TDioCtrlBase_getFeatures(DaqCtrlBaseImpl* control);

// The ports with inputs for an input control, those with outputs for an output control.
ZEL_API int32_t TDioCtrlBase_getPortCount(DaqCtrlBaseImpl* control);
ZEL_API XArray* TDioCtrlBase_getPorts(DaqCtrlBaseImpl* control); // of `DioPortImpl`; null without a device

// ---------------------------------------------------------------------------------------------
// Instant input

// `count` ports from `start` on, going on at port 0 after the last. `WarningParamOutOfRange` when `start` or
// `count` had to be brought within the device's ports. Most devices answer `ErrorFuncBusy` during a clocked
// input.
ZEL_API ErrorCode TInstantDiCtrl_ReadAny(DaqCtrlBaseImpl* control, int32_t start, int32_t count,
                                         uint8_t* data);

// `value` receives 0 or 1. A bit beyond 7 is taken modulo 8, with `WarningParamOutOfRange`. A port that
// doesn't exist gets only that warning too, and leaves `value` as it was.
ZEL_API ErrorCode TInstantDiCtrl_ReadBit(DaqCtrlBaseImpl* control, int32_t port, int32_t bit, uint8_t* value);

// A `NosFltChannelImpl` for each input that has a noise filter. Null where there are none.
ZEL_API XArray* TInstantDiCtrl_getNoiseFilter(DaqCtrlBaseImpl* control);

// The filters hold back pulses that are shorter than this, in seconds or milliseconds: see the list of
// devices.
ZEL_API double TInstantDiCtrl_getNoiseFilterBlockTime(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TInstantDiCtrl_setNoiseFilterBlockTime(DaqCtrlBaseImpl* control, double time);

// What can raise an interrupt. Each array is null where the device has nothing of the kind, and an object's
// index need not be its channel or port. Handlers are added for the event named here, and get
// `DiSnapEventArgs`.
//
//   `DiintChannelImpl`  EvtDiInterrupt     an edge at one channel
//   `DiCosintPortImpl`  EvtDiStatusChange  a change at some lines of a port
//   `DiPmintPortImpl`   EvtDiPatternMatch  a pattern at some lines of a port
ZEL_API XArray* TInstantDiCtrl_getDiintChannels(DaqCtrlBaseImpl* control);
ZEL_API XArray* TInstantDiCtrl_getDiCosintPorts(DaqCtrlBaseImpl* control);
ZEL_API XArray* TInstantDiCtrl_getDiPmintPorts(DaqCtrlBaseImpl* control);

// Arms the channels that are enabled and the ports that have a mask. One that fails doesn't keep the others
// from being armed; the last failure is the answer. `ErrorFuncNotSpted` on a device without interrupts.
// The RV modules take no snapshots for a program that only reads: `ErrorPrivilegeNotHeld`.
ZEL_API ErrorCode TInstantDiCtrl_SnapStart(DaqCtrlBaseImpl* control);

// Disarms all, and waits for the handlers that are running for them.
ZEL_API ErrorCode TInstantDiCtrl_SnapStop(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// Interrupts

ZEL_API int32_t TDiintChannel_getChannel(DiintChannelImpl* channel);

// Enabling takes effect with the next `TInstantDiCtrl_SnapStart`, disabling with the next `SnapStop`. A
// program that only reads can enable a channel, but not choose its edge.
ZEL_API ZelFlag TDiintChannel_getEnabled(DiintChannelImpl* channel);
ZEL_API ErrorCode TDiintChannel_setEnabled(DiintChannelImpl* channel, uint8_t enabled);
ZEL_API ActiveSignal TDiintChannel_getTrigEdge(DiintChannelImpl* channel);
ZEL_API ErrorCode TDiintChannel_setTrigEdge(DiintChannelImpl* channel, ActiveSignal edge);
ZEL_API ZelFlag TDiintChannel_getGated(DiintChannelImpl* channel);
ZEL_API ErrorCode TDiintChannel_setGated(DiintChannelImpl* channel, uint8_t gated);

// A mask has a set bit for each line that is watched; 0 switches the port's interrupt off. Lines that are no
// inputs are left out, with `WarningPropValueConflict`.
ZEL_API int32_t TDiCosintPort_getPort(DiCosintPortImpl* port);
ZEL_API uint8_t TDiCosintPort_getMask(DiCosintPortImpl* port);
ZEL_API ErrorCode TDiCosintPort_setMask(DiCosintPortImpl* port, uint8_t mask);

// The interrupt comes when the lines of the mask have the levels of the pattern.
ZEL_API int32_t TDiPmintPort_getPort(DiPmintPortImpl* port);
ZEL_API uint8_t TDiPmintPort_getMask(DiPmintPortImpl* port);
ZEL_API ErrorCode TDiPmintPort_setMask(DiPmintPortImpl* port, uint8_t mask);
ZEL_API uint8_t TDiPmintPort_getPattern(DiPmintPortImpl* port);
ZEL_API ErrorCode TDiPmintPort_setPattern(DiPmintPortImpl* port, uint8_t pattern);

// ---------------------------------------------------------------------------------------------
// Instant output

// `count` ports from `start` on; `ErrorFuncBusy` during a clocked output. For lines that are inputs it does
// nothing, with `Success`. The KL-258-BE, KX-459-B and KX-438-B put what they have written in place of
// `data`.
ZEL_API ErrorCode TInstantDoCtrl_WriteAny(DaqCtrlBaseImpl* control, int32_t start, int32_t count,
                                          uint8_t* data);

// `bit` is 0 to 7, `value` 0 or 1. The port's other lines stay as they are.
ZEL_API ErrorCode TInstantDoCtrl_WriteBit(DaqCtrlBaseImpl* control, int32_t port, int32_t bit, uint8_t value);

// Read the outputs back; otherwise like the functions of instant input.
ZEL_API ErrorCode TInstantDoCtrl_ReadAny(DaqCtrlBaseImpl* control, int32_t start, int32_t count,
                                         uint8_t* data);
ZEL_API ErrorCode TInstantDoCtrl_ReadBit(DaqCtrlBaseImpl* control, int32_t port, int32_t bit, uint8_t* value);

// ---------------------------------------------------------------------------------------------
// Ports

ZEL_API int32_t TDioPort_getPort(DioPortImpl* port);

// `ErrorPropReadOnly` on a device without programmable ports. Some ports turn only as a whole.
ZEL_API DioPortDir TDioPort_getDirection(DioPortImpl* port);
ZEL_API ErrorCode TDioPort_setDirection(DioPortImpl* port, DioPortDir direction);

// Only input controls have these: a set bit for each line that reads inverted, and a `DiOpenState`. On USB
// modules snapshots and clocked samples are inverted, too, on cards they aren't. Interrupts go by the wire.
ZEL_API uint8_t TDioPort_getDiInversePort(DioPortImpl* port);
ZEL_API ErrorCode TDioPort_setDiInversePort(DioPortImpl* port, uint8_t value);
ZEL_API uint8_t TDioPort_getDiOpenState(DioPortImpl* port);
ZEL_API ErrorCode TDioPort_setDiOpenState(DioPortImpl* port, uint8_t value);

// The levels that the outputs start with. Only RV modules do start with them.
ZEL_API uint8_t TDioPort_getDoPresetValue(DioPortImpl* port);
ZEL_API ErrorCode TDioPort_setDoPresetValue(DioPortImpl* port, uint8_t value);
ZEL_API DoCircuitType TDioPort_getDoCircuitType(DioPortImpl* port);
ZEL_API ErrorCode TDioPort_setDoCircuitType(DioPortImpl* port, DoCircuitType type);

// ---------------------------------------------------------------------------------------------
// Clocked input
//
// See zelk_clocked.h; a sample is the byte of one port. The events `EvtBufferedDiDataReady`, `Overrun`,
// `CacheOverflow` and `Stopped` are like those of analog input, and come with `BfdDiEventArgs`.

ZEL_API ScanPortImpl* TBufferedDiCtrl_getScanPort(DaqCtrlBaseImpl* control);
ZEL_API ConvertClockImpl* TBufferedDiCtrl_getConvertClock(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBufferedDiCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index); // 0 or 1

ZEL_API ErrorCode TBufferedDiCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedDiCtrl_Start(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedDiCtrl_Stop(DaqCtrlBaseImpl* control);
ZEL_API void TBufferedDiCtrl_Release(DaqCtrlBaseImpl* control);

// The last four arguments may be null, and are those of `TWaveformAiCtrl_GetData`.
ZEL_API ErrorCode TBufferedDiCtrl_GetData(DaqCtrlBaseImpl* control, int32_t count, uint8_t* data,
                                          int32_t timeout, int32_t* returned, double* startTime,
                                          int32_t* markCount, DataMark* marks);

ZEL_API ErrorCode TBufferedDiCtrl_GetBufferStatus(DaqCtrlBaseImpl* control, int32_t* count, int32_t* offset);
ZEL_API void* TBufferedDiCtrl_getBuffer(DaqCtrlBaseImpl* control);
ZEL_API int32_t TBufferedDiCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// Clocked output
//
// See zelk_clocked.h. The events `EvtBufferedDoDataTransmitted`, `Underrun`, `CacheEmptied`, `TransStopped`
// and `Stopped` are like those of analog output, and come with `BfdDoEventArgs`. Lines that are inputs play
// nothing, with `Success`: see `TDioPort_setDirection`.

ZEL_API ScanPortImpl* TBufferedDoCtrl_getScanPort(DaqCtrlBaseImpl* control);
ZEL_API ConvertClockImpl* TBufferedDoCtrl_getConvertClock(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBufferedDoCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index); // 0 or 1

ZEL_API ErrorCode TBufferedDoCtrl_Prepare(DaqCtrlBaseImpl* control);

// Puts samples behind those of the call before. What goes beyond a buffer's length is left out, with
// `WarningParamOutOfRange`. It prepares if need be, and doesn't wait for room.
ZEL_API ErrorCode TBufferedDoCtrl_SetData(DaqCtrlBaseImpl* control, int32_t count, uint8_t* data);

// Goes round the buffer without an end when the section count is 0, else plays the record.
ZEL_API ErrorCode TBufferedDoCtrl_Start(DaqCtrlBaseImpl* control);

// Plays the prepared record, and returns when the run has ended. `ErrorPropValueConflict` when the section
// count or the cycles are 0.
ZEL_API ErrorCode TBufferedDoCtrl_RunOnce(DaqCtrlBaseImpl* control);

// `action` is a `StopAction`. The control is `Running` until the output has ended.
ZEL_API ErrorCode TBufferedDoCtrl_Stop(DaqCtrlBaseImpl* control, int32_t action);

ZEL_API void TBufferedDoCtrl_Release(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedDoCtrl_GetBufferStatus(DaqCtrlBaseImpl* control, int32_t* count, int32_t* offset);
ZEL_API void* TBufferedDoCtrl_getBuffer(DaqCtrlBaseImpl* control);
ZEL_API int32_t TBufferedDoCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// What the device offers
//
// FLAGS is an array with a `uint8_t` for each channel, not 0 where it has the feature. MASKS is one with a
// `uint8_t` for each port, with a set bit for each line that has it now: other directions change them.

ZEL_API ZelFlag TDioFeatures_getDiSupported(DioFeaturesImpl* features);
ZEL_API ZelFlag TDioFeatures_getDoSupported(DioFeaturesImpl* features);
ZEL_API int32_t TDioFeatures_getPortCount(DioFeaturesImpl* features);       // as `TDioCtrlBase_getPortCount`
ZEL_API int32_t TDioFeatures_getChannelCountMax(DioFeaturesImpl* features); // the lines of these ports
ZEL_API ZelFlag TDioFeatures_getPortProgrammable(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getPortsType(DioFeaturesImpl* features);  // of `DioPortType` as `uint8_t`
ZEL_API XArray* TDioFeatures_getDiDataMask(DioFeaturesImpl* features); // MASKS of the inputs
ZEL_API XArray* TDioFeatures_getDoDataMask(DioFeaturesImpl* features); // MASKS of the outputs

ZEL_API ZelFlag TDioFeatures_getDiNoiseFilterSupported(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiNoiseFilterOfChannels(DioFeaturesImpl* features); // FLAGS
ZEL_API ErrorCode TDioFeatures_getDiNoiseFilterBlockTimeRange(DioFeaturesImpl* features, MathInterval* range);

ZEL_API ZelFlag TDioFeatures_getDiintSupported(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiintOfChannels(DioFeaturesImpl* features);   // FLAGS
ZEL_API XArray* TDioFeatures_getDiintTriggerEdges(DioFeaturesImpl* features); // of `ActiveSignal`
ZEL_API ZelFlag TDioFeatures_getDiintGateSupported(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiintGateOfChannels(DioFeaturesImpl* features); // FLAGS
ZEL_API ZelFlag TDioFeatures_getDiCosintSupported(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiCosintOfPorts(DioFeaturesImpl* features); // MASKS, or null
ZEL_API ZelFlag TDioFeatures_getDiPmintSupported(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiPmintOfPorts(DioFeaturesImpl* features);     // MASKS, or null
ZEL_API XArray* TDioFeatures_getDiSnapEventSources(DioFeaturesImpl* features); // of `EventId`

ZEL_API XArray* TDioFeatures_getDoCircuitSelectableTypes(DioFeaturesImpl* features); // of `DoCircuitType`
ZEL_API XArray* TDioFeatures_getDoFreezeSignalSources(DioFeaturesImpl* features);    // of `SignalDrop`
ZEL_API int32_t TDioFeatures_getDoPresetValueDepository(DioFeaturesImpl* features);

// In milliseconds; see `KvxDoReflectWdtLockStart`.
ZEL_API ErrorCode TDioFeatures_getDoReflectWdtFeedIntervalRange(DioFeaturesImpl* features,
                                                                MathInterval* range);

// Clocked input and output. Rates are in hertz, and triggers go by their index. Arrays of sources hold
// `SignalDrop`, those of actions `TriggerAction`. A sampling method is a `SamplingMethod`, and `SourceVrg`
// the `ValueRange` of an analog trigger input.
ZEL_API int32_t TDioFeatures_getResolution(DioFeaturesImpl* features); // bits
ZEL_API int32_t TDioFeatures_getDataSize(DioFeaturesImpl* features);   // bytes of a sample

ZEL_API ZelFlag TDioFeatures_getBufferedDiSupported(DioFeaturesImpl* features);
ZEL_API int32_t TDioFeatures_getDiSamplingMethod(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiConvertClockSources(DioFeaturesImpl* features);
ZEL_API ErrorCode TDioFeatures_getDiConvertClockRange(DioFeaturesImpl* features, MathInterval* range);
ZEL_API int32_t TDioFeatures_getDiTriggerCount(DioFeaturesImpl* features);
ZEL_API ZelFlag TDioFeatures_getDiRetriggerable(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDiTriggerSources(DioFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TDioFeatures_getDiTriggerActions(DioFeaturesImpl* features, int32_t trigger);
ZEL_API ErrorCode TDioFeatures_getDiTriggerDelayRange(DioFeaturesImpl* features, int32_t trigger,
                                                      MathInterval* range);
ZEL_API int32_t TDioFeatures_getDiTriggerSourceVrg(DioFeaturesImpl* features, int32_t trigger);
ZEL_API double TDioFeatures_getDiTriggerHysteresisIndexMax(DioFeaturesImpl* features, int32_t trigger);
ZEL_API int32_t TDioFeatures_getDiTriggerHysteresisIndexStep(DioFeaturesImpl* features, int32_t trigger);

ZEL_API ZelFlag TDioFeatures_getBufferedDoSupported(DioFeaturesImpl* features);
ZEL_API int32_t TDioFeatures_getDoSamplingMethod(DioFeaturesImpl* features);
ZEL_API XArray* TDioFeatures_getDoConvertClockSources(DioFeaturesImpl* features);
ZEL_API ErrorCode TDioFeatures_getDoConvertClockRange(DioFeaturesImpl* features, MathInterval* range);
ZEL_API int32_t TDioFeatures_getDoTriggerCount(DioFeaturesImpl* features);
ZEL_API ZelFlag TDioFeatures_getDoRetriggerable(DioFeaturesImpl* features); // always 0
ZEL_API XArray* TDioFeatures_getDoTriggerSources(DioFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TDioFeatures_getDoTriggerActions(DioFeaturesImpl* features, int32_t trigger);
ZEL_API ErrorCode TDioFeatures_getDoTriggerDelayRange(DioFeaturesImpl* features, int32_t trigger,
                                                      MathInterval* range);
ZEL_API int32_t TDioFeatures_getDoTriggerSourceVrg(DioFeaturesImpl* features, int32_t trigger);
ZEL_API double TDioFeatures_getDoTriggerHysteresisIndexMax(DioFeaturesImpl* features, int32_t trigger);
ZEL_API int32_t TDioFeatures_getDoTriggerHysteresisIndexStep(DioFeaturesImpl* features, int32_t trigger);

#endif
