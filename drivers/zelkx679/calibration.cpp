#include "drivers/zelkx679/calibration.h"

namespace {

using enum Kx679Calibration::Trim;
using enum FirstGenerationCalibration::Source;
using enum FirstGenerationCalibration::Span;

const FirstGenerationCaliSpec kCard = {
    .trims = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12},
    .selectors = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0x500, 0x700, 0x400, 0x600},
    .afterInputCode = 20,
    .afterOutputMiss = 1,
};

constexpr uint32_t kReferenceSection = 0x101;
constexpr uint32_t kSlowDivider = 4999;
constexpr uint32_t kScansOn = 3; // in the inputs' control register
constexpr uint32_t kNarrowerSpan = 0x100000;
constexpr uint32_t kAmplifierGains = 4;
constexpr uint32_t kGainTrims[] = {UnipolarGainTrim, Gain5Trim, Gain2pt5Trim, Gain1pt25Trim};

constexpr CaliWindow kAtZero = {0, 0.1};
constexpr CaliWindow kAtFullScale = {65534.5, 65534.9};
constexpr CaliWindow kAtBipolarZero = {32767.5, 32768.5};
constexpr CaliWindow kAtBipolarFullScale = {65534.6, 65534.9};
constexpr CaliWindow kStillAtBipolarZero = {32767.8, 32768.5};
constexpr double kLargestSpread = 0.5;

// How the trims of the inputs are measured: by a path, or on channel 0 with a gain code.
struct Measurement {
    uint32_t path;
    uint32_t gain;
};

constexpr Measurement measurementOf(uint32_t trim)
{
    // clang-format off
    constexpr Measurement kOfTrims[] = {
        {FirstGenerationCalibration::pathOf(Ground,    Bipolar5),      0x00}, // amplifier
        {FirstGenerationCalibration::pathOf(Ground,    Unipolar10),    0x10}, // offsets
        {FirstGenerationCalibration::pathOf(Ground,    Bipolar10),     0x04},
        {FirstGenerationCalibration::pathOf(Reference, Bipolar10),     0x04}, // gains
        {FirstGenerationCalibration::pathOf(Reference, Unipolar10),    0x10},
        {FirstGenerationCalibration::pathOf(Output0,   Unipolar5),     0x11},
        {FirstGenerationCalibration::pathOf(Output0,   Unipolar2pt5),  0x12},
        {FirstGenerationCalibration::pathOf(Output0,   Unipolar1pt25), 0x13},
    };
    // clang-format on
    return kOfTrims[trim - AmplifierTrim];
}

// Searches and checks of a step, each with how often it is tried. One that succeeds is enough, if none is
// broken off.
bool oneSucceeds(std::initializer_list<std::pair<uint32_t, std::function<SearchEnd()>>> attempts)
{
    bool found = false;
    for (const auto& [tries, attempt] : attempts) {
        SearchEnd end = SearchEnd::NoCodeIsRight;
        for (uint32_t tried = 0; tried < tries && end == SearchEnd::NoCodeIsRight; tried++) {
            end = attempt();
        }
        if (end == SearchEnd::BrokenOff) {
            return false;
        }
        found = found || end == SearchEnd::Found;
    }
    return found;
}

} // namespace

Kx679Calibration::Kx679Calibration(DeviceModule& device)
    : FirstGenerationCalibration(device, kx679CaliTree(), kCard)
{
}

uint32_t Kx679Calibration::subject_AdjCodeGetCurrentState(ObjectId id, double* value, uint32_t* count,
                                                          uint32_t* codes)
{
    const uint32_t state =
        FirstGenerationCalibration::subject_AdjCodeGetCurrentState(id, value, count, codes);
    if (codes && !m_tree.subject(id)) {
        codes[0] = 1;
    }
    return state;
}

// The first reference and ids that name no section have nothing to run, which is no error here.
ErrorCode Kx679Calibration::refuse(ObjectId id, CaliWork asked) const
{
    const bool ignored = asked == CaliWork::Run && (id == kReferenceSection || !m_tree.section(id));
    return ignored ? Success : ErrorFuncNotSpted;
}

// ---------------------------------------------------------------------------------------------
// The pacers

bool Kx679Calibration::usesOutputs(const CaliSection& section) const
{
    return section.id != kReferenceSection;
}

void Kx679Calibration::haltInputs(uint32_t path)
{
    write({{InputClock, 0},
           {InputControl, 0},
           {Path, path},
           {InputScanLength, kLongestScan},
           {InputLoad, kLoaded},
           {InputSingleScans, 1},
           {ConversionDivider, kSlowDivider},
           {ScanDivider, kSlowDivider},
           {OutputSectionGate, 0},
           {OutputScanGate, 0}});
}

void Kx679Calibration::startInputs()
{
    write({{InputControl, kScansOn}, {InputLoad, kLoaded | kRuns}});
}

void Kx679Calibration::prepareOutputRun()
{
    write({{InputControl, read(InputControl) & ~kRuns},
           {ConversionDivider, kFastDivider},
           {ScanDivider, kFastDivider},
           {OutputControl, read(OutputControl)},
           {OutputDivider, kFastDivider},
           {OutputEnable, 1}});
}

void Kx679Calibration::haltPacers()
{
    write({{InputControl, read(InputControl) & ~kRuns}});
    haltOutputs();
}

void Kx679Calibration::haltOutputs()
{
    write({{OutputControl, read(OutputControl) & ~kRuns}});
}

void Kx679Calibration::resumeInputs()
{
    write({{InputControl, read(InputControl) | kRuns}});
}

void Kx679Calibration::resumeOutputs()
{
    write({{OutputControl, read(OutputControl) | kRuns}});
}

// Output 0 gives the full scale of a narrow range: half of 10 V, or half or a quarter of 5 V.
void Kx679Calibration::driveForGain(uint32_t trim)
{
    write({{OutputRanges, trim == Gain5Trim}});
    setOutput(0, trim == Gain1pt25Trim ? kMidScale / 2 : kMidScale);
}

void Kx679Calibration::switchTo(uint32_t path)
{
    write({{Path, path}});
    pause(kSettlingTime);
}

// For the time in which the amplifier is measured
bool Kx679Calibration::clearGains(const CaliSubject& subject)
{
    for (const uint32_t gain : kGainTrims) {
        if (!tryTrim(subject, gain, 0)) {
            return false;
        }
        rest(kSettlingTime);
    }
    return true;
}

// Of what 0 V reads as at the amplifier's gains
std::optional<double> Kx679Calibration::amplifierSpread()
{
    double means[kAmplifierGains];
    for (uint32_t gain = 0; gain < kAmplifierGains; gain++) {
        set({Path}, pathOf(Ground, Bipolar5) + gain * kNarrowerSpan);
        const std::optional<double> value = measure();
        if (!value) {
            return std::nullopt;
        }
        means[gain] = *value;
    }
    return std::ranges::max(means) - std::ranges::min(means);
}

// ---------------------------------------------------------------------------------------------
// By hand

ErrorCode Kx679Calibration::prepareInputs(const CaliSubject& subject)
{
    const uint32_t trim = subject.trims[0];
    haltInputs(0);
    write({{OutputEnable, 1}});
    if (m_tree.sectionOf(subject.id)->id != kExternalSource) {
        write({{Path, measurementOf(trim).path}});
        if (trim >= Gain5Trim) {
            driveForGain(trim);
        }
    } else if (trim != AmplifierTrim) {
        write({{FirstInputGain, measurementOf(trim).gain}});
    }
    if (trim == AmplifierTrim && !clearGains(subject)) {
        return ErrorFuncBusy;
    }
    startInputs();
    return Success;
}

std::optional<double> Kx679Calibration::watch(const CaliSubject& subject)
{
    return subject.trims[0] == AmplifierTrim ? amplifierSpread() : measure();
}

// ---------------------------------------------------------------------------------------------
// Automatically

// Results of earlier runs of the solution are forgotten.
ErrorCode Kx679Calibration::prepareRun(const CaliSection& started)
{
    if (ErrorCode result = FirstGenerationCalibration::prepareRun(started)) {
        return result;
    }
    for (const CaliSection& section : m_tree.solution(started.id)->sections) {
        for (const CaliSubject& subject : section.subjects) {
            show(subject.id, CaliStateIdle, shown(subject.id).value_or(CaliCodes()));
        }
    }
    if (started.id == kInputRun) {
        haltInputs(pathOf(Ground, Bipolar5));
        startInputs();
        rest(1);
    }
    return Success;
}

// A step that was stopped has not passed, whatever its searches had found by then.
bool Kx679Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (m_tree.sectionOf(subject.id)->id != kInputRun) {
        return calibrateOutput(subject, codes);
    }
    return calibrateInputStep(subject, codes) && pause(kSettlingTime);
}

bool Kx679Calibration::calibrateInputStep(const CaliSubject& subject, CaliCodes& codes)
{
    switch (subject.place.item) {
    case AmplifierStep:
        return calibrateAmplifier(subject, codes);
    case UnipolarStep:
        return calibrateUnipolar(subject, codes);
    case BipolarStep:
        return calibrateBipolar(subject, codes);
    case OutputStep:
        return calibrateOutputAsSource(subject, codes);
    default:
        return calibrateNarrowGain(subject, codes);
    }
}

// Where the inputs see no ground, the spread is small with any code.
bool Kx679Calibration::calibrateAmplifier(const CaliSubject& subject, CaliCodes& codes)
{
    const auto spreadWith = [&](uint32_t code) {
        return tryTrim(subject, AmplifierTrim, code) && pause(kSettlingTime) ? amplifierSpread()
                                                                             : std::nullopt;
    };
    const auto isSmall = [](double spread) { return spread < kLargestSpread; };
    const auto tryCode = [&] { return spreadWith(codes.codes[0]); };
    if (!clearGains(subject) ||
        sweep(subject, AmplifierTrim, kInputSweeps, codes, tryCode, isSmall) != SearchEnd::Found) {
        return false;
    }
    const std::optional<double> elsewhere = spreadWith(codes.codes[0] ^ kMiddleCode);
    if (!elsewhere || isSmall(*elsewhere) || !tryTrim(subject, AmplifierTrim, codes.codes[0])) {
        return false;
    }
    return std::ranges::all_of(kGainTrims, [this](uint32_t gain) { return takeBack(gain); });
}

SearchEnd Kx679Calibration::sweepAtItsPath(const CaliSubject& subject, uint32_t trim, CaliWindow window,
                                           CaliCodes& codes)
{
    switchTo(measurementOf(trim).path);
    return sweep(subject, trim, window, codes);
}

bool Kx679Calibration::calibrateUnipolar(const CaliSubject& subject, CaliCodes& codes)
{
    const auto attempt = [&] {
        SearchEnd end = sweepAtItsPath(subject, UnipolarOffsetTrim, kAtZero, codes);
        if (end == SearchEnd::Found) {
            end = sweepAtItsPath(subject, UnipolarGainTrim, kAtFullScale, codes);
        }
        if (end == SearchEnd::Found) {
            switchTo(measurementOf(UnipolarOffsetTrim).path);
            end = check(kAtZero);
        }
        return end;
    };
    return oneSucceeds({{2, attempt}});
}

bool Kx679Calibration::calibrateBipolar(const CaliSubject& subject, CaliCodes& codes)
{
    const auto offset = [&] { return sweepAtItsPath(subject, BipolarOffsetTrim, kAtBipolarZero, codes); };
    const auto gain = [&] { return sweepAtItsPath(subject, BipolarGainTrim, kAtBipolarFullScale, codes); };
    const auto still = [&] {
        switchTo(measurementOf(BipolarOffsetTrim).path);
        return check(kStillAtBipolarZero);
    };
    return oneSucceeds({{3, offset}, {3, gain}, {3, still}});
}

// The inputs measure the positive half of the output's range.
bool Kx679Calibration::calibrateOutputAsSource(const CaliSubject& subject, CaliCodes& codes)
{
    const uint32_t channel = subject.place.channel;
    const VRG_INFO& range = *subject.place.range;
    const uint32_t gainTrim = subject.trims[0];
    const uint32_t zero = isBipolar(range) ? kMidScale : 0;
    const auto drive = [&](uint32_t sample) {
        setOutput(channel, sample);
        pause(kSettlingTime);
    };
    write({{OutputEnable, 1},
           {OutputRanges, rangeCodeOf(range) << 8 * channel},
           {Path, pathOf(channel == 0 ? Output0 : Output1, range.RangeHigh == 10 ? Unipolar10 : Unipolar5)}});
    const auto offset = [&] {
        drive(zero);
        return sweep(subject, gainTrim - 1, kAtZero, codes);
    };
    const auto gain = [&] {
        drive(fullScale());
        return sweep(subject, gainTrim, kAtFullScale, codes);
    };
    const auto still = [&] {
        drive(zero);
        return check(kAtZero);
    };
    return oneSucceeds({{2, offset}, {3, gain}, {3, still}});
}

bool Kx679Calibration::calibrateNarrowGain(const CaliSubject& subject, CaliCodes& codes)
{
    const uint32_t trim = subject.trims[0];
    write({{OutputEnable, 1}});
    driveForGain(trim);
    const auto attempt = [&] { return sweepAtItsPath(subject, trim, kAtFullScale, codes); };
    return oneSucceeds({{2, attempt}});
}
