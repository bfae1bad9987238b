// The analog inputs of the KX-679 and QD-679: 16 bits, 16 single-ended or 8 differential channels.
#ifndef KX679_ANALOG_INPUT_H
#define KX679_ANALOG_INPUT_H

#include "drivers/common/analog/first_generation_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .pairs = Pairs::TestedOneByOne,
    .ranges = kFirstGenerationInputRanges,
    .codeMask = 0xFFFF0000,
    .codeBits = 32,
    .sampleRegisters = {.page = 1, .first = 0, .step = 4},
    .channelCount = 0x98,
    .connection = {0x78, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x88},
    .triggerLevel = {.value = 24,
                     .code = 16,
                     .bounds = Bounds{-10, 10},
                     .scale = {65535 / 2.0, 65535 / 20.0, 65535}},
    .triggerHysteresis = {.value = 32,
                          .code = 20,
                          .bounds = Bounds{0, 0.00197},
                          .scale = {0.5, 255 / 0.00197, 255},
                          .readBack = ReadBack::InForce},
};

constexpr AutoConvertLayout kAutoConvert = {.rate = 0x9C, .divider = 0xA8, .start = 0xAC, .count = 0xB0};

constexpr PointerRingLayout kInputPointers = {
    .written = 0x164, .taken = 0x168, .wrapped = 0x16C, .startTime = 0x17C};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return firstGenerationInput(
        0, {.settings = 0xB4, .state = 0x148, .length = 0x150, .overrun = 0x170, .events = 0x3DC},
        progress<PointerRing, kInputPointers>, highestRate, DelayCount::Signed);
}
constexpr BufferedInputSpec kClockedInputs = clockedInputs(5e6);
constexpr BufferedInputSpec kSlowClockedInputs = clockedInputs(1e6);

class Kx679Inputs : public FirstGenerationInputs {
public:
    using FirstGenerationInputs::FirstGenerationInputs;

protected:
    bool isPacerRunning() const override;
    void startPacer(uint32_t row, uint32_t divider) override;
    void loadPace() override;
    ErrorCode adjustScanRate(double& rate) const override;
};

#endif
