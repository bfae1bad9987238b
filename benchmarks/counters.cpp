// What a program pays for reading a counter through its control, beside what the driver's module takes. On a
// simulated card with its real driver.
#include <benchmark/benchmark.h>

#include "sim/kernel.h"
#include "user/daq_module.h"

namespace {

template <class Read>
void measure(benchmark::State& state, Read read)
{
    sim::Kernel kernel;
    kernel.plugIn(ProductKX679);
    const DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L"KX-679,BID#0"};
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlEventCounter);
    TDaqCtrlBase_setSelectedDevice(control, &device);
    TCntrCtrlBase_setChannelStart(control, 0);
    if (TCntrCtrlBase_setEnabled(control, true) != Success) {
        state.SkipWithError("the counter does not start");
    }
    auto* const module = static_cast<DaqCtModule*>(TDaqCtrlBase_getModule(control));
    uint32_t count;
    for (auto _ : state) {
        read(control, module, &count);
    }
    TDaqCtrlBase_Dispose(control);
}

void countByModule(benchmark::State& state)
{
    measure(state,
            [](DaqCtrlBaseImpl*, DaqCtModule* module, uint32_t* count) { module->EcRead(0, 1, count); });
}
BENCHMARK(countByModule);

void countByControl(benchmark::State& state)
{
    measure(state, [](DaqCtrlBaseImpl* control, DaqCtModule*, uint32_t* count) {
        TEventCounterCtrl_Read(control, 1, count);
    });
}
BENCHMARK(countByControl);

} // namespace
