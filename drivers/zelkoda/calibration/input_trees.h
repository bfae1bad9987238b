// What programs see of the calibration of the analog-input modules.
#ifndef KODA_INPUT_TREES_H
#define KODA_INPUT_TREES_H

#include "drivers/common/analog/ai_spec.h"
#include "drivers/common/calibration/cali_tree.h"

struct CalibratedRange {
    ValueRange range;
    const wchar_t* label;
    CaliText offset; // what the user is to apply
    CaliText gain;
};

struct InputCaliSpec {
    const AiSpec& inputs;
    std::span<const CalibratedRange> ranges;
    CodeLimits limits;
    CaliText instruction;
};

extern const InputCaliSpec kCalibration214;
extern const InputCaliSpec kCalibration226;
extern const InputCaliSpec kCalibration238;
extern const InputCaliSpec kCalibration253;

constexpr uint32_t kGainBit = 4; // in the ids of `inputTree`
CaliTree inputTree(const InputCaliSpec& spec);
// The item of a place is 1 for half the excitation.
CaliTree bridgeTree();

#endif
