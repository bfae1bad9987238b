// What the calibration of the cards does, by hand and in runs, and where their answers differ.
#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/properties.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Errors = sim::Calibration::Errors;

// As a person does it: turns the code by 1 until what `read` gives is within the subject's target range.
void turnIntoTarget(OpenCalibration& open, uint32_t id, const std::function<double()>& read)
{
    const std::wstring target = *open.text(&DaqCaliModule::subject_getTargetRange, id);
    const double low = std::stod(target);
    const double high = std::stod(target.substr(target.find(L'~') + 1));
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
    const uint32_t first = open.shown(id).codes.at(0);
    uint32_t code = first;
    for (double value;; code += value < low ? 1 : -1) {
        ASSERT_EQ(open.setCode(id, code), Success);
        value = read();
        if (value >= low && value <= high) {
            break;
        }
        ASSERT_LT(abs(int(code - first)), 128) << value;
    }
    EXPECT_NE(code, first);
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
}

void runToEnd(OpenCalibration& open, uint32_t section)
{
    ASSERT_EQ(open.startRun(section), Success);
    for (const uint32_t id : open.subjects(section)) {
        ASSERT_EQ(open.result(id).state, CaliStateSucceeded) << std::hex << id;
    }
}

// ---------------------------------------------------------------------------------------------
// By hand

TEST(ByHand, BringsReferencesIntoTheirTargets)
{
    const std::pair<ProductId, uint32_t> kCases[] = {
        {ProductKX648, 0x30101},  {ProductKX634, 0x40101},    {ProductNM527, 0x20101},
        {ProductKX606A, 0x20101}, {ProductKX693, 0x10101},    {ProductKL236, 0x10101},
        {ProductKL247B, 0x10101}, {ProductKL980UBE, 0x10101}, {ProductKL258BE, 0x10101},
    };
    for (const auto& [product, id] : kCases) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        open.m_hardware.setErrors({.reference = 3e-4});
        turnIntoTarget(open, id, [&] { return open.m_hardware.testPoints(); });
    }
}

TEST(ByHand, BringsOutputsIntoTheirTargetsAndLeavesThemAsTheyWere)
{
    // clang-format off
    const struct {
        ProductId product;
        uint32_t id; // of channel 1
        sim::ConverterError error;
    } kCases[] = {
        {ProductKL236,   0x11105,  {2e-3, 0}},
        {ProductKL247B,  0x21205,  {0, -3e-4}},
        {ProductKL258BE, 0x470102, {0, 2e-3}},
        {ProductKX679,   0xC0204,  {0, 2e-4}},
        {ProductKX655,   0xC4,     {1e-3, 0}},
    };
    // clang-format on
    for (const auto& [product, id, error] : kCases) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        const sim::AnalogOutput& terminals = *open.m_card.module<sim::AnalogOutput>();
        double volts = -2.5;
        ASSERT_EQ(open.m_device->module<DaqAoModule>()->WriteSamples(1, 1, nullptr, &volts), Success);
        open.m_hardware.setErrors({.outputs = error});
        turnIntoTarget(open, id, [&] { return terminals.value(1); });
        EXPECT_NEAR(terminals.value(1), volts, 0.05);
    }
}

TEST(ByHand, ShowsWhatAPciCardsInputReads)
{
    const std::tuple<ProductId, uint32_t, double> kCases[] = {
        {ProductKL236, 0x10104, 0}, {ProductKL247B, 0x10204, 4.9963}, {ProductKL980UBE, 0x20103, 4.99}};
    for (const auto& [product, id, volts] : kCases) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        setAll(*open.m_device->module<DaqAiModule>(), CFG_VrgTypeOfChannels, V_Neg1pt25To1pt25);
        open.m_card.module<sim::AnalogInput>()->connect(0, sim::constant(volts));
        open.m_hardware.setErrors({.inputs = {.offset = -4e-4}});
        turnIntoTarget(open, id, [&, id = id] { return open.shown(id).value; });
    }
}

TEST(ByHand, KeepsTheValueFreshOnTheFirstGeneration)
{
    OpenCalibration open(ProductKX679);
    const auto waitForValue = [&](uint32_t id, double value) {
        while (fabs(open.shown(id).value - value) > 0.1) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x40102), Success); // 0 V from inside, in +-10 V
    waitForValue(0x40102, 32768);
    EXPECT_EQ(open.setCode(0x40102, 228), Success);
    waitForValue(0x40102, 32776);
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x10101), Success); // any manual subject will do

    open.m_card.module<sim::AnalogInput>()->connect(0, sim::constant(1.25));
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x70202), Success); // from outside, in 0 to 2.5 V
    waitForValue(0x70202, 32768);
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(2), Success);
    open.m_module.section_BatchTerminate(0x101);
    EXPECT_EQ(open.shown(0x70202).state, CaliStateFailed);
    EXPECT_TRUE(open.m_hardware.atRest());
}

TEST(ByHand, TakesNoCodeForAnOutputThatIsNoLongerSetUpForIt)
{
    OpenCalibration open(ProductKL236);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x20005), Success);
    ASSERT_EQ(setAll(*open.m_device->module<DaqAoModule>(), CFG_VrgTypeOfChannels, V_Neg5To5), Success);
    EXPECT_EQ(open.setCode(0x20005, 5), ErrorFuncNotInited);
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x20005), Success);
}

// It was free when the driver looked, and busy when the code came.
TEST(ByHand, FailsWhenTheCardHasNotHeardOfTheCode)
{
    forEachCalibratedProduct([](uint32_t product) {
        if (sim::familyOf(product)->registerPages == 0) { // a USB module answers what it gets
            return;
        }
        OpenCalibration open(product);
        const uint32_t id = open.manualSubjects().back();
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
        open.m_hardware.ignoreCodes();
        EXPECT_EQ(open.setCode(id, 5), ErrorFuncBusy);
        EXPECT_EQ(open.shown(id).state, CaliStateFailed);
    });
}

TEST(ByHand, ClearsTheGainsOfAKx679OnlyWhileItsAmplifierIsMeasured)
{
    OpenCalibration open(ProductKX679);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x10102), Success);
    EXPECT_EQ(open.m_hardware.changedTrims().size(), 4u);
    EXPECT_EQ(open.setCode(0x10102, 7), Success);
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(2), Success);
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x10102), Success);
    const sim::Calibration::Trims adjusted = {{{1}, 7}};
    EXPECT_EQ(open.m_hardware.changedTrims(), adjusted);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(2), Success);
    EXPECT_EQ(open.m_hardware.changedTrims(), adjusted);
}

TEST(ByHand, SetsTheClockOfAKx621ForTheTimeOfItsCalibration)
{
    OpenCalibration open(ProductKX621L);
    const auto clock = [&] {
        return std::pair(open.m_card.registers.get<uint32_t>(0x194),
                         open.m_card.registers.get<uint32_t>(0x19C));
    };
    ASSERT_EQ(setAll(*open.m_device->module<DaqAiModule>(), CFG_SaiAutoConvertClockRate, 1000.0), Success);
    const auto programs = clock();
    EXPECT_EQ(open.shown(0x20101), (Shown{CaliStateIdle, -1024, {100'000}}));

    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x20101), Success);
    EXPECT_EQ(open.setCode(0x20101, 0), ErrorParamOutOfRange);
    EXPECT_EQ(open.setCode(0x20101, 100), Success);
    EXPECT_EQ(open.shown(0x20101), (Shown{CaliStateRunning, -1024, {100}}));
    EXPECT_EQ(clock(), std::pair(562'949'954u, 0x06000000u)); // 204,800 Hz
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x20101), Success);
    EXPECT_EQ(clock(), programs);
}

// ---------------------------------------------------------------------------------------------
// States and answers

TEST(States, BeginWithTheCodesOfTheCard)
{
    // clang-format off
    const struct {
        ProductId product;
        uint32_t id;
        Ids codes;
        double firstValue;
        double laterValue;
    } kCases[] = {
        {ProductKL236,  0x10202, {128, 128}, -1024,  0},
        {ProductNM527,  0x20101, {128},      -1024,  0},
        {ProductKX634,  0x20101, {128},      128,    128},
        {ProductKX621,  0x10301, {0x1000},   0x1000, 0x1000},
        {ProductKX693,  0x10101, {128},      128,    128},
        {ProductKX679,  0x10101, {128},      -1024,  -1024},
        {ProductKX679,  0x50201, {128},      0,      0},
        {ProductKX679,  0x999,   {1},        0,      0},
        {ProductKX655,  0x999,   {0},        0,      0},
    };
    // clang-format on
    for (const auto& [product, id, codes, firstValue, laterValue] : kCases) {
        const OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        EXPECT_EQ(open.shown(id), (Shown{CaliStateIdle, firstValue, codes}));
        EXPECT_EQ(open.shown(id), (Shown{CaliStateIdle, laterValue, codes}));
    }
}

TEST(States, ShowTheCodesOfEachRange)
{
    for (const ProductId product : {ProductKX634, ProductNM527, ProductKX606A}) {
        const OpenCalibration open(product);
        EXPECT_NE(open.shown(0x00201).codes, open.shown(0x20201).codes) << open.m_card.product.name;
    }
}

TEST(States, AreReadAgainWhenTheCardWasBusy)
{
    OpenCalibration open(ProductKL258BE);
    open.m_hardware.hang();
    EXPECT_EQ(open.shown(0x301), (Shown{CaliStateIdle, -1024, {0xFF, 0xFF}}));
    open.m_hardware.hang(false);
    EXPECT_THAT(open.shown(0x301).codes, ElementsAre(128, 128));
}

TEST(States, OfARefusedSectionAreReportedOnce)
{
    OpenCalibration open(ProductKX606A);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x10101), Success);
    EXPECT_EQ(open.startRun(0x201), ErrorFuncBusy);
    EXPECT_EQ(open.shown(0x201), (Shown{CaliStateFailed, 0, {0, 0}}));
    EXPECT_EQ(open.shown(0x201).state, CaliStateIdle);
}

TEST(Answers, DifferFromFamilyToFamily)
{
    using Call = ErrorCode (*)(DaqCaliModule&, uint32_t id);
    const Call run = [](DaqCaliModule& module, uint32_t id) { return module.section_BatchStart(id); };
    const Call start = [](DaqCaliModule& module, uint32_t id) { return module.subject_ManualAdjStart(id); };
    const Call stop = [](DaqCaliModule& module, uint32_t id) { return module.subject_ManualAdjStop(id); };
    const Call gold = [](DaqCaliModule& module, uint32_t id) {
        return module.solution_AdjCodesLoadFromGoldBackup(id, 0);
    };
    const Call setNoCodes = [](DaqCaliModule& module, uint32_t id) {
        uint32_t code = 1;
        module.subject_ManualAdjStart(id);
        return module.subject_ManualAdjSetCode(id, 0, &code);
    };
    // clang-format off
    const std::tuple<ProductId, Call, uint32_t, ErrorCode> kCases[] = {
        {ProductKX679,   run,        0x101,   Success},
        {ProductKX679,   run,        0x202,   ErrorFuncNotSpted},
        {ProductKX655,   run,        0x01,    ErrorFuncNotSpted},
        {ProductKX606A,  run,        0x101,   ErrorFuncNotSpted},
        {ProductKX679,   start,      0x50201, ErrorFuncNotSpted},
        {ProductNM527,   start,      0x50101, ErrorParamNotSpted},
        {ProductKX648,   start,      0x101,   ErrorFuncNotSpted},
        {ProductKX648,   stop,       0x10101, ErrorFuncNotInited},
        {ProductKX655,   stop,       0x22,    Success},
        {ProductKL236,   setNoCodes, 0x10101, ErrorFuncNotSpted},
        {ProductKL258BE, setNoCodes, 0x10101, ErrorBufferIsNull},
        {ProductKX679,   setNoCodes, 0x10101, Success},
        {ProductKX621,   gold,       1,       ErrorFuncNotSpted},
        {ProductKX679,   gold,       1,       ErrorFuncNotSpted},
    };
    // clang-format on
    for (const auto& [product, call, id, answer] : kCases) {
        const OpenCalibration open(product);
        EXPECT_EQ(call(open.m_module, id), answer) << open.m_card.product.name << std::hex << " " << id;
    }
}

TEST(Answers, AreBusyForWhatWouldDisturbClockedOutput)
{
    const std::tuple<ProductId, uint32_t, uint32_t> kCases[] = {{ProductKX679, 0x201, 0x10204},
                                                                {ProductKX655, 0x13, 0x04},
                                                                {ProductKL247B, 0x102, 0x10005},
                                                                {ProductKL258BE, 0x301, 0x102}};
    for (const auto& [product, section, subject] : kCases) {
        const OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        DaqAoModule& outputs = *open.m_device->module<DaqAoModule>();
        uint32_t count = 4096;
        void* ring = nullptr;
        ASSERT_EQ(outputs.BfdAoPrepare(count, ring), Success);
        ASSERT_EQ(outputs.BfdAoRun(), Success);
        EXPECT_EQ(open.startRun(section), ErrorFuncBusy);
        EXPECT_EQ(open.m_module.subject_ManualAdjStart(subject), ErrorFuncBusy);
    }
}

// ---------------------------------------------------------------------------------------------
// Runs

TEST(Runs, ReportEachResultOnceWithItsCode)
{
    OpenCalibration open(ProductKX648);
    open.m_hardware.setErrors({.inputs = {.offset = 0.002, .gain = -0.01}});
    ASSERT_EQ(open.startRun(0x201), Success);
    while (open.m_module.solution_AdjCodesSave(1) == ErrorFuncBusy) {
        for (const uint32_t id : open.manualSubjects()) { // which would switch the source
            EXPECT_EQ(open.shown(id).state, CaliStateIdle);
        }
        std::this_thread::yield();
    }
    for (uint32_t index = 0; index < 8; index++) {
        const uint32_t code = open.m_card.block.get<uint32_t>(156 + 4 * index);
        EXPECT_NEAR(code, index % 2 == 0 ? 131'900 : 260'800, 400);
        EXPECT_EQ(open.shown(index << 16 | 0x201), (Shown{CaliStateSucceeded, 0, {code}}));
        EXPECT_EQ(open.shown(index << 16 | 0x201), (Shown{CaliStateIdle, 0, {code}}));
    }
    for (uint32_t channel = 0; channel < 32; channel++) {
        EXPECT_EQ(open.m_card.registers.get<uint32_t>(0x150 + 8 * channel) & 1, 1u) << "it converts again";
    }
}

TEST(Runs, KeepProgramsOffTheConverters)
{
    OpenCalibration open(ProductKL236);
    DaqAiModule& inputs = *open.m_device->module<DaqAiModule>();
    DaqAoModule& outputs = *open.m_device->module<DaqAoModule>();
    const OpenDevice reader(open.m_card, ModeRead); // would take the calibration's source for the signal
    const auto expectAnswers = [&](ErrorCode answer) {
        double volts = 1;
        EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(0, 1, nullptr, &volts), answer);
        uint32_t count = 1024;
        void* ring = nullptr;
        EXPECT_EQ(inputs.ReadSamples(0, 1, nullptr, &volts), answer);
        EXPECT_EQ(outputs.WriteSamples(0, 1, nullptr, &volts), answer);
        EXPECT_EQ(setAll(inputs, CFG_VrgTypeOfChannels, V_0To5), answer);
        EXPECT_EQ(setAll(outputs, CFG_VrgTypeOfChannels, V_0To5), answer);
        EXPECT_EQ(inputs.BfdAiPrepare(count, ring), answer);
        EXPECT_EQ(outputs.BfdAoPrepare(4096, ring), answer);
        EXPECT_EQ(inputs.BfdAiStart(), answer);
        EXPECT_EQ(outputs.BfdAoRun(), answer);
    };
    {
        HeldWorker worker(open.m_kernel, 0);
        ASSERT_EQ(open.startRun(0x003), Success);
        worker.waitUntilHeld();
        expectAnswers(ErrorFuncBusy);
    }
    EXPECT_EQ(open.result(0x10003).state, CaliStateSucceeded);
    expectAnswers(Success);
}

// Also those that nobody has read before
TEST(Runs, LeaveAllInputsToReaders)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        const auto* const inputs = open.m_card.module<sim::AnalogInput>();
        if (!inputs || open.automaticSections().empty()) {
            return;
        }
        const OpenDevice reader(open.m_card, ModeRead);
        const uint32_t section = open.automaticSections()[0];
        ASSERT_EQ(open.startRun(section), Success);
        open.m_module.section_BatchTerminate(section);
        std::vector<double> volts(inputs->channels());
        EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(0, uint32_t(volts.size()), nullptr, volts.data()),
                  Success);
    });
}

// Both cards clear gains for their first step, long before they find them.
TEST(Runs, ThatEndEarlyLeaveNoGainCleared)
{
    const std::tuple<ProductId, uint32_t, Errors> kCases[] = {
        {ProductKX621L, 0x301, {}},
        {ProductKX679, 0x201, {.amplifier = 9.5e-4}},
    };
    for (const auto& [product, section, errors] : kCases) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        open.m_hardware.setErrors(errors);
        ASSERT_EQ(open.startRun(section), Success);
        EXPECT_EQ(open.result(open.subjects(section)[0]).state, CaliStateSucceeded);
        open.m_module.section_BatchTerminate(section);
        for (const auto& [trim, code] : open.m_hardware.changedTrims()) {
            EXPECT_NE(code, 0u) << trim.number;
        }
    }
}

TEST(Runs, OfAKx655SearchTheOffsetAgainWhenTheGainHasUpsetIt)
{
    OpenCalibration open(ProductKX655);
    open.m_hardware.setErrors({.inputs = {2.4e-3, 7e-3}});
    open.m_kernel.onPause([&](uint32_t) {
        if (open.m_hardware.changedTrims().contains({4})) { // the gain is being searched
            open.m_hardware.setErrors({.inputs = {2.3e-3, 7e-3}});
        }
    });
    ASSERT_EQ(open.startRun(0x11), Success);
    open.result(0x11);
    EXPECT_EQ(open.result(0x111).state, CaliStateSucceeded);
    EXPECT_EQ(open.result(0x211).state, CaliStateSucceeded);
    EXPECT_THAT(open.shown(0x11).codes, ElementsAre(8)); // after 3 at first
    EXPECT_EQ(open.m_hardware.changedTrims().at({3}), 8u);
}

TEST(Runs, FailAndLeaveTheTrimsWhenNoCodeIsRight)
{
    // clang-format off
    const struct {
        ProductId product;
        uint32_t section;
        Errors errors;
    } kCases[] = {
        {ProductKL247B,  0x202, {.inputs = {1e-4, 0.01}}},
        {ProductKL258BE, 0x301, {.outputs = {0.01, 0}}},
        {ProductKX606A,  0x201, {.inputs = {0, 0.1}}},
        {ProductKX606A,  0x201, {.inputs = {0, -0.99}}},
    };
    // clang-format on
    for (const auto& [product, section, errors] : kCases) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        const Ids subjects = open.subjects(section);
        const Ids former = open.shown(subjects[0]).codes;
        open.m_hardware.setErrors(errors);
        ASSERT_EQ(open.startRun(section), Success);
        const Shown failed = open.result(subjects[0]);
        EXPECT_EQ(failed.state, CaliStateFailed);
        EXPECT_EQ(failed.codes, former) << "not one that was only tried";
        EXPECT_EQ(open.shown(subjects.back()).state, CaliStateIdle);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
        EXPECT_TRUE(open.m_hardware.atRest());
    }
}

TEST(Runs, GiveTheOutputsOfAKx693TheirRangesAndValuesBack)
{
    OpenCalibration open(ProductKX693L);
    DaqAoModule& outputs = *open.m_device->module<DaqAoModule>();
    ASSERT_EQ(setAll(outputs, CFG_VrgTypeOfChannels, mA_0To20), Success);
    double milliamperes = 7;
    ASSERT_EQ(outputs.WriteSamples(0, 1, nullptr, &milliamperes), Success);
    open.m_hardware.setErrors({.outputs = {.gain = -0.01}}); // more than its codes can make up for
    ASSERT_EQ(open.startRun(0x201), Success);
    EXPECT_EQ(open.result(0x00201).state, CaliStateSucceeded);
    EXPECT_EQ(open.result(0x10201).state, CaliStateFailed);
    EXPECT_NEAR(open.m_card.module<sim::AnalogOutput>()->value(0), 6.93, 0.001);
}

TEST(Runs, OfTheFirstGenerationAreSavedWhateverRangeTheyWereFor)
{
    OpenCalibration open(ProductKX655);
    open.m_hardware.setErrors({.outputs = {1.3e-3, 7.5e-3}});
    runToEnd(open, 0x23);
    const auto found = open.m_hardware.changedTrims();
    EXPECT_EQ(found.size(), 4u);
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(3), Success);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(3), Success);
    EXPECT_EQ(open.m_hardware.changedTrims(), found);
    EXPECT_THAT(open.shown(0x94).codes, ElementsAre(found.at({12})));
}

TEST(Storage, OfTheFirstGenerationTakesTheCodesThatAnotherProgramHasSet)
{
    OpenCalibration open(ProductKX655);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x94), Success);
    EXPECT_EQ(open.setCode(0x94, 5), Success);
    open.m_device.emplace(open.m_card, ModeWrite);
    DaqCaliModule& module = *open.m_device->module<DaqCaliModule>();
    EXPECT_EQ(module.solution_AdjCodesSave(1), Success);
    EXPECT_EQ(module.solution_AdjCodesLoad(1), Success);
    EXPECT_EQ(open.m_hardware.changedTrims(), (sim::Calibration::Trims{{{12}, 5}}));
}

// It would go by the scale of the codes that were discarded, and so would all readings after it.
TEST(Storage, LoadsNoCodesOfARangeBesideAnAcquisition)
{
    for (const ProductId product : {ProductKX648, ProductKX634, ProductNM527L, ProductKX606LA}) {
        OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        DaqAiModule& inputs = *open.m_device->module<DaqAiModule>();
        uint32_t count = 1024;
        void* ring = nullptr;
        ASSERT_EQ(inputs.BfdAiPrepare(count, ring), Success);
        ASSERT_EQ(inputs.BfdAiStart(), Success);
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), ErrorFuncBusy);
        EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 1), ErrorFuncBusy);
        ASSERT_EQ(inputs.BfdAiStop(), Success);
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
    }
}

TEST(Adjustments, FailWhenTheProgramsSettingsCannotBePutInForce)
{
    OpenCalibration open(ProductKX655);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x94), Success);
    open.m_card.refuse(IOCTL_AO_SET_CH);
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x94), ErrorDeviceIoTimeOut);
}

TEST(Runs, FailWhenTheProgramsSettingsCannotBePutInForce)
{
    OpenCalibration open(ProductKL236);
    open.m_card.refuse(IOCTL_AO_SET_CH);
    ASSERT_EQ(open.startRun(0x1303), Success);
    EXPECT_EQ(open.result(0x11303).state, CaliStateFailed);
    EXPECT_EQ(open.shown(0x1303).state, CaliStateFailed);
    EXPECT_TRUE(open.m_hardware.atRest());

    // The codes themselves are whole.
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
}

} // namespace
