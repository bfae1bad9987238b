#include "drivers/zelkoda/calibration/output_calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelkoda/analog_output.h"

namespace {

constexpr uint16_t kSetSamples = 0x80; // address of the outputs' converters

// clang-format off
// Of offset and gain, in the order of the ranges
constexpr const wchar_t* kTargets[] = {
    L"+2.49975 V ~ 2.50025 V",  L"+4.74975V ~ 4.75025 V",
    L"+4.9995 V ~ 5.0005 V",    L"+9.4995 V ~ 9.5005 V",
    L"-0.0005 V ~ +0.0005 V",   L"+4.4995 V ~ 4.5005 V",
    L"-0.001 V ~ +0.001 V",     L"+8.999 V ~ 9.001 V",
    L"11.9984 mA ~ 12.0016 mA", L"19.1984mA ~ 19.2016 mA",
    L"9.998 mA ~ 10.002 mA",    L"18.998 mA ~ 19.002 mA",
};
constexpr uint32_t kSubjectsOfChannel = std::size(kTargets);

constexpr CaliText kProcedure = {
    L"1.Select the 'Section' item to 'Ao Manual Calibration Procedure.'\r\n"
    L"2.Connect one of the analog output channel which is to be calibrated to an external digital multi-meter (DMM) "
    L"with at least 6.5 digits.\r\n"
    L"3.Select the 'Subject' item to which you want to be calibrated.\r\n"
    L"Adjust the 'Adjust Code' until the channel's output voltage/current within the target range as followed.\r\n"
    L"0 ~ 5 V    Offset(+2.49975 V ~ 2.50025 V)   Gain(+4.74975V ~ 4.75025 V)\r\n"
    L"0 ~ 10 V   Offset(+4.9995 V ~ 5.0005 V)     Gain(+9.4995 V ~ 9.5005 V)\r\n"
    L"+/- 5 V    Offset(-0.0005 V ~ +0.0005 V)    Gain(+4.4995 V ~ 4.5005 V)\r\n"
    L"+/- 10 V   Offset(-0.001 V ~ +0.001 V)      Gain(+8.999 V ~ 9.001 V)\r\n"
    L"4 ~ 20 mA  Offset(11.9984 mA ~ 12.0016 mA)  Gain(19.1984mA ~ 19.2016 mA)\r\n"
    L"0 ~ 20 mA  Offset(9.998 mA ~ 10.002 mA)     Gain(18.998 mA ~ 19.002 mA)\r\n"};
constexpr CaliText kSection = L"AO Manual Calibration Procedure";
constexpr CaliText kSetAndSave = {
    L"Setting an adjusting code, to make the voltage/current to reach the target range.After calibration finished, "
    L"please click [Save] button to make sure calibration result is saved."};
constexpr CaliText kDescriptions[] = {L"CH#{channel} {range} Offset", L"CH#{channel} {range} Gain"};
constexpr CaliText kSpin = {
    L"Click the [Adjust Code] spin button until the channel's output voltage/current within the target range as "
    L"followed."};
// clang-format on

CaliTree tree()
{
    CaliSection section = {1, kOutputsByHand, kSection, kSetAndSave};
    for (uint32_t id = 0; id < kOutputs249.channels * kSubjectsOfChannel; id++) {
        const uint32_t channel = id / kSubjectsOfChannel;
        const uint32_t point = id % 2;
        section.subjects.push_back({
            .id = id,
            .description = kDescriptions[point],
            .instruction = kSpin,
            .target = kTargets[id % kSubjectsOfChannel],
            .place = {channel, &kOutputRanges[id % kSubjectsOfChannel / 2], CaliKind(point)},
            .trims = {2 * channel + point},
            .limits = kWordCodes,
        });
    }
    return {
        .solutions = {{1, kManualOutputs, texts::kOutputsManual, kProcedure, {section}}},
        .solutionBits = ~0u,
        .unlisted = {.instruction = kSpin, .limits = CodeLimits{0, 0}},
        .goldBackup = true,
        .noSubject = ErrorParamOutOfRange,
        .noCodes = Success,
        .stopsAnyAdjustment = true,
    };
}

} // namespace

Koda249Calibration::Koda249Calibration(DeviceModule& device)
    : KodaCalibration(device, tree())
{
}

uint32_t Koda249Calibration::subject_getTargetRange(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return CaliModule::subject_getTargetRange(id % kSubjectsOfChannel, capacity, text);
}

// The subjects of a KODA-249 have no value.
uint32_t Koda249Calibration::subject_AdjCodeGetCurrentState(ObjectId id, double*, uint32_t* count,
                                                            uint32_t* codes)
{
    return CaliModule::subject_AdjCodeGetCurrentState(id, nullptr, count, codes);
}

// The code is for the subject that was started, whichever one is named.
ErrorCode Koda249Calibration::subject_ManualAdjSetCode(ObjectId id, uint32_t count, uint32_t* codes)
{
    const CaliSubject* started = adjusted();
    return CaliModule::subject_ManualAdjSetCode(started && m_tree.subject(id) ? started->id : id, count,
                                                codes);
}

// The block shows the new codes when the ranges are sent, and the maps follow it.
ErrorCode Koda249Calibration::codesLoaded()
{
    return reapply(m_outputs, {CFG_VrgTypeOfChannels});
}

ErrorCode Koda249Calibration::select(const CaliSubject& subject)
{
    return borrowRange(*subject.place.range, subject.place.channel);
}

ErrorCode Koda249Calibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    const uint32_t at = Koda249Outputs::kCalibrationAt + subject.trims[0] * uint32_t(sizeof(uint16_t));
    codes.codes[0] = m_kernel.read<uint16_t>(at);
    return Success;
}

ErrorCode Koda249Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = CaliModule::startAdjustment(subject, codes);
    return result ? result : adjust(subject, codes);
}

// The module takes the code for the range that the channel is in, which the program may have changed. It goes
// to the converter, too, for the meter to show, in a request that sets all outputs.
ErrorCode Koda249Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    const CaliPlace& place = subject.place;
    if (m_outputs->gainOf(place.channel) != place.range->Gain) {
        return ErrorFuncNotInited;
    }
    if (ErrorCode result = writeTrim(subject.trims[0], codes.codes[0])) {
        return result;
    }
    ControlTransfer samples = {.request = kAllWords, .address = kSetSamples};
    for (uint32_t channel = 0; channel < m_channels; channel++) {
        samples.data[channel] =
            channel == place.channel ? codes.codes[0] << 16 : m_outputs->programsSample(channel);
    }
    return controller().write(ControlTransfer::Outputs, samples);
}

ErrorCode Koda249Calibration::cleanUp(CaliWork ended)
{
    const ErrorCode result = giveRangesBack();
    return result || ended == CaliWork::Look ? result : m_outputs->resendSamples(0, m_channels);
}
