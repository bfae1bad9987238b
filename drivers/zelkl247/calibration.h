// The calibration of the KL-247 cards.
#ifndef KL247_CALIBRATION_H
#define KL247_CALIBRATION_H

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/pci_cali_module.h"

// clang-format off
constexpr CaliText kFeedChannel0 = {
    L"Before performing analog input calibration, be sure to use a digital multimeter to calibrate the reference "
    L"voltage through. Then use the signal generator to connect to AI channel 0, "
    L"provide 4.9963V voltage when calibrating gain (need to ensure accuracy), and then provide "
    L"0V(biopolar value range) or 4.9963V(unipolar value range) voltage when calibrating offset, "
    L"adjust the calibration value to make the reading value reach the target range.",
    L"执行模拟输入校准前，请务必先使用数字万用表将参考电压校准通过。然后将信号发生器连接到模拟输入通道0，"
    L"校准增益时提供4.9963V电压(需确保精度)，校准偏移时提供0V(双极性范围)或4.9963V(单极性范围)电压，调整校准值，使读数达到目标范围。",
    L"執行模擬輸入校準前，請務必先使用數字萬用表將參考電壓校准通過。然後將信號產生器連接到模擬輸入通道0，"
    L"校準增益時提供4.9963V電壓(需確保精度)，校準偏移時提供0V(雙極性範圍)或4.9963V(單極性範圍)電壓，調整校準值，使讀數達到目標範圍。"};

constexpr PciCaliOutputs kCalibratedOutputs = {
    .control = {0x2E4},
    .stoppedForRuns = true,
    .code = {0x2EA, 2},
    .range = {0x2F0, 1},
    .points = {{{32780, L"+0.00351 ~ +0.00381 V"}, {65524, L"+9.99619 ~ +9.99649 V"}},  // +-10 V
               {{32792, L"+0.00358 ~ +0.00374 V"}, {65512, L"+4.99627 ~ +4.99641 V"}},  // +-5 V
               {{   24, L"+0.00358 ~ +0.00374 V"}, {65512, L"+9.99627 ~ +9.99641 V"}},  // 0 to 10 V
               {{   48, L"+0.00362 ~ +0.00370 V"}, {65488, L"+4.99630 ~ +4.99638 V"}}}, // 0 to 5 V
};
// clang-format on

constexpr PciCaliSpec kCalibration = {
    .dataSize = 2,
    .source = {0x41, 1},
    .channelSettings = 0x194,
    .positivePoint = L"TP1",
    .negativePoint = L"TP2",
    .referenceLimits = L"+4.99584V ~ +4.99684V",
    .referenceTarget = L"+4.99584V ~ +4.99684V",
    .bipolarOffset = {32768, L"+32767.5 ~ +32768.5"},
    .bipolarGain = {65512, L"+65511.5 ~ +65512.5"},
    .unipolarOffset = {32744, L"+32743.5 ~ +32744.5"},
    .automaticInstruction = texts::kReferenceFirst,
    .automaticSubject = {L"AI Calibration", L"校准项", L"校準項"},
    .manualSolution = 4,
    .manualInstruction = kFeedChannel0,
    .outputs = &kCalibratedOutputs,
};

#endif
