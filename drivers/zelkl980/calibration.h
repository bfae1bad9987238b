// The calibration of the KL-980U.
#ifndef KL980_CALIBRATION_H
#define KL980_CALIBRATION_H

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/common/calibration/pci_cali_module.h"

constexpr PciCaliSpec kCalibration = {
    .dataSize = 4,
    .source = {0x40, 4, 0x700},
    .channelSettings = 0x1D4,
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
    .manualInstruction = texts::kFeedChannel0,
};

#endif
