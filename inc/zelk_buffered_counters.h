// Counters that work by a sample clock. They behave as zelk_clocked.h says, but each counter has a buffer of
// its own, which `channel` names; `TCntrCtrlBase_setEnabled` starts and stops them; and they prepare anew for
// each run. So a modulator has to get its pulses again before each: without, it gives one of 100 seconds. Set
// the record, the sample clock and the lengths before `Prepare`: a control that is `Prepared` doesn't notice
// a change of them. An overrun costs all the samples in the buffer, not only the oldest. The four kinds have
// these in common:
//
//   ChannelMap    In place of the range: a byte for each of the device's counters, not 0 for those that take
//                 part. Not set while the control runs.
//   SampleClkSrc  One of the sample clock sources in the features, else `ErrorPropValueNotSpted`. The clock
//                 of an input comes from outside, and has no rate to set.
//   getTrigger    0 to 3. Every counter that takes part gets the settings of trigger 0.
//
// Handlers are added for the events named here, hear all counters that take part, and get `BfdCntrEventArgs`.
// The events are like those of analog input and output.
//
//   inputs     EvtCiDataReady, EvtCiOverrun, EvtCiCacheOverflow, EvtCntrStopped
//   modulator  EvtCoDataTransmitted, EvtCoUnderrun, EvtCoCacheEmptied, EvtCoTransStopped, EvtCntrStopped
#ifndef ZELK_BUFFERED_COUNTERS_H
#define ZELK_BUFFERED_COUNTERS_H

#include "zelk_counters.h"

// ---------------------------------------------------------------------------------------------
// `CtrlBfdEventCounter`: a sample is a count, a `uint32_t`

ZEL_API XArray* TBfdEcCtrl_getChannels(DaqCtrlBaseImpl* control); // of `EcChannelImpl`
ZEL_API ErrorCode TBfdEcCtrl_getChannelMap(DaqCtrlBaseImpl* control, int32_t count, uint8_t* map);
ZEL_API ErrorCode TBfdEcCtrl_setChannelMap(DaqCtrlBaseImpl* control, int32_t count, const uint8_t* map);
ZEL_API SignalDrop TBfdEcCtrl_getSampleClkSrc(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdEcCtrl_setSampleClkSrc(DaqCtrlBaseImpl* control, SignalDrop source);
ZEL_API RecordImpl* TBfdEcCtrl_getRecord(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBfdEcCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index);
ZEL_API ErrorCode TBfdEcCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API void TBfdEcCtrl_Release(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdEcCtrl_GetData(DaqCtrlBaseImpl* control, int32_t channel, int32_t count, void* data,
                                     int32_t timeout, int32_t* returned);
ZEL_API ErrorCode TBfdEcCtrl_getBufferStatus(DaqCtrlBaseImpl* control, int32_t channel, int32_t* count,
                                             int32_t* offset);
ZEL_API int32_t TBfdEcCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// `CtrlBfdUdCounter`: a sample is a count, a `uint32_t`

ZEL_API XArray* TBfdUdCounterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `UdChannelImpl`
ZEL_API ErrorCode TBfdUdCounterCtrl_getChannelMap(DaqCtrlBaseImpl* control, int32_t count, uint8_t* map);
ZEL_API ErrorCode TBfdUdCounterCtrl_setChannelMap(DaqCtrlBaseImpl* control, int32_t count,
                                                  const uint8_t* map);
ZEL_API SignalDrop TBfdUdCounterCtrl_getSampleClkSrc(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdUdCounterCtrl_setSampleClkSrc(DaqCtrlBaseImpl* control, SignalDrop source);
ZEL_API RecordImpl* TBfdUdCounterCtrl_getRecord(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBfdUdCounterCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index);
ZEL_API ErrorCode TBfdUdCounterCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API void TBfdUdCounterCtrl_Release(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdUdCounterCtrl_GetData(DaqCtrlBaseImpl* control, int32_t channel, int32_t count,
                                            void* data, int32_t timeout, int32_t* returned);
ZEL_API ErrorCode TBfdUdCounterCtrl_getBufferStatus(DaqCtrlBaseImpl* control, int32_t channel, int32_t* count,
                                                    int32_t* offset);
ZEL_API int32_t TBfdUdCounterCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// `CtrlBfdPwMeter`: a sample is a `PulseWidth`
//
// The buffer holds half as many samples as `getBufferCapacity` tells.

ZEL_API XArray* TBfdPwMeterCtrl_getChannels(DaqCtrlBaseImpl* control); // of `PiChannelImpl`
ZEL_API ErrorCode TBfdPwMeterCtrl_getChannelMap(DaqCtrlBaseImpl* control, int32_t count, uint8_t* map);
ZEL_API ErrorCode TBfdPwMeterCtrl_setChannelMap(DaqCtrlBaseImpl* control, int32_t count, const uint8_t* map);
ZEL_API SignalDrop TBfdPwMeterCtrl_getSampleClkSrc(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwMeterCtrl_setSampleClkSrc(DaqCtrlBaseImpl* control, SignalDrop source);
ZEL_API RecordImpl* TBfdPwMeterCtrl_getRecord(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBfdPwMeterCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index);
ZEL_API ErrorCode TBfdPwMeterCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API void TBfdPwMeterCtrl_Release(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwMeterCtrl_GetData(DaqCtrlBaseImpl* control, int32_t channel, int32_t count,
                                          void* data, int32_t timeout, int32_t* returned);
ZEL_API ErrorCode TBfdPwMeterCtrl_getBufferStatus(DaqCtrlBaseImpl* control, int32_t channel, int32_t* count,
                                                  int32_t* offset);
ZEL_API int32_t TBfdPwMeterCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// `CtrlBfdPwModulator`: a sample is a `PulseWidth`

ZEL_API XArray* TBfdPwModulatorCtrl_getChannels(DaqCtrlBaseImpl* control); // of `PoChannelImpl`
ZEL_API ErrorCode TBfdPwModulatorCtrl_getChannelMap(DaqCtrlBaseImpl* control, int32_t count, uint8_t* map);
ZEL_API ErrorCode TBfdPwModulatorCtrl_setChannelMap(DaqCtrlBaseImpl* control, int32_t count,
                                                    const uint8_t* map);
ZEL_API SignalDrop TBfdPwModulatorCtrl_getSampleClkSrc(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwModulatorCtrl_setSampleClkSrc(DaqCtrlBaseImpl* control, SignalDrop source);
ZEL_API TriggerImpl* TBfdPwModulatorCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index);

// The lengths of each counter's buffer and of its sections, in samples.
ZEL_API int32_t TBfdPwModulatorCtrl_getSamples(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwModulatorCtrl_setSamples(DaqCtrlBaseImpl* control, int32_t samples);
ZEL_API int32_t TBfdPwModulatorCtrl_getIntervalCount(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwModulatorCtrl_setIntervalCount(DaqCtrlBaseImpl* control, int32_t count);

// Whether it goes round the buffer without an end, or plays it once. Off at first.
ZEL_API ZelFlag TBfdPwModulatorCtrl_getStreaming(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBfdPwModulatorCtrl_setStreaming(DaqCtrlBaseImpl* control, uint8_t streaming);

ZEL_API ErrorCode TBfdPwModulatorCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API void TBfdPwModulatorCtrl_Release(DaqCtrlBaseImpl* control);

// Puts samples behind those of the call before. What there is no room for is left out, with
// `WarningParamOutOfRange`. It prepares if need be, and doesn't wait.
ZEL_API ErrorCode TBfdPwModulatorCtrl_SetData(DaqCtrlBaseImpl* control, int32_t channel, int32_t count,
                                              void* data);
ZEL_API ErrorCode TBfdPwModulatorCtrl_getBufferStatus(DaqCtrlBaseImpl* control, int32_t channel,
                                                      int32_t* count, int32_t* offset);
ZEL_API int32_t TBfdPwModulatorCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

#endif
