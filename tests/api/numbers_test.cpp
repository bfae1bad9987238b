// The numbers behind the names are binary interface: programs, profiles and the kernel drivers hold them.
// Drivers and simulation use the same names, so only this test sees one that has moved.
#include <gmock/gmock.h>

#include "zelkctrl.h"

namespace {

using testing::ElementsAre;
using Numbers = std::vector<int32_t>;

TEST(Numbers, OfSignals)
{
    EXPECT_THAT((Numbers{SignalNone, SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock,
                         SignalExternalReference, SignalCounterSampleClock}),
                ElementsAre(0, 1, 17, 701, 691, 693));
    EXPECT_THAT((Numbers{SignalAnalogTrigger0, SignalAnalogTrigger1, SignalExternalTrigger0,
                         SignalExternalTrigger1, SignalExternalTrigger2, SignalExternalTrigger3}),
                ElementsAre(16, 690, 18, 19, 20, 21));
    EXPECT_THAT((Numbers{SignalAuxiliaryTrigger0, SignalAuxiliaryTrigger1, SignalAuxiliaryTrigger2,
                         SignalAuxiliaryTrigger3, SignalAuxiliaryTrigger4, SignalAuxiliaryTrigger5}),
                ElementsAre(694, 695, 696, 697, 698, 699));
    EXPECT_THAT(
        (Numbers{SignalAnalogInput0, SignalAnalogInput0 + 31u, SignalDigitalInput0, SignalDigitalPort0}),
        ElementsAre(23, 54, 119, 702));
    EXPECT_THAT((Numbers{SignalCounterClock0, SignalCounterGate0, SignalOnboardClock0, SignalSharedClock0,
                         SignalSharedGate0}),
                ElementsAre(631, 639, 3, 687, 683));
    EXPECT_THAT(
        (Numbers{SignalConvertClock, SignalTimeBase, SignalStartTrigger, SignalStopTrigger, SignalStart}),
        ElementsAre(736, 737, 738, 739, 740));
    EXPECT_THAT((Numbers{SignalModuleTimeBase, SignalChassisTimeBase, SignalChassisSpare, SignalChassisIdle,
                         SignalChassisLine0, SignalChassisLine1, SignalChassisClock0}),
                ElementsAre(10, 734, 735, 821, 822, 823, 830));
    EXPECT_THAT((Numbers{SignalSlotConvertClock0, SignalSlotStart0, SignalSlotTimeBase0, SignalSlotSpare0,
                         SignalSlotTrigger0}),
                ElementsAre(741, 757, 773, 789, 805));
    EXPECT_THAT((Numbers{SignalLastInternal, SignalFirstReserved, SignalLastReserved}),
                ElementsAre(13, 663, 682));
    EXPECT_THAT((Numbers{SignalClassInternal, SignalClassGeneral, SignalClassReserved}),
                ElementsAre(0, 1, 2));
}

TEST(Numbers, OfSettings)
{
    EXPECT_THAT((Numbers{TriggerDoesNothing, TriggerStarts, TriggerStops, TriggerMarks}),
                ElementsAre(0, 1, 2, 3));
    EXPECT_THAT((Numbers{StopAfterData, StopAtOnce, SamplingInTurn, SamplingTogether}),
                ElementsAre(0, 1, 0, 1));
    EXPECT_THAT((Numbers{IntervalOfValueRange, IntervalClosed, IntervalUnknown}), ElementsAre(4, 5, 10));
    EXPECT_THAT((Numbers{ConnectionSingleEnded, ConnectionDifferential, ConnectionPseudoDifferential}),
                ElementsAre(0, 1, 2));
    EXPECT_THAT(
        (Numbers{ChannelsSingleEnded, ChannelsDifferential, ChannelsSwitchTogether, ChannelsSwitchInPairs}),
        ElementsAre(0, 1, 2, 3));
    EXPECT_THAT((Numbers{CouplingCapacitive, Impedance50Ohm, FilterLowPass, PolarityNormal}),
                ElementsAre(1, 1, 1, 1));
    EXPECT_THAT((Numbers{IepeOff, IepeLevel1, IepeLevel2, IepeOn}), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT((Numbers{Bridge_Strain, Bridge_ScaledSensor}), ElementsAre(0xFF01, 0xFF02));
    EXPECT_THAT((Numbers{InputPort, OutputPort, InputAndOutputPort, ProgrammablePort, ProgrammablePortB,
                         ProgrammablePortC}),
                ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_THAT((Numbers{AllLinesIn, LowLinesOut, HighLinesOut, AllLinesOut}),
                ElementsAre(0x00, 0x0F, 0xF0, 0xFF));
    EXPECT_THAT((Numbers{OpenStateAlternative, DoCircuitStandard, DoCircuitAlternative}),
                ElementsAre(0x11, 1, 2));
    EXPECT_THAT((Numbers{CapEventCounter, CapOneShot, CapTimerPulse, CapFreqMeter, CapPwMeter, CapPwModulator,
                         CapUdCounter}),
                ElementsAre(2, 3, 4, 5, 6, 7, 8));
    EXPECT_THAT(
        (Numbers{CapBfdEventCounter, CapBfdPwMeter, CapBfdPwModulator, CapBfdUdCounter, CapAbsCounter}),
        ElementsAre(9, 10, 11, 12, 14));
    EXPECT_THAT((Numbers{CapPlainCounter, CapEdgeSeparation}), ElementsAre(1, 13));
    EXPECT_THAT((Numbers{FmAutomatic, FmCountOverTime, FmCountCollection, FmPeriod}),
                ElementsAre(0, 1, 2, 3));
}

TEST(Numbers, OfCalibrationStates)
{
    EXPECT_THAT((Numbers{CaliStateSucceeded, CaliStateFailed, CaliStateRunning, CaliStateIdle}),
                ElementsAre(0, 1, 2, 3));
}

} // namespace
