// Calibration calibrates: a program finds a device that is off, runs its automatic sections, and finds it
// right.
#include "tests/calibration/calibrating_program.h"

namespace {

struct Case {
    ProductId product;
    sim::Calibration::Errors errors;
    double tolerance; // as a part of a range's span
};

constexpr ConverterError kFarOff = {.offset = 0.002, .gain = -0.01};

// clang-format off
const Case kCards[] = {
    {ProductKX648,   {.inputs = kFarOff}, 2e-5},
    {ProductKX634,   {.inputs = kFarOff}, 1e-6},
    {ProductNM527L,  {.inputs = kFarOff}, 3e-4},
    {ProductKX606A,  {.inputs = kFarOff}, 2e-5},
};
// clang-format on

class Card : public testing::TestWithParam<Case> {};

TEST_P(Card, IsRightAfterItsAutomaticCalibration)
{
    const auto& [product, errors, tolerance] = GetParam();
    CalibratingProgram program(product);
    program.hardware().setErrors(errors);
    for (const auto& [what, deviation] : program.deviations()) {
        EXPECT_GT(deviation, 2 * tolerance) << what << ", before";
    }
    program.runAutomaticSections();
    EXPECT_TRUE(program.hardware().atRest());
    for (const auto& [what, deviation] : program.deviations()) {
        EXPECT_LT(deviation, tolerance) << what;
    }
}

INSTANTIATE_TEST_SUITE_P(, Card, testing::ValuesIn(kCards),
                         [](const auto& test) { return sim::familyOf(test.param.product)->driver; });

} // namespace
