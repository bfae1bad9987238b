#include "drivers/zelkx970/clock_plan.h"

#include <math.h>

#include <algorithm>

#include "drivers/common/clocked/settings_block.h"

namespace {

constexpr double kMegahertz = 1e6;
constexpr double kReference = 10; // MHz
constexpr double kOscillator = 2500;

} // namespace

BaseClockPlan BaseClockPlan::make(double rate)
{
    const double megahertz = std::max(kLowest, rate) / kMegahertz;
    uint32_t rCode = 0; // R is 2^rCode
    while (megahertz < 5 && (rCode == 0 || 5 / megahertz > (1u << rCode))) {
        rCode++;
    }
    const uint32_t r = 1u << rCode;
    const uint32_t n = 2 * uint32_t(floor(kOscillator / 2 / (megahertz * r) + 0.5)); // always even
    const double oscillator = megahertz * n * r;
    const uint32_t hundredths = uint32_t(floor(oscillator / kReference * 100 + 0.5)); // of the feedback ratio

    BaseClockPlan plan = {};
    plan.valid = kValid;
    plan.rate = kReference * kMegahertz * hundredths / 100 / (r * n);
    plan.feedback = {128 * hundredths / 100 - 512, 128 * hundredths % 100, 100};
    plan.n = uint16_t(n);
    plan.output = {128 * n - 512, 0, 1};
    plan.rCode = uint8_t(rCode << 2);
    plan.loopFilter =
        uint8_t(floor(325.0 / 1599 * oscillator / kReference * pow(kOscillator / oscillator, 3) + 0.5));
    plan.dividerCalibration = uint8_t(floor(-6.67 * oscillator / 1000 + 20.67 + 0.5));
    return plan;
}

SampleRatePlan SampleRatePlan::make(double rate, uint32_t channels, double fastest)
{
    SampleRatePlan plan = {EachAlone, 1, 0, 0};
    if (rate > fastest && channels == 2) {
        plan = {TwoChannelsOnTwo, 2, 0, 0};
    } else if (rate > fastest && channels == 1) {
        plan = rate <= 2 * fastest ? SampleRatePlan{OneChannelOnTwo, 2, 0, 0}
                                   : SampleRatePlan{OneChannelOnFour, 4, 0, 0};
    }
    plan.divider = std::max(1u, wholeDivider(plan.converters * fastest / rate));
    plan.rate = plan.converters * fastest / plan.divider;
    return plan;
}
