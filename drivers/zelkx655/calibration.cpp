#include "drivers/zelkx655/calibration.h"

namespace {

using Base = FirstGenerationCalibration;

const FirstGenerationCaliSpec kCard = {
    .trims = {0, 2, 3, 4, 9, 10, 11, 12},
    .selectors = {0x300, 0, 0x100, 0, 0x200, 0, 0, 0, 0, 0x500, 0x700, 0x400, 0x600},
    .alwaysSelects = true,
    .afterInputCode = 5,
};

constexpr uint32_t kInputRun = 0x11;
constexpr uint32_t kRounds = 12; // of bipolar offset and gain

// clang-format off
enum InputStep : uint32_t { BipolarOffset, InputGain, UnipolarOffset };
constexpr struct {
    const wchar_t* description;
    const wchar_t* target; // by hand
    uint32_t trim;
    uint32_t path;
    CaliWindow window;
} kInputSteps[] = {
    {L"Adjust Bipolar offset voltage of A/D",  L"2047.8 ~ 2048.2", 3, Base::pathOf(Base::Ground,    Base::Bipolar5),  {2047.8, 2048.1}},
    {L"Adjust Gain value of A/D",              L"4094.9 ~ 4095.1", 4, Base::pathOf(Base::Reference, Base::Bipolar5),  {4094, 4096}},
    {L"Adjust Unipolar offset voltage of A/D", L"0 ~ 0.1",         2, Base::pathOf(Base::Ground,    Base::Unipolar5), {0, 0.1}},
};
// clang-format on

constexpr const wchar_t* kGainTargets[] = {L" 9.994 ~ 9.996", L" 4.9965 ~ 4.9985", L" 9.9965 ~ 9.9985",
                                           L" 4.9978 ~ 4.9998"}; // by the row of the range
constexpr CaliText kMeterAtReference = texts::kMeterAt.with(L"TP0", L"TP1");

CaliSubject withId(uint32_t id, CaliSubject subject)
{
    subject.id = id;
    return subject;
}

CaliSubject reference(uint32_t id)
{
    return Base::byHand(withId(id, Base::subject(L"Adjust 5V reference voltage", Base::kReferenceTrim)),
                        L"Adjust the voltage TP0(+) between TP1(-) to 5V.", L"4.9988 ~ 5.0012");
}

CaliSubject inputStep(uint32_t id, uint32_t step)
{
    return withId(id, Base::subject(kInputSteps[step].description, kInputSteps[step].trim, {.item = step}));
}

CaliSubject outputPoint(uint32_t id, CaliText description, const CaliPlace& place)
{
    return withId(id, Base::outputPoint(description, place));
}

std::vector<CaliSection> automaticInputs()
{
    CaliSection source = {0x01, kInputsByHand, texts::kReferenceSource, kMeterAtReference};
    source.subjects = {reference(0x01)};
    CaliSection run = {kInputRun, kInputsBatch, L"AI Auto Calibration Procedure", texts::kStartOrStop};
    run.subjects = {inputStep(0x011, BipolarOffset), inputStep(0x111, InputGain),
                    inputStep(0x211, UnipolarOffset)};
    return {source, run};
}

std::vector<CaliSection> manualInputs()
{
    constexpr CaliText kProcedure = L"AI Manual Calibration Procedure {item}";
    std::vector<CaliSection> sections = {{0x02, kInputsByHand, kProcedure, kMeterAtReference}};
    sections[0].subjects = {reference(0x02)};
    for (const uint32_t step : {BipolarOffset, InputGain, UnipolarOffset}) {
        const uint32_t id = (step + 1) << 4 | 2;
        sections.push_back({id,
                            kInputsByHand,
                            kProcedure,
                            L"Setting the adjusting code to make the 'Read Value' within 'Target'.\r\n",
                            {.item = step + 1}});
        sections.back().subjects = {Base::byHand(
            inputStep(id, step), L"Click the [Code] spin button until the [Read Value] within the [Target].",
            kInputSteps[step].target)};
    }
    return sections;
}

std::vector<CaliSection> automaticOutputs()
{
    std::vector<CaliSection> sections;
    for (const VRG_INFO& range : kCalibratedOutputRanges) {
        CaliSection section = {rowOf(range) << 4 | 3,
                               kOutputsBatch,
                               L"AO Auto Calibration {range}",
                               texts::kOutputSteps,
                               {.range = &range}};
        for (uint32_t index = 0; index < 4; index++) {
            section.subjects.push_back(outputPoint(index << 8 | section.id,
                                                   L"Adjust CH{channel}, {1}Voltage of D/A",
                                                   {index / 2, &range, CaliKind(index % 2)}));
        }
        sections.push_back(section);
    }
    return sections;
}

std::vector<CaliSection> manualOutputs()
{
    std::vector<CaliSection> sections;
    for (uint32_t index = 0; index < 16; index++) {
        const uint32_t id = index << 4 | 4;
        const uint32_t row = index / 2 % 4;
        const CaliPlace place = {index / 8, &kCalibratedOutputRanges[row], CaliKind(index % 2)};
        sections.push_back({id,
                            kOutputsByHand,
                            L"AO Manual Calibration Procedure {item}",
                            texts::kMeterAtOutput,
                            {.item = index}});
        sections.back().subjects = {
            Base::byHand(outputPoint(id, L"CH{channel}, {range}, {1}Voltage of D/A", place),
                         L"Adjust CH{channel}output within the [Target].",
                         place.isGain() ? kGainTargets[row] : L"-0.0005 ~ 0.0005 V")};
    }
    return sections;
}

CaliTree tree()
{
    CaliTree tree = Base::solutions(
        {automaticInputs(), manualInputs(), automaticOutputs(), manualOutputs()},
        L"Selecting the Calibration Section [Reference source voltage calibration] and calibrating it");
    tree.solutionBits = 0xF;
    return tree;
}

} // namespace

Kx655Calibration::Kx655Calibration(DeviceModule& device)
    : FirstGenerationCalibration(device, tree(), kCard)
{
}

bool Kx655Calibration::usesOutputs(const CaliSection& section) const
{
    return section.subjects[0].place.range != nullptr;
}

ErrorCode Kx655Calibration::prepareInputs(const CaliSubject& subject)
{
    write({{InputClock, 0},
           {InputControl, 0},
           {Path, 0},
           {InputLoad, kLoaded},
           {InputScanLength, kLongestScan},
           {InputSingleScans, 1},
           {ConversionDivider, kFastDivider},
           {ScanDivider, kFastDivider},
           {Path, kInputSteps[subject.place.item].path},
           {InputControl, kRuns},
           {InputClock, 1},
           {InputLoad, kLoaded | kRuns}});
    return Success;
}

void Kx655Calibration::prepareOutputRun()
{
    write({{InputClock, 0},
           {InputLoad, kLoaded},
           {InputEnable, 1},
           {ConversionDivider, kFastDivider},
           {ScanDivider, kFastDivider},
           {InputControl, read(InputControl) | kRuns},
           {InputClock, 1},
           {InputLoad, 1},
           {ConversionDivider, kFastDivider},
           {ScanDivider, kFastDivider},
           {OutputClock, 0},
           {OutputDivider, kFastDivider},
           {OutputEnable, 1}});
}

void Kx655Calibration::haltPacers()
{
    write({{InputControl, read(InputControl)}, {InputClock, 0}});
    haltOutputs();
}

void Kx655Calibration::haltOutputs()
{
    write({{OutputControl, read(OutputControl)}, {OutputClock, 0}});
}

void Kx655Calibration::resumeInputs()
{
    write({{InputControl, read(InputControl) | kRuns}, {InputClock, 1}});
}

void Kx655Calibration::resumeOutputs()
{
    write({{OutputClock, 1}});
}

// The unipolar offset follows in any case.
void Kx655Calibration::run(const CaliSection& section)
{
    if (section.id != kInputRun) {
        FirstGenerationCalibration::run(section);
        return;
    }
    const CaliSubject& offset = section.subjects[BipolarOffset];
    const CaliSubject& gain = section.subjects[InputGain];
    if (runStep(offset)) {
        runStep(gain, [&](CaliCodes& codes) { return calibrateGain(gain, offset, codes); });
    }
    runStep(section.subjects[UnipolarOffset]);
}

// Both are searched again while the gain upsets the offset. The gain's subject runs all that time, so that a
// program which follows the subjects in their order does not get ahead of the run. When either is not found
// again, both get their former codes back.
bool Kx655Calibration::calibrateGain(const CaliSubject& gain, const CaliSubject& offset, CaliCodes& codes)
{
    const CaliCodes before = shown(offset.id).value_or(CaliCodes());
    bool offsetIsUpset = false;
    for (uint32_t round = 1; calibrate(gain, codes); round++) {
        write({{Path, kInputSteps[BipolarOffset].path}});
        if (round == kRounds || check(kInputSteps[BipolarOffset].window) == SearchEnd::Found) {
            return true;
        }
        offsetIsUpset = true;
        CaliCodes found;
        if (!calibrate(offset, found)) {
            break;
        }
        show(offset.id, CaliStateSucceeded, found);
    }
    if (offsetIsUpset) {
        show(offset.id, CaliStateFailed, before);
    }
    return false;
}

bool Kx655Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.place.range) {
        return calibrateOutput(subject, codes);
    }
    const auto& step = kInputSteps[subject.place.item];
    write({{Path, step.path}});
    const bool found = sweep(subject, step.trim, step.window, codes) == SearchEnd::Found;
    pause(1);
    return found;
}
