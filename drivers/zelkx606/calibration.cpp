#include "drivers/zelkx606/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkx606/analog_input.h"

namespace {

enum Source : uint32_t { Plus10Volts, Plus5Volts, Minus10Volts, Minus5Volts, NoSource };
constexpr uint32_t kToTestPoints = 1;
constexpr uint32_t kToChannel = 0; // that `kCalibratedChannel` names; yet to be confirmed on a card

constexpr std::span<const VRG_INFO> kVoltageRanges = std::span(kInputRanges).first(4);

constexpr TwoPointSpec kCard = {
    .port = polledTrimPort(4),
    .source = {0x41, 1},
    .sourceAtRest = NoSource,
    .routing = {0x42, 2},
    .sample = {0x184, 4, 0xFFFFC000},
    .channelStep = 4,
    .ranges = kVoltageRanges,
    .settlingTime = 100,
};
constexpr RegisterField kCalibratedChannel = {0x180};
constexpr RegisterField kGainSelect = {0x1C4, 1};
constexpr uint32_t kGainSelectStep = 16;
constexpr uint32_t kFirstChannelTrim = 0x10;
constexpr CodeLimits kCodes = {0, 0x3FFFF};

constexpr TrimmedReference kSources[] = {
    {L"+10V", L"+9.99975 ~ +10.00025 V"},
    {L"+5V", L"+4.99987 ~ +5.00013 V"},
    {L"-10V", L"-10.00025 ~ -9.99975 V"},
    {L"-5V", L"-5.00013 ~ -4.99987 V"},
};

// clang-format off
constexpr CaliText kConnect = {
    L"Connect a digital multi-meter(DMM) with at least 6.5 digits of resolution TP5(positive) and TP6(negative)."
    L"If the DMM reading is not within the target range, modify voltage reference parameter value.",
    L"请使用精度高于6.5位数的数字万用表测量板卡上的TP5(正极)和TP6(负极)之间的电压。如果测量的值不在指定的范围内，请调整参考电压的参数值。",
    L"請使用精度高於6.5位數的數位電錶測量板卡上的TP5(正極)和TP6(負極)之間的電壓。如果測量的值不在指定的範圍內，請調整參考電壓的參數值。"};
constexpr CaliText kReference = {L"Voltage Reference Calibration({1})", L"参考电压({1})的校准", L"參考電壓({1})的校準"};
constexpr CaliText kChannels = {L"Calibrate analog input channel", L"模拟输入通道的校准", L"模擬輸入通道的校準"};
constexpr CaliText kOffsetThenGain = {
    L"Firstly, calibrate the offset parameter. Then, calibrate the gain parameter.",
    L"首先，校准偏移参数，然后再校准增益参数。",
    L"首先，校準偏移參數，然後再校準增益參數。"};
constexpr CaliText kChannelRange = {
    L"Calibrate analog input channel{channel}({range})",
    L"校准模拟输入通道{channel}({range})",
    L"校準模擬輸入通道{channel}({range})"};
// clang-format on

CaliTree tree(uint32_t channelCount)
{
    const CaliSection references = TwoPointModule::withReferences(
        {TwoPointModule::kReferenceSection, kOutputsByHand, texts::kReferenceSection, kConnect}, kSources,
        {.description = kReference, .instruction = texts::kFollowTheMeter, .trims = {0}, .limits = kCodes});
    CaliSection channels = {TwoPointModule::kChannelSection, kInputsBatch, kChannels, kOffsetThenGain};
    for (uint32_t channel = 0; channel < channelCount; channel++) {
        for (uint32_t row = 0; row < kVoltageRanges.size(); row++) {
            channels.subjects.push_back({
                .id = (10 * channel + row) << 16 | channels.id,
                .description = kChannelRange,
                .instruction = texts::kClickStart,
                .place = {channel, &kVoltageRanges[row]},
                .trims = {kFirstChannelTrim + 2 * channel, kFirstChannelTrim + 2 * channel + 1},
                .limits = kCodes,
            });
        }
    }
    return {
        .solutions = {{1, kAutomaticInputs, texts::kInputs, texts::kReferenceFirst, {references, channels}}},
        .translated = true,
        .goldBackup = true,
        .sectionCodes = 2,
    };
}

} // namespace

Kx606Calibration::Kx606Calibration(DeviceModule& device)
    : TwoPointModule(device, tree(device.find<AiModule>()->channels()), kCard)
{
}

ErrorCode Kx606Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    if (place.range) {
        borrow(kGainSelect.of(place.channel, kGainSelectStep), place.range->Gain);
        return waitForPort();
    }
    set(kCard.routing, kToTestPoints);
    set(kCard.source, place.item);
    return Success;
}

// The ranges beyond +-10 V are calibrated with the same references.
double Kx606Calibration::feed(const CaliPlace& place, CaliKind point)
{
    const bool fiveVolts = place.range->VrgType == V_Neg5To5;
    const double volts = fiveVolts ? 5 : 10;
    borrow(kCalibratedChannel, place.channel);
    if (point == CaliKind::Offset) {
        route(fiveVolts ? Minus5Volts : Minus10Volts, kToChannel);
        return -volts;
    }
    route(fiveVolts ? Plus5Volts : Plus10Volts, kToChannel);
    return volts;
}
