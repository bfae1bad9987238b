// What the drivers make of the counters' settings, and that the database promises just that.
#include <math.h>

#include "tests/counters/counter_bench.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr ErrorCode kLimited = WarningPropValueOutOfRange;
constexpr ErrorCode kRefused = ErrorPropValueNotSpted;
constexpr PropertyId kFilter = CFG_NoiseFilterOverallBlockTime;
constexpr PropertyId kTimer = CFG_TmrFrequencyOfCounters;
constexpr PropertyId kHigh = CFG_PoHiPeriodOfCounters;
constexpr PropertyId kLow = CFG_PoLoPeriodOfCounters;
constexpr PropertyId kCollection = CFG_FmCollectionPeriodOfCounters;

TEST(CounterSettings, TurnTimesAndFrequenciesIntoCodes)
{
    const struct {
        uint32_t product;
        PropertyId id;
        Reals written;
        ErrorCode answer;
        Words codes;
        Reals read;
    } cases[] = {
        // clang-format off
        {ProductKX679,   kTimer,      {1000, 6e6},    kLimited, {20000, 4},           {1000, 5e6}},
        {ProductKX655,   kTimer,      {0, NAN},       WarningParamOutOfRange, {4000000000, 4000000000}, {0.005, 0.005}},
        {ProductKX679,   kHigh,       {0.001, 0},     kLimited, {20000, 2},           {0.001, 1e-7}},
        {ProductKX679,   kCollection, {100, 3000},    kLimited, {3, 7},               {125, 2000}},
        {ProductKX655,   kCollection, {125, 15.7},    Success,  {3, 1},               {125, 31.25}},
        {ProductKX679,   kFilter,     {0.0005},       kLimited, {1, 1},               {0.001, 0.001}},
        {ProductKL236,   kHigh,       {5e-9, 1.01e-6, 2}, kLimited, {3, 39, 39999999}, {1e-7, 1e-6, 1}},
        {ProductKL258BE, kLow,        {5e-8},         kLimited, {3},                  {1e-7}},
        {ProductKL236,   kTimer,      {1000, -1, INFINITY}, kLimited, {19999, 1999999999, 1}, {1000, 0.01, 1e7}},
        {ProductKL247B,  kTimer,      {1000},         Success,  {19999, 19999},       {1000}},
        {ProductKL236,   kFilter,     {8e-6},         Success,  {0},                  {25e-6, 25e-6, 25e-6}},
        {ProductKL236,   kFilter,     {200},          kLimited, {22},                 {105, 105, 105}},
        {ProductKL247B,  kFilter,     {8e-6},         kLimited, {0},                  {25e-6}},
        {ProductKL258BE, kFilter,     {0.001},        Success,  {5},                  {0.0008}},
        {ProductKL247B,  kCollection, {1e10},         kLimited, {0xFFFFFFFF},         {4294967295}},
        {ProductKL258BE, CFG_FmTimeupOfCounters, {200}, kLimited, {107000},           {107}},
        {ProductKX492BE, kTimer,      {1, 3},         Success,  {9999, 3333, 9999, 3332}, {1, 20000.0 / 6667}},
        {ProductKX492BE, kTimer,      {1e4, 0},       kLimited, {1, 1999999, 1, 1999999}, {5000, 0.005}},
        {ProductKX492BE, kHigh,       {3e5, 1e-5},    kLimited, {0xFFFFE37F, 0},      {214748, 5e-5}},
        {ProductKX492BE, CFG_PiTimeupOfCounters, {0.5, 200}, kLimited, {500, 107000}, {0.5, 107}},
        {ProductKX492BE, kFilter,     {0.1},          Success,  {99},                 {0.1}},
        {ProductKX438B,  kFilter,     {0.001},        Success,  {6},                  {0.001024}},
        {ProductKX438B,  kFilter,     {1e-5},         kLimited, {1},                  {32e-6}},
        {ProductKX438B,  kLow,        {5e-8, 1e-7, 1}, kLimited, {3, 3, 39999999},    {1e-7, 1e-7, 1}},
        {ProductKX615,   kHigh,       {1, 300, 0, 1e-7}, kLimited, {19999999, 0xFFFFFFFE, 1, 1}, {1, 214.74836475, 1e-7, 1e-7}},
        {ProductKX615,   kTimer,      {1, 2e7, 0, 4e6}, kLimited, {9999999, 0, 1999999999, 2, 9999999, 0, 1999999999, 1}, {1, 1e7, 0.005, 4e6}},
        {ProductKX615,   CFG_CcpLoPeriodOfCounters, {0, 3e-8, 1e-6, 50}, kLimited, {1, 1, 98, 0xFFFFFFFD}, {3e-8, 3e-8, 1e-6, 42.94967295}},
        {ProductKX615,   kFilter,     {0.1},          Success,  {2, 2, 2, 2},         Reals(4, 0.16384)},
        {ProductKX615,   kFilter,     {0.005},        Success,  {0, 0, 0, 0},         Reals(4, 0.00128)},
        {ProductKX981,   kFilter,     {0.1},          Success,  {100, 100},           {0.1, 0.1}},
        {ProductKX446,   kFilter,     {0.04},         Success,  Words(8, 40),         Reals(8, 0.04)},
        {ProductKX446,   kTimer,      {1e7, 2000},    kLimited, {4, 10000},           {5e6, 2000, 0, 0, 0, 0, 0, 0}},
        {ProductKX492,   kTimer,      {2000, 1},      kLimited, {20000, 20000000},    {1000, 1, 0, 0, 0, 0, 0, 0}},
        {ProductKX492,   kLow,        {1e-5, 201},    kLimited, {2000, 4000000000},   {1e-4, 200}},
        {ProductHZ730,   kLow,        {1e-6, 0, 200, 1}, kLimited, {39, 0, 0xFFFFFFFE, 39999999}, {1e-6, 25e-9, 107.374182375, 1}},
        {ProductHZ730,   CFG_PoTriggerDelayCountOfCounters, {-1, 200, 0, 1}, kLimited, {0, 0xFFFD7280, 0, 40000000}, {0, 107.37, 0, 1}},
        {ProductHZ730,   kFilter,     {200},          kLimited, Words(4, 22),         Reals(4, 104.8576)},
        {ProductKX970_82A, kHigh,     {1e-6},         Success,  {249},                {1e-6}},
        {ProductKX970_82A, kLow,      {0.001048572},  Success,  {0x3FFFE},            {0.001048572}},
        {ProductKX970_82A, kLow,      {1e-9},         kLimited, {0},                  {4e-9}},
        {ProductRV302,   kTimer,      {-5, 1000},     Success,  {0, 23999},           {0, 1000}},
        {ProductRV318,   kTimer,      {1000, 0.05},   kLimited, {0, 239999999},       {0, 0.1}},
        {ProductRV339BE, kTimer,      {2e7, 1000},    kLimited, {5, 50000},           {1e7, 1000}},
        {ProductRV339BE, kHigh,       {1e-8, 1},      kLimited, {5, 25000000},        {5e-8, 0.25}},
        {ProductRV339BE, CFG_FmTimeupOfCounters, {50, 0.5}, kLimited,{32767, 500},    {32.767, 0.5}},
        {ProductRV325,   CFG_FmTimeupOfCounters, {70000, 12.9}, kLimited,{65535, 12}, {65535, 12}},
        {ProductRV325,   kCollection, {70000, 100},   kLimited, {65535, 100},         {65535, 100}},
        {ProductRV862,   kFilter,     {0.1},          Success,  {10, 0},              {0.128}},
        // clang-format on
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        SCOPED_TRACE(open.card.product.name + (", case " + std::to_string(&each - cases)));
        EXPECT_EQ(open.write(each.id, each.written), each.answer);
        Words expected = {uint32_t(each.id), 0, uint32_t(each.codes.size())};
        expected.insert(expected.end(), each.codes.begin(), each.codes.end());
        EXPECT_EQ(open.sent(IOCTL_CT_SET_CFG), expected);
        const Reals read = readList<double>(open.module, each.id);
        ASSERT_EQ(read.size(), each.read.size());
        for (size_t i = 0; i < read.size(); i++) {
            EXPECT_NEAR(read[i], each.read[i], each.read[i] * 1e-12);
        }
    }
}

TEST(CounterSettings, TestWords)
{
    const struct {
        uint32_t product;
        PropertyId id;
        Words written;
        ErrorCode answer;
        Words stored = written;
    } cases[] = {
        // clang-format off
        {ProductKX679,   CFG_OsClkSourceOfCounters,     {631, 687},       kRefused},
        {ProductKX679,   CFG_OsGateSourceOfCounters,    {639, 0},         kRefused},
        {ProductKX679,   CFG_OsDelayCountOfCounters,    {0, 5},           kLimited, {1, 5}},
        {ProductKX679,   CFG_TmrGatePolarityOfCounters, {7, 8},           Success},
        {ProductKX679,   CFG_PoGateEnabledOfCounters,   {7, 0},           Success, {1, 0}},
        {ProductKL236,   CFG_OsDelayCountOfCounters,    {0, 5, 0},        Success},
        {ProductKL236,   CFG_OsClkSourceOfCounters,     {9, 633, 631},    Success},
        {ProductKL247B,  CFG_OsClkSourceOfCounters,     {9},              kRefused},
        {ProductKL247B,  CFG_TmrOutSignalOfCounters,    {4},              kRefused},
        {ProductKL247B,  CFG_PoOutSignalOfCounters,     {3},              ErrorPropNotSpted},
        {ProductKX492BE, CFG_OsClkSourceOfCounters,     {631, 631},       kRefused},
        {ProductKX615,   CFG_OsClkSourceOfCounters,     {631, 4, 7, 634}, Success},
        {ProductKX615,   CFG_EsStopCountingEdgeOfCounters, {2, 9, 9, 9},  Success},
        {ProductKX615,   CFG_EsStopCountingEdgeOfCounters, {3, 1, 1, 1},  kRefused},
        {ProductHZ730,   CFG_PoTriggerSourceOfCounters, {19, 0, 0, 0},    kRefused},
        {ProductRV302,   CFG_EcClkPolarityOfCounters,   {1, 7},           Success},
        {ProductRV302,   CFG_EcClkPolarityOfCounters,   {2, 0},           kRefused},
        {ProductRV302,   CFG_TmrOutSignalOfCounters,    {0, 5},           kRefused},
        {ProductRV339BE, CFG_FmMethodOfCounters,        {1, 0},           kRefused},
        {ProductRV862,   CFG_EcClkSourceOfCounters,     {631, 631},       kRefused},
        // clang-format on
    };
    for (const auto& each : cases) {
        OpenCounters open(each.product);
        SCOPED_TRACE(open.card.product.name + (", property " + std::to_string(each.id)));
        EXPECT_EQ(open.write(each.id, each.written), each.answer);
        if (ZelFailed(each.answer)) {
            EXPECT_THAT(open.sent(IOCTL_CT_SET_CFG), IsEmpty());
        } else {
            EXPECT_EQ(readList<uint32_t>(open.module, each.id), each.stored);
        }
    }
}

// The simulated kernel driver has its own idea of where each setting stands.
TEST(CounterSettings, AreReadFromWhereTheKernelDriverKeepsThem)
{
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        SCOPED_TRACE(open.card.product.name);
        const sim::CounterModel& model = open.counters.model();
        const uint32_t last = model.counters - 1;
        for (uint32_t position = 0; position < model.order.size(); position++) {
            const PropertyId id = model.order[position];
            if (id >= 0) {
                const uint32_t at = model.settings + 4 * (position * model.listLength + last);
                open.card.block.set(at, 3u);
                const std::vector<uint32_t> before = readList<uint32_t>(open.module, id);
                open.card.block.set(at, 6u);
                EXPECT_NE(readList<uint32_t>(open.module, id), before) << id;
            }
        }
        if (model.filter.enabled) {
            std::vector<uint8_t> enabled(model.counters);
            enabled.back() = 1;
            EXPECT_EQ(open.write(CFG_NoiseFilterEnabledChannels, enabled), Success);
            EXPECT_EQ(readList<uint8_t>(open.module, CFG_NoiseFilterEnabledChannels), enabled);
        }
    }
}

// Programs change one counter by writing all of them back.
TEST(CounterSettings, SurviveBeingWrittenBack)
{
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        SCOPED_TRACE(open.card.product.name);
        for (PropertyId id : {kTimer, kHigh}) {
            for (double value = 1.1e-4; askForSize(open.module, id) == Success && value < 1e-3;
                 value *= 1.1) {
                ASSERT_EQ(open.write(id, Reals(8, id == kTimer ? 0.1 / value : value)), Success);
                const Words codes = open.sent(IOCTL_CT_SET_CFG);
                ASSERT_EQ(open.write(id, readList<double>(open.module, id)), Success);
                ASSERT_EQ(open.sent(IOCTL_CT_SET_CFG), codes);
            }
        }
    }
}

// A kernel driver may leave them at 0, which is no value of most settings.
TEST(CounterSettings, OfOneCounterAreTakenWhenNobodyHasSetTheOthers)
{
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        SCOPED_TRACE(open.card.product.name);
        const sim::CounterModel& model = open.counters.model();
        std::map<PropertyId, std::vector<uint8_t>> usual;
        for (PropertyId id : model.order) {
            if (id >= 0) {
                usual[id] = readList<uint8_t>(open.module, id);
            }
        }
        const size_t size = 4 * model.listLength * model.order.size();
        memset(open.card.block.at(model.settings, size), 0, size);
        for (const auto& [id, values] : usual) {
            std::vector<uint8_t> list = readList<uint8_t>(open.module, id);
            const size_t others = list.size() / model.counters * (model.counters - 1);
            std::copy(values.begin() + ptrdiff_t(others), values.end(), list.begin() + ptrdiff_t(others));
            EXPECT_EQ(open.write(id, list), Success) << id;
            const std::vector<uint8_t> set = readList<uint8_t>(open.module, id);
            EXPECT_TRUE(
                std::equal(values.begin() + ptrdiff_t(others), values.end(), set.begin() + ptrdiff_t(others)))
                << id;
        }
    }
}

TEST(CounterSettings, AnswerShortBuffersAndRefusals)
{
    OpenCounters open(ProductKX615);
    double values[4] = {-1, -1, -1, -1};
    uint32_t size = 12;
    EXPECT_EQ(open.module.PropAccess(kTimer, size, values, OpGet), ErrorBufferTooSmall);
    EXPECT_EQ(size, 32u);
    EXPECT_THAT(values, ElementsAre(1000, -1, -1, -1));
    EXPECT_EQ(open.module.PropAccess(kTimer, size, nullptr, 0), ErrorBufferIsNull);
    EXPECT_EQ(open.write(kTimer, Reals(3, 1)), ErrorBufferTooSmall);

    values[0] = 5;
    EXPECT_EQ(open.module.PropAccess(kFilter, size, values, NtfNow), kLimited);
    EXPECT_EQ(values[0], 1.31);
    open.card.refuse(IOCTL_CT_SET_CFG);
    EXPECT_EQ(open.write(CFG_EcGateEnabledOfCounters, Words(4, 1), NtfNow), ErrorParamNotSpted);
    EXPECT_EQ(open.card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), 1u);
}

TEST(CounterSettings, OutlastUnplugging)
{
    const auto replug = [](OpenCounters& open) {
        open.card.unplug();
        open.device->OnDeviceStateChanged(kDeviceRemoved);
        open.card.replug();
        ASSERT_EQ(open.device->OnDeviceStateChanged(kDevicePresent), Success);
    };
    const std::tuple<ProductId, PropertyId, Reals> cases[] = {
        {ProductRV302, kTimer, {0, 50}},
        {ProductRV325, CFG_FmCollectionPeriodOfCounters, {40, 50}},
        {ProductRV339BE, kTimer, {40, 50}},
    };
    for (const auto& [product, id, values] : cases) {
        OpenCounters open(product);
        SCOPED_TRACE(open.card.product.name);
        ASSERT_EQ(open.write(id, values), Success);
        replug(open);
        EXPECT_EQ(readList<double>(open.module, id), values);
    }

    // A timer that nobody has set keeps the module's own frequency.
    OpenCounters open(ProductRV339BE);
    open.card.block.set(148, uint64_t(0));
    replug(open);
    EXPECT_EQ(readList<double>(open.module, kTimer), Reals({1000, 1000}));
}

TEST(CounterSettings, OfTheRv862OutlastUnplugging)
{
    OpenCounters open(ProductRV862);
    open.write(kFilter, Reals{0.5});
    open.write(CFG_NoiseFilterEnabledChannels, std::vector<uint8_t>{0, 1});
    open.write(CFG_EcClkSourceOfCounters, Words{1, 632});
    open.write(CFG_EcClkPolarityOfCounters, Words{1, 0});
    open.card.unplug();
    open.device->OnDeviceStateChanged(1);
    EXPECT_EQ(open.module.EcStart(0, 1), ErrorFuncBusy);
    open.card.replug();
    ASSERT_EQ(open.device->OnDeviceStateChanged(0), Success);
    EXPECT_THAT(readList<double>(open.module, kFilter), ElementsAre(0.512));
    EXPECT_THAT(readList<uint8_t>(open.module, CFG_NoiseFilterEnabledChannels), ElementsAre(0, 1));
    EXPECT_THAT(readList<uint32_t>(open.module, CFG_EcClkSourceOfCounters), ElementsAre(1, 632));
    EXPECT_THAT(readList<uint32_t>(open.module, CFG_EcClkPolarityOfCounters), ElementsAre(1, 0));
}

// ---------------------------------------------------------------------------------------------
// Features

TEST(CounterFeatures, NameTheFunctionsThatStart)
{
    using Start = ErrorCode (DaqCtModule::*)(uint32_t, uint32_t);
    const std::pair<CounterCapability, Start> starts[] = {
        {CapEventCounter, &DaqCtModule::EcStart}, {CapOneShot, &DaqCtModule::OsStart},
        {CapTimerPulse, &DaqCtModule::TmrStart},  {CapFreqMeter, &DaqCtModule::FmStart},
        {CapPwMeter, &DaqCtModule::PiStart},      {CapPwModulator, &DaqCtModule::PoStart},
    };
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        SCOPED_TRACE(open.card.product.name);
        EXPECT_THAT(feature<uint32_t>(open.card, CFG_FeatureChannelNumberMax),
                    ElementsAre(open.counters.count() - 1));
        for (uint32_t counter = 0; counter < open.counters.count(); counter++) {
            for (const auto& [function, start] : starts) {
                const bool offered = offers(open.card, counter, function);
                EXPECT_EQ((open.module.*start)(counter, 1), offered ? Success : ErrorFuncNotSpted);
                EXPECT_EQ(open.counters.function(counter), offered ? function : CapNone);
                EXPECT_EQ(open.device->Reset(0), Success);
            }
        }
    }
}

// Those among some likely values that a counter takes.
std::set<uint32_t> acceptedValues(OpenCounters& open, PropertyId id, uint32_t counter)
{
    std::set<uint32_t> accepted;
    Words values = readList<uint32_t>(open.module, id);
    for (uint32_t value = 0; value < 700; value = value == 25 ? 630 : value + 1) {
        values[counter] = value;
        if (open.write(id, values) == Success) {
            accepted.insert(value);
        }
    }
    return accepted;
}

TEST(CounterFeatures, ListTheValuesThatAreTaken)
{
    const struct {
        PropertyId setting;
        PropertyId feature;
        bool ofEachCounter = false;
    } lists[] = {
        {CFG_EcClkPolarityOfCounters, CFG_FeatureEcClkPolarities},
        {CFG_EcGatePolarityOfCounters, CFG_FeatureEcGatePolarities},
        {CFG_EcClkSourceOfCounters, CFG_FeatureEcClkSourceOfCounter0, true},
        {CFG_OsClkSourceOfCounters, CFG_FeatureOsClkSourceOfCounter0, true},
        {CFG_OsGateSourceOfCounters, CFG_FeatureOsGateSourceOfCounter0, true},
        {CFG_OsClkPolarityOfCounters, CFG_FeatureOsClkPolarities},
        {CFG_OsGatePolarityOfCounters, CFG_FeatureOsGatePolarities},
        {CFG_OsOutSignalOfCounters, CFG_FeatureOsOutSignals},
        {CFG_TmrOutSignalOfCounters, CFG_FeatureTmrOutSignals},
        {CFG_FmMethodOfCounters, CFG_FeatureFmMethods},
        {CFG_PoGatePolarityOfCounters, CFG_FeaturePoGatePolarities},
        {CFG_PoOutSignalOfCounters, CFG_FeaturePoOutSignals},
        {CFG_PoTriggerSourceOfCounters, CFG_FeaturePoTriggerSourcesOfCounter0, true},
        {CFG_PoTriggerActionOfCounters, CFG_FeaturePoTriggerActions},
        {CFG_UdCountingTypeOfCounters, CFG_FeatureUdCountingTypes},
        {CFG_SamplingClockSources, CFG_FeatureEcSampleClkSourceOfCounter0},
    };
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        for (const auto& list : lists) {
            if (askForSize(open.module, list.setting) != Success) {
                continue;
            }
            // On the RV-302 the timer's setting is tested for counter 1 only, the others for counter 0.
            const uint32_t first = list.setting == CFG_TmrOutSignalOfCounters ? open.counters.count() - 1 : 0;
            for (uint32_t counter = first; counter < (list.ofEachCounter ? open.counters.count() : first + 1);
                 counter++) {
                const Words listed =
                    feature<uint32_t>(open.card, list.feature + (list.ofEachCounter ? int32_t(counter) : 0));
                EXPECT_EQ(acceptedValues(open, list.setting, counter), std::set(listed.begin(), listed.end()))
                    << open.card.product.name << ", property " << list.setting << ", counter " << counter;
            }
        }
    }
}

TEST(CounterFeatures, GiveTheCountsThatAreTaken)
{
    const std::pair<PropertyId, PropertyId> ranges[] = {
        {CFG_OsDelayCountOfCounters, CFG_FeatureOsDelayCountRange},
        {CFG_PoOutCountOfCounters, CFG_FeaturePoOutCountRange},
    };
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        for (const auto& [id, range] : ranges) {
            SCOPED_TRACE(open.card.product.name + (", property " + std::to_string(id)));
            const std::vector<MathInterval> limits = feature<MathInterval>(open.card, range);
            ASSERT_EQ(askForSize(open.module, id) == Success, !limits.empty());
            for (const MathInterval& limit : limits) {
                EXPECT_EQ(open.write(id, Words(8, 0)) == Success, limit.Min == 0);
                EXPECT_EQ(open.write(id, Words(8, uint32_t(limit.Min))), Success);
                EXPECT_EQ(open.write(id, Words(8, uint32_t(limit.Max))), Success);
            }
        }
    }
}

TEST(CounterFeatures, GiveTheLimitsThatAreApplied)
{
    const std::pair<PropertyId, PropertyId> ranges[] = {
        {kFilter, CFG_FeatureNoiseFilterBlockTimeRange},
        {kTimer, CFG_FeatureTmrFrequencyRange},
        {kHigh, CFG_FeaturePoHiPeriodRange},
        {kLow, CFG_FeaturePoLoPeriodRange},
        {CFG_CcpHiPeriodOfCounters, CFG_FeatureCcpHiPeriodRange},
        {CFG_CcpLoPeriodOfCounters, CFG_FeatureCcpLoPeriodRange},
        {CFG_PoTriggerDelayCountOfCounters, CFG_FeaturePoTriggerDelayCountRange},
    };
    for (uint32_t product : productsWith<sim::Counters>()) {
        OpenCounters open(product);
        for (const auto& [id, range] : ranges) {
            SCOPED_TRACE(open.card.product.name + (", property " + std::to_string(id)));
            const std::vector<MathInterval> limits = feature<MathInterval>(open.card, range);
            ASSERT_EQ(askForSize(open.module, id) == Success, !limits.empty());
            for (const MathInterval& limit : limits) {
                const double lowest = limit.Min;
                const double highest = limit.Max;
                const double cases[][2] = {
                    {lowest, 0}, {lowest, -1}, {lowest, NAN}, {highest, 1e300}, {highest, INFINITY}};
                for (const auto& [end, beyond] : cases) {
                    EXPECT_EQ(open.write(id, Reals(8, end)), Success);
                    const Words codes = open.sent(IOCTL_CT_SET_CFG);
                    EXPECT_EQ(open.write(id, readList<double>(open.module, id)), Success); // as it is
                    EXPECT_FALSE(ZelFailed(open.write(id, Reals(8, beyond))));
                    EXPECT_EQ(open.sent(IOCTL_CT_SET_CFG), codes) << beyond;
                }
            }
        }
    }
}

} // namespace
