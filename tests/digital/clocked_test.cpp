// Clocked digital input and output on the PCI cards and the modular line.
#include <thread>

#include "linux/ioctls.h"
#include "sim/modules/clocked_ports.h"
#include "tests/digital/bench.h"
#include "tests/support/fault_sweep.h"
#include "tests/support/heard_events.h"
#include "tests/support/properties.h"

namespace {

const std::vector<ProductId> kWithInput = productsWith<sim::ClockedPortInput>();
const std::vector<ProductId> kWithOutput = productsWith<sim::ClockedPortOutput>();

constexpr double kRate = 400;
constexpr int32_t kSection = 100; // scans

// The byte of a port in a scan. It does not repeat with any ring's length.
uint8_t byteOf(uint64_t scan, uint32_t port)
{
    return uint8_t(scan % 251 + 17 * port);
}

Bytes scansOf(uint64_t first, uint64_t count, const std::vector<uint32_t>& ports)
{
    Bytes bytes;
    for (uint64_t scan = first; scan < first + count; scan++) {
        for (const uint32_t port : ports) {
            bytes.push_back(byteOf(scan, port));
        }
    }
    return bytes;
}

// Scans the last two ports.
std::vector<uint32_t> setScan(DaqCtrlBaseImpl* control, ScanPortImpl* scan, ConvertClockImpl* clock,
                              int32_t sections)
{
    const auto last = uint32_t(TDioCtrlBase_getPortCount(control) - 1);
    EXPECT_EQ(TScanPort_setPortStart(scan, int32_t(last - 1)), Success);
    EXPECT_EQ(TScanPort_setPortCount(scan, 2), Success);
    EXPECT_EQ(TScanPort_setSectionLength(scan, kSection), Success);
    EXPECT_EQ(TScanPort_setSectionCount(scan, sections), Success);
    EXPECT_EQ(TConvertClock_setRate(clock, kRate), Success);
    return {last - 1, last};
}

// The lines show `byteOf` at the rate that the program asked for.
struct Acquisition : Bench {
    Acquisition(uint32_t product, int32_t sections)
        : Bench(product)
        , ports(setScan(control, TBufferedDiCtrl_getScanPort(control),
                        TBufferedDiCtrl_getConvertClock(control), sections))
    {
        for (uint32_t port = 0; port < lines().model().inputs.count; port++) {
            lines().connect(port,
                            [=](double seconds) { return byteOf(uint64_t(seconds * kRate + 0.5), port); });
        }
    }

    Bytes take(int32_t count, ErrorCode expected = Success, double* startTime = nullptr)
    {
        Bytes data(size_t(count), 0);
        EXPECT_EQ(
            TBufferedDiCtrl_GetData(control, count, data.data(), 0, &count, startTime, nullptr, nullptr),
            expected);
        data.resize(size_t(count));
        return data;
    }

    DaqCtrlBaseImpl* const control = openTurned(CtrlBufferedDi);
    const std::vector<uint32_t> ports;
    sim::ClockedInput& clocked = *card.module<sim::ClockedPortInput>();
};

// Notes what the lines show.
struct Playback : Bench {
    Playback(uint32_t product, int32_t sections)
        : Bench(product)
        , ports(setScan(control, TBufferedDoCtrl_getScanPort(control),
                        TBufferedDoCtrl_getConvertClock(control), sections))
    {
        clocked.onOutput = [this](uint32_t port) { shown.push_back(lines().outputs(port)); };
    }

    void give(uint64_t first, uint64_t scans)
    {
        Bytes data = scansOf(first, scans, ports);
        EXPECT_EQ(TBufferedDoCtrl_SetData(control, int32_t(data.size()), data.data()), Success);
    }

    DaqCtrlBaseImpl* const control = openTurned(CtrlBufferedDo);
    const std::vector<uint32_t> ports;
    sim::ClockedPortOutput& clocked = *card.module<sim::ClockedPortOutput>();
    Bytes shown;
};

TEST(ClockedPorts, AreOfferedWhereTheCardHasThem)
{
    forEachProduct([](Bench& bench) {
        EXPECT_EQ(bench.open(CtrlBufferedDi) != nullptr,
                  bench.card.module<sim::ClockedPortInput>() != nullptr);
        EXPECT_EQ(bench.open(CtrlBufferedDo) != nullptr,
                  bench.card.module<sim::ClockedPortOutput>() != nullptr);
    });
}

TEST(ClockedPorts, HoldARateAtTheEndsOfItsRange)
{
    const auto check = [](DaqCtrlBaseImpl* control, PropertyId feature, PropertyId rate) {
        DaqDioModule& module = moduleOf(control);
        const auto range = readProperty<MathInterval>(module, feature);
        for (const auto& [end, beyond] :
             {std::pair(+range.Min, range.Min / 2), {+range.Max, range.Max * 2}}) {
            EXPECT_EQ(writeProperty(module, rate, end), Success);
            EXPECT_EQ(writeProperty(module, rate, beyond), WarningPropValueOutOfRange);
            EXPECT_DOUBLE_EQ(readProperty<double>(module, rate), end);
        }
    };
    for (const uint32_t product : kWithOutput) {
        Bench bench(product);
        SCOPED_TRACE(bench.card.product.name);
        check(bench.open(CtrlBufferedDo), CFG_FeatureDoConvertClockRateRange, CFG_DoConvertClockRatePerPort);
        if (DaqCtrlBaseImpl* const input = bench.open(CtrlBufferedDi)) {
            check(input, CFG_FeatureDiConvertClockRateRange, CFG_DiConvertClockRatePerPort);
        }
    }
}

TEST(ClockedInputPorts, TakeAFiniteRecordTwice)
{
    for (const uint32_t product : kWithInput) {
        HeardEvents<BfdDiEventArgs> heard;
        Acquisition run(product, 3);
        SCOPED_TRACE(run.card.product.name);
        heard.listen(run.control, EvtBufferedDiStopped);
        for (int round = 0; round < 2; round++) {
            ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
            run.kernel.advance(10'000'000);
            const std::vector<BfdDiEventArgs> stops = heard.take(1);
            ASSERT_EQ(stops.size(), 1u);
            EXPECT_EQ(stops[0].Count, 600);
            EXPECT_EQ(TDaqCtrlBase_getState(run.control), Stopped);
            EXPECT_EQ(run.take(1000, WarningFuncStopped), scansOf(0, 300, run.ports));
        }
    }
}

TEST(ClockedInputPorts, GoRoundTheRingWithoutLosingAByte)
{
    for (const uint32_t product : kWithInput) {
        Acquisition run(product, 0);
        SCOPED_TRACE(run.card.product.name);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        ASSERT_EQ(TBufferedDiCtrl_getBufferCapacity(run.control), 4000);
        double firstTime = 0;
        for (uint64_t scan = 0; scan < 7000; scan += 700) {
            run.clocked.acquire(700);
            double time = -1;
            ASSERT_EQ(run.take(1400, Success, &time), scansOf(scan, 700, run.ports));
            firstTime = scan == 0 ? time : firstTime;
            EXPECT_NEAR(time, run.isUsbModule() ? firstTime + double(scan) / kRate : 0, 1e-6);
            EXPECT_EQ(time != 0, run.isUsbModule());
        }
        EXPECT_EQ(TBufferedDiCtrl_Stop(run.control), Success);
        EXPECT_EQ(run.take(2, WarningFuncStopped), Bytes());
    }
}

TEST(ClockedInputPorts, GoOnWithTheOldestBytesAfterAnOverrun)
{
    for (const uint32_t product : kWithInput) {
        HeardEvents<BfdDiEventArgs> heard;
        Acquisition run(product, 0);
        SCOPED_TRACE(run.card.product.name);
        heard.listen(run.control, EvtBufferedDiOverrun);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        run.clocked.acquire(2100);
        const std::vector<BfdDiEventArgs> overruns = heard.take(1);
        ASSERT_EQ(overruns.size(), 1u);
        EXPECT_EQ(overruns[0].Count, 400); // the card may be writing over half of them
        EXPECT_EQ(run.take(3800), scansOf(200, 1900, run.ports));

        // The ring is full again, and the card does not tell of the scans that it writes over.
        run.clocked.tellsWholeSections = true;
        run.clocked.acquire(2030);
        EXPECT_EQ(run.take(3800), scansOf(2200, 1900, run.ports));
        const std::vector<BfdDiEventArgs> silent = heard.take(1);
        ASSERT_EQ(silent.size(), 1u);
        EXPECT_EQ(silent[0].Count, 200);
    }
}

TEST(ClockedInputPorts, OfAModuleComeAsRecordsOfTheEnabledPorts)
{
    Acquisition run(ProductKODA173, 1);
    const int8_t enabled[] = {0, 1, 0, 0, 1, 0};
    ASSERT_EQ(TScanPort_setPortMap(TBufferedDiCtrl_getScanPort(run.control), 6, enabled), Success);
    ASSERT_EQ(TScanPort_setCycles(TBufferedDiCtrl_getScanPort(run.control), 3), Success);
    ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
    run.clocked.acquire(300);
    int32_t ready = 0;
    int32_t offset = 0;
    TBufferedDiCtrl_GetBufferStatus(run.control, &ready, &offset);
    EXPECT_EQ(ready, 2 * 300);
    for (uint64_t scan = 0; scan < 300; scan += kSection) {
        EXPECT_EQ(run.take(1000, WarningRecordEnd), scansOf(scan, kSection, {1, 4}));
    }
}

// Also when the module doesn't tell where they end, since another control goes by one record.
TEST(ClockedInputPorts, OfAModuleGiveAllTheirRecords)
{
    constexpr int32_t kRecord = 2 * kSection;
    for (const uint32_t product : {ProductKODA161, ProductKODA173}) {
        Acquisition run(product, 1);
        ASSERT_EQ(TScanPort_setCycles(TBufferedDiCtrl_getScanPort(run.control), 3), Success);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        TScanPort_setCycles(TBufferedDiCtrl_getScanPort(run.open(CtrlBufferedDi)), 1);
        run.clocked.acquire(10 * kSection);
        EXPECT_EQ(run.take(4 * kRecord, WarningFuncStopped), scansOf(0, 3 * kSection, run.ports));
    }
}

// The line rises with scan 32, where `byteOf` has counted up to its bit.
TEST(ClockedInputPorts, OfAModuleStartAndStopByOneOfItsLines)
{
    constexpr int32_t kDelay = 10;
    constexpr uint64_t kTriggered = 32 + kDelay;
    for (const TriggerAction action : {TriggerStarts, TriggerStops}) {
        Acquisition run(ProductKODA161, 1);
        TriggerImpl* const trigger = TBufferedDiCtrl_getTrigger(run.control, 0);
        ASSERT_EQ(TTrigger_setSource(trigger, SignalDigitalInput0 + 5), Success);
        ASSERT_EQ(TTrigger_setAction(trigger, action), Success);
        ASSERT_EQ(TTrigger_setDelayCount(trigger, kDelay), Success);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        run.kernel.advance(1'000'000);
        EXPECT_EQ(run.take(1000, WarningFuncStopped), action == TriggerStarts
                                                          ? scansOf(kTriggered, kSection, run.ports)
                                                          : scansOf(0, kTriggered, run.ports));
    }
}

// The ring goes round until the edge comes, and then holds the scans around it.
TEST(ClockedInputPorts, OfAModuleKeepTheScansBeforeTheirStopTrigger)
{
    constexpr uint32_t kSwitchedPort = 0;
    for (const SignalDrop source : {SignalDigitalInput0, SignalChassisLine1}) {
        Acquisition run(ProductKODA173, 1);
        run.lines().connect(kSwitchedPort, 0);
        TriggerImpl* const trigger = TBufferedDiCtrl_getTrigger(run.control, 1);
        ASSERT_EQ(TTrigger_setSource(trigger, source), Success);
        ASSERT_EQ(TTrigger_setAction(trigger, TriggerStops), Success);
        ASSERT_EQ(TTrigger_setDelayCount(trigger, 30), Success);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        run.kernel.advance(1'002'000); // shortly before scan 401
        EXPECT_EQ(run.take(1000, WarningFuncTimeout), Bytes());
        if (source == SignalChassisLine1) {
            run.card.chassis->edge(source, RisingEdge);
        } else {
            run.lines().connect(kSwitchedPort, 1);
        }
        run.kernel.advance(1'000'000);
        EXPECT_EQ(run.take(1000, WarningFuncStopped), scansOf(401 + 30 - kSection, kSection, run.ports));
    }
}

// Each look before would give up the section that is being written over.
TEST(ClockedInputPorts, OfAModuleKeepAFullRingForWhoLooksAfterTheStop)
{
    Acquisition run(ProductKODA173, 0);
    TriggerImpl* const trigger = TBufferedDiCtrl_getTrigger(run.control, 1);
    ASSERT_EQ(TTrigger_setSource(trigger, SignalChassisLine1), Success);
    ASSERT_EQ(TTrigger_setAction(trigger, TriggerStops), Success);
    ASSERT_EQ(TTrigger_setDelayCount(trigger, 0), Success);
    ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
    run.kernel.advance(10'100'000);
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the library hears of the sections
    run.card.chassis->edge(SignalChassisLine1, RisingEdge);
    run.kernel.advance(100'000);
    EXPECT_EQ(run.take(5000, WarningFuncStopped).size(), 4000u);
}

TEST(ClockedInputPorts, FollowAMapThatIsSetBetweenTwoRuns)
{
    Acquisition run(ProductKL247B, 1);
    ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
    ASSERT_EQ(TBufferedDiCtrl_Stop(run.control), Success);
    const int8_t enabled[] = {0, 1};
    ASSERT_EQ(TScanPort_setPortMap(TBufferedDiCtrl_getScanPort(run.control), 2, enabled), Success);
    ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
    run.clocked.acquire(kSection);
    EXPECT_EQ(run.take(1000, WarningFuncStopped), scansOf(0, kSection, {1}));
}

TEST(ClockedInputPorts, EndAtTheLimitOfTheKernelDriver)
{
    for (const auto& [product, limitAt] :
         {std::pair(ProductKL236, 0x62C4u), std::pair(ProductKL258BE, 0x220u)}) {
        Acquisition run(product, 3);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        run.clocked.acquire(300);
        run.card.block.set<uint64_t>(limitAt, 500);
        EXPECT_EQ(run.take(100), scansOf(0, 50, run.ports));
        EXPECT_EQ(run.take(1000, WarningFuncStopped), scansOf(50, 200, run.ports));
    }
}

// The card may write more than it shall, though the ring is no longer.
TEST(ClockedInputPorts, KeepTheirRecordWhenTheCardCountsBeyondTheLimit)
{
    const struct {
        uint32_t product;
        uint32_t limit; // fields of the shared block
        uint32_t written;
    } cases[] = {{ProductKL236, 0x62C4, 0x62D4}, {ProductKL258BE, 0x220, 0x230}};
    for (const auto& row : cases) {
        Acquisition run(row.product, 3);
        ASSERT_EQ(TBufferedDiCtrl_Start(run.control), Success);
        run.clocked.acquire(300);
        run.card.block.set<uint64_t>(row.limit, 600);
        run.card.block.set<uint64_t>(row.written, 640);
        EXPECT_EQ(run.take(1000, WarningFuncStopped), scansOf(0, 300, run.ports));
    }
}

TEST(ClockedOutputPorts, PlayAFiniteRecordAtTheirRate)
{
    for (const uint32_t product : kWithOutput) {
        HeardEvents<BfdDoEventArgs> heard;
        Playback run(product, 3);
        SCOPED_TRACE(run.card.product.name);
        heard.listen(run.control, EvtBufferedDoStopped);
        run.give(0, 300);
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        run.kernel.advance(501'000);
        EXPECT_EQ(run.shown, scansOf(0, 200, run.ports));
        run.kernel.advance(10'000'000);
        EXPECT_EQ(heard.take(1).size(), 1u);
        EXPECT_EQ(run.shown, scansOf(0, 300, run.ports));
        EXPECT_EQ(TDaqCtrlBase_getState(run.control), Stopped);

        EventStatus status = {};
        EXPECT_EQ(moduleOf(run.control).EventGetStatus(EvtBufferedDoTransStopped, status), Success);
        EXPECT_EQ(status.General.lParam, 600u);

        // Once more, and wait for the end
        run.shown.clear();
        std::jthread clock([&](std::stop_token stop) {
            while (!stop.stop_requested()) {
                run.clocked.play(10);
                std::this_thread::yield();
            }
        });
        EXPECT_EQ(TBufferedDoCtrl_RunOnce(run.control), Success);
        EXPECT_EQ(run.shown, scansOf(0, 300, run.ports));
    }
}

TEST(ClockedOutputPorts, EndAsTheyWerePrepared)
{
    for (const uint32_t product : kWithOutput) {
        Playback run(product, 1);
        run.give(0, kSection);
        TScanPort_setSectionCount(TBufferedDoCtrl_getScanPort(run.open(CtrlBufferedDo)), 0);
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        run.clocked.play(5 * kSection);
        EXPECT_EQ(run.shown, scansOf(0, kSection, run.ports));
    }
}

// With a count of ports beyond the module's, the ring is longer than the record.
TEST(ClockedOutputPorts, OfAModulePlayTheirRecordForEachCycle)
{
    for (const auto& [cycles, records] : {std::pair(3, 3), {0, 5}}) {
        Playback run(ProductKODA185, 2);
        ScanPortImpl* const scan = TBufferedDoCtrl_getScanPort(run.control);
        ASSERT_EQ(TScanPort_setPortCount(scan, 3), WarningPropValueOutOfRange);
        ASSERT_EQ(TScanPort_setCycles(scan, cycles), Success);
        run.give(0, 2 * kSection);
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        run.clocked.play(5 * 2 * kSection);

        Bytes expected;
        for (int record = 0; record < records; record++) {
            std::ranges::copy(scansOf(0, 2 * kSection, run.ports), std::back_inserter(expected));
        }
        EXPECT_EQ(run.shown, expected);
        EXPECT_EQ(TDaqCtrlBase_getState(run.control), cycles != 0 ? Stopped : Running);
        run.close();
        EXPECT_EQ(TScanPort_getCycles(TBufferedDoCtrl_getScanPort(run.open(CtrlBufferedDo))), cycles)
            << "for the next program";
    }
}

TEST(ClockedOutputPorts, OfAModuleStartAndStopByOneOfItsInputs)
{
    for (const auto& [action, scans] : {std::pair(TriggerStarts, 290u), {TriggerStops, 110u}}) {
        Playback run(ProductKODA161, 0);
        run.lines().connect(1, [](double seconds) { return seconds * kRate > 99.5; }); // with scan 100 of 400
        TriggerImpl* const trigger = TBufferedDoCtrl_getTrigger(run.control, 1);
        ASSERT_EQ(TTrigger_setSource(trigger, SignalDigitalInput0 + 8), Success);
        ASSERT_EQ(TTrigger_setAction(trigger, action), Success);
        ASSERT_EQ(TTrigger_setDelayCount(trigger, 10), Success);
        run.give(0, 1000);
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        run.kernel.advance(1'000'000);
        EXPECT_EQ(run.shown, scansOf(0, scans, run.ports));
    }
}

TEST(ClockedOutputPorts, GoRoundTheRingWithoutLosingAByte)
{
    for (const uint32_t product : kWithOutput) {
        HeardEvents<BfdDoEventArgs> heard;
        Playback run(product, 0);
        SCOPED_TRACE(run.card.product.name);
        heard.listen(run.control, EvtBufferedDoUnderrun);
        ASSERT_EQ(TBufferedDoCtrl_Prepare(run.control), Success);
        const auto ring = uint64_t(TBufferedDoCtrl_getBufferCapacity(run.control)) / 2;
        const uint64_t step = ring / 3 + 1;
        run.give(0, ring);
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        for (uint64_t played = 0; played < 7 * step; played += step) {
            run.clocked.play(step);
            int32_t room = 0;
            int32_t offset = 0;
            TBufferedDoCtrl_GetBufferStatus(run.control, &room, &offset);
            ASSERT_EQ(uint64_t(room), 2 * step);
            run.give(ring + played, step);
        }
        run.clocked.play(ring);
        EXPECT_EQ(run.shown, scansOf(0, ring + 7 * step, run.ports));
        EXPECT_EQ(heard.take(0).size(), 0u);
        run.clocked.play(1);
        EXPECT_EQ(heard.take(1).size(), 1u);
        EXPECT_EQ(TBufferedDoCtrl_Stop(run.control, StopAtOnce), Success);
        EXPECT_EQ(TDaqCtrlBase_getState(run.control), Stopped);
    }
}

TEST(ClockedOutputPorts, HaveRoomWhenAnUnderrunHandlerHasStoppedThem)
{
    const auto stop = [](void* control, void*, void*) {
        TBufferedDoCtrl_Stop(static_cast<DaqCtrlBaseImpl*>(control), StopAtOnce);
    };
    for (const uint32_t product : kWithOutput) {
        HeardEvents<BfdDoEventArgs> heard;
        Playback run(product, 0);
        SCOPED_TRACE(run.card.product.name);
        TDaqCtrlBase_addEventHandler(run.control, EvtBufferedDoUnderrun, stop, nullptr);
        heard.listen(run.control, EvtBufferedDoStopped);
        ASSERT_EQ(TBufferedDoCtrl_Prepare(run.control), Success);
        const int32_t ring = TBufferedDoCtrl_getBufferCapacity(run.control);
        run.give(0, uint64_t(ring / 2));
        ASSERT_EQ(TBufferedDoCtrl_Start(run.control), Success);
        run.clocked.play(uint64_t(ring / 2 + 3));
        heard.next(); // comes after the acknowledgement
        int32_t room = 0;
        int32_t offset = 0;
        TBufferedDoCtrl_GetBufferStatus(run.control, &room, &offset);
        EXPECT_EQ(room, ring);
    }
}

// ---------------------------------------------------------------------------------------------
// At the module

struct OpenPorts : Bench {
    explicit OpenPorts(uint32_t product, AccessMode mode = ModeWrite)
        : Bench(product)
        , device(card, mode)
    {
    }

    ErrorCode prepare(bool out, uint32_t& count)
    {
        void* ring = nullptr;
        const ErrorCode result = out ? module.BfdDoPrepare(count, ring) : module.BfdDiPrepare(count, ring);
        EXPECT_EQ(ring != nullptr, result == Success);
        return result;
    }

    ErrorCode prepare(bool out)
    {
        uint32_t count = 0;
        return prepare(out, count);
    }

    const OpenDevice device;
    DaqDioModule& module = *device.module<DaqDioModule>();
};

constexpr bool kIn = false;
constexpr bool kOut = true;

TEST(ClockedPortRules, SizesOfRings)
{
    constexpr uint32_t kNone = 0;
    const struct {
        uint32_t product;
        bool out;
        uint32_t ports;
        double rate;
        uint32_t sectionLength;
        uint32_t sections;
        uint32_t cycles;
        uint32_t bytes;
        uint32_t longestRing = 1u << 26; // that the kernel driver takes
    } cases[] = {
        {ProductKL236, kIn, 1, 1000, 0, 0, 1, 4096},
        {ProductKL236, kIn, 2, 1000, 1024, 4, 1, 8192},
        {ProductKL247B, kIn, 9, 1000, 1001, 1, 1, 2008},
        {ProductKL236, kIn, 2, 1e9, 1024, 0, 1, 30 << 20},
        {ProductKL236, kIn, 1, 1e5, 1000, 0, 1, 25'000, 30'000},
        {ProductKL236, kIn, 2, 1000, 1u << 30, 2, 1, kNone},
        {ProductKL236, kOut, 1, 1000, 1000, 0, 1, 17'000},
        {ProductKL247B, kOut, 2, 1000, 100, 3, 1, 600},
        {ProductKL258BE, kOut, 1, 1e5, 1000, 0, 1, 10'000 + 2'000, 20'000},
        {ProductKL236, kOut, 2, 1000, 100, 3, 1, kNone, 599},
        {ProductKL236, kOut, 2, 1000, 1u << 30, 2, 1, kNone},
        {ProductKODA161, kIn, 2, 1000, 1024, 0, 0, 4096},
        {ProductKODA161, kIn, 2, 10'000, 1024, 0, 0, 36'864},
        {ProductKODA161, kIn, 1, 10, 100, 4, 0, 400},
        {ProductKODA161, kIn, 3, 1000, 100, 1, 4, 1200},
        {ProductKODA173, kIn, 0, 10, 100, 4, 1, 400},
        {ProductKODA161, kOut, 2, 1000, 1024, 0, 1, 4096},
        {ProductKODA185, kOut, 1, 10'000, 100, 0, 1, 10'000},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenPorts card(row.product);
        const bool out = row.out;
        writeProperty(card.module, out ? CFG_DoScanPortCount : CFG_DiScanPortCount, row.ports);
        writeProperty(card.module, out ? CFG_DoConvertClockRatePerPort : CFG_DiConvertClockRatePerPort,
                      row.rate);
        writeProperty(card.module, out ? CFG_DoPortSectionLength : CFG_DiPortSectionLength,
                      row.sectionLength);
        writeProperty(card.module, out ? CFG_DoPortSectionCount : CFG_DiPortSectionCount, row.sections);
        writeProperty(card.module, out ? CFG_DoPortCycles : CFG_DiPortCycles, row.cycles);
        (out ? card.card.module<sim::ClockedPortOutput>()->longestRing
             : card.card.module<sim::ClockedPortInput>()->longestRing) = row.longestRing;
        uint32_t bytes = 0;
        ASSERT_EQ(card.prepare(out, bytes), row.bytes != kNone ? Success : ErrorMemoryNotEnough);
        if (row.bytes != kNone) {
            EXPECT_EQ(bytes, row.bytes);
        }
    }
}

TEST(ClockedPortRules, PortsOfAScan)
{
    constexpr ErrorCode kBeyond = WarningPropValueOutOfRange;
    const struct {
        uint32_t product;
        uint32_t written[2]; // first port and count
        ErrorCode answers[2];
        uint32_t read[2];
        Bytes enabled;
    } cases[] = {
        {ProductKL236, {3, 1}, {kBeyond, Success}, {1, 1}, {0, 1}},
        {ProductKL236, {2, 2}, {kBeyond, Success}, {0, 2}, {1, 1}},
        {ProductKL247B, {1, 2}, {Success, kBeyond}, {1, 1}, {0, 1}},
        {ProductKL258BE, {0, 0}, {Success, kBeyond}, {0, 1}, {1, 0}},
        {ProductKODA161, {1, 2}, {Success, kBeyond}, {1, 1}, {0, 1}},
        {ProductKODA161, {2, 1}, {kBeyond, kBeyond}, {0, 0}, {0, 0}},
        {ProductKODA173, {2, 3}, {Success, Success}, {2, 3}, {0, 0, 1, 1, 1, 0}},
        {ProductKODA173, {14, 9}, {kBeyond, kBeyond}, {4, 2}, {0, 0, 0, 0, 1, 1}},
        {ProductKODA185, {4, 2}, {kBeyond, kBeyond}, {1, 1}, {0, 1}},
    };
    for (const auto& row : cases) {
        for (const bool out : {kIn, kOut}) {
            if (!out && row.product == ProductKODA185) {
                continue;
            }
            SCOPED_TRACE(testing::Message() << &row - cases << (out ? " out" : " in"));
            OpenPorts card(row.product);
            const PropertyId ids[] = {out ? CFG_DoScanPortStart : CFG_DiScanPortStart,
                                      out ? CFG_DoScanPortCount : CFG_DiScanPortCount};
            const PropertyId map = out ? CFG_DoScanEnabledPort : CFG_DiScanEnabledPort;
            for (const int i : {0, 1}) {
                EXPECT_EQ(writeProperty(card.module, ids[i], row.written[i]), row.answers[i]);
                EXPECT_EQ(readProperty<uint32_t>(card.module, ids[i]), row.read[i]);
            }
            EXPECT_EQ(readList<uint8_t>(card.module, map), row.enabled);
            EXPECT_EQ(card.prepare(out), row.read[1] != 0 ? Success : ErrorPropValueOutOfRange);

            // Without any port a module scans the first, a card those as before.
            EXPECT_EQ(writeProperty(card.module, map, std::array<uint8_t, 6>{}), Success);
            EXPECT_EQ(readProperty<uint32_t>(card.module, ids[0]), card.isUsbModule() ? 0 : row.read[0]);
            EXPECT_EQ(readProperty<uint32_t>(card.module, ids[1]), card.isUsbModule() ? 1 : row.read[1]);
            EXPECT_EQ(readList<uint8_t>(card.module, map).at(0), card.isUsbModule());
            ASSERT_EQ(card.prepare(out), Success);
            const auto sent = card.card.requests(out ? IOCTL_FDO_SET_PARAM : IOCTL_FDI_SET_PARAM);
            EXPECT_EQ(sent.back().get<uint32_t>(12), card.isUsbModule() ? 1u : 0u);
        }
    }
}

TEST(ClockedPortRules, SectionsAndCyclesOfThePciCards)
{
    OpenPorts card(ProductKL236);
    EXPECT_EQ(writeProperty(card.module, CFG_DiPortSectionLength, 1001), WarningPropValueConflict);
    ASSERT_EQ(card.prepare(kIn), Success);
    EXPECT_EQ(readProperty<uint32_t>(card.module, CFG_DiPortSectionLength), 1004u);
    EXPECT_EQ(card.card.requests(IOCTL_FDI_SET_PARAM).back().get<uint32_t>(36), 1001u);

    EXPECT_EQ(writeProperty(card.module, CFG_DoPortSectionLength, 1001), WarningPropValueConflict);
    EXPECT_EQ(readProperty<uint32_t>(card.module, CFG_DoPortSectionLength), 1004u);
    uint32_t bytes = 500;
    ASSERT_EQ(card.prepare(kOut, bytes), Success);
    EXPECT_EQ(readProperty<uint32_t>(card.module, CFG_DoPortSectionLength), 500u);

    for (const PropertyId id : {CFG_DiPortCycles, CFG_DoPortCycles}) {
        EXPECT_EQ(writeProperty(card.module, id, 2), WarningPropValueNotSpted);
        EXPECT_EQ(readProperty<uint32_t>(card.module, id), 1u);
    }
}

// Three sections of twelve scans of port 1
TEST(ClockedPortRules, SettingsStandWhereTheKernelDriverReadsThem)
{
    const struct {
        uint32_t product;
        bool out;
        double rate;
        std::vector<uint32_t> words; // the first ones, without the two of the rate
        uint32_t rateAt;
        double sentRate;
    } cases[] = {
        {ProductKL236, kIn, 0.01, {0x100, 1, 1, 2, 1, 799'999'999, 12, 12, 3, 1, 36}, 20, 0.05},
        {ProductKL247B, kIn, 2e6, {0x100, 1, 1, 2, 1, 39, 12, 12, 3, 1, 36}, 20, 1e6},
        {ProductKL236, kOut, 1000, {0x100, 1, 1, 2, 1, 39'999, 12, 1, 3, 36}, 20, 1000},
        {ProductKL247B, kOut, 0.01, {0x100, 1, 1, 2, 1, 799'999'999, 12, 3, 1, 36}, 20, 0.05},
        {ProductKL258BE, kOut, 2e6, {0x100, 1, 1, 2, 1, 39, 12, 1, 3, 36}, 20, 1e6},
        {ProductKODA161, kIn, 3000, {0, 1, 1, 2, 1, 16'666, 12, 3, 36, 1}, 16, 50e6 / 16'666},
        {ProductKODA173, kOut, 0.01, {0, 1, 1, 2, 1, 2'500'000'000, 12, 3, 36, 1}, 24, 0.02},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenPorts card(row.product);
        const bool out = row.out;
        writeProperty(card.module, out ? CFG_DoScanPortStart : CFG_DiScanPortStart, 1);
        writeProperty(card.module, out ? CFG_DoConvertClockRatePerPort : CFG_DiConvertClockRatePerPort,
                      row.rate);
        writeProperty(card.module, out ? CFG_DoPortSectionLength : CFG_DiPortSectionLength, 12);
        writeProperty(card.module, out ? CFG_DoPortSectionCount : CFG_DiPortSectionCount, 3);
        ASSERT_EQ(card.prepare(out), Success);

        const sim::Request sent = card.card.requests(out ? IOCTL_FDO_SET_PARAM : IOCTL_FDI_SET_PARAM).back();
        EXPECT_DOUBLE_EQ(sent.get<double>(row.rateAt), row.sentRate);
        std::vector<uint32_t> words;
        for (uint32_t at = 0; words.size() < row.words.size(); at += 4) {
            if (at - row.rateAt >= sizeof row.rate) {
                words.push_back(sent.get<uint32_t>(at));
            }
        }
        EXPECT_EQ(words, row.words);
    }
}

TEST(ClockedPortRules, WhatARunKeepsBusy)
{
    // Reading inputs, reading outputs, writing them, snapshots, directions, running the other way
    const struct {
        uint32_t product;
        bool out;
        std::string busy;
    } cases[] = {
        {ProductKL236, kIn, "I...D."},    {ProductKL236, kOut, "..W.D."},   {ProductKL247B, kIn, "......"},
        {ProductKL247B, kOut, "..W..."},  {ProductKL258BE, kIn, "I....."},  {ProductKL258BE, kOut, "..W..."},
        {ProductKODA161, kIn, "I..S.R"},  {ProductKODA161, kOut, ".OW..R"}, {ProductKODA173, kIn, "I..SDR"},
        {ProductKODA173, kOut, ".OW.DR"}, {ProductKODA185, kOut, ".OW..."},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenPorts card(row.product);
        DaqDioModule& module = card.module;
        const auto run = [&](bool out) { return out ? module.BfdDoRun() : module.BfdDiStart(); };
        EXPECT_EQ(run(row.out), ErrorFuncNotInited);
        ASSERT_EQ(card.prepare(row.out), Success);
        ASSERT_EQ(run(row.out), Success);
        EXPECT_EQ(run(row.out), ErrorFuncBusy);
        EXPECT_EQ(row.out ? module.BfdDoGetState() : module.BfdDiGetState(),
                  card.isUsbModule() ? Running : Idle);

        uint8_t levels = 0;
        const ErrorCode answers[] = {module.DiReadPort(0, 1, &levels),
                                     module.DoReadPort(0, 1, &levels),
                                     module.DoWriteBit(0, 0, 1),
                                     module.DiSnapStart(EvtDiInterrupt, 0, 1, nullptr),
                                     askForSize(module, CFG_DirectionOfPorts),
                                     run(!row.out)};
        std::string busy;
        for (const ErrorCode answer : answers) {
            busy += answer == ErrorFuncBusy ? "IOWSDR"[busy.size()] : '.';
        }
        EXPECT_EQ(busy, row.busy);

        EXPECT_EQ(card.device->Reset(0), Success);
        EXPECT_EQ(run(row.out), ErrorFuncNotInited);
    }
}

TEST(ClockedPortRules, ADeviceOpenedForReadingOnlyFollowsTheSettings)
{
    for (const uint32_t product : kWithInput) {
        OpenPorts reader(product, ModeRead);
        EventStatus status = {};
        status.General.lParam = 5;
        for (const bool out : {kIn, kOut}) {
            EXPECT_EQ(reader.prepare(out), ErrorPrivilegeNotHeld);
        }
        EXPECT_EQ(reader.module.BfdDiStart(), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.module.BfdDoRun(), ErrorPrivilegeNotHeld);

        const OpenDevice owner(reader.card);
        for (const PropertyId id : {CFG_DiPortSectionCount, CFG_DoPortSectionCount}) {
            uint32_t sections = 7;
            uint32_t size = sizeof sections;
            EXPECT_EQ(owner.module<DaqDioModule>()->PropAccess(id, size, &sections, UpdHW), Success);
            reader.device->Refresh();
            EXPECT_EQ(readProperty<uint32_t>(reader.module, id), 7u);
        }
        for (int32_t event = EvtBufferedDiDataReady; event <= EvtBufferedDoStopped;
             event++) { // nothing is prepared
            EXPECT_EQ(reader.module.EventClearFlag(EventId(event), status), Success);
            EXPECT_EQ(owner.module<DaqDioModule>()->EventClearFlag(EventId(event), status), Success);
        }
    }
}

TEST(ClockedPortRules, AWatcherIsToldOfLostBytes)
{
    const struct {
        uint32_t product;
        uint32_t at; // in the block
    } cases[] = {{ProductKL236, 0x62B0},
                 {ProductKL247B, 0x6200},
                 {ProductKL258BE, 0x20C},
                 {ProductKODA161, 444},
                 {ProductKODA173, 1140}};
    for (const auto& row : cases) {
        OpenPorts watcher(row.product, ModeRead);
        SCOPED_TRACE(watcher.card.product.name);
        watcher.card.block.set(row.at, 12u);
        watcher.card.block.set(row.at + 4, 34u);
        EventStatus status = {};
        EXPECT_EQ(watcher.module.EventGetStatus(EvtBufferedDiOverrun, status), Success);
        EXPECT_EQ(status.AiOverrun.DataOffset, 12u);
        EXPECT_EQ(status.AiOverrun.DataCount, 34u);
    }
}

TEST(ClockedPortRules, AModuleDividesTheTimeBaseThatItIsGiven)
{
    OpenPorts card(ProductKODA161);
    ASSERT_EQ(writeProperty(*card.device.get(), CFG_DeviceRtEndpoint6Source, SignalChassisTimeBase), Success);
    constexpr double kMade = 16.384e6 / 5461;
    for (const PropertyId id : {CFG_DiConvertClockRatePerPort, CFG_DoConvertClockRatePerPort}) {
        ASSERT_EQ(writeProperty(card.module, id, 3000.0), Success);
        EXPECT_DOUBLE_EQ(readProperty<double>(card.module, id), kMade);
    }
    ASSERT_EQ(card.prepare(kOut), Success);
    EXPECT_DOUBLE_EQ(card.card.module<sim::ClockedPortOutput>()->scanRate(), kMade);
}

TEST(ClockedPortRules, AModuleRunsAgainWithItsSettingsAfterAReplug)
{
    for (const bool out : {kIn, kOut}) {
        OpenPorts card(ProductKODA161);
        const auto run = [&] { return out ? card.module.BfdDoRun() : card.module.BfdDiStart(); };
        ASSERT_EQ(writeProperty(card.module, out ? CFG_DoPortSectionCount : CFG_DiPortSectionCount, 3),
                  Success);
        ASSERT_EQ(card.prepare(out), Success);
        ASSERT_EQ(run(), Success);
        card.card.unplug();
        ASSERT_EQ(card.device->OnDeviceStateChanged(kDeviceRemoved), Success);
        card.card.replug();
        ASSERT_EQ(card.device->OnDeviceStateChanged(kDevicePresent), Success);

        EXPECT_EQ(run(), ErrorFuncNotInited);
        uint32_t bytes = 0;
        ASSERT_EQ(card.prepare(out, bytes), Success);
        EXPECT_EQ(bytes, 3u * 1024);
        EXPECT_EQ(run(), Success);
    }
}

TEST(ClockedPortRules, EachEventHasItsWord)
{
    for (const uint32_t product : kWithOutput) {
        OpenPorts card(product);
        SCOPED_TRACE(card.card.product.name);
        for (const EventId event :
             {EvtBufferedDiDataReady, EvtBufferedDiOverrun, EvtBufferedDiCacheOverflow,
              EvtBufferedDoDataTransmitted, EvtBufferedDoUnderrun, EvtBufferedDoCacheEmptied}) {
            EventStatus status = {};
            card.card.signal(event);
            const bool served = card.card.isPending(event);
            EXPECT_EQ(served, product != ProductKODA185 || event >= EvtBufferedDoDataTransmitted);
            EXPECT_EQ(card.module.EventClearFlag(event, status), served ? Success : ErrorEventNotSpted);
            EXPECT_FALSE(card.card.isPending(event)) << event;
        }
        const bool tellsWord = product == ProductKODA161 || product == ProductKODA185;
        EventStatus status = {};
        EXPECT_EQ(card.module.EventGetStatus(EvtBufferedDoCacheEmptied, status), Success);
        EXPECT_EQ(status.General.lParam, tellsWord ? 0u : 1u);
    }
}

TEST(DigitalFaults, ClockedOperations)
{
    sweepModules<DaqDioModule>([](DaqDioModule& module, sim::Card& card, MachineFault& fault) {
        const auto expectRun = [&](auto prepare, auto start, const auto& stop) {
            uint32_t count = 0;
            void* ring = nullptr;
            const ErrorCode prepared = (module.*prepare)(count, ring);
            EXPECT_EQ(ring != nullptr, prepared == Success) << fault.description();
            const ErrorCode started = (module.*start)();
            EXPECT_EQ(started == ErrorFuncNotInited, prepared != Success) << fault.description();
            const ErrorCode stopped = stop();
            EXPECT_TRUE(fault.failed() != MachineFault::None || (!prepared && !started && !stopped));
        };
        fault.arm();
        if (card.module<sim::ClockedPortInput>()) {
            expectRun(&DaqDioModule::BfdDiPrepare, &DaqDioModule::BfdDiStart,
                      [&] { return module.BfdDiStop(); });
            module.BfdDiRelease();
        }
        if (card.module<sim::ClockedPortOutput>()) {
            expectRun(&DaqDioModule::BfdDoPrepare, &DaqDioModule::BfdDoRun,
                      [&] { return module.BfdDoStop(StopAtOnce); });
        }
        fault.disarm();
    });
}

} // namespace
