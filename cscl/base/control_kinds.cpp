#include "cscl/base/control_kinds.h"

#include <algorithm>

#include "cscl/ai/buffered_ai_ctrl.h"
#include "cscl/ao/buffered_ao_ctrl.h"
#include "cscl/cali/cali_ctrl.h"
#include "cscl/cntr/buffered_cntr_ctrl.h"
#include "cscl/cntr/ud_counter_ctrl.h"
#include "cscl/dio/buffered_dio_ctrl.h"
#include "cscl/fw/fw_ctrl.h"

namespace {

template <class Control>
DaqCtrlBaseImpl* make(const ControlKind& kind)
{
    return new Control(kind);
}

// An instant counter control, by the module's operation that starts the counters, and by the event that
// counter 0 has then, if any.
template <auto start, EventId... event>
DaqCtrlBaseImpl* makeCounter(const ControlKind& kind)
{
    const auto operation = [](DaqCtModule& counters, uint32_t first, uint32_t count) {
        return (counters.*start)(first, count);
    };
    return new InstantCntrCtrlImpl(kind, operation, event...);
}

// clang-format off
constexpr ControlKind kControlKinds[] = {
    // kind               module      canOnlyRead  make
    {CtrlInstantAi,       DaqAi,      true,        make<InstantAiCtrlImpl>},
    {CtrlBufferedAi,      DaqAi,      false,       make<BufferedAiCtrlImpl>},
    {CtrlWaveformAi,      DaqAi,      false,       make<WaveformAiCtrlImpl>},
    {CtrlInstantAo,       DaqAo,      false,       make<AoCtrlBaseImpl>},
    {CtrlBufferedAo,      DaqAo,      false,       make<BufferedAoCtrlImpl>},
    {CtrlInstantDi,       DaqDio,     true,        make<InstantDiCtrlImpl>},
    {CtrlInstantDo,       DaqDio,     false,       make<InstantDoCtrlImpl>},
    {CtrlBufferedDi,      DaqDio,     false,       make<BufferedDiCtrlImpl>},
    {CtrlBufferedDo,      DaqDio,     false,       make<BufferedDoCtrlImpl>},
    {CtrlEventCounter,    DaqCounter, false,       makeCounter<&DaqCtModule::EcStart>},
    {CtrlFreqMeter,       DaqCounter, false,       makeCounter<&DaqCtModule::FmStart>},
    {CtrlOneShot,         DaqCounter, false,       makeCounter<&DaqCtModule::OsStart, EvtCntOneShot0>},
    {CtrlTimerPulse,      DaqCounter, false,       makeCounter<&DaqCtModule::TmrStart, EvtCntTimer0>},
    {CtrlPwMeter,         DaqCounter, false,       makeCounter<&DaqCtModule::PiStart, EvtCntPwmInOverflow0>},
    {CtrlPwModulator,     DaqCounter, false,       makeCounter<&DaqCtModule::PoStart>},
    {CtrlAbsCounter,      DaqCounter, false,       makeCounter<&DaqCtModule::AbsCtStart>},
    {CtrlUdCounter,       DaqCounter, false,       make<UdCounterCtrlImpl>},
    {CtrlBfdEventCounter, DaqCounter, false,       make<BfdCntrInputCtrlImpl>},
    {CtrlBfdPwMeter,      DaqCounter, false,       make<BfdCntrInputCtrlImpl>},
    {CtrlBfdUdCounter,    DaqCounter, false,       make<BfdCntrInputCtrlImpl>},
    {CtrlBfdPwModulator,  DaqCounter, false,       make<BfdPwModulatorCtrlImpl>},
    {CtrlCalibration,     DaqCali,    true,        make<CalibrationCtrlImpl>},
    {CtrlFirmware,        DaqFw,      true,        make<FirmwareCtrlImpl>},
};
// clang-format on

// What one counter can do, and the control that makes use of it.
constexpr struct {
    CounterCapability capability;
    uint32_t kind;
} kCounterCapabilities[] = {
    {CapEventCounter, CtrlEventCounter}, {CapOneShot, CtrlOneShot},
    {CapTimerPulse, CtrlTimerPulse},     {CapFreqMeter, CtrlFreqMeter},
    {CapPwMeter, CtrlPwMeter},           {CapPwModulator, CtrlPwModulator},
    {CapUdCounter, CtrlUdCounter},       {CapBfdEventCounter, CtrlBfdEventCounter},
    {CapBfdPwMeter, CtrlBfdPwMeter},     {CapBfdPwModulator, CtrlBfdPwModulator},
    {CapBfdUdCounter, CtrlBfdUdCounter}, {CapAbsCounter, CtrlAbsCounter},
};

uint32_t digitalKinds(DaqModule& module)
{
    uint32_t kinds = 0;
    DaqProperty ports(module, CFG_FeaturePortsType);
    for (uint8_t type : ports.elements<uint8_t>()) {
        kinds |= hasInputs(type) ? CtrlInstantDi : 0;
        kinds |= hasOutputs(type) ? CtrlInstantDo : 0;
    }
    kinds |= isOffered(module, CFG_FeatureDiConvertClockSources) ? CtrlBufferedDi : 0;
    kinds |= isOffered(module, CFG_FeatureDoConvertClockSources) ? CtrlBufferedDo : 0;
    return kinds;
}

uint32_t counterKinds(DaqModule& module)
{
    uint32_t kinds = 0;
    const int32_t count = std::min(int32_t(GetChannelCountMax(module)), MAX_CNTR_CH_COUNT);
    for (int32_t counter = 0; counter < count; counter++) {
        kinds |= counterKinds(module, counter);
    }
    return kinds;
}

} // namespace

const ControlKind* findControlKind(uint32_t bit)
{
    const auto* kind = std::ranges::find(kControlKinds, bit, &ControlKind::bit);
    return kind == std::end(kControlKinds) ? nullptr : kind;
}

uint32_t counterKinds(DaqModule& module, int32_t counter)
{
    uint32_t kinds = 0;
    DaqProperty capabilities(module, PropertyId(CFG_FeatureCapabilitiesOfCounter0 + counter));
    for (CounterCapability capability : capabilities.elements<CounterCapability>()) {
        const auto* entry = std::ranges::find(kCounterCapabilities, capability,
                                              [](const auto& row) { return row.capability; });
        kinds |= entry == std::end(kCounterCapabilities) ? 0 : entry->kind;
    }
    return kinds;
}

CounterCapability WantedCapability(uint32_t kind)
{
    return std::ranges::find(kCounterCapabilities, kind, [](const auto& row) { return row.kind; })
        ->capability;
}

uint32_t suitableKinds(DaqModule& module)
{
    switch (module.getType()) {
    case DaqAi:
        return CtrlInstantAi |
               (isOffered(module, CFG_FeatureConvertClockSources) ? CtrlBufferedAi | CtrlWaveformAi : 0);
    case DaqAo:
        return CtrlInstantAo | (isOffered(module, CFG_FeatureConvertClockSources) ? CtrlBufferedAo : 0);
    case DaqDio:
        return digitalKinds(module);
    case DaqCounter:
        return counterKinds(module);
    case DaqCali:
        return CtrlCalibration;
    case DaqFw:
        return CtrlFirmware;
    default:
        return 0;
    }
}
