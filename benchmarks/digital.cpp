// What a program pays for reading and writing a digital port through its controls, beside what the driver's
// module takes. On a simulated card with its real driver.
#include <benchmark/benchmark.h>

#include "sim/kernel.h"
#include "user/daq_module.h"

namespace {

// `access` gets the control, its module and a byte.
template <class Access>
void measure(benchmark::State& state, ControlKindBit kind, Access access)
{
    sim::Kernel kernel;
    const DeviceInformation device = {.DeviceNumber = kernel.plugIn(ProductKL247B).number,
                                      .DeviceMode = ModeWrite,
                                      .ModuleIndex = 0,
                                      .Description = {}};
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(kind);
    TDaqCtrlBase_setSelectedDevice(control, &device);
    auto& module = *static_cast<DaqDioModule*>(TDaqCtrlBase_getModule(control));
    uint8_t levels = 0;
    for (auto _ : state) {
        if (access(control, module, &levels) != Success) {
            state.SkipWithError("the port was refused");
            break;
        }
    }
    TDaqCtrlBase_Dispose(control);
}

void readPortByModule(benchmark::State& state)
{
    measure(state, CtrlInstantDi,
            [](auto, DaqDioModule& module, uint8_t* levels) { return module.DiReadPort(0, 1, levels); });
}
BENCHMARK(readPortByModule);

void readPortByControl(benchmark::State& state)
{
    measure(state, CtrlInstantDi, [](DaqCtrlBaseImpl* control, auto&, uint8_t* levels) {
        return TInstantDiCtrl_ReadAny(control, 0, 1, levels);
    });
}
BENCHMARK(readPortByControl);

void writePortByModule(benchmark::State& state)
{
    measure(state, CtrlInstantDo,
            [](auto, DaqDioModule& module, uint8_t* levels) { return module.DoWritePort(0, 1, levels); });
}
BENCHMARK(writePortByModule);

void writePortByControl(benchmark::State& state)
{
    measure(state, CtrlInstantDo, [](DaqCtrlBaseImpl* control, auto&, uint8_t* levels) {
        return TInstantDoCtrl_WriteAny(control, 0, 1, levels);
    });
}
BENCHMARK(writePortByControl);

} // namespace
