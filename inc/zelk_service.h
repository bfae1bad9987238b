// Calibration and firmware update: `CtrlCalibration` and `CtrlFirmware`.
//
// Objects and texts belong to the control and are valid while it has its device. A text is empty where the
// device has none. It keeps the language in which it was first asked for, so set the language before.
#ifndef ZELK_SERVICE_H
#define ZELK_SERVICE_H

#include "zelk_control.h"

typedef struct CaliSectionImpl CaliSectionImpl;
typedef struct CaliSolutionImpl CaliSolutionImpl;
typedef struct CaliSubjectImpl CaliSubjectImpl;
typedef struct FirmwareImpl FirmwareImpl;

// ---------------------------------------------------------------------------------------------
// Calibration
//
// A device has SOLUTIONS, such as "analog inputs, automatic". A solution has SECTIONS, and a section
// SUBJECTS, each with the codes of the trims for one offset or gain. The subjects of a section whose type
// name ends in ".Batch" are calibrated by an automatic run, the others by hand. A device does one run or
// adjustment at a time, and none during clocked work: `ErrorFuncBusy`. What a control has begun ends with it
// at the latest. New codes have to be saved to last.
//
// Calibration MOVES THE OUTPUTS, to the ends of their ranges too: disconnect what they control.

ZEL_API XArray* TCalibrationCtrl_getSolutions(DaqCtrlBaseImpl* control); // of `CaliSolutionImpl`

// `language` is a `TextLanguage`. `ErrorFuncNotSpted` on a device with texts in one language.
ZEL_API ErrorCode TCalibrationCtrl_setLanguageType(DaqCtrlBaseImpl* control, int32_t language);

// A type name is for programs, such as L"Cali.Solution.AI.Auto"; the other texts are for the user.
ZEL_API const wchar_t* TCaliSolution_getTypeName(CaliSolutionImpl* solution);
ZEL_API const wchar_t* TCaliSolution_getDescription(CaliSolutionImpl* solution);
ZEL_API const wchar_t* TCaliSolution_getInstruction(CaliSolutionImpl* solution);
ZEL_API XArray* TCaliSolution_getSections(CaliSolutionImpl* solution); // of `CaliSectionImpl`

// Answers 0: no device has a picture for its instructions.
ZEL_API uint32_t TCaliSolution_getAuxiliaryImage(CaliSolutionImpl* solution, uint32_t* image);

// Stores the codes in the device, or puts the stored ones in force again.
ZEL_API ErrorCode TCaliSolution_AdjCodesSave(CaliSolutionImpl* solution);
ZEL_API ErrorCode TCaliSolution_AdjCodesLoad(CaliSolutionImpl* solution);

// Saves to and loads from the device's second copy, where it has one. With a `backup` of 0 nothing is loaded.
ZEL_API ErrorCode TCaliSolution_AdjCodesSaveToGoldBackup(CaliSolutionImpl* solution);
ZEL_API ErrorCode TCaliSolution_AdjCodesLoadFromGoldBackup(CaliSolutionImpl* solution, int32_t backup);

ZEL_API const wchar_t* TCaliSection_getTypeName(CaliSectionImpl* section);
ZEL_API const wchar_t* TCaliSection_getDescription(CaliSectionImpl* section);
ZEL_API const wchar_t* TCaliSection_getInstruction(CaliSectionImpl* section);
ZEL_API XArray* TCaliSection_getSubjects(CaliSectionImpl* section); // of `CaliSubjectImpl`

// Call it before working on the section; some devices set themselves up for it.
ZEL_API ErrorCode TCaliSection_Prepare(CaliSectionImpl* section);

// Starts the automatic run and returns. The states of the subjects tell how it goes. Also runs that are named
// after inputs can drive the outputs.
ZEL_API ErrorCode TCaliSection_BatchStart(CaliSectionImpl* section);

// Ends the run and waits: what is unfinished fails. But a KODA input waits for this call to make its code.
ZEL_API void TCaliSection_BatchTerminate(CaliSectionImpl* section);

ZEL_API const wchar_t* TCaliSubject_getDescription(CaliSubjectImpl* subject);
ZEL_API const wchar_t* TCaliSubject_getInstruction(CaliSubjectImpl* subject);

// What the user should measure when the subject is right.
ZEL_API const wchar_t* TCaliSubject_getTargetRange(CaliSubjectImpl* subject);

// Answers a `CaliState`. `codes` needs room for 3, and `codeCount` receives how many there are. `value` is
// what the device has measured, where it measures. Each of them may be null. The first question after the
// codes of an output can move it for a moment.
ZEL_API uint32_t TCaliSubject_AdjCodeGetCurrentState(CaliSubjectImpl* subject, double* value,
                                                     uint32_t* codeCount, uint32_t* codes);

// The lowest and the highest of each code. Both need room for 3, and stay as they are where a subject has no
// limits.
ZEL_API void TCaliSubject_AdjCodeGetRange(CaliSubjectImpl* subject, uint32_t* low, uint32_t* high);

// Adjustment by hand: start, try codes until the meter shows the target, stop. Only `codes[0]` is used. Until
// the stop, instant readings can be those of the device's own source.
ZEL_API ErrorCode TCaliSubject_ManualAdjStart(CaliSubjectImpl* subject);
ZEL_API ErrorCode TCaliSubject_ManualAdjSetCode(CaliSubjectImpl* subject, uint32_t count, uint32_t* codes);
ZEL_API ErrorCode TCaliSubject_ManualAdjStop(CaliSubjectImpl* subject);

// ---------------------------------------------------------------------------------------------
// Firmware

// A `FirmwareImpl` for each firmware that the device can load.
ZEL_API XArray* TFirmwareCtrl_getFirmwares(DaqCtrlBaseImpl* control);

// `language` is a `TextLanguage`. `ErrorFuncNotSpted` on a device with texts in one language.
ZEL_API ErrorCode TFirmwareCtrl_setLanguageType(DaqCtrlBaseImpl* control, int32_t language);

ZEL_API const wchar_t* TFirmware_getDescription(FirmwareImpl* firmware);
ZEL_API const wchar_t* TFirmware_getNotice(FirmwareImpl* firmware); // for the user to read before an update

// The version when the device was opened: after an update and a restart it is out of date until all controls
// have let go of the device.
ZEL_API const wchar_t* TFirmware_getVersionOnDevice(FirmwareImpl* firmware);

// Checks a file and keeps its name for `Overwrite`. `ErrorFuncBusy` during a download.
ZEL_API ErrorCode TFirmware_LoadFwFile(FirmwareImpl* firmware, const wchar_t* fileName);

// The version of the loaded file. The text is valid until the next call.
ZEL_API const wchar_t* TFirmware_getVersionOnFile(FirmwareImpl* firmware);

// Starts the download of the loaded file and returns; `fileName` is not used. `FwNormal` writes only a
// version that is newer than the device's, and answers `Success` without a download for another;
// `FwMandatory` writes both. A remote module takes any version with either. `FwAbort` ends a download and
// waits for that. So does the `Dispose` or `Cleanup` of the last control that has the device open for
// writing. The device's flash can be half written then.
ZEL_API ErrorCode TFirmware_Overwrite(FirmwareImpl* firmware, FwAction action, const wchar_t* fileName);

// 0 when a file is loaded that `FwNormal` writes, or when its download begins, then the percentage, and 100
// when the device has the whole file. Negative otherwise: -1 after an abort, -101 for a file that isn't
// newer, on some devices also for another product's, -1001 and below after a failure or without a usable
// file. A remote module checks the file only during the download.
ZEL_API int32_t TFirmware_getOverwriteProgressing(FirmwareImpl* firmware);

#endif
