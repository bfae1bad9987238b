#include "drivers/zelkx693/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkx693/analog_output.h"

namespace {

// A command stands in bits 16 to 23 of its register, and the data of a write follow it.
constexpr TrimPort kPort = {.busy = {0x44, 4, 0x80000000},
                            .command = {0x44},
                            .data = {0x48},
                            .patience = {.looks = 1000, .milliseconds = 1}};
constexpr uint32_t kReferenceTrim = 0x40; // before it, the offset and the gain of each channel

constexpr RegisterField kControl = {0x40}; // the comparator's input from bit 8 on
constexpr uint32_t kCalibrating = 0x10000;
constexpr uint32_t kComparisons = 1000; // of a measurement

// Of each channel
constexpr RegisterField kOutputControl = {0x150};
constexpr RegisterField kOutputCode = {0x156, 2};
constexpr uint32_t kChannelStep = 8;
constexpr RegisterField kUpdate = {0x254, 4, 1};

constexpr uint32_t kChannelSection = 0x201;

// Times are milliseconds.
constexpr uint32_t kSettlingTime = 1000; // of the comparator at another input
constexpr uint32_t kBetweenSubjects = 10;

constexpr uint32_t kFarOff = 64; // codes of an output

// Offset, then gain
// clang-format off
constexpr struct {
    uint32_t targetInput; // of the comparator
    uint32_t targetTrim;
    uint32_t firstInput; // that of channel 0
    uint32_t firstCode;
    uint32_t moves;
    uint32_t afterMove;
    uint32_t betweenWrites;
} kPoints[] = {
    {0x28, 0x41, 0x00, 0x8020, 100,  3,  5},
    {0x60, 0x42, 0x40, 0xFFC0, 200, 10, 50},
};

constexpr CaliText kAutomatic = {L"Analog Output auto calibration", L"模拟输出自动校准", L"模擬輸出自動校準"};
constexpr CaliText kBothSections = {
    L"1. Select the calibration item is \"Voltage Reference Calibration\" to calibrate voltage reference until "
    L"voltage on TP7 and TP25 has reached 10V.\r\n"
    L"2. Select the calibration item is \"AO Channel Calibration\"and press [Start] button to start calibration.\r\n",
    L"1. 选择校准项“参考电压校准”，校准参考电压，直到TP7和TP25之间的电压达到10V。\r\n"
    L"2. 选择校准项“模拟输出通道校准”，并点击启动按钮开始校准。\r\n",
    L"1. 選擇校準項「參考電壓校準」，校準參考電壓，直到TP7和TP25之間的電壓達到10V。\r\n"
    L"2. 選擇校準項「模擬輸出通道校準」，並點擊啟動按鈕開始校準。\r\n"};
constexpr CaliText kTrimReference = {
    L"1.Connect a digital multi-meter with precision not less than 6.5 digits to TP7 (positive terminal) and TP25 "
    L"(negative terminal). Use DC voltage measurement mode.\r\n"
    L"2.Observe the digital multi-meter reading and compare it to the \"+10 V\". Adjust the corresponding calibration "
    L"parameter. If the reading is too small, increase the parameter; otherwise, decrease the parameter. Repeat this "
    L"step until the DMM reading is within the voltage range \"+9.99975 V ~ +10.00025 V\".\r\n",
    L"1.将精度不低于6.5位的数字万用表连接到TP7(正极)和TP25(负极)，使用直流电压测量模式。\r\n"
    L"2.将万用表的读数与“+10 V”比较，并调整相应的校准参数。如果读数偏小，请增大参数，反之则减小参数。"
    L"重复此步骤，直到读数落在“+9.99975 V ~ +10.00025 V”的范围内。\r\n",
    L"1.將精度不低於6.5位的數字萬用表連接到TP7(正極)和TP25(負極)，使用直流電壓量測模式。\r\n"
    L"2.將萬用表的讀數與「+10 V」比較，並調整相應的校準參數。如果讀數偏小，請增大參數，反之則減小參數。"
    L"重複此步驟，直到讀數處於「+9.99975 V ~ +10.00025 V」的範圍內。\r\n"};
constexpr CaliText kChannels = {L"AO Channel Calibration", L"模拟输出通道校准", L"模擬輸出通道校準"};
constexpr CaliText kChannelPoint = {
    L"{channel} Channel {kind} calibration", L"{channel} 通道{kind}校准", L"{channel} 通道{kind}校準"};
// clang-format on

CaliTree tree(uint32_t channelCount)
{
    CaliSection reference = {0x101, kOutputsByHand, texts::kReference, kTrimReference};
    reference.subjects = {{
        .id = 0x10101,
        .description = texts::kNamedReference.with(L"+10V"),
        .instruction = texts::kMeasureBetween.with(L"TP7", L"TP25"),
        .target = L"+9.99975 V ~ +10.00025 V",
        .trims = {kReferenceTrim},
        .limits = kByteCodes,
        .value = RestingValue::Code,
    }};
    CaliSection channels = {kChannelSection, kOutputsBatch, kChannels, texts::kOffsetThenGain};
    for (uint32_t channel = 0; channel < channelCount; channel++) {
        for (const CaliKind kind : kOffsetAndGain) {
            const uint32_t trim = 2 * channel + uint32_t(kind);
            channels.subjects.push_back({
                .id = trim << 16 | channels.id,
                .description = kChannelPoint,
                .place = {.channel = channel, .kind = kind},
                .trims = {trim},
                .value = RestingValue::Code,
            });
        }
    }
    return {
        .solutions = {{1, kAutomaticOutputs, kAutomatic, kBothSections, {reference, channels}}},
        .translated = true,
        .goldBackup = true,
        .pauseBeforeLook = 10,
    };
}

// The code of the reference stands in the upper byte of the data.
uint32_t shiftOf(uint32_t trim)
{
    return trim == kReferenceTrim ? 8 : 0;
}

} // namespace

Kx693Calibration::Kx693Calibration(DeviceModule& device)
    : CardCaliModule(device, tree(device.find<AoModule>()->spec().channels), kPort)
{
}

// The answer is there at once.
ErrorCode Kx693Calibration::ask(uint32_t command, uint32_t& answer)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(kPort.command, command << 16);
    answer = get(kPort.data) & 0xFFFF;
    return Success;
}

ErrorCode Kx693Calibration::readTrim(uint32_t number, uint32_t& code)
{
    const ErrorCode result = ask(kReadTrim | number, code);
    if (result == Success) {
        code >>= shiftOf(number);
    }
    return result;
}

ErrorCode Kx693Calibration::store(CaliStorage command)
{
    uint32_t answer = 0;
    return ask(uint32_t(command), answer);
}

ErrorCode Kx693Calibration::writeTrim(uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(kPort.command, number << 16);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(kPort.data, code << shiftOf(number));
    return Success;
}

// The card wants each code twice, with this in between.
ErrorCode Kx693Calibration::readBetweenWrites(uint32_t number, uint32_t pauses)
{
    uint32_t answer = 0;
    rest(pauses);
    const ErrorCode result = readTrim(number, answer);
    rest(pauses);
    return result;
}

ErrorCode Kx693Calibration::adjust(const CaliSubject&, CaliCodes& codes)
{
    constexpr uint32_t kPauses = 100;
    if (ErrorCode result = writeTrim(kReferenceTrim, codes.codes[0])) {
        return result;
    }
    if (ErrorCode result = readBetweenWrites(kReferenceTrim, kPauses)) {
        return result;
    }
    if (ErrorCode result = writeTrim(kReferenceTrim, codes.codes[0])) {
        return result;
    }
    rest(kPauses);
    codes.value = codes.codes[0];
    return holds(kReferenceTrim, codes.codes[0]) ? Success : ErrorFuncBusy;
}

bool Kx693Calibration::compareWith(uint32_t input)
{
    set(kControl, kCalibrating | input << 8);
    return pause(kSettlingTime);
}

// A comparator at its end sees no target. After that, all outputs go into their voltage range.
bool Kx693Calibration::measureTargets()
{
    for (size_t kind = 0; kind < std::size(kPoints); kind++) {
        const std::optional<double> target =
            compareWith(kPoints[kind].targetInput) ? meanOfComparator(kComparisons) : std::nullopt;
        if (!target || *target <= 0 || *target >= kByteCodes.high ||
            writeTrim(kPoints[kind].targetTrim, uint32_t(*target)) != Success) {
            return false;
        }
        m_targets[kind] = *target;
    }
    for (const CaliSubject& subject : m_tree.section(kChannelSection)->subjects) {
        borrow(kOutputControl.of(subject.place.channel, kChannelStep), 0);
    }
    return true;
}

bool Kx693Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    const uint32_t trim = subject.trims[0];
    if (trim == 0 ? !measureTargets() : !pause(kBetweenSubjects)) {
        return false;
    }
    const uint32_t kind = uint32_t(subject.place.kind);
    const auto& point = kPoints[kind];
    const CaliWindow target = CaliWindow::around(m_targets[kind], 1);
    const RegisterField output = kOutputCode.of(subject.place.channel, kChannelStep);
    uint32_t& code = codes.codes[0];
    code = point.firstCode;
    const auto compare = [&] {
        if (code != get(output)) {
            pause(point.afterMove);
            set(output, code);
        }
        return meanOfComparator(kComparisons);
    };
    borrow(output, code);
    if (!compareWith(point.firstInput + subject.place.channel) ||
        search(code, kWordCodes, point.moves, target, compare) != SearchEnd::Found) {
        return false;
    }
    const uint32_t found = code;
    code -= kFarOff; // where nothing is equal, if the comparator sees the output at all
    const std::optional<double> elsewhere = compare();
    code = found;
    return elsewhere && (*elsewhere < target.low || *elsewhere > target.high) &&
           tryTrim(subject, trim, code) && readBetweenWrites(kind, point.betweenWrites) == Success &&
           setTrim(subject, trim, code);
}

// The outputs get their codes and ranges back, and with the ranges their maps get the new calibration.
ErrorCode Kx693Calibration::cleanUp(CaliWork ended)
{
    if (ended != CaliWork::Run) {
        return Success;
    }
    set(kControl, 0);
    giveBack();
    set(kUpdate, 1);
    set(kUpdate, 0);
    return reapply(m_outputs, {CFG_VrgTypeOfChannels});
}

ErrorCode Kx693Calibration::codesLoaded()
{
    const ErrorCode result = waitForPort();
    return result ? result : reapply(m_outputs, {CFG_VrgTypeOfChannels});
}
