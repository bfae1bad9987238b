// The calibration of the KL-980U.
#ifndef KL980_CALIBRATION_H
#define KL980_CALIBRATION_H

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/pci_cali_module.h"
#include "drivers/zelkl980/analog_input.h"

// clang-format off
constexpr CaliText kFeedChannel0 = {
    L"Before performing analog input calibration, be sure to use a digital multimeter to calibrate the reference "
    L"voltage through. Then use the signal generator to connect to AI channel 0, "
    L"provide 4.99V voltage when calibrating offset (need to ensure accuracy), "
    L"and then provide 0V voltage when calibrating gain, "
    L"adjust the calibration value to make the reading value reach the target range.",
    L"执行模拟输入校准前，请务必先使用数字万用表将参考电压校准通过。然后将信号发生器连接到模拟输入通道0，"
    L"校准偏移时提供4.99V电压(需确保精度)，校准增益时提供0V电压，调整校准值，使读数达到目标范围。",
    L"執行模擬輸入校準前，請務必先使用數字萬用表將參考電壓校准通過。然後將信號產生器連接到模擬輸入通道0，"
    L"校準偏移時提供4.99V電壓(需確保精度)，校準增益時提供0V電壓，調整校準值，使讀數達到目標範圍。"};
// clang-format on

constexpr PciCaliSpec kCalibration = {
    .dataSize = 4,
    .source = {0x40, 4, 0x700},
    .channels = kInputs.channels,
    .channelSettings = 0x1D4,
    .codeBits = 12,
    .inputState = kClockedInputs.state.state,
    .positivePoint = L"TP7",
    .negativePoint = L"TP8",
    .referenceLimits = L"+4.98973V ~ +4.99073V",
    .referenceTarget = L"+4.98973V ~ +4.99073V",
    .bipolarOffset = {2048, L"+2047.5 ~ +2048.5"},
    .bipolarGain = {4092, L"+4091.5 ~ +4092.5"},
    .unipolarOffset = {2044, L"+2043.5 ~ +2044.5"},
    .automaticInstruction = texts::kReferenceFirst,
    .automaticSubject = {L"Calibration", L"校准项", L"校準項"},
    .manualSolution = 3,
    .manualInstruction = kFeedChannel0,
};

#endif
