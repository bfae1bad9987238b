#include "drivers/zelkoda/calibration/input_calibration.h"

#include <utility>

namespace {

constexpr double kLargestError = 0.07; // of a sound converter, as a part of all codes

// Milliseconds
constexpr uint32_t kWaitingStep = 1; // in which other callers get the device
constexpr uint32_t kSettlingTime = 100;

// A command of the KODA-214, with 1 before all its codes are read, and with 0 afterwards
constexpr uint32_t kReadingCodes = 0xFF;

} // namespace

// A run has written the whole word of each channel, not only its gain.
ErrorCode InputCalibration::cleanUp(CaliWork ended)
{
    return firstFailure({giveRangesBack(), ended == CaliWork::Run ? m_inputs->resendSettings() : Success});
}

// ---------------------------------------------------------------------------------------------
// Codes: a look at one subject reads those of all

uint32_t InputCalibration::getSolutionList(uint32_t capacity, ObjectId* list)
{
    knowCodes();
    return CaliModule::getSolutionList(capacity, list);
}

// Reading the codes sends all ranges, the program's last: that puts the codes in force.
ErrorCode InputCalibration::codesLoaded()
{
    const ErrorCode result = readAllCodes();
    m_knowsCodes = result == Success;
    return firstFailure({result, putInOrder(CaliWork::Look)});
}

void InputCalibration::knowCodes()
{
    const std::lock_guard hold(m_kernel);
    if (!m_knowsCodes) {
        look(m_sections[0].subjects[0]);
    }
}

ErrorCode InputCalibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = readAllCodes();
    m_knowsCodes = result == Success;
    codes = shown(subject.id).value_or(CaliCodes());
    return result;
}

ErrorCode InputCalibration::readAllCodes()
{
    const bool isShort = m_inputs->spec().calibration.codeSize == sizeof(uint16_t);
    const VRG_INFO* selected = nullptr;
    for (const CaliSection& section : m_sections) {
        const CaliPlace& place = section.place;
        if (place.range != selected) {
            selected = place.range;
            if (ErrorCode result = borrowRange(*selected)) {
                return result;
            }
        }
        const uint32_t at = codeAt(place.channel, place.kind);
        const CaliSubject& subject = section.subjects[0];
        m_lastCodes[subject.id] = isShort ? m_kernel.read<uint16_t>(at) : m_kernel.read<uint32_t>(at);
        showAtFirst(subject, m_lastCodes[subject.id]);
    }
    return Success;
}

uint32_t InputCalibration::codeAt(uint32_t pair, CaliKind kind) const
{
    const CalibrationLayout& layout = m_inputs->spec().calibration;
    return layout.codes + (2 * pair + uint32_t(kind)) * layout.codeSize;
}

void InputCalibration::showAtFirst(const CaliSubject& subject, uint32_t code)
{
    if (!shown(subject.id)) {
        show(subject.id, CaliStateIdle, {.codes = {code}});
    }
}

// ---------------------------------------------------------------------------------------------
// Runs

ErrorCode InputCalibration::prepareRun(const CaliSection&)
{
    m_finishing = false;
    m_setUpAfter.reset();
    return Success;
}

bool InputCalibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    while (!m_finishing) {
        if (!keepSetUp(subject.place) || !keepConverting(subject.place.channel) || !pause(kWaitingStep)) {
            return false;
        }
    }
    const std::lock_guard hold(m_kernel);
    return !stopping() && keepSetUp(subject.place) && makeCode(subject, codes);
}

// The firmware has made no new one.
void InputCalibration::showFormerCodes(const CaliSubject& subject, CaliCodes& codes)
{
    codes.codes = shown(subject.id)->codes;
}

// Any setting that the program writes takes the section's range away, and the firmware would make the code
// for the program's.
bool InputCalibration::keepSetUp(const CaliPlace& place)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t sent = m_inputs->settingsSent();
    return std::exchange(m_setUpAfter, sent) == sent || setUp(place) == Success;
}

ErrorCode InputCalibration::setGain(uint32_t channel, uint32_t gain, uint8_t request)
{
    ControlTransfer gains = {.request = request, .address = kSetConfiguration};
    for (uint32_t each = 0; each < m_channels; each++) {
        gains.data[each] = each == channel ? gain : m_inputs->settingOf(AiModule::Gain, each);
    }
    const ErrorCode result = controller().write(ControlTransfer::Converters, gains);
    return result ? controller().write(ControlTransfer::Converters, gains) : Success; // as for a command
}

bool InputCalibration::keepConverting(uint32_t channel)
{
    uint32_t sample = 0;
    return m_inputs->ReadSamples(channel, 1, &sample, nullptr) == Success;
}

// The firmware takes any signal for the right one, and does not tell the code that it has made.
bool InputCalibration::makeCode(const CaliSubject& subject, CaliCodes& codes)
{
    codes.codes[0] = 0;
    return seesReference(subject, codes.value) && commandCode(subject);
}

bool InputCalibration::seesReference(const CaliSubject& subject, double& value)
{
    const CaliPlace& place = subject.place;
    const AiSpec& spec = m_inputs->spec();
    const auto currents = std::ranges::find(spec.ranges, uint32_t(mA_Neg20To20), &VRG_INFO::VrgType);
    const KnownSignal signal = {
        .value = place.isGain() ? referenceOf(*place.range, spec.calibration.references).span : 0,
        .range = place.range,
        .ranges = {spec.ranges.begin(), currents},
        .highestCode = subject.limits->high,
        .largestError = kLargestError,
    };
    const auto readIn = [&](const VRG_INFO& range) {
        const bool isReady = setUp({place.channel, &range}) == Success && pause(kSettlingTime);
        return isReady ? read(place.channel, &value) : std::nullopt;
    };
    return codeOf(signal, readIn) && readIn(*place.range); // back in its own, where the code is made
}

std::optional<uint32_t> InputCalibration::read(uint32_t channel, double* value)
{
    uint32_t sample = 0;
    if (m_inputs->ReadSamples(channel, 1, &sample, value) != Success) {
        return std::nullopt;
    }
    return sample >> m_inputs->spec().calibration.shift;
}

bool InputCalibration::commandCode(const CaliSubject& subject)
{
    if (controller().waitUntilReady() == ErrorFuncBusy) {
        return false; // it would not get the command
    }
    expectCode(subject, subject.trims[0]);
    return writeTrim(subject.trims[0], 0) == Success;
}

// ---------------------------------------------------------------------------------------------
// KODA-214

ErrorCode Koda214Calibration::readAllCodes()
{
    const ErrorCode result = writeTrim(kReadingCodes, 1);
    return result ? result : InputCalibration::readAllCodes();
}

ErrorCode Koda214Calibration::setUp(const CaliPlace& place)
{
    const ErrorCode result = convertFreely(controller(), kVoltageConversions);
    return result ? result : setGain(place.channel, place.range->Gain, kFourWords);
}

ErrorCode Koda214Calibration::cleanUp(CaliWork ended)
{
    return firstFailure({
        InputCalibration::cleanUp(ended),
        ended == CaliWork::Look ? writeTrim(kReadingCodes, 0) : Success,
    });
}

// ---------------------------------------------------------------------------------------------
// KODA-226

bool Koda226Calibration::keepConverting(uint32_t channel)
{
    InputCalibration::keepConverting(channel);
    return true;
}

// Which codes are the right ones differs from module to module. But when those of offset and gain are close
// together, the resistor or the wire is not there.
bool Koda226Calibration::seesReference(const CaliSubject& subject, double& value)
{
    const std::optional<uint32_t> code = read(subject.place.channel, &value);
    const auto other = m_lastCodes.find(subject.id ^ kGainBit);
    const bool isApart =
        code && (other == m_lastCodes.end() ||
                 std::max(*code, other->second) - std::min(*code, other->second) >= subject.limits->high / 4);
    if (isApart) {
        m_lastCodes[subject.id] = *code;
    }
    return isApart;
}

// The lowest bit of a gain code tells three wires from two or four. No command follows a range that was
// refused: it would make a code for another one.
bool Koda226Calibration::makeCode(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& own = subject.place;
    if (!InputCalibration::makeCode(subject, codes)) {
        return false;
    }
    for (const CaliSection& other : m_sections) {
        const CaliPlace& place = other.place;
        const bool alike =
            own.isGain() ? place.range == own.range : place.range->Gain % 2 == own.range->Gain % 2;
        if (place.kind == own.kind && alike && (setUp(place) != Success || !commandCode(other.subjects[0]))) {
            return false;
        }
    }
    return setUp(own) == Success;
}

// ---------------------------------------------------------------------------------------------
// KODA-253

ErrorCode Koda253Calibration::section_Prepare(ObjectId id)
{
    const CaliSection* section = m_tree.section(id);
    if (!section) {
        return ErrorParamNotSpted;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard hold(m_kernel);
    const auto switchChannel = [&] {
        m_prepared = section;
        m_switched = true;
        return setUp(section->place);
    };
    return work() == CaliWork::None ? setDeviceUp(section->subjects[0], CaliWork::Run, switchChannel)
                                    : ErrorFuncBusy;
}

// The run sets the channel up again, since the program's ranges may have been sent in between.
ErrorCode Koda253Calibration::prepareRun(const CaliSection& section)
{
    return &section == m_prepared ? InputCalibration::prepareRun(section) : ErrorFuncNotInited;
}

ErrorCode Koda253Calibration::cleanUp(CaliWork ended)
{
    m_switched = m_switched && ended != CaliWork::Run;
    return InputCalibration::cleanUp(ended);
}

void Koda253Calibration::section_BatchTerminate(ObjectId id)
{
    CaliModule::section_BatchTerminate(id);
    if (m_tree.section(id)) {
        undoPreparation();
    }
}

void Koda253Calibration::stopWork()
{
    CaliModule::stopWork();
    undoPreparation();
}

void Koda253Calibration::undoPreparation()
{
    const std::lock_guard hold(m_kernel);
    if (m_switched && work() == CaliWork::None) {
        putInOrder(CaliWork::Run);
    }
}
