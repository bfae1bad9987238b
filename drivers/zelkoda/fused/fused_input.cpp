// The analog inputs of all children as one module.
#include <string>

#include "drivers/common/device/device_texts.h"
#include "drivers/zelkoda/analog_input.h"
#include "drivers/zelkoda/fused/fused_module.h"
#include "drivers/zelkoda/fused/samples.h"

namespace KodaFused {

namespace {

DaqAiModule& inputsOf(const Child& child)
{
    return child.as<DaqAiModule>();
}

ErrorCode channelCount(const Children& children, const PropertyAccess& access)
{
    return access.answer(children.items());
}

ErrorCode channelOrder(const Children& children, const PropertyAccess& access)
{
    std::vector<uint32_t> channels(children.items());
    std::iota(channels.begin(), channels.end(), 0);
    return answerList(access, channels);
}

// The description of the sensors is a text with a piece in braces for each channel.
constexpr std::wstring_view kNoSensor = L"{}";

std::wstring textOf(std::span<const wchar_t> characters)
{
    return {characters.begin(), std::ranges::find(characters, L'\0')};
}

ErrorCode readSensors(const Children& children, const PropertyAccess& access)
{
    std::wstring text;
    for (const Child& child : children) {
        const auto own = askList<wchar_t>(*child.module, access.id);
        text += textOf(own.list);
        for (uint32_t channel = 0; ZelFailed(own.result) && channel < child.count; channel++) {
            text += kNoSensor;
        }
    }
    return answerText(access, text);
}

std::vector<std::wstring> splitSensors(const std::wstring& text)
{
    std::vector<std::wstring> pieces;
    for (size_t at = text.find_first_not_of(L'{'); at != text.npos; at = text.find_first_not_of(L'{', at)) {
        const size_t end = std::min(text.find(L'{', at), text.size());
        pieces.push_back(std::wstring(L"{").append(text, at, end - at));
        at = end;
    }
    return pieces;
}

// A child that knows no sensors takes just empty pieces.
ErrorCode writeSensors(const Children& children, const PropertyAccess& access)
{
    if (!access.buffer) {
        return ErrorBufferIsNull;
    }
    const auto pieces =
        splitSensors(textOf({static_cast<wchar_t*>(access.buffer), access.size / sizeof(wchar_t)}));
    if (pieces.size() < children.items()) {
        return ErrorPropValueNotSpted;
    }
    ErrorCode first = Success;
    for (const Child& child : children) {
        std::wstring text;
        bool empty = true;
        for (const std::wstring& piece : std::span(pieces).subspan(child.first, child.count)) {
            text += piece;
            empty = empty && piece.starts_with(kNoSensor);
        }
        const ErrorCode result =
            tellList(*child.module, access.id, text.c_str(), text.size() + 1, access.flags);
        keepFirst(first, result != ErrorPropNotSpted ? result : empty ? Success : ErrorPropValueNotSpted);
    }
    return first;
}

// clang-format off
constexpr MergeRow kProperties[] = {
    {CFG_FeatureResolutionInBit,            largestWord},
    {CFG_FeatureDataSize,                   sampleSize},
    {CFG_FeatureDataMask,                   allBits},
    {CFG_FeatureChannelNumberMax,           lastItem},
    {CFG_ChannelCount,                      channelCount},
    {CFG_OrderOfChannels,                   channelOrder},
    {CFG_FeatureChannelConnectionType,      constant<ChannelsDifferential>},
    {CFG_FeatureOverallVrgType,             constant<false>},
    {CFG_FeatureOverallConnection,          constant<false>},
    {CFG_FeatureChannelScanMethod,          constant<SamplingTogether>},
    {CFG_FeatureScanChannelStartBase,       constant<1>},
    {CFG_FeatureScanChannelCountBase,       constant<1>},
    {CFG_FeatureVrgTypes,                   orEmpty<sortedUnion>},
    {CFG_FeatureMeasureTypes,               orEmpty<sortedUnion>},
    {CFG_FeatureBurnDetectedReturnTypes,    sortedUnion},
    {CFG_FeatureFilterTypes,                sortedUnion},
    {CFG_FeatureCouplingTypes,              sortedUnion},
    {CFG_FeatureImpedanceTypes,             sortedUnion},
    {CFG_FeatureIepeTypes,                  sortedUnion},
    {CFG_FeatureConnectionTypes,            sortedUnion},
    {CFG_FeatureBridgeResistances,          sortedUnion},
    {CFG_FeatureFilterCutoffFreqRange,      widestInterval},
    {CFG_FeatureExcitingVoltageRange,       widestInterval},
    {CFG_FeatureTriggersCount,              constant<kTriggers>},
    {CFG_FeatureTriggerActions,             triggerActions},
    {CFG_FeatureTrigger1Actions,            triggerActions},
    {CFG_FeatureTriggerDelayCountRange,     commonInterval},
    {CFG_FeatureTrigger1DelayCountRange,    commonInterval},
    {CFG_FeatureTriggerHysteresisIndexMax,  largestNumber},
    {CFG_FeatureTrigger1HysteresisIndexMax, largestNumber},
    {CFG_FeatureTimestampResolution,        largestNumber},
    {CFG_FeatureRetriggerable,              allHave},

    {CFG_SaiAutoConvertClockRate,     lowestNumber,               toAll<double>},
    {CFG_RecordCycles,                firstAnswering,             toAll<uint32_t>},
    {CFG_RecordSectionLength,         firstAnswering,             toAll<uint32_t>},
    {CFG_RecordSectionCount,          firstAnswering,             toAll<uint32_t>},
    {CFG_SensorDescriptionOfChannels, readSensors,                writeSensors},
    {CFG_VrgTypeOfChannels,           orEmpty<ofItems<uint32_t>>, toItems<uint32_t>},
    {CFG_ConnectionTypeOfChannels,    orEmpty<ofItems<uint32_t, ConnectionDifferential>>,
                                      toItems<uint32_t, ConnectionDifferential>},
    itemSetting<uint32_t>(CFG_CouplingTypeOfChannels),
    itemSetting<uint32_t>(CFG_IepeTypeOfChannels),
    itemSetting<uint32_t>(CFG_ImpedanceTypeOfChannels),
    itemSetting<uint32_t>(CFG_FilterTypeOfChannels),
    itemSetting<uint32_t>(CFG_BurnDetectedReturnTypeOfChannels),
    itemSetting<double>(CFG_FilterCutoffFreqOfChannels),
    itemSetting<double>(CFG_BurnoutReturnValueOfChannels),
    itemSetting<double>(CFG_BurnShortReturnValueOfChannels),
};
// clang-format on

class FusedInputs final : public FusedAnalogModule<DaqAiModule> {
public:
    using FusedAnalogModule::FusedAnalogModule;

    ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override
    {
        const std::lock_guard hold(m_chassis);
        if (!raw && !scaled) {
            return ErrorBufferIsNull;
        }
        if (m_input.running()) {
            return ErrorFuncBusy;
        }
        const ErrorCode warning = m_children.fitRead(start, count);
        const ErrorCode result = m_children.walk(start, count, [&](const Piece& piece) {
            uint32_t own[MAX_AI_CH_COUNT];
            const ErrorCode answer = inputsOf(piece.child)
                                         .ReadSamples(piece.start, piece.count, raw ? own : nullptr,
                                                      scaled ? scaled + piece.done : nullptr);
            if (raw && !ZelFailed(answer)) {
                copyColumns(Scans(own, piece.child.sampleSize),
                            Scans(raw, m_children.sampleSize(), count, piece.done), piece.count, 1);
            }
            return answer;
        });
        return result ? result : warning;
    }

    ErrorCode RunSensorCalibration(int32_t channel, const CalibrationData* data) override
    {
        return onChannel(uint32_t(channel), [&](DaqAiModule& child, uint32_t own) {
            return child.RunSensorCalibration(int32_t(own), data);
        });
    }

    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override { return m_input.prepare(count, buffer); }
    ErrorCode BfdAiStart() override { return m_input.start(); }
    ErrorCode BfdAiStop() override { return m_input.stop(); }
    ErrorCode BfdAiRelease() override { return m_input.release(); }
    ErrorCode BfdAiGetData(uint32_t& count, void* raw, double* scaled, double* startTime, uint32_t* markCount,
                           DataMark*) override
    {
        return m_input.getData(count, raw, scaled, startTime, markCount);
    }
};

} // namespace

constexpr PropertyId kRecord[] = {CFG_RecordSectionLength, CFG_RecordSectionCount, CFG_RecordCycles};

constexpr FunctionSpec kAnalogInputFunction = {
    .type = DaqAi,
    .side = Side::Inputs,
    .firstEvent = EvtBufferedAiDataReady,
    .clock = kAnalogClock,
    .scan = {CFG_ScanChannelStart, CFG_ScanChannelCount, CFG_ScanEnabledChannels, kRecord},
    .triggers =
        {
            {{CFG_TriggerSource, CFG_TriggerSourceEdge, CFG_TriggerDelayCount, CFG_TriggerAction},
             CFG_FeatureTriggerSources,
             CFG_TriggerSourceLevel,
             CFG_TriggerHysteresisIndex,
             CFG_FeatureTriggerHysteresisIndexMax},
            {{CFG_Trigger1Source, CFG_Trigger1SourceEdge, CFG_Trigger1DelayCount, CFG_Trigger1Action},
             CFG_FeatureTrigger1Sources,
             CFG_Trigger1SourceLevel,
             CFG_Trigger1HysteresisIndex,
             CFG_FeatureTrigger1HysteresisIndexMax},
        },
    .calls = {
        .state = [](const Child& child) { return inputsOf(child).BfdAiGetState(); },
        .prepare = [](const Child& child, uint32_t& count,
                      void*& ring) { return inputsOf(child).BfdAiPrepare(count, ring); },
        .start = [](const Child& child, bool) { return inputsOf(child).BfdAiStart(); },
        .stop = [](const Child& child, uint32_t) { return inputsOf(child).BfdAiStop(); },
        .release = [](const Child& child) { return inputsOf(child).BfdAiRelease(); },
        .read =
            [](const Child& child, uint32_t& count, void* raw, double* scaled, double* startTime) {
                return inputsOf(child).BfdAiGetData(count, raw, scaled, startTime, nullptr, nullptr);
            },
        .passed = [](const Child& child) { return child.as<KodaInputs>().samplesPassed(); },
    },
    .signedDelay = true,
    .tellsScanAtOnce = true,
};

std::shared_ptr<DaqModule> makeAnalogInput(Chassis& chassis, FunctionGroup& functions)
{
    return std::make_shared<FusedInputs>(chassis, kProperties, functions.analogInput, functions.analogInput);
}

} // namespace KodaFused
