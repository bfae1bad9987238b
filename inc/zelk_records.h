// The records that programs, the libraries and the plug-ins exchange, and the limits of their sizes.
#ifndef ZELK_RECORDS_H
#define ZELK_RECORDS_H

#include <stddef.h>
#include <wchar.h>

#include "zelk_enums.h"

#define MAX_DEVICE_DESC_LEN 64    // characters of a device description, terminator included
#define MAX_VRG_DESC_LEN 256      // characters of a value range's description
#define MAX_SIG_DROP_DESC_LEN 256 // characters of a signal's description
#define MAX_AI_CH_COUNT 128
#define MAX_AO_CH_COUNT 128
#define MAX_DIO_PORT_COUNT 32
#define MAX_CNTR_CH_COUNT 8

ZEL_ENUM(IntervalType){
    IntervalOfValueRange = 4, // the two ends of an input or output range
    IntervalClosed = 5,       // what a setting may be, both limits included
    IntervalUnknown = 10,     // the limits could not be read and are 0
};

#pragma pack(push, 4)

typedef struct MathInterval {
    IntervalType Type;
    double Min;
    double Max;
} MathInterval;

// One piece of a scaling map: a polynomial that serves inputs up to `UpperLimit`.
typedef struct MapFuncPiece {
    int32_t Size; // of this piece in bytes: 16 + 8 * (Degree + 1)
    int32_t Degree;
    double UpperLimit;
    double Coef[2]; // Degree + 1 of them: the coefficient of x^i at index i
} MapFuncPiece;

#pragma pack(pop)

// Names a device and one of its modules.
typedef struct DeviceInformation {
    int32_t DeviceNumber; // when `Description` is empty, or to tell devices apart that share it; else -1
    AccessMode DeviceMode;
    int32_t ModuleIndex; // among the device's modules of the kind; 0 as a rule
    wchar_t Description[MAX_DEVICE_DESC_LEN];
} DeviceInformation;

// A device in a list, with its modules that suit the control that was asked.
typedef struct DeviceTreeNode {
    int32_t DeviceNumber;
    int32_t ModuleIndexes[8]; // -1 in the places not filled
    wchar_t Description[MAX_DEVICE_DESC_LEN];
} DeviceTreeNode;

// What a module tells of an event. It passes between the library and the plug-ins.
typedef struct EventStatus {
    uint32_t Size; // of this record; callers set it
    union {
        uint32_t Words[5];
        struct {
            uint32_t lParam;
            uint32_t rParam;
        } General;
        struct {
            uint32_t DataCount;
            uint32_t DataOffset;
            uint32_t MarkCount;
            uint32_t Stopped;
            uint32_t RecordCount;
        } AiDataReady, DiDataReady;
        struct {
            uint32_t DataCount;
            uint32_t DataOffset;
        } AiOverrun, DiOverrun;
        struct {
            uint32_t DataCount;
            uint32_t DataOffset;
            uint32_t Stopped;
        } CntrStoped;
    };
} EventStatus;

// One mark of a buffered acquisition.
typedef struct DataMark {
    int64_t DataIndex; // the scan at which the trigger came
    int32_t SrcId;
    int32_t _reserved_;
} DataMark;

typedef struct CalibrationData {
    int32_t Size;
    int32_t ShuntResistance;
} CalibrationData;

// In seconds.
typedef struct PulseWidth {
    double HiPeriod;
    double LoPeriod;
} PulseWidth;

// What a kernel driver says of the hardware behind a device node.
#define DEVICEHWINFO_V1_FIELDS                                                                               \
    uint32_t DeviceNumber;                                                                                   \
    uint32_t ProductId;                                                                                      \
    uint32_t BoardId;                                                                                        \
    union {                                                                                                  \
        uint32_t BusSlot;                                                                                    \
        uint32_t IoBase;                                                                                     \
    };                                                                                                       \
    uint32_t DriverSpec;                                                                                     \
    char DriverName[32];                                                                                     \
    char DeviceName[32];

typedef struct DEVICE_HWINFO {
    DEVICEHWINFO_V1_FIELDS
} DEVICE_HWINFO;

ZEL_SIZE_IS(MathInterval, 20);
ZEL_SIZE_IS(MapFuncPiece, 32);
ZEL_SIZE_IS(DeviceInformation, 268);
ZEL_SIZE_IS(DeviceTreeNode, 292);
ZEL_SIZE_IS(EventStatus, 24);
ZEL_SIZE_IS(DataMark, 16);
ZEL_SIZE_IS(CalibrationData, 8);
ZEL_SIZE_IS(PulseWidth, 16);
ZEL_SIZE_IS(DEVICE_HWINFO, 84);

#endif
