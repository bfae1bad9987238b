// Clocked input and output of a fused device, on the clock, the start and the triggers that the chassis
// carries.
#include "linux/ioctls.h"
#include "tests/fusion/slow_rack.h"
#include "tests/support/heard_events.h"

namespace {

constexpr int32_t kPatience = 20'000; // milliseconds

TEST(FusedAcquisition, DeliversOneWaveAlikeFromAllModules)
{
    HeardEvents<BfdAiEventArgs> stops;
    SlowRack rack({ProductKODA214, ProductKODA238, ProductKODA238});
    DaqCtrlBaseImpl* const control = rack.acquisition(2, 11, 100);
    EXPECT_EQ(TConversion_setClockRate(TWaveformAiCtrl_getConversion(control), 4000), Success);
    stops.listen(control, EvtBufferedAiStopped);
    for (int run = 0; run < 2; run++) {
        ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
        rack.kernel.advance(50 * kMillisecond);
        EXPECT_EQ(stops.next().Count, 1100);
        EXPECT_THAT(take(control, 1100), areNear(scansOfWave(0, 100, 11, 4000)));
    }
}

TEST(FusedAcquisition, GoesOnWithoutEndInTheOrderOfItsChannels)
{
    SlowRack rack({ProductKODA238, ProductKODA238, ProductKODA238});
    rack.in<sim::AnalogInput>(1).connect(2, sim::constant(-1));
    rack.in<sim::AnalogInput>(3).connect(6, sim::constant(-2));
    DaqCtrlBaseImpl* const control = rack.acquisition(0, 1, 50, 0);
    int8_t map[24] = {};
    map[2] = map[17] = map[22] = 1;
    EXPECT_EQ(TConversion_setChannelMap(TWaveformAiCtrl_getConversion(control), 24, map), Success);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    EXPECT_THAT(rack.slot(2).requests(IOCTL_FAI_EXEC), testing::IsEmpty());
    for (uint32_t scan = 0; scan < 20'000; scan += 200) {
        rack.kernel.advance(200 * kMillisecond);
        const Values volts = take(control, 600);
        ASSERT_THAT(Values(volts.begin() + 3, volts.begin() + 6),
                    areNear({-1, wave((scan + 1) / 1000.0), -2}));
    }
    rack.kernel.advance(50 * kMillisecond);
    EXPECT_THAT(take(control, 2, ErrorBufferTooSmall), testing::IsEmpty());
    EXPECT_EQ(take(control, 10, WarningFuncTimeout).size(), 9u);
    EXPECT_EQ(TWaveformAiCtrl_Stop(control), Success);
}

// Each module would see its own channel 1 pass the level at another time.
TEST(FusedAcquisition, StartsAndStopsEverywhereByOneModulesChannels)
{
    for (const uint32_t detector : {0, 1}) {
        SlowRack rack({ProductKODA214, ProductKODA214, ProductKODA161});
        rack.in<sim::AnalogInput>(2 - detector).connect(1, sim::square(-3, 3, 100));
        rack.in<sim::DigitalLines>(3).connect(1, [](double seconds) { return seconds > 0.0795 ? 4 : 0; });
        DaqCtrlBaseImpl* const control = rack.acquisition(3, 2, 10, 0);
        DaqCtrlBaseImpl* const lines = rack.open(CtrlBufferedDi);
        TriggerImpl* const start = TWaveformAiCtrl_getTrigger(control, 0);
        EXPECT_EQ(TTrigger_setSource(start, SignalAnalogInput0 + (4 * detector + 1)), Success);
        EXPECT_EQ(TTrigger_setLevel(start, 0.99), Success);
        TriggerImpl* const stop = TBufferedDiCtrl_getTrigger(lines, 1);
        EXPECT_EQ(TTrigger_setSource(stop, SignalDigitalInput0 + 10), Success);
        EXPECT_EQ(TTrigger_setAction(stop, TriggerStops), Success);
        ASSERT_EQ(TBufferedDiCtrl_Prepare(lines), Success);

        ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
        ASSERT_EQ(TBufferedDiCtrl_Start(lines), Success);
        rack.kernel.advance(40 * kMillisecond);
        EXPECT_THAT(take(control, 2, WarningFuncTimeout), testing::IsEmpty());
        rack.kernel.advance(100 * kMillisecond);
        EXPECT_THAT(take(control, 100, WarningFuncStopped), areNear(scansOfWave(50, 30, 2)));
    }
}

TEST(FusedAcquisition, EndsARecordWhenAllModulesHave)
{
    Rack rack({ProductKODA238, ProductKODA238});
    DaqAiModule& inputs = rack.inputs();
    writeProperty(inputs, CFG_ScanChannelStart, 7);
    writeProperty(inputs, CFG_ScanChannelCount, 3);
    writeProperty(inputs, CFG_RecordSectionLength, 10);
    writeProperty(inputs, CFG_RecordSectionCount, 1);
    writeProperty(inputs, CFG_RecordCycles, 2);
    uint32_t count = 301;
    void* buffer = nullptr;
    ASSERT_EQ(inputs.BfdAiPrepare(count, buffer), Success);
    EXPECT_EQ(count, 300u);
    writeProperty(inputs, CFG_ScanChannelCount, 0); // the prepared scan stays
    ASSERT_EQ(inputs.BfdAiStart(), Success);
    const auto read = [&](uint32_t first, uint32_t second) {
        rack.in<sim::AnalogInput>(1).clocked.acquire(first);
        rack.in<sim::AnalogInput>(2).clocked.acquire(second);
        Words raw(100);
        count = 0xC0000000; // more than there can be
        const ErrorCode result = inputs.BfdAiGetData(count, raw.data(), nullptr, nullptr, nullptr, nullptr);
        return std::pair(result, count);
    };
    EXPECT_EQ(read(4, 10), std::pair(Success, 12u));
    EXPECT_EQ(read(6, 0), std::pair(WarningRecordEnd, 30u));
    EXPECT_EQ(read(10, 10), std::pair(WarningRecordEnd, 30u));
    EventStatus status = {sizeof status, {}};
    inputs.EventGetStatus(EvtBufferedAiDataReady, status);
    EXPECT_EQ(status.AiDataReady.DataCount, 60u); // none was acknowledged
}

// Whatever a program has left in one of them.
TEST(FusedAcquisition, HasOneRecordForAllModules)
{
    SlowRack rack({ProductKODA238, ProductKODA238});
    DaqCtrlBaseImpl* const alone = rack.open(rack.slot(2).number, CtrlWaveformAi);
    EXPECT_EQ(TRecord_setCycles(TWaveformAiCtrl_getRecord(alone), 0), Success);
    EXPECT_EQ(TWaveformAiCtrl_Prepare(alone), Success);
    TDaqCtrlBase_Cleanup(alone);

    DaqCtrlBaseImpl* const control = rack.acquisition(7, 2, 10);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    rack.kernel.advance(50 * kMillisecond);
    EXPECT_EQ(take(control, 30, WarningFuncStopped).size(), 20u);
}

TEST(FusedPlayback, GoesRoundItsRingsAndAsksForMore)
{
    Values first;
    Values second;
    SlowRack rack({ProductKODA249, ProductKODA249});
    rack.slot(2).block.set(108, 700.0); // the rate of its own clock, which must not count
    DaqCtrlBaseImpl* const control = rack.playback({1, 4, 2, 3, 3, 2, 4, 1}, 2, true);
    rack.record(1, first);
    rack.record(2, second);
    ASSERT_EQ(TBufferedAoCtrl_Start(control), Success);
    rack.kernel.advance(3 * kMillisecond);
    int32_t room = 0;
    int32_t offset = 0;
    TBufferedAoCtrl_GetBufferStatus(control, &room, &offset);
    EXPECT_EQ(room, 6);
    Values more = {0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 9};
    EXPECT_EQ(TBufferedAoCtrl_SetData(control, sizeof(double), 7, more.data()), WarningParamOutOfRange);
    rack.kernel.advance(3 * kMillisecond);
    EXPECT_EQ(TBufferedAoCtrl_SetData(control, sizeof(double), 4, more.data()), Success); // over the end
    rack.kernel.advance(3 * kMillisecond);
    EXPECT_THAT(first, areNear({1, 2, 3, 4, 0.1, 0.3, 0.5, 0.1, 0.3}));
    EXPECT_THAT(second, areNear({4, 3, 2, 1, 0.2, 0.4, 0.6, 0.2, 0.4}));
    EXPECT_EQ(TBufferedAoCtrl_SetData(control, sizeof(double), 1, more.data()), ErrorBufferTooSmall);
}

TEST(FusedPlayback, TakesNoNewRangeForAModuleThatDoesNotPlay)
{
    Rack rack({ProductKODA249, ProductKODA249});
    DaqAoModule& outputs = rack.outputs();
    const std::vector<uint32_t> present(8, V_Neg10To10);
    ASSERT_EQ(writeList(outputs, CFG_VrgTypeOfChannels, present), Success);
    double volts = 2;
    ASSERT_EQ(outputs.WriteSamples(4, 1, nullptr, &volts), Success);
    void* buffer = nullptr;
    writeProperty(outputs, CFG_ScanChannelCount, 1);
    ASSERT_EQ(outputs.BfdAoPrepare(100, buffer), Success);
    ASSERT_EQ(outputs.BfdAoRun(), Success);
    EXPECT_EQ(writeList(outputs, CFG_VrgTypeOfChannels, present), Success);
    EXPECT_EQ(writeList(outputs, CFG_VrgTypeOfChannels, std::vector<uint32_t>(8, V_Neg5To5)), ErrorFuncBusy);
    EXPECT_NEAR(rack.in<sim::AnalogOutput>(2).value(0), volts, 0.001);
}

TEST(FusedFunctions, StartWhenAllHaveAskedAndStopTogether)
{
    Values played;
    SlowRack rack({ProductKODA249, ProductKODA238, ProductKODA238});
    DaqCtrlBaseImpl* const inputs = rack.acquisition(7, 2, 4, 0);
    DaqCtrlBaseImpl* const outputs = rack.playback({1, 2, 3, 4}, 1, true);
    rack.record(1, played);
    // This prepares the outputs again, which keep their data.
    EXPECT_EQ(TConversion_setClockRate(TWaveformAiCtrl_getConversion(inputs), 500), Success);
    ASSERT_EQ(TWaveformAiCtrl_Prepare(inputs), Success);
    ASSERT_EQ(TBufferedAoCtrl_Start(outputs), Success);
    rack.kernel.advance(500 * kMillisecond);
    EXPECT_THAT(played, testing::IsEmpty());

    ASSERT_EQ(TWaveformAiCtrl_Start(inputs), Success);
    rack.kernel.advance(8 * kMillisecond);
    EXPECT_THAT(played, areNear({1, 2, 3, 4}));
    EXPECT_THAT(take(inputs, 8), areNear(scansOfWave(0, 4, 2, 500)));
    EXPECT_EQ(TWaveformAiCtrl_Stop(inputs), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(outputs), Stopped);
}

TEST(FusedFunctions, LeaveEachOtherAloneOnceStarted)
{
    Values played;
    SlowRack rack({ProductKODA238, ProductKODA249});
    DaqCtrlBaseImpl* const inputs = rack.acquisition(0, 1, 10);
    ASSERT_EQ(TWaveformAiCtrl_Start(inputs), Success);
    DaqCtrlBaseImpl* const outputs = rack.playback({1, 2}, 1);
    rack.kernel.advance(20 * kMillisecond);

    // The input has ended: neither a new rate nor the output's start takes its samples.
    EXPECT_EQ(TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(outputs), 500), Success);
    Values volts = {3, 4};
    EXPECT_EQ(TBufferedAoCtrl_Prepare(outputs), Success);
    EXPECT_EQ(TBufferedAoCtrl_SetData(outputs, sizeof(double), 2, volts.data()), Success);
    rack.record(2, played);
    ASSERT_EQ(TBufferedAoCtrl_Start(outputs), Success);
    rack.kernel.advance(200 * kMillisecond);
    EXPECT_THAT(played, areNear(volts));
    EXPECT_THAT(take(inputs, 10), areNear(scansOfWave(0, 10, 1)));

    ASSERT_EQ(TWaveformAiCtrl_Start(inputs), Success);
    rack.kernel.advance(30 * kMillisecond);
    EXPECT_THAT(take(inputs, 10), areNear(scansOfWave(0, 10, 1, 500)));
}

// In the order that comes naturally: the data first, which prepares the control.
TEST(FusedFunctions, TellThoseWhoListenAfterThePreparation)
{
    HeardEvents<BfdAoEventArgs> ends;
    HeardEvents<BfdAoEventArgs> more;
    SlowRack rack({ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const control = rack.playback({1, 4, 2, 3, 3, 2, 4, 1}, 2, true);
    more.listen(control, EvtBufferedAoDataTransmitted);
    ASSERT_EQ(TBufferedAoCtrl_Start(control), Success);
    rack.kernel.advance(2 * kMillisecond);
    EXPECT_EQ(more.next().Count, 4);
    ends.listen(control, EvtBufferedAoStopped); // while it runs
    EXPECT_EQ(TBufferedAoCtrl_Stop(control, StopAtOnce), Success);
    ends.next();
}

// The children still show the end of the last run then, and hold its samples.
TEST(FusedFunctions, CountAsRunningWhileTheyWaitForEachOther)
{
    HeardEvents<BfdAiEventArgs> stops;
    SlowRack rack({ProductKODA238, ProductKODA249});
    DaqCtrlBaseImpl* const inputs = rack.acquisition(0, 1, 10);
    DaqCtrlBaseImpl* const outputs = rack.playback({1, 2}, 1);
    stops.listen(inputs, EvtBufferedAiStopped);
    for (int run = 0; run < 2; run++) {
        ASSERT_EQ(TWaveformAiCtrl_Start(inputs), Success);
        EXPECT_THAT(take(inputs, 5, WarningFuncTimeout), testing::IsEmpty());
        ASSERT_EQ(TBufferedAoCtrl_Start(outputs), Success);
        rack.kernel.advance(20 * kMillisecond);
        stops.next();
        EXPECT_THAT(take(inputs, 5), areNear(scansOfWave(0, 5, 1)));
        EXPECT_EQ(TWaveformAiCtrl_Stop(inputs), Success);
    }
    ASSERT_EQ(TBufferedAoCtrl_Start(outputs), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(outputs), Running);
    EXPECT_EQ(TWaveformAiCtrl_Stop(inputs), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(outputs), Stopped);

    // What it waits for never comes.
    ASSERT_EQ(TWaveformAiCtrl_Start(inputs), Success);
    TBufferedAoCtrl_Release(outputs);
    EXPECT_EQ(stops.next().Count, 0);
    EXPECT_THAT(take(inputs, 5, WarningFuncStopped), testing::IsEmpty());
}

TEST(FusedFunctions, TellOfAChildThatDoesNotStop)
{
    SlowRack rack({ProductKODA238, ProductKODA238});
    DaqCtrlBaseImpl* const control = rack.acquisition(7, 2, 10, 0);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    rack.slot(2).refuse(IOCTL_FAI_EXEC);
    EXPECT_EQ(TWaveformAiCtrl_Stop(control), ErrorDeviceIoTimeOut);
    EXPECT_EQ(TWaveformAiCtrl_Stop(control), ErrorDeviceIoTimeOut); // it tries again
}

// A KODA-238 shares 200,000 samples a second among its channels, and the clock is another module's.
TEST(FusedFunctions, RunNoFasterThanTheScanAllows)
{
    const struct {
        uint32_t master;
        int32_t first;
        double rate;
    } cases[] = {{ProductKODA253, 7, 25'000}, {ProductKODA214, 3, 16'000}, {ProductKODA173, 0, 25'000}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.master);
        SlowRack rack({row.master, ProductKODA238});
        const bool digital = row.master == ProductKODA173;
        const int32_t channels = digital ? 8 : 9;
        DaqCtrlBaseImpl* const control = rack.acquisition(row.first, 1, 50);
        ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(control);
        EXPECT_EQ(TConversion_setClockRate(conversion, 64'000), Success);
        EXPECT_EQ(TConversion_setChannelCount(conversion, channels), Success);
        ASSERT_EQ(TWaveformAiCtrl_Prepare(control), Success);
        EXPECT_EQ(TConversion_getClockRate(conversion), row.rate);
        DaqCtrlBaseImpl* const lines = digital ? rack.open(CtrlBufferedDi) : nullptr;
        ASSERT_EQ(lines ? TBufferedDiCtrl_Start(lines) : Success, Success);
        ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
        rack.kernel.advance(10 * kMillisecond);
        EXPECT_THAT(take(control, 50 * channels), areNear(scansOfWave(0, 50, size_t(channels), row.rate)));
        TConversion_setClockRate(conversion, 64'000);
        EXPECT_EQ(TConversion_getClockRate(conversion), row.rate);
    }
}

// The module would run on the clock that it had before.
TEST(FusedFunctions, AreNotPreparedWithoutTheirRoutes)
{
    for (const size_t slot : {1, 2}) {
        SlowRack rack({ProductKODA214, ProductKODA238});
        DaqCtrlBaseImpl* const control = rack.acquisition(3, 2, 10);
        rack.slot(slot).refuse(IOCTL_DEV_SET_REP_CFG);
        EXPECT_EQ(TWaveformAiCtrl_Start(control), ErrorDeviceIoTimeOut);
        EXPECT_EQ(OpenDevice(rack.slot(1), ModeRead).module<DaqAiModule>()->BfdAiGetState(), uint32_t(Idle));
    }
}

// The map leaves out an input, and an output module lies within it.
TEST(FusedPorts, CountThoseThatAMapEnables)
{
    SlowRack rack({ProductKODA161, ProductKODA185, ProductKODA161});
    DaqCtrlBaseImpl* const control = rack.open(CtrlBufferedDi);
    ScanPortImpl* const scan = TBufferedDiCtrl_getScanPort(control);
    int8_t map[6] = {1, 1, 0, 0, 1, 0};
    EXPECT_EQ(TScanPort_setPortMap(scan, 6, map), Success);
    EXPECT_EQ(TScanPort_getPortCount(scan), 3);
    ASSERT_EQ(TBufferedDiCtrl_Start(control), Success);
    rack.kernel.advance(22 * kMillisecond); // a KODA-185 takes no more than 500 Hz
    int32_t count = 0;
    int32_t offset = 0;
    TBufferedDiCtrl_GetBufferStatus(control, &count, &offset);
    EXPECT_EQ(count, 33);
}

TEST(FusedPorts, AreScannedAndPlayedTogether)
{
    HeardEvents<BfdDoEventArgs> stops;
    SlowRack rack({ProductKODA185, ProductKODA161, ProductKODA161, ProductKODA161});
    for (const size_t slot : {3, 4}) {
        for (const uint32_t port : {0, 1}) {
            rack.in<sim::DigitalLines>(slot).connect(
                port, [=](double seconds) { return uint8_t(lround(seconds * 500) + 100 * port); });
        }
    }
    DaqCtrlBaseImpl* const inputs = rack.open(CtrlBufferedDi);
    DaqCtrlBaseImpl* const outputs = rack.open(CtrlBufferedDo);
    stops.listen(outputs, EvtBufferedDoStopped);
    for (const auto& [scan, first] : {std::pair(TBufferedDiCtrl_getScanPort(inputs), 5),
                                      std::pair(TBufferedDoCtrl_getScanPort(outputs), 1)}) {
        EXPECT_EQ(TScanPort_setPortStart(scan, first), Success);
        EXPECT_EQ(TScanPort_setPortCount(scan, 3), Success);
        EXPECT_EQ(TScanPort_setSectionLength(scan, 4), Success);
        EXPECT_EQ(TScanPort_setSectionCount(scan, 1), Success);
    }
    EXPECT_EQ(TConvertClock_setRate(TBufferedDiCtrl_getConvertClock(inputs), 2000),
              WarningPropValueOutOfRange);
    Bytes data = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    ASSERT_EQ(TBufferedDoCtrl_SetData(outputs, 12, data.data()), Success);
    Bytes played[2];
    for (const size_t slot : {1, 2}) {
        rack.in<sim::ClockedPortOutput>(slot).onOutput = [&, slot](uint32_t port) {
            played[slot - 1].push_back(rack.in<sim::DigitalLines>(slot).outputs(port));
        };
    }
    ASSERT_EQ(TBufferedDiCtrl_Start(inputs), Success);
    ASSERT_EQ(TBufferedDoCtrl_Start(outputs), Success);
    rack.kernel.advance(100 * kMillisecond);
    stops.next();
    EXPECT_THAT(played[0], ElementsAre(1, 4, 7, 10));
    EXPECT_THAT(played[1], ElementsAre(2, 3, 5, 6, 8, 9, 11, 12));
    EXPECT_EQ(TBufferedDiCtrl_GetData(inputs, 12, data.data(), 0, nullptr, nullptr, nullptr, nullptr),
              Success);
    EXPECT_THAT(data, ElementsAre(100, 0, 100, 101, 1, 101, 102, 2, 102, 103, 3, 103));
}

// The others wait for the start of the module in the lowest slot.
TEST(FusedPorts, BeginTogetherWhicheverAreInTheLowestSlot)
{
    for (const size_t inputSlot : {1, 2}) {
        SlowRack rack({ProductKODA161, ProductKODA161});
        uint32_t played = 0;
        rack.in<sim::ClockedPortOutput>(3 - inputSlot).onOutput = [&](uint32_t) { played++; };
        DaqCtrlBaseImpl* const inputs = rack.open(CtrlBufferedDi);
        DaqCtrlBaseImpl* const outputs = rack.open(CtrlBufferedDo);
        EXPECT_EQ(TScanPort_setPortStart(TBufferedDiCtrl_getScanPort(inputs), inputSlot == 1 ? 0 : 2),
                  Success);
        EXPECT_EQ(TScanPort_setPortStart(TBufferedDoCtrl_getScanPort(outputs), inputSlot == 1 ? 2 : 0),
                  Success);
        ASSERT_EQ(TBufferedDiCtrl_Prepare(inputs), Success);
        ASSERT_EQ(TBufferedDoCtrl_Prepare(outputs), Success);
        ASSERT_EQ(TBufferedDiCtrl_Start(inputs), Success);
        ASSERT_EQ(TBufferedDoCtrl_Start(outputs), Success);
        rack.kernel.advance(50 * kMillisecond);
        int32_t read = 0;
        int32_t offset = 0;
        TBufferedDiCtrl_GetBufferStatus(inputs, &read, &offset);
        EXPECT_EQ(read, 50);
        EXPECT_EQ(played, 50u);
    }
}

TEST(FusedPorts, StreamOnRingsOfOneLengthWhenALineOfTheChassisStartsThem)
{
    Rack rack({ProductKODA161, ProductKODA161});
    DaqDioModule& ports = rack.ports();
    writeProperty(ports, CFG_DoScanPortStart, 1);
    writeProperty(ports, CFG_DoScanPortCount, 3);
    writeProperty(ports, CFG_DoTriggerSource, SignalChassisLine0);
    uint32_t count = 0;
    void* buffer = nullptr;
    ASSERT_EQ(ports.BfdDoPrepare(count, buffer), Success);
    Bytes data(count + 30, 7);
    const uint32_t ring = std::exchange(count, count + 30);
    EXPECT_EQ(ports.BfdDoSetData(count, data.data()), Success);
    EXPECT_EQ(count, ring);
    EXPECT_EQ(ports.BfdDoRunOnce(false), ErrorParamNotSpted);

    ASSERT_EQ(ports.BfdDoRun(), Success);
    EXPECT_EQ(ports.DoWriteBit(0, 0, 1), ErrorFuncBusy);
    rack.kernel.advance(10 * kMillisecond);
    EXPECT_EQ(rack.in<sim::DigitalLines>(2).outputs(1), 0);
    rack.slot(1).chassis->edge(SignalChassisLine0, RisingEdge);
    for (int round = 0; round < 5; round++) {
        rack.kernel.advance(ring / 3 * kMillisecond / 2);
        EXPECT_EQ(rack.in<sim::DigitalLines>(1).outputs(1), 7);
        EXPECT_EQ(rack.in<sim::DigitalLines>(2).outputs(1), 7);
    }
}

TEST(FusedFunctions, TellOfDataWhenAllHaveThemAndOfAnyChildsFault)
{
    Rack rack({ProductKODA238, ProductKODA238});
    DaqAiModule& inputs = rack.inputs();
    HANDLE ready = nullptr;
    HANDLE overflow = nullptr;
    EXPECT_EQ(inputs.EventGetHandle(EvtBufferedAiBurnOut, ready), ErrorEventNotSpted);
    ASSERT_EQ(inputs.EventGetHandle(EvtBufferedAiDataReady, ready), Success);
    ASSERT_EQ(inputs.EventGetHandle(EvtBufferedAiCacheOverflow, overflow), Success);
    writeProperty(inputs, CFG_ScanChannelCount, 10);
    writeProperty(inputs, CFG_RecordSectionLength, 10);
    uint32_t count = 1000;
    void* buffer = nullptr;
    ASSERT_EQ(inputs.BfdAiPrepare(count, buffer), Success);
    ASSERT_EQ(inputs.BfdAiStart(), Success);

    rack.in<sim::AnalogInput>(1).clocked.acquire(30);
    rack.slot(2).signal(EvtBufferedAiCacheOverflow);
    EXPECT_EQ(WaitForMultipleObjects(1, &overflow, false, kPatience), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForMultipleObjects(1, &ready, false, 0), WAIT_TIMEOUT);
    for (const uint32_t samples : {100, 200}) {
        rack.in<sim::AnalogInput>(2).clocked.acquire(10);
        EventStatus status = {sizeof status, {}};
        EXPECT_EQ(inputs.EventGetStatus(EvtBufferedAiDataReady, status), Success);
        EXPECT_EQ(status.AiDataReady.DataCount, samples);
    }
    EXPECT_EQ(WaitForMultipleObjects(1, &ready, false, kPatience), WAIT_OBJECT_0);
}

// In a full chassis the events are too many for one wait.
TEST(FusedFunctions, TellOfTheirEndHoweverManyModulesTakePart)
{
    constexpr uint32_t kModules = 15;
    Rack rack(Words(kModules, ProductKODA185));
    DaqDioModule& ports = rack.ports();
    HANDLE event = nullptr;
    for (int32_t id = EvtBufferedDoDataTransmitted; id <= EvtBufferedDoStopped; id++) {
        ASSERT_EQ(ports.EventGetHandle(EventId(id), event), Success);
    }
    writeProperty(ports, CFG_DoScanPortCount, 2 * kModules);
    uint32_t count = 2 * kModules * 10;
    void* buffer = nullptr;
    ASSERT_EQ(ports.BfdDoPrepare(count, buffer), Success);
    ASSERT_EQ(ports.BfdDoRunOnce(true), Success);
    EXPECT_EQ(ports.BfdDoStop(StopAtOnce), Success);
    EXPECT_EQ(WaitForMultipleObjects(1, &event, false, kPatience), WAIT_OBJECT_0);
}

TEST(FusedFunctions, LeaveNoChildPreparedWhenTheyFail)
{
    Rack rack({ProductKODA249, ProductKODA249});
    DaqAoModule& outputs = rack.outputs();
    const OpenDevice first(rack.slot(1), ModeRead);
    writeProperty(outputs, CFG_ScanChannelCount, 8);
    void* buffer = nullptr;
    Words raw(8);
    uint32_t count = 8;
    EXPECT_EQ(outputs.BfdAoPrepare(7, buffer), ErrorParamOutOfRange);
    ASSERT_EQ(outputs.BfdAoPrepare(8, buffer), Success);
    EXPECT_EQ(OpenDevice("zelkoda", rack.fused, ModeWrite).module<DaqAoModule>()->BfdAoPrepare(8, buffer),
              ErrorFuncBusy);
    EXPECT_EQ(rack.device()->Reset(1), Success);
    EXPECT_EQ(outputs.BfdAoSetData(count, raw.data(), nullptr), ErrorFuncNotInited);

    rack.slot(2).refuse(IOCTL_FAO_SET_BUFFER);
    EXPECT_EQ(outputs.BfdAoPrepare(8, buffer), ErrorMemoryNotEnough);
    EXPECT_EQ(first.module<DaqAoModule>()->BfdAoGetState(), uint32_t(Idle));
    EXPECT_EQ(outputs.BfdAoRun(), ErrorFuncNotInited);
}

// A rate that is set for one function is sent to all.
TEST(FusedFunctions, TellTheirControlThatTheirRingsAreGone)
{
    SlowRack rack({ProductKODA238, ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const output = rack.playback({1, 2, 3, 4}, 2);
    rack.slot(3).refuse(IOCTL_FAO_SET_PARAM);
    TConversion_setClockRate(TWaveformAiCtrl_getConversion(rack.open(CtrlWaveformAi)), 500);
    EXPECT_EQ(TBufferedAoCtrl_Start(output), ErrorFuncNotInited);
    EXPECT_EQ(TDaqCtrlBase_getState(output), Idle);
}

// The output waits for the input, whose start prepares it again.
TEST(FusedFunctions, GoOnWithoutOneThatHasLostItsRings)
{
    SlowRack rack({ProductKODA238, ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const input = rack.acquisition(0, 1, 10);
    DaqCtrlBaseImpl* const output = rack.playback({1, 2, 3, 4}, 2);
    ASSERT_EQ(TWaveformAiCtrl_Prepare(input), Success);
    ASSERT_EQ(TBufferedAoCtrl_Start(output), Success);
    EXPECT_EQ(TConversion_setClockRate(TWaveformAiCtrl_getConversion(input), 500), Success);
    rack.slot(3).refuse(IOCTL_FAO_SET_PARAM);
    EXPECT_EQ(TWaveformAiCtrl_Start(input), ErrorFuncBusy);
    EXPECT_EQ(TDaqCtrlBase_getState(output), Stopped);
    EXPECT_EQ(TWaveformAiCtrl_Start(input), Success);
    rack.kernel.advance(30 * kMillisecond);
    EXPECT_THAT(take(input, 10), areNear(scansOfWave(0, 10, 1, 500)));
    EXPECT_EQ(TBufferedAoCtrl_Start(output), ErrorFuncNotInited);
}

TEST(FusedDevice, StopsWhenAChildIsUnpluggedAndWorksWhenAllAreBack)
{
    HeardEvents<DeviceEventArgs> heard;
    SlowRack rack({ProductKODA238, ProductKODA238, ProductKODA238});
    const OpenDevice first(rack.slot(1), ModeRead);
    DaqCtrlBaseImpl* const control = rack.acquisition(0, 24, 10, 0);
    heard.listen(control, EvtDeviceRemoved);
    heard.listen(control, EvtDeviceReconnected);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    rack.kernel.advance(5 * kMillisecond);

    for (const size_t slot : {2, 3}) {
        rack.slot(slot).unplug();
        EXPECT_EQ(heard.next().Id, EvtDeviceRemoved);
        EXPECT_EQ(first.module<DaqAiModule>()->BfdAiGetState(), uint32_t(Stopped));
    }
    rack.slot(3).replug();
    rack.slot(2).replug();
    EXPECT_EQ(heard.next().Id, EvtDeviceReconnected);
    EXPECT_THAT(take(control, 24, WarningFuncStopped), testing::IsEmpty()); // two have lost theirs
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    rack.kernel.advance(20 * kMillisecond);
    EXPECT_THAT(take(control, 20 * 24), areNear(scansOfWave(0, 20, 24)));
}

// Without a handler, or with one that belongs to a reader.
TEST(FusedDevice, StopsForAnUnpluggedChildWhoeverListens)
{
    for (const bool hasReader : {false, true}) {
        HeardEvents<DeviceEventArgs> heard;
        SlowRack rack({ProductKODA249, ProductKODA249});
        const OpenDevice first(rack.slot(1), ModeRead);
        HANDLE stopped = nullptr;
        ASSERT_EQ(first.module<DaqAoModule>()->EventGetHandle(EvtBufferedAoStopped, stopped), Success);
        if (hasReader) {
            heard.listen(rack.open(CtrlInstantAo, ModeRead), EvtDeviceRemoved);
        }
        ASSERT_EQ(TBufferedAoCtrl_Start(rack.playback({1, 2, 3, 4}, 2, true)), Success);
        rack.slot(2).unplug();
        EXPECT_EQ(WaitForMultipleObjects(1, &stopped, false, kPatience), WAIT_OBJECT_0);
        if (hasReader) {
            heard.next();
        }
    }
}

// An input's start prepares the output that waits for it anew, with the rate of both.
TEST(FusedFunctions, AreIdleAfterAStopWhenAnothersStartHasLostTheirRings)
{
    SlowRack rack({ProductKODA238, ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const output = rack.playback({1, 2, 3, 4}, 2);
    DaqCtrlBaseImpl* const input = rack.acquisition(0, 2, 10);
    ASSERT_EQ(TWaveformAiCtrl_Prepare(input), Success);
    ASSERT_EQ(TBufferedAoCtrl_Start(output), Success);
    TConversion_setClockRate(TWaveformAiCtrl_getConversion(input), 500);
    rack.slot(3).refuse(IOCTL_FAO_SET_PARAM);
    EXPECT_TRUE(ZelFailed(TWaveformAiCtrl_Start(input)));
    EXPECT_EQ(TBufferedAoCtrl_Stop(output, StopAtOnce), ErrorFuncNotInited);
    EXPECT_EQ(TDaqCtrlBase_getState(output), Idle);
}

} // namespace
