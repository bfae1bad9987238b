// The values that settings take, from access modes to the signals of triggers and clocks.
#ifndef ZELK_ENUMS_H
#define ZELK_ENUMS_H

#include "zelk_types.h"

// ---------------------------------------------------------------------------------------------
// Devices and modules

// All who open a device for writing within one process share it, in the mode of the first.
ZEL_ENUM(AccessMode){
    ModeRead = 0,           // reads inputs and settings; a change answers `ErrorPrivilegeNotHeld`
    ModeWrite = 1,          // may do everything, and finds the device as it is
    ModeWriteWithReset = 2, // resets the device on opening it, which stops its work
    ModeWriteShared = 3,    // asks the kernel driver to let other processes write, too
    ModeUnknown = -1,
};

ZEL_ENUM(ModuleType){
    DaqGroup = 1,   DaqDevice = 2, DaqAi = 3, DaqAo = 4,   DaqDio = 5,
    DaqCounter = 6, DaqCali = 7,   DaqFw = 8, DaqAny = -1,
};

ZEL_ENUM(ControlState){
    Uninited = -1, // not bound to a device
    Idle = 0,      // bound; instant analog and digital controls stay so
    Prepared = 1,  // has its buffer
    Running = 2,   // clocked work, or counters
    Stopped = 3,   // by the program, or at the end of the run
};

ZEL_ENUM(TerminalBoard){
    TerminalBoardDefault = 0,
};

// The language of the texts that the libraries hand out.
ZEL_ENUM(TextLanguage){
    LanguageEnglish = 0,
    LanguageSimplifiedChinese = 1,
    LanguageTraditionalChinese = 2,
};

// How far a calibration subject is. A result is reported once, and the subject is idle after that.
ZEL_ENUM(CaliState){
    CaliStateSucceeded = 0,
    CaliStateFailed = 1,
    CaliStateRunning = 2,
    CaliStateIdle = 3,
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

// Whether a counter takes its clock or gate as it comes, or inverted.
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

// The filter of a channel or a trigger. The cut-off frequency is a setting of its own.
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
    CapAbsCounter = 14,     // reads an absolute encoder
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

#endif
