// The tree and the texts of the KX-679's calibration.
#include "drivers/zelkx679/calibration.h"

namespace {

using enum Kx679Calibration::Trim;
using enum Kx679Calibration::Step;
using Base = FirstGenerationCalibration;

constexpr const VRG_INFO* kBipolar10 = &kCalibratedOutputRanges[0];
constexpr const VRG_INFO* kBipolar5 = &kCalibratedOutputRanges[1];
constexpr const VRG_INFO* kUnipolar10 = &kCalibratedOutputRanges[2];
constexpr const VRG_INFO* kUnipolar5 = &kCalibratedOutputRanges[3];

// clang-format off
// Each shows the code of the trim that it finds last.
constexpr struct {
    const wchar_t* description;
    uint32_t trim;
    CaliPlace place;
} kAutomaticSteps[] = {
    {L"PGA of A/D",                  AmplifierTrim,    {.item = AmplifierStep}},
    {L"Unipolar offset of A/D(10V)", UnipolarGainTrim, {.item = UnipolarStep}},
    {L"Bipolar offset of A/D(10V)",  BipolarGainTrim,  {.item = BipolarStep}},
    {L"CH0 Unipolar of D/A(10V)",    10,               {0, kUnipolar10, {}, OutputStep}},
    {L"CH0 Bipolar of D/A(10V)",     10,               {0, kBipolar10, {}, OutputStep}},
    {L"CH1 Unipolar of D/A(10V)",    12,               {1, kUnipolar10, {}, OutputStep}},
    {L"CH1 Bipolar of D/A(10V)",     12,               {1, kBipolar10, {}, OutputStep}},
    {L"The Gain of A/D(5V)",         Gain5Trim,        {.item = NarrowGainStep}},
    {L"CH0 Unipolar of D/A(5V)",     10,               {0, kUnipolar5, {}, OutputStep}},
    {L"CH0 Bipolar of D/A(5V)",      10,               {0, kBipolar5, {}, OutputStep}},
    {L"CH1 Unipolar of D/A(5V)",     12,               {1, kUnipolar5, {}, OutputStep}},
    {L"CH1 Bipolar of D/A(5V)",      12,               {1, kBipolar5, {}, OutputStep}},
    {L"The Gain of A/D(2.5V)",       Gain2pt5Trim,     {.item = NarrowGainStep}},
    {L"The Gain of A/D(1.25V)",      Gain1pt25Trim,    {.item = NarrowGainStep}},
};

constexpr struct {
    const wchar_t* description;
    const wchar_t* target;
    uint32_t trim;
} kManualSteps[] = {
    {L"Step1.Adjust PGA of AD",                           L"0 ~ 0.5",             AmplifierTrim},
    {L"Step2.Adjust Unipolar Offset Voltage of A/D(10V)", L"0 ~ 0.1",             UnipolarOffsetTrim},
    {L"Step3.Adjust Unipolar Gain Voltage of A/D(10V)",   L"65534.50 ~ 65534.90", UnipolarGainTrim},
    {L"Step4.Adjust Bipolar Offset Voltage of A/D(10V)",  L"32767.50 ~ 32768.50", BipolarOffsetTrim},
    {L"Step5.Adjust Bipolar Gain Voltage of A/D(10V)",    L"65534.50 ~ 65534.90", BipolarGainTrim},
    {L"Step6.Adjust Gain Value of A/D(5V)",               L"65534.50 ~ 65534.90", Gain5Trim},
    {L"Step7.Adjust Gain Value of A/D(2.5V)",             L"65534.50 ~ 65534.90", Gain2pt5Trim},
    {L"Step8.Adjust Gain Value of A/D(1.25V)",            L"65534.50 ~ 65534.90", Gain1pt25Trim},
};

constexpr struct {
    const wchar_t* ofSection;
    const wchar_t* ofSubject;
    const wchar_t* gainTarget;
} kRangeTexts[] = {
    {L"Auto Calibration -10~10 V", L"+/-10V", L"9.999624 ~ 9.999776 V"},
    {L"Auto Calibration -5~5 V",   L"+/-5V",  L"4.999772 ~ 4.999924 V"},
    {L"Auto Calibration 0~10 V",   L"0~10V",  L"9.999772 ~ 9.999924 V"},
    {L"Auto Calibration 0~5 V",    L"0~5V",   L"4.999848 ~ 5 V"},
};

constexpr CaliText kStepByStep =
    L"{1}Setting the adjusting code to make the 'Read Value' within 'Target'.\r\n"
    L"When Step 3 is finished, please back to Step 2 until Step 2 passed(Check unipolar calibration is correct).\r\n"
    L"When Step 5 is finished, please back to Step 4 until Step 4 passed(Check biopolar calibration is correct).";
constexpr const wchar_t* kSpin = L"Click the [Code] spin button until the [Read Value] within the [Target].\r\n";
// clang-format on

CaliSection reference(uint32_t id, CaliSectionType type, CaliText description, CaliText ofSubject)
{
    CaliSection section = {id, type, description, texts::kMeterAt.with(L"TP801", L"TP800")};
    section.addNumbered(Base::byHand(Base::subject(ofSubject, Base::kReferenceTrim),
                                     L"Adjust the voltage TP801(+) between TP800(-) to 10V.",
                                     L"9.99999 ~ 10.00002"));
    return section;
}

std::vector<CaliSection> automaticInputs()
{
    CaliSection source =
        reference(0x101, kInputsByHand, texts::kReferenceSource, L"Adjust 10V reference voltage");
    source.subjects[0].value = RestingValue::None;
    CaliSection run = {Kx679Calibration::kInputRun, kInputsBatch, L"Auto Calibration Procedure",
                       texts::kStartOrStop};
    for (const auto& step : kAutomaticSteps) {
        run.addNumbered(Base::subject(step.description, step.trim, step.place));
    }
    return {source, run};
}

std::vector<CaliSection> manualInputs()
{
    std::vector<CaliSection> sections = {
        {0x102, kInputsByHand, L"Manual Calibration by Internal Voltage Source", kStepByStep},
        {Kx679Calibration::kExternalSource, kInputsByHand, L"Manual Calibration by External Voltage Source",
         kStepByStep.with(L"Please input source from AI Channel 0. ")},
    };
    for (CaliSection& section : sections) {
        for (const auto& step : kManualSteps) {
            section.addNumbered(Base::byHand(Base::subject(step.description, step.trim), kSpin, step.target));
        }
    }
    return sections;
}

std::vector<CaliSection> automaticOutputs()
{
    constexpr CaliText kAdjust = L"Adjust CH{channel} {1} Voltage of D/A.";
    std::vector<CaliSection> sections;
    for (const VRG_INFO& range : kCalibratedOutputRanges) {
        CaliSection section = {(rowOf(range) + 1) << 8 | 3, kOutputsBatch,
                               kRangeTexts[rowOf(range)].ofSection, texts::kOutputSteps};
        for (const uint32_t channel : {0, 1}) {
            for (const CaliKind kind : kOffsetAndGain) {
                section.addNumbered(Base::outputPoint(kAdjust, {channel, &range, kind}));
            }
        }
        sections.push_back(section);
    }
    return sections;
}

std::vector<CaliSection> manualOutputs()
{
    constexpr CaliText kPoint = L"CH{channel}, {2}, {1}";
    CaliSection points = {0x204, kOutputsByHand, L"AO Manual Calibration Procedure", texts::kMeterAtOutput};
    for (const uint32_t channel : {0, 1}) {
        for (const VRG_INFO& range : kCalibratedOutputRanges) {
            for (const CaliKind kind : kOffsetAndGain) {
                const CaliPlace place = {channel, &range, kind};
                const auto& ofRange = kRangeTexts[rowOf(range)];
                points.addNumbered(Base::byHand(Base::outputPoint(kPoint, place, ofRange.ofSubject),
                                                L"Adjust AO channel {channel} output within the [Target].",
                                                place.isGain() ? ofRange.gainTarget : L"-0.076 ~ 0.076 mV"));
            }
        }
    }
    return {reference(0x104, kOutputsByHand, L"Adjust Reference Voltage", L"Adjust Reference Voltage"),
            points};
}

} // namespace

CaliTree kx679CaliTree()
{
    return Base::solutions({automaticInputs(), manualInputs(), automaticOutputs(), manualOutputs()},
                           L"Select reference Voltage source from internal or external.");
}
