#include "drivers/zelrv874/calibration.h"

#include <utility>

#include "drivers/zelrv874/analog_input.h"
#include "linux/ioctls.h"

namespace {

// What `IOCTL_AI_USB_CALI` takes.
struct [[gnu::packed]] AI_USB_CALI {
    uint16_t command;
    uint16_t value;
    uint64_t reply; // the address of 32 bits
};

static_assert(sizeof(AI_USB_CALI) == 12);

constexpr uint32_t kFirstStorage = 6;  // the four commands, in their usual order
constexpr uint32_t kFirstTrim = 0x30;  // offset and gain of each channel
constexpr uint32_t kReadings = 100;    // of a measurement
constexpr uint32_t kRestingTime = 100; // milliseconds between two measurements

// The module's offsets are signed; programs see 0 in the middle of the codes.
uint32_t signBitOf(uint32_t trim)
{
    return trim % 2 == 0 ? 0x8000 : 0;
}

// clang-format off
constexpr CaliText kSolution = {L"AI Manual Calibration", L"模拟输入手动校准", L"模擬輸入手動校準"};
constexpr CaliText kSetSwitches = {
    L"Configure all AI channels as voltage input mode by the DIP switches (SW2 ~ SW9), after that connect a "
    L"calibration source (DC voltage) to each of the AI channel and then calibrate.",
    L"请先通过拨码开关(SW2 ~ SW9)将所有模拟输入通道设为电压输入模式，再将校准源(直流电压)连接到各通道，然后进行校准。",
    L"請先透過指撥開關(SW2 ~ SW9)將所有模擬輸入通道設為電壓輸入模式，再將校準源(直流電壓)連接到各通道，然後進行校準。"};
constexpr CaliText kChannel = {
    L"Channel {channel} offset and gain value calibration",
    L"通道{channel}偏移量和增益值校准",
    L"通道{channel}偏移量和增益值校準"};
constexpr CaliText kProvideVoltage = {
    L"Connection a digital multimeter to provide a DC voltage within a voltage range (- 9.9955V ~ - 9.9945V for "
    L"offset,+9.9945V ~ +9.9955V for gain). If the reading is below the target range, increase the calibration value, "
    L"and reduce it otherwise. Repeat this step until the target value is within the target range.",
    L"连接数字万用表，提供指定范围内的直流电压(偏移: - 9.9955V ~ - 9.9945V，增益: +9.9945V ~ +9.9955V)。"
    L"如果读数低于目标范围，请增加校准值，反之则减小校准值。重复此步骤，直到读数落在目标范围内。",
    L"連接數位電錶，提供指定範圍內的直流電壓(偏移: - 9.9955V ~ - 9.9945V，增益: +9.9945V ~ +9.9955V)。"
    L"如果讀數低於目標範圍，請增加校準值，反之則減小校準值。重複此步驟，直到讀數處於目標範圍內。"};
constexpr CaliText kModifyRepeatedly = {
    L"Repeatedly modify the calibration value to make the reading value reach the target range.",
    L"反复修改校准值，使读数达到目标范围。",
    L"反覆修改校準值，使讀數達到目標範圍。"};

// Offset and gain. The targets are the codes of -9.995 V and +9.995 V.
constexpr CaliText kDescriptions[] = {
    {L"Manual input offset calibration", L"手动输入偏移校准", L"手動輸入偏移校準"},
    {L"Manual input gain calibration", L"手动输入增益校准", L"手動輸入增益校準"},
};
constexpr const wchar_t* kTargets[] = {L"15 ~ 17", L"65519 ~ 65521"};
// clang-format on

CaliTree tree()
{
    CaliSolution inputs = {1, kManualInputs, kSolution, kSetSwitches};
    for (uint32_t channel = 0; channel < kInputs.channels; channel++) {
        CaliSection section = {channel << 8 | 1, kInputsByHand, kChannel, kProvideVoltage, {channel}};
        for (const CaliKind kind : kOffsetAndGain) {
            const uint32_t point = uint32_t(kind);
            section.subjects.push_back({
                .id = (point + 1) << 16 | section.id,
                .description = kDescriptions[point],
                .instruction = kModifyRepeatedly,
                .target = kTargets[point],
                .trims = {kFirstTrim + 2 * channel + point},
                .limits = kWordCodes,
            });
        }
        inputs.sections.push_back(section);
    }
    return {
        .solutions = {inputs},
        .translated = true,
        .goldBackup = true,
        .savesWhileAdjusting = true,
    };
}

} // namespace

Rv874Calibration::Rv874Calibration(DeviceModule& device)
    : CaliModule(device, tree())
{
}

std::optional<uint32_t> Rv874Calibration::ask(uint32_t command, uint32_t value)
{
    uint32_t reply = 0;
    const AI_USB_CALI request = {uint16_t(command), uint16_t(value), uintptr_t(&reply)};
    const std::lock_guard hold(m_kernel);
    return m_kernel.request(IOCTL_AI_USB_CALI, &request) ? std::optional(reply) : std::nullopt;
}

// One request applies a code and reads its channel.
std::optional<uint32_t> Rv874Calibration::readWith(uint32_t trim, uint32_t code)
{
    return ask(trim, code ^ signBitOf(trim));
}

ErrorCode Rv874Calibration::readTrim(uint32_t number, uint32_t& code)
{
    const std::optional<uint32_t> reply = ask(kReadTrim | number, 0);
    if (!reply) {
        return ErrorDeviceIoTimeOut;
    }
    code = *reply ^ signBitOf(number);
    return Success;
}

ErrorCode Rv874Calibration::writeTrim(uint32_t number, uint32_t code)
{
    return readWith(number, code) ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode Rv874Calibration::store(CaliStorage command)
{
    const uint32_t number = kFirstStorage + uint32_t(command) - uint32_t(CaliStorage::Load);
    return ask(number, 0) ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode Rv874Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    codes = shown(subject.id).value_or(CaliCodes());
    const ErrorCode result = readCodes(subject, codes);
    m_code = codes.codes[0];
    m_hasMeasured = false;
    return result;
}

// At once, or a code that is set just before the stop would be lost.
ErrorCode Rv874Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = CaliModule::adjust(subject, codes);
    if (result == Success) {
        m_code = codes.codes[0];
    }
    return result;
}

// A mean is of readings with one code. Those that the module refuses are left out.
std::optional<double> Rv874Calibration::watch(const CaliSubject& subject)
{
    if (std::exchange(m_hasMeasured, true) && !pause(kRestingTime)) {
        return std::nullopt;
    }
    uint64_t sum = 0;
    uint32_t count = 0;
    const std::lock_guard hold(m_kernel);
    for (uint32_t i = 0; i < kReadings; i++) {
        if (stopping()) {
            return std::nullopt;
        }
        if (const std::optional<uint32_t> reading = readWith(subject.trims[0], m_code)) {
            sum += *reading;
            count++;
        }
    }
    return count != 0 ? double(sum / count) : shown(subject.id)->value;
}

// Reading a code switches nothing.
ErrorCode Rv874Calibration::cleanUp(CaliWork ended)
{
    if (ended == CaliWork::Look) {
        return Success;
    }
    return reapply(m_inputs, {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels});
}
