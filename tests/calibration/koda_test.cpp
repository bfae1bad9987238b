// The calibration of the modules in a chassis, and of the sensors at a bridge module.
#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/koda_calibration.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/machine_fault.h"
#include "tests/support/properties.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Koda : OpenCalibration {
    using OpenCalibration::OpenCalibration;

    DaqAiModule& inputs() { return *m_device->module<DaqAiModule>(); }

    void apply(uint32_t channel, double value)
    {
        m_card.module<sim::AnalogInput>()->connect(channel, sim::constant(value));
    }

    double read(uint32_t channel)
    {
        double value = 0;
        EXPECT_EQ(inputs().ReadSamples(channel, 1, nullptr, &value), Success);
        return value;
    }

    Shown run(uint32_t section)
    {
        EXPECT_EQ(startRun(section), Success);
        m_module.section_BatchTerminate(section);
        return shown(subjects(section)[0]);
    }

    // The numbers of those that the controller has got
    Ids commands()
    {
        Ids numbers;
        for (const sim::Request& request : m_card.requests(IOCTL_DEV_DBG_USB_OUT)) {
            if (request.get<uint8_t>(0) == 3) {
                numbers.push_back(request.get<uint32_t>(4));
            }
        }
        return numbers;
    }
};

TEST(KodaCalibration, ShowsTheCodesOfAllRangesAndReadsThemOnce)
{
    Koda open(ProductKODA214);
    open.solutions();
    EXPECT_THAT(open.commands(), ElementsAre(0xFF, 0xFF));
    open.m_card.forgetRequests();
    open.solutions();
    const sim::AnalogInput& inputs = *open.m_card.module<sim::AnalogInput>();
    EXPECT_EQ(open.shown(0x0201),
              (Shown{CaliStateIdle, 0, {inputs.codesOf(2, inputs.model().ranges[0]).low}}));
    EXPECT_EQ(open.shown(0x6305),
              (Shown{CaliStateIdle, 0, {inputs.codesOf(3, inputs.model().ranges[6]).high}}));
    EXPECT_EQ(open.shown(0x7001), (Shown{CaliStateIdle, 0, {0}}));
    EXPECT_THAT(open.m_card.requests(IOCTL_AI_SET_CH), IsEmpty());
    EXPECT_EQ(open.startRun(0x7001), ErrorParamNotSpted);
}

TEST(KodaCalibration, ReadsItsCodesWhenAnAcquisitionIsOver)
{
    Koda open(ProductKODA238);
    uint32_t count = 1024;
    void* buffer = nullptr;
    ASSERT_EQ(open.inputs().BfdAiPrepare(count, buffer), Success);
    ASSERT_EQ(open.inputs().BfdAiStart(), Success);
    open.solutions();
    EXPECT_EQ(open.shown(0x1105), (Shown{CaliStateIdle, 0, {0}}));
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), ErrorFuncBusy);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 1), ErrorFuncBusy);
    EXPECT_THAT(open.m_card.requests(IOCTL_AI_SET_CH), IsEmpty());
    ASSERT_EQ(open.inputs().BfdAiStop(), Success);
    EXPECT_GT(open.shown(0x1105).codes.at(0), 0xF000u);
}

TEST(KodaCalibration, MakesACodeWhenItsRunIsTerminatedAndKeepsItWhenSaved)
{
    Koda open(ProductKODA238);
    const uint32_t factory = open.shown(0x301).codes.at(0);
    open.apply(3, 0.25);
    const Shown result = open.run(0x301);
    EXPECT_EQ(result.state, CaliStateSucceeded);
    EXPECT_NEAR(result.value, 0.25, 1e-3);
    EXPECT_THAT(result.codes, ElementsAre(0));
    EXPECT_EQ(open.shown(0x301).state, CaliStateIdle);
    EXPECT_NEAR(open.read(3), 0, 1e-3);

    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 1), Success);
    EXPECT_THAT(open.shown(0x301).codes, ElementsAre(factory));
    EXPECT_NEAR(open.read(3), 0.25, 1e-3);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
    EXPECT_GT(open.shown(0x301).codes.at(0), factory);
    EXPECT_NEAR(open.read(3), 0, 1e-3);
}

TEST(KodaCalibration, HasLoadedCodesInForceOrFails)
{
    const std::pair<uint32_t, double> cases[] = {
        {ProductKODA214, 0.005}, {ProductKODA226, 50},   {ProductKODA238, 0.05},
        {ProductKODA253, 0.05},  {ProductKODA268, 0.02},
    };
    for (const auto& [product, signal] : cases) {
        SCOPED_TRACE(product);
        Koda open(product);
        open.apply(0, signal);
        const double right = open.read(0);
        MachineFault::sweep([&](MachineFault& fault) {
            EXPECT_EQ(open.run(1).state, CaliStateSucceeded);
            EXPECT_NE(open.read(0), right);
            fault.arm();
            ErrorCode result = open.m_module.solution_AdjCodesLoad(1);
            fault.disarm();
            if (result != Success) {
                result = open.m_module.solution_AdjCodesLoad(1);
            }
            EXPECT_EQ(result, Success);
            EXPECT_EQ(open.read(0), right) << fault.description();
        });
    }
}

// The module loses one request, or all from one on. Its firmware cannot be given the former codes back, so
// those of a run that was broken off are kept from a save until a load.
class KodaFault : public testing::TestWithParam<bool> {};

TEST_P(KodaFault, SavesNoCodesOfARunThatWasBrokenOff)
{
    const bool goesSilent = GetParam();
    for (const uint32_t product :
         {ProductKODA214, ProductKODA226, ProductKODA238, ProductKODA253, ProductKODA268}) {
        SCOPED_TRACE(product);
        Koda open(product);
        open.m_hardware.setErrors({.inputs = {.offset = 0.01}});
        open.apply(0, 0);
        EXPECT_EQ(open.run(1).state, CaliStateSucceeded);
        const size_t allCodes = open.m_hardware.changedTrims().size();
        uint32_t refusals = 0;
        MachineFault::sweep(
            [&](MachineFault& fault) {
                EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 1), Success);
                HeldWorker worker(open.m_kernel, 0);
                ASSERT_EQ(open.startRun(1), Success);
                worker.waitUntilHeld();
                fault.arm(goesSilent);
                worker.release();
                open.m_module.section_BatchTerminate(1);
                fault.disarm();
                const bool succeeded = open.shown(open.subjects(1)[0]).state == CaliStateSucceeded;
                if (open.m_module.solution_AdjCodesSave(1) != Success) {
                    refusals++;
                    EXPECT_FALSE(succeeded);
                    EXPECT_EQ(open.m_module.section_BatchStart(1), ErrorFuncBusy);
                }
                EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
                const size_t saved = open.m_hardware.changedTrims().size();
                EXPECT_TRUE(saved == allCodes || (saved == 0 && !succeeded)) << fault.description();
                EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
            },
            30);
        EXPECT_EQ(refusals != 0, goesSilent && product != ProductKODA268); // whose codes are written to it
    }
}

INSTANTIATE_TEST_SUITE_P(, KodaFault, testing::Bool());

TEST(KodaCalibration, LeavesNoCodesOfABrokenRunToTheNextProgram)
{
    Koda open(ProductKODA238);
    open.m_device.reset();
    open.m_hardware.setErrors({.inputs = {.offset = 0.01}});
    open.apply(0, 0);
    uint32_t refusals = 0;
    MachineFault::sweep(
        [&](MachineFault& fault) {
            std::optional<OpenDevice> device(std::in_place, open.m_card);
            DaqCaliModule& module = *device->module<DaqCaliModule>();
            HeldWorker worker(open.m_kernel, 0);
            ASSERT_EQ(module.section_BatchStart(1), Success);
            worker.waitUntilHeld();
            fault.arm(true);
            worker.release();
            module.section_BatchTerminate(1);
            fault.disarm();
            const bool isRefused = module.solution_AdjCodesSave(1) != Success;
            device.reset();
            if (isRefused) {
                refusals++;
                EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty()) << fault.description();
            }
        },
        30);
    EXPECT_NE(refusals, 0u);
}

TEST(KodaCalibration, MakesNoGainCodeWithoutItsSignal)
{
    for (const uint32_t product : {ProductKODA214, ProductKODA226, ProductKODA238, ProductKODA253}) {
        Koda open(product);
        open.solutions();
        open.apply(0, 0);
        EXPECT_EQ(open.run(0x005).state, CaliStateFailed) << product;
        EXPECT_THAT(open.commands(), testing::Each(0xFF));
        EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
    }
}

TEST(KodaCalibration, MakesNoCodeWhenTheDeviceCloses)
{
    for (const uint32_t product : {ProductKODA214, ProductKODA226, ProductKODA238, ProductKODA253}) {
        Koda open(product);
        HeldWorker worker(open.m_kernel, 0);
        ASSERT_EQ(open.startRun(0x1105), Success);
        worker.waitUntilHeld();
        EXPECT_FALSE(open.m_hardware.atRest());
        worker.release();
        open.m_device.reset();
        EXPECT_THAT(open.commands(), IsEmpty());
        EXPECT_TRUE(open.m_hardware.atRest());
    }
}

TEST(KodaCalibration, CalibratesAllThermometersThatAreWiredAlike)
{
    Koda open(ProductKODA226);
    open.m_hardware.setErrors({.inputs = {.offset = 0.002, .gain = -0.01}});
    const auto applyToAll = [&](double ohms) {
        for (uint32_t channel = 0; channel < 8; channel++) {
            open.apply(channel, ohms);
        }
    };
    const double hundredDegrees = 138.5055;
    applyToAll(hundredDegrees);
    EXPECT_GT(fabs(open.read(7) - 100), 0.5);

    applyToAll(0);
    EXPECT_EQ(open.run(0x2201).state, CaliStateSucceeded);
    std::set<uint32_t> gains;
    for (const auto& [trim, code] : open.m_hardware.changedTrims()) {
        gains.insert(trim.bank);
    }
    EXPECT_THAT(gains, ElementsAre(0, 2, 4, 6));
    EXPECT_EQ(open.commands().size(), 33u);

    applyToAll(390);
    open.m_card.forgetRequests();
    EXPECT_EQ(open.run(0x0205).state, CaliStateSucceeded);
    EXPECT_THAT(open.commands(), ElementsAre(5, 1, 3, 5, 7, 9, 11, 13, 15));
    applyToAll(hundredDegrees);
    EXPECT_NEAR(open.read(7), 100, 0.05);
}

TEST(KodaCalibration, StartsOnlyTheSectionThatWasPrepared)
{
    Koda open(ProductKODA253);
    EXPECT_EQ(open.m_module.section_BatchStart(0x1101), ErrorFuncNotInited);
    EXPECT_EQ(open.m_module.section_Prepare(0x5101), ErrorParamNotSpted);
    EXPECT_EQ(open.m_module.section_Prepare(0x1105), Success);
    open.apply(1, 9.1); // so that the code differs from that of the factory
    EXPECT_EQ(open.m_module.section_BatchStart(0x1101), ErrorFuncNotInited);
    EXPECT_EQ(open.m_module.section_BatchStart(0x1105), Success);
    EXPECT_EQ(open.m_module.section_Prepare(0x1101), ErrorFuncBusy);
    open.m_module.section_BatchTerminate(0x1105);
    ASSERT_EQ(open.m_hardware.changedTrims().size(), 1u);
    EXPECT_EQ(open.m_hardware.changedTrims().begin()->first, (sim::Calibration::Trim{3, 9}));

    EXPECT_EQ(open.m_module.section_Prepare(0x1101), Success);
    EXPECT_FALSE(open.m_hardware.atRest());
    open.m_device.reset();
    EXPECT_TRUE(open.m_hardware.atRest());
}

TEST(KodaCalibration, LetsNoClockedWorkStartOncePrepared)
{
    Koda open(ProductKODA253);
    uint32_t count = 1024;
    void* buffer = nullptr;
    ASSERT_EQ(open.inputs().BfdAiPrepare(count, buffer), Success);
    ASSERT_EQ(open.m_module.section_Prepare(0x3101), Success);
    EXPECT_EQ(open.inputs().BfdAiStart(), ErrorFuncBusy);
    open.m_module.section_BatchTerminate(0x3101);
    EXPECT_EQ(open.inputs().BfdAiStart(), Success);
    EXPECT_EQ(open.m_module.section_Prepare(0x3101), ErrorFuncBusy);
    ASSERT_EQ(open.inputs().BfdAiStop(), Success);

    open.m_card.refuse(IOCTL_DEV_DBG_USB_OUT);
    EXPECT_EQ(open.m_module.section_Prepare(0x3101), ErrorDeviceIoTimeOut);
    EXPECT_EQ(open.inputs().BfdAiStart(), Success);
}

TEST(KodaCalibration, MakesTheCodeOfItsSectionWhateverTheProgramSetsMeanwhile)
{
    Koda open(ProductKODA253);
    HeldWorker worker(open.m_kernel, 0);
    ASSERT_EQ(open.startRun(0x3101), Success);
    worker.waitUntilHeld();
    std::array<ValueRange, 8> ranges;
    ranges.fill(V_Neg5To5);
    ASSERT_EQ(writeProperty(open.inputs(), CFG_VrgTypeOfChannels, ranges), Success);
    open.apply(1, 0.1);
    worker.release();
    open.m_module.section_BatchTerminate(0x3101);
    ASSERT_EQ(open.m_hardware.changedTrims().size(), 1u);
    EXPECT_EQ(open.m_hardware.changedTrims().begin()->first, (sim::Calibration::Trim{2, 11}));
    EXPECT_TRUE(open.m_hardware.atRest());
}

TEST(KodaCalibration, ScalesOutputsByTheCodesThatWereLoaded)
{
    Koda open(ProductKODA249);
    const auto codeOfZero = [&] {
        double zero = 0;
        open.m_device->module<DaqAoModule>()->WriteSamples(0, 1, nullptr, &zero);
        return open.m_card.module<sim::AnalogOutput>()->code(0);
    };
    std::array<ValueRange, 4> ranges;
    ranges.fill(V_Neg10To10);
    ASSERT_EQ(writeProperty(*open.m_device->module<DaqAoModule>(), CFG_VrgTypeOfChannels, ranges), Success);
    const uint32_t saved = codeOfZero();
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(6), Success);
    ASSERT_EQ(open.setCode(6, 0x8123), Success);
    ASSERT_EQ(open.m_module.subject_ManualAdjStop(6), Success);
    EXPECT_NEAR(codeOfZero(), 0x8123, 1);
    ASSERT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
    EXPECT_EQ(codeOfZero(), saved);
}

TEST(KodaCalibration, GivesACodeToTheOutputThatWasStarted)
{
    Koda open(ProductKODA249);
    EXPECT_EQ(open.m_module.subject_ManualAdjStart(48), ErrorParamOutOfRange);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(17), Success);
    EXPECT_NEAR(open.m_card.module<sim::AnalogOutput>()->value(1), 4.5, 5e-4);
    uint32_t code = 0xF000;
    EXPECT_EQ(open.m_module.subject_ManualAdjSetCode(30, 0, &code), Success);
    EXPECT_EQ(open.m_hardware.changedTrims(), (sim::Calibration::Trims{{{3, 2}, 0xF000}}));
    EXPECT_EQ(open.m_card.module<sim::AnalogOutput>()->code(1), 0xF000u);
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(30), Success);
    EXPECT_EQ(open.shown(17), (Shown{CaliStateIdle, 0, {0xF000}}));
}

TEST(KodaCalibration, KeepsProgramsFromTheOutputThatIsAdjusted)
{
    Koda open(ProductKODA249);
    DaqAoModule& outputs = *open.m_device->module<DaqAoModule>();
    const sim::AnalogOutput& terminals = *open.m_card.module<sim::AnalogOutput>();
    std::array<ValueRange, 4> ranges;
    ranges.fill(V_Neg10To10);
    ASSERT_EQ(writeProperty(outputs, CFG_VrgTypeOfChannels, ranges), Success);
    double volts[] = {1, 0, 0, 1};
    ASSERT_EQ(outputs.WriteSamples(0, 4, nullptr, volts), Success);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(12), Success); // output 1 in 0 to 5 V
    for (const auto& [start, count, answer] :
         {std::tuple(0u, 2u, ErrorFuncBusy), {1, 1, ErrorFuncBusy}, {3, 3, ErrorFuncBusy}, {2, 3, Success}}) {
        EXPECT_EQ(outputs.WriteSamples(start, count, nullptr, volts), answer) << start;
    }
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), ErrorFuncBusy);
    ASSERT_EQ(open.m_module.subject_ManualAdjStop(12), Success);
    EXPECT_NEAR(terminals.value(1), 0, 1e-3);
    EXPECT_NEAR(terminals.value(2), 1, 1e-3);
    EXPECT_EQ(outputs.WriteSamples(1, 1, nullptr, volts), Success);
    EXPECT_NEAR(terminals.value(1), 1, 1e-3);

    void* buffer = nullptr;
    ASSERT_EQ(outputs.BfdAoPrepare(4096, buffer), Success);
    ASSERT_EQ(outputs.BfdAoRun(), Success);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), ErrorFuncBusy);
}

// ---------------------------------------------------------------------------------------------
// KODA-268

ErrorCode describe(DaqAiModule& inputs, const std::wstring& sensor)
{
    std::wstring text = sensor + sensor + sensor + sensor;
    uint32_t size = uint32_t((text.size() + 1) * sizeof(wchar_t));
    return inputs.PropAccess(CFG_SensorDescriptionOfChannels, size, text.data(), 0);
}

const std::wstring kGauge = L"{type:4;vex:5;min:-0.002;max:0.002;res:350;gf:2;method:0;sensor:0}";

TEST(BridgeCalibration, ShowsTheCodesOfBothExcitationsAndMakesNoneWithoutItsSignal)
{
    Koda open(ProductKODA268);
    ASSERT_EQ(describe(open.inputs(), kGauge), Success);
    open.apply(1, -0.0005);
    const double before = open.read(1);
    const sim::AnalogInput& inputs = *open.m_card.module<sim::AnalogInput>();
    const uint32_t code = inputs.codesOf(5, inputs.model().ranges[0]).high;
    EXPECT_THAT(open.shown(0x10701).codes, ElementsAre(code));
    EXPECT_THAT(open.shown(0x10401).codes, ElementsAre(inputs.codesOf(1, inputs.model().ranges[0]).low));
    const Shown result = open.run(0x701);
    EXPECT_EQ(result.state, CaliStateFailed);
    EXPECT_THAT(result.codes, ElementsAre(code));
    EXPECT_EQ(open.read(1), before);
    open.apply(1, 0.1);
    EXPECT_EQ(open.run(0x401).state, CaliStateFailed);
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
}

TEST(BridgeCalibration, MakesAChannelRightForEachExcitation)
{
    Koda open(ProductKODA268);
    open.m_hardware.setErrors({.inputs = {.offset = 0.002, .gain = -0.01}});
    const auto deviation = [&](const std::wstring& volts) {
        describe(open.inputs(), L"{type:2;vex:" + volts + L";min:-0.9;max:0.9;res:350;scale:1,0;sensor:1}");
        double worst = 0;
        for (const double output : {-0.7, 0.0, 0.7}) {
            open.apply(1, output);
            worst = std::max(worst, fabs(open.read(1) - output));
        }
        return worst;
    };
    const auto calibrate = [&](uint32_t offsetSection, double gainVolts) {
        open.apply(1, 0);
        EXPECT_EQ(open.run(offsetSection).state, CaliStateSucceeded);
        open.apply(1, 0.8);
        const Shown gain = open.run(offsetSection | 0x100);
        EXPECT_EQ(gain.state, CaliStateSucceeded);
        EXPECT_NEAR(gain.value, gainVolts, 0.1);
    };
    EXPECT_GT(deviation(L"5"), 0.005);
    calibrate(0x601, 2);
    EXPECT_GT(deviation(L"5"), 0.005);
    calibrate(0x401, 4);
    EXPECT_NEAR(open.read(1), 0.8, 1e-6); // without a new description
    EXPECT_LT(deviation(L"5"), 1e-6);
    EXPECT_LT(deviation(L"2.5"), 1e-6);

    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
    EXPECT_GT(fabs(open.read(1) - 0.7), 0.001);
}

TEST(SensorCalibration, LetsTheRestingSensorReadZero)
{
    const struct {
        std::wstring sensor;
        uint32_t connection;
        double perOutput; // what the sensor reads for the output of its bridge
    } cases[] = {
        {kGauge, 3, -2},
        {L"{type:3;vex:2.5;min:-0.002;max:0.002;res:120;gf:2;method:4;sensor:0}", 1, -1},
        {L"{type:2;vex:5;min:-5;max:5;res:1000;scale:1000,0.5;sensor:1}", 0, 1000},
    };
    for (const auto& [sensor, connection, perOutput] : cases) {
        for (const double atRest : {-0.0003, 0.0004}) {
            Koda open(ProductKODA268);
            const double tolerance = fabs(perOutput) * 5e-6;
            ASSERT_EQ(describe(open.inputs(), sensor), Success);
            open.apply(3, atRest);
            EXPECT_GT(fabs(open.read(3)), 10 * tolerance);
            EXPECT_EQ(open.inputs().RunSensorCalibration(-1, nullptr), Success);
            EXPECT_EQ(open.m_card.module<sim::BridgeCalibration>()->connection(3), connection);
            EXPECT_NEAR(open.read(3), 0, tolerance / 100);

            // The module keeps it for the next program.
            open.m_device.emplace(open.m_card);
            ASSERT_EQ(describe(open.inputs(), sensor), Success);
            open.apply(3, atRest + 0.0002);
            EXPECT_NEAR(open.read(3), 0.0002 * perOutput, tolerance);
        }
    }
}

// A gain that is stored counts until the gauge is adjusted again.
TEST(SensorCalibration, BringsTheModulesOwnCalibrationToStrainGauges)
{
    Koda open(ProductKODA268);
    open.m_hardware.setErrors({.inputs = {.offset = 0.002, .gain = -0.01}});
    ASSERT_EQ(describe(open.inputs(), kGauge), Success);
    const auto deviation = [&] {
        open.apply(1, 0.0005);
        return fabs(open.read(1) / (-0.001 / 1.001) - 1); // a full bridge is not quite linear
    };
    const auto calibrate = [&] {
        for (const auto& [section, output] : {std::pair(0x401, 0.0), {0x501, 0.8}}) {
            open.apply(1, output);
            ASSERT_EQ(open.run(section).state, CaliStateSucceeded);
        }
    };
    EXPECT_GT(deviation(), 0.005);
    calibrate();
    EXPECT_LT(deviation(), 1e-4);
    open.apply(1, 0);
    ASSERT_EQ(open.inputs().RunSensorCalibration(1, nullptr), Success);
    EXPECT_LT(deviation(), 1e-4);
}

TEST(SensorCalibration, LeavesAnOverloadAtItsEndOfTheRange)
{
    const std::wstring force = L"{type:2;vex:5;min:-100;max:100;res:350;scale:1000,0;sensor:1}";
    for (const auto& [sensor, overload, end] : {std::tuple(force, 0.14, 100.0), {kGauge, 0.14, -0.002}}) {
        for (const double atRest : {-0.002, 0.002}) {
            Koda open(ProductKODA268);
            ASSERT_EQ(describe(open.inputs(), sensor), Success);
            open.apply(1, atRest);
            ASSERT_EQ(open.inputs().RunSensorCalibration(1, nullptr), Success);
            for (const int sign : {-1, 1}) {
                open.apply(1, sign * overload);
                EXPECT_EQ(open.read(1), sign * end);
            }
        }
    }
}

TEST(SensorCalibration, RefusesASensorThatIsNotThere)
{
    Koda open(ProductKODA268);
    ASSERT_EQ(describe(open.inputs(), kGauge), Success);
    for (const double brokenWire : {-2, 2}) {
        open.apply(1, brokenWire);
        EXPECT_EQ(open.inputs().RunSensorCalibration(1, nullptr), ErrorPropValueOutOfRange);
    }
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
}

TEST(SensorCalibration, NeedsADescribedSensorAndAFreeModule)
{
    EXPECT_EQ(Koda(ProductKODA268, ModeRead).inputs().RunSensorCalibration(0, nullptr),
              ErrorPrivilegeNotHeld);
    Koda open(ProductKODA268);
    EXPECT_EQ(open.inputs().RunSensorCalibration(0, nullptr), ErrorFuncNotInited);
    ASSERT_EQ(describe(open.inputs(), kGauge), Success);
    uint32_t count = 1024;
    void* buffer = nullptr;
    ASSERT_EQ(open.inputs().BfdAiPrepare(count, buffer), Success);
    ASSERT_EQ(open.inputs().BfdAiStart(), Success);
    EXPECT_EQ(open.inputs().RunSensorCalibration(0, nullptr), ErrorFuncBusy);
    ASSERT_EQ(open.inputs().BfdAiStop(), Success);
    {
        HeldWorker worker(open.m_kernel, 0);
        ASSERT_EQ(open.startRun(0x101), Success);
        worker.waitUntilHeld();
        EXPECT_EQ(open.inputs().RunSensorCalibration(0, nullptr), ErrorFuncBusy);
    }
    open.m_module.section_BatchTerminate(0x101);
    EXPECT_TRUE(open.m_hardware.atRest());
    open.m_hardware.hang();
    EXPECT_EQ(open.inputs().RunSensorCalibration(0, nullptr), ErrorFuncBusy);
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
}

TEST(SensorCalibration, SucceedsOnlyWhenEveryRequestDid)
{
    Koda open(ProductKODA268);
    ASSERT_EQ(describe(open.inputs(), kGauge), Success);
    MachineFault::sweep([&](MachineFault& fault) {
        fault.arm();
        const ErrorCode result = open.inputs().RunSensorCalibration(2, nullptr);
        EXPECT_EQ(result, fault.failed() == MachineFault::None ? Success : ErrorDeviceIoTimeOut);
    });
}

} // namespace
