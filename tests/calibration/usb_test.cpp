// What only USB modules do, or only one of them.
#include <math.h>

#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/machine_fault.h"
#include "tests/support/properties.h"

using testing::IsEmpty;

namespace {

struct UsbModule : OpenCalibration {
    using OpenCalibration::OpenCalibration;

    sim::AnalogInput& inputs() { return *m_card.module<sim::AnalogInput>(); }
    sim::AnalogOutput& outputs() { return *m_card.module<sim::AnalogOutput>(); }

    std::vector<DaqModule*> analogModules()
    {
        std::vector<DaqModule*> modules = {m_device->module<DaqAiModule>(), m_device->module<DaqAoModule>()};
        std::erase(modules, nullptr);
        return modules;
    }

    // The second range of its list, for all channels
    void chooseRanges()
    {
        for (DaqModule* module : analogModules()) {
            const int32_t range = readList<int32_t>(*module, CFG_FeatureVrgTypes).at(1);
            EXPECT_EQ(setAll(*module, CFG_VrgTypeOfChannels, range), Success);
        }
    }

    std::vector<std::vector<int32_t>> ranges()
    {
        std::vector<std::vector<int32_t>> all;
        for (DaqModule* module : analogModules()) {
            all.push_back(readList<int32_t>(*module, CFG_VrgTypeOfChannels));
        }
        return all;
    }

    void wireOutputToInput()
    {
        inputs().connect(0, [this](double) { return outputs().value(0); });
    }

    ErrorCode write(uint32_t channel, double volts)
    {
        return m_device->module<DaqAoModule>()->WriteSamples(channel, 1, nullptr, &volts);
    }
};

void forEachUsbModule(const std::function<void(uint32_t product)>& check)
{
    forEachCalibratedProduct([&](uint32_t product) {
        if (sim::familyOf(product)->registerPages == 0) {
            check(product);
        }
    });
}

TEST(UsbCalibration, GivesTheProgramItsRangesBack)
{
    forEachUsbModule([](uint32_t product) {
        UsbModule open(product);
        open.chooseRanges();
        const auto chosen = open.ranges();
        for (const uint32_t id : open.manualSubjects()) {
            open.shown(id);
            EXPECT_EQ(open.ranges(), chosen);
            EXPECT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
            EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
            EXPECT_EQ(open.ranges(), chosen);
        }
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
        EXPECT_EQ(open.ranges(), chosen);
    });
}

TEST(UsbCalibration, LeavesTheProgramItsScaleTables)
{
    forEachUsbModule([](uint32_t product) {
        UsbModule open(product);
        open.chooseRanges();
        MapFuncPiece own = {.Size = sizeof own, .Degree = 1, .UpperLimit = 1e10, .Coef = {7, 3}};
        const auto forBoth = [&](auto use) {
            if (auto* inputs = open.m_device->module<DaqAiModule>()) {
                use(*inputs);
            }
            if (auto* outputs = open.m_device->module<DaqAoModule>()) {
                use(*outputs);
            }
        };
        forBoth([&](auto& module) { ASSERT_EQ(module.SetScaleTable(0, sizeof own, &own), Success); });

        for (const uint32_t id : open.manualSubjects()) {
            open.shown(id);
            EXPECT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
            EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
        }
        if (const Ids sections = open.automaticSections(); !sections.empty()) {
            EXPECT_EQ(open.startRun(sections[0]), Success);
            open.m_module.section_BatchTerminate(sections[0]);
        }
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);

        forBoth([&](auto& module) {
            MapFuncPiece table = {};
            uint32_t size = sizeof table;
            EXPECT_EQ(module.GetScaleTable(0, size, &table), Success);
            EXPECT_EQ(table.Coef[0], 7);
        });
    });
}

TEST(UsbCalibration, DrivesOnlyTheOutputThatIsAdjustedAndGivesItBack)
{
    const std::pair<uint32_t, uint32_t> gainsOfOutput1[] = {
        {ProductRV318, 0x21301}, {ProductRV896, 0x21301}, {ProductKODA249, 19}};
    for (const auto& [product, id] : gainsOfOutput1) {
        SCOPED_TRACE(product);
        UsbModule open(product);
        open.chooseRanges();
        auto& outputs = *open.m_device->module<DaqAoModule>();
        void* buffer = nullptr;
        outputs.BfdAoPrepare(1000, buffer); // not all have a clock
        ASSERT_EQ(open.write(0, 1.25), Success);
        ASSERT_EQ(open.write(1, 2.5), Success);
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
        EXPECT_TRUE(ZelFailed(outputs.BfdAoRun()));
        EXPECT_NEAR(open.outputs().value(0), 1.25, 1e-3);
        EXPECT_GT(open.outputs().value(1), 8.9);
        EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
        EXPECT_NEAR(open.outputs().value(0), 1.25, 1e-3);
        EXPECT_NEAR(open.outputs().value(1), 2.5, 1e-3);

        // A code would be kept for the range that the program has chosen.
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
        open.chooseRanges();
        EXPECT_EQ(open.setCode(id, 7), ErrorFuncNotInited);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
    }
}

TEST(UsbCalibration, ShowsTheSavedCodesAfterAReplug)
{
    forEachUsbModule([](uint32_t product) {
        UsbModule open(product);
        if (open.manualSubjects().empty()) {
            return;
        }
        const uint32_t id = open.manualSubjects().back();
        const Ids saved = open.shown(id).codes;
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
        EXPECT_EQ(open.setCode(id, 7), Success);
        EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
        open.m_card.unplug();
        (*open.m_device)->OnDeviceStateChanged(kDeviceRemoved);
        open.m_card.replug();
        (*open.m_device)->OnDeviceStateChanged(kDevicePresent);
        EXPECT_EQ(open.shown(id).codes, saved);
    });
}

TEST(UsbCalibration, EndsWhenTheModuleIsUnplugged)
{
    forEachUsbModule([](uint32_t product) {
        for (const bool automatic : {false, true}) {
            UsbModule open(product);
            open.chooseRanges();
            const auto chosen = open.ranges();
            const Ids sections = open.sectionsThatAre(automatic);
            if (sections.empty()) {
                continue;
            }
            const uint32_t id = automatic ? open.subjects(sections.back())[0] : open.manualSubjects().back();
            HeldWorker worker(open.m_kernel, 0);
            ASSERT_EQ(automatic ? open.startRun(sections.back()) : open.m_module.subject_ManualAdjStart(id),
                      Success);
            if (automatic) {
                worker.waitUntilHeld();
            }
            open.m_card.unplug();
            EXPECT_EQ((*open.m_device)->OnDeviceStateChanged(kDeviceRemoved), Success);
            worker.release();
            EXPECT_EQ(open.result(id).state, CaliStateFailed);
            EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), ErrorDeviceIoTimeOut);

            open.m_card.replug();
            EXPECT_EQ((*open.m_device)->OnDeviceStateChanged(kDevicePresent), Success);
            EXPECT_EQ(open.ranges(), chosen);
            EXPECT_TRUE(open.m_hardware.atRest());
            const auto* outputs = open.m_card.module<sim::AnalogOutput>();
            for (uint32_t channel = 0; outputs && channel < outputs->channels(); channel++) {
                EXPECT_NEAR(outputs->value(channel), 0, 0.01) << "output " << channel;
            }
            EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
        }
    });
}

// Without an error, the codes that a whole measurement finds are those from the factory.
TEST(UsbCalibration, KeepsNoCodeOfARunThatHasLostARequest)
{
    const std::pair<uint32_t, uint32_t> runs[] = {{ProductRV862, 0x301}, {ProductRV318, 0x202}};
    for (const auto& [product, section] : runs) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        const sim::Calibration& hardware = *card.module<sim::Calibration>();
        card.module<sim::AnalogInput>()->connect(
            0, [&](double) { return card.module<sim::AnalogOutput>()->value(0); });
        const auto scene = [&, section = section](MachineFault& fault) {
            const OpenDevice device(card);
            const CalibrationUser user = {*device.module<DaqCaliModule>()};
            fault.arm();
            if (user.startRun(section) == Success) {
                user.result(user.subjects(section)[0]);
                user.m_module.section_BatchTerminate(section);
            }
            fault.disarm();
            card.forgetRequests();
            EXPECT_THAT(hardware.changedTrims(), IsEmpty()) << fault.description();
            EXPECT_TRUE(hardware.atRest()) << fault.description();
        };
        MachineFault::sweep(scene, 48);
    }
}

// ---------------------------------------------------------------------------------------------
// RV-862

TEST(Rv862Calibration, SetsItsConverterUpForARun)
{
    UsbModule open(ProductRV862);
    ASSERT_EQ(open.write(1, 2.5), Success);
    HeldWorker worker(open.m_kernel, 0);
    ASSERT_EQ(open.startRun(0x301), Success);
    worker.waitUntilHeld();
    // Command, target, and the first words of the data
    using Sent = std::array<uint32_t, 5>;
    std::vector<Sent> sent;
    for (const sim::Request& request : open.m_card.requests(IOCTL_DEV_DBG_USB_OUT)) {
        sent.push_back({request.get<uint8_t>(3), request.get<uint16_t>(4), request.get<uint32_t>(8),
                        request.get<uint32_t>(12), request.get<uint32_t>(16)});
    }
    sent.resize(13);
    // clang-format off
    EXPECT_EQ(sent, (std::vector<Sent>{
        {0x4A, 2, 0x2038},         {0x4A, 2, 0x6D63},      {0x4A, 2, 0x54F8},
        {0x28, 0x100, 0, 4, 0x33}, {0x28, 0x100, 0, 6, 0}, {0x28, 0x100, 0, 6, 0x80},
        {0x28, 0x100, 0, 1, 0},    {0x28, 0x100, 0, 6, 0}, {0x28, 0x100, 0, 6, 0x80},
        {0x2A, 0x200},
        {0x30, 0x200, 1, 0, 0},    {0x28, 0x200, 1, 16, 0xFF}, {0x30, 0x100, 0x300}}));
    // clang-format on
    worker.release();
    open.m_module.section_BatchTerminate(0x301);
    EXPECT_NEAR(open.outputs().value(0), 0, 1e-5);
    EXPECT_NEAR(open.outputs().value(1), 2.5, 1e-5);
}

TEST(Rv862Calibration, SwitchesOnlyTheOutputThatIsLookedAt)
{
    UsbModule open(ProductRV862);
    open.chooseRanges();
    open.shown(0x301);
    const sim::Request ranges = open.m_card.requests(IOCTL_DEV_DBG_USB_OUT).at(0);
    EXPECT_EQ(ranges.get<uint8_t>(12), 0);
    EXPECT_EQ(ranges.get<uint8_t>(16), 3);
}

TEST(Rv862Calibration, TellsWhatWentWrong)
{
    UsbModule open(ProductRV862);
    EXPECT_EQ(open.shown(0x110201), (Shown{CaliStateIdle, -1024, {0, 0x555555}}));
    open.m_card.refuse(IOCTL_DEV_DBG_USB_IN);
    EXPECT_EQ(open.shown(0x120201), (Shown{CaliStateIdle, -1024, {0xFFFFFFFF, 0xFFFFFFFF}}));
    EXPECT_EQ(open.m_module.subject_ManualAdjStart(0x10101), ErrorUndefined);
    open.m_card.refuse(IOCTL_DEV_DBG_USB_OUT);
    EXPECT_EQ(open.m_module.subject_ManualAdjStart(0x10101), ErrorDeviceIoTimeOut);
    EXPECT_EQ(open.startRun(0x201), ErrorDeviceCommunicationFailed);
    EXPECT_EQ(open.shown(0x201).state, CaliStateFailed);
}

TEST(Rv862Calibration, TrimsAReference)
{
    UsbModule open(ProductRV862);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x20101), Success);
    EXPECT_EQ(open.shown(0x20101), (Shown{CaliStateRunning, -1024, {0x80}}));
    EXPECT_DOUBLE_EQ(open.m_hardware.testPoints(), 1.998);
    EXPECT_EQ(open.setCode(0x20101, 0x8A), Success);
    EXPECT_EQ(open.shown(0x20101), (Shown{CaliStateRunning, 0, {0x8A}}));
    EXPECT_DOUBLE_EQ(open.m_hardware.testPoints(), 1.998 * 1.0001);
}

// ---------------------------------------------------------------------------------------------
// RV-302 and RV-318

TEST(Rv302Calibration, TakesCodesOnlyWhileTheOutputCarriesItsLevel)
{
    UsbModule open(ProductRV318);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x21201), Success);
    EXPECT_NEAR(open.outputs().value(1), 4.5, 5e-4);
    open.outputs().convert(1, 0); // by another process
    EXPECT_EQ(open.setCode(0x21201, 7), ErrorFuncNotInited);
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
}

TEST(Rv302Calibration, FailsWithoutItsWireAndKeepsTheCodes)
{
    UsbModule open(ProductRV318);
    ASSERT_EQ(open.startRun(0x202), Success);
    EXPECT_EQ(open.result(0x20202), (Shown{CaliStateFailed, 0, {0x80, 0x80, 0x80}}));
    EXPECT_EQ(open.shown(0x202), (Shown{CaliStateFailed, 0, {0}}));
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());

    open.wireOutputToInput();
    ASSERT_EQ(open.startRun(0x202), Success);
    EXPECT_EQ(open.result(0x20202), (Shown{CaliStateSucceeded, 0, {0x80, 0x80, 0x80}}));
    EXPECT_EQ(open.shown(0x202).state, CaliStateSucceeded);
}

TEST(Rv302Calibration, TakesNoOtherSignalForItsWire)
{
    for (const ProductId product : {ProductRV302, ProductRV318}) {
        UsbModule open(product);
        open.inputs().connect(0, [samples = 0](double) mutable { return 4 * sin(0.006 * samples++); });
        ASSERT_EQ(open.startRun(0x102), Success);
        EXPECT_EQ(open.result(0x10102).state, CaliStateFailed);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
    }
}

// ---------------------------------------------------------------------------------------------
// RV-874 and RV-896

TEST(Rv874Calibration, ShowsWhatTheChannelReadsWithEachCode)
{
    UsbModule open(ProductRV874);
    open.m_kernel.onPause([](uint32_t) { std::this_thread::sleep_for(std::chrono::microseconds(100)); });
    open.m_hardware.setErrors({.inputs = {.offset = 100.0 / 65536, .gain = -0.002}});
    EXPECT_EQ(open.shown(0x10501), (Shown{CaliStateIdle, -1024, {0x8000}}));
    EXPECT_EQ(open.shown(0x10501), (Shown{CaliStateIdle, 0, {0x8000}}));

    // The errors move code 16 up by 165.5, and code 65520 by 34.5. A step of a trim is half a code.
    const auto adjust = [&](uint32_t id, double volts, uint32_t code, double reading) {
        open.inputs().connect(5, sim::constant(volts));
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
        ASSERT_EQ(open.setCode(id, code), Success);
        while (fabs(open.shown(id).value - reading) > 1) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
        EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
    };
    adjust(0x10501, -9.995, 0x8000 - 331, 16);
    adjust(0x20501, 9.995, 0x8000 + 262, 65520);

    open.inputs().connect(5, sim::constant(2));
    double volts = 0;
    EXPECT_EQ(open.m_device->module<DaqAiModule>()->ReadSamples(5, 1, nullptr, &volts), Success);
    EXPECT_NEAR(volts, 2, 5e-4);
}

TEST(Rv896Calibration, ShowsSignedOffsetsAroundTheMiddleCode)
{
    UsbModule open(ProductRV896);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x12501), Success);
    EXPECT_EQ(open.setCode(0x12501, 0x8123), Success);
    EXPECT_EQ(open.m_hardware.changedTrims(), (sim::Calibration::Trims{{{4, 12}, 0x0123}}));
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x12501), Success);

    uint32_t waited = 0;
    open.m_kernel.onPause([&](uint32_t microseconds) { waited += microseconds; });
    open.m_hardware.hang();
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), ErrorFuncBusy);
    EXPECT_NEAR(waited, 500'000, 10'000);
}

} // namespace
