// Analog output: `CtrlInstantAo` writes on request, `CtrlBufferedAo` plays a buffer by the device's clock.
//
// A raw sample has `TAoFeatures_getDataSize` bytes, and the converter's code in those bits of it that
// `TAoFeatures_getDataMask` names. A scaled one is a `double` in the unit of the channel's range, such as
// volts or milliamperes.
#ifndef ZELK_ANALOG_OUTPUT_H
#define ZELK_ANALOG_OUTPUT_H

#include "zelk_clocked.h"
#include "zelk_ranges.h"

typedef struct AoChannelImpl AoChannelImpl;
typedef struct AoFeaturesImpl AoFeaturesImpl;

// ---------------------------------------------------------------------------------------------
// Both controls

ZEL_API AoFeaturesImpl* TAoCtrlBase_getFeatures(DaqCtrlBaseImpl* control);
ZEL_API XArray* TAoCtrlBase_getChannels(DaqCtrlBaseImpl* control); // of `AoChannelImpl`
ZEL_API int32_t TAoCtrlBase_getChannelCount(DaqCtrlBaseImpl* control);

// The volts at the reference input, for `V_ExternalRefUnipolar` and `V_ExternalRefBipolar`. Until they are
// set, writing values in these ranges answers `ErrorFuncNotInited`. The getters give those of channel 0. The
// setters set all channels, as near to `value` as the device allows; not while the control runs.
ZEL_API double TAoCtrlBase_getExtRefValueForUnipolar(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TAoCtrlBase_setExtRefValueForUnipolar(DaqCtrlBaseImpl* control, double value);
ZEL_API double TAoCtrlBase_getExtRefValueForBipolar(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TAoCtrlBase_setExtRefValueForBipolar(DaqCtrlBaseImpl* control, double value);

// ---------------------------------------------------------------------------------------------
// The instant control

// One sample each to `count` channels from `start` on: from `raw` or, when that is null, from `scaled`; on a
// KODA-249 from `scaled` or, when that is null, from `raw`. After the last channel it goes on at channel 0,
// but not on remote and fused devices. A value beyond the range is cut to it, with `Success`; with
// not-a-number among the values, the answer is `ErrorParamOutOfRange` and no output changes. `ErrorFuncBusy`
// during a clocked output.
ZEL_API ErrorCode TInstantAoCtrl_WriteAny(DaqCtrlBaseImpl* control, int32_t start, int32_t count, void* raw,
                                          double* scaled);

// ---------------------------------------------------------------------------------------------
// The buffered control
//
// See zelk_clocked.h. Its events come with `BfdAoEventArgs`:
//
//   EvtBufferedAoDataTransmitted  there is room for `Count` samples, from `Offset` on
//   EvtBufferedAoUnderrun         the output has played `Count` samples that the program had not renewed; 0
//                                 when it has reached the buffer's beginning since, and that can't be told
//   EvtBufferedAoCacheEmptied     the device's own cache has run dry
//   EvtBufferedAoTransStopped     the last sample has gone to the device
//   EvtBufferedAoStopped          the run has ended

ZEL_API ScanChannelImpl* TBufferedAoCtrl_getScanChannel(DaqCtrlBaseImpl* control);
ZEL_API ConvertClockImpl* TBufferedAoCtrl_getConvertClock(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TBufferedAoCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index); // 0 or 1

// Whether `Start` goes round the buffer without an end, or plays it once. Off at first; not while the control
// runs.
ZEL_API ZelFlag TBufferedAoCtrl_getStreaming(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedAoCtrl_setStreaming(DaqCtrlBaseImpl* control, uint8_t streaming);

ZEL_API ErrorCode TBufferedAoCtrl_Prepare(DaqCtrlBaseImpl* control);

// Puts samples behind those of the call before. What goes beyond a buffer's length is left out, with
// `WarningParamOutOfRange`. It prepares if need be, and doesn't wait for room. The samples are scaled when
// `elementSize` is `sizeof(double)`, else raw; `ErrorFuncNotSpted` for elements that are smaller than the
// device's.
//
// The buffer holds codes: samples that were written before `TAoChannel_setValueRange` are lost, or play as
// other values. What was never written plays as 0, or as the end of the range that is nearest to 0;
// not-a-number plays as the bottom of the range.
ZEL_API ErrorCode TBufferedAoCtrl_SetData(DaqCtrlBaseImpl* control, int32_t elementSize, int32_t count,
                                          void* data);

ZEL_API ErrorCode TBufferedAoCtrl_Start(DaqCtrlBaseImpl* control);

// Plays the prepared buffer once, and returns when the run has ended, also by `Stop`. The control is not
// `Running` meanwhile, and takes settings for the next run, but no new ranges.
ZEL_API ErrorCode TBufferedAoCtrl_RunOnce(DaqCtrlBaseImpl* control);

// `action` is a `StopAction`. The control is `Running` until the output has ended.
ZEL_API ErrorCode TBufferedAoCtrl_Stop(DaqCtrlBaseImpl* control, int32_t action);

ZEL_API void TBufferedAoCtrl_Release(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedAoCtrl_GetBufferStatus(DaqCtrlBaseImpl* control, int32_t* count, int32_t* offset);
ZEL_API void* TBufferedAoCtrl_getBuffer(DaqCtrlBaseImpl* control);
ZEL_API int32_t TBufferedAoCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// Channels

ZEL_API int32_t TAoChannel_getChannel(AoChannelImpl* channel);

// Not during a clocked output. In a new range the output goes to 0, or to the end that is nearest to 0, and
// has the range's own map. For a moment it can give any other value.
ZEL_API ValueRange TAoChannel_getValueRange(AoChannelImpl* channel);
ZEL_API ErrorCode TAoChannel_setValueRange(AoChannelImpl* channel, ValueRange range);

// The volts at the reference input, for this channel. Some devices have one value for all.
ZEL_API double TAoChannel_getExtRefUnipolar(AoChannelImpl* channel);
ZEL_API ErrorCode TAoChannel_setExtRefUnipolar(AoChannelImpl* channel, double value);
ZEL_API double TAoChannel_getExtRefBipolar(AoChannelImpl* channel);
ZEL_API ErrorCode TAoChannel_setExtRefBipolar(AoChannelImpl* channel, double value);

// The map from values to codes, as pieces one behind the other. Shift a code to its place in a raw sample; on
// a KODA-249 it stands there already. `size` is in bytes: for the getter the room on entry, and the map's
// size on return. It is not set while the control runs.
ZEL_API ErrorCode TAoChannel_getScaleTable(AoChannelImpl* channel, int32_t* size, MapFuncPiece* pieces);
ZEL_API ErrorCode TAoChannel_setScaleTable(AoChannelImpl* channel, int32_t size, MapFuncPiece* pieces);

// ---------------------------------------------------------------------------------------------
// What the device offers

ZEL_API int32_t TAoFeatures_getResolution(AoFeaturesImpl* features); // bits
ZEL_API int32_t TAoFeatures_getDataSize(AoFeaturesImpl* features);   // bytes of a raw sample
ZEL_API int32_t TAoFeatures_getDataMask(AoFeaturesImpl* features);   // its bits that hold the code
ZEL_API int32_t TAoFeatures_getChannelCountMax(AoFeaturesImpl* features);
ZEL_API XArray* TAoFeatures_getValueRanges(AoFeaturesImpl* features); // of `ValueRange`

// The volts that the reference input takes, and whether the outputs have the opposite sign.
ZEL_API ErrorCode TAoFeatures_getExternalRefRange(AoFeaturesImpl* features, MathInterval* range);
ZEL_API ZelFlag TAoFeatures_getExternalRefAntiPolar(AoFeaturesImpl* features);

// Clocked output. The first channel of a scan and the number of its channels are multiples of the two bases.
// Rates are in hertz.
ZEL_API ZelFlag TAoFeatures_getBufferedAoSupported(AoFeaturesImpl* features);
ZEL_API int32_t TAoFeatures_getSamplingMethod(AoFeaturesImpl* features); // a `SamplingMethod`
ZEL_API int32_t TAoFeatures_getChannelStartBase(AoFeaturesImpl* features);
ZEL_API int32_t TAoFeatures_getChannelCountBase(AoFeaturesImpl* features);
ZEL_API XArray* TAoFeatures_getConvertClockSources(AoFeaturesImpl* features); // of `SignalDrop`
ZEL_API ErrorCode TAoFeatures_getConvertClockRange(AoFeaturesImpl* features, MathInterval* range);

// Triggers, by their index. Arrays hold `SignalDrop` and `TriggerAction`.
ZEL_API int32_t TAoFeatures_getTriggerCount(AoFeaturesImpl* features);
ZEL_API ZelFlag TAoFeatures_getRetriggerable(AoFeaturesImpl* features);
ZEL_API XArray* TAoFeatures_getTriggerSources(AoFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TAoFeatures_getTriggerActions(AoFeaturesImpl* features, int32_t trigger);
ZEL_API ErrorCode TAoFeatures_getTriggerDelayRange(AoFeaturesImpl* features, int32_t trigger,
                                                   MathInterval* range);

#endif
