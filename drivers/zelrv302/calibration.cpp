#include "drivers/zelrv302/calibration.h"

#include <math.h>

#include "drivers/zelrv302/analog_input.h"
#include "drivers/zelrv302/analog_output.h"

namespace {

using enum ControlTransfer::Request;
using enum ControlTransfer::Unit;

constexpr ControlLink kLink = {.slot = 15, .announcesReads = true, .resultRequest = ReadRegister};

// Addresses of the inputs and the outputs. Each channel has a word, and a code stands at its left.
enum Address : uint16_t { Acquisition = 0, SetRanges = 0x20, Ranges = 0x21, SetCodes = 0x80, Codes = 0x81 };
constexpr uint8_t kWriteSixteenWords = 0x11;
constexpr uint32_t kGainMask = 0xFF;

constexpr uint32_t kOutputWordsAt = 0x60A8; // in the block: what the program has written

constexpr uint32_t kFeedingOutput = 0;
constexpr uint32_t kDroppedSamples = 200;
constexpr uint32_t kSamples = 100;
constexpr double kTolerance = 0.5;    // codes
constexpr double kLargestError = 0.1; // before the calibration, as a part of all codes

uint32_t gainOf(std::span<const VRG_INFO> ranges, ValueRange range)
{
    return std::ranges::find(ranges, uint32_t(range), &VRG_INFO::VrgType)->Gain;
}

} // namespace

Rv302Calibration::Rv302Calibration(DeviceModule& device, const Rv302CaliSpec& spec)
    : CaliModule(device, tree(spec))
    , m_spec(spec)
    , m_controller(m_kernel, kLink)
{
}

// ---------------------------------------------------------------------------------------------
// Requests

ErrorCode Rv302Calibration::readTrim(uint32_t number, uint32_t& code)
{
    return m_controller.readRegister(number, code);
}

ErrorCode Rv302Calibration::writeTrim(uint32_t number, uint32_t code)
{
    return m_controller.command(number, code);
}

ErrorCode Rv302Calibration::setOutputRange(uint32_t channel, uint32_t gain)
{
    const std::lock_guard hold(m_kernel);
    ControlTransfer ranges = {.request = ReadRegister, .address = Ranges};
    if (ErrorCode result = m_controller.read(Outputs, ranges)) {
        return result;
    }
    ranges.address = SetRanges;
    ranges.data[channel] = (ranges.data[channel] & ~kGainMask) | gain;
    return m_controller.write(Outputs, ranges);
}

ControlTransfer Rv302Calibration::programsOutputs() const
{
    const uint32_t first = m_kernel.read<uint32_t>(kOutputWordsAt);
    const uint32_t second = m_kernel.read<uint32_t>(kOutputWordsAt + sizeof first);
    return {.request = Command, .address = SetCodes, .data = {first, second}};
}

ErrorCode Rv302Calibration::setOutput(uint32_t channel, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    ControlTransfer outputs = programsOutputs();
    outputs.data[channel] = code << (32 - m_spec.bits);
    return m_controller.write(Outputs, outputs);
}

ErrorCode Rv302Calibration::setInputRanges(ValueRange range)
{
    ControlTransfer ranges = {.request = kWriteSixteenWords, .address = SetRanges};
    std::fill_n(ranges.data, kInputs318.channels, gainOf(kInputs318.ranges, range));
    return m_controller.write(Converters, ranges);
}

// The outputs get back what the program has written, too.
ErrorCode Rv302Calibration::cleanUp(CaliWork ended)
{
    return firstFailure({
        ended == CaliWork::Run ? reapply(m_inputs, {CFG_VrgTypeOfChannels}) : Success,
        reapply(m_outputs, {CFG_VrgTypeOfChannels}),
        ended != CaliWork::Look ? m_controller.write(Outputs, programsOutputs()) : Success,
    });
}

// ---------------------------------------------------------------------------------------------
// Adjustment by hand

ErrorCode Rv302Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    return place.range ? setOutputRange(place.channel, place.range->Gain) : Success;
}

ErrorCode Rv302Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (!subject.place.range) {
        return readCodes(subject, codes);
    }
    const ErrorCode result = startOutput(subject, codes);
    if (result != Success) {
        show(subject.id, CaliStateFailed, codes);
    }
    return result;
}

// The output works with the codes of its new range once they are written again.
ErrorCode Rv302Calibration::startOutput(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    const uint32_t offsetTrim = FirstOutput + 2 * place.channel;
    const CaliSubject both = {.place = place, .trims = {offsetTrim, offsetTrim + 1}};
    CaliCodes kept;
    if (ErrorCode result = CaliModule::startAdjustment(both, kept)) {
        return result;
    }
    for (size_t i = 0; i < both.trims.size(); i++) {
        if (ErrorCode result = writeTrim(both.trims[i], kept.codes[i])) {
            return result;
        }
    }
    codes.codes[0] = kept.codes[place.isGain()];
    return setOutput(place.channel, levelOf(place));
}

// The program may have used the output since the start.
bool Rv302Calibration::isSetUpFor(const CaliPlace& place) const
{
    ControlTransfer ranges = {.request = ReadRegister, .address = Ranges};
    ControlTransfer outputs = {.request = ReadRegister, .address = Codes};
    return m_controller.read(Outputs, ranges) == Success &&
           (ranges.data[place.channel] & kGainMask) == place.range->Gain &&
           m_controller.read(Outputs, outputs) == Success &&
           outputs.data[place.channel] >> (32 - m_spec.bits) == levelOf(place);
}

ErrorCode Rv302Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.place.range && !isSetUpFor(subject.place)) {
        return ErrorFuncNotInited;
    }
    return CaliModule::adjust(subject, codes);
}

// ---------------------------------------------------------------------------------------------
// Automatic runs

bool Rv302Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (m_controller.write(Converters, {.request = WriteRegister, .address = Acquisition}) != Success) {
        return false;
    }
    return subject.trims[0] == Amplifier ? calibrateAmplifier(subject, codes.codes[0])
                                         : calibrateConverter(subject, codes);
}

// The wire is there, and no other signal.
bool Rv302Calibration::inputFollowsOutput()
{
    return std::ranges::all_of(std::array{BipolarOffset, InputGain}, [this](uint32_t trim) {
        const std::optional<double> error = errorAt(trim);
        return error && fabs(*error) < ldexp(kLargestError, int(m_spec.bits));
    });
}

// The amplifier has no offset of its own where 0 V reads the same at its highest gain as in the widest of its
// ranges. The sweep ends when it has passed that place, and takes the nearer of the two codes beside it.
bool Rv302Calibration::calibrateAmplifier(const CaliSubject& subject, uint32_t& code)
{
    if (!inputFollowsOutput() || !feed(V_Neg5To5, 1u << (m_spec.bits - 1))) {
        return false;
    }
    std::optional<double> before;
    for (code = kByteCodes.low; code <= kByteCodes.high; code++) {
        const std::optional<double> plain =
            tryTrim(subject, Amplifier, code) ? measure(V_Neg5To5) : std::nullopt;
        const std::optional<double> amplified = plain ? measure(mV_Neg625To625) : std::nullopt;
        if (!amplified) {
            return false;
        }
        const double offset = *amplified - *plain;
        if (before && *before * offset <= 0) {
            code -= fabs(*before) < fabs(offset);
            return tryTrim(subject, Amplifier, code);
        }
        before = offset;
    }
    return false;
}

bool Rv302Calibration::calibrateConverter(const CaliSubject& subject, CaliCodes& codes)
{
    std::vector<TrimGoal> goals;
    for (const uint32_t trim : subject.trims) {
        if (!tryTrim(subject, trim, kMiddleCode)) {
            return false;
        }
        goals.push_back({trim, CaliWindow::around(0, kTolerance), [this, trim] { return errorAt(trim); }});
    }
    const bool found = findCodes(subject, goals, codes);
    codes.value = 0; // programs see none here
    return found;
}

// Between the codes of the input and the output. It rises with the trim's code, although readings fall as
// that of the gain rises.
std::optional<double> Rv302Calibration::errorAt(uint32_t trim)
{
    const ValueRange range = trim == UnipolarOffset ? V_0To5 : V_Neg5To5;
    const uint32_t level = m_spec.levels[trim == InputGain];
    const std::optional<double> reading = feed(range, level) ? measure(range) : std::nullopt;
    if (!reading) {
        return std::nullopt;
    }
    return trim == InputGain ? level - *reading : *reading - level;
}

bool Rv302Calibration::feed(ValueRange range, uint32_t code)
{
    return setOutputRange(kFeedingOutput, gainOf(kOutputRanges, range)) == Success &&
           setOutput(kFeedingOutput, code) == Success;
}

// The samples follow each other so closely that only the pause gives other callers the device.
std::optional<double> Rv302Calibration::measure(ValueRange range)
{
    const auto sample = [this]() -> std::optional<double> {
        ControlTransfer latest = {.request = ReadRegister, .address = Codes};
        if (m_controller.read(Converters, latest) != Success) {
            return std::nullopt;
        }
        return latest.data[0] >> (32 - m_spec.bits);
    };
    const bool isReady = setInputRanges(range) == Success && pause(1);
    return isReady ? settledMean(kDroppedSamples, kSamples, sample) : std::nullopt;
}
