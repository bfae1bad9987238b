// Two on one module, of whom the second fails to prepare: whichever request the machine refuses, the first
// one never works with a buffer that is gone.
#include "kvx_functions.h"
#include "tests/support/fault_sweep.h"

namespace {

ErrorCode fillAnalogOutput(DaqCtrlBaseImpl* control)
{
    double volts[200] = {};
    return TBufferedAoCtrl_SetData(control, sizeof(double), 200, volts);
}

ErrorCode fillDigitalOutput(DaqCtrlBaseImpl* control)
{
    uint8_t levels[200] = {};
    return TBufferedDoCtrl_SetData(control, 200, levels);
}

ErrorCode fillPulses(DaqCtrlBaseImpl* control)
{
    PulseWidth pulses[20] = {};
    TBfdPwModulatorCtrl_setSamples(control, 20);
    return TBfdPwModulatorCtrl_SetData(control, 0, 20, pulses);
}

template <auto prepare>
ErrorCode prepareFlat(DaqCtrlBaseImpl* control)
{
    void* ring = nullptr;
    const ErrorCode result = prepare(TDaqCtrlBase_getModule(control), 400, &ring);
    EXPECT_EQ(ring != nullptr, result == Success);
    return result;
}

ErrorCode enable(DaqCtrlBaseImpl* control)
{
    return TCntrCtrlBase_setEnabled(control, true);
}

const void* const kNoSharedBuffer = reinterpret_cast<void*>(1); // of a fused output

void* noBuffer(DaqCtrlBaseImpl*)
{
    return nullptr;
}

int32_t plugIn(sim::Kernel& kernel, const std::vector<uint32_t>& products)
{
    std::vector<int32_t> modules;
    for (const uint32_t product : products) {
        modules.push_back(kernel.plugIn(product).number);
    }
    int32_t fused = modules.front();
    if (modules.size() > 1) {
        EXPECT_EQ(KvxFusionDeviceCreate(uint32_t(modules.size()), modules.data(), &fused), Success);
    }
    return fused;
}

DaqCtrlBaseImpl* select(ControlKindBit kind, const DeviceInformation& device)
{
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(kind);
    EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
    return control;
}

using Operation = ErrorCode (*)(DaqCtrlBaseImpl*);

TEST(TwoOnAModule, WorkOnAfterAFailedPreparation)
{
    const struct {
        ControlKindBit kind;
        std::vector<std::vector<uint32_t>> devices; // several modules are fused
        Operation prepare;                          // fills the buffer of an output
        Operation takeAway;                         // what the second one does
        Operation start;
        void* (*buffer)(DaqCtrlBaseImpl*);
    } kCases[] = {
        {CtrlBufferedAo,
         {{ProductKX679}, {ProductKL236}, {ProductRV862}, {ProductKODA249}, {ProductKODA249, ProductKODA249}},
         fillAnalogOutput,
         TBufferedAoCtrl_Prepare,
         TBufferedAoCtrl_Start,
         TBufferedAoCtrl_getBuffer},
        {CtrlBufferedAo,
         {{ProductKX679}},
         fillAnalogOutput,
         prepareFlat<KvxBufferedAoPrepare>,
         TBufferedAoCtrl_Start,
         TBufferedAoCtrl_getBuffer},
        {CtrlBufferedDo,
         {{ProductKL236}, {ProductKODA161}, {ProductKODA161, ProductKODA161}},
         fillDigitalOutput,
         TBufferedDoCtrl_Prepare,
         TBufferedDoCtrl_Start,
         TBufferedDoCtrl_getBuffer},
        {CtrlWaveformAi,
         {{ProductKX679}, {ProductRV302}, {ProductRV862}, {ProductKODA238}, {ProductKODA238, ProductKODA238}},
         TWaveformAiCtrl_Prepare,
         TWaveformAiCtrl_Prepare,
         TWaveformAiCtrl_Start,
         TWaveformAiCtrl_getBuffer},
        {CtrlWaveformAi,
         {{ProductKX679}},
         TWaveformAiCtrl_Prepare,
         prepareFlat<KvxBufferedAiPrepare>,
         TWaveformAiCtrl_Start,
         TWaveformAiCtrl_getBuffer},
        {CtrlBufferedDi,
         {{ProductKL236}, {ProductKODA161}, {ProductKODA161, ProductKODA161}},
         TBufferedDiCtrl_Prepare,
         TBufferedDiCtrl_Prepare,
         TBufferedDiCtrl_Start,
         TBufferedDiCtrl_getBuffer},
        {CtrlBfdEventCounter,
         {{ProductKX615}, {ProductRV862}},
         TBfdEcCtrl_Prepare,
         TBfdEcCtrl_Prepare,
         enable,
         noBuffer},
        {CtrlBfdPwModulator, {{ProductKX615}}, fillPulses, fillPulses, enable, noBuffer},
    };
    for (const auto& row : kCases) {
        for (const std::vector<uint32_t>& products : row.devices) {
            SCOPED_TRACE(testing::Message() << "row " << &row - kCases << ", " << products.size()
                                            << " of product 0x" << std::hex << products.front());
            sim::Kernel kernel;
            const DeviceInformation device = {plugIn(kernel, products), ModeWrite, 0, L""};
            MachineFault::install();
            TDaqCtrlBase_Dispose(select(row.kind, device)); // what the first one leaves open is there to stay
            MachineFault::sweep([&](MachineFault& fault) {
                fault.spareOtherThreads();
                DaqCtrlBaseImpl* const first = select(row.kind, device);
                DaqCtrlBaseImpl* const second = select(row.kind, device);
                EXPECT_EQ(row.prepare(first), Success);

                fault.arm();
                const ErrorCode taken = row.takeAway(second);
                fault.disarm();
                EXPECT_TRUE(taken == Success || fault.failed() != MachineFault::None);
                if (const void* const buffer = row.buffer(first); buffer && buffer != kNoSharedBuffer) {
                    (void)*static_cast<const volatile uint8_t*>(buffer);
                }
                EXPECT_EQ(row.prepare(first), Success) << fault.description();
                EXPECT_EQ(row.start(first), Success) << fault.description();
                EXPECT_EQ(TDaqCtrlBase_getState(first), Running) << fault.description();
                TDaqCtrlBase_Dispose(first);
                TDaqCtrlBase_Dispose(second);
            });
        }
    }
}

} // namespace
