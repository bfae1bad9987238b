// What programs see of the RV-862's calibration.
#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelrv862/analog_input.h"
#include "drivers/zelrv862/analog_output.h"
#include "drivers/zelrv862/calibration.h"

namespace {

// Parameters of the module: offset and gain of each channel, in the range that it is switched to
constexpr uint32_t kFirstInputTrim = 0;
constexpr uint32_t kFirstOutputTrim = 8;
constexpr uint32_t kFirstReferenceTrim = 12;

// clang-format off
constexpr struct {
    const wchar_t* name;
    const wchar_t* target;
} kReferences[] = {
    {L"+10V",          L"+9.98975 ~ +9.99025 V"},
    {L"+5V",           L"+4.99487 ~ +4.99512 V"},
    {L"+2V",           L"+1.99795 ~ +1.99805 V"},
    {L"+1V",           L"+0.998975 ~ +0.999025 V"},
    {L"ADC Reference", L"+4.09589 ~ +4.09610 V"},
};

constexpr CaliText kSolution = {L"Automatic Calibration", L"自动校准", L"自動校準"};
constexpr CaliText kInputsFirst = {
    L"Calibrate Voltage Refernece and Analog Input at First, then Calibrate Analog Output.",
    L"先进行参考电压和模拟输入的校准, 然后进行模拟输出校准。",
    L"先進行參攷電壓和模擬輸入的校準, 然後進行模擬輸出校準。"};

constexpr CaliText kReferenceSection = {L"Voltage Reference Calibration", L"参考电压校准", L"參攷電壓校準"};
constexpr CaliText kConnect = {
    L"Connect a digital multi-meter (DMM) with precision not less than 6.5 digits to TP17 (positive terminal) and TP19 "
    L"(negative terminal). Use DC voltage measurement mode.If the DMM reading is too negative, increase the value, and "
    L"decrease it otherwise. Repeat this step until the DMM reading is within the target range.",
    L"将精度不低于6.5位的数字万用表连接到TP17(正极)和TP19(负极)，使用直流电压测量模式。"
    L"如果万用表测量的值低于范围内的值，请增加校准值，反之则减小校准值。重复此步骤，直到万用表测量的值落在指定的范围内。",
    L"將精度不低於6.5位的數位電錶連接到TP17(正極)和TP19(負極)，使用直流電壓量測模式。"
    L"如果數位電錶的值低於範圍內的值，請增加校準值，反之則減小校準值。重複此步驟，直到數位電錶測量的值處於指定的範圍內。"};
constexpr CaliText kReference = {L"Voltage reference {1} calibration", L"参考电压{1}校准", L"參攷電壓{1}校準"};

constexpr CaliText kStartInputs = {
    L"Click to start automatic calibration. The two Codes are offset and gain values. Firstly, calibrate the bipolar, "
    L"then calibrate the unipolar.",
    L"点击开始进行自动校准，两个Code分别为偏移与增益值。首先校准双极性，然后校准单极性。",
    L"點擊開始進行自動校準，兩個Code分別為偏移與增益值。首先校準雙極性，然後校準單極性。"};
constexpr CaliText kInputRange = {
    L"Calibrate analog input channel {channel} range {range}",
    L"模拟输入通道{channel}的{range}校准",
    L"模擬輸入通道{channel}的{range}校準"};

constexpr CaliText kStartOutputs = {
    L"Click to start automatic calibration. The two Codes are offset and gain values.",
    L"点击开始进行自动校准，两个Code分别为偏移与增益值。",
    L"點擊開始進行自動校準，兩個Code分別為偏移與增益值。"};
constexpr CaliText kOutputRange = {
    L"Calibrate analog output channel {channel} range {range}",
    L"模拟输出通道{channel}的{range}校准",
    L"模擬輸出通道{channel}的{range}校準"};
// clang-format on

CaliSection references()
{
    CaliSection section = {Rv862Calibration::References, kOutputsByHand, kReferenceSection, kConnect};
    for (uint32_t item = 0; item < std::size(kReferences); item++) {
        section.subjects.push_back({
            .id = item << 16 | section.id,
            .description = kReference.with(kReferences[item].name),
            .instruction = texts::kRepeatUntilWithin,
            .target = kReferences[item].target,
            .place = {.item = item},
            .trims = {kFirstReferenceTrim + item},
            .limits = kByteCodes,
            .value = RestingValue::None,
        });
    }
    return section;
}

CaliSection withChannels(CaliSection section, const CaliText& description, uint32_t channels,
                         std::span<const VRG_INFO> ranges, uint32_t firstTrim)
{
    for (uint32_t channel = 0; channel < channels; channel++) {
        for (uint32_t row = 0; row < ranges.size(); row++) {
            section.subjects.push_back({
                .id = row << 20 | channel << 16 | section.id,
                .description = description,
                .instruction = texts::kClickStart,
                .place = {.channel = channel, .range = &ranges[row], .item = row},
                .trims = {firstTrim + 2 * channel, firstTrim + 2 * channel + 1},
                .value = RestingValue::None,
            });
        }
    }
    return section;
}

} // namespace

CaliTree Rv862Calibration::tree()
{
    const CaliSection inputs = withChannels({Inputs, kInputsBatch, texts::kInputs, kStartInputs}, kInputRange,
                                            kInputs.channels, kInputs.ranges, kFirstInputTrim);
    const CaliSection outputs =
        withChannels({Outputs, kOutputsBatch, texts::kOutputs, kStartOutputs}, kOutputRange,
                     kOutputs.channels, kOutputs.ranges, kFirstOutputTrim);
    return {
        .solutions = {{1, kAutomaticInputs, kSolution, kInputsFirst, {references(), inputs, outputs}}},
        .translated = true,
        .goldBackup = true,
        .sectionCodes = 2,
        .runsShowOldCodes = true,
    };
}
