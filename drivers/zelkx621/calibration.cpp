#include "drivers/zelkx621/calibration.h"

#include <math.h>

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkx621/analog_input.h"

namespace {

constexpr TrimPort kPort = {.busy = {0x47, 1},
                            .command = {0x46, 1},
                            .data = {0x44, 2},
                            .patience = {.looks = 11, .milliseconds = 10}};
constexpr uint32_t kReferenceTrim = 0x20; // before it, the offset and the gain of each channel

constexpr RegisterField kSource = {0x41, 1}; // a reference for each row of the ranges, then zero
constexpr RegisterField kChannelMask = {0x42, 2};
constexpr uint32_t kZeroSource = 6;

// Of each channel
constexpr RegisterField kFrontEnd = {0x130, 1}; // the gain code from bit 3 on, and the path
constexpr RegisterField kCalibrationByte = {0x140, 1};
constexpr RegisterField kSample = {0x1A0, 4, 0xFFFFFF00};
constexpr uint32_t kDirectPath = 6;
constexpr uint32_t kCapacitivePath = 2;

constexpr CodeLimits kClockRates = {100, 216'000};

constexpr uint32_t kSamples = 1000;
constexpr uint32_t kDirectSettling = 100; // milliseconds
constexpr uint32_t kCapacitiveSettling = 1200;
constexpr uint32_t kMidScale = 0x800000;
constexpr uint32_t kHighestCode = 0xFFFFFF;
constexpr uint32_t kGainTargets[] = {0xC00000, 0xFD7DBF, 0xFD8106, 0xFD70A3, 0xFD70A3, 0xFD70A3}; // by row

constexpr uint32_t kClockSubject = 0x20101;
enum Step : uint32_t { DirectOffset, CapacitiveOffset, GainStep };

uint32_t frontEndOf(const VRG_INFO& range, uint32_t step)
{
    return range.Gain << 3 | (step == CapacitiveOffset ? kCapacitivePath : kDirectPath);
}

// No code makes up for a mean that is farther off than any error of the card: the source has not reached the
// channel.
std::optional<uint32_t> offsetCode(uint32_t mean)
{
    const uint32_t code = (std::max(mean, kMidScale) - std::min(mean, kMidScale)) >> 4;
    return code <= kWordCodes.high ? std::optional(code) : std::nullopt;
}

// The card can only raise its gain. The code's upper ten bits count steps of 1/8192. A converter at its end
// may see any greater voltage.
std::optional<uint32_t> gainCode(uint32_t mean, uint32_t target)
{
    constexpr double kMostSteps = 1024;
    const double ratio = (double(target) - kMidScale) / (double(mean) - kMidScale);
    const double steps = (ratio - 1) * 8192;
    const bool isPlausible = mean > kMidScale && mean < kHighestCode && fabs(steps) < kMostSteps;
    return isPlausible ? std::optional(uint32_t(std::max(steps, 0.0)) << 6) : std::nullopt;
}

// clang-format off
constexpr CaliText kThreeSections = {
    L"1. Select the calibration item is \"Set Convert Clock Rate\" and set sampling rate.\r\n"
    L"2. Select the calibration item is \"Voltage Reference Calibration\" to calibrate voltage reference until "
    L"voltage on TP2700 and TP2701 has reached 5V.\r\n"
    L"3. Select the calibration item is \"AI Channel Calibration\"and press [Start] button to start calibration.\r\n",
    L"1. 选择校准项“设置转换时钟速率”，并设置采样率。\r\n"
    L"2. 选择校准项“参考电压校准”，校准参考电压，直到TP2700和TP2701之间的电压达到5V。\r\n"
    L"3. 选择校准项“模拟输入通道校准”，并点击启动按钮开始校准。\r\n",
    L"1. 選擇校準項「設定轉換時鐘速率」，並設定取樣速率。\r\n"
    L"2. 選擇校準項「參考電壓校準」，校準參考電壓，直到TP2700和TP2701之間的電壓達到5V。\r\n"
    L"3. 選擇校準項「模擬輸入通道校準」，並點擊啟動按鈕開始校準。\r\n"};
constexpr CaliText kSetClock = {L"Set Convert Clock Rate{1}", L"设置转换时钟速率{1}", L"設定轉換時鐘速率{1}"};
constexpr CaliText kClockRate = {L"Clock rate set(Hz)", L"时钟频率设置（Hz）", L"時鐘頻率設定（Hz）"};
constexpr CaliText kSetRate = {L"Set sampling rate", L"设置采样率", L"設定取樣速率"};
constexpr CaliText kTrimReference = {
    L"1. Measure the voltage between TP2700 & TP2701 by a digital multimeter. \r\n"
    L"2. Observe the digital multi-meter reading and compare it to the \"+5 V\". Adjust the corresponding calibration "
    L"parameter. If the reading is too small, decrease the parameter; otherwise, increase the parameter. \r\n",
    L"1. 用数字万用表测量TP2700和TP2701之间的电压。\r\n"
    L"2. 将万用表的读数与“+5 V”比较，并调整相应的校准参数。如果读数偏小，请减小参数，反之则增大参数。\r\n",
    L"1. 用數字萬用表量測TP2700和TP2701之間的電壓。\r\n"
    L"2. 將萬用表的讀數與「+5 V」比較，並調整相應的校準參數。如果讀數偏小，請減小參數，反之則增大參數。\r\n"};
constexpr CaliText kThreeSteps = {
    L"Firstly, calibrate the DC offset, then calibrate the AC offset, finally calibrate the gain.",
    L"首先，校准直流偏移，然后校准交流偏移，最后校准增益。",
    L"首先，校準直流偏移，然後校準交流偏移，最後校準增益。"};
constexpr CaliText kSteps[] = {
    {L"{channel} Channel DC offset calibration", L"{channel} 通道直流偏移校准", L"{channel} 通道直流偏移校準"},
    {L"{channel} Channel AC offset calibration", L"{channel} 通道交流偏移校准", L"{channel} 通道交流偏移校準"},
    {L"{channel} Channel gain calibration",      L"{channel} 通道增益校准",     L"{channel} 通道增益校準"},
};
// clang-format on

CaliTree tree(uint32_t channelCount)
{
    CaliSection clock = {0x101, kOutputsByHand, kSetClock, kSetClock.with(L"(100 ~ 216000 Hz)")};
    clock.subjects = {{
        .id = kClockSubject,
        .description = kClockRate,
        .instruction = kSetRate,
        .target = L"100 ~ 216000 Hz",
        .limits = kClockRates,
        .value = RestingValue::None,
    }};
    CaliSection reference = {0x201, kOutputsByHand, texts::kReference, kTrimReference};
    reference.subjects = {{
        .id = 0x10201,
        .description = texts::kNamedReference.with(L"+5V"),
        .instruction = texts::kMeasureBetween.with(L"TP2700", L"TP2701"),
        .target = L"+5 ~ +5 V",
        .trims = {kReferenceTrim},
        .limits = kWordCodes,
        .value = RestingValue::Code,
    }};
    CaliSection channels = {0x301, kInputsBatch, texts::kInputChannels, kThreeSteps};
    for (uint32_t channel = 0; channel < channelCount; channel++) {
        for (const uint32_t step : {DirectOffset, CapacitiveOffset, GainStep}) {
            channels.subjects.push_back({
                .id = channel << 20 | step << 16 | 0x301,
                .description = kSteps[step],
                .place = {.channel = channel, .item = step},
                .trims = {2 * channel + (step == GainStep)},
                .value = RestingValue::Code,
            });
        }
    }
    return {
        .solutions =
            {{1, kAutomaticInputs, texts::kInputsAutomatic, kThreeSections, {clock, reference, channels}}},
        .translated = true,
        .pauseBeforeLook = 10,
    };
}

} // namespace

Kx621Calibration::Kx621Calibration(DeviceModule& device)
    : CardCaliModule(device, tree(device.find<AiModule>()->channels()), kPort)
{
}

// The card calibrates in its highest band, at the rate times a power of two.
void Kx621Calibration::setClock()
{
    uint32_t rate = m_clockRate;
    while (2 * rate <= kClockRates.high) {
        rate *= 2;
    }
    static_cast<Kx621Inputs*>(m_inputs)->loadCalibrationClock(rate);
}

void Kx621Calibration::prepareConverters()
{
    setClock();
    for (uint32_t channel = 0; channel < m_inputs->channels(); channel++) {
        set(kCalibrationByte.of(channel, 1), 0);
    }
}

void Kx621Calibration::route(uint32_t source, uint32_t channels)
{
    set(kSource, source);
    set(kChannelMask, channels);
}

// An offset shows the code of the last range, as after a run.
ErrorCode Kx621Calibration::select(const CaliSubject& subject)
{
    const CaliPlace& place = subject.place;
    if (!subject.limits && (place.range || place.item != GainStep)) {
        const VRG_INFO& range = place.range ? *place.range : std::end(kInputRanges)[-1];
        borrow(kFrontEnd.of(place.channel, 1), frontEndOf(range, place.item));
    }
    return Success;
}

ErrorCode Kx621Calibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.id == kClockSubject) {
        codes.codes[0] = m_clockRate;
    }
    return CardCaliModule::readCodes(subject, codes);
}

ErrorCode Kx621Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.id != kClockSubject) {
        prepareConverters();
        route(0, 0);
    }
    return readCodes(subject, codes);
}

ErrorCode Kx621Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.id != kClockSubject) {
        return CardCaliModule::adjust(subject, codes);
    }
    m_clockRate = codes.codes[0];
    setClock();
    return Success;
}

ErrorCode Kx621Calibration::prepareRun(const CaliSection&)
{
    prepareConverters();
    return Success;
}

bool Kx621Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    for (uint32_t row = 0; row < std::size(kInputRanges); row++) {
        if (!calibrateRange(subject, row, codes)) {
            return false;
        }
    }
    route(kZeroSource, 0);
    return true;
}

// What is calibrated is measured without correction, and an offset without that of the gain, too. The gain
// gets its code back then.
bool Kx621Calibration::calibrateRange(const CaliSubject& subject, uint32_t row, CaliCodes& codes)
{
    CaliSubject inRange = subject;
    inRange.place.range = &kInputRanges[row];
    const uint32_t channel = subject.place.channel;
    const uint32_t step = subject.place.item;
    const uint32_t gainTrim = 2 * channel + 1;
    const uint32_t settlingTime = step == CapacitiveOffset ? kCapacitiveSettling : kDirectSettling;
    const auto measure = [&] { return mean(kSamples, [&] { return get(kSample.of(channel, 4)); }); };

    route(step == GainStep ? row : kZeroSource, step == CapacitiveOffset ? 0 : 1u << channel);
    select(inRange);
    if ((step != GainStep && !setTrim(inRange, subject.trims[0], 0)) || !setTrim(inRange, gainTrim, 0) ||
        !pause(settlingTime)) {
        return false;
    }
    const std::optional<uint32_t> found = measure();
    if (!found) {
        return false;
    }
    const std::optional<uint32_t> code =
        step == GainStep ? gainCode(*found, kGainTargets[row]) : offsetCode(*found);
    if (!code || !setTrim(inRange, subject.trims[0], *code)) {
        return false;
    }
    codes.codes[0] = *code;
    return (step == GainStep || takeBack(gainTrim)) && pause(settlingTime) &&
           measure(); // samples that let the converter settle
}

// With the rate, the inputs load their own clock again.
ErrorCode Kx621Calibration::cleanUp(CaliWork ended)
{
    giveBack();
    if (ended == CaliWork::Look) {
        return Success;
    }
    route(kZeroSource, 0);
    return reapply(m_inputs,
                   {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_SaiAutoConvertClockRate});
}
