// The calibration of the KL-236.
#ifndef KL236_CALIBRATION_H
#define KL236_CALIBRATION_H

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/pci_cali_module.h"
#include "drivers/zelkl236/analog_input.h"
#include "drivers/zelkl236/analog_output.h"

// clang-format off
constexpr CaliText kFeedChannel0 = {
    L"Before performing analog input calibration, be sure to use a digital multimeter to calibrate the reference "
    L"voltage through. Then use the signal generator to connect to AI channel 0, "
    L"provide 4.99V voltage when calibrating gain (need to ensure accuracy), "
    L"and then provide 0V voltage when calibrating offset, "
    L"adjust the calibration value to make the reading value reach the target range.",
    L"执行模拟输入校准前，请务必先使用数字万用表将参考电压校准通过。然后将信号发生器连接到模拟输入通道0，"
    L"校准增益时提供4.99V电压(需确保精度)，校准偏移时提供0V电压，调整校准值，使读数达到目标范围。",
    L"執行模擬輸入校準前，請務必先使用數字萬用表將參考電壓校准通過。然後將信號產生器連接到模擬輸入通道0，"
    L"校準增益時提供4.99V電壓(需確保精度)，校準偏移時提供0V電壓，調整校準值，使讀數達到目標範圍。"};

constexpr CaliText kClickToStart = {
    L"Click to start the automatic calibration, first calibrate the gain amplifier calibration, then calibrate the "
    L"bipolar offset and gain calibration, and finally calibrate the unipolar offset calibration. ",
    L"点击开始进行自动校准，先校准增益放大器校准，在校准双极性偏移与增益校准，最后校准单极性偏移校准。",
    L"點擊開始進行自動校準，先校準增益放大器校準，在校準雙極性偏移與增益校準，最後校准單極性偏移校準。"};

constexpr PciCaliOutputs kCalibratedOutputs = {
    .control = {0x2F0},
    .code = {0x2F4},
    .codeShift = 20,
    .range = {0x2FC, 1},
    .points = {{{2050, L"+0.00732 ~ +0.01221 V"}, {4094, L"+9.98779 ~ +9.99268 V"}},  // +-10 V
               {{2052, L"+0.00854 ~ +0.01099 V"}, {4092, L"+4.98901 ~ +4.99146 V"}},  // +-5 V
               {{   4, L"+0.00854 ~ +0.01099 V"}, {4092, L"+9.98901 ~ +9.99146 V"}},  // 0 to 10 V
               {{   8, L"+0.00916 ~ +0.01038 V"}, {4088, L"+4.98962 ~ +4.99084 V"}}}, // 0 to 5 V
};
// clang-format on

constexpr PciCaliSpec kCalibration = {
    .dataSize = 2,
    .source = {0x40, 4, 0x700},
    .channels = kInputs.channels,
    .channelSettings = 0x194,
    .codeBits = 12,
    .inputState = kClockedInputs.state.state,
    .outputState = kClockedOutputs.state.state,
    .positivePoint = L"TP10",
    .negativePoint = L"TP11",
    .referenceLimits = L"+4.98973V ~ +4.99073V",
    .referenceTarget = L"+4.98973 ~ +4.99073V",
    .bipolarOffset = {2048, L"+2047.5 ~ +2048.5"},
    .bipolarGain = {4092, L"+4091.5 ~ +4092.5"},
    .unipolarOffset = {2044, L"+2043.5 ~ +2044.5"},
    .automaticInstruction = kClickToStart,
    .automaticSubject = {L"AI Calibration", L"校准项", L"校準項"},
    .manualSolution = 4,
    .manualInstruction = kFeedChannel0,
    .outputs = &kCalibratedOutputs,
};

#endif
