// The functions of libzelkor for controls and everything that belongs to them, the function tables that hold
// them, and the records that event handlers receive. zelkctrl.h includes this file.
//
// A function's name is `T`, the class of its object, and the operation. Each stands in one of the `.inl`
// files in `cscl/api`, in a row that gives its slot in the function table, result, name and arguments; what
// follows is what the library does. A program calls the functions by name, or through the tables that
// `KvxOrvelloLibInitialize` hands out.
//
//     DaqCtrlBaseImpl* input = TDaqCtrlBase_Create(CtrlInstantAi);
//     DeviceInformation device = {.DeviceMode = ModeRead, .Description = L"KX-679,BID#0"};
//     if (!ZelFailed(TDaqCtrlBase_setSelectedDevice(input, &device))) {
//         double volts;
//         TInstantAiCtrl_ReadAny(input, 0, 1, NULL, &volts);
//     }
//     TDaqCtrlBase_Dispose(input);
//
// Arrays that a function makes for the caller are freed with `TArray_Dispose`; on arrays that belong to a
// control it does nothing.
#ifndef CLASS_FUNCTIONS_H
#define CLASS_FUNCTIONS_H

#include "zelkctrl.h"

// What `TDaqCtrlBase_Create` can make.
ZEL_ENUM(ControlKindBit){
    CtrlInstantAi = 0x1,      CtrlBufferedAi = 0x2,         CtrlWaveformAi = 0x4,
    CtrlInstantAo = 0x8,      CtrlBufferedAo = 0x10,        CtrlInstantDi = 0x20,
    CtrlInstantDo = 0x40,     CtrlEventCounter = 0x80,      CtrlFreqMeter = 0x100,
    CtrlOneShot = 0x200,      CtrlTimerPulse = 0x400,       CtrlPwMeter = 0x800,
    CtrlPwModulator = 0x1000, CtrlUdCounter = 0x2000,       CtrlBfdEventCounter = 0x4000,
    CtrlBfdPwMeter = 0x8000,  CtrlBfdPwModulator = 0x10000, CtrlBfdUdCounter = 0x20000,
    CtrlBufferedDi = 0x80000, CtrlBufferedDo = 0x100000,    CtrlCalibration = 0x200000,
    CtrlFirmware = 0x400000,  CtrlAbsCounter = 0x800000,
};

typedef int32_t ZelFlag; // 0 or 1

// ---------------------------------------------------------------------------------------------
// Objects, known by their address alone. A control of any kind is a `DaqCtrlBaseImpl`.

#define ZEL_OBJECT(name) typedef struct name name

ZEL_OBJECT(XArray);
ZEL_OBJECT(XCntrIndexer);
ZEL_OBJECT(DaqCtrlBaseImpl);
ZEL_OBJECT(DeviceCtrlImpl);
ZEL_OBJECT(ScanChannelImpl);
ZEL_OBJECT(ScanPortImpl);
ZEL_OBJECT(ScanClockImpl);
ZEL_OBJECT(ConvertClockImpl);
ZEL_OBJECT(ConversionImpl);
ZEL_OBJECT(RecordImpl);
ZEL_OBJECT(TriggerImpl);
ZEL_OBJECT(NosFltChannelImpl);
ZEL_OBJECT(CaliSolutionImpl);
ZEL_OBJECT(CaliSectionImpl);
ZEL_OBJECT(CaliSubjectImpl);
ZEL_OBJECT(FirmwareImpl);
ZEL_OBJECT(CjcSettingImpl);
ZEL_OBJECT(AiChannelImpl);
ZEL_OBJECT(AiFeaturesImpl);
ZEL_OBJECT(AoChannelImpl);
ZEL_OBJECT(AoFeaturesImpl);
ZEL_OBJECT(DioPortImpl);
ZEL_OBJECT(DiintChannelImpl);
ZEL_OBJECT(DiCosintPortImpl);
ZEL_OBJECT(DiPmintPortImpl);
ZEL_OBJECT(DioFeaturesImpl);
ZEL_OBJECT(CntrFeaturesImpl);
ZEL_OBJECT(EcChannelImpl);
ZEL_OBJECT(FmChannelImpl);
ZEL_OBJECT(OsChannelImpl);
ZEL_OBJECT(TmrChannelImpl);
ZEL_OBJECT(PiChannelImpl);
ZEL_OBJECT(PoChannelImpl);
ZEL_OBJECT(UdChannelImpl);
ZEL_OBJECT(AbsChannelImpl);

#undef ZEL_OBJECT

// ---------------------------------------------------------------------------------------------
// Events. A handler runs on a thread of the library. `eventArgs` points to the record of its event; every
// record begins with the event.

typedef void (*ZelEventHandler)(void* sender, void* eventArgs, void* user);

typedef struct DeviceEventArgs {
    EventId Id;
} DeviceEventArgs;

// Offsets and counts are in samples.
typedef struct BfdAiEventArgs {
    EventId Id;
    int32_t Offset;
    int32_t Count;
    int32_t MarkCount;
} BfdAiEventArgs, BfdDiEventArgs;

typedef struct BfdAoEventArgs {
    EventId Id;
    int32_t Offset;
    int32_t Count;
} BfdAoEventArgs, BfdDoEventArgs;

typedef struct DiSnapEventArgs {
    EventId Id;
    int32_t SourceNumber; // the channel or port
    int32_t Length;       // how many ports `Data` holds
    uint8_t Data[MAX_DIO_PORT_COUNT];
} DiSnapEventArgs;

typedef struct CntrEventArgs {
    EventId Id;
    int32_t Channel;
} CntrEventArgs;

typedef struct UdCntrEventArgs {
    EventId Id;
    int32_t Length; // how many values `Data` holds
    uint32_t Data[MAX_CNTR_CH_COUNT];
} UdCntrEventArgs;

typedef struct BfdCntrEventArgs {
    EventId Id;
    int32_t Channel;
    int32_t Offset;
    int32_t Count;
} BfdCntrEventArgs;

ZEL_SIZE_IS(DeviceEventArgs, 4);
ZEL_SIZE_IS(BfdAiEventArgs, 16);
ZEL_SIZE_IS(BfdAoEventArgs, 12);
ZEL_SIZE_IS(DiSnapEventArgs, 44);
ZEL_SIZE_IS(CntrEventArgs, 8);
ZEL_SIZE_IS(UdCntrEventArgs, 40);
ZEL_SIZE_IS(BfdCntrEventArgs, 16);

// ---------------------------------------------------------------------------------------------
// The functions

#define ZEL_FN(slot, result, name, arguments, ...) ZEL_EXTERN_C ZEL_EXPORT result name arguments;
#define ZEL_HIDDEN(slot, result, name, arguments, ...)
#define ZEL_EMPTY(slot)

#include "cscl/api/global.inl"

#include "cscl/api/base.inl"

#include "cscl/api/ai.inl"

#include "cscl/api/ao.inl"

#include "cscl/api/dio.inl"

#include "cscl/api/cntr.inl"

#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY

// ---------------------------------------------------------------------------------------------
// The function tables. A slot never moves.

#define ZEL_FN(slot, result, name, arguments, ...) result(*name) arguments;
#define ZEL_HIDDEN ZEL_FN
#define ZEL_EMPTY(slot) void (*empty##slot)(void);

typedef struct ZelGlobalFunctions {
#include "cscl/api/global.inl"
} ZelGlobalFunctions;

typedef struct ZelBaseFunctions {
#include "cscl/api/base.inl"
} ZelBaseFunctions;

typedef struct ZelAiFunctions {
#include "cscl/api/ai.inl"
} ZelAiFunctions;

typedef struct ZelAoFunctions {
#include "cscl/api/ao.inl"
} ZelAoFunctions;

typedef struct ZelDioFunctions {
#include "cscl/api/dio.inl"
} ZelDioFunctions;

typedef struct ZelCntrFunctions {
#include "cscl/api/cntr.inl"
} ZelCntrFunctions;

#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY

typedef struct ZelLibrary {
    int32_t version; // 4
    int32_t reserved;
    const ZelGlobalFunctions* global;
    const ZelBaseFunctions* base;
    const ZelAiFunctions* ai;
    const ZelAoFunctions* ao;
    const ZelDioFunctions* dio;
    const ZelCntrFunctions* cntr;
} ZelLibrary;

// The same record on every call; it stays as it is while the library is loaded.
ZEL_EXTERN_C ZEL_EXPORT const ZelLibrary* KvxOrvelloLibInitialize(void);

#endif
