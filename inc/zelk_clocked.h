// Clocked work: how all buffered controls and the waveform control behave, and the objects that set them up.
//
// A SAMPLE is one value of one channel or port, and a SCAN one sample of each that takes part. Samples stand
// scan after scan in a ring, the buffer, and an event reports each SECTION of it. The counts and offsets of
// data functions and events are in samples of all channels together.
//
// These operations mean the same on every such control:
//
//   Prepare            Applies the settings and gets the buffer: `Prepared`. `ErrorFuncBusy` while the
//                      control runs. A module has one buffer, which belongs to the control that has prepared
//                      last; the other becomes `Idle`, at times also when the preparation fails. Digital
//                      inputs and outputs have one each, but a KODA module runs only one at a time.
//   Start              Returns at once: `Running`. An input prepares first if need be. An output that isn't
//                      prepared answers `ErrorFuncNotInited`.
//   Stop               `Stopped`, as after a run that has ended by itself. The buffer stays: what is left in
//                      it can be read, and the control can start again. After a failure it runs on. An output
//                      forgets how much of its data it has played: ask `GetBufferStatus` before.
//   Release            Stops, and gives the buffer back: `Idle`.
//   GetBufferStatus    How many samples can be read, or written, in whole scans, and where they begin.
//   getBuffer          The ring of raw samples; null without one. It belongs to the device and is valid until
//                      the control prepares again or releases it. An output whose device keeps the ring to
//                      itself gives the address 1. `GetData` and `SetData` work on every device. Who reads
//                      or fills the ring itself tells how much that was, also before an output starts:
//                      `KvxEventClearFlag` takes the control's module, such as `EvtBufferedAiDataReady`, the
//                      count and 0.
//   getBufferCapacity  The ring's length in samples; 0 without one.
//   getTrigger         Null for an index that this kind of control never has. The features tell how many of
//                      the triggers the device has.
//
// A `GetData` with a `timeout` waits for `count` samples up to so many milliseconds: not at all for 0,
// without a limit for a negative number. `returned`, which may be null, receives how many came, whatever the
// answer:
//
//   Success             all of them
//   WarningFuncTimeout  fewer: the time is up
//   WarningFuncStopped  fewer: the run is over, the device is unplugged, or the control is letting go of it
//   WarningRecordEnd    maybe fewer: they end one of several records. Events count all: read on
//
// A `SetData` in a handler of the event that tells of room refills a run without an end. If that has been
// stopped meanwhile, it takes nothing and answers `WarningFuncStopped`.
//
// OVERRUN: an input that isn't read in time writes over its oldest samples. The overrun event tells of it;
// `GetData` doesn't, and goes on with the oldest samples that are left.
#ifndef ZELK_CLOCKED_H
#define ZELK_CLOCKED_H

#include "zelk_control.h"

// These objects belong to a control and live as long. Their setters answer `ErrorFuncBusy` while the control
// runs, and make a prepared or stopped one `Idle`; for counters see zelk_buffered_counters.h. Setting the
// first channel or port can shorten the scan, with `Success`: set the count after it.
typedef struct ConversionImpl ConversionImpl;
typedef struct ConvertClockImpl ConvertClockImpl;
typedef struct RecordImpl RecordImpl;
typedef struct ScanChannelImpl ScanChannelImpl;
typedef struct ScanClockImpl ScanClockImpl;
typedef struct ScanPortImpl ScanPortImpl;
typedef struct TriggerImpl TriggerImpl;

// ---------------------------------------------------------------------------------------------
// The channels and the buffer of a buffered analog control

ZEL_API int32_t TScanChannel_getChannelStart(ScanChannelImpl* channels);
ZEL_API ErrorCode TScanChannel_setChannelStart(ScanChannelImpl* channels, int32_t start);
ZEL_API int32_t TScanChannel_getChannelCount(ScanChannelImpl* channels);
ZEL_API ErrorCode TScanChannel_setChannelCount(ScanChannelImpl* channels, int32_t count);

// The length of the buffer, in samples of each channel: two sections when a device is selected. That of a
// streaming input holds no fewer.
ZEL_API int32_t TScanChannel_getSamples(ScanChannelImpl* channels);
ZEL_API ErrorCode TScanChannel_setSamples(ScanChannelImpl* channels, int32_t samples);

// The length of a section, in samples of each channel. An input that fills its buffer once makes that one
// section, unless it is a whole number of them.
ZEL_API int32_t TScanChannel_getIntervalCount(ScanChannelImpl* channels);
ZEL_API ErrorCode TScanChannel_setIntervalCount(ScanChannelImpl* channels, int32_t count);

// ---------------------------------------------------------------------------------------------
// The sample clock of a buffered control

ZEL_API SignalDrop TConvertClock_getSource(ConvertClockImpl* clock);
ZEL_API ErrorCode TConvertClock_setSource(ConvertClockImpl* clock, SignalDrop source);

// Samples a second of each channel or port. Read it back for the rate that the device has taken, when the
// channels are set: more of them can lower it. The rate of a clock from outside is the one that you set.
ZEL_API double TConvertClock_getRate(ConvertClockImpl* clock);
ZEL_API ErrorCode TConvertClock_setRate(ConvertClockImpl* clock, double rate);

// ---------------------------------------------------------------------------------------------
// The clock that starts bursts of scans, where an analog input has one

ZEL_API SignalDrop TScanClock_getSource(ScanClockImpl* clock);
ZEL_API ErrorCode TScanClock_setSource(ScanClockImpl* clock, SignalDrop source);
ZEL_API double TScanClock_getRate(ScanClockImpl* clock); // hertz
ZEL_API ErrorCode TScanClock_setRate(ScanClockImpl* clock, double rate);
ZEL_API int32_t TScanClock_getScanCount(ScanClockImpl* clock); // scans of a burst
ZEL_API ErrorCode TScanClock_setScanCount(ScanClockImpl* clock, int32_t count);

// ---------------------------------------------------------------------------------------------
// The channels and the sample clock of the waveform control

ZEL_API int32_t TConversion_getChannelStart(ConversionImpl* conversion);
ZEL_API ErrorCode TConversion_setChannelStart(ConversionImpl* conversion, int32_t start);
ZEL_API int32_t TConversion_getChannelCount(ConversionImpl* conversion);
ZEL_API ErrorCode TConversion_setChannelCount(ConversionImpl* conversion, int32_t count);

// In place of a start and a count: a byte for each of the device's channels, not 0 for those that take part.
// Only some devices have this.
ZEL_API ErrorCode TConversion_getChannelMap(ConversionImpl* conversion, int32_t count, int8_t* map);
ZEL_API ErrorCode TConversion_setChannelMap(ConversionImpl* conversion, int32_t count, const int8_t* map);

ZEL_API SignalDrop TConversion_getClockSource(ConversionImpl* conversion);
ZEL_API ErrorCode TConversion_setClockSource(ConversionImpl* conversion, SignalDrop source);

// As `TConvertClock_getRate`.
ZEL_API double TConversion_getClockRate(ConversionImpl* conversion);
ZEL_API ErrorCode TConversion_setClockRate(ConversionImpl* conversion, double rate);

// ---------------------------------------------------------------------------------------------
// The record of the waveform control or of a buffered counter control

// In samples of each channel. Many inputs hand out whole sections only, and `GetData` waits for them.
ZEL_API int32_t TRecord_getSectionLength(RecordImpl* record);
ZEL_API ErrorCode TRecord_setSectionLength(RecordImpl* record, int32_t length);

// The sections of a record; 0 runs without an end.
ZEL_API int32_t TRecord_getSectionCount(RecordImpl* record);
ZEL_API ErrorCode TRecord_setSectionCount(RecordImpl* record, int32_t count);

// The records of a run, on a device that can be triggered again; 0 runs without an end. Counters have 1.
ZEL_API int32_t TRecord_getCycles(RecordImpl* record);
ZEL_API ErrorCode TRecord_setCycles(RecordImpl* record, int32_t cycles);

// ---------------------------------------------------------------------------------------------
// The ports and the record of a buffered digital control

ZEL_API int32_t TScanPort_getPortStart(ScanPortImpl* port);
ZEL_API ErrorCode TScanPort_setPortStart(ScanPortImpl* port, int32_t start);
ZEL_API int32_t TScanPort_getPortCount(ScanPortImpl* port);
ZEL_API ErrorCode TScanPort_setPortCount(ScanPortImpl* port, int32_t count);

// In place of a start and a count: a byte for each of the device's ports, not 0 for those that take part.
// Only some devices have this.
ZEL_API ErrorCode TScanPort_getPortMap(ScanPortImpl* port, int32_t count, int8_t* map);
ZEL_API ErrorCode TScanPort_setPortMap(ScanPortImpl* port, int32_t count, const int8_t* map);

// As those of `TRecord`.
ZEL_API int32_t TScanPort_getSectionLength(ScanPortImpl* port);
ZEL_API ErrorCode TScanPort_setSectionLength(ScanPortImpl* port, int32_t length);
ZEL_API int32_t TScanPort_getSectionCount(ScanPortImpl* port);
ZEL_API ErrorCode TScanPort_setSectionCount(ScanPortImpl* port, int32_t count);
ZEL_API int32_t TScanPort_getCycles(ScanPortImpl* port);
ZEL_API ErrorCode TScanPort_setCycles(ScanPortImpl* port, int32_t cycles);

// ---------------------------------------------------------------------------------------------
// Triggers
//
// The control's features list the sources, actions and delays of each. Counters use only the source, edge,
// level and hysteresis of their trigger 0.

// `SignalNone` switches the trigger off. One that nobody has set otherwise starts the run at a rising edge;
// one that only marks samples has no action and no edge at first.
ZEL_API SignalDrop TTrigger_getSource(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setSource(TriggerImpl* trigger, SignalDrop source);
ZEL_API TriggerAction TTrigger_getAction(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setAction(TriggerImpl* trigger, TriggerAction action);
ZEL_API ActiveSignal TTrigger_getEdge(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setEdge(TriggerImpl* trigger, ActiveSignal edge);

// Scans from the trigger to its action. A count beyond the device's range is kept, with a warning, until the
// control prepares and the device has the last word.
ZEL_API int32_t TTrigger_getDelayCount(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setDelayCount(TriggerImpl* trigger, int32_t count);

// The rest is for analog sources. The level is in volts or milliamperes, whatever the channel's map.
ZEL_API double TTrigger_getLevel(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setLevel(TriggerImpl* trigger, double level);
ZEL_API FilterType TTrigger_getFilterType(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setFilterType(TriggerImpl* trigger, FilterType type);
ZEL_API double TTrigger_getFilterCutoffFreq(TriggerImpl* trigger); // hertz
ZEL_API ErrorCode TTrigger_setFilterCutoffFreq(TriggerImpl* trigger, double frequency);

// From 0 to the maximum that the features give. Analog and digital controls also take it while they run, but
// the run goes on without it: `Release` before the next start.
ZEL_API double TTrigger_getHysteresisIndex(TriggerImpl* trigger);
ZEL_API ErrorCode TTrigger_setHysteresisIndex(TriggerImpl* trigger, double index);

#endif
