// The public interface of libzelkor: result codes, identifiers and records that programs, the
// libraries and the driver plug-ins share. Values and layouts are binary interface.
#ifndef ZELKCTRL_H
#define ZELKCTRL_H

#include <stddef.h>
#include <wchar.h>

#include "product_id.h"
#include "property_id.h"
#include "zelk_types.h"

#define ORVELLO_VER 0x400

#define MAX_DEVICE_DESC_LEN 64    // characters of a device description, terminator included
#define MAX_VRG_DESC_LEN 256      // characters of a value range's description
#define MAX_SIG_DROP_DESC_LEN 256 // characters of a signal's description
#define MAX_AI_CH_COUNT 128
#define MAX_AO_CH_COUNT 128
#define MAX_DIO_PORT_COUNT 32
#define MAX_CNTR_CH_COUNT 8

// ---------------------------------------------------------------------------------------------
// Result codes. 0xA...: done, with a reservation. 0xE...: not done.

#define ZEL_CODE(value) ((int32_t)(value##u))

ZEL_ENUM(ErrorCode){
    Success = 0,                                       // the operation succeeded
    WarningIntrNotAvailable = ZEL_CODE(0xA0000000),    // interrupt not available
    WarningParamOutOfRange = ZEL_CODE(0xA0000001),     // an argument was out of range
    WarningPropValueOutOfRange = ZEL_CODE(0xA0000002), // a property value was out of range
    WarningPropValueNotSpted = ZEL_CODE(0xA0000003),   // a property value is not supported
    WarningPropValueConflict = ZEL_CODE(0xA0000004),   // a property value conflicts with another setting
    WarningVrgOfGroupNotSame = ZEL_CODE(0xA0000005),   // the channels of a group have different value ranges
    WarningPropPartialFailed = ZEL_CODE(0xA0000006),   // part of a set of property writes failed
    WarningFuncStopped = ZEL_CODE(0xA0000007),         // the function has stopped
    WarningFuncTimeout = ZEL_CODE(0xA0000008),         // the function timed out
    WarningCacheOverflow = ZEL_CODE(0xA0000009),       // a data cache overflowed
    WarningBurnout = ZEL_CODE(0xA000000A),             // burn-out detected on a channel
    WarningRecordEnd = ZEL_CODE(0xA000000B),           // the end of a record was reached
    WarningProfileNotValid = ZEL_CODE(0xA000000C),     // a profile is not valid
    WarningFileMismatch = ZEL_CODE(0xA000000D),        // a file does not match the device
    ErrorHandleNotValid = ZEL_CODE(0xE0000000),        // null or wrong handle or object
    ErrorParamOutOfRange = ZEL_CODE(0xE0000001),       // an argument is out of range
    ErrorParamNotSpted = ZEL_CODE(
        0xE0000002), // an argument value is not supported (also: a key that a lookup table does not hold)
    ErrorParamFmtUnexpted = ZEL_CODE(0xE0000003),    // an argument has an unexpected format
    ErrorMemoryNotEnough = ZEL_CODE(0xE0000004),     // memory exhausted
    ErrorBufferIsNull = ZEL_CODE(0xE0000005),        // a required buffer pointer is null
    ErrorBufferTooSmall = ZEL_CODE(0xE0000006),      // a buffer is too small; where the operation has a size
                                                     // argument, the needed size is returned in it
    ErrorDataLenExceedLimit = ZEL_CODE(0xE0000007),  // a data length exceeds its limit
    ErrorFuncNotSpted = ZEL_CODE(0xE0000008),        // the operation is not offered
    ErrorEventNotSpted = ZEL_CODE(0xE0000009),       // the event is not supported
    ErrorPropNotSpted = ZEL_CODE(0xE000000A),        // the property is not supported (also: no stored value)
    ErrorPropReadOnly = ZEL_CODE(0xE000000B),        // the property is read-only
    ErrorPropValueConflict = ZEL_CODE(0xE000000C),   // a property value conflicts with another setting
    ErrorPropValueOutOfRange = ZEL_CODE(0xE000000D), // a property value is out of range
    ErrorPropValueNotSpted = ZEL_CODE(0xE000000E),   // a property value is not supported
    ErrorPrivilegeNotHeld = ZEL_CODE(0xE000000F),    // a write on a device or module opened for reading
    ErrorPrivilegeNotAvailable =
        ZEL_CODE(0xE0000010), // the access cannot be obtained (a device node that cannot be opened)
    ErrorDriverNotFound = ZEL_CODE(0xE0000011),    // the driver cannot be found or loaded
    ErrorDriverVerMismatch = ZEL_CODE(0xE0000012), // the driver or kernel side does not match (wrong plug-in
                                                   // entry, wrong kernel-shared block size)
    ErrorDriverCountExceedLimit = ZEL_CODE(0xE0000013), // a count limit was reached (no free device number)
    ErrorDeviceNotOpened = ZEL_CODE(0xE0000014),        // the device is not opened
    ErrorDeviceNotExist =
        ZEL_CODE(0xE0000015), // the device does not exist (no device-table row or device node)
    ErrorDeviceUnrecognized = ZEL_CODE(0xE0000016), // the device is not recognised
    ErrorConfigDataLost = ZEL_CODE(0xE0000017),     // configuration data could not be stored or is lost
    ErrorFuncNotInited =
        ZEL_CODE(0xE0000018),             // the function is not initialised (a control not bound to a device)
    ErrorFuncBusy = ZEL_CODE(0xE0000019), // the function is busy (running)
    ErrorIntrNotAvailable = ZEL_CODE(0xE000001A),  // interrupt not available
    ErrorDmaNotAvailable = ZEL_CODE(0xE000001B),   // DMA not available
    ErrorDeviceIoTimeOut = ZEL_CODE(0xE000001C),   // device I/O timed out
    ErrorSignatureNotMatch = ZEL_CODE(0xE000001D), // a signature does not match
    ErrorFuncConflictWithBfdAi =
        ZEL_CODE(0xE000001E), // the function conflicts with running buffered analog input
    ErrorVrgNotAvailableInSeMode =
        ZEL_CODE(0xE000001F), // the value range is not available in single-ended mode
    ErrorVrgNotAvailableIn50ohmMode = ZEL_CODE(0xE0000020), // the value range is not available in 50-ohm mode
    ErrorCouplingNotAvailableIn50ohmMode =
        ZEL_CODE(0xE0000021), // the coupling is not available in 50-ohm mode
    ErrorCouplingNotAvailableInIEPEMode = ZEL_CODE(0xE0000022), // the coupling is not available in IEPE mode
    ErrorDeviceCommunicationFailed = ZEL_CODE(0xE0000023),      // communication with the device failed
    ErrorFixNumberConflict =
        ZEL_CODE(0xE0000024), // a fixed device number (board id) is already taken by an active device
    ErrorTrigSrcConflict = ZEL_CODE(0xE0000025),     // trigger sources conflict
    ErrorPropAllFailed = ZEL_CODE(0xE0000026),       // all of a set of property writes failed
    ErrorDeviceNotFusionable = ZEL_CODE(0xE0000027), // the devices cannot be fused
    ErrorFileOpenFailed = ZEL_CODE(0xE0000028),      // a file cannot be opened
    ErrorNotCompatible = ZEL_CODE(0xE0000029),       // not compatible
    ErrorUndefined = ZEL_CODE(0xE000FFFF),           // undefined error
};

// True for errors, false for `Success` and for warnings.
#define ZelFailed(code) ((uint32_t)(code) >= 0xC0000000u)

// ---------------------------------------------------------------------------------------------
// Devices and modules

ZEL_ENUM(AccessMode){
    ModeRead = 0, ModeWrite = 1, ModeWriteWithReset = 2, ModeWriteShared = 3, ModeUnknown = -1,
};

ZEL_ENUM(ModuleType){
    DaqGroup = 1,   DaqDevice = 2, DaqAi = 3, DaqAo = 4,   DaqDio = 5,
    DaqCounter = 6, DaqCali = 7,   DaqFw = 8, DaqAny = -1,
};

ZEL_ENUM(ControlState){
    Uninited = -1, // not bound to a device
    Idle = 0,      Prepared = 1, Running = 2, Stopped = 3,
};

ZEL_ENUM(TerminalBoard){
    TerminalBoardDefault = 0,
};

// Of the texts that the libraries hand out.
ZEL_ENUM(TextLanguage){
    LanguageEnglish = 0,
    LanguageSimplifiedChinese = 1,
    LanguageTraditionalChinese = 2,
};

// Of a calibration subject. A result is reported once, and the subject is idle after that.
ZEL_ENUM(CaliState){
    CaliStateSucceeded = 0, CaliStateFailed = 1, CaliStateRunning = 2, CaliStateIdle = 3,
};

ZEL_ENUM(FwAction){
    FwNormal = 1,
    FwMandatory = 2,
    FwAbort = -1,
};

// ---------------------------------------------------------------------------------------------
// Signals and channels

ZEL_ENUM(ActiveSignal){
    ActiveNone = 0, RisingEdge = 1, FallingEdge = 2,       BothEdge = 3,
    HighLevel = 4,  LowLevel = 5,   ActSignalUnknown = -1,
};

// Line rate of an absolute encoder, in bits per second.
ZEL_ENUM(Baudrate){
    Baudrate2000KHz = 2000000, Baudrate1500KHz = 1500000, Baudrate1000KHz = 1000000,
    Baudrate500KHz = 500000,   BaudrateUnknown = -1,
};

// What an analog channel returns on burn-out, or an encoder channel on a detected error.
ZEL_ENUM(BurnoutRetType){
    Current = 0, ParticularValue = 1, UpLimit = 2, LowLimit = 3, LastCorrectValue = 4, ReturnUnknown = -1,
};
typedef BurnoutRetType ErrorRetType;

ZEL_ENUM(CodingType){
    BinaryCode = 0,
    GrayCode = 1,
    CodingUnknown = -1,
};

ZEL_ENUM(CountingType){
    CountingNone = 0, DownCount = 1, UpCount = 2,   PulseDirection = 3,   TwoPulse = 4,
    AbPhaseX1 = 5,    AbPhaseX2 = 6, AbPhaseX4 = 7, CountingUnknown = -1,
};

ZEL_ENUM(OutSignalType){
    SignalOutNone = 0, ChipDefined = 1,    NegChipDefined = 2,  PositivePulse = 3,
    NegativePulse = 4, ToggledFromLow = 5, ToggledFromHigh = 6, OutSignalUnknown = -1,
};

// What can be the source of a trigger, a clock or a gate. A device's features list those that it offers.
//
// Of a long row only the first member has a name, and the others count on from it: `SignalAnalogInput0 + 3`
// is analog input 3, in C and in C++.
ZEL_ENUM(SignalDrop){
    SignalNone = 0,

    // Clocks
    SignalInternalClock = 1,        // the device's own, at the rate that the program sets
    SignalExternalClock = 17,       // each pulse is a sample
    SignalAuxiliaryClock = 701,     // a further clock input
    SignalExternalReference = 691,  // the device makes its clock from this one in place of its own oscillator
    SignalCounterSampleClock = 693, // a further sample clock of buffered counters

    // Trigger inputs. Where a device has two triggers, even numbers mostly serve trigger 0 and odd ones 1.
    SignalAnalogTrigger0 = 16, // compared with the trigger's level
    SignalAnalogTrigger1 = 690,
    SignalExternalTrigger0 = 18, // digital
    SignalExternalTrigger1 = 19,
    SignalExternalTrigger2 = 20,
    SignalExternalTrigger3 = 21,
    SignalAuxiliaryTrigger0 = 694,
    SignalAuxiliaryTrigger1 = 695,
    SignalAuxiliaryTrigger2 = 696,
    SignalAuxiliaryTrigger3 = 697,
    SignalAuxiliaryTrigger4 = 698,
    SignalAuxiliaryTrigger5 = 699,

    // Channels and ports
    SignalAnalogInput0 = 23,   // + channel
    SignalDigitalInput0 = 119, // + channel
    SignalDigitalPort0 = 702,  // + port

    // Counters
    SignalCounterClock0 = 631, // + counter: its own clock input
    SignalCounterGate0 = 639,  // + counter: its own gate input
    SignalOnboardClock0 = 3,   // + 0 to 6: clocks of the card for a one-shot's delay
    SignalSharedClock0 = 687,  // + 0 to 2: clocks that any counter of the card can take
    SignalSharedGate0 = 683,   // + 0 to 3: gates of that kind

    // Inside a module of a chassis: the endpoints that signals are routed to
    SignalConvertClock = 736,
    SignalTimeBase = 737,
    SignalStartTrigger = 738,
    SignalStopTrigger = 739,
    SignalStart = 740,

    // What a chassis carries between its modules. Slots count from 0 to 15 here.
    SignalModuleTimeBase = 10,   // 50 MHz
    SignalChassisTimeBase = 734, // 16.384 MHz
    SignalChassisLine0 = 822,    // the two that programs make inputs or outputs; the row goes on to + 7
    SignalChassisLine1 = 823,
    SignalChassisClock0 = 830, // + 0 to 3
    SignalChassisSpare = 735,
    SignalChassisIdle = 821,       // stands for no line
    SignalSlotConvertClock0 = 741, // + slot
    SignalSlotStart0 = 757,        // + slot
    SignalSlotTimeBase0 = 773,     // + slot
    SignalSlotSpare0 = 789,        // + slot
    SignalSlotTrigger0 = 805,      // + slot: the trigger that the module there has detected

    // Where the classes of signals end
    SignalLastInternal = 13,
    SignalFirstReserved = 663,
    SignalLastReserved = 682,
};

#ifdef __cplusplus
extern "C++" template <class Integer>
constexpr SignalDrop operator+(SignalDrop first, Integer index)
{
    return SignalDrop(uint32_t(first) + uint32_t(index));
}
#endif

// What `KvxGetSignalConnectionInformation` says of a signal.
ZEL_ENUM(SignalClass){
    SignalClassInternal = 0, // up to `SignalLastInternal`
    SignalClassGeneral = 1,
    SignalClassReserved = 2, // no device offers these
};

// Of a counter's clock or gate.
ZEL_ENUM(SignalPolarity){
    PolarityInverted = 0,
    PolarityNormal = 1,
};

ZEL_ENUM(TriggerAction){
    TriggerDoesNothing = 0,
    TriggerStarts = 1, // the run, when the delay count has passed
    TriggerStops = 2,  // likewise
    TriggerMarks = 3,  // the sample at which it came; see `DataMark`
};

// How a buffered output is stopped.
ZEL_ENUM(StopAction){
    StopAfterData = 0, // when the buffer has been played
    StopAtOnce = 1,
};

// How the channels or ports of a scan are sampled.
ZEL_ENUM(SamplingMethod){
    SamplingInTurn = 0, // one after the other: they share the device's rate
    SamplingTogether = 1,
};

// ---------------------------------------------------------------------------------------------
// Analog channels

// How a signal is connected to an analog input.
ZEL_ENUM(AiSignalType){
    ConnectionSingleEnded = 0,
    ConnectionDifferential = 1,       // takes a pair of channels where they can be single-ended, too
    ConnectionPseudoDifferential = 2, // the other choice of a channel that is never single-ended
};

// Which connections a device offers.
ZEL_ENUM(AiChannelType){
    ChannelsSingleEnded = 0,
    ChannelsDifferential = 1,   // none of them is single-ended
    ChannelsSwitchTogether = 2, // both, with one choice for all channels
    ChannelsSwitchInPairs = 3,  // both, with a choice for each pair
};

ZEL_ENUM(CouplingType){
    CouplingDirect = 0,
    CouplingCapacitive = 1, // not with `Impedance50Ohm`
};

ZEL_ENUM(ImpedanceType){
    ImpedanceHigh = 0,
    Impedance50Ohm = 1,
};

// The supply of an IEPE sensor. A device has either two levels of it or just one.
ZEL_ENUM(IepeType){
    IepeOff = 0,
    IepeLevel1 = 1,
    IepeLevel2 = 2,
    IepeOn = 3,
};

// Of a channel or a trigger. The cut-off frequency is a setting of its own.
ZEL_ENUM(FilterType){
    FilterOff = 0,
    FilterLowPass = 1,
};

ZEL_ENUM(MeasureType){
    MeasureFullBridge = 2,
    MeasureHalfBridge = 3,
    MeasureQuarterBridge = 4,
};

// ---------------------------------------------------------------------------------------------
// Digital ports. Properties hold these values as one byte for each port.

ZEL_ENUM(DioPortType){
    InputPort = 0,          OutputPort = 1,
    InputAndOutputPort = 2, // has lines of both kinds
    ProgrammablePort = 3,   // has a direction that programs set, as the next two
    ProgrammablePortB = 4,  ProgrammablePortC = 5,
};

// A mask of the port's lines: a set bit is an output.
ZEL_ENUM(DioPortDir){
    AllLinesIn = 0x00,
    LowLinesOut = 0x0F,
    HighLinesOut = 0xF0,
    AllLinesOut = 0xFF,
};

// Which of a card's two ways to read an input that nothing is connected to.
ZEL_ENUM(DiOpenState){
    OpenStateStandard = 0x00,
    OpenStateAlternative = 0x11,
};

// Which of a port's two output circuits drives its lines.
ZEL_ENUM(DoCircuitType){
    DoCircuitStandard = 1,
    DoCircuitAlternative = 2,
};

// ---------------------------------------------------------------------------------------------
// Counters

// What a counter can do, named like the control that makes use of it.
ZEL_ENUM(CounterCapability){
    CapNone = 0,
    CapPlainCounter = 1, // counts, without any setting; no control uses it
    CapEventCounter = 2, // counts pulses
    CapOneShot = 3,      // gives one pulse after a delay
    CapTimerPulse = 4,   // gives pulses at a frequency
    CapFreqMeter = 5,    // measures a frequency
    CapPwMeter = 6,      // measures the widths of pulses
    CapPwModulator = 7,  // gives pulses of set widths
    CapUdCounter = 8,    // counts up and down
    CapBfdEventCounter = 9,
    CapBfdPwMeter = 10,
    CapBfdPwModulator = 11,
    CapBfdUdCounter = 12,
    CapEdgeSeparation = 13, // measures the time between two edges; no control uses it
    CapAbsCounter = 14, // reads an absolute encoder
};

ZEL_ENUM(FreqMeasureMethod){
    FmAutomatic = 0,       // by the period when the signal is slow, by counting when it is fast
    FmCountOverTime = 1,   // pulses, divided by the time that they took
    FmCountCollection = 2, // pulses within the collection period
    FmPeriod = 3,          // from the length of one period
};

// Counters that work as a wider one.
ZEL_ENUM(CounterCascadeGroup){
    CascadeNone = 0,
};

// ---------------------------------------------------------------------------------------------
// Input and output ranges

ZEL_ENUM(ValueRange){
    V_OMIT = -1, // no range

    V_Neg15To15 = 0,
    V_Neg10To10 = 1,
    V_Neg5To5 = 2,
    V_Neg2pt5To2pt5 = 3,
    V_Neg1pt25To1pt25 = 4,
    V_Neg1To1 = 5,
    V_0To15 = 6,
    V_0To10 = 7,
    V_0To5 = 8,
    V_0To2pt5 = 9,
    V_0To1pt25 = 10,
    V_0To1 = 11,
    mV_Neg625To625 = 12,
    mV_Neg500To500 = 13,
    mV_Neg312pt5To312pt5 = 14,
    mV_Neg200To200 = 15,
    mV_Neg150To150 = 16,
    mV_Neg100To100 = 17,
    mV_Neg50To50 = 18,
    mV_Neg30To30 = 19,
    mV_Neg20To20 = 20,
    mV_Neg15To15 = 21,
    mV_Neg10To10 = 22,
    mV_Neg5To5 = 23,
    mV_0To625 = 24,
    mV_0To500 = 25,
    mV_0To150 = 26,
    mV_0To100 = 27,
    mV_0To50 = 28,
    mV_0To20 = 29,
    mV_0To15 = 30,
    mV_0To10 = 31,
    mA_Neg20To20 = 32,
    mA_0To20 = 33,
    mA_4To20 = 34,
    mA_0To24 = 35,
    V_Neg2To2 = 36,
    V_Neg4To4 = 37,
    V_Neg20To20 = 38,

    Jtype_0To760C = 0x8000,
    Ktype_0To1370C = 0x8001,
    Ttype_Neg100To400C = 0x8002,
    Etype_0To1000C = 0x8003,
    Rtype_500To1750C = 0x8004,
    Stype_500To1750C = 0x8005,
    Btype_500To1800C = 0x8006,
    Pt392_Neg50To150 = 0x8007,
    Pt385_Neg200To200 = 0x8008,
    Pt385_0To400 = 0x8009,
    Pt385_Neg50To150 = 0x800A,
    Pt385_Neg100To100 = 0x800B,
    Pt385_0To100 = 0x800C,
    Pt385_0To200 = 0x800D,
    Pt385_0To600 = 0x800E,
    Pt392_Neg100To100 = 0x800F,
    Pt392_0To100 = 0x8010,
    Pt392_0To200 = 0x8011,
    Pt392_0To600 = 0x8012,
    Pt392_0To400 = 0x8013,
    Pt392_Neg200To200 = 0x8014,
    Pt1000_Neg40To160 = 0x8015,
    Balcon500_Neg30To120 = 0x8016,
    Ni518_Neg80To100 = 0x8017,
    Ni518_0To100 = 0x8018,
    Ni508_0To100 = 0x8019,
    Ni508_Neg50To200 = 0x801A,
    Thermistor_3K_0To100 = 0x801B,
    Thermistor_10K_0To100 = 0x801C,
    Jtype_Neg210To1200C = 0x801D,
    Ktype_Neg270To1372C = 0x801E,
    Ttype_Neg270To400C = 0x801F,
    Etype_Neg270To1000C = 0x8020,
    Rtype_Neg50To1768C = 0x8021,
    Stype_Neg50To1768C = 0x8022,
    Btype_40To1820C = 0x8023,
    Jtype_Neg210To870C = 0x8024,
    Rtype_0To1768C = 0x8025,
    Stype_0To1768C = 0x8026,
    Ttype_Neg20To135C = 0x8027,
    V_0To30 = 0x8028,
    A_0To3 = 0x8029,
    Pt100_Neg50To150 = 0x802A,
    Pt100_Neg200To200 = 0x802B,
    Pt100_0To100 = 0x802C,
    Pt100_0To200 = 0x802D,
    Pt100_0To400 = 0x802E,
    Btype_300To1820C = 0x802F,
    V_Neg12pt5To12pt5 = 0x8030,
    V_Neg6To6 = 0x8031,
    V_Neg3To3 = 0x8032,
    V_Neg1pt5To1pt5 = 0x8033,
    mV_Neg750To750 = 0x8034,
    mV_Neg375To375 = 0x8035,
    mV_Neg187pt5To187pt5 = 0x8036,
    Pt100_385_3Wire = 0x8037,
    Pt100_385_24Wire = 0x8038,
    Pt100_392_3Wire = 0x8039,
    Pt100_392_24Wire = 0x803A,
    Pt1000_385_3Wire = 0x803B,
    Pt1000_385_24Wire = 0x803C,
    NiFe604_518_3Wire = 0x803D,
    NiFe604_518_24Wire = 0x803E,
    Balco500_518_3Wire = 0x803F,
    Balco500_518_24Wire = 0x8040,
    V_Neg12To12 = 0x8041,
    Ntype_Neg270To1300C = 0x8042,

    // ranges that a user defines
    UserCustomizedVrgStart = 0xC000,
    UserCustomizedVrgEnd = 0xF000,

    // ranges scaled by an external reference voltage
    V_ExternalRefBipolar = 0xF001,
    V_ExternalRefUnipolar = 0xF002,

    // what a bridge input measures; the description of its sensor holds the limits
    Bridge_Strain = 0xFF01,
    Bridge_ScaledSensor = 0xFF02,
};

// Of a range's limits.
ZEL_ENUM(ValueUnit){
    UnitVolt = 0, UnitMillivolt = 1, UnitAmpere = 2, UnitMilliampere = 3, UnitCelsius = 4, UnitNone = 5,
};

ZEL_ENUM(TemperatureScale){
    DegreesCelsius = 0,
    DegreesFahrenheit = 1,
    DegreesRankine = 2,
    DegreesKelvin = 3,
};

// ---------------------------------------------------------------------------------------------
// Events. Families of channels, ports and counters hold one event for each: `EvtDiintChannel017`
// is the interrupt of digital input channel 17, `EvtCntTimer1` the timer event of counter 1.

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
// Records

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

typedef struct DeviceInformation {
    int32_t DeviceNumber; // used when `Description` is empty
    AccessMode DeviceMode;
    int32_t ModuleIndex;
    wchar_t Description[MAX_DEVICE_DESC_LEN];
} DeviceInformation;

typedef struct DeviceTreeNode {
    int32_t DeviceNumber;
    int32_t ModuleIndexes[8]; // -1 in the places not filled
    wchar_t Description[MAX_DEVICE_DESC_LEN];
} DeviceTreeNode;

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
    int64_t DataIndex;
    int32_t SrcId;
    int32_t _reserved_;
} DataMark;

typedef struct CalibrationData {
    int32_t Size;
    int32_t ShuntResistance;
} CalibrationData;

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

#include "class_functions.h"

#endif
