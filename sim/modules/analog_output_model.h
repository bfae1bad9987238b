// What a family's data sheet says of its analog outputs. Offsets are bytes in the block that the kernel
// shares with the driver, where nothing else is said; 0 stands for a field that the family does not have.
#ifndef ZELK_SIM_ANALOG_OUTPUT_MODEL_H
#define ZELK_SIM_ANALOG_OUTPUT_MODEL_H

#include <span>

#include "sim/modules/analog_input_model.h"
#include "sim/modules/clocked_output_model.h"

namespace sim {

// The limits of the ranges with these gain codes are factors of the voltage at the reference input.
constexpr uint32_t kBipolarReferenceGain = 0xF001;
constexpr uint32_t kUnipolarReferenceGain = 0xF002;

// Registers of 32 bits that take each channel's sample.
struct SampleRegisters {
    uint32_t first = 0; // without them, a request brings the samples
    uint32_t step = 4;
    bool upperHalf = false; // only that half can be written
    uint32_t load = 0;      // the converters take the samples when bit 0 of this register is set, not at once
};

struct AnalogOutputModel {
    uint32_t channels;
    uint32_t bits;
    uint32_t shift = 0;      // the bit of a sample where its code begins
    uint32_t sampleSize = 4; // in a request
    SampleRegisters registers = {};

    std::span<const Range> ranges; // channels begin in the first one
    uint32_t gains;
    uint32_t gainSize;
    uint32_t writtenCodes = 0; // the last one of each channel, at the left of 32 bits
    uint32_t references = 0;   // as the driver has told them, f64: unipolar, bipolar
    uint32_t calibration = 0;  // for each channel the 16-bit codes of its range's two reference values

    ClockedOutputModel clocked = {};
};

} // namespace sim

#endif
