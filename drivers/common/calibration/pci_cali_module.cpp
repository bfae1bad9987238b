#include "drivers/common/calibration/pci_cali_module.h"

#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/calibration/output_range_codes.h"
#include "drivers/common/device/device_module.h"

namespace {

// That 5 selects the reference has yet to be confirmed on a card. If not, its searches fail and change
// nothing.
enum Source : uint32_t { Terminals = 0, Ground = 4, Reference = 5, FirstOutput = 6 };

constexpr RegisterField kInputControl = {0x150};
constexpr uint32_t kSettingsStep = 16;
constexpr uint32_t kGainBits = 0x0FF; // in a channel's settings
constexpr uint32_t kOffForCalibration = 0x400;
constexpr uint32_t kOutputRangeStep = 16;

constexpr uint32_t kShownSamples = 1000;
constexpr uint32_t kSearchSamples = 256;
constexpr uint32_t kSettlingTime = 5; // milliseconds after a search has changed a code
constexpr double kTolerance = 0.5;    // codes of the inputs

} // namespace

PciCaliModule::PciCaliModule(DeviceModule& device, const PciCaliSpec& spec)
    : CardCaliModule(device, pciCaliTree(spec, device.find<DaqAoModule>() != nullptr),
                     polledTrimPort(spec.dataSize))
    , m_spec(spec)
{
}

void PciCaliModule::setInputs(ValueRange range)
{
    const uint32_t gain = std::ranges::find(kPciInputRanges, uint32_t(range), &VRG_INFO::VrgType)->Gain;
    set(kInputControl, 0);
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        const RegisterField settings = {m_spec.channelSettings + channel * kSettingsStep};
        borrow(settings, range == V_Neg5To5 ? 0 : (get(settings) & ~(kGainBits | kOffForCalibration)) | gain);
    }
}

std::optional<double> PciCaliModule::meanOfInput(uint32_t count) const
{
    const AiSpec& spec = m_inputs->spec();
    const RegisterField sample = {spec.sampleRegisters.first, 4, spec.codeMask};
    return mean(count, [&] { return get(sample); });
}

std::optional<double> PciCaliModule::measure() const
{
    return pause(kSettlingTime) ? meanOfInput(kSearchSamples) : std::nullopt;
}

ErrorCode PciCaliModule::select(const CaliSubject& subject)
{
    if (const CaliPlace& place = subject.place; place.range) {
        borrow(m_spec.outputs->range.of(place.channel, kOutputRangeStep), rangeCodeOf(*place.range));
    }
    return Success;
}

// The inputs measure the positive half of an output's range.
void PciCaliModule::wireOutput(const CaliSubject& subject)
{
    setInputs(subject.place.range->RangeHigh == 10 ? V_0To10 : V_0To5);
    select(subject);
    set(m_spec.source, FirstOutput + subject.place.channel);
}

uint32_t PciCaliModule::pointOf(const CaliPlace& place, CaliKind kind) const
{
    return m_spec.outputs->points[rowOf(*place.range)][uint32_t(kind)].code;
}

RegisterField PciCaliModule::outputCode(const CaliPlace& place) const
{
    return m_spec.outputs->code.of(place.channel, sizeof(uint32_t));
}

ErrorCode PciCaliModule::cleanUp(CaliWork ended)
{
    giveBack();
    if (ended == CaliWork::Look) {
        return Success;
    }
    set(m_spec.source, Terminals);
    return firstFailure(
        {reapply(m_inputs, {CFG_VrgTypeOfChannels}), reapply(m_outputs, {CFG_VrgTypeOfChannels})});
}

// ---------------------------------------------------------------------------------------------
// By hand

// The inputs measure an output that is adjusted, too.
CalibrationClaim::Channels PciCaliModule::channelsTaken(const CaliSubject& subject, CaliWork work) const
{
    CalibrationClaim::Channels channels = CardCaliModule::channelsTaken(subject, work);
    if (subject.trims[0] != ReferenceTrim) {
        channels.inputs = ~0u;
    }
    return channels;
}

ErrorCode PciCaliModule::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.place.range) {
        return startOutput(subject, codes);
    }
    if (subject.trims[0] != ReferenceTrim) {
        set(m_spec.source, Terminals);
        setInputs(subject.trims[0] == UnipolarOffsetTrim ? V_0To10 : V_Neg5To5);
    }
    return readCodes(subject, codes);
}

// The output gets both trims of its new range written anew.
ErrorCode PciCaliModule::startOutput(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    set(m_spec.outputs->control, 0);
    wireOutput(subject);
    for (const CaliKind kind : kOffsetAndGain) {
        const uint32_t trim = FirstOutputTrim + 2 * place.channel + uint32_t(kind);
        uint32_t code = 0;
        if (readTrim(trim, code) != Success || writeTrim(trim, code) != Success) {
            return ErrorFuncBusy;
        }
    }
    borrow(outputCode(place), pointOf(place, place.kind) << m_spec.outputs->codeShift);
    return readCodes(subject, codes);
}

// A program may have used the output since the start. An input shows what channel 0 reads.
ErrorCode PciCaliModule::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    if (place.range &&
        (get(m_spec.outputs->range.of(place.channel, kOutputRangeStep)) != rangeCodeOf(*place.range) ||
         get(outputCode(place)) >> m_spec.outputs->codeShift != pointOf(place, place.kind))) {
        return ErrorFuncNotInited;
    }
    const ErrorCode result = CardCaliModule::adjust(subject, codes);
    if (!place.range && subject.trims[0] != ReferenceTrim) {
        meanOfInput(kShownSamples); // while the trim settles
        codes.value = *meanOfInput(kShownSamples);
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Automatically

bool PciCaliModule::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    switch (subject.trims[0]) {
    case AmplifierTrim:
        return calibrateAmplifier(subject, codes);
    case BipolarOffsetTrim:
        setInputs(V_Neg5To5);
        return findCodes(subject,
                         {inputGoal(BipolarOffsetTrim, Ground, m_spec.bipolarOffset),
                          inputGoal(BipolarGainTrim, Reference, m_spec.bipolarGain)},
                         codes);
    case UnipolarOffsetTrim:
        setInputs(V_0To10);
        return findCodes(subject, {inputGoal(UnipolarOffsetTrim, Reference, m_spec.unipolarOffset)}, codes);
    default:
        if (m_spec.outputs->stoppedForRuns) {
            set(m_spec.outputs->control, 0);
        }
        wireOutput(subject);
        return findCodes(subject,
                         {outputGoal(subject, CaliKind::Offset), outputGoal(subject, CaliKind::Gain)}, codes);
    }
}

// Without an offset of its own, the amplifier makes the same of 0 V at its lowest and its highest gain.
bool PciCaliModule::calibrateAmplifier(const CaliSubject& subject, CaliCodes& codes)
{
    const auto zeroIn = [this](ValueRange range) {
        setInputs(range);
        return measure();
    };
    const auto difference = [&]() -> std::optional<double> {
        const std::optional<double> wide = zeroIn(V_Neg5To5);
        const std::optional<double> narrow = zeroIn(mV_Neg625To625);
        return wide && narrow ? std::optional(*narrow - *wide) : std::nullopt;
    };
    set(m_spec.source, Ground);
    return tryTrim(subject, AmplifierTrim, 0) &&
           findCodes(subject, {{AmplifierTrim, CaliWindow::around(0, kTolerance), difference}}, codes);
}

PciCaliModule::TrimGoal PciCaliModule::inputGoal(Trim trim, uint32_t source, const CaliPoint& point)
{
    const auto read = [this, source] {
        set(m_spec.source, source);
        return measure();
    };
    return {trim, CaliWindow::around(point.code, kTolerance), read};
}

PciCaliModule::TrimGoal PciCaliModule::outputGoal(const CaliSubject& subject, CaliKind kind)
{
    const CaliPlace& place = subject.place;
    const uint32_t point = pointOf(place, kind);
    const double asInput = isBipolar(*place.range) ? 2.0 * point - m_outputs->spec().highestCode - 1 : point;
    const auto read = [this, &place, point] {
        borrow(outputCode(place), point << m_spec.outputs->codeShift);
        return measure();
    };
    return {subject.trims[uint32_t(kind)], CaliWindow::around(asInput, kTolerance), read};
}
