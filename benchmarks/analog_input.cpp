// What a program pays for reading analog inputs through its controls, beside what the driver's module takes,
// and beside a loop that does nothing but scale. On a simulated card with its real driver.
#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "user/daq_module.h"

namespace {

constexpr int32_t kChannels = 16;
constexpr int32_t kScans = 4096;
constexpr int32_t kSamples = kScans * kChannels;
constexpr int kBuffers = 1000; // the simulation takes its time to fill one

struct Dispose {
    void operator()(DaqCtrlBaseImpl* control) const { TDaqCtrlBase_Dispose(control); }
};
using Control = std::unique_ptr<DaqCtrlBaseImpl, Dispose>;

Control select(ControlKindBit kind)
{
    const DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L"KX-679,BID#0"};
    Control control(TDaqCtrlBase_Create(kind));
    TDaqCtrlBase_setSelectedDevice(control.get(), &device);
    return control;
}

void readByModule(benchmark::State& state)
{
    sim::Kernel kernel;
    kernel.plugIn(ProductKX679);
    const Control control = select(CtrlInstantAi);
    auto* const module = static_cast<DaqAiModule*>(TDaqCtrlBase_getModule(control.get()));
    double volts;
    for (auto _ : state) {
        module->ReadSamples(0, 1, nullptr, &volts);
    }
}
BENCHMARK(readByModule);

void readByControl(benchmark::State& state)
{
    sim::Kernel kernel;
    kernel.plugIn(ProductKX679);
    const Control control = select(CtrlInstantAi);
    double volts;
    for (auto _ : state) {
        TInstantAiCtrl_ReadAny(control.get(), 0, 1, nullptr, &volts);
    }
}
BENCHMARK(readByControl);

// Runs `take` on full buffers of 16 interleaved channels, and times nothing else.
template <class Take>
void measure(benchmark::State& state, Take take)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKX679);
    const Control control = select(CtrlBufferedAi);
    ScanChannelImpl* const scan = TBufferedAiCtrl_getScanChannel(control.get());
    TScanChannel_setChannelCount(scan, kChannels);
    TScanChannel_setSamples(scan, kScans);
    TScanChannel_setIntervalCount(scan, kScans);
    std::vector<double> volts(kSamples);
    for (auto _ : state) {
        state.PauseTiming();
        TBufferedAiCtrl_Start(control.get());
        card.module<sim::AnalogInput>()->clocked.acquire(kScans);
        state.ResumeTiming();
        take(control.get(), volts.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(int64_t(state.iterations()) * kSamples);
}

void scaleByLoop(benchmark::State& state)
{
    double offsets[kChannels];
    double slopes[kChannels];
    std::fill_n(offsets, kChannels, -10.0);
    std::fill_n(slopes, kChannels, 20.0 / 65536);
    benchmark::DoNotOptimize(offsets);
    benchmark::DoNotOptimize(slopes);
    measure(state, [&](DaqCtrlBaseImpl* control, double* volts) {
        const auto* const raw = static_cast<const uint32_t*>(TBufferedAiCtrl_getBuffer(control));
        for (int32_t scan = 0; scan < kSamples; scan += kChannels) {
            for (int32_t channel = 0; channel < kChannels; channel++) {
                volts[scan + channel] = offsets[channel] + slopes[channel] * raw[scan + channel];
            }
        }
    });
}
BENCHMARK(scaleByLoop)->Iterations(kBuffers);

void takeScaledData(benchmark::State& state)
{
    measure(state, [](DaqCtrlBaseImpl* control, double* volts) {
        TBufferedAiCtrl_GetData(control, sizeof(double), kSamples, volts);
    });
}
BENCHMARK(takeScaledData)->Iterations(kBuffers);

} // namespace
