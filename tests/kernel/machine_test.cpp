// The simulated machine itself, where a fault would mislead the tests of the libraries.
#include <errno.h>
#include <fcntl.h>
#include <math.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>

#include "kvx_functions.h"
#include "product_id.h"
#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "tests/support/products.h"
#include "user/platform.h"

namespace {

TEST(Machine, GivesNoCardTheNumberOfAFusedDevice)
{
    sim::Kernel kernel;
    const int32_t module = kernel.plugIn(ProductKODA238).number;
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(1, &module, &fused), Success);
    EXPECT_NE(kernel.plugIn(ProductKODA238).number, fused);
}

TEST(Machine, MapsNothingForADescriptorFromBeforeAReplug)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV862);
    const int descriptor = zelPlatform.open(card.path.c_str(), O_RDWR);
    card.unplug();
    card.replug();
    const void* const ring =
        zelPlatform.mmap(nullptr, 4096, PROT_READ, MAP_SHARED, descriptor, off_t(sim::kRingOffset));
    EXPECT_EQ(ring, MAP_FAILED);
    EXPECT_EQ(errno, ENODEV);
    zelPlatform.close(descriptor);
}

TEST(Machine, KeepsTheHeadOfABlockWhereACardHasNoSettings)
{
    static constexpr sim::Range kRanges[] = {{7, -10, 10}};
    static constexpr sim::AnalogInputModel kInputs = {.channels = 4, .ranges = kRanges, .channelCount = 16};
    const sim::Product product = {0x123, "KX-123"};
    const sim::Family family = {.driver = "",
                                .products = {product},
                                .blockSize = 64,
                                .head = {.boardId = 8, .boardVersion = 12},
                                .modules = {sim::module<sim::AnalogInput, kInputs>}};
    sim::Clock clock;
    sim::Whims none;
    const sim::Card card({}, family, product, clock, none);
    EXPECT_EQ(card.block.get<uint32_t>(0), 64u);
    EXPECT_EQ(card.block.get<uint32_t>(4), 0x123u);
    EXPECT_EQ(card.module<sim::AnalogInput>()->gainSet(3), 7u);
}

TEST(Machine, RemovesTheFoldersOfProcessesThatHaveCrashed)
{
    const auto parent = std::filesystem::path(sim::Kernel().folder()).parent_path();
    const std::string own = std::to_string(getpid());
    const std::filesystem::path left = parent / ("zelk-sim-left-" + own);
    const std::filesystem::path used = parent / ("zelk-sim-used-" + own);
    for (const auto& folder : {left, used}) {
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "config.db") << "a database";
    }
    const int lock = open(used.c_str(), O_RDONLY | O_DIRECTORY);
    flock(lock, LOCK_EX);
    const sim::Kernel next;
    EXPECT_FALSE(std::filesystem::exists(left));
    EXPECT_TRUE(std::filesystem::exists(used));
    close(lock);
    std::filesystem::remove_all(used);
}

// As `ZEL_SIM_CARDS` gives it to a program, here to this one as it runs again.
TEST(Machine, EndsWithItsProgramAndNotWithAChild)
{
    if (sizeof(void*) == sizeof(uint32_t)) {
        GTEST_SKIP() << "a 32-bit emulator can't run a program again";
    }
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("ZEL_SIM_CARDS", "KX-679", 1);
    const auto isGone = [](const std::string& file) { return !std::filesystem::exists(file); };
    EXPECT_EXIT(
        {
            if (fork() == 0) {
                exit(0);
            }
            wait(nullptr);
            fputs(zelPlatform.configDatabase, stderr);
            exit(isGone(zelPlatform.configDatabase));
        },
        testing::ExitedWithCode(0), testing::Truly(isGone));
    unsetenv("ZEL_SIM_CARDS");
}

int waitForSignal()
{
    sim::Kernel kernel;
    kernel.run();
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    usleep(20000); // the machine's thread runs
    kill(getpid(), SIGTERM);
    int signal = 0;
    sigwait(&signals, &signal);
    return signal;
}

TEST(Machine, LeavesSignalsToAProgramThatWaitsForThem)
{
    EXPECT_EXIT(exit(waitForSignal()), testing::ExitedWithCode(SIGTERM), "");
}

TEST(Machine, ShowsTheSameVoltageInAllRangesThatHoldItOnTheBench)
{
    for (const ProductId product : productsWith<sim::AnalogInput>()) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        card.joinBench();
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        DaqCtrlBaseImpl* const inputs = TDaqCtrlBase_Create(CtrlInstantAi);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(inputs, &device), Success);
        auto* const channel = static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(inputs), 1));
        XArray* const ranges = TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(inputs));
        for (int32_t i = 0; i < TArray_getLength(ranges); i++) {
            const ValueRange range = *static_cast<ValueRange*>(TArray_getItem(ranges, i));
            MathInterval limits = {};
            int32_t unit = 0;
            KvxGetValueRangeInformation(range, 0, nullptr, &limits, &unit);
            if (unit != UnitVolt || limits.Min > -5 || limits.Max < 5) {
                continue;
            }
            ASSERT_EQ(TAiChannel_setValueRange(channel, range), Success);
            double volts = 0;
            EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 1, 1, nullptr, &volts), Success);
            EXPECT_NEAR(volts, 2, 0.02) << range << " of " << product;
        }
        TArray_Dispose(ranges);
        TDaqCtrlBase_Dispose(inputs);
    }
}

TEST(Machine, FollowsAClockedOutputSampleForSampleOnTheBench)
{
    constexpr int32_t kStepsOfRamp = 1000;
    constexpr int32_t kScans = 9000;
    constexpr double kRate = 30e3;
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX679);
    card.joinBench();
    const DeviceInformation device = {card.number, ModeWrite, 0, L""};
    DaqCtrlBaseImpl* const output = TDaqCtrlBase_Create(CtrlBufferedAo);
    DaqCtrlBaseImpl* const input = TDaqCtrlBase_Create(CtrlWaveformAi);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(output, &device), Success);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(input, &device), Success);

    std::vector<double> ramp(kStepsOfRamp);
    for (int32_t i = 0; i < kStepsOfRamp; i++) {
        ramp[size_t(i)] = i * 0.01 - 5;
    }
    TScanChannel_setChannelCount(TBufferedAoCtrl_getScanChannel(output), 1);
    TScanChannel_setSamples(TBufferedAoCtrl_getScanChannel(output), kStepsOfRamp);
    TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(output), kRate);
    TBufferedAoCtrl_setStreaming(output, 1);
    TBufferedAoCtrl_SetData(output, sizeof(double), kStepsOfRamp, ramp.data());
    TBufferedAoCtrl_Start(output);

    ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(input);
    TConversion_setChannelStart(conversion, int32_t(card.module<sim::AnalogInput>()->channels()) - 2);
    TConversion_setChannelCount(conversion, 1);
    TConversion_setClockRate(conversion, kRate);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(input), 1000);
    TRecord_setSectionCount(TWaveformAiCtrl_getRecord(input), kScans / 1000);
    kernel.advance(100); // three periods: each scan is due when the output steps
    ASSERT_EQ(TWaveformAiCtrl_Start(input), Success);
    kernel.run();
    std::vector<double> read(kScans);
    int32_t count = 0;
    TWaveformAiCtrl_GetData(input, sizeof(double), kScans, read.data(), -1, &count, nullptr, nullptr,
                            nullptr);
    ASSERT_EQ(count, kScans);
    for (size_t i = 1; i < read.size(); i++) {
        const int64_t step = lround((read[i] - read[i - 1]) / 0.01);
        EXPECT_TRUE(step == 1 || step == 1 - kStepsOfRamp) << step << " at " << i;
    }
    TDaqCtrlBase_Dispose(input);
    TDaqCtrlBase_Dispose(output);
}

} // namespace
