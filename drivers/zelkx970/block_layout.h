// Where the KX-970 keeps what its inputs, its clocks and its ring of samples all look at.
#ifndef KX970_BLOCK_LAYOUT_H
#define KX970_BLOCK_LAYOUT_H

#include "drivers/common/clocked/buffered_input_spec.h"
#include "drivers/common/device/time_base.h"

constexpr InputStateLayout kInputState = {
    .settings = 0x138, .state = 0x21C, .length = 0x228, .overrun = 0x234, .events = 0x2C0304};

constexpr InputSettingsLayout kInputSettings = {
    .size = 224,
    .command = FixedWord{0x44, 0x100},
    .scanStart = 0x00,
    .scanCount = 0x04,
    .clockSource = 0x08,
    .rate = 0x0C,
    .sectionLength = 0x48,
    .askedSectionLength = 0x4C,
    .sectionCount = 0x54,
    .cycles = 0x5C,
    .sampleCount = 0x60,
    .triggers = {0x64, 0x90},
};

// The settings that only this card has
constexpr uint32_t kDividerAt = 0x14;
constexpr uint32_t kBasePlanAt = 0x18;
constexpr uint32_t kBaseRateAt = 0x1C; // of the plan; a program's own until they are sent
constexpr uint32_t kRecordSamplesAt = 0x50;
constexpr uint32_t kMarkTriggersAt[] = {0xBC, 0xC8}; // triggers 2 and 3: action, source and edge alone
constexpr uint32_t kInterleavingAt = 0xD4;
constexpr uint32_t kConvertersUsedAt = 0xD6;
constexpr uint32_t kTriggerFilterAt = 0x28; // within trigger 0 and trigger 1
constexpr uint32_t kMarkRoomAt = 0xDC;      // the kernel driver tells how many marks it has room for

// The counter runs at the base clock in force.
constexpr TimeBaseSpec kTimeBase = {
    .hostTime = 0x10C, .origin = 0x104, .counter = 0x258, .frequencyAt = kInputState.settings + kBaseRateAt};

#endif
