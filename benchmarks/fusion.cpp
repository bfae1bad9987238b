// What a scaled sample costs when it comes from four fused modules, beside one from a single module. On
// simulated modules with their real driver.
#include <benchmark/benchmark.h>

#include <vector>

#include "sim/kernel.h"
#include "sim/modules/analog_input.h"

namespace {

constexpr int32_t kScans = 2048;
constexpr int kBuffers = 500; // the simulation takes its time to fill one

void takeScaledData(benchmark::State& state)
{
    sim::Kernel kernel;
    std::vector<int32_t> modules;
    while (std::ssize(modules) < state.range(0)) {
        modules.push_back(kernel.plugIn(ProductKODA238).number);
    }
    DeviceInformation device = {
        .DeviceNumber = modules.front(), .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L""};
    if (modules.size() > 1) {
        KvxFusionDeviceCreate(uint32_t(modules.size()), modules.data(), &device.DeviceNumber);
    }
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlBufferedAi);
    TDaqCtrlBase_setSelectedDevice(control, &device);
    const int32_t channels = TAiCtrlBase_getChannelCount(control);
    ScanChannelImpl* const scan = TBufferedAiCtrl_getScanChannel(control);
    TScanChannel_setChannelCount(scan, channels);
    TScanChannel_setSamples(scan, kScans);
    TScanChannel_setIntervalCount(scan, kScans);

    std::vector<double> volts(size_t(kScans * channels));
    for (auto _ : state) {
        state.PauseTiming();
        const ErrorCode started = TBufferedAiCtrl_Start(control);
        for (const auto& card : kernel.cards()) {
            card->module<sim::AnalogInput>()->clocked.acquire(kScans);
        }
        state.ResumeTiming();
        if (started || TBufferedAiCtrl_GetData(control, sizeof(double), kScans * channels, volts.data())) {
            state.SkipWithError("no samples");
            break;
        }
    }
    state.SetItemsProcessed(int64_t(state.iterations()) * kScans * channels);
    TDaqCtrlBase_Dispose(control);
}
BENCHMARK(takeScaledData)->ArgName("modules")->Arg(1)->Arg(4)->Iterations(kBuffers);

} // namespace
