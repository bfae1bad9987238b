// Events, and what their handlers receive.
#ifndef ZELK_EVENTS_H
#define ZELK_EVENTS_H

#include "zelk_records.h"

// ---------------------------------------------------------------------------------------------
// Handlers
//
// Each device has one thread in the library that calls the handlers of all its controls, one at a time. So a
// slow handler delays the device's other events. A handler may call its control, and even dispose of it.

// `eventArgs` points to the record of the event and is valid during the call. `user` is what the handler was
// added with.
typedef void (*ZelEventHandler)(void* sender, void* eventArgs, void* user);

// ---------------------------------------------------------------------------------------------
// Events
//
// Families of channels, ports and counters hold one event for each: `EvtDiintChannel017` is the interrupt of
// digital input channel 17, `EvtCntTimer1` the timer event of counter 1.

#define ZEL_EVENTS_8(name, first)                                                                            \
    name##0 = (first), name##1, name##2, name##3, name##4, name##5, name##6, name##7
#define ZEL_EVENTS_10(name, first) ZEL_EVENTS_8(name, first), name##8, name##9
#define ZEL_EVENTS_32(name, first)                                                                           \
    ZEL_EVENTS_10(name##0, first), ZEL_EVENTS_10(name##1, (first) + 10),                                     \
        ZEL_EVENTS_10(name##2, (first) + 20), name##30, name##31
#define ZEL_EVENTS_100(name, first)                                                                          \
    ZEL_EVENTS_10(name##0, first), ZEL_EVENTS_10(name##1, (first) + 10),                                     \
        ZEL_EVENTS_10(name##2, (first) + 20), ZEL_EVENTS_10(name##3, (first) + 30),                          \
        ZEL_EVENTS_10(name##4, (first) + 40), ZEL_EVENTS_10(name##5, (first) + 50),                          \
        ZEL_EVENTS_10(name##6, (first) + 60), ZEL_EVENTS_10(name##7, (first) + 70),                          \
        ZEL_EVENTS_10(name##8, (first) + 80), ZEL_EVENTS_10(name##9, (first) + 90)
#define ZEL_EVENTS_256(name, first)                                                                          \
    ZEL_EVENTS_100(name##0, first), ZEL_EVENTS_100(name##1, (first) + 100),                                  \
        ZEL_EVENTS_10(name##20, (first) + 200), ZEL_EVENTS_10(name##21, (first) + 210),                      \
        ZEL_EVENTS_10(name##22, (first) + 220), ZEL_EVENTS_10(name##23, (first) + 230),                      \
        ZEL_EVENTS_10(name##24, (first) + 240), name##250, name##251, name##252, name##253, name##254,       \
        name##255

ZEL_ENUM(EventId){
    EventUnknown = -1,

    EvtDeviceRemoved = 0,
    EvtDeviceReconnected = 1,
    EvtPropertyChanged = 2,
    EvtBufferedAiDataReady = 3,
    EvtBufferedAiOverrun = 4,
    EvtBufferedAiCacheOverflow = 5,
    EvtBufferedAiStopped = 6,
    EvtBufferedAoDataTransmitted = 7,
    EvtBufferedAoUnderrun = 8,
    EvtBufferedAoCacheEmptied = 9,
    EvtBufferedAoTransStopped = 10,
    EvtBufferedAoStopped = 11,

    EvtDiInterrupt = 12,
    ZEL_EVENTS_256(EvtDiintChannel, 12),
    EvtDiStatusChange = 268,
    ZEL_EVENTS_32(EvtDiCosintPort0, 268),
    EvtDiPatternMatch = 300,
    ZEL_EVENTS_32(EvtDiPmintPort0, 300),

    EvtBufferedDiDataReady = 332,
    EvtBufferedDiOverrun = 333,
    EvtBufferedDiCacheOverflow = 334,
    EvtBufferedDiStopped = 335,
    EvtBufferedDoDataTransmitted = 336,
    EvtBufferedDoUnderrun = 337,
    EvtBufferedDoCacheEmptied = 338,
    EvtBufferedDoTransStopped = 339,
    EvtBufferedDoStopped = 340,
    EvtReflectWdtOccured = 341,

    ZEL_EVENTS_8(EvtCntTerminalCount, 342),
    ZEL_EVENTS_8(EvtCntOverCompare, 350),
    ZEL_EVENTS_8(EvtCntUnderCompare, 358),
    ZEL_EVENTS_8(EvtCntEcOverCompare, 366),
    ZEL_EVENTS_8(EvtCntEcUnderCompare, 374),
    ZEL_EVENTS_8(EvtCntOneShot, 382),
    ZEL_EVENTS_8(EvtCntTimer, 390),
    ZEL_EVENTS_8(EvtCntPwmInOverflow, 398),
    ZEL_EVENTS_8(EvtUdIndex, 406),
    ZEL_EVENTS_8(EvtCntPatternMatch, 414),
    ZEL_EVENTS_8(EvtCntCompareTableEnd, 422),

    EvtBufferedAiBurnOut = 430,
    EvtBufferedAiTimeStampOverrun = 431,
    EvtBufferedAiTimeStampCacheOverflow = 432,
    EvtBufferedAiMarkOverrun = 433,
    EvtBufferedAiConvStopped = 434,

    EvtCiDataReady = 435,
    ZEL_EVENTS_8(EvtCiDataReady, 435),
    EvtCiOverrun = 443,
    ZEL_EVENTS_8(EvtCiOverrun, 443),
    EvtCiCacheOverflow = 451,
    ZEL_EVENTS_8(EvtCiCacheOverflow, 451),
    EvtCoDataTransmitted = 459,
    ZEL_EVENTS_8(EvtCoDataTransmitted, 459),
    EvtCoUnderrun = 467,
    ZEL_EVENTS_8(EvtCoUnderrun, 467),
    EvtCoCacheEmptied = 475,
    ZEL_EVENTS_8(EvtCoCacheEmptied, 475),
    EvtCoTransStopped = 483,
    ZEL_EVENTS_8(EvtCoTransStopped, 483),
    EvtCntrStopped = 491,
    ZEL_EVENTS_8(EvtCntrStopped, 491),
};

// ---------------------------------------------------------------------------------------------
// The records of events. Each begins with the event.

typedef struct DeviceEventArgs {
    EventId Id;
} DeviceEventArgs;

// Offsets and counts are in samples of all channels, and 0 where the event has none to tell.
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
    EventId Id;                       // that of the channel or port, such as `EvtDiintChannel017`
    int32_t SourceNumber;             // the channel or port
    int32_t Length;                   // how many ports `Data` holds
    uint8_t Data[MAX_DIO_PORT_COUNT]; // the input ports at the moment of the event
} DiSnapEventArgs;

typedef struct CntrEventArgs {
    EventId Id;
    int32_t Channel; // the counter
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

#endif
