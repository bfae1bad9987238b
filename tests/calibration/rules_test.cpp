// What holds for the calibration of every product.
#include <gmock/gmock.h>

#include "sim/modules/analog_input.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/fault_sweep.h"
#include "user/platform.h"

using testing::AnyOf;
using testing::IsEmpty;

namespace {

constexpr uint32_t kUnlisted = 0x7E7E7E0E;

struct Limits {
    uint32_t low[3] = {};
    uint32_t high[3] = {};

    Limits(const CalibrationUser& user, uint32_t id) { user.m_module.subject_AdjCodeGetRange(id, low, high); }
    uint32_t beside(uint32_t code) const { return code < high[0] ? code + 1 : code - 1; }
};

// Lets a manual subject take another code, and answers the one that it had.
uint32_t turn(const CalibrationUser& user, uint32_t id)
{
    EXPECT_EQ(user.m_module.subject_ManualAdjStart(id), Success);
    const uint32_t before = user.shown(id).codes.at(0);
    EXPECT_EQ(user.setCode(id, Limits(user, id).beside(before)), Success);
    EXPECT_EQ(user.m_module.subject_ManualAdjStop(id), Success);
    return before;
}

void expectBusy(const CalibrationUser& user)
{
    EXPECT_EQ(user.m_module.solution_AdjCodesLoad(1), ErrorFuncBusy);
    EXPECT_THAT(user.m_module.solution_AdjCodesSaveToGoldBackup(1), AnyOf(ErrorFuncBusy, ErrorFuncNotSpted));
    EXPECT_THAT(user.m_module.setLanguageType(LanguageEnglish), AnyOf(ErrorFuncBusy, ErrorFuncNotSpted));
    for (const uint32_t id : user.manualSubjects()) {
        EXPECT_EQ(user.m_module.subject_ManualAdjStart(id), ErrorFuncBusy);
    }
}

void expectAtRest(OpenCalibration& open)
{
    EXPECT_TRUE(open.m_hardware.atRest());
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
}

TEST(Calibration, HasTextsForAllThatItLists)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product, ModeRead);
        for (const int32_t language : {-1, 1, 2}) {
            const bool chinese = open.m_module.setLanguageType(language) == Success && language > 0;
            const auto check = [&](CalibrationUser::Text operation, uint32_t id) {
                const std::wstring text = open.text(operation, id).value_or(L"");
                EXPECT_FALSE(text.empty()) << std::hex << id;
                EXPECT_EQ(text.find_first_of(L"{}"), text.npos) << text;
                EXPECT_EQ(std::ranges::any_of(text, [](wchar_t c) { return c >= L'一'; }), chinese) << text;
            };
            for (const uint32_t solution : open.solutions()) {
                check(&DaqCaliModule::solution_getDescription, solution);
                check(&DaqCaliModule::solution_getInstruction, solution);
                for (const uint32_t section : open.sections(solution)) {
                    check(&DaqCaliModule::section_getDescription, section);
                    check(&DaqCaliModule::section_getInstruction, section);
                    for (const uint32_t subject : open.subjects(section)) {
                        check(&DaqCaliModule::subject_getDescription, subject);
                    }
                }
            }
        }
    });
}

TEST(Calibration, KnowsNothingOfIdsThatNoListHandsOut)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        EXPECT_THAT(open.sections(kUnlisted), IsEmpty());
        EXPECT_THAT(open.subjects(kUnlisted), IsEmpty());
        EXPECT_FALSE(open.text(&DaqCaliModule::solution_getTypeName, kUnlisted));
        EXPECT_FALSE(open.text(&DaqCaliModule::section_getDescription, kUnlisted));
        EXPECT_FALSE(open.text(&DaqCaliModule::subject_getDescription, kUnlisted));
        EXPECT_EQ(open.shown(kUnlisted).state, CaliStateIdle);
        EXPECT_NE(open.m_module.subject_ManualAdjStart(kUnlisted), Success);
        EXPECT_NE(open.setCode(kUnlisted, 1), Success);
        open.m_module.section_BatchStart(kUnlisted);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
        expectAtRest(open);
    });
}

TEST(Calibration, LeavesTheDeviceAsItIsWhenStatesAreLookedAt)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        for (const Ids& ids : {open.manualSubjects(), open.automaticSubjects()}) {
            for (const uint32_t id : ids) {
                EXPECT_EQ(open.shown(id).state, CaliStateIdle);
                EXPECT_THAT(open.shown(id).codes, testing::Each(testing::Ne(0xFFFFFFFF)));
                EXPECT_TRUE(open.m_hardware.atRest()) << std::hex << id;
                open.m_module.subject_AdjCodeGetCurrentState(id, nullptr, nullptr, nullptr);
                open.m_module.subject_AdjCodeGetRange(id, nullptr, nullptr);
            }
        }
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
    });
}

TEST(Calibration, GivesNobodyItsSourceForTheSignalWhenStatesAreLookedAtOrCodesLoaded)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        const OpenDevice reader(open.m_card, ModeRead);
        DaqAiModule* const inputs = reader.module<DaqAiModule>();
        if (!inputs) {
            return;
        }
        open.m_card.module<sim::AnalogInput>()->connect(0, sim::constant(0.2));
        double signal = 0;
        ASSERT_EQ(inputs->ReadSamples(0, 1, nullptr, &signal), Success);
        open.m_kernel.onPause([&, test = std::this_thread::get_id()](uint32_t) {
            if (std::this_thread::get_id() != test) {
                return;
            }
            std::jthread([&] {
                double value = 0;
                if (inputs->ReadSamples(0, 1, nullptr, &value) == Success) {
                    EXPECT_NEAR(value, signal, 0.001) << testing::PrintToString(ProductId(product));
                }
            });
        });
        for (const Ids& ids : {open.manualSubjects(), open.automaticSubjects()}) {
            for (const uint32_t id : ids) {
                open.shown(id);
            }
        }
        static const auto machine = zelPlatform.ioctl;
        zelPlatform.ioctl = [](int descriptor, unsigned long request, uintptr_t argument) {
            zelPlatform.pause(0);
            return machine(descriptor, request, argument);
        };
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
        zelPlatform.ioctl = machine;
        open.m_kernel.onPause(nullptr);
    });
}

TEST(Calibration, TouchesNoDeviceThatWasOpenedForReading)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product, ModeRead);
        for (const uint32_t id : open.manualSubjects()) {
            EXPECT_EQ(open.shown(id).state, CaliStateIdle);
            EXPECT_EQ(open.m_module.subject_ManualAdjStart(id), ErrorPrivilegeNotHeld);
            EXPECT_EQ(open.setCode(id, Limits(open, id).high[0]), ErrorPrivilegeNotHeld);
        }
        for (const uint32_t id : open.automaticSections()) {
            EXPECT_EQ(open.startRun(id), ErrorPrivilegeNotHeld);
            open.m_module.section_BatchTerminate(id);
        }
        EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), ErrorPrivilegeNotHeld);
        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), ErrorPrivilegeNotHeld);
    });
}

TEST(Calibration, AdjustsEverySubjectByHand)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        for (const uint32_t id : open.manualSubjects()) {
            SCOPED_TRACE(testing::Message() << std::hex << id);
            const Limits limits(open, id);
            EXPECT_EQ(open.setCode(id, limits.high[0]), ErrorFuncNotInited);
            ASSERT_EQ(open.m_module.subject_ManualAdjStart(id), Success);
            const Shown started = open.shown(id);
            EXPECT_EQ(started.state, CaliStateRunning);
            EXPECT_EQ(open.m_module.subject_ManualAdjSetCode(id, 1, nullptr), ErrorBufferIsNull);
            EXPECT_EQ(open.setCode(id, limits.high[0] + 1), ErrorParamOutOfRange);
            EXPECT_EQ(open.m_module.subject_ManualAdjStart(id), ErrorFuncBusy);

            const uint32_t code = limits.beside(started.codes.at(0));
            EXPECT_EQ(open.setCode(id, code), Success);
            EXPECT_EQ(open.shown(id).state, CaliStateRunning);
            EXPECT_EQ(open.m_module.subject_ManualAdjStop(id), Success);
            EXPECT_EQ(open.shown(id).state, CaliStateIdle);
            EXPECT_TRUE(open.m_hardware.atRest());
            EXPECT_EQ(turn(open, id), code); // as the device has it
        }
    });
}

TEST(Calibration, SavesLoadsAndRestoresCodes)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        if (open.manualSubjects().empty()) {
            return;
        }
        const uint32_t id = open.manualSubjects().back();
        const auto expectCodes = [&](const sim::Calibration::Trims& trims, uint32_t code) {
            EXPECT_EQ(open.m_hardware.changedTrims(), trims);
            EXPECT_EQ(open.shown(id).codes.at(0), code);
        };
        turn(open, id);
        const auto gold = open.m_hardware.changedTrims();
        EXPECT_FALSE(gold.empty());
        const bool hasGold = open.m_module.solution_AdjCodesSaveToGoldBackup(1) == Success;
        const uint32_t goldCode = turn(open, id);
        const auto saved = open.m_hardware.changedTrims();
        EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
        const uint32_t savedCode = turn(open, id);

        EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
        expectCodes(saved, savedCode);
        if (hasGold) {
            EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 0), Success);
            expectCodes(saved, savedCode);
            EXPECT_EQ(open.m_module.solution_AdjCodesLoadFromGoldBackup(1, 1), Success);
            expectCodes(gold, goldCode);
        }
    });
}

TEST(Calibration, IsNotLockedByADeviceThatStaysBusy)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        const Ids manual = open.manualSubjects();
        const auto refused = AnyOf(ErrorFuncBusy, ErrorDeviceIoTimeOut);
        open.m_hardware.hang();
        EXPECT_THAT(open.m_module.solution_AdjCodesSave(1), refused);
        EXPECT_THAT(open.m_module.solution_AdjCodesLoad(1), refused);
        if (const Ids sections = open.automaticSections(); !sections.empty()) {
            if (open.startRun(sections[0]) == Success) {
                open.signalIsApplied(sections[0]);
                EXPECT_EQ(open.result(open.subjects(sections[0])[0]).state, CaliStateFailed);
                open.m_module.section_BatchTerminate(sections[0]);
            }
        }
        if (!manual.empty()) {
            EXPECT_THAT(open.m_module.subject_ManualAdjStart(manual.back()), refused);
            open.m_hardware.hang(false);
            ASSERT_EQ(open.m_module.subject_ManualAdjStart(manual.back()), Success);
            open.m_hardware.hang();
            EXPECT_THAT(open.setCode(manual.back(), 1), refused);
            EXPECT_EQ(open.shown(manual.back()).state, CaliStateFailed);
            open.m_hardware.hang(false);
            EXPECT_EQ(open.m_module.subject_ManualAdjStop(manual.back()), Success);
        }
        open.m_hardware.hang(false);
        EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
        expectAtRest(open);
    });
}

TEST(Calibration, StartsNothingBesideAnAcquisition)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        DaqAiModule* inputs = open.m_device->module<DaqAiModule>();
        uint32_t count = 1024;
        void* buffer = nullptr;
        if (!inputs || inputs->BfdAiPrepare(count, buffer) == ErrorFuncNotSpted) {
            return;
        }
        ASSERT_EQ(inputs->BfdAiStart(), Success);
        open.m_card.forgetRequests();
        for (const uint32_t id : open.automaticSubjects()) {
            EXPECT_EQ(open.shown(id).state, CaliStateIdle);
        }
        for (const uint32_t id : open.manualSubjects()) {
            EXPECT_EQ(open.m_module.subject_ManualAdjStart(id), ErrorFuncBusy);
        }
        for (const uint32_t id : open.automaticSections()) {
            EXPECT_EQ(open.startRun(id), ErrorFuncBusy);
        }
        EXPECT_THAT(open.m_card.requests(IOCTL_AI_SET_CH), IsEmpty());
        EXPECT_TRUE(open.m_hardware.atRest());
    });
}

TEST(Calibration, LetsNoClockedWorkStartDuringAnAdjustment)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        if (open.manualSubjects().empty()) {
            return;
        }
        DaqAiModule* inputs = open.m_device->module<DaqAiModule>();
        DaqAoModule* outputs = open.m_device->module<DaqAoModule>();
        uint32_t count = 1024;
        void* ring = nullptr;
        const bool acquires = inputs && inputs->BfdAiPrepare(count, ring) == Success;
        const bool plays = outputs && outputs->BfdAoPrepare(4096, ring) == Success;
        const auto expectStarts = [&](ErrorCode answer) {
            EXPECT_TRUE(!acquires || inputs->BfdAiStart() == answer);
            EXPECT_TRUE(!plays || outputs->BfdAoRun() == answer);
        };
        ASSERT_EQ(open.m_module.subject_ManualAdjStart(open.manualSubjects().back()), Success);
        expectStarts(ErrorFuncBusy);
        EXPECT_EQ(open.m_module.subject_ManualAdjStop(open.manualSubjects().back()), Success);
        expectStarts(Success);
    });
}

TEST(Calibration, DoesOneThingAtATime)
{
    forEachCalibratedProduct([](uint32_t product) {
        OpenCalibration open(product);
        const Ids manual = open.manualSubjects();
        const Ids sections = open.automaticSections();
        if (!manual.empty()) {
            ASSERT_EQ(open.m_module.subject_ManualAdjStart(manual[0]), Success);
            expectBusy(open);
            for (const uint32_t id : sections) {
                EXPECT_EQ(open.startRun(id), ErrorFuncBusy);
            }
            EXPECT_EQ(open.m_module.subject_ManualAdjStop(manual[0]), Success);
        }
        if (!sections.empty()) {
            HeldWorker worker(open.m_kernel, 0);
            ASSERT_EQ(open.startRun(sections[0]), Success);
            EXPECT_EQ(open.shown(open.subjects(sections[0])[0]).state, CaliStateRunning);
            worker.waitUntilHeld();
            expectBusy(open);
            EXPECT_EQ(open.m_module.section_BatchStart(sections[0]), ErrorFuncBusy);
            EXPECT_EQ(open.shown(open.subjects(sections[0])[0]).state, CaliStateRunning);
            for (const uint32_t id : manual) {
                EXPECT_EQ(open.shown(id).state, CaliStateIdle);
                EXPECT_EQ(open.setCode(id, Limits(open, id).high[0]), ErrorFuncNotInited);
            }
        }
    });
}

// The run may get ahead of the program; then the next one does not.
TEST(Calibration, WritesNothingHalfMeasuredWhenARunIsTerminated)
{
    forEachCalibratedProduct([](uint32_t product) {
        for (int attempt = 0; attempt < 20; attempt++) {
            OpenCalibration open(product);
            if (open.automaticSections().empty() || waitsForSignal(open.m_card)) {
                return;
            }
            const uint32_t section = open.automaticSections()[0];
            HeldWorker worker(open.m_kernel, 0);
            ASSERT_EQ(open.startRun(section), Success);
            worker.waitUntilHeld();
            worker.release();
            open.m_module.section_BatchTerminate(section);
            expectAtRest(open);
            if (open.shown(open.subjects(section)[0]).state == CaliStateFailed) {
                EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
                for (const uint32_t id : open.subjects(section)) {
                    EXPECT_NE(open.shown(id).state, CaliStateRunning);
                }
                return;
            }
        }
        ADD_FAILURE() << "it goes on to its end";
    });
}

TEST(Calibration, PutsTheDeviceInOrderWhenItCloses)
{
    forEachCalibratedProduct([](uint32_t product) {
        if (OpenCalibration open(product); !open.manualSubjects().empty()) {
            ASSERT_EQ(open.m_module.subject_ManualAdjStart(open.manualSubjects().back()), Success);
            open.m_device.reset();
            EXPECT_TRUE(open.m_hardware.atRest());
        }
        if (OpenCalibration open(product); !open.automaticSections().empty()) {
            const uint32_t section = open.automaticSections().back();
            ASSERT_EQ(open.startRun(section), Success);
            while (open.m_hardware.atRest() &&
                   open.shown(open.subjects(section)[0]).state == CaliStateRunning) {
                std::this_thread::yield();
            }
            open.m_device.reset();
            EXPECT_TRUE(open.m_hardware.atRest());
        }
    });
}

TEST(Calibration, IsFreeAgainWhateverFails)
{
    sweepModules<DaqCaliModule>([](DaqCaliModule& module, sim::Card& card, MachineFault& fault) {
        const CalibrationUser user = {module};
        const Ids manual = user.manualSubjects();
        const Ids sections = user.automaticSections();
        fault.arm();
        if (!manual.empty() && module.subject_ManualAdjStart(manual.back()) == Success) {
            user.setCode(manual.back(), user.shown(manual.back()).codes.at(0));
            module.subject_ManualAdjStop(manual.back());
        }
        if (!sections.empty() && user.startRun(sections.back()) == Success) {
            module.section_BatchTerminate(sections.back());
        }
        fault.disarm();
        const sim::Calibration& hardware = *card.module<sim::Calibration>();
        EXPECT_TRUE(hardware.atRest()) << fault.description();
        EXPECT_EQ(module.solution_AdjCodesSave(1), Success) << fault.description();
        EXPECT_EQ(module.solution_AdjCodesLoad(1), Success) << fault.description();
        if (!waitsForSignal(card)) { // then the end of its run makes a code
            EXPECT_THAT(hardware.changedTrims(), IsEmpty()) << fault.description();
        }
    });
}

} // namespace
