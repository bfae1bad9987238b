#include "drivers/zelkl258/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/output_range_codes.h"
#include "drivers/zelkl258/analog_output.h"

namespace {

constexpr uint32_t kFirstReferenceTrim = 0;  // 5 V, 10 V
constexpr uint32_t kFirstComparatorTrim = 2; // at 0 V, 5 V, 10 V
constexpr uint32_t kFirstOutputTrim = 6;     // offset and gain of each channel, in the range that it has

// What the comparator compares: a channel or the level itself, added to a level. That it is read like the
// KX-693's, and that the level itself can be taken at 5 V and 10 V too, has yet to be confirmed on a card.
constexpr RegisterField kSource = {0x41, 1};
constexpr uint32_t kLevelItself = 4;
enum Level : uint32_t { ZeroVolts = 0x00, FiveVolts = 0x10, TenVolts = 0x18 };
constexpr CaliWindow kBalanced = CaliWindow::around(128, 1);
constexpr uint32_t kComparisons = 100;
constexpr uint32_t kSettlingTime = 5; // milliseconds

constexpr RegisterField kControl = {0x150};
constexpr RegisterField kOutputCode = {0x154}; // from bit 20 on
constexpr RegisterField kOutputRange = {0x164, 1};
constexpr uint32_t kRangeStep = 16;

// clang-format off
// For the offset and the gain of each range: the output's code, and what a meter is to read then; and the code
// at which the output equals the comparator's level.
constexpr struct {
    uint32_t code;
    const wchar_t* target;
    uint32_t balancing;
} kPoints[4][2] = {
    {{2048, L"0 ~ 0.0048 V",      2048}, {4095, L"9.9926 ~ 9.9975 V", 4095}}, // +-10 V
    {{2048, L"0 ~ 0.0024 V",      2048}, {4095, L"4.9963 ~ 4.9987 V", 4095}}, // +-5 V
    {{   1, L"0.0012 ~ 0.0036 V",    0}, {4095, L"9.9963 ~ 9.9987 V", 4094}}, // 0 to 10 V
    {{   1, L"0.0006 ~ 0.0018 V",    0}, {4095, L"4.9981 ~ 4.9993 V", 4094}}, // 0 to 5 V
};

constexpr CaliText kAutomatic = {L"Automatic Calibration", L"自动校准", L"自動校準"};
constexpr CaliText kManual = {L"Manual Calibration", L"手动校准", L"手動校準"};
constexpr CaliText kOrder = {
    L"Voltage reference calibration must be performed first, and then system offset calibration. Analog output "
    L"calibration can be performed only after the previous calibrations are done.",
    L"首先执行参考电压的校准，随后执行系统偏移的校准，最后再执行模拟输出的校准。",
    L"首先執行參考電壓的校準，隨後執行系統偏移的校準，最後再執行模擬輸出的校準。"};
constexpr CaliText kConnect = {
    L"Connect a digital multi-meter (DMM) with precision not less than 6.5 digits to the output terminals of the "
    L"analog output.",
    L"请使用精度高于6.5位数的数字万用表连接到模拟输出通道的正负极两端上，并将数字万用表切换为数字信号测量模式。",
    L"請使用精度高於6.5位數的數位電錶測量連接到模擬輸出通道的正負極兩端上，并將數位電錶切換到數字信號量測模式。"};

constexpr CaliText kReference = {L"Voltage reference calibration({1})", L"参考电压校准({1})", L"參考電壓校準({1})"};
constexpr CaliText kMeasureReferences = {
    L"Use a digital multi-meter(DMM) with at least 5.5 digits of resolution to connect TP16(positive) and "
    L"TP37(negative) for voltage reference calibration(5V), or connect TP18(positive) and TP37(negative) for voltage "
    L"reference calibration(10V). If the DMM reading is not within the target range, modify voltage reference "
    L"parameter value.",
    L"请使用精度高于5.5位数的数字万用表测量板卡上的TP16(正极)和TP37(负极)之间的电压去校准5V的参考电压，"
    L"或测量TP18(正极)和TP37(负极)之间的电压去校准10V的参考电压。如果测量的值不在指定的范围内，请调整参考电压的参数值。",
    L"請使用精度高於5.5位數的數位電錶測量板卡上的TP16(正極)和TP37(負極)之間的電壓去校正5V的參考電壓，"
    L"或測量TP18(正極)和TP37(負極)之間的電壓去校正10V的參考電壓。如果測量的值不在指定的範圍內，請調整參考電壓的參數值。"};

constexpr CaliText kSystemOffsets = {L"System Offset Calibration", L"系统偏移校准", L"系統偏移校準"};
constexpr CaliText kSystemOffset = {L"System offset calibration({1})", L"系统偏移校准({1})", L"系統偏移校準({1})"};
constexpr CaliText kReferenceFirst = {
    L"The voltage reference must be calibrated using a digital multi-meter (DMM) before performing system offset "
    L"calibration.",
    L"执行系统偏移校准前，请务必先使用数字万用表将参考电压校准通过。",
    L"執行系統偏移校準前，請務必先使用數位電錶將參考電壓校準通過。"};
constexpr CaliText kBothFirst = {
    L"The voltage reference and system offset must be calibrated before performing analog output calibration.",
    L"执行模拟输出校准前，请务必将参考电压和系统偏移校准通过。",
    L"執行模擬輸出校準前，請務必將參考電壓和系統偏移校準通過。"};

constexpr CaliText kOutputPoint = {
    L"CH#{channel}, range {range}, {kind} calibration", L"通道{channel}({range})的{kind}校准", L"通道{channel}({range})的{kind}校準"};
constexpr CaliText kMeasureOutput = {
    L"Connect a digital multi-meter (DMM) with precision not less than 6.5 digits to the output terminals of the "
    L"analog output.\r\n"
    L"Configure the DMM to DC voltage (DCV) mode, and execute the Offset calibration and Gain calibration.\r\n"
    L"Note: Repeatedly calibrate the offset and gain, these parameters must be within their respective ranges.",
    L"请使用精度高于6.5位数的数字万用表连接到模拟输出通道的正负极两端上，并将数字万用表切换为数字信号测量模式。"
    L"循环校准偏移量和增益值，当这两个参数均在各自的有效范围内后，再停止校准。",
    L"請使用精度高於6.5位數的數位電錶測量連接到模擬輸出通道的正負極兩端上，并將數位電錶切換到數字信號量測模式。"
    L"循環校準偏移量和增益值，當這兩個參數均在各自的有效範圍內后，再停止校準。"};
constexpr CaliText kFollowTheMean = {
    L"If the averaged value is not within the target range, modify the parameter value.If the averaged value is too "
    L"samll, increase the value, and decrease it otherwise. Repeat this step until the averaged value is within the "
    L"target range.",
    L"如果结果值没有落在指定的范围内，请调整参数值。注意：结果值如果低于范围内的最小值，请增加偏移值，反之则减小偏移值。"
    L"重复此步骤，直到结果值落在指定的范围内。",
    L"如果結果值沒有在指定的範圍內，請調整參數值。注意：結果值如果低於範圍內的最小值，請增加偏移值，反之則減小偏移值。"
    L"重複此步驟，直到結果值處於指定的範圍內。"};
// clang-format on

CaliSection references()
{
    CaliSection section = {0x101, kOutputsByHand, texts::kReference, kMeasureReferences};
    const auto add = [&](const wchar_t* name, uint32_t trim, const wchar_t* target) {
        section.addNumbered({.description = kReference.with(name),
                             .instruction = texts::kFollowTheMeter,
                             .target = target,
                             .trims = {trim},
                             .limits = kByteCodes});
    };
    add(L"5V", kFirstReferenceTrim, L"+4.9975 ~ +4.9976 V");
    add(L"10V", kFirstReferenceTrim + 1, L"+9.9950 ~ +9.9952 V");
    return section;
}

CaliSection systemOffsets()
{
    CaliSection section = {0x201, kOutputsBatch, kSystemOffsets, kReferenceFirst};
    const auto add = [&](const wchar_t* name, uint32_t trim, Level level) {
        section.addNumbered({.description = kSystemOffset.with(name),
                             .instruction = texts::kClickStart,
                             .place = {.item = level},
                             .trims = {trim},
                             .limits = kByteCodes});
    };
    add(L"0V", kFirstComparatorTrim, ZeroVolts);
    add(L"5V", kFirstComparatorTrim + 1, FiveVolts);
    add(L"10V", kFirstComparatorTrim + 2, TenVolts);
    return section;
}

CaliTree tree()
{
    CaliSection automatic = {0x301, kOutputsBatch, texts::kOutputs, kBothFirst};
    CaliSection manual = {0x102, kOutputsByHand, texts::kOutputs, kMeasureOutput};
    for (uint32_t channel = 0; channel < kOutputs.channels; channel++) {
        const uint32_t trim = kFirstOutputTrim + 2 * channel;
        for (const VRG_INFO& range : kCalibratedOutputRanges) {
            automatic.subjects.push_back({
                .id = channel << 20 | rowOf(range) << 16 | automatic.id,
                .description = texts::kOutputRange,
                .instruction = texts::kClickStart,
                .place = {channel, &range},
                .trims = {trim, trim + 1},
                .limits = kByteCodes,
            });
            for (const CaliKind kind : kOffsetAndGain) {
                manual.subjects.push_back({
                    .id = channel << 22 | rowOf(range) << 17 | uint32_t(kind) << 16 | manual.id,
                    .description = kOutputPoint,
                    .instruction = kFollowTheMean,
                    .target = kPoints[rowOf(range)][uint32_t(kind)].target,
                    .place = {channel, &range, kind},
                    .trims = {trim + uint32_t(kind)},
                    .limits = kByteCodes,
                });
            }
        }
    }
    return {
        .solutions = {{1, kAutomaticOutputs, kAutomatic, kOrder, {references(), systemOffsets(), automatic}},
                      {2, kManualOutputs, kManual, kConnect, {manual}}},
        .translated = true,
        .goldBackup = true,
        .sectionCodes = 2,
        .noCodes = ErrorBufferIsNull,
    };
}

} // namespace

Kl258Calibration::Kl258Calibration(DeviceModule& device)
    : CardCaliModule(device, tree(), polledTrimPort(1))
{
}

ErrorCode Kl258Calibration::select(const CaliSubject& subject)
{
    if (const CaliPlace& place = subject.place; place.range) {
        borrow(kOutputRange.of(place.channel, kRangeStep), rangeCodeOf(*place.range));
    }
    return Success;
}

// Also a code that cannot be read has 8 bits.
ErrorCode Kl258Calibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    codes.codes.fill(kByteCodes.high);
    return CardCaliModule::readCodes(subject, codes);
}

void Kl258Calibration::drive(const CaliPlace& place, CaliKind kind, uint32_t code)
{
    const Level top = place.range->RangeHigh == 10 ? TenVolts : FiveVolts;
    borrow(kSource, place.channel + (kind == CaliKind::Gain ? top : ZeroVolts));
    borrow(kOutputCode.of(place.channel, sizeof(uint32_t)), code << kOutputs.codeShift);
}

ErrorCode Kl258Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (const CaliPlace& place = subject.place; place.range) {
        set(kControl, 0);
        select(subject);
        drive(place, place.kind, kPoints[rowOf(*place.range)][uint32_t(place.kind)].code);
    }
    return readCodes(subject, codes);
}

// A program may have changed the output's range since the start.
ErrorCode Kl258Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    if (place.range && get(kOutputRange.of(place.channel, kRangeStep)) != rangeCodeOf(*place.range)) {
        return ErrorFuncNotInited;
    }
    return CardCaliModule::adjust(subject, codes);
}

std::optional<double> Kl258Calibration::compare()
{
    return pause(kSettlingTime) ? meanOfComparator(kComparisons) : std::nullopt;
}

bool Kl258Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    if (!place.range) {
        borrow(kSource, kLevelItself + place.item);
        return findCodes(subject, {{subject.trims[0], kBalanced, [this] { return compare(); }}}, codes);
    }
    const auto goal = [&](CaliKind kind) -> TrimGoal {
        const auto measure = [this, &place, kind] {
            drive(place, kind, kPoints[rowOf(*place.range)][uint32_t(kind)].balancing);
            return compare();
        };
        return {subject.trims[uint32_t(kind)], kBalanced, measure};
    };
    set(kControl, 0);
    select(subject);
    const bool found = tryTrim(subject, subject.trims[0], kMiddleCode) &&
                       tryTrim(subject, subject.trims[1], kMiddleCode) &&
                       findCodes(subject, {goal(CaliKind::Offset), goal(CaliKind::Gain)}, codes);
    if (found) { // so that no output waits for the others at full scale
        giveBack();
    }
    return found;
}

ErrorCode Kl258Calibration::cleanUp(CaliWork ended)
{
    giveBack();
    return ended == CaliWork::Look ? Success : reapply(m_outputs, {CFG_VrgTypeOfChannels});
}
