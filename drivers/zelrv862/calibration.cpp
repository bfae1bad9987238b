#include "drivers/zelrv862/calibration.h"

#include <math.h>

namespace {

constexpr uint32_t kCodeMask = 0xFFFFFF;
constexpr uint32_t kMidScale = 0x800000;

// ---------------------------------------------------------------------------------------------
// Commands

enum Command : uint8_t {
    StartOutputs = 0x2A,
    Configure = 0x30,
    SetOutputs = 0x32,
    SelectSource = 0x38,
    SetClock = 0x4A,
};

// The sources before these are the references; that of an input range has the number of its gain code.
enum Source : uint32_t { FirstOutput = 4, Ground = 7 };

// For the inputs and from the outputs whose bits are set.
UsbCommand source(uint32_t number, uint32_t inputs = 0, uint32_t outputs = 0)
{
    return {.command = SelectSource, .target = UsbCommand::Device, .data = {number, inputs, 0, outputs}};
}

UsbCommand inputRange(uint32_t channel, uint32_t gain)
{
    constexpr uint32_t kForCalibration = 0x300;
    UsbCommand command = {.command = Configure, .target = UsbCommand::Inputs};
    command.data[channel] = kForCalibration | gain;
    return command;
}

// The command sets both outputs: the other one gets 0 V.
UsbCommand outputCode(uint32_t channel, uint32_t code)
{
    UsbCommand command = {
        .command = SetOutputs, .target = UsbCommand::Outputs, .data = {kMidScale, kMidScale}};
    command.data[channel] = code;
    return command;
}

UsbCommand clockWord(uint32_t word)
{
    return {.command = SetClock, .target = UsbCommand::Device, .data = {word}};
}

// ---------------------------------------------------------------------------------------------
// The converters

// Registers of the inputs' converter, of 8 bits each. Three of them hold a signed offset or a gain.
enum InputRegister : uint32_t { Mode = 1, Format = 4, Synchronize = 6 };
constexpr uint32_t kOffsetRegisters[] = {30, 33, 42, 45};
constexpr uint32_t kGainRegisters[] = {54, 57, 66, 69};

UsbCommand inputRegister(uint32_t number, uint32_t value)
{
    return UsbCommand::registerWrite(UsbCommand::Inputs, number, value);
}

constexpr uint32_t kFirstAttenuator = 16; // register of the outputs' converter, one for each channel

constexpr uint32_t kUnityGain = 0x555555;  // of an input
constexpr double kLargestError = 0.1;      // of that: another one makes up for another voltage
constexpr uint32_t kHighOutput = 0xF33333; // 90 % of the range's end
constexpr uint32_t kMeasuringInput = 0;    // for both outputs
constexpr uint32_t kReferenceShift = 16;   // of a reference's code in its parameter

struct Targets {
    CodeSearch::Window offset;
    CodeSearch::Window gain;
};
constexpr Targets kInputTargets = {{0x7FFF80, 0x800080}, {0xFFDEBB, 0xFFDFBB}};
constexpr Targets kOutputTargets[] = {
    {{0x7FFF80, 0x800080}, {0xF332B3, 0xF333B3}}, // 10 V
    {{0x7FFE80, 0x800180}, {0xF331B3, 0xF334B3}}, // 1 V
};

constexpr uint32_t kDroppedSamples = 1000;
constexpr uint32_t kSamples = 2000;
constexpr uint32_t kPasses = 255;
constexpr uint32_t kOutputRetries = 20;

// Milliseconds
constexpr uint32_t kSettlingTime = 100;
constexpr uint32_t kStorageTime = 300;

} // namespace

Rv862Calibration::Rv862Calibration(DeviceModule& device)
    : UsbCaliModule(device, tree())
{
}

ErrorCode Rv862Calibration::store(CaliStorage command)
{
    const ErrorCode result = CaliModule::store(command);
    if (result == Success) {
        rest(kStorageTime);
    }
    return result;
}

ErrorCode Rv862Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    switch (sectionOf(subject)) {
    case References:
        return send({source(place.item)});
    case Inputs:
        return send({inputRange(place.channel, place.range->Gain)});
    default:
        return selectOutput(place);
    }
}

// The other output keeps the program's range. The input that measures this one gets the same range, and its
// own codes for that.
ErrorCode Rv862Calibration::selectOutput(const CaliPlace& place)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t gain = place.range->Gain;
    UsbCommand range = {.command = Configure, .target = UsbCommand::Outputs, .data = {1}};
    for (uint32_t channel = 0; channel < m_outputs->spec().channels; channel++) {
        range.data[1 + channel] = channel == place.channel ? gain : m_outputs->gainOf(channel);
    }
    UsbCommand attenuation = UsbCommand::registerWrite(UsbCommand::Outputs, kFirstAttenuator + place.channel,
                                                       gain == 0 ? 0xFF : 0xD9);
    attenuation.data[0] = range.data[0];
    if (ErrorCode result = send({range, attenuation, inputRange(kMeasuringInput, gain)})) {
        return result;
    }
    CaliCodes input;
    if (CaliModule::readCodes(m_tree.section(Inputs)->subjects[0], input) != Success) {
        return ErrorDeviceCommunicationFailed;
    }
    const ErrorCode result = setConverterWord(kOffsetRegisters[kMeasuringInput], input.codes[0]);
    return result ? result : setConverterWord(kGainRegisters[kMeasuringInput], input.codes[1]);
}

ErrorCode Rv862Calibration::setConverterWord(uint32_t first, uint32_t value)
{
    return send({inputRegister(first, value >> 16 & 0xFF), inputRegister(first + 1, value >> 8 & 0xFF),
                 inputRegister(first + 2, value & 0xFF)});
}

ErrorCode Rv862Calibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = CaliModule::readCodes(subject, codes);
    if (result == Success && sectionOf(subject) == References) {
        codes.codes[0] >>= kReferenceShift;
    }
    return result;
}

ErrorCode Rv862Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (ErrorCode result = select(subject)) {
        return result;
    }
    return readCodes(subject, codes) == Success ? Success : ErrorUndefined;
}

ErrorCode Rv862Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    codes.value = 0;
    return writeTrim(subject.trims[0], codes.codes[0] << kReferenceShift);
}

ErrorCode Rv862Calibration::cleanUp(CaliWork)
{
    const ErrorCode result = firstFailure({
        send({source(0)}),
        reapply(m_inputs, {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_CouplingTypeOfChannels,
                           CFG_IepeTypeOfChannels}),
        reapply(m_outputs, {CFG_VrgTypeOfChannels}),
        m_drivesOutputs ? m_outputs->resendSamples(0, m_outputs->spec().channels) : Success,
    });
    if (result == Success || m_kernel.frozen()) {
        m_drivesOutputs = false;
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Automatic runs

// The converter takes each of its settings when it is synchronized.
ErrorCode Rv862Calibration::prepareRun(const CaliSection& section)
{
    const UsbCommand hold = inputRegister(Synchronize, 0);
    const UsbCommand release = inputRegister(Synchronize, 0x80);
    ErrorCode result =
        send({clockWord(0x2038), clockWord(0x6D63), clockWord(0x54F8), inputRegister(Format, 0x33), hold,
              release, inputRegister(Mode, 0), hold, release});
    if (result == Success && section.id == Outputs) {
        m_drivesOutputs = true;
        result = send({{.command = StartOutputs, .target = UsbCommand::Outputs}});
    }
    return result == Success ? Success : ErrorDeviceCommunicationFailed;
}

bool Rv862Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    return sectionOf(subject) == Inputs ? calibrateInput(subject, codes.codes[0], codes.codes[1])
                                        : calibrateOutput(subject, codes.codes[0], codes.codes[1]);
}

// The codes are found in the converter's registers, and the module gets them when both are right.
bool Rv862Calibration::calibrateInput(const CaliSubject& subject, uint32_t& offset, uint32_t& gain)
{
    const uint32_t channel = subject.place.channel;
    const auto read = [&] { return measure(channel); };
    const auto setOffset = [&](uint32_t code) {
        return setConverterWord(kOffsetRegisters[channel], code ^ kMidScale) == Success;
    };
    const auto setGain = [&](uint32_t code) {
        return setConverterWord(kGainRegisters[channel], code) == Success;
    };
    const Phase offsetPhase = {
        [&] { return settle(source(Ground, 1u << channel)); },
        {.window = kInputTargets.offset, .readingFalls = true, .apply = setOffset, .measure = read},
    };
    const Phase gainPhase = {
        [&] { return settle(source(subject.place.range->Gain, 1u << channel)); },
        {.window = kInputTargets.gain, .apply = setGain, .measure = read},
    };

    uint32_t unsignedOffset = kMidScale;
    gain = kUnityGain;
    const bool found = select(subject) == Success && setOffset(unsignedOffset) && setGain(gain) &&
                       alternate(offsetPhase, unsignedOffset, gainPhase, gain);
    offset = unsignedOffset ^ kMidScale;
    return found && fabs(double(gain) / kUnityGain - 1) < kLargestError &&
           setTrim(subject, subject.trims[0], offset) && setTrim(subject, subject.trims[1], gain);
}

bool Rv862Calibration::calibrateOutput(const CaliSubject& subject, uint32_t& offset, uint32_t& gain)
{
    const uint32_t channel = subject.place.channel;
    const auto phase = [&](uint32_t level, uint32_t trim, CodeSearch::Window window) {
        return Phase{
            [this, channel, level] { return settle(outputCode(channel, level)); },
            {.window = window,
             .retries = kOutputRetries,
             .apply = [this, &subject,
                       trim](uint32_t code) { return tryTrim(subject, trim, code) && pause(kSettlingTime); },
             .measure = [this] { return measure(kMeasuringInput); }},
        };
    };
    const Targets& targets = kOutputTargets[subject.place.item];

    offset = kMidScale;
    gain = kMidScale;
    return select(subject) == Success && tryTrim(subject, subject.trims[0], offset) &&
           tryTrim(subject, subject.trims[1], gain) &&
           settle(source(FirstOutput + channel, 1u << kMeasuringInput, 1u << channel)) &&
           alternate(phase(kMidScale, subject.trims[0], targets.offset), offset,
                     phase(kHighOutput, subject.trims[1], targets.gain), gain);
}

// A new gain moves the offset, which is looked at again.
bool Rv862Calibration::alternate(const Phase& offsetPhase, uint32_t& offset, const Phase& gainPhase,
                                 uint32_t& gain)
{
    for (uint32_t pass = 0; pass < kPasses; pass++) {
        const bool found = offsetPhase.setUp() && offsetPhase.search.find(offset) && gainPhase.setUp() &&
                           gainPhase.search.find(gain);
        if (!found || !offsetPhase.setUp()) {
            return false;
        }
        const std::optional<uint32_t> reading = offsetPhase.search.measure();
        if (reading && offsetPhase.search.window.holds(*reading)) {
            return true;
        }
    }
    return false;
}

bool Rv862Calibration::settle(const UsbCommand& command)
{
    return send({command}) == Success && pause(kSettlingTime);
}

std::optional<uint32_t> Rv862Calibration::measure(uint32_t channel)
{
    const auto sample = [&]() -> std::optional<double> {
        uint32_t raw = 0;
        if (ZelFailed(m_inputs->ReadSamples(channel, 1, &raw, nullptr))) {
            return std::nullopt;
        }
        return raw & kCodeMask;
    };
    const std::optional<double> reading = settledMean(kDroppedSamples, kSamples, sample);
    return reading ? std::optional(uint32_t(*reading)) : std::nullopt;
}
