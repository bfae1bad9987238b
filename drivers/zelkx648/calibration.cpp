#include "drivers/zelkx648/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelkx648/analog_input.h"

namespace {

constexpr TwoPointSpec kCard = {
    .port = slowTrimPort({300, 10}),
    .source = {0x41, 1},
    .routing = {0x42, 2},
    .sample = {0x154, 4, 0xFFFFC000},
    .channelStep = 8,
    .settlingTime = 500,
    .sampleGap = 1,
    .sharedCodes = 156,
    .pairs = 4,
};
constexpr uint32_t kZeroSource = 4;
constexpr uint32_t kToConverter = 1;
constexpr uint32_t kFirstReferenceTrim = 8;

// In the control word of a channel
constexpr RegisterField kConverts = {0x150, 4, 0x01};
constexpr RegisterField kGainSelect = {0x150, 4, 0x30};

// The conversion clock
constexpr RegisterField kClockOutput = {0x138, 4, 0x3F00};
constexpr RegisterField kClockSource = {0x134, 4, 0x3F};
constexpr RegisterField kDivider = {0x144};
constexpr RegisterField kStart = {0x060};
constexpr uint32_t kOneMegahertz = 99;

constexpr CaliText kRangeOffset = {L"{range} Offset calibration", L"{range} 偏移校准", L"{range} 偏移校準"};
constexpr CaliText kRangeGain = {L"{range} Gain calibration", L"{range} 增益校准", L"{range} 增益校準"};

CaliTree tree()
{
    const CaliSection references = {
        .id = 0x101,
        .type = kOutputsByHand,
        .description = texts::kReference,
        .instruction = texts::kConnectAndChoose.with(L"TP1101", L"TP1102"),
        .subjects = TwoPointModule::references(
            kTenToOneVolt, {.description = texts::kNamedReference,
                            .instruction = texts::kMeasureBetween.with(L"TP1101", L"TP1102"),
                            .trims = {kFirstReferenceTrim},
                            .limits = kByteCodes,
                            .value = RestingValue::Code}),
    };
    CaliSection ranges = {
        .id = 0x201,
        .type = kInputsBatch,
        .description = texts::kInputChannels,
        .instruction = texts::kOffsetThenGain,
        .subjects = TwoPointModule::channelPoints(1, std::span(kInputRanges).first(kCard.pairs),
                                                  {.value = RestingValue::Code}),
    };
    for (CaliSubject& subject : ranges.subjects) {
        subject.description = subject.place.isGain() ? kRangeGain : kRangeOffset;
        subject.trims[0] += 2 * subject.place.range->Gain;
    }
    return {
        .solutions = {{1,
                       kAutomaticInputs,
                       texts::kInputsAutomatic,
                       texts::kReferencesThenChannels,
                       {references, ranges}}},
        .translated = true,
        .goldBackup = true,
        .clockedStates = {kClockedInputs.state.state},
        .pauseBeforeLook = 10,
    };
}

} // namespace

Kx648Calibration::Kx648Calibration(DeviceModule& device)
    : TwoPointModule(device, tree(), kCard)
{
}

// The reference of a range has the number of its gain code.
ErrorCode Kx648Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    if (place.range) {
        route(place.isGain() ? place.range->Gain : kZeroSource, kToConverter);
    } else {
        route(place.item, 0);
    }
    return Success;
}

// Channel 0 converts alone.
ErrorCode Kx648Calibration::prepareRun(const CaliSection&)
{
    set(kClockOutput, 0);
    set(kClockSource, 6);
    set(kClockOutput, 0x0C);
    set(kDivider, kOneMegahertz);
    for (uint32_t channel = 0; channel < kInputs.channels; channel++) {
        set(kConverts.of(channel, kCard.channelStep), 0);
    }
    set(kConverts, 1);
    set(kStart, 4);
    return Success;
}

bool Kx648Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    borrow(kGainSelect, subject.place.range->Gain);
    return TwoPointModule::calibrate(subject, codes);
}

// With the rate, all channels convert again.
ErrorCode Kx648Calibration::reapplySettings()
{
    return reapply(m_inputs,
                   {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_SaiAutoConvertClockRate});
}
