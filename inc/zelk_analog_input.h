// Analog input: `CtrlInstantAi` reads on request, `CtrlWaveformAi` and `CtrlBufferedAi` by the device's
// clock.
//
// A raw sample has `TAiFeatures_getDataSize` bytes. Its bits within `TAiFeatures_getDataMask` are the
// converter's code; the others can be anything. A scaled one is a `double` in the unit of the channel's
// range, such as volts, milliamperes or degrees Celsius. But ranges in millivolts give volts.
#ifndef ZELK_ANALOG_INPUT_H
#define ZELK_ANALOG_INPUT_H

#include "zelk_clocked.h"
#include "zelk_ranges.h"

typedef struct AiChannelImpl AiChannelImpl;
typedef struct AiFeaturesImpl AiFeaturesImpl;
typedef struct CjcSettingImpl CjcSettingImpl;

// ---------------------------------------------------------------------------------------------
// All three controls

ZEL_API AiFeaturesImpl* TAiCtrlBase_getFeatures(DaqCtrlBaseImpl* control);

// An `AiChannelImpl` for each input of the device, differential or not.
ZEL_API XArray* TAiCtrlBase_getChannels(DaqCtrlBaseImpl* control);

// The channels that can be read as the inputs are connected now: a differential pair counts once.
ZEL_API int32_t TAiCtrlBase_getChannelCount(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// The instant control

// One sample each of `count` channels from `start` on, going on at channel 0 after the last. `raw` or
// `scaled` may be null. `WarningParamOutOfRange` when `start` or `count` had to be brought within the
// device's channels. Most devices answer `ErrorFuncBusy` during a clocked acquisition. `start` is a channel's
// own number; a differential pair gives one sample, and the next channel's follows it.
ZEL_API ErrorCode TInstantAiCtrl_ReadAny(DaqCtrlBaseImpl* control, int32_t start, int32_t count, void* raw,
                                         double* scaled);

// Null where `TAiFeatures_getThermoSupported` answers 0.
ZEL_API CjcSettingImpl* TInstantAiCtrl_getCjc(DaqCtrlBaseImpl* control);

// Some devices convert all the time, and `ReadAny` gives their latest samples. These set the rate in hertz
// and the channels of that.
ZEL_API double TInstantAiCtrl_getAutoConvertClockRate(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TInstantAiCtrl_setAutoConvertClockRate(DaqCtrlBaseImpl* control, double rate);
ZEL_API int32_t TInstantAiCtrl_getAutoConvertChannelStart(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TInstantAiCtrl_setAutoConvertChannelStart(DaqCtrlBaseImpl* control, int32_t start);
ZEL_API int32_t TInstantAiCtrl_getAutoConvertChannelCount(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TInstantAiCtrl_setAutoConvertChannelCount(DaqCtrlBaseImpl* control, int32_t count);

// ---------------------------------------------------------------------------------------------
// The waveform control
//
// `GetData` can wait for data, and gives their times and marks; see zelk_clocked.h. The events come with
// `BfdAiEventArgs`:
//
//   EvtBufferedAiDataReady      `Count` samples can be read, from `Offset` on
//   EvtBufferedAiOverrun        samples were written over before the program had read them
//   EvtBufferedAiCacheOverflow  samples were lost in the device, before they reached the buffer
//   EvtBufferedAiStopped        the run has ended; `Count` samples are left
//   EvtBufferedAiBurnOut        the wire of a sensor is broken
//   EvtBufferedAiTimeStampOverrun, EvtBufferedAiTimeStampCacheOverflow, EvtBufferedAiMarkOverrun
//                               time stamps or marks were lost

ZEL_API ConversionImpl* TWaveformAiCtrl_getConversion(DaqCtrlBaseImpl* control);
ZEL_API RecordImpl* TWaveformAiCtrl_getRecord(DaqCtrlBaseImpl* control);
ZEL_API TriggerImpl* TWaveformAiCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index); // 0 to 3

ZEL_API ErrorCode TWaveformAiCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TWaveformAiCtrl_Start(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TWaveformAiCtrl_Stop(DaqCtrlBaseImpl* control);
ZEL_API void TWaveformAiCtrl_Release(DaqCtrlBaseImpl* control);

// `elementSize` is `sizeof(double)` for scaled samples or the data size for raw ones; `ErrorFuncNotSpted` for
// any other. The last four arguments may be null. `startTime` receives the time of the first sample in
// seconds, on the host's monotonic clock where the device has time stamps, and 0 on a device that keeps no
// times. `markCount` is the room in `marks` on entry, and the number of marks on return.
ZEL_API ErrorCode TWaveformAiCtrl_GetData(DaqCtrlBaseImpl* control, int32_t elementSize, int32_t count,
                                          void* data, int32_t timeout, int32_t* returned, double* startTime,
                                          int32_t* markCount, DataMark* marks);

ZEL_API ErrorCode TWaveformAiCtrl_GetBufferStatus(DaqCtrlBaseImpl* control, int32_t* count, int32_t* offset);
ZEL_API void* TWaveformAiCtrl_getBuffer(DaqCtrlBaseImpl* control);
ZEL_API int32_t TWaveformAiCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// The buffered control
//
// `GetData` takes the data that are there, as a rule in a handler of `EvtBufferedAiDataReady`. The events are
// the first five of the waveform control.

ZEL_API ScanChannelImpl* TBufferedAiCtrl_getScanChannel(DaqCtrlBaseImpl* control);
ZEL_API ConvertClockImpl* TBufferedAiCtrl_getConvertClock(DaqCtrlBaseImpl* control);
ZEL_API ScanClockImpl* TBufferedAiCtrl_getScanClock(DaqCtrlBaseImpl* control); // null without burst scans
ZEL_API TriggerImpl* TBufferedAiCtrl_getTrigger(DaqCtrlBaseImpl* control, int32_t index); // 0 to 3

// Whether `Start` runs without an end, or fills the buffer once. Off at first; not while the control runs.
ZEL_API ZelFlag TBufferedAiCtrl_getStreaming(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedAiCtrl_setStreaming(DaqCtrlBaseImpl* control, uint8_t streaming);

ZEL_API ErrorCode TBufferedAiCtrl_Prepare(DaqCtrlBaseImpl* control);
ZEL_API ErrorCode TBufferedAiCtrl_Start(DaqCtrlBaseImpl* control);

// Prepares if need be, fills the buffer once, and returns when the run has ended. `WarningFuncStopped` when
// the control has lost its buffer or its device meanwhile.
ZEL_API ErrorCode TBufferedAiCtrl_RunOnce(DaqCtrlBaseImpl* control);

ZEL_API ErrorCode TBufferedAiCtrl_Stop(DaqCtrlBaseImpl* control);
ZEL_API void TBufferedAiCtrl_Release(DaqCtrlBaseImpl* control);

// Takes up to `count` samples. It doesn't wait, nor tell how many there were: ask for no more than the event
// or `GetBufferStatus` has reported. `elementSize` is as for the waveform control.
ZEL_API ErrorCode TBufferedAiCtrl_GetData(DaqCtrlBaseImpl* control, int32_t elementSize, int32_t count,
                                          void* data);

ZEL_API ErrorCode TBufferedAiCtrl_GetBufferStatus(DaqCtrlBaseImpl* control, int32_t* count, int32_t* offset);
ZEL_API void* TBufferedAiCtrl_getBuffer(DaqCtrlBaseImpl* control);

// Before the control is prepared: the length that it will ask for.
ZEL_API int32_t TBufferedAiCtrl_getBufferCapacity(DaqCtrlBaseImpl* control);

// ---------------------------------------------------------------------------------------------
// Channels
//
// The setters answer `ErrorFuncBusy` while the control runs.

ZEL_API int32_t TAiChannel_getChannel(AiChannelImpl* channel);

// The place of its sample in a read of all channels from channel 0 on. Both inputs of a differential pair
// have the same, and those behind them move up. -1 on devices without such pairs. All functions take a
// channel's own number.
ZEL_API int32_t TAiChannel_getLogicalNumber(AiChannelImpl* channel);

// Range and connection also change for the other input of a pair, or all inputs, where the hardware ties them
// together. What is read after a change of range is scaled by the new one, also when another control has
// changed it during a run.
ZEL_API ValueRange TAiChannel_getValueRange(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setValueRange(AiChannelImpl* channel, ValueRange range);
ZEL_API AiSignalType TAiChannel_getSignalType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setSignalType(AiChannelImpl* channel, AiSignalType type);

ZEL_API CouplingType TAiChannel_getCouplingType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setCouplingType(AiChannelImpl* channel, CouplingType type);
ZEL_API ImpedanceType TAiChannel_getImpedanceType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setImpedanceType(AiChannelImpl* channel, ImpedanceType type);
ZEL_API IepeType TAiChannel_getIepeType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setIepeType(AiChannelImpl* channel, IepeType type);

// Frequencies are in hertz. The second one is for filters that have two.
ZEL_API FilterType TAiChannel_getFilterType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setFilterType(AiChannelImpl* channel, FilterType type);
ZEL_API double TAiChannel_getFilterCutoffFreq(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setFilterCutoffFreq(AiChannelImpl* channel, double frequency);
ZEL_API double TAiChannel_getFilterCutoffFreq1(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setFilterCutoffFreq1(AiChannelImpl* channel, double frequency);

// What the channel reads when its sensor's wire is broken, and the values for `ParticularValue`: with an open
// wire, and with a short circuit.
ZEL_API BurnoutRetType TAiChannel_getBurnoutRetType(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setBurnoutRetType(AiChannelImpl* channel, BurnoutRetType type);
ZEL_API double TAiChannel_getBurnoutRetValue(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setBurnoutRetValue(AiChannelImpl* channel, double value);
ZEL_API double TAiChannel_getBurnShortRetValue(AiChannelImpl* channel);
ZEL_API ErrorCode TAiChannel_setBurnShortRetValue(AiChannelImpl* channel, double value);

// The sensor at a bridge input. This is a strain gauge of 350 ohms in a quarter bridge, for strains of up to
// 2 % either way:
//
//   L"type:4;vex:5;min:-0.02;max:0.02;res:350;sensor:0;gf:2.1;pos_ratio:0.3;method:0"
//
//   type       the bridge, a `MeasureType`: 2 full, 3 half, 4 quarter. It must come first
//   vex        volts of excitation, 2.5 or 5
//   min, max   the readings that are expected. Others are cut to these, which are 0 and 1 at first
//   res        ohms of the bridge: 120, 350 or 1000. It can't be left out
//   sensor     0 for strain gauges, 1 for any other sensor with a bridge, as at first
//   gf         the gauge factor; without it a strain gauge reads not-a-number
//   pos_ratio  Poisson's ratio
//   method     how the gauges are placed; 0 in a quarter bridge
//                0  full: all along the strain
//                1  full: two along it and two across, on a part that bends
//                2  full: two along it and two across, on a part that is stretched
//                3  half: one along it and one across
//                4  half: both along it, on opposite sides of a part that bends
//   scale      for other sensors: a factor for the bridge's output in volts per volt, and an offset, as in
//              `scale:1000,0`; `10,0` at first
//
// Numbers have a decimal point, whatever the locale. `gf` and `pos_ratio` are 0 when they are left out; the
// other keys keep their values.
//
// Each program that opens the device has to describe its sensors anew. One that only reads can't, and gets
// readings by the values named "at first", whatever range and description tell. The description chooses the
// range; `TAiChannel_setValueRange` does nothing.
//
// `TAiCtrlBase_runSensorCalibration`, which only the tables of zelk_tables.h have, takes the present reading
// for 0: call it again after each change of the description.
//
// The getter's numbers have two decimals: a `max` of 0.003 returns as 0.00. Its `length` is the room in
// characters on entry, and the text's length with its terminator on return. The setter ignores `length`, and
// refuses a text with braces.
ZEL_API ErrorCode TAiChannel_getSensorDescription(AiChannelImpl* channel, int32_t* length, wchar_t* text);
ZEL_API ErrorCode TAiChannel_setSensorDescription(AiChannelImpl* channel, int32_t length,
                                                  const wchar_t* text);

// The map from codes to values, as pieces one behind the other. A code is a raw sample without the bits
// outside the data mask. A map that a program has given stays until the range of this channel changes or the
// program's last writing control lets go of the device; those in `ModeRead` don't have it. A KODA-268 applies
// its sensor's `scale` to the result. `size` is in bytes: for the getter the room on entry, and the map's
// size on return.
ZEL_API ErrorCode TAiChannel_getScaleTable(AiChannelImpl* channel, int32_t* size, MapFuncPiece* pieces);
ZEL_API ErrorCode TAiChannel_setScaleTable(AiChannelImpl* channel, int32_t size, MapFuncPiece* pieces);

// ---------------------------------------------------------------------------------------------
// Cold-junction compensation of thermocouples
//
// Today's devices give finished temperatures and have none of these settings: what the getters tell is not
// measured.

// The channel that measures the junction; -1 when that can't be read.
ZEL_API int32_t TCjcSetting_getChannel(CjcSettingImpl* setting);
ZEL_API ErrorCode TCjcSetting_setChannel(CjcSettingImpl* setting, int32_t channel);

ZEL_API double TCjcSetting_getValue(CjcSettingImpl* setting); // degrees Celsius
ZEL_API ErrorCode TCjcSetting_setValue(CjcSettingImpl* setting, double value);
ZEL_API double TCjcSetting_getUpdateFreq(CjcSettingImpl* setting); // hertz
ZEL_API ErrorCode TCjcSetting_setUpdateFreq(CjcSettingImpl* setting, double frequency);

// ---------------------------------------------------------------------------------------------
// What the device offers

ZEL_API int32_t TAiFeatures_getResolution(AiFeaturesImpl* features); // bits
ZEL_API int32_t TAiFeatures_getDataSize(AiFeaturesImpl* features);   // bytes of a raw sample
ZEL_API int32_t TAiFeatures_getDataMask(AiFeaturesImpl* features);   // its bits that hold the code
ZEL_API int32_t TAiFeatures_getChannelCountMax(AiFeaturesImpl* features);
ZEL_API int32_t TAiFeatures_getChannelType(AiFeaturesImpl* features);       // an `AiChannelType`
ZEL_API XArray* TAiFeatures_getConnectionTypes(AiFeaturesImpl* features);   // of `AiSignalType`
ZEL_API ZelFlag TAiFeatures_getOverallConnection(AiFeaturesImpl* features); // one for all channels
ZEL_API XArray* TAiFeatures_getValueRanges(AiFeaturesImpl* features);       // of `ValueRange`
ZEL_API ZelFlag TAiFeatures_getOverallValueRange(AiFeaturesImpl* features); // one for all channels
ZEL_API XArray* TAiFeatures_getCouplingTypes(AiFeaturesImpl* features);     // of `CouplingType`
ZEL_API XArray* TAiFeatures_getImpedanceTypes(AiFeaturesImpl* features);    // of `ImpedanceType`
ZEL_API XArray* TAiFeatures_getIepeTypes(AiFeaturesImpl* features);         // of `IepeType`
ZEL_API XArray* TAiFeatures_getFilterTypes(AiFeaturesImpl* features);       // of `FilterType`
ZEL_API ErrorCode TAiFeatures_getFilterCutoffFreqRange(AiFeaturesImpl* features, MathInterval* range);
ZEL_API ErrorCode TAiFeatures_getFilterCutoffFreq1Range(AiFeaturesImpl* features, MathInterval* range);

// Temperatures and bridges
ZEL_API ZelFlag TAiFeatures_getThermoSupported(AiFeaturesImpl* features);
ZEL_API XArray* TAiFeatures_getCjcChannels(AiFeaturesImpl* features);        // of `int32_t`
ZEL_API XArray* TAiFeatures_getBurnoutReturnTypes(AiFeaturesImpl* features); // of `BurnoutRetType`
ZEL_API XArray* TAiFeatures_getMeasureTypes(AiFeaturesImpl* features);       // of `MeasureType`
ZEL_API XArray* TAiFeatures_getBridgeResistances(AiFeaturesImpl* features);  // of `int32_t`, in ohms
ZEL_API ErrorCode TAiFeatures_getExcitingVoltageRange(AiFeaturesImpl* features, MathInterval* range);

// Clocked acquisition. The first channel of a scan and the number of its channels are multiples of the two
// bases. Rates are in hertz; with `SamplingInTurn` the channels share the highest one.
ZEL_API ZelFlag TAiFeatures_getBufferedAiSupported(AiFeaturesImpl* features);
ZEL_API int32_t TAiFeatures_getSamplingMethod(AiFeaturesImpl* features); // a `SamplingMethod`
ZEL_API int32_t TAiFeatures_getChannelStartBase(AiFeaturesImpl* features);
ZEL_API int32_t TAiFeatures_getChannelCountBase(AiFeaturesImpl* features);
ZEL_API XArray* TAiFeatures_getConvertClockSources(AiFeaturesImpl* features); // of `SignalDrop`
ZEL_API ErrorCode TAiFeatures_getConvertClockRange(AiFeaturesImpl* features, MathInterval* range);
ZEL_API ZelFlag TAiFeatures_getBurstScanSupported(AiFeaturesImpl* features);
ZEL_API XArray* TAiFeatures_getScanClockSources(AiFeaturesImpl* features); // of `SignalDrop`
ZEL_API ErrorCode TAiFeatures_getScanClockRange(AiFeaturesImpl* features, MathInterval* range);
ZEL_API int32_t TAiFeatures_getScanCountMax(AiFeaturesImpl* features);
ZEL_API double TAiFeatures_getTimestampResolution(AiFeaturesImpl* features); // seconds; 0 when unknown

// Triggers, by their index. Arrays hold `SignalDrop`, `TriggerAction` and `FilterType`, and all triggers have
// the same filters. `SourceVrg` is the `ValueRange` of the analog trigger input.
ZEL_API int32_t TAiFeatures_getTriggerCount(AiFeaturesImpl* features);
ZEL_API ZelFlag TAiFeatures_getRetriggerable(AiFeaturesImpl* features);
ZEL_API XArray* TAiFeatures_getTriggerSources(AiFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TAiFeatures_getTriggerActions(AiFeaturesImpl* features, int32_t trigger);
ZEL_API ErrorCode TAiFeatures_getTriggerDelayRange(AiFeaturesImpl* features, int32_t trigger,
                                                   MathInterval* range);
ZEL_API int32_t TAiFeatures_getTriggerSourceVrg(AiFeaturesImpl* features, int32_t trigger);
ZEL_API double TAiFeatures_getTriggerHysteresisIndexMax(AiFeaturesImpl* features, int32_t trigger);
ZEL_API int32_t TAiFeatures_getTriggerHysteresisIndexStep(AiFeaturesImpl* features, int32_t trigger);
ZEL_API XArray* TAiFeatures_getTriggerFilterTypes(AiFeaturesImpl* features, uint32_t trigger);
ZEL_API ErrorCode TAiFeatures_getTriggerFilterCutoffFreqRange(AiFeaturesImpl* features, uint32_t trigger,
                                                              MathInterval* range);

#endif
