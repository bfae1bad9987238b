// What a program pays for driving analog outputs through its controls, beside what the driver's module takes,
// and beside a loop that does nothing but scale. On a simulated card with its real driver.
#include <benchmark/benchmark.h>

#include <math.h>

#include <memory>
#include <vector>

#include "sim/kernel.h"
#include "user/daq_module.h"

namespace {

constexpr int32_t kChannels = 4;
constexpr int32_t kScans = 16384;
constexpr int32_t kSamples = kScans * kChannels;

class Outputs {
public:
    explicit Outputs(ControlKindBit kind)
        : control(TDaqCtrlBase_Create(kind))
    {
        const DeviceInformation device = {.DeviceNumber = m_kernel.plugIn(ProductKL258BE).number,
                                          .DeviceMode = ModeWrite,
                                          .ModuleIndex = 0,
                                          .Description = {}};
        if (TDaqCtrlBase_setSelectedDevice(control, &device) != Success) {
            abort();
        }
    }
    ~Outputs() { TDaqCtrlBase_Dispose(control); }

private:
    sim::Kernel m_kernel;

public:
    DaqCtrlBaseImpl* const control;
};

void writeByModule(benchmark::State& state)
{
    const Outputs outputs(CtrlInstantAo);
    auto* const module = static_cast<DaqAoModule*>(TDaqCtrlBase_getModule(outputs.control));
    double volts = 1.5;
    for (auto _ : state) {
        module->WriteSamples(0, 1, nullptr, &volts);
    }
}
BENCHMARK(writeByModule);

void writeByControl(benchmark::State& state)
{
    const Outputs outputs(CtrlInstantAo);
    double volts = 1.5;
    for (auto _ : state) {
        TInstantAoCtrl_WriteAny(outputs.control, 0, 1, nullptr, &volts);
    }
}
BENCHMARK(writeByControl);

// Runs `fill` on a buffer of interleaved channels.
template <class Fill>
void measure(benchmark::State& state, Fill fill)
{
    const Outputs outputs(CtrlBufferedAo);
    ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(outputs.control);
    TScanChannel_setChannelCount(scan, kChannels);
    TScanChannel_setSamples(scan, kScans);
    TBufferedAoCtrl_Prepare(outputs.control);
    std::vector<double> volts;
    for (int32_t i = 0; i < kSamples; i++) {
        volts.push_back(9 * sin(i * 0.001));
    }
    for (auto _ : state) {
        fill(outputs.control, volts.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(int64_t(state.iterations()) * kSamples);
}

void scaleByLoop(benchmark::State& state)
{
    double offset = 2048;
    double slope = 4096 / 20.0;
    benchmark::DoNotOptimize(offset);
    benchmark::DoNotOptimize(slope);
    measure(state, [&](DaqCtrlBaseImpl* control, const double* volts) {
        auto* const samples = static_cast<uint32_t*>(TBufferedAoCtrl_getBuffer(control));
        for (int32_t i = 0; i < kSamples; i++) {
            samples[i] = uint32_t(int32_t(std::clamp(offset + slope * volts[i], 0.0, 4095.0))) << 20;
        }
    });
}
BENCHMARK(scaleByLoop);

void setScaledData(benchmark::State& state)
{
    measure(state, [](DaqCtrlBaseImpl* control, double* volts) {
        if (TBufferedAoCtrl_SetData(control, sizeof(double), kSamples, volts) != Success) {
            abort();
        }
    });
}
BENCHMARK(setScaledData);

} // namespace
