#include "drivers/zelrv896/calibration.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelrv896/analog_output.h"

namespace {

// Parameters of the firmware
constexpr uint32_t kStatus = 0;        // 0 when the last command is done
constexpr uint32_t kOffsetTrim = 18;   // and the gain: of the channel and range that are selected
constexpr uint32_t kFirstStorage = 22; // the four commands, in their usual order
constexpr Patience kPatience = {50, 10};

// Registers of the converter
enum Register : uint32_t {
    Channel = 3,
    Range = 4,
    Start = 8,
    GainOnTrial = 9,
    OffsetOnTrial = 10,
    Level = 69
};
constexpr uint32_t kFirstChannel = 0x100; // the bits of the others lie to its right
constexpr uint32_t kRangeBase = 0x1000;

struct Point {
    Register onTrial;
    uint32_t level;
    uint32_t signBit; // the firmware's offset is signed; programs see 0 in the middle of the codes
};
constexpr Point kPoints[] = {
    {OffsetOnTrial, 0x0040, 0x8000},
    {GainOnTrial, 0xFFC0, 0},
};

const Point& pointOf(const CaliSubject& subject)
{
    return kPoints[subject.place.isGain()];
}

// clang-format off
// Of offset and gain, in the order of the ranges
constexpr const wchar_t* kTargets[][2] = {
    {L"+0.00481 ~ +0.00496 V", L"+4.9950 ~ +4.9952 V"},
    {L"+0.00961 ~ +0.00992 V", L"+9.9901 ~ +9.9904 V"},
    {L"-4.9904 ~ -4.9901 V",   L"+4.9901 ~ +4.9904 V"},
    {L"-9.9808 ~ -9.9802 V",   L"+9.9802 ~ +9.9808 V"},
    {L"0.0192 ~ 0.0198 mA",    L"19.9802 ~ 19.9808 mA"},
    {L"4.0154 ~ 4.0158 mA",    L"19.9872 ~ 19.9876 mA"},
};

constexpr CaliText kProcedure = {
    L"1. Connect a digital multimeter (DMM) with resolution not less than 6.5 digits to the AO channel to be calibrated.\r\n"
    L"2. Choose the section of this channel and of the range to be calibrated.\r\n"
    L"3. Set the DMM to DC voltage mode for a voltage range, or to DC current mode for a current range.\r\n"
    L"4. Start the offset calibration, and adjust its code until the DMM reading is within the target range.\r\n"
    L"5. Start the gain calibration, and adjust its code until the DMM reading is within the target range.\r\n"
    L"6. Repeat steps 4 and 5 until both readings are within their target ranges.\r\n"
    L"7. Repeat steps 2 to 6 for the other ranges of the channel.\r\n"
    L"8. Repeat steps 1 to 7 for the other channels.\r\n"
    L"9. Save the calibration codes.\r\n"
    L"10. Analog output calibration is finished.",
    L"1. 将分辨率不低于6.5位的数字万用表连接到待校准的模拟输出通道。\r\n"
    L"2. 选择该通道和待校准量程对应的校准项。\r\n"
    L"3. 电压量程请将万用表设为直流电压模式，电流量程请设为直流电流模式。\r\n"
    L"4. 开始偏移校准，调整校准值，直到万用表测量的值落在指定的范围内。\r\n"
    L"5. 开始增益校准，调整校准值，直到万用表测量的值落在指定的范围内。\r\n"
    L"6. 重复步骤4和5，直到两个测量值都落在各自的范围内。\r\n"
    L"7. 对该通道的其他量程重复步骤2至6。\r\n"
    L"8. 对其他通道重复步骤1至7。\r\n"
    L"9. 保存校准值。\r\n"
    L"10. 模拟输出校准完成。",
    L"1. 將解析度不低於6.5位的數位電錶連接到待校準的模擬輸出通道。\r\n"
    L"2. 選擇該通道和待校準量程對應的校準項。\r\n"
    L"3. 電壓量程請將電錶設為直流電壓模式，電流量程請設為直流電流模式。\r\n"
    L"4. 開始偏移校準，調整校準值，直到數位電錶測量的值處於指定的範圍內。\r\n"
    L"5. 開始增益校準，調整校準值，直到數位電錶測量的值處於指定的範圍內。\r\n"
    L"6. 重複步驟4和5，直到兩個測量值都處於各自的範圍內。\r\n"
    L"7. 對該通道的其他量程重複步驟2至6。\r\n"
    L"8. 對其他通道重複步驟1至7。\r\n"
    L"9. 儲存校準值。\r\n"
    L"10. 模擬輸出校準完成。"};
// clang-format on

CaliSection section(uint32_t channel, uint32_t row)
{
    return offsetAndGainByHand({.id = channel << 12 | row << 8 | 1,
                                .type = kOutputsByHand,
                                .description = texts::kOutputRange,
                                .instruction = texts::kExecuteOutput,
                                .place = {channel, &kOutputRanges[row]}},
                               kTargets[row], kOffsetTrim, kWordCodes);
}

CaliTree tree()
{
    CaliSolution outputs = {1, kManualOutputs, texts::kOutputsManual, kProcedure};
    for (uint32_t channel = 0; channel < kOutputs.channels; channel++) {
        for (uint32_t row = 0; row < std::size(kOutputRanges); row++) {
            outputs.sections.push_back(section(channel, row));
        }
    }
    return {
        .solutions = {outputs},
        .translated = true,
        .goldBackup = true,
    };
}

} // namespace

Rv896Calibration::Rv896Calibration(DeviceModule& device)
    : UsbCaliModule(device, tree())
{
}

ErrorCode Rv896Calibration::waitUntilDone()
{
    ErrorCode asked = Success;
    const auto isOver = [&] {
        uint32_t status = 0;
        asked = readTrim(kStatus, status);
        return asked != Success || status == 0;
    };
    const ErrorCode waited = waitUntil(isOver, kPatience);
    return firstFailure({asked, waited});
}

ErrorCode Rv896Calibration::setParameter(uint32_t number, uint32_t value)
{
    const ErrorCode result = writeTrim(number, value);
    return result ? result : waitUntilDone();
}

ErrorCode Rv896Calibration::setRegister(uint32_t number, uint32_t value)
{
    const ErrorCode result = send({UsbCommand::registerWrite(UsbCommand::Outputs, number, value)});
    return result ? result : waitUntilDone();
}

ErrorCode Rv896Calibration::store(CaliStorage command)
{
    return setParameter(kFirstStorage + uint32_t(command) - uint32_t(CaliStorage::Load), 0);
}

ErrorCode Rv896Calibration::select(const CaliSubject& subject)
{
    m_channel = subject.place.channel;
    m_selectedAfter = m_outputs->settingsSent();
    if (ErrorCode result = setRegister(Channel, kFirstChannel >> m_channel)) {
        return result;
    }
    if (ErrorCode result = setRegister(Range, kRangeBase + subject.place.range->Gain)) {
        return result;
    }
    return setRegister(Start, 1);
}

ErrorCode Rv896Calibration::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    if (ErrorCode result = CaliModule::readCodes(subject, codes)) {
        return result;
    }
    codes.codes[0] ^= pointOf(subject).signBit;
    return Success;
}

ErrorCode Rv896Calibration::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = CaliModule::startAdjustment(subject, codes);
    return result ? result : setRegister(Level, pointOf(subject).level);
}

// The module keeps a code for the range that the channel is in, which the program may have taken back. The
// converter applies it to the next level that it gets.
ErrorCode Rv896Calibration::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    if (m_outputs->settingsSent() != m_selectedAfter) {
        return ErrorFuncNotInited;
    }
    const Point& point = pointOf(subject);
    const uint32_t code = codes.codes[0] ^ point.signBit;
    if (ErrorCode result = setRegister(point.onTrial, code)) {
        return result;
    }
    if (ErrorCode result = setParameter(subject.trims[0], code)) {
        return result;
    }
    return setRegister(Level, point.level);
}

ErrorCode Rv896Calibration::cleanUp(CaliWork ended)
{
    const ErrorCode result = reapply(m_outputs, {CFG_VrgTypeOfChannels});
    return result || ended == CaliWork::Look ? result : m_outputs->resendSamples(m_channel, 1);
}
