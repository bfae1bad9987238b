// What a family's data sheet says of its analog inputs. Offsets are bytes in the block that the kernel shares
// with the driver, where nothing else is said; 0 stands for a field that the family does not have.
#ifndef ZELK_SIM_ANALOG_INPUT_MODEL_H
#define ZELK_SIM_ANALOG_INPUT_MODEL_H

#include <stdint.h>

#include <span>

#include "sim/modules/clocked_input_model.h"

namespace sim {

// A value range, by the code that selects it. Values are in the unit that the input measures. A calibrated
// card keeps the codes of two reference values.
struct Range {
    uint32_t gain;
    double low;
    double high;
    double lowReference = 0;
    double highReference = high;
    bool isCurrent = high == 20; // milliamperes
};

// Gain codes from here on select a current range.
constexpr uint32_t kFirstCurrentGain = 0x80;

enum ChannelSetting { ConnectionType, Gain, Coupling, Impedance, Bandwidth, Iepe, ChannelSettings };

// The pairs of codes that the kernel keeps for the ranges in use.
struct CalibrationModel {
    uint32_t offset = 0;
    uint32_t codeSize = 4;
    bool byGain = false;       // a pair for each gain code in place of each channel
    bool byExcitation = false; // a row of pairs for sensors without excitation, another one for those with it
};

// Registers that hold the latest sample of each channel, further to the left than in a ring of samples.
struct LatestModel {
    uint32_t offset = 0;
    uint32_t step = 4;
    uint32_t shift = 0;
    // Whether the card converts a channel, as its registers are set; else the latest sample stays what it
    // was.
    bool (*converts)(const Memory& registers, uint32_t channel) = nullptr;
};

struct AnalogInputModel {
    uint32_t channels;
    bool pairs = false; // channels 2k and 2k + 1 can be one differential input
    std::span<const Range> ranges = {};
    uint32_t settings[ChannelSettings] = {}; // a byte for each channel
    AiSignalType firstConnection = ConnectionSingleEnded;
    uint32_t channelCount = 0; // of the inputs: a differential pair is one

    uint32_t sampleSize = 4;
    uint32_t sampleBits = 0;  // of the code in a sample
    uint32_t sampleShift = 0; // the bit where it begins
    bool codeAlone = false;   // the other bits are 0; else they mean nothing
    CalibrationModel calibration = {};
    LatestModel latest = {}; // without one, a request reads the channels
    ClockedInputModel clocked = {};

    const Range* findRange(uint32_t gain) const
    {
        for (const Range& range : ranges) {
            if (range.gain == gain) {
                return &range;
            }
        }
        return nullptr;
    }
};

} // namespace sim

#endif
