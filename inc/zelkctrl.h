// The public interface of libzelkor, for C and C++. A program includes this file, and reads these:
//
//   zelk_control.h            making a control and binding it to a device; arrays
//   zelk_device.h             finding devices, devices as a whole, fused devices, texts, properties
//   zelk_clocked.h            what all clocked controls share: states, buffers, clocks, triggers
//   zelk_analog_input.h       zelk_analog_output.h     zelk_digital.h
//   zelk_counters.h           zelk_buffered_counters.h
//   zelk_service.h            calibration and firmware update
//   zelk_tables.h             all functions as tables of pointers
//   zelk_results.h            zelk_enums.h     zelk_ranges.h     zelk_events.h     zelk_records.h
//
// A CONTROL does one kind of work on one device. A function's name is `T`, the class of its object, and the
// operation:
//
//     DaqCtrlBaseImpl* input = TDaqCtrlBase_Create(CtrlInstantAi);
//     DeviceInformation device = {
//         .DeviceNumber = -1, .DeviceMode = ModeWrite, .Description = L"KX-679,BID#0"};
//     if (!ZelFailed(TDaqCtrlBase_setSelectedDevice(input, &device))) {
//         double volts;
//         TInstantAiCtrl_ReadAny(input, 0, 1, NULL, &volts);
//     }
//     TDaqCtrlBase_Dispose(input);
//
// Unless a function says otherwise:
//
// - Its object must be null or a live one of the function's class, and a control must be of a kind that the
//   class serves: nothing checks that. Another pointer that is missing answers `ErrorBufferIsNull`.
// - An object that a control hands out, such as its features or a channel, belongs to the control.
// - Without a device, or on one that doesn't have the setting, a getter gives a default, as a rule 0, and a
//   setter that has to reach the device answers an error. In `ModeRead` that is `ErrorPrivilegeNotHeld`.
// - A setter that answers a warning may have set another value; one for a time or a rate may have done so
//   with `Success`. The getter tells which.
// - It returns when the device has answered, and waits for nothing else.
// - Channels, ports, counters and triggers count from 0. Texts are wide and end with a null character.
//
// Values and layouts are binary interface.
#ifndef ZELKCTRL_H
#define ZELKCTRL_H

#include "product_id.h"
#include "property_id.h"
#include "zelk_analog_input.h"
#include "zelk_analog_output.h"
#include "zelk_buffered_counters.h"
#include "zelk_device.h"
#include "zelk_digital.h"
#include "zelk_service.h"
#include "zelk_tables.h"

#define ORVELLO_VER 0x400

#endif
