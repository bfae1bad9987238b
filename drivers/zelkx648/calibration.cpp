#include "drivers/zelkx648/calibration.h"

#include "drivers/zelkx648/analog_input.h"

namespace {

constexpr TwoPointSpec kCard = {
    .port = slowTrimPort({.looks = 300, .milliseconds = 10}),
    .source = {0x41, 1},
    .zeroSources = {4, 4, 4, 4},
    .routing = {0x42, 2},
    .sample = {0x154, 4, 0xFFFFC000},
    .channelStep = 8,
    .gainSelect = {0x150, 4, 0x30},
    .ranges = std::span(kInputRanges).first(4),
    .settlingTime = 500,
    .sampleGap = 1,
    .pairs = 4,
};
constexpr uint32_t kFirstReferenceTrim = 8;

constexpr CaliText kRangeOffset = {L"{range} Offset calibration", L"{range} 偏移校准", L"{range} 偏移校準"};
constexpr CaliText kRangeGain = {L"{range} Gain calibration", L"{range} 增益校准", L"{range} 增益校準"};

CaliTree tree()
{
    std::vector<CaliSubject> points =
        TwoPointModule::channelPoints(1, kCard.ranges, {.value = RestingValue::Code});
    for (CaliSubject& subject : points) {
        subject.description = subject.place.isGain() ? kRangeGain : kRangeOffset;
        subject.trims[0] += 2 * subject.place.range->Gain;
    }
    return TwoPointModule::treeOf({.referenceType = kOutputsByHand,
                                   .positivePoint = L"TP1101",
                                   .negativePoint = L"TP1102",
                                   .firstReferenceTrim = kFirstReferenceTrim},
                                  std::move(points));
}

} // namespace

Kx648Calibration::Kx648Calibration(DeviceModule& device)
    : TwoPointModule(device, tree(), kCard)
{
}

ErrorCode Kx648Calibration::prepareRun(const CaliSection&)
{
    static_cast<Kx648Inputs*>(m_inputs)->convertFirstChannelAlone();
    return Success;
}

// With the rate, all channels convert again.
ErrorCode Kx648Calibration::reapplySettings()
{
    return reapply(m_inputs,
                   {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_SaiAutoConvertClockRate});
}
