// The analog inputs of the KX-655 and QD-655: 12 bits, 16 single-ended or 8 differential channels.
#ifndef KX655_ANALOG_INPUT_H
#define KX655_ANALOG_INPUT_H

#include "drivers/common/analog/first_generation_inputs.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .pairs = Pairs::TestedOneByOne,
    .ranges = kFirstGenerationInputRanges,
    .codeMask = 0xFFF00000,
    .codeBits = 32,
    .sampleRegisters = {.page = 1, .first = 0, .step = 4},
    .channelCount = 0x84,
    .connection = {0x64, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x74},
    .triggerLevel = {.value = 24,
                     .code = 16,
                     .bounds = Bounds{-10, 10},
                     .boundsOnlyWarn = true,
                     .scale = {4095 / 2.0, 4095 / 20.0, 4095}},
    .triggerHysteresis = {.value = 32,
                          .bounds = Bounds{0, 0.00197},
                          .boundsOnlyWarn = true,
                          .readBack = ReadBack::InForce},
};

constexpr AutoConvertLayout kAutoConvert = {.rate = 0x88, .divider = 0x94, .start = 0x98, .count = 0x9C};

constexpr PointerRingLayout kInputPointers = {
    .written = 0x154, .taken = 0x158, .wrapped = 0x15C, .startTime = 0x16C};

// The card reports samples in whole units, until the kernel driver says that any count will do.
class UnitRing : public PointerRing {
public:
    using PointerRing::PointerRing;

    Unread unread() const override;
};

constexpr BufferedInputSpec kClockedInputs = firstGenerationInput(
    0x100, {.settings = 0xA0, .state = 0x134, .length = 0x140, .overrun = 0x160, .events = 0x3C8},
    progress<UnitRing, kInputPointers>, 800e3, DelayCount::Unsigned);

class Kx655Inputs : public FirstGenerationInputs {
public:
    using FirstGenerationInputs::FirstGenerationInputs;

protected:
    bool isPacerRunning() const override;
    void startPacer(uint32_t row, uint32_t divider) override;
    void loadPace() override;
};

#endif
