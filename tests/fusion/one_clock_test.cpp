// One clock for all modules of a fused device: each control tells its rate, and each scan is of one moment.
#include <cmath>
#include <thread>

#include "linux/ioctls.h"
#include "tests/fusion/slow_rack.h"
#include "tests/support/heard_events.h"

namespace {

constexpr uint64_t kSecond = 1000 * kMillisecond;

// All its channels show the time since the start, a volt for each second.
struct OneClock : SlowRack {
    OneClock(const std::vector<uint32_t>& products)
        : SlowRack(products)
    {
        for (const auto& card : kernel.cards()) {
            auto* const inputs = card->module<sim::AnalogInput>();
            for (uint32_t channel = 0; inputs && channel < inputs->channels(); channel++) {
                inputs->connect(channel, [](double seconds) { return seconds; });
            }
        }
    }

    DaqCtrlBaseImpl* ai() { return m_ai = m_ai ? m_ai : open(CtrlWaveformAi); }
    DaqCtrlBaseImpl* ao() { return m_ao = m_ao ? m_ao : open(CtrlBufferedAo); }
    DaqCtrlBaseImpl* di() { return m_di = m_di ? m_di : open(CtrlBufferedDi); }
    DeviceCtrlImpl* device() { return TDaqCtrlBase_getDevice(ai()); }

    void scan(int32_t first, int32_t channels, int32_t section)
    {
        EXPECT_EQ(TConversion_setChannelStart(TWaveformAiCtrl_getConversion(ai()), first), Success);
        EXPECT_EQ(TConversion_setChannelCount(TWaveformAiCtrl_getConversion(ai()), channels), Success);
        EXPECT_EQ(TRecord_setSectionLength(TWaveformAiCtrl_getRecord(ai()), section), Success);
        EXPECT_EQ(TRecord_setSectionCount(TWaveformAiCtrl_getRecord(ai()), 0), Success);
    }

    ErrorCode setRate(double rate)
    {
        return TConversion_setClockRate(TWaveformAiCtrl_getConversion(ai()), rate);
    }
    ErrorCode setOutputRate(double rate)
    {
        return TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(ao()), rate);
    }
    ErrorCode setDigitalRate(double rate)
    {
        return TConvertClock_setRate(TBufferedDiCtrl_getConvertClock(di()), rate);
    }

    // By all controls that are open
    Values toldRates()
    {
        Values rates;
        if (m_ai) {
            rates.push_back(TConversion_getClockRate(TWaveformAiCtrl_getConversion(m_ai)));
        }
        if (m_ao) {
            rates.push_back(TConvertClock_getRate(TBufferedAoCtrl_getConvertClock(m_ao)));
        }
        if (m_di) {
            rates.push_back(TConvertClock_getRate(TBufferedDiCtrl_getConvertClock(m_di)));
        }
        return rates;
    }

    // Of the running analog or digital input
    double measuredRate(double told)
    {
        kernel.advance(kSecond / 5); // by now it runs, also when it has waited for a start
        const auto time = uint64_t(double(kSecond) * 1000 / told);
        const auto scans = [&] {
            int32_t samples = 0;
            int32_t offset = 0;
            if (m_ai) {
                TWaveformAiCtrl_GetBufferStatus(m_ai, &samples, &offset);
                return samples / TConversion_getChannelCount(TWaveformAiCtrl_getConversion(m_ai));
            }
            TBufferedDiCtrl_GetBufferStatus(m_di, &samples, &offset);
            return samples;
        };
        const int32_t before = scans();
        kernel.advance(time);
        return (scans() - before) * double(kSecond) / double(time);
    }

private:
    DaqCtrlBaseImpl* m_ai = nullptr;
    DaqCtrlBaseImpl* m_ao = nullptr;
    DaqCtrlBaseImpl* m_di = nullptr;
};

TEST(FusedClock, HasTheRateThatAllControlsTell)
{
    const struct {
        const char* what;
        std::vector<uint32_t> modules;
        double rate;
        std::function<void(OneClock&)> prepare; // ends with a start of the input
    } cases[] = {
        {"set twice within a hertz",
         {ProductKODA249, ProductKODA238},
         2.5,
         [](OneClock& rack) {
             rack.ao();
             rack.scan(0, 1, 100);
             rack.setRate(2.1);
             rack.setRate(2.5);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
        {"never set, and the modules come with another one",
         {ProductKODA249, ProductKODA161},
         1000,
         [](OneClock& rack) {
             double rate = 300;
             uint32_t size = sizeof rate;
             EXPECT_EQ(OpenDevice(rack.slot(2))
                           .module<DaqDioModule>()
                           ->PropAccess(CFG_DiConvertClockRatePerPort, size, &rate, UpdHW),
                       Success);
             rack.ao();
             EXPECT_EQ(TScanPort_setSectionCount(TBufferedDiCtrl_getScanPort(rack.di()), 0), Success);
             EXPECT_EQ(TBufferedDiCtrl_Start(rack.di()), Success);
         }},
        {"set through another function, too fast for the scan",
         {ProductKODA173, ProductKODA238},
         25'000,
         [](OneClock& rack) {
             rack.scan(0, 8, 100);
             EXPECT_EQ(TWaveformAiCtrl_Prepare(rack.ai()), Success);
             EXPECT_EQ(rack.setDigitalRate(100'000), WarningPropValueOutOfRange);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
        {"set through another function while the input runs",
         {ProductKODA238, ProductKODA249},
         5000,
         [](OneClock& rack) {
             rack.scan(0, 1, 100);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
             EXPECT_EQ(rack.setOutputRate(5000), Success);
             EXPECT_EQ(TWaveformAiCtrl_Stop(rack.ai()), Success);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
        {"not a part of the time base",
         {ProductKODA253, ProductKODA253},
         50e6 / 55,
         [](OneClock& rack) {
             rack.scan(7, 2, 100);
             EXPECT_EQ(rack.setRate(900'000), Success);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
        {"on a time base that the program has chosen",
         {ProductKODA238, ProductKODA238},
         1000,
         [](OneClock& rack) {
             rack.scan(7, 2, 100);
             EXPECT_EQ(TDeviceCtrl_setRtEndpointXSource(rack.device(), SignalTimeBase, SignalChassisTimeBase),
                       Success);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
        {"on one that it has chosen after the preparation",
         {ProductKODA238, ProductKODA214},
         1000,
         [](OneClock& rack) {
             rack.scan(7, 2, 100);
             EXPECT_EQ(TWaveformAiCtrl_Prepare(rack.ai()), Success);
             EXPECT_EQ(TDeviceCtrl_setRtEndpointXSource(rack.device(), SignalTimeBase, SignalModuleTimeBase),
                       Success);
             EXPECT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
         }},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        OneClock rack(row.modules);
        row.prepare(rack);
        EXPECT_THAT(rack.toldRates(), testing::Each(testing::DoubleNear(row.rate, row.rate * 1e-6)));
        EXPECT_NEAR(rack.measuredRate(row.rate), row.rate, row.rate * 2e-3);
    }
}

// The first module divides the time base of the second.
TEST(FusedClock, HasTheRateThatAReaderTells)
{
    OneClock rack({ProductKODA238, ProductKODA214});
    EXPECT_EQ(rack.setRate(2000), Success);
    ASSERT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
    DaqCtrlBaseImpl* const reader = rack.open(CtrlWaveformAi, ModeRead);
    EXPECT_EQ(TConversion_getClockRate(TWaveformAiCtrl_getConversion(reader)), 2000);
}

// Modules with unequal shares of the scan would choose rings that hold unequal times.
TEST(FusedAcquisition, IsOfOneMomentWhenTheProgramReadsTooLate)
{
    for (const bool hasStopTrigger : {false, true}) {
        OneClock rack({ProductKODA238, ProductKODA238, ProductKODA161});
        rack.scan(0, 9, 100);
        if (hasStopTrigger) {
            rack.in<sim::AnalogInput>(2).connect(7, [](double seconds) { return seconds > 3 ? 5 : 0; });
            TriggerImpl* const stop = TWaveformAiCtrl_getTrigger(rack.ai(), 0);
            EXPECT_EQ(TTrigger_setSource(stop, SignalChassisLine0), Success);
            EXPECT_EQ(TTrigger_setAction(stop, TriggerStops), Success);
        }
        ASSERT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
        rack.kernel.advance(3 * kSecond);
        if (hasStopTrigger) {
            rack.slot(1).chassis->edge(SignalChassisLine0, RisingEdge);
        }
        for (int read = 0; read < 3; read++) {
            const Values volts = take(rack.ai(), 9 * 200);
            ASSERT_EQ(volts.size(), 9u * 200);
            for (size_t sample = 0; sample < volts.size(); sample++) {
                ASSERT_NEAR(volts[sample], volts[0] + double(sample / 9) * 1e-3, 5e-4) << sample;
            }
            rack.kernel.advance(kSecond / 5);
        }
    }
}

// A child can lose scans that those before it still had when they were read. What is told to be ready comes.
TEST(FusedAcquisition, GivesUpWhatOnlySomeModulesStillHave)
{
    Rack rack({ProductKODA238, ProductKODA238, ProductKODA238});
    DaqAiModule& inputs = rack.inputs();
    for (size_t slot = 1; slot <= 3; slot++) {
        rack.in<sim::AnalogInput>(slot).connect(7, [](double seconds) { return seconds; });
        rack.in<sim::AnalogInput>(slot).connect(0, [](double seconds) { return seconds; });
    }
    EXPECT_EQ(writeList(inputs, CFG_ScanEnabledChannels,
                        Bytes{0, 0, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0}),
              Success);
    writeProperty(inputs, CFG_RecordSectionLength, 10);
    uint32_t count = 4 * 100;
    void* buffer = nullptr;
    ASSERT_EQ(inputs.BfdAiPrepare(count, buffer), Success);
    ASSERT_EQ(inputs.BfdAiStart(), Success);
    uint32_t lost = 0;
    for (const auto& [slot, scans] : {std::pair(1, 190), std::pair(2, 240), std::pair(3, 220)}) {
        rack.in<sim::AnalogInput>(size_t(slot)).clocked.acquire(uint64_t(scans));
        EventStatus overrun = {sizeof overrun, {}};
        EXPECT_EQ(inputs.EventGetStatus(EvtBufferedAiOverrun, overrun), Success);
        EventStatus none = {sizeof none, {}}; // stands for what was told last
        EXPECT_EQ(inputs.EventClearFlag(EvtBufferedAiOverrun, slot == 1 ? none : overrun), Success);
        lost += overrun.AiOverrun.DataCount;
    }
    EXPECT_EQ(lost, 4 * 150u);
    Values volts(4 * 100);
    double start = 0;
    EventStatus status = {sizeof status, {}};
    for (const uint32_t first : {150, 180}) {
        EXPECT_EQ(inputs.EventGetStatus(EvtBufferedAiDataReady, status), Success);
        EXPECT_EQ(status.AiDataReady.DataCount, 4 * (190 - first));
        count = 4 * 30;
        EXPECT_EQ(inputs.BfdAiGetData(count, nullptr, volts.data(), &start, nullptr, nullptr), Success);
        for (uint32_t sample = 0; sample < count; sample++) {
            ASSERT_NEAR(volts[sample], (first + sample / 4) * 1e-3, 5e-4) << sample;
        }
        status.AiDataReady.DataCount = count;
        EXPECT_EQ(inputs.EventClearFlag(EvtBufferedAiDataReady, status), Success);
    }
    EXPECT_EQ(count, 4 * 10u);
}

// The modules lose samples at any moment, also between the readings of two of them.
TEST(FusedAcquisition, IsOfOneMomentWhileTimeRuns)
{
    constexpr double kRate = 10'000;
    constexpr uint32_t kChannels = 10;
    Rack rack({ProductKODA238, ProductKODA253, ProductKODA238});
    for (const auto& card : rack.kernel.cards()) {
        auto& inputs = *card->module<sim::AnalogInput>();
        for (uint32_t channel = 0; channel < inputs.channels(); channel++) {
            inputs.connect(channel, [](double seconds) { return fmod(seconds * kRate / 1000, 5); });
        }
    }
    DaqAiModule& inputs = rack.inputs();
    writeProperty(inputs, CFG_ScanChannelStart, 7);
    writeProperty(inputs, CFG_ScanChannelCount, kChannels);
    writeProperty(inputs, CFG_RecordSectionLength, 5);
    writeProperty(inputs, CFG_ConvertClockRatePerChannel, kRate);
    uint32_t ring = kChannels * 50;
    void* buffer = nullptr;
    ASSERT_EQ(inputs.BfdAiPrepare(ring, buffer), Success);
    ASSERT_EQ(inputs.BfdAiStart(), Success);
    const std::jthread time([&](const std::stop_token& end) {
        while (!end.stop_requested()) {
            rack.kernel.advance(50);
        }
    });
    Values volts(ring);
    for (int read = 0; read < 10'000; read++) {
        uint32_t count = ring;
        EXPECT_EQ(inputs.BfdAiGetData(count, nullptr, volts.data(), nullptr, nullptr, nullptr), Success);
        for (uint32_t sample = 0; sample < count; sample++) {
            const double error = volts[sample] - volts[0] - double(sample / kChannels) * 1e-3;
            ASSERT_NEAR(remainder(error, 5), 0, 7e-4) << sample;
        }
        EventStatus status = {sizeof status, {}};
        status.AiDataReady.DataCount = count;
        EXPECT_EQ(inputs.EventClearFlag(EvtBufferedAiDataReady, status), Success);
    }
}

// A KODA-238 counts a trigger's delay in samples, its neighbours count scans.
TEST(FusedAcquisition, BeginsEverywhereWithTheSameDelay)
{
    for (const bool isFused : {false, true}) {
        OneClock rack({ProductKODA238, ProductKODA253});
        rack.in<sim::AnalogInput>(2).connect(0, [](double seconds) { return seconds; });
        DaqCtrlBaseImpl* const control =
            rack.open(isFused ? rack.fused : rack.slot(1).number, CtrlWaveformAi);
        const int32_t channels = isFused ? 5 : 4;
        EXPECT_EQ(TConversion_setChannelStart(TWaveformAiCtrl_getConversion(control), 4), Success);
        EXPECT_EQ(TConversion_setChannelCount(TWaveformAiCtrl_getConversion(control), channels), Success);
        TriggerImpl* const start = TWaveformAiCtrl_getTrigger(control, 0);
        EXPECT_EQ(TTrigger_setSource(start, SignalChassisLine0), Success);
        EXPECT_EQ(TTrigger_setDelayCount(start, 10), Success);
        ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
        rack.kernel.advance(kSecond / 10);
        rack.slot(1).chassis->edge(SignalChassisLine0, RisingEdge);
        rack.kernel.advance(kSecond / 10);
        EXPECT_THAT(take(control, channels), testing::Each(testing::DoubleNear(0.11, 5e-4)));
    }
}

// A trigger that was set while the input ran, and through another control, counts for its next run.
TEST(FusedFunctions, TakeTheTriggersThatTheyShow)
{
    OneClock rack({ProductKODA238, ProductKODA249});
    rack.scan(0, 1, 100);
    ASSERT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
    EXPECT_EQ(TTrigger_setSource(TBufferedAoCtrl_getTrigger(rack.ao(), 0), SignalChassisLine0), Success);
    EXPECT_EQ(TWaveformAiCtrl_Stop(rack.ai()), Success);
    EXPECT_EQ(TTrigger_getSource(TWaveformAiCtrl_getTrigger(rack.ai(), 0)), SignalChassisLine0);
    ASSERT_EQ(TWaveformAiCtrl_Start(rack.ai()), Success);
    rack.kernel.advance(kSecond / 10);
    EXPECT_THAT(take(rack.ai(), 1, WarningFuncTimeout), testing::IsEmpty());
    rack.slot(1).chassis->edge(SignalChassisLine0, RisingEdge);
    rack.kernel.advance(kSecond / 10);
    EXPECT_THAT(take(rack.ai(), 1), ElementsAre(testing::DoubleNear(0.1, 5e-4)));
}

// It has no clocked work of its own.
TEST(FusedDevice, LeavesAModulesOwnRunAloneWhenItCloses)
{
    OneClock rack({ProductKODA238, ProductKODA249});
    DaqCtrlBaseImpl* const own = rack.open(rack.slot(1).number, CtrlWaveformAi);
    EXPECT_EQ(TRecord_setSectionCount(TWaveformAiCtrl_getRecord(own), 0), Success);
    ASSERT_EQ(TWaveformAiCtrl_Start(own), Success);
    OpenDevice("zelkoda", rack.fused, ModeWrite);
    rack.kernel.advance(kSecond / 5);
    EXPECT_EQ(take(own, 100).size(), 100u);
}

// The KODA-238 had the time base of a KODA-214 and another rate. A control of its own is open all the time.
TEST(FusedDevice, GivesItsModulesBackAsTheyWere)
{
    OneClock rack({ProductKODA238, ProductKODA214});
    const auto clockOf = [](DaqCtrlBaseImpl* control) { return TWaveformAiCtrl_getConversion(control); };
    DaqCtrlBaseImpl* const own = rack.open(rack.slot(1).number, CtrlWaveformAi);
    EXPECT_EQ(TRecord_setSectionCount(TWaveformAiCtrl_getRecord(own), 0), Success);
    const DeviceInformation device = {
        .DeviceNumber = rack.fused, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
    for (const double rate : {2000, 8000}) {
        DaqCtrlBaseImpl* const fused = TDaqCtrlBase_Create(CtrlWaveformAi);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(fused, &device), Success);
        EXPECT_EQ(TConversion_getClockRate(clockOf(fused)), 1000);
        EXPECT_EQ(TConversion_setClockRate(clockOf(fused), rate), Success);
        EXPECT_EQ(TWaveformAiCtrl_Start(fused), Success);
        TDaqCtrlBase_Dispose(fused);

        EXPECT_EQ(TConversion_getClockRate(clockOf(own)), 1000);
        ASSERT_EQ(TWaveformAiCtrl_Start(own), Success);
        rack.kernel.advance(kSecond / 2);
        const Values volts = take(own, 401);
        EXPECT_NEAR(volts.back() - volts.front(), 0.4, 5e-4);
        EXPECT_EQ(readProperty<double>(*OpenDevice(rack.slot(1)).module<DaqAiModule>(),
                                       CFG_ConvertClockRatePerChannel),
                  1000);
        TWaveformAiCtrl_Release(own);
    }
}

} // namespace
