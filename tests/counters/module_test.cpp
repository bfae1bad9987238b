// The counter modules at their edges: wrong counters, odd registers, failing requests.
#include "tests/counters/counter_bench.h"
#include "tests/support/fault_sweep.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(CounterModules, RefuseWrongCountersAndReaders)
{
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product, ModeRead);
        SCOPED_TRACE(open.card.product.name);
        const uint32_t count = open.counters.count();
        const auto start =
            offers(open.card, 0, CapEventCounter) ? &DaqCtModule::EcStart : &DaqCtModule::PoStart;
        for (const auto operation : {start, &DaqCtModule::CtReset}) {
            EXPECT_EQ((open.module.*operation)(count, 1), ErrorParamOutOfRange);
            EXPECT_EQ((open.module.*operation)(0, count + 1), ErrorParamOutOfRange);
            EXPECT_EQ((open.module.*operation)(0, 1), ErrorPrivilegeNotHeld);
        }
        EXPECT_THAT(open.sent(IOCTL_CT_START), IsEmpty());
        EXPECT_THAT(open.sent(IOCTL_CT_RESET), IsEmpty());

        double value = 0;
        uint32_t word = 0;
        for (ErrorCode result :
             {open.module.EcRead(0, 1, nullptr), open.module.FmRead(0, 1, nullptr),
              open.module.PiRead(0, 1, &value, nullptr), open.module.CtRead(0, 1, &word, nullptr)}) {
            EXPECT_THAT(result, testing::AnyOf(ErrorBufferIsNull, ErrorFuncNotSpted));
        }
        EventStatus status = {.Size = sizeof status, .Words = {5}};
        for (EventId event : {EvtCntTimer0, EvtCntTimer1, EvtCiDataReady, EvtCiOverrun, EvtCoUnderrun}) {
            open.module.EventClearFlag(event, status); // must not write into the block
        }
    }
}

TEST(CounterModules, ReadRangesEachInItsWay)
{
    const struct {
        uint32_t product;
        uint32_t first;
        uint32_t count;
        ErrorCode answer;
        Words counters;
    } cases[] = {
        {ProductKL236, 2, 3, Success, {2, 0, 1}},
        {ProductKL236, 4, 1, WarningParamOutOfRange, {1}},
        {ProductKL236, 3, 0, WarningParamOutOfRange, {}},
        {ProductKX679, ~0u, ~0u, WarningParamOutOfRange, {1, 0}},
        {ProductKX463, 9, 2, WarningParamOutOfRange, {1, 2}},
        {ProductRV862, 3, 5, WarningParamOutOfRange, {1, 0}},
        {ProductRV339BE, 1, 2, Success, {1, 0}},
        {ProductRV325, 2, 1, ErrorParamOutOfRange, {}},
        {ProductRV302, 1, 1, ErrorFuncNotSpted, {}},
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        SCOPED_TRACE(open.card.product.name);
        for (uint32_t counter = 0; counter < open.counters.count(); counter++) {
            open.counters.connect(counter, {double(counter)});
            open.module.EcStart(counter, 1);
        }
        open.pass(1);
        Words values(8, 99);
        EXPECT_EQ(open.module.EcRead(each.first, each.count, values.data()), each.answer);
        std::erase(values, 99);
        EXPECT_EQ(values, each.counters);
    }
}

TEST(CounterModules, HaveTheirOwnRulesForSomeStarts)
{
    {
        OpenCounters open(ProductKL258BE);
        EXPECT_EQ(open.module.PiStart(5, 9), Success);
        EXPECT_THAT(open.sent(IOCTL_CT_START), ElementsAre(6, 0, 1));
    }
    {
        OpenCounters open(ProductRV339BE);
        EXPECT_EQ(open.module.TmrStart(5, 9), ErrorFuncBusy);
        EXPECT_THAT(open.sent(IOCTL_CT_START), ElementsAre(4, 5, 9));
    }
    OpenCounters open(ProductKX615);
    EXPECT_EQ(open.module.UdStart(3, 4, 77), Success);
    EXPECT_THAT(open.sent(IOCTL_CT_START), ElementsAre(8, 3, 4, 77));
}

TEST(CounterModules, CountPlainly)
{
    for (uint32_t product :
         {ProductKX655, ProductKX615, ProductKX981, ProductKX438, ProductHZ730, ProductKX970_82A}) {
        OpenCounters open(product);
        const uint32_t last = open.counters.count() - 1;
        const uint32_t secondWord = product == ProductKX970_82A ? 17 : 0;
        open.card.registers.set(0x19C, secondWord);
        open.counters.connect(last, {123});
        EXPECT_EQ(open.module.CtStart(last, 1), Success);
        open.pass(1);
        uint32_t words[2] = {9, 9};
        EXPECT_EQ(open.module.CtRead(2 * last + 1, 1, &words[0], &words[1]), WarningParamOutOfRange);
        EXPECT_THAT(words, ElementsAre(123, secondWord)) << open.card.product.name;
    }
}

TEST(CounterModules, ChooseBetweenPeriodAndCollection)
{
    const struct {
        uint32_t product;
        uint32_t method;
        uint32_t period;
        uint64_t pulses;
        uint64_t time;
        double frequency;
    } cases[] = {
        // clang-format off
        {ProductKL236,   FmCountOverTime, 4000, 0,  0,      0},
        {ProductKL236,   FmAutomatic,     1000, 0,  0,      40000},
        {ProductKL236,   FmAutomatic,     1000, 41, 10'000, 41000},
        {ProductKL247B,  FmPeriod,        1000, 0,  10'000, 40000},
        {ProductKL258BE, FmPeriod,        1000, 0,  10'000, 0},
        {ProductKL258BE, FmAutomatic,     4000, 11, 10'000, 10000},
        {ProductKX492BE, FmAutomatic,     1000, 0,  0,      40000},
        {ProductKX492BE, FmAutomatic,     4000, 0,  10'000, 0},
        {ProductKX438B,  FmAutomatic,     999,  0,  0,      0},
        {ProductKX438B,  FmPeriod,        999,  0,  0,      40000},
        // clang-format on
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        const sim::MeterModel& meter = open.counters.model().meter;
        open.write(CFG_FmMethodOfCounters, Words(3, each.method));
        open.card.registers.onRead(meter.value - 12, [&] { return each.period; });
        open.card.block.set(meter.collection, each.pulses);
        open.card.block.set(meter.collection + 8, each.time);
        double frequency = -1;
        EXPECT_EQ(open.module.FmRead(0, 1, &frequency), Success);
        EXPECT_EQ(frequency, each.frequency) << "case " << &each - cases;
    }
}

TEST(CounterModules, OfTheFirstGenerationHeedOverflows)
{
    const struct {
        uint32_t product;
        uint32_t status;
        uint32_t low; // the high time has 1000 ticks, and there were 1000 edges
        double frequency;
        bool hasWidth;
    } cases[] = {
        {ProductKX679, 0x200, 142, 32000, true}, {ProductKX981, 0x200, 142, 0, true},
        {ProductKX981, 0, 142, 32000, true},     {ProductKX679, 0x100, 3000, 0, true},
        {ProductKX679, 0x200, 3000, 0, false},   {ProductKX446, 0, 143, 40e6 / 1143, true},
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        SCOPED_TRACE(&each - cases);
        const uint32_t status = each.product == ProductKX679 ? 0x440 : 0x240;
        const uint32_t registers[] = {each.status, 1000, 1000, each.low};
        for (uint32_t i = 0; i < 4; i++) {
            open.card.registers.onRead(status + 4 * i, [value = registers[i]] { return value; });
        }
        double frequency = -1;
        PulseWidth width = {};
        open.module.FmRead(0, 1, &frequency);
        EXPECT_DOUBLE_EQ(frequency, each.frequency);
        EXPECT_EQ(open.module.PiRead(0, 1, &width.HiPeriod, &width.LoPeriod), Success);
        EXPECT_DOUBLE_EQ(width.HiPeriod, each.hasWidth ? 25e-6 : 0);
    }
}

TEST(CounterModules, TellTheTimeUpInPlaceOfAMissingPulse)
{
    OpenCounters open(ProductKX438B);
    open.write(CFG_PiTimeupOfCounters, Reals{0.1, 0.2, 0.3});
    open.module.PiStart(2, 1);
    open.pass(0.4);
    PulseWidth width = {};
    EXPECT_EQ(open.module.PiRead(2, 1, &width.HiPeriod, &width.LoPeriod), Success);
    EXPECT_THAT((Reals{width.HiPeriod, width.LoPeriod}), ElementsAre(0.3, 0.3));
}

TEST(CounterModules, MeasureFromEdgeToEdge)
{
    OpenCounters open(ProductKX615);
    open.counters.connect(1, {1000, 0.25});
    open.write(CFG_EsStopCountingEdgeOfCounters, Words(4, FallingEdge));
    EXPECT_EQ(open.module.EsStart(1, 1), Success);
    double nanoseconds = 0;
    EXPECT_EQ(open.module.EsRead(1, 1, &nanoseconds), Success);
    EXPECT_EQ(nanoseconds, 250'000);
}

TEST(CounterModules, OfACardWithoutCountersDoNothing)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX981);
    card.block.set(0x8C, 0u);
    const OpenDevice device(card);
    DaqCtModule& module = *device.module<DaqCtModule>();
    double value = 0;
    EXPECT_EQ(module.FmRead(0, 1, &value), ErrorFuncNotSpted);
    EXPECT_EQ(module.PiRead(0, 1, &value, &value), ErrorFuncNotSpted);
    EXPECT_EQ(module.FmStart(0, 0), ErrorParamOutOfRange);
    EXPECT_EQ(askForSize(module, CFG_NoiseFilterOverallBlockTime), ErrorPropNotSpted);
    EXPECT_EQ(device->Reset(0), Success);
}

TEST(CounterModules, KnowTheFlagsOfOtherModulesWithoutHandingOutTheirEvents)
{
    const struct {
        uint32_t product;
        EventId event;
        uint32_t word;
    } cases[] = {
        {ProductKX679, EvtDiPmintPort002, 0x3D8 + 4 * 18},
        {ProductKX463, EvtDiintChannel088, 0x9D8 + 4 * 34},
        {ProductKX463, EvtCntTimer7, 0x9D8 + 4 * 52},
        {ProductRV862, EvtBufferedAoCacheEmptied, 0x7264 + 4 * 8},
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        open.card.block.set(each.word, 5u);
        HANDLE handle = nullptr;
        EventStatus status = {};
        EXPECT_EQ(open.module.EventGetHandle(each.event, handle), ErrorEventNotSpted);
        EXPECT_EQ(open.module.EventGetStatus(each.event, status), Success);
        EXPECT_EQ(status.General.lParam, 5u);
        EXPECT_EQ(open.module.EventClearFlag(each.event, status), Success);
        EXPECT_EQ(open.card.block.get<uint32_t>(each.word), 0u);
        EXPECT_EQ(open.module.EventClearFlag(EvtCntTerminalCount0, status), ErrorEventNotSpted);
    }
}

// ---------------------------------------------------------------------------------------------
// Failures of the machine

// An operation answers its own code exactly when the one failure falls into it.
void expectOutcome(MachineFault& fault, ErrorCode failure, const std::function<ErrorCode()>& operation)
{
    const bool failedBefore = fault.failed() != MachineFault::None;
    const ErrorCode result = operation();
    const bool failedNow = !failedBefore && fault.failed() != MachineFault::None;
    if (result != ErrorFuncNotSpted && result != ErrorPropNotSpted) {
        EXPECT_EQ(result, failedNow ? failure : Success) << fault.description();
    }
}

TEST(CounterModules, ReportEachFailedRequest)
{
    sweepModules<DaqCtModule>([](DaqCtModule& module, sim::Card&, MachineFault& fault) {
        uint32_t words[8] = {1, 1, 1, 1, 1, 1, 1, 1};
        double reals[8] = {0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1};
        const auto write = [&](PropertyId id, auto& values) {
            uint32_t size = sizeof values;
            return module.PropAccess(id, size, values, 0);
        };
        module.CtReset(0, 1);
        fault.arm();
        expectOutcome(fault, ErrorParamNotSpted, [&] { return write(CFG_EcClkPolarityOfCounters, words); });
        expectOutcome(fault, ErrorParamNotSpted,
                      [&] { return write(CFG_NoiseFilterEnabledChannels, words); });
        expectOutcome(fault, ErrorParamNotSpted,
                      [&] { return write(CFG_NoiseFilterOverallBlockTime, reals); });
        expectOutcome(fault, ErrorParamNotSpted, [&] { return write(CFG_PoHiPeriodOfCounters, reals); });
        expectOutcome(fault, ErrorFuncBusy, [&] { return module.EcStart(0, 1); });
        expectOutcome(fault, ErrorDeviceIoTimeOut, [&] { return module.EcRead(0, 1, words); });
        expectOutcome(fault, ErrorDeviceIoTimeOut, [&] { return module.FmRead(0, 1, reals); });
        expectOutcome(fault, ErrorDeviceIoTimeOut, [&] { return module.CtReset(0, 1); });
        expectOutcome(fault, ErrorParamNotSpted,
                      [&] { return module.CtSnapStart(EvtUdIndex0, 0, 1, nullptr, nullptr); });
        expectOutcome(fault, ErrorParamNotSpted, [&] { return module.CtSnapStop(EvtUdIndex0); });
        expectOutcome(fault, ErrorMemoryNotEnough, [&] { return module.CCmpSetTable(0, 2, words); });
        expectOutcome(fault, ErrorMemoryNotEnough, [&] { return module.CCmpClear(0); });
        HANDLE handle = nullptr;
        const ErrorCode result = module.EventGetHandle(EvtCntTimer0, handle);
        EXPECT_EQ(result == Success, handle != nullptr);
    });
}

TEST(CounterModules, LeaveNothingOfAFailedPreparation)
{
    sweepModules<DaqCtModule>([](DaqCtModule& module, sim::Card& card, MachineFault& fault) {
        const std::array<uint32_t, 4> modes = {CapBfdEventCounter, CapBfdEventCounter};
        if (writeProperty(module, CFG_BufferedModeOfCounters, modes) != Success) {
            return;
        }
        writeProperty(module, CFG_ScanChannelCount, 2);
        uint32_t count = 0;
        uint32_t value = 0;
        fault.arm();
        if (const ErrorCode result = module.BfdCtPrepare(count)) {
            EXPECT_EQ(result, fault.request() == IOCTL_FCT_SET_PARAM ? ErrorFuncBusy : ErrorMemoryNotEnough);
            EXPECT_EQ(module.BfdCtGetData(0, count, &value, nullptr, nullptr), ErrorFuncNotInited);
            EXPECT_EQ(module.BfdCtStart(), ErrorFuncNotInited);
        } else {
            EXPECT_EQ(fault.failed(), MachineFault::None);
            expectOutcome(fault, ErrorDeviceIoTimeOut, [&] { return module.BfdCtStart(); });
            expectOutcome(fault, ErrorDeviceIoTimeOut, [&] { return module.BfdCtStop(); });
        }
        fault.disarm();
        module.BfdCtRelease();
        EXPECT_EQ(card.module<sim::Counters>()->function(0), CapNone);
    });
}

} // namespace
