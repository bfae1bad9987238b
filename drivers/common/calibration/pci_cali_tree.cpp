// The tree and the texts of the PCI cards with analog inputs.
#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/output_range_codes.h"
#include "drivers/common/calibration/pci_cali_module.h"

namespace {

using enum PciCaliModule::Trim;

constexpr uint32_t kOutputChannels = 2;

// clang-format off
constexpr CaliText kConnectToReference = {
    L"Connect a digital multi-meter(DMM) with at least 6.5 digits of resolution {1}(positive) and {2}(negative)."
    L"If the DMM reading is not within the range({3}), modify voltage reference parameter value.",
    L"请使用精度高于6.5位数的数字万用表测量板卡上的{1}(正极)和{2}(负极)之间的电压。如果测量的值不在范围({3})内，请调整参考电压的参数值。",
    L"請使用精度高於6.5位數的數位電錶測量板卡上的{1}(正極)和{2}(負極)之間的電壓。如果測量的值不在範圍({3})內，請調整參考電壓的參數值。"};

constexpr CaliText kInputsManual = {L"AI Manual Calibration", L"模拟输入手动校准", L"模擬輸入手動校準"};
constexpr CaliText kBipolarOffset = {L"Bipolar Offset Calibration", L"双极性输入范围的偏移校准", L"雙極性輸入範圍的偏移校準"};
constexpr CaliText kBipolarGain = {L"Bipolar Gain Calibration", L"双极性输入范围的增益校准", L"雙極性輸入範圍的增益校準"};
constexpr CaliText kUnipolar = {L"Unipolar Offset Calibration", L"单极性输入范围的偏移校准", L"單極性輸入範圍的偏移校準"};
constexpr CaliText kAutomaticOrder = {
    L"Firstly, calibrate the programmable gain amplifier, then calibrate the biopolar offset and gain. Finally, "
    L"calibrate the unipolar offset.",
    L"首先，校准增益放大器，随后校准双极性输入范围的偏移和增益，最后再校准单极性输入范围的偏移。",
    L"首先，校準增益放大器，隨後校準雙極性輸入範圍的偏移和增益，最後再校準單極性輸入範圍的偏移。"};
constexpr CaliText kManualOrder = {
    L"Firstly, calibrate the biopolar offset and gain. Then, calibrate the unipolar offset.",
    L"首先，校准双极性输入范围的偏移和增益，随后再校准单极性输入范围的偏移。",
    L"首先，校準雙極性輸入範圍的偏移和增益，隨後再校準單極性輸入範圍的偏移。"};
constexpr CaliText kFollowTheMean = {
    L"If the averaged value is not within the target range, modify unipolar offset parameter value.If the averaged "
    L"value is too samll, increase the value, and decrease it otherwise. Repeat this step until the averaged value is "
    L"within the target range.",
    L"如果结果值没有落在指定的范围内，请调整偏移值。注意：结果值如果低于范围内的最小值，请增加偏移值，反之则减小偏移值。"
    L"重复此步骤，直到结果值落在指定的范围内。",
    L"如果結果值沒有在指定的範圍內，請調整偏移值。注意：結果值如果低於範圍內的最小值，請增加偏移值，反之則減小偏移值。"
    L"重複此步驟，直到結果值處於指定的範圍內。"};

constexpr CaliText kOffsetAndGainOfOutput = {L"Offset and Gain Calibration", L"偏移和增益校准", L"偏移和增益校準"};
constexpr CaliText kChooseOutput = {
    L"Choose one of the analog output channels to be calibrated.\r\n"
    L"Choose one of the analog output range to be calibrated.\r\n"
    L"Calibrate the offset and gain, so that these two parameters are within their respective ranges.",
    L"请选择要校准的模拟输出通道和相应的输出范围。\r\n循环校准偏移量和增益值，当这两个参数均在各自的有效范围内后，再停止校准。",
    L"請選擇要校準的模擬輸出通道和相應的輸出範圍。\r\n循環校準偏移量和增益值，當這兩個參數均在各自的有效範圍內后，再停止校準。"};
constexpr CaliText kChooseAndMeasureOutput = {
    L"Please use a digital multi-meter(DMM) with at least 6.0 digits of resolution, Choose one of the analog output "
    L"channels to be calibrated and connect the digital multi-meter(DMM) with precision not less than 6.5 digits to "
    L"the output terminals of the channel.\r\n"
    L"Choose one of the analog output range to be calibrated. Configure the DMM to DC voltage (DCV) mode.\r\n"
    L"If the DMM reading is not within the objective range, modify voltage reference parameter value.Repeatedly "
    L"calibrate the offset and gain, so that these two parameters are within their respective ranges, need to "
    L"calibrate the offset first before calibrating the gain.",
    L"请使用精度高于6.5位数的数字万用表，选择要校准的模拟输出通道，并将数字万用表连接到该通道的正负极两端上，"
    L"随后再选择要校准的输出范围，并将数字万用表切换为数字信号测量模式。\r\n"
    L"如果测量的值不在指定的范围内，请调整参数值。先校准偏移量，再校准增益值，循环校准，直到这两个参数均在各自的有效范围内。",
    L"請使用精度高於6.5位數的數位電錶。選擇要校準的模擬輸出通道，並將數位電錶連接到該通道的正負極兩端上，"
    L"隨後再選擇要校準的輸出範圍，並將數位電錶切換到直流電壓量測模式。\r\n"
    L"如果測量的值不在指定的範圍內，請調整參數值。先校準偏移量，再校準增益值，循環校準，直到這兩個參數均在各自的有效範圍內。"};
// clang-format on

void addSubject(CaliSection& section, CaliSubject subject)
{
    subject.limits = kByteCodes;
    section.addNumbered(std::move(subject));
}

CaliSolution reference(const PciCaliSpec& spec)
{
    CaliSection section = {0x101, kOutputsByHand, texts::kReferenceSection, texts::kFollowTheMeter};
    addSubject(section, {.description = texts::kReference,
                         .instruction = texts::kRepeatUntilWithin,
                         .target = spec.referenceTarget,
                         .trims = {ReferenceTrim}});
    const CaliText instruction =
        kConnectToReference.with(spec.positivePoint, spec.negativePoint, spec.referenceLimits);
    return {1, kManualInputs, texts::kReference, instruction, {section}};
}

CaliSolution automaticInputs(const PciCaliSpec& spec)
{
    CaliSolution solution = {2, kAutomaticInputs, texts::kInputs, spec.automaticInstruction};
    const auto add = [&](uint32_t id, const CaliText& description, std::vector<uint32_t> trims) {
        solution.sections.push_back({id, kInputsBatch, description, kAutomaticOrder});
        addSubject(solution.sections.back(),
                   {.description = spec.automaticSubject, .instruction = texts::kClickStart, .trims = trims});
    };
    add(0x102, texts::kAmplifier, {AmplifierTrim});
    add(0x202, texts::kBipolar, {BipolarOffsetTrim, BipolarGainTrim});
    add(0x302, kUnipolar, {UnipolarOffsetTrim});
    return solution;
}

CaliSolution manualInputs(const PciCaliSpec& spec)
{
    CaliSection bipolar = {0x100 | spec.manualSolution, kInputsByHand, texts::kBipolar, kManualOrder};
    addSubject(bipolar, {.description = kBipolarOffset,
                         .instruction = texts::kThenTheOther,
                         .target = spec.bipolarOffset.target,
                         .trims = {BipolarOffsetTrim}});
    addSubject(bipolar, {.description = kBipolarGain,
                         .instruction = texts::kThenTheOther,
                         .target = spec.bipolarGain.target,
                         .place = {.kind = CaliKind::Gain},
                         .trims = {BipolarGainTrim}});
    CaliSection unipolar = {0x200 | spec.manualSolution, kInputsByHand, kUnipolar, kManualOrder};
    addSubject(unipolar, {.description = kUnipolar,
                          .instruction = kFollowTheMean,
                          .target = spec.unipolarOffset.target,
                          .trims = {UnipolarOffsetTrim}});
    return {spec.manualSolution, kManualInputs, kInputsManual, spec.manualInstruction, {bipolar, unipolar}};
}

// Both solutions have a section for each range of each channel.
void addOutputs(CaliTree& tree, const PciCaliOutputs& outputs)
{
    CaliSolution automatic = {3, kAutomaticOutputs, texts::kOutputs, kChooseOutput};
    CaliSolution manual = {5, kManualOutputs, texts::kOutputsManual, kChooseAndMeasureOutput};
    for (uint32_t channel = 0; channel < kOutputChannels; channel++) {
        for (const VRG_INFO& range : kCalibratedOutputRanges) {
            const uint32_t id = channel << 12 | rowOf(range) << 8;
            const uint32_t trim = FirstOutputTrim + 2 * channel;
            const CaliPlace place = {channel, &range};
            automatic.sections.push_back(
                {id | automatic.id, kOutputsBatch, texts::kOutputRange, texts::kExecuteOutput, place});
            addSubject(automatic.sections.back(), {.description = kOffsetAndGainOfOutput,
                                                   .instruction = texts::kClickStart,
                                                   .place = place,
                                                   .trims = {trim, trim + 1}});
            const auto& [offset, gain] = outputs.points[rowOf(range)];
            manual.sections.push_back(
                offsetAndGainByHand({id | manual.id, kOutputsByHand, texts::kOutputRange,
                                     texts::kMeasureOutput.with(L"6.5"), place},
                                    {offset.target, gain.target}, trim, kByteCodes));
        }
    }
    tree.solutions.push_back(automatic);
    tree.solutions.push_back(manual);
}

} // namespace

CaliTree pciCaliTree(const PciCaliSpec& spec, bool hasOutputs)
{
    CaliTree tree = {
        .solutions = {reference(spec), automaticInputs(spec), manualInputs(spec)},
        .translated = true,
        .goldBackup = true,
    };
    if (hasOutputs) {
        addOutputs(tree, *spec.outputs);
    }
    return tree;
}
