// Several calibration controls on one device.
#include <gmock/gmock.h>

#include "tests/calibration/open_calibration.h"
#include "zelkctrl.h"

using testing::IsEmpty;

namespace {

// Calls what a program finds to calibrate: `visit(section, first subject)`, until it answers true.
bool findSection(DaqCtrlBaseImpl* control, bool automatic,
                 const std::function<bool(CaliSectionImpl*, CaliSubjectImpl*)>& visit)
{
    XArray* const solutions = TCalibrationCtrl_getSolutions(control);
    for (int32_t i = 0; i < TArray_getLength(solutions); i++) {
        XArray* const sections =
            TCaliSolution_getSections(static_cast<CaliSolutionImpl*>(TArray_getItem(solutions, i)));
        for (int32_t j = 0; j < TArray_getLength(sections); j++) {
            auto* const section = static_cast<CaliSectionImpl*>(TArray_getItem(sections, j));
            const bool isBatch = std::wstring_view(TCaliSection_getTypeName(section)).ends_with(L".Batch");
            XArray* const subjects = TCaliSection_getSubjects(section);
            if (isBatch == automatic &&
                visit(section, static_cast<CaliSubjectImpl*>(TArray_getItem(subjects, 0)))) {
                return true;
            }
        }
    }
    return false;
}

class Control {
public:
    explicit Control(const sim::Card& card)
    {
        DeviceInformation device = {
            .DeviceNumber = card.number, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(m_control, &device), Success);
    }
    ~Control() { TDaqCtrlBase_Dispose(m_control); }
    Control(const Control&) = delete;

    // Success also where there is nothing of the kind.
    ErrorCode adjust()
    {
        ErrorCode result = Success;
        findSection(m_control, false, [&](auto*, CaliSubjectImpl* subject) {
            result = TCaliSubject_ManualAdjStart(subject);
            return true;
        });
        return result;
    }
    ErrorCode run()
    {
        ErrorCode result = Success;
        findSection(m_control, true, [&](CaliSectionImpl* section, CaliSubjectImpl* subject) {
            m_subject = subject;
            result = TCaliSection_Prepare(section);
            result = result ? result : TCaliSection_BatchStart(section);
            return true;
        });
        return result;
    }
    void awaitEnd()
    {
        auto* const solution =
            static_cast<CaliSolutionImpl*>(TArray_getItem(TCalibrationCtrl_getSolutions(m_control), 0));
        while (TCaliSolution_AdjCodesLoad(solution) == ErrorFuncBusy) {
            std::this_thread::yield();
        }
    }
    uint32_t state() const
    {
        return TCaliSubject_AdjCodeGetCurrentState(m_subject, nullptr, nullptr, nullptr);
    }

    DaqCtrlBaseImpl* get() const { return m_control; }

private:
    DaqCtrlBaseImpl* const m_control = TDaqCtrlBase_Create(CtrlCalibration);
    CaliSubjectImpl* m_subject = nullptr;
};

TEST(CalibrationControl, EndsWhatItHasBegunThoughOthersHaveTheDevice)
{
    forEachCalibratedProduct([](uint32_t product) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        sim::Calibration& hardware = *card.module<sim::Calibration>();
        Control stays(card);
        for (const auto begin : {&Control::adjust, &Control::run}) {
            std::optional<Control> goes(std::in_place, card);
            {
                HeldWorker worker(kernel, 0);
                ASSERT_EQ((*goes.*begin)(), Success);
            }
            goes.reset();
            EXPECT_TRUE(hardware.atRest());
            EXPECT_THAT(hardware.changedTrims(), IsEmpty());
        }
        EXPECT_EQ(stays.run(), Success);
    });
}

TEST(CalibrationControl, LeavesTheWorkOfAnotherOneAlone)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX648);
    std::optional<Control> first(std::in_place, card);
    ASSERT_EQ(first->run(), Success);
    first->awaitEnd();
    Control second(card);
    HeldWorker worker(kernel, 0);
    ASSERT_EQ(second.run(), Success);
    worker.waitUntilHeld();
    first.reset();
    Control(card).adjust(); // in vain
    EXPECT_EQ(second.state(), CaliStateRunning);
    worker.release();
    uint32_t state;
    while ((state = second.state()) == CaliStateRunning) {
        std::this_thread::yield();
    }
    EXPECT_EQ(state, CaliStateSucceeded);
}

TEST(ServiceControl, ListsItsObjectsForSeveralThreadsAtOnce)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX679);
    DeviceInformation device = {
        .DeviceNumber = card.number, .DeviceMode = ModeRead, .ModuleIndex = 0, .Description = {}};
    for (int round = 0; round < 50; round++) {
        DaqCtrlBaseImpl* const calibration = TDaqCtrlBase_Create(CtrlCalibration);
        DaqCtrlBaseImpl* const firmware = TDaqCtrlBase_Create(CtrlFirmware);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(calibration, &device), Success);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(firmware, &device), Success);
        std::atomic<int> ready = 0;
        int32_t solutions[4];
        int32_t items[4];
        {
            std::vector<std::jthread> threads;
            for (int thread = 0; thread < 4; thread++) {
                threads.emplace_back([&, thread] {
                    for (ready++; ready != 4;) {
                    }
                    findSection(calibration, true, [](CaliSectionImpl* section, CaliSubjectImpl* subject) {
                        return !*TCaliSection_getInstruction(section) &&
                               !*TCaliSubject_getDescription(subject);
                    });
                    solutions[thread] = TArray_getLength(TCalibrationCtrl_getSolutions(calibration));
                    XArray* const found = TFirmwareCtrl_getFirmwares(firmware);
                    TFirmware_getNotice(static_cast<FirmwareImpl*>(TArray_getItem(found, 0)));
                    items[thread] = TArray_getLength(found);
                });
            }
        }
        EXPECT_THAT(solutions, testing::Each(4));
        EXPECT_THAT(items, testing::Each(1));
        TDaqCtrlBase_Dispose(calibration);
        TDaqCtrlBase_Dispose(firmware);
    }
}

} // namespace
