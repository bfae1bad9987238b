// How the KX-970 makes the clocks of its four converters: a generator multiplies 10 MHz to about 2.5 GHz and
// divides that by R and N to the base clock, from which the sample rates follow.
#ifndef CLOCK_PLAN_H
#define CLOCK_PLAN_H

#include <stdint.h>

#pragma pack(push, 4)

// The generator's registers for one fractional divider
struct DividerWords {
    uint32_t p1;
    uint32_t p2;
    uint32_t p3;
};

// As the kernel driver keeps it
struct BaseClockPlan {
    static constexpr uint32_t kValid = 0x55AA55AA;
    static constexpr double kLowest = 5e6 / 32; // Hz; what the dividers reach

    uint32_t valid;
    double rate; // Hz
    DividerWords feedback;
    uint16_t n;
    DividerWords output;
    uint8_t rCode;
    uint8_t loopFilter;
    uint8_t dividerCalibration;

    // For the rate that comes closest to this one.
    static BaseClockPlan make(double rate);
};

#pragma pack(pop)

static_assert(sizeof(BaseClockPlan) == 44);

// Several converters can take turns on a channel.
enum Interleaving : uint16_t {
    EachAlone = 0,
    OneChannelOnTwo = 1,
    OneChannelOnFour = 7,
    TwoChannelsOnTwo = 6,
};

struct SampleRatePlan {
    Interleaving mode;
    uint16_t converters; // for each channel
    uint32_t divider;
    double rate; // of each channel

    // `fastest` is the highest rate of one converter.
    static SampleRatePlan make(double rate, uint32_t channels, double fastest);
};

#endif
