// The analog outputs of all children as one module.
#include "drivers/common/analog/output_codes.h"
#include "drivers/zelkoda/fused/fused_module.h"
#include "drivers/zelkoda/fused/samples.h"

namespace KodaFused {

namespace {

DaqAoModule& outputsOf(const Child& child)
{
    return child.as<DaqAoModule>();
}

// clang-format off
constexpr MergeRow kProperties[] = {
    {CFG_FeatureResolutionInBit,         largestWord},
    {CFG_FeatureDataSize,                sampleSize},
    {CFG_FeatureDataMask,                allBits},
    {CFG_FeatureChannelNumberMax,        lastItem},
    {CFG_FeatureVrgTypes,                orEmpty<sortedUnion>},
    {CFG_FeatureChannelScanMethod,       constant<SamplingTogether>},
    {CFG_FeatureScanChannelStartBase,    constant<1>},
    {CFG_FeatureScanChannelCountBase,    constant<1>},
    {CFG_FeatureTriggersCount,           constant<kTriggers>},
    {CFG_FeatureTriggerActions,          triggerActions},
    {CFG_FeatureTrigger1Actions,         triggerActions},
    {CFG_FeatureTriggerDelayCountRange,  commonInterval},
    {CFG_FeatureTrigger1DelayCountRange, commonInterval},

    {CFG_VrgTypeOfChannels, orEmpty<ofItems<uint32_t>>, toItems<uint32_t>},
};
// clang-format on

class FusedOutputs final : public FusedAnalogModule<DaqAoModule> {
public:
    using FusedAnalogModule::FusedAnalogModule;

    // When a child fails, those before it keep their new values.
    ErrorCode WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override
    {
        const std::lock_guard hold(m_chassis);
        if (!m_chassis.writable()) {
            return ErrorPrivilegeNotHeld;
        }
        if (!raw && !scaled) {
            return ErrorBufferIsNull;
        }
        if (m_output.running()) {
            return ErrorFuncBusy;
        }
        if (!m_children.contains(start, count) || (scaled && !areNumbers(scaled, count))) {
            return ErrorParamOutOfRange;
        }
        return m_children.walk(start, count, [&](const Piece& piece) {
            DaqAoModule& outputs = outputsOf(piece.child);
            if (scaled) {
                return outputs.WriteSamples(piece.start, piece.count, nullptr, scaled + piece.done);
            }
            uint32_t own[MAX_AO_CH_COUNT];
            copyColumns(Scans(raw, m_children.sampleSize(), count, piece.done),
                        Scans(own, piece.child.sampleSize), piece.count, 1);
            return outputs.WriteSamples(piece.start, piece.count, own, nullptr);
        });
    }

    ErrorCode BfdAoPrepare(uint32_t count, void*& buffer) override { return m_output.prepare(count, buffer); }
    ErrorCode BfdAoRunOnce(bool asynchronous) override { return m_output.start(false, asynchronous); }
    ErrorCode BfdAoRun() override { return m_output.start(); }
    ErrorCode BfdAoStop(uint32_t action) override { return m_output.stop(action); }
    ErrorCode BfdAoRelease() override { return m_output.release(); }
    ErrorCode BfdAoSetData(uint32_t& count, void* raw, double* scaled) override
    {
        return m_output.setData(count, raw, scaled);
    }

private:
    // While one child plays, no write could mend what a new range does to the outputs of another.
    ErrorCode property(const PropertyAccess& access) override
    {
        const bool setsRanges = access.id == CFG_VrgTypeOfChannels && !access.reads();
        const bool busy = setsRanges && m_output.running() && bringsNewRanges(access);
        return busy ? ErrorFuncBusy : FusedAnalogModule::property(access);
    }

    bool bringsNewRanges(const PropertyAccess& access) const
    {
        std::vector<uint32_t> ranges(m_children.items());
        return access.take(ranges.data(), m_children.items()) == Success &&
               ranges != gather<uint32_t>(m_children, access.id, [](const Child&) { return 0u; });
    }
};

} // namespace

constexpr FunctionSpec kAnalogOutputFunction = {
    .type = DaqAo,
    .side = Side::Outputs,
    .firstEvent = EvtBufferedAoDataTransmitted,
    .clock = kAnalogClock,
    .scan = {.start = CFG_ScanChannelStart,
             .count = CFG_ScanChannelCount,
             .sectionSamples = CFG_SectionDataCount},
    .triggers =
        {
            {{CFG_TriggerSource, CFG_TriggerSourceEdge, CFG_TriggerDelayCount, CFG_TriggerAction},
             CFG_FeatureTriggerSources},
            {{CFG_Trigger1Source, CFG_Trigger1SourceEdge, CFG_Trigger1DelayCount, CFG_Trigger1Action},
             CFG_FeatureTrigger1Sources},
        },
    .calls = {
        .state = [](const Child& child) { return outputsOf(child).BfdAoGetState(); },
        .prepare = [](const Child& child, uint32_t& count,
                      void*& ring) { return outputsOf(child).BfdAoPrepare(count, ring); },
        .start =
            [](const Child& child, bool endless) {
                return endless ? outputsOf(child).BfdAoRun() : outputsOf(child).BfdAoRunOnce(true);
            },
        .stop = [](const Child& child, uint32_t action) { return outputsOf(child).BfdAoStop(action); },
        .release = [](const Child& child) { return outputsOf(child).BfdAoRelease(); },
    },
    .signedDelay = true,
};

std::shared_ptr<DaqModule> makeAnalogOutput(Chassis& chassis, FunctionGroup& functions)
{
    return std::make_shared<FusedOutputs>(chassis, kProperties, functions.analogOutput,
                                          functions.analogOutput);
}

} // namespace KodaFused
