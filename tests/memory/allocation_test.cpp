// When memory runs out, a C function says so; no exception reaches the program. A program of its own, since
// it replaces `new`.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "kvx_functions.h"
#include "sim/kernel.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"
#include "tests/support/select_fake.h"
#include "user/guarded.h"
#include "user/platform.h"

namespace {

// Of this thread's allocations; the one that brings it to 0 fails.
std::atomic<int> leftOfNewThreads = 0; // with which threads begin
thread_local int t_left = leftOfNewThreads;

// Runs `work` with each of its allocations failing in turn, and `check` after each run.
template <class Work, class Check>
void sweep(Work work, Check check)
{
    for (int position = 1;; position++) {
        t_left = position;
        const auto result = work();
        const bool hasFailed = std::exchange(t_left, 0) == 0;
        SCOPED_TRACE(position);
        check(result, hasFailed);
        if (!hasFailed) {
            EXPECT_GT(position, 1);
            return;
        }
    }
}

ptrdiff_t openFiles()
{
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
}

class Memory : public testing::Test {
protected:
    struct Inputs : FakeModule<DaqAiModule> {
        ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
    };

    // The plug-in is loaded, and the device has its row.
    Memory()
    {
        m_device.modules[{DaqAi, 0}] = &m_inputs;
        m_inputs.set(CFG_FeatureChannelNumberMax, 3);
        EXPECT_EQ(selectFake(m_control, m_device), Success);
        TDaqCtrlBase_Cleanup(m_control);
    }
    ~Memory() override { TDaqCtrlBase_Dispose(m_control); }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Inputs m_inputs;
    DaqCtrlBaseImpl* m_control = TDaqCtrlBase_Create(CtrlInstantAi);
};

// Modules that are prepared without the others would count as a prepared output.
TEST(FusedMemory, RunsOutWhileAnOutputIsPrepared)
{
    sim::Kernel kernel;
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused), Success);
    const OpenDevice device("zelkoda", fused, ModeWrite);
    DaqDioModule& ports = *device.module<DaqDioModule>();
    writeProperty(ports, CFG_DoScanPortCount, 4);
    sweep(
        [&] {
            uint32_t count = 400;
            void* buffer = nullptr;
            return ports.BfdDoPrepare(count, buffer);
        },
        [&](ErrorCode result, bool) {
            EXPECT_EQ(ports.BfdDoRelease(), result == Success ? Success : ErrorFuncNotInited);
        });
}

// The simulated machine takes memory where a real one does not.
void spareTheMachine()
{
    static const ZelPlatform machine = zelPlatform;
    static const auto spared = [](auto call) {
        const int left = std::exchange(t_left, 0);
        const auto answer = call();
        t_left = left;
        return answer;
    };
    zelPlatform.open = [](const char* path, int flags) {
        return spared([=] { return machine.open(path, flags); });
    };
    zelPlatform.ioctl = [](int descriptor, unsigned long request, uintptr_t argument) {
        return spared([=] { return machine.ioctl(descriptor, request, argument); });
    };
}

// Who waits for the end of a run that has started hears of it.
TEST(FusedMemory, RunsOutWhileAnOutputStarts)
{
    sim::Kernel kernel;
    spareTheMachine();
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused), Success);
    const OpenDevice device("zelkoda", fused, ModeWrite);
    DaqDioModule& ports = *device.module<DaqDioModule>();
    uint32_t count = 400;
    void* buffer = nullptr;
    ASSERT_EQ(ports.BfdDoPrepare(count, buffer), Success);
    HANDLE end = nullptr;
    ASSERT_EQ(ports.EventGetHandle(EvtBufferedDoStopped, end), Success);
    leftOfNewThreads = 1;
    sweep([&] { return guarded([&] { return ports.BfdDoRunOnce(true); }); },
          [&](ErrorCode result, bool) {
              kernel.advance(1'000'000);
              const uint32_t patience = result == Success ? 10'000 : 0;
              EXPECT_EQ(WaitForMultipleObjects(1, &end, false, patience) == WAIT_OBJECT_0, result == Success);
              ports.BfdDoStop(StopAtOnce);
              ResetEvent(end);
          });
    leftOfNewThreads = 0;
}

// Else a device that closes meanwhile would play on.
TEST(FusedMemory, IsNotNeededToStopAnOutput)
{
    sim::Kernel kernel;
    spareTheMachine();
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused), Success);
    const OpenDevice device("zelkoda", fused, ModeWrite);
    DaqDioModule& ports = *device.module<DaqDioModule>();
    uint32_t count = 400;
    void* buffer = nullptr;
    ASSERT_EQ(ports.BfdDoPrepare(count, buffer), Success);
    ASSERT_EQ(ports.BfdDoRun(), Success);
    t_left = 1;
    EXPECT_EQ(ports.BfdDoStop(StopAtOnce), Success);
    EXPECT_EQ(std::exchange(t_left, 0), 1);
}

// Without one module, the ports of the others would take its numbers.
TEST(FusedMemory, RunsOutWhileADeviceIsSelected)
{
    sim::Kernel kernel;
    spareTheMachine();
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    DeviceInformation fused = {-1, ModeWrite, 0, L""};
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused.DeviceNumber), Success);
    DaqCtrlBaseImpl* const outputs = TDaqCtrlBase_Create(CtrlInstantDo);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(outputs, &fused), Success);
    const int32_t ports = TDioCtrlBase_getPortCount(outputs);
    sweep([&] { return TDaqCtrlBase_setSelectedDevice(outputs, &fused); },
          [&](ErrorCode result, bool) {
              EXPECT_EQ(TDioCtrlBase_getPortCount(outputs), result == Success ? ports : 0);
          });
    TDaqCtrlBase_Dispose(outputs);
}

TEST(FusedMemory, RunsOutWhileItsModulesAreListed)
{
    sim::Kernel kernel;
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused), Success);
    int32_t count = 0;
    sweep([&] { return KvxFusionDeviceGetChildren(fused, &(count = 2), modules); },
          [&](ErrorCode result, bool) { EXPECT_TRUE(ZelFailed(result) || count == 2); });
}

TEST(FusedMemory, RunsOutWhileAnUnfitModuleIsAdded)
{
    sim::Kernel kernel;
    const int32_t module = kernel.plugIn(ProductKODA214).number;
    const int32_t unfit = kernel.plugIn(ProductKODA253).number;
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(1, &module, &fused), Success);
    sweep([&] { return KvxFusionDeviceAddChildren(fused, 1, &unfit); },
          [](ErrorCode result, bool) { EXPECT_TRUE(ZelFailed(result)); });
}

// Closes a device that `open` has opened, with each allocation failing in turn.
void sweepClosing(const std::function<DaqDevModule*()>& open)
{
    spareTheMachine();
    bool hasFailed = true;
    for (int position = 1; hasFailed; position++) {
        DaqDevModule* const device = open();
        t_left = position;
        device->Close();
        hasFailed = std::exchange(t_left, 0) == 0;
    }
}

// Another one that has it open goes on.
TEST(FusedMemory, RunsOutWhileADeviceCloses)
{
    sim::Kernel kernel;
    int32_t modules[] = {kernel.plugIn(ProductKODA161).number, kernel.plugIn(ProductKODA161).number};
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &fused), Success);
    const PlugIn plugIn("zelkoda");
    const OpenDevice other("zelkoda", fused, ModeRead);
    sweepClosing([&] {
        DaqDevModule* device = nullptr;
        HANDLE removed = nullptr;
        EXPECT_EQ(plugIn.create(fused, ModeWrite, &device), Success);
        EXPECT_EQ(other->EventGetHandle(EvtDeviceRemoved, removed), Success);
        return device;
    });
}

TEST(DeviceMemory, RunsOutWhileACalibratedDeviceCloses)
{
    for (const ProductId product : {ProductKX679, ProductKL236, ProductRV862, ProductKODA238}) {
        sim::Kernel kernel;
        const sim::Card& card = kernel.plugIn(product);
        const PlugIn plugIn(card.family.driver);
        sweepClosing([&] {
            DaqDevModule* device = nullptr;
            DaqModule* found = nullptr;
            EXPECT_EQ(plugIn.create(card.number, ModeWrite, &device), Success);
            EXPECT_EQ(device->GetModule(DaqCali, 0, found), Success);
            const CalibrationUser user = {static_cast<DaqCaliModule&>(*found)};
            for (const uint32_t id : user.manualSubjects()) {
                if (user.m_module.subject_ManualAdjStart(id) == Success) {
                    const uint32_t code = user.shown(id).codes.at(0);
                    user.setCode(id, code == 0 ? 1 : code - 1);
                    break;
                }
            }
            return device;
        });
    }
}

TEST(CardMemory, RunsOutWhileACardOpens)
{
    sim::Kernel kernel;
    const sim::Card& card = kernel.plugIn(ProductKX679);
    const PlugIn plugIn(card.family.driver);
    const auto open = [&] {
        DaqDevModule* device = nullptr;
        const ErrorCode result = plugIn.create(card.number, ModeWrite, &device);
        if (device) {
            device->Close();
        }
        return result;
    };
    EXPECT_EQ(open(), Success);
    const auto before = openFiles();
    sweep(open, [&](ErrorCode, bool) { EXPECT_EQ(openFiles(), before); });
}

// A control that guessed how long a sample is would play something else.
TEST(CardMemory, RunsOutWhileAnOutputIsSelected)
{
    sim::Kernel kernel;
    spareTheMachine();
    const DeviceInformation card = {kernel.plugIn(ProductKX679).number, ModeWrite, 0, L""};
    DaqCtrlBaseImpl* const output = TDaqCtrlBase_Create(CtrlBufferedAo);
    sweep([&] { return TDaqCtrlBase_setSelectedDevice(output, &card); },
          [&](ErrorCode, bool) {
              uint16_t half = 0;
              EXPECT_TRUE(ZelFailed(TBufferedAoCtrl_SetData(output, sizeof half, 1, &half)));
          });
    TDaqCtrlBase_Dispose(output);
}

// What the library answers for a value that a module doesn't have is none for one that couldn't be read.
TEST(CardMemory, RunsOutWhileASettingIsRead)
{
    sim::Kernel kernel;
    spareTheMachine();
    void* card = nullptr;
    ASSERT_EQ(KvxDeviceOpen(kernel.plugIn(ProductKX679).number, ModeWrite, &card), Success);
    for (const auto& [type, id] :
         {std::pair(DaqAi, CFG_FeatureConnectionTypes), std::pair(DaqCounter, CFG_EcClkSourceOfCounters)}) {
        void* module = nullptr;
        ASSERT_EQ(KvxDeviceGetModuleHandle(card, type, 0, &module), Success);
        std::vector<int32_t> value;
        const auto read = [&, id = id] {
            value.assign(8, -1);
            return KvxPropertyRead(module, id, 32, value.data(), nullptr, nullptr);
        };
        ASSERT_EQ(read(), Success);
        const std::vector<int32_t> expected = value;
        sweep(read, [&](ErrorCode result, bool) { EXPECT_TRUE(ZelFailed(result) || value == expected); });
    }
    EXPECT_EQ(KvxDeviceClose(card), Success);
}

TEST_F(Memory, RunsOutWhileADeviceOpens)
{
    void* device = nullptr;
    sweep([&] { return KvxDeviceOpen(m_device.number, ModeWrite, &device); },
          [&](ErrorCode result, bool hasFailed) {
              EXPECT_EQ(result, hasFailed ? ErrorMemoryNotEnough : Success);
              EXPECT_EQ(KvxDeviceClose(device), hasFailed ? ErrorHandleNotValid : Success);
              EXPECT_EQ(KvxDeviceRefreshProperties(&m_device), ErrorHandleNotValid);
          });
}

TEST_F(Memory, RunsOutWhileAControlIsBound)
{
    const DeviceInformation device = {m_device.number, ModeWrite, 0, L""};
    sweep([&] { return TDaqCtrlBase_setSelectedDevice(m_control, &device); },
          [&](ErrorCode result, bool hasFailed) {
              EXPECT_EQ(result, hasFailed ? ErrorMemoryNotEnough : Success);
              EXPECT_EQ(TDaqCtrlBase_getState(m_control), hasFailed ? Uninited : Idle);
              EXPECT_EQ(KvxDeviceRefreshProperties(&m_device), hasFailed ? ErrorHandleNotValid : Success);
          });
}

TEST_F(Memory, RunsOutForAControlOrAText)
{
    sweep([] { return TDaqCtrlBase_Create(CtrlWaveformAi); },
          [](DaqCtrlBaseImpl* control, bool hasFailed) {
              EXPECT_EQ(control == nullptr, hasFailed);
              TDaqCtrlBase_Dispose(control);
          });
    wchar_t text[64];
    sweep([&] { return EnumToString(L"ActiveSignal", RisingEdge, 64, text); },
          [](ErrorCode result, bool hasFailed) {
              EXPECT_EQ(result, hasFailed ? ErrorMemoryNotEnough : Success);
          });
}

TEST_F(Memory, RunsOutWhileAProfileIsReadAndLeavesItsFileClosed)
{
    const std::string path = m_kernel.folder() + "/profile.xml";
    std::ofstream(path) << "<P><DaqAi/></P>";
    const std::wstring name(path.begin(), path.end());
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    const auto before = openFiles();
    sweep([&] { return TDaqCtrlBase_LoadProfile(m_control, name.c_str()); },
          [](ErrorCode result, bool hasFailed) {
              EXPECT_EQ(result, hasFailed ? ErrorMemoryNotEnough : Success);
          });
    EXPECT_EQ(openFiles(), before);
}

} // namespace

void* operator new(size_t size)
{
    void* const memory = t_left > 0 && --t_left == 0 ? nullptr : malloc(size);
    return memory ? memory : throw std::bad_alloc();
}

void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return malloc(size);
}

void operator delete(void* memory) noexcept
{
    free(memory);
}

void operator delete(void* memory, size_t) noexcept
{
    free(memory);
}
