#include "drivers/common/calibration/first_generation_calibration.h"

#include <math.h>

#include <utility>

namespace {

// One register takes a command or a trim's number from bit 16 on, and a code below it. It keeps its top byte
// in writes that don't wait.
constexpr TrimPort kPort = {.busy = {0x40, 4, 0x01000000},
                            .command = {0x44},
                            .data = {0x44, 4, 0xFFFF},
                            .patience = {.looks = 1000, .milliseconds = 1}};
constexpr uint32_t kTopByte = 0xFF000000;
enum Command : uint32_t { LoadCodes = 0x70, OpenSession = 0x71, StoreCodes = 0x72 };

constexpr uint32_t kSamples = 5000;
constexpr uint32_t kOutputSweeps = 20;
constexpr double kFullScaleTolerance = 0.15;

} // namespace

// ---------------------------------------------------------------------------------------------
// The tree

CaliTree FirstGenerationCalibration::solutions(std::array<std::vector<CaliSection>, 4> sections,
                                               const wchar_t* firstManualStep)
{
    const auto steps = [&](CaliText text) {
        return text.with(texts::kStopFirst, texts::kSaveAfterwards, firstManualStep);
    };
    // clang-format off
    std::vector<CaliSolution> list = {
        {1, kAutomaticInputs, L"AI Auto Calibration", steps(
            L"{1}1. Selecting the Calibration Section [Reference source voltage calibration] and calibrating it.\r\n"
            L"2. Selecting the Calibration Section [Auto Calibration Procedure] and calibrating it.\r\n3. {2}"),
         sections[0]},
        {2, kManualInputs, L"AI Manual Calibration", steps(
            L"{1}1. {3}\r\n2. Selecting the subject to calibrate.\r\n"
            L"3. Click the [Code] spin button until the 'Read Value' within the 'Target'.\r\n4. {2}"),
         sections[1]},
        {3, kAutomaticOutputs, L"AO Auto Calibration", steps(
            L"{1}1. Please execute analog input auto calibration firstly.\r\n"
            L"2. Select the range of D/A channels to calibrate.\r\n"
            L"3. Press [Start] button to calibrate the D/A channels.\r\n4. {2}"),
         sections[2]},
        {4, kManualOutputs, L"AO Manual Calibration", steps(
            L"{1}1. Please execute analog input auto calibration firstly.\r\n"
            L"2. Setting the Calibration Section [Adjust Reference Voltage] and calibrating it.\r\n"
            L"3. Setting the Calibration Section [AO Manual Calibration Procedure] and calibrating it.\r\n4. {2}"),
         sections[3]},
    };
    // clang-format on
    list[0].sections[0].terminates = true; // the reference's
    return {
        .solutions = std::move(list),
        .unlisted = subject({}, 0),
        .sectionCodes = 0,
        .noCodes = Success,
        .stopsAnyAdjustment = true,
        .savesWhileAdjusting = true,
    };
}

CaliSubject FirstGenerationCalibration::subject(CaliText description, uint32_t trim, CaliPlace place)
{
    return {.description = description,
            .instruction = L"",
            .target = L"",
            .place = place,
            .trims = {trim},
            .limits = CodeLimits{0, 0},
            .value = RestingValue::Zero};
}

CaliSubject FirstGenerationCalibration::outputPoint(CaliText description, const CaliPlace& place,
                                                    const wchar_t* word)
{
    return subject(description.with(place.isGain() ? L"Gain" : L"Offset", word),
                   kFirstOutputTrim + 2 * place.channel + place.isGain(), place);
}

CaliSubject FirstGenerationCalibration::byHand(CaliSubject subject, CaliText instruction, CaliText target)
{
    subject.instruction = instruction;
    subject.target = target;
    subject.limits = kByteCodes;
    return subject;
}

FirstGenerationCalibration::FirstGenerationCalibration(DeviceModule& device, CaliTree tree,
                                                       const FirstGenerationCaliSpec& spec)
    : CardCaliModule(device, std::move(tree), kPort)
    , m_spec(spec)
{
}

uint32_t FirstGenerationCalibration::solution_getAuxImage(ObjectId, uint32_t* image)
{
    if (image) {
        *image = 0;
    }
    return 0;
}

// Every subject shows its code from the start, also while the module works. A card that is busy opens all the
// same.
void FirstGenerationCalibration::reload()
{
    if (!m_kernel.writable()) {
        return;
    }
    for (const CaliSolution& solution : m_tree.solutions) {
        for (const CaliSection& section : solution.sections) {
            for (const CaliSubject& each : section.subjects) {
                CaliCodes codes = shown(each.id).value_or(
                    CaliCodes{.value = each.value == RestingValue::None ? kNoValue : 0});
                if (readKept(each.trims[0], codes.codes[0]) != Success) {
                    return;
                }
                show(each.id, stateOf(each.id), codes);
            }
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Trims

ErrorCode FirstGenerationCalibration::readTrim(uint32_t number, uint32_t& code)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(kPort.command, (kReadTrim | number) << 16);
    code = get(kPort.data);
    return Success;
}

// Not a code that an adjustment has put on trial.
ErrorCode FirstGenerationCalibration::readKept(uint32_t number, uint32_t& code)
{
    const ErrorCode result = readTrim(number, code);
    code = formerCode(number).value_or(code);
    return result;
}

ErrorCode FirstGenerationCalibration::writeTrim(uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    const uint32_t selector = m_spec.alwaysSelects ? m_spec.selectors[number] : 0;
    set(kPort.command, number << 16 | selector | (code & kByteCodes.high));
    set(kPort.command, (kReadTrim | number) << 16);
    return Success;
}

// A card may report more bits than the code's.
bool FirstGenerationCalibration::holds(uint32_t number, uint32_t code)
{
    uint32_t held = 0;
    return readTrim(number, held) == Success && ((held ^ code) & kByteCodes.high) == 0;
}

void FirstGenerationCalibration::writeAtOnce(uint32_t trim, uint32_t word)
{
    const std::lock_guard hold(m_kernel);
    set(kPort.command, (get(kPort.command) & kTopByte) | trim << 16 | word);
}

ErrorCode FirstGenerationCalibration::sendCommand(uint32_t command)
{
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(kPort.command, command << 16);
    set(kPort.command, (kReadTrim | command) << 16);
    return Success;
}

ErrorCode FirstGenerationCalibration::openSession()
{
    const ErrorCode result = sendCommand(OpenSession);
    rest(1);
    return result;
}

ErrorCode FirstGenerationCalibration::store(CaliStorage command)
{
    return command == CaliStorage::Save ? save() : load();
}

ErrorCode FirstGenerationCalibration::load()
{
    const ErrorCode result = openSession();
    return result ? result : sendCommand(LoadCodes);
}

// A session stores what is written in it: the codes at work, whoever has set them.
ErrorCode FirstGenerationCalibration::save()
{
    std::map<uint32_t, uint32_t> codes;
    for (const uint32_t trim : m_spec.trims) {
        if (ErrorCode result = readKept(trim, codes[trim])) {
            return result;
        }
    }
    if (ErrorCode result = openSession()) {
        return result;
    }
    for (const auto& [trim, code] : codes) {
        writeAtOnce(trim, code);
    }
    const ErrorCode result = sendCommand(StoreCodes);
    if (result == Success) {
        reload();
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Setting the card up, and back

bool FirstGenerationCalibration::clockedWorkRuns(const CaliSection& section) const
{
    return m_inputs->isRunning() || (usesOutputs(section) && m_outputs->isRunning());
}

// The path that an adjustment measures goes through all inputs, and both outputs have one range.
CalibrationClaim::Channels FirstGenerationCalibration::channelsTaken(const CaliSubject& subject,
                                                                     CaliWork) const
{
    return subject.trims[0] == kReferenceTrim ? CalibrationClaim::Channels() : CalibrationClaim::kAll;
}

void FirstGenerationCalibration::write(std::initializer_list<std::pair<Register, uint32_t>> values)
{
    for (const auto& [offset, value] : values) {
        (offset >= OutputClock ? m_outputsUsed : m_inputsUsed) = true;
        if (offset == FirstInputGain || offset == OutputEnable || offset >= OutputRanges) {
            borrow({offset}, value);
        } else {
            set({offset}, value);
        }
    }
}

void FirstGenerationCalibration::setOutput(uint32_t channel, uint32_t sample)
{
    write({{Register(FirstOutputSample + channel * sizeof(uint32_t)), sample}});
}

// Both outputs go into the range, and the inputs measure one of them in the same.
void FirstGenerationCalibration::selectOutput(const CaliPlace& place)
{
    constexpr Span kSpans[] = {Bipolar10, Bipolar5, Unipolar10, Unipolar5};
    const uint32_t code = rangeCodeOf(*place.range);
    haltPacers();
    write({{OutputRanges, code << 8 | code},
           {Path, pathOf(place.channel == 0 ? Output0 : Output1, kSpans[rowOf(*place.range)])}});
}

// The pacers go again, and the inputs measure the output at its point.
void FirstGenerationCalibration::driveOutput(const CaliPlace& place)
{
    selectOutput(place);
    resumeInputs();
    write({{InputLoad, kLoaded}});
    setOutput(place.channel, testSample(place));
    resumeOutputs();
    write({{OutputLoad, kLoaded},
           {OutputLoad, kLoaded | kRuns},
           {OutputLoad, kLoaded},
           {InputLoad, kLoaded | kRuns},
           {InputLoad, kLoaded}});
}

uint32_t FirstGenerationCalibration::testSample(const CaliPlace& place) const
{
    return place.isGain() ? fullScale() : isBipolar(*place.range) ? kMidScale : 0;
}

// Reading inputs once makes the pacer convert them, whatever it did before. Measurements need channel 0
// alone.
ErrorCode FirstGenerationCalibration::convertInputs(uint32_t count)
{
    uint32_t samples[kMaxChannels];
    return m_inputs->ReadSamples(0, count, samples, nullptr);
}

bool FirstGenerationCalibration::isWatched(const CaliSubject& subject) const
{
    return !subject.place.range && subject.trims[0] != kReferenceTrim;
}

ErrorCode FirstGenerationCalibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (ErrorCode result = readCodes(subject, codes)) {
        return result;
    }
    if (const CaliPlace& place = subject.place; place.range) {
        selectOutput(place);
        haltOutputs();
        write(
            {{OutputDivider, kFastDivider}, {OutputEnable, 1}, {OutputSectionGate, 0}, {OutputScanGate, 0}});
        setOutput(place.channel, testSample(place));
    }
    if (!isWatched(subject)) {
        return Success;
    }
    const ErrorCode result = convertInputs(1);
    return result ? result : prepareInputs(subject);
}

// The outputs take their samples back while the path is still on. With their rate, the inputs get their pace,
// and all of them go on converting, for those too who only read.
ErrorCode FirstGenerationCalibration::cleanUp(CaliWork)
{
    if (!m_inputsUsed) {
        return Success;
    }
    giveBack();
    write({{Path, 0}, {InputControl, 0}, {InputClock, 0}});
    ErrorCode ofOutputs = Success;
    if (m_outputsUsed) {
        haltOutputs();
        ofOutputs = reapply(m_outputs, {CFG_VrgTypeOfChannels});
    }
    const ErrorCode ofInputs =
        reapply(m_inputs, {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_SaiAutoConvertClockRate});
    if (ErrorCode result = firstFailure({ofOutputs, ofInputs, convertInputs(m_inputs->channelCount())})) {
        return result;
    }
    m_inputsUsed = false;
    m_outputsUsed = false;
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Sweeps

std::optional<double> FirstGenerationCalibration::measure() const
{
    const uint32_t window = RegWindow::page(1);
    const int shift = std::countr_zero(fullScale());
    return mean(kSamples, [&] { return m_registers.read<uint32_t>(window) >> shift; });
}

SearchEnd FirstGenerationCalibration::check(CaliWindow window) const
{
    const std::optional<double> value = measure();
    return !value                                        ? SearchEnd::BrokenOff
           : *value > window.low && *value < window.high ? SearchEnd::Found
                                                         : SearchEnd::NoCodeIsRight;
}

SearchEnd FirstGenerationCalibration::sweep(const CaliSubject& subject, uint32_t trim, uint32_t sweeps,
                                            CaliCodes& codes, const Measure& tryCode,
                                            const std::function<bool(double)>& isRight)
{
    constexpr uint32_t kCodes = kByteCodes.high + 1;
    for (uint32_t tried = 0; tried < sweeps * kCodes; tried++) {
        codes.codes[0] = tried % kCodes;
        const std::optional<double> value = tryCode();
        if (!value) {
            return SearchEnd::BrokenOff;
        }
        codes.value = *value;
        show(subject.id, CaliStateRunning, codes);
        if (isRight(*value)) {
            return holds(trim, codes.codes[0]) ? SearchEnd::Found : SearchEnd::BrokenOff;
        }
    }
    return SearchEnd::NoCodeIsRight;
}

SearchEnd FirstGenerationCalibration::sweep(const CaliSubject& subject, uint32_t trim, CaliWindow window,
                                            CaliCodes& codes)
{
    const auto tryCode = [&] {
        return tryTrim(subject, trim, codes.codes[0]) && pause(m_spec.afterInputCode) ? measure()
                                                                                      : std::nullopt;
    };
    const SearchEnd end = sweep(subject, trim, kInputSweeps, codes, tryCode,
                                [&](double value) { return value > window.low && value < window.high; });
    if (end != SearchEnd::NoCodeIsRight) {
        return end;
    }
    codes.codes[0] = *formerCode(trim);
    return takeBack(trim) ? end : SearchEnd::BrokenOff;
}

// An offset is right just beside its target: an input at its end reads exactly 0 however far off the output
// is.
bool FirstGenerationCalibration::calibrateOutput(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    const uint32_t trim = subject.trims[0];
    const double target = testSample(place) >> std::countr_zero(fullScale());
    const auto tryCode = [&] {
        writeAtOnce(trim, m_spec.selectors[trim] | codes.codes[0]);
        return measure();
    };
    const auto isRight = [&](double value) {
        const bool right = place.isGain() ? target - value < kFullScaleTolerance
                                          : fabs(target - value) < 1 && value != target;
        pause(right ? 0 : m_spec.afterOutputMiss);
        return right;
    };
    if (trim == kFirstOutputTrim) {
        prepareOutputRun();
    }
    driveOutput(place);
    const bool found = tryTrim(subject, trim, 0) &&
                       sweep(subject, trim, kOutputSweeps, codes, tryCode, isRight) == SearchEnd::Found;
    return found && pause(place.isGain() ? kSettlingTime : 0);
}
