// What programs see of the calibration of the RV-302 and RV-318.
#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelrv302/analog_input.h"
#include "drivers/zelrv302/analog_output.h"
#include "drivers/zelrv302/calibration.h"

namespace {

using enum Rv302Calibration::Trim;

// clang-format off
// With the reference's target and the digits of the meter
constexpr CaliText kOutputProcedure = {
    L"Connect a digital multi-meter(DMM) with at least 6.5 digits of resolution T37(positive) and AGND(negative)."
    L"If the DMM reading is not within the range({1}), modify voltage reference parameter value."
    L"Choose one of the analog output channels to be calibrated and connect a digital multi-meter (DMM) with precision "
    L"not less than {2} digits to the output terminals of the channel.\r\n"
    L"Choose one of the analog output range to be calibrated. Configure the DMM to DC voltage (DCV) mode.\r\n"
    L"Repeatedly calibrate the offset and gain, so that these two parameters are within their respective ranges."};

// With the reference's target
constexpr CaliText kConnectToReference = {
    L"Connect a digital multi-meter(DMM) with at least 6.5 digits of resolution T37(positive) and AGND(negative)."
    L"If the DMM reading is not within the target range({1}), modify voltage reference parameter value."
    L"If the DMM reading is too negative, increase the value, and decrease it otherwise. Repeat this step until the "
    L"DMM reading is within the target range."};

constexpr CaliText kOutputsFirst = {
    L"All output ranges of all analog output channels must be calibrated using a digital multi-meter (DMM) before "
    L"performing analog input calibration.\r\n"};
constexpr CaliText kWireOutputToInput = L"Connect analog output 0 terminal to analog input 0 terminal.";
constexpr CaliText kBothPolarities = L"Bipolar/Unipolar Offset Calibration and Gain Calibration";
// clang-format on

CaliSection reference(const Rv302CaliSpec& spec)
{
    return {
        .id = 0xFF01,
        .type = kOutputsByHand,
        .description = texts::kReferenceSection,
        .instruction = kConnectToReference.with(spec.referenceTarget),
        .subjects = {{
            .id = 0x1FF01,
            .description = texts::kReferenceSection,
            .instruction = texts::kRepeatUntilWithin,
            .target = spec.referenceTarget,
            .trims = {Reference},
            .limits = kByteCodes,
        }},
    };
}

CaliSection output(const Rv302CaliSpec& spec, uint32_t channel, uint32_t row)
{
    return offsetAndGainByHand({.id = channel << 12 | row << 8 | 1,
                                .type = kOutputsByHand,
                                .description = texts::kOutputRange,
                                .instruction = texts::kMeasureOutput.with(spec.meterDigits),
                                .place = {channel, &kOutputRanges[row]}},
                               spec.targets[row], FirstOutput + 2 * channel, kByteCodes);
}

CaliSection inputs(uint32_t number, const CaliText& description, const std::vector<uint32_t>& trims)
{
    return {
        .id = number << 8 | 2,
        .type = kInputsBatch,
        .description = description,
        .instruction = kWireOutputToInput,
        .subjects = {{
            .id = number << 16 | number << 8 | 2,
            .description = L"Calibration",
            .instruction = texts::kClickStart,
            .trims = trims,
            .limits = kByteCodes,
        }},
    };
}

} // namespace

CaliTree Rv302Calibration::tree(const Rv302CaliSpec& spec)
{
    CaliSolution byHand = {1,
                           kManualOutputs,
                           texts::kOutputsManual,
                           kOutputProcedure.with(spec.referenceTarget, spec.meterDigits),
                           {reference(spec)}};
    for (uint32_t channel = 0; channel < kOutputs302.channels; channel++) {
        for (uint32_t row = 0; row < std::size(kOutputRanges); row++) {
            byHand.sections.push_back(output(spec, channel, row));
        }
    }
    const CaliSection amplifier = inputs(1, texts::kAmplifier, {Amplifier});
    const CaliSection converter = spec.unipolarInputs
                                      ? inputs(2, kBothPolarities, {BipolarOffset, UnipolarOffset, InputGain})
                                      : inputs(2, texts::kBipolar, {BipolarOffset, InputGain});
    return {
        .solutions = {byHand, {2, kAutomaticInputs, texts::kInputs, kOutputsFirst, {amplifier, converter}}},
        .goldBackup = true,
    };
}
