#include "drivers/zelnm527/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelnm527/analog_input.h"

namespace {

constexpr RegisterField kSource = {0x40, 4, 0x700};
constexpr RegisterField kChannelMask = {0x42, 1};
constexpr uint32_t kFirstReferenceTrim = 0x10;
constexpr CodeLimits kCodes = {0, 0x3FFF};
constexpr uint32_t kSettlingTime = 100; // milliseconds

// In the control word of a channel
constexpr RegisterField kGainSelect = {0x150, 4, 0x30};
constexpr RegisterField kNotTaken = {0x150, 4, 0x80000000};
constexpr uint32_t kChannelStep = 8;

uint32_t channelsOf(DeviceModule& device)
{
    return device.find<AiModule>()->channels();
}

constexpr TwoPointSpec card(uint32_t channels)
{
    return {
        .port = slowTrimPort({.looks = 1001, .milliseconds = 3}),
        .source = kSource,
        .zeroSources = {4, 5, 6, 7},
        .routing = kChannelMask,
        .sample = {0x154, 4, 0xFFFC0000},
        .channelStep = kChannelStep,
        .ranges = kInputRanges,
        .settlingTime = kSettlingTime,
        .readsPerSample = 20,
        .pairs = channels,
    };
}

constexpr TrimmedReference kReferences[] = {
    {L"+5V", L"+4.999802 ~ +5.000198 V"},
    {L"+2.5V", L"+2.499901 ~ +2.500099 V"},
    {L"+1V", L"+0.999953 ~ +1.000047 V"},
    {L"+0.5V", L"+0.499978 ~ +0.500022 V"},
};

constexpr const wchar_t* kConnect =
    L"Connect a digital multi-meter (DMM) with precision not less than 6.5 digits to TP2 (positive terminal) "
    L"and TP1 (negative terminal). Use DC voltage measurement mode";
constexpr const wchar_t* kUnplug = L"Unplug the cable for AI before starting Calibration.";
constexpr CaliText kBothSections = L"Please Calibrate Voltage Reference At First!\r\n"
                                   L"Voltage Reference Calibration: {1}.\r\n"
                                   L"AI Channel Calibration: {2}";

CaliTree tree(uint32_t channelCount)
{
    const CaliSection references =
        TwoPointModule::withReferences({TwoPointModule::kReferenceSection, kInputsByHand, texts::kReference,
                                        CaliText(L"{1}.").with(kConnect)},
                                       kReferences,
                                       {.description = L"Voltage reference: {1}",
                                        .instruction = kConnect,
                                        .trims = {kFirstReferenceTrim},
                                        .limits = kCodes});
    const CaliSection channels = {
        .id = TwoPointModule::kChannelSection,
        .type = kInputsBatch,
        .description = texts::kInputChannels,
        .instruction = kUnplug,
        .subjects = TwoPointModule::channelPoints(
            channelCount, kInputRanges,
            {.description = L"Channel{channel}, range {range}, calibrate {kind}", .limits = kCodes}),
    };
    return {
        .solutions = {{1,
                       kAutomaticInputs,
                       L"AI Auto Calibration",
                       kBothSections.with(kConnect, kUnplug),
                       {references, channels}}},
        .unlisted = {.limits = kCodes},
        .goldBackup = true,
    };
}

} // namespace

Nm527Calibration::Nm527Calibration(DeviceModule& device)
    : TwoPointModule(device, tree(channelsOf(device)), card(channelsOf(device)))
{
}

// A channel's control word is written until the card has taken it.
ErrorCode Nm527Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    if (!place.range) {
        return TwoPointModule::select(subject);
    }
    const auto taken = [&] {
        borrow(kGainSelect.of(place.channel, kChannelStep), place.range->Gain);
        return get(kNotTaken.of(place.channel, kChannelStep)) == 0;
    };
    return waitUntil(taken, {.looks = 300, .milliseconds = 10});
}

ErrorCode Nm527Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    const bool routed = get(kSource) == subject.place.item && get(kChannelMask) == 0;
    return routed ? TwoPointModule::adjust(subject, codes) : ErrorFuncNotInited;
}

// The value shown is what the channel reads.
bool Nm527Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (!TwoPointModule::calibrate(subject, codes)) {
        return false;
    }
    feed(subject.place, subject.place.kind);
    rest(kSettlingTime);
    m_inputs->ReadSamples(subject.place.channel, 1, nullptr, &codes.value);
    return true;
}

// The card may not take a gain that is given back, either.
ErrorCode Nm527Calibration::cleanUp(CaliWork ended)
{
    const ErrorCode result = TwoPointModule::cleanUp(ended);
    return ended == CaliWork::Look ? reapplySettings() : result;
}

ErrorCode Nm527Calibration::refuse(ObjectId id, CaliWork asked) const
{
    const bool noSuchReference = asked == CaliWork::Adjustment && (id & 0xFFFF) == kReferenceSection;
    return noSuchReference ? ErrorParamNotSpted : ErrorFuncNotSpted;
}
