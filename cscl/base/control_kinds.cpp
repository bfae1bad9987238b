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

// An instant counter control, by the module's operation that starts the counters.
template <auto start>
DaqCtrlBaseImpl* makeCounter(const ControlKind& kind)
{
    return new InstantCntrCtrlImpl(kind, [](DaqCtModule& counters, uint32_t first, uint32_t count) {
        return (counters.*start)(first, count);
    });
}

constexpr EventId kBufferedAiEvents[] = {
    EvtBufferedAiDataReady, EvtBufferedAiOverrun, EvtBufferedAiCacheOverflow,
    EvtBufferedAiStopped,   EvtBufferedAiBurnOut,
};
constexpr EventId kWaveformAiEvents[] = {
    EvtBufferedAiDataReady,
    EvtBufferedAiOverrun,
    EvtBufferedAiCacheOverflow,
    EvtBufferedAiStopped,
    EvtBufferedAiBurnOut,
    EvtBufferedAiTimeStampOverrun,
    EvtBufferedAiTimeStampCacheOverflow,
    EvtBufferedAiMarkOverrun,
};
constexpr EventId kBufferedAoEvents[] = {
    EvtBufferedAoDataTransmitted, EvtBufferedAoUnderrun, EvtBufferedAoCacheEmptied,
    EvtBufferedAoTransStopped,    EvtBufferedAoStopped,
};
constexpr EventId kInstantDiEvents[] = {EvtDiInterrupt, EvtDiStatusChange, EvtDiPatternMatch};
constexpr EventId kBufferedDiEvents[] = {
    EvtBufferedDiDataReady,
    EvtBufferedDiOverrun,
    EvtBufferedDiCacheOverflow,
    EvtBufferedDiStopped,
};
constexpr EventId kBufferedDoEvents[] = {
    EvtBufferedDoDataTransmitted, EvtBufferedDoUnderrun, EvtBufferedDoCacheEmptied,
    EvtBufferedDoTransStopped,    EvtBufferedDoStopped,
};

// The event of counter 0 stands for that event of every counter.
constexpr EventId kOneShotEvents[] = {EvtCntOneShot0};
constexpr EventId kTimerEvents[] = {EvtCntTimer0};
constexpr EventId kPwMeterEvents[] = {EvtCntPwmInOverflow0};
constexpr EventId kUdCounterEvents[] = {EvtUdIndex0};
constexpr EventId kCounterInputEvents[] = {
    EvtCiDataReady,
    EvtCiOverrun,
    EvtCiCacheOverflow,
    EvtCntrStopped,
};
constexpr EventId kCounterOutputEvents[] = {
    EvtCoDataTransmitted, EvtCoUnderrun, EvtCoCacheEmptied, EvtCoTransStopped, EvtCntrStopped,
};

// clang-format off
constexpr ControlKind kControlKinds[] = {
    // kind               module      canOnlyRead  events                 make
    {CtrlInstantAi,       DaqAi,      true,        {},                    make<InstantAiCtrlImpl>},
    {CtrlBufferedAi,      DaqAi,      false,       kBufferedAiEvents,     make<BufferedAiCtrlImpl>},
    {CtrlWaveformAi,      DaqAi,      false,       kWaveformAiEvents,     make<WaveformAiCtrlImpl>},
    {CtrlInstantAo,       DaqAo,      false,       {},                    make<InstantAoCtrlImpl>},
    {CtrlBufferedAo,      DaqAo,      false,       kBufferedAoEvents,     make<BufferedAoCtrlImpl>},
    {CtrlInstantDi,       DaqDio,     true,        kInstantDiEvents,      make<InstantDiCtrlImpl>},
    {CtrlInstantDo,       DaqDio,     false,       {},                    make<InstantDoCtrlImpl>},
    {CtrlBufferedDi,      DaqDio,     false,       kBufferedDiEvents,     make<BufferedDiCtrlImpl>},
    {CtrlBufferedDo,      DaqDio,     false,       kBufferedDoEvents,     make<BufferedDoCtrlImpl>},
    {CtrlEventCounter,    DaqCounter, false,       {},                    makeCounter<&DaqCtModule::EcStart>},
    {CtrlFreqMeter,       DaqCounter, false,       {},                    makeCounter<&DaqCtModule::FmStart>},
    {CtrlOneShot,         DaqCounter, false,       kOneShotEvents,        makeCounter<&DaqCtModule::OsStart>},
    {CtrlTimerPulse,      DaqCounter, false,       kTimerEvents,          makeCounter<&DaqCtModule::TmrStart>},
    {CtrlPwMeter,         DaqCounter, false,       kPwMeterEvents,        makeCounter<&DaqCtModule::PiStart>},
    {CtrlPwModulator,     DaqCounter, false,       {},                    makeCounter<&DaqCtModule::PoStart>},
    {CtrlAbsCounter,      DaqCounter, false,       {},                    makeCounter<&DaqCtModule::AbsCtStart>},
    {CtrlUdCounter,       DaqCounter, false,       kUdCounterEvents,      make<UdCounterCtrlImpl>},
    {CtrlBfdEventCounter, DaqCounter, false,       kCounterInputEvents,   make<BfdCntrInputCtrlImpl>},
    {CtrlBfdPwMeter,      DaqCounter, false,       kCounterInputEvents,   make<BfdCntrInputCtrlImpl>},
    {CtrlBfdUdCounter,    DaqCounter, false,       kCounterInputEvents,   make<BfdCntrInputCtrlImpl>},
    {CtrlBfdPwModulator,  DaqCounter, false,       kCounterOutputEvents,  make<BfdPwModulatorCtrlImpl>},
    {CtrlCalibration,     DaqCali,    true,        {},                    make<CalibrationCtrlImpl>},
    {CtrlFirmware,        DaqFw,      true,        {},                    make<FirmwareCtrlImpl>},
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
