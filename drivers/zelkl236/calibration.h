// The calibration of the KL-236.
#ifndef KL236_CALIBRATION_H
#define KL236_CALIBRATION_H

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/pci_cali_module.h"

// clang-format off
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
    .channelSettings = 0x194,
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
    .manualInstruction = texts::kFeedChannel0,
    .outputs = &kCalibratedOutputs,
};

#endif
