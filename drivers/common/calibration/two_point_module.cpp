#include "drivers/common/calibration/two_point_module.h"

#include <bit>

#include "drivers/common/calibration/cali_texts.h"

namespace {

constexpr uint32_t kSamples = 1000;   // of a measurement
constexpr double kLargestError = 0.1; // as a part of all codes

constexpr TrimmedReference kTenToOneVolt[] = {
    {L"+10V", L"+9.99975 ~ +10.00025 V"},
    {L"+5V", L"+4.99987 ~ +5.00012 V"},
    {L"+2V", L"+1.99995 ~ +2.00005 V"},
    {L"+1V", L"+0.999975 ~ +1.000025 V"},
};

// clang-format off
constexpr CaliText kReferencesThenChannels = {
    L"1. Select the calibration item is \"Voltage Reference Calibration\" and choose one of the voltage references to "
    L"calibrate.\r\n"
    L"2. Select the calibration item is \"AI Channel Calibration\"and press [Start] button to start calibration.\r\n",
    L"1. 选择校准项“参考电压校准”，并选择一个参考电压进行校准。\r\n"
    L"2. 选择校准项“模拟输入通道校准”，并点击启动按钮开始校准。\r\n",
    L"1. 選擇校準項「參考電壓校準」，並選擇一個參考電壓進行校準。\r\n"
    L"2. 選擇校準項「模擬輸入通道校準」，並點擊啟動按鈕開始校準。\r\n"};

// With the positive and the negative test point
constexpr CaliText kConnectAndChoose = {
    L"1.Connect a digital multi-meter with precision not less than 6.5 digits to {1} (positive terminal) and {2} "
    L"(negative terminal). Use DC voltage measurement mode.\r\n"
    L"2.Choose one of the voltage references to calibrate. (+10 V, +5 V, +2 V, or +1 V)",
    L"1.将精度不低于6.5位的数字万用表连接到{1}(正极)和{2}(负极)，使用直流电压测量模式。\r\n"
    L"2.选择一个参考电压进行校准。(+10 V、+5 V、+2 V 或 +1 V)",
    L"1.將精度不低於6.5位的數字萬用表連接到{1}(正極)和{2}(負極)，使用直流電壓量測模式。\r\n"
    L"2.選擇一個參考電壓進行校準。(+10 V、+5 V、+2 V 或 +1 V)"};
// clang-format on

} // namespace

CaliSection TwoPointModule::withReferences(CaliSection section, std::span<const TrimmedReference> references,
                                           const CaliSubject& pattern)
{
    for (uint32_t item = 0; item < references.size(); item++) {
        CaliSubject subject = pattern;
        subject.description = pattern.description.with(references[item].name);
        subject.target = references[item].target;
        subject.place.item = item;
        subject.trims[0] += item;
        section.addNumbered(std::move(subject));
    }
    return section;
}

std::vector<CaliSubject> TwoPointModule::channelPoints(uint32_t channels, std::span<const VRG_INFO> ranges,
                                                       const CaliSubject& pattern)
{
    std::vector<CaliSubject> subjects;
    for (uint32_t channel = 0; channel < channels; channel++) {
        for (uint32_t row = 0; row < ranges.size(); row++) {
            for (const CaliKind kind : kOffsetAndGain) {
                CaliSubject& subject = subjects.emplace_back(pattern);
                subject.id = channel << 20 | row << 17 | uint32_t(kind) << 16 | kChannelSection;
                subject.place = {channel, &ranges[row], kind};
                subject.trims = {2 * channel + uint32_t(kind)};
            }
        }
    }
    return subjects;
}

CaliTree TwoPointModule::treeOf(const TenToOneVoltCard& card, std::vector<CaliSubject> points)
{
    const auto atTestPoints = [&](const CaliText& text) {
        return text.with(card.positivePoint, card.negativePoint);
    };
    const CaliSection references = withReferences(
        {kReferenceSection, card.referenceType, texts::kReference, atTestPoints(kConnectAndChoose)},
        kTenToOneVolt,
        {.description = texts::kNamedReference,
         .instruction = atTestPoints(texts::kMeasureBetween),
         .trims = {card.firstReferenceTrim},
         .limits = kByteCodes,
         .value = RestingValue::Code});
    CaliSection channels = {kChannelSection, kInputsBatch, texts::kInputChannels, texts::kOffsetThenGain};
    channels.subjects = std::move(points);
    return {
        .solutions =
            {{1, kAutomaticInputs, texts::kInputsAutomatic, kReferencesThenChannels, {references, channels}}},
        .translated = true,
        .goldBackup = true,
        .pauseBeforeLook = 10,
    };
}

TwoPointModule::TwoPointModule(DeviceModule& device, CaliTree tree, const TwoPointSpec& spec)
    : CardCaliModule(device, std::move(tree), spec.port)
    , m_spec(spec)
{
}

void TwoPointModule::route(uint32_t source, uint32_t routing)
{
    set(m_spec.source, source);
    set(m_spec.routing, routing);
}

ErrorCode TwoPointModule::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    if (place.range) {
        borrow(m_spec.gainSelect.of(place.channel, m_spec.channelStep), place.range->Gain);
        feed(place, place.kind);
    } else {
        route(place.item, 0);
    }
    return Success;
}

double TwoPointModule::feed(const CaliPlace& place, CaliKind point)
{
    const uint32_t gain = place.range->Gain;
    const bool isZero = point == CaliKind::Offset;
    route(isZero ? m_spec.zeroSources[gain] : gain, 1u << place.channel);
    return isZero ? 0 : place.range->RangeHigh;
}

std::optional<uint32_t> TwoPointModule::measure(uint32_t channel) const
{
    const RegisterField sample = m_spec.sample.of(channel, m_spec.channelStep);
    if (!pause(m_spec.settlingTime)) {
        return std::nullopt;
    }
    return mean(kSamples, [&] {
        uint32_t code = 0;
        for (uint32_t read = 0; read < m_spec.readsPerSample; read++) {
            code = get(sample);
        }
        pause(m_spec.sampleGap);
        return code;
    });
}

// A stop between the two subjects of a range comes too late for the second one.
bool TwoPointModule::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    const bool isSecond = subject.place.isGain();
    if (!isSecond && !calibrateRange(subject)) {
        return false;
    }
    std::copy_n(m_found.begin() + isSecond, subject.trims.size(), codes.codes.begin());
    return true;
}

bool TwoPointModule::calibrateRange(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    for (const CaliKind point : kOffsetAndGain) {
        const KnownSignal signal = {
            .value = feed(place, point),
            .range = place.range,
            .ranges = m_spec.ranges,
            .highestCode = m_spec.sample.mask >> std::countr_zero(m_spec.sample.mask),
            .largestError = kLargestError,
        };
        const std::optional<uint32_t> code = codeOf(signal, [&](const VRG_INFO& range) {
            CaliSubject inRange = subject;
            inRange.place.range = &range;
            const ErrorCode selected = select(inRange);
            feed(place, point);
            return selected == Success ? measure(place.channel) : std::nullopt;
        });
        if (!code) {
            return false;
        }
        m_found[size_t(point)] = *code;
    }
    return select(subject) == Success && setTrim(subject, subject.trims[0], m_found[0]) &&
           setTrim(subject, subject.trims[0] + 1, m_found[1]);
}

ErrorCode TwoPointModule::cleanUp(CaliWork ended)
{
    route(m_spec.sourceAtRest, 0);
    giveBack();
    if (ended != CaliWork::Run) {
        return Success;
    }
    const ErrorCode result = reapplySettings();
    return result ? result : putCodesInForce();
}

ErrorCode TwoPointModule::codesLoaded()
{
    const ErrorCode result = waitForPort();
    return result ? result : putCodesInForce();
}

// A card tells the codes of the ranges in force. With the ranges, the maps are built from the shared codes.
ErrorCode TwoPointModule::putCodesInForce()
{
    for (uint32_t number = 0; number < 2 * m_spec.pairs; number++) {
        uint32_t code = 0;
        if (ErrorCode result = readTrim(number, code)) {
            return result;
        }
        m_kernel.store(m_inputs->spec().calibration.codes + number * uint32_t(sizeof code), code);
    }
    return reapply(m_inputs, {CFG_VrgTypeOfChannels});
}
