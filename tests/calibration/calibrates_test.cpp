// Calibration calibrates: a program finds a device that is off, does as its texts say, and finds it right.
#include <set>

#include "tests/calibration/calibrating_program.h"
#include "tests/support/products.h"

namespace {

struct Case {
    ProductId product;
    sim::Calibration::Errors errors;
    double tolerance;           // as a part of a range's span
    bool outputsByHand = false; // before the automatic sections, if there are any
};

constexpr ConverterError kFarOff = {.offset = 0.002, .gain = -0.01};

// clang-format off
const Case kDevices[] = {
    {ProductKX648,   {.inputs = kFarOff}, 2e-5},
    {ProductKX648,   {.inputs = {.offset = -0.03, .gain = -0.05}}, 2e-5}, // as far off as a sound card may be
    {ProductKX634,   {.inputs = kFarOff}, 1e-6},
    {ProductNM527L,  {.inputs = kFarOff}, 3e-4},
    {ProductKX606A,  {.inputs = kFarOff}, 2e-5},
    {ProductKX621L,  {.inputs = kFarOff}, 1e-4},
    {ProductKX693L,  {.outputs = {-3e-4, 1e-3}}, 3e-5},
    {ProductKX693L,  {.outputs = {3e-4, -1e-3}}, 3e-5},
    {ProductKL258BE, {.outputs = {1e-3, -2e-3}, .amplifier = 0.005}, 3e-4},
    {ProductKL258BE, {.outputs = {-1e-3, 2e-3}, .amplifier = -0.005}, 3e-4},
    {ProductKL980UBE, {.inputs = {2.5e-3, -6e-3}, .amplifier = 0.01}, 4e-4},
    {ProductKL980UBE, {.inputs = {-2.5e-3, 6e-3}, .amplifier = -0.01}, 4e-4},
    {ProductKL236,   {.inputs = {2.5e-3, -6e-3}, .outputs = {-2e-3, 4e-3}, .amplifier = 0.01}, 6e-4},
    {ProductKL236,   {.inputs = {-2.5e-3, 6e-3}, .outputs = {2e-3, -4e-3}, .amplifier = -0.01}, 6e-4},
    {ProductKL247B,  {.inputs = {2e-4, -4e-4}, .outputs = {-2e-4, 3e-4}, .amplifier = 7e-4}, 4e-5},
    {ProductKL247B,  {.inputs = {-2e-4, 4e-4}, .outputs = {2e-4, -3e-4}, .amplifier = -7e-4}, 4e-5},
    // These aim some codes below full scale. They sweep their codes from 0 on, so errors that call for low ones
    // keep the test short.
    {ProductKX655,   {.inputs = {2.4e-3, 7e-3}, .outputs = {1.3e-3, 8.1e-3}}, 1.3e-3},
    {ProductKX655,   {.inputs = {-1.4e-3, -4e-3}, .outputs = {-8e-4, -5e-3}}, 1.3e-3},
    {ProductKX679,   {.inputs = {1.52e-4, 3.8e-4}, .outputs = {8.4e-5, 4.9e-4}, .amplifier = 9.5e-4}, 1e-4},
    {ProductRV862,   {.inputs = {2.44e-4, -7.32e-4}, .outputs = {-2.5e-4, 5e-4}}, 6e-5},
    {ProductRV862,   {.inputs = {-2.44e-4, 7.32e-4}, .outputs = {2.5e-4, -5e-4}}, 6e-5},
    // The 0 V that their narrow ranges are calibrated with is that of their output.
    {ProductRV302,   {.inputs = {6e-3, -2e-3}, .outputs = {-6e-3, 2e-3}, .amplifier = 0.01}, 2e-3, true},
    {ProductRV302,   {.inputs = {-6e-3, 2e-3}, .outputs = {6e-3, -2e-3}, .amplifier = -0.01}, 2e-3, true},
    {ProductRV318,   {.inputs = {5e-4, -2e-4}, .outputs = {-5e-4, 2e-4}, .amplifier = 7e-4}, 2e-4, true},
    {ProductRV318,   {.inputs = {-5e-4, 2e-4}, .outputs = {5e-4, -2e-4}, .amplifier = -7e-4}, 2e-4, true},
    {ProductRV896,   {.outputs = kFarOff}, 5e-5, true},
    {ProductKODA249, {.outputs = kFarOff}, 5e-5, true},
    {ProductKODA214, {.inputs = kFarOff}, 1e-6},
    {ProductKODA238, {.inputs = kFarOff}, 5e-5},
    {ProductKODA253, {.inputs = kFarOff}, 5e-5},
};
// clang-format on

// Inputs and outputs are off before when the case gives them an error.
void expectToMend(const Case& device)
{
    CalibratingProgram program(device.product);
    program.hardware().setErrors(device.errors);
    const auto expectOff = [&](const char* when) {
        for (const auto& [what, deviation] : program.deviations()) {
            if ((what.find("input") != what.npos ? device.errors.inputs : device.errors.outputs).gain != 0) {
                EXPECT_GT(deviation, 2 * device.tolerance) << what << ", " << when;
            }
        }
    };
    expectOff("before");
    if (device.outputsByHand) {
        program.adjustByHand();
    }
    program.runAutomaticSections();
    EXPECT_TRUE(program.hardware().atRest());
    for (const auto& [what, deviation] : program.deviations()) {
        EXPECT_LT(deviation, device.tolerance) << what;
    }
    program.loadCodes();
    expectOff("with the codes that were saved before");
}

void PrintTo(const Case& device, std::ostream* stream)
{
    ::PrintTo(device.product, stream);
}

TEST(Families, AreAllListedHere)
{
    constexpr ProductId kTestedElsewhere[] = {ProductRV874, ProductKODA226, ProductKODA268};
    std::set<const sim::Family*> listed;
    std::ranges::transform(kTestedElsewhere, std::inserter(listed, listed.end()), sim::familyOf);
    for (const Case& device : kDevices) {
        listed.insert(sim::familyOf(device.product));
    }
    for (const ProductId product : productsWith<sim::Calibration>()) {
        EXPECT_TRUE(listed.contains(sim::familyOf(product)))
            << testing::PrintToString(product) << " is missing in kDevices";
    }
}

class Device : public testing::TestWithParam<Case> {};

TEST_P(Device, IsRightAfterItsCalibration)
{
    expectToMend(GetParam());
}

INSTANTIATE_TEST_SUITE_P(, Device, testing::ValuesIn(kDevices));

} // namespace
