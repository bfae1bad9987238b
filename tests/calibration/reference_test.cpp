// A sound device, slightly high or low, can be calibrated, and a wrong or missing voltage makes no code.
#include <gmock/gmock.h>

#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/calibration/open_calibration.h"

using sim::ConverterError;

namespace {

struct Card {
    ProductId product;
    uint32_t section;
    uint32_t selector; // register of the reference, which stands in byte 0x41; 0: a USB module has none
    std::initializer_list<ConverterError> errors;
    uint32_t subjects;              // that are looked at; the others take too long
    uint32_t withoutReference = 0;  // of these
    double greatestReference = 0.5; // that is wrong, as a part of the right one
};

void PrintTo(const Card& card, std::ostream* stream)
{
    ::PrintTo(card.product, stream);
}

// What ends with its range can't be made right where it reads too high, so it may do so by a little only.
const std::initializer_list<ConverterError> kSound = {
    {0, 0}, {0, 0.002}, {0.001, 0}, {0.01, 0.02}, {-0.03, -0.05}, {0.03, -0.05},
};

// clang-format off
const Card kCards[] = {
    {ProductKX648,   0x201, 0x41, {{0.001, 0.002}}, 4}, // takes its time between samples
    {ProductKX634,   0x201, 0x41, kSound, 8},
    {ProductNM527L,  0x201, 0x40, kSound, 8},
    {ProductKX606LA, 0x201, 0x41, kSound, 4, 0, 2},
    // This one can only lower its offset and raise its gain.
    {ProductKX621L,  0x301, 0x41, {{0, 0}, {0.01, 0.02}, {0, -0.05}}, 3, 2},
    {ProductRV862,   0x201, 0,    {{5e-4, 7e-4}}, 2, 0, 2},
};
// clang-format on

class Reference : public testing::TestWithParam<Card> {
protected:
    // How many subjects succeed, one after the other
    static uint32_t run(const ConverterError& error, double reference = 1,
                        uint8_t (*selected)(uint8_t wanted) = nullptr)
    {
        OpenCalibration open(GetParam().product);
        open.m_hardware.setErrors({.inputs = error, .reference = reference - 1});
        if (selected) {
            open.m_card.registers.onWrite(GetParam().selector, [&](uint32_t) {
                uint8_t* const selector = open.m_card.registers.at(0x41, 1);
                *selector = selected(*selector);
            });
        }
        const uint32_t section = GetParam().section;
        EXPECT_EQ(open.startRun(section), Success);
        const Ids subjects = open.subjects(section);
        uint32_t passed = 0;
        while (passed < GetParam().subjects && open.result(subjects[passed]).state == CaliStateSucceeded) {
            passed++;
        }
        open.m_module.section_BatchTerminate(section);
        return passed;
    }
};

TEST_P(Reference, CalibratesASoundDevice)
{
    for (const ConverterError& error : GetParam().errors) {
        EXPECT_EQ(run(error), GetParam().subjects) << error.offset << ", " << error.gain;
    }
}

TEST_P(Reference, MakesNoCodeWhenItIsWrong)
{
    const uint32_t none = GetParam().withoutReference;
    for (const ConverterError& error : GetParam().errors) {
        SCOPED_TRACE(testing::Message() << error.offset << ", " << error.gain);
        for (const double reference : {0.0, 0.5, GetParam().greatestReference}) {
            EXPECT_EQ(run(error, reference), none) << reference;
        }
        if (GetParam().selector != 0) {
            EXPECT_EQ(run(error, 1, [](uint8_t wanted) { return uint8_t(wanted ^ 1); }), none);
            // The greatest reference, always. It is right for the widest range.
            EXPECT_LE(run(error, 1, [](uint8_t wanted) { return wanted < 4 ? uint8_t(0) : wanted; }), 2u);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, Reference, testing::ValuesIn(kCards));

// ---------------------------------------------------------------------------------------------
// Signals that the user applies

struct Signals : testing::TestWithParam<ProductId> {
    // The result of a section of channel 0, whose firmware takes any signal.
    static uint32_t run(uint32_t section, double signal, const ConverterError& error)
    {
        OpenCalibration open(GetParam());
        open.m_hardware.setErrors({.inputs = error});
        open.m_card.module<sim::AnalogInput>()->connect(0, sim::constant(signal));
        EXPECT_EQ(open.startRun(section), Success);
        open.m_module.section_BatchTerminate(section);
        const uint32_t state = open.shown(open.subjects(section)[0]).state;
        EXPECT_TRUE(state == CaliStateSucceeded || open.m_hardware.changedTrims().empty());
        return state;
    }
};

TEST_P(Signals, MakeACodeWhenTheyAreRight)
{
    const auto ranges = OpenCalibration(GetParam()).m_card.module<sim::AnalogInput>()->model().ranges;
    for (uint32_t row = 0; row < ranges.size(); row++) {
        const sim::Range& range = ranges[row];
        const uint32_t offset = row << 12 | 1;
        const uint32_t gain = offset | 4;
        const double right = range.highReference;
        for (const ConverterError& error : kSound) {
            SCOPED_TRACE(testing::Message() << range.high << ": " << error.offset << ", " << error.gain);
            EXPECT_EQ(run(offset, 0, error), CaliStateSucceeded);
            EXPECT_EQ(run(gain, right, error), CaliStateSucceeded);
            for (const double wrong : {-right, right / 3}) {
                EXPECT_EQ(run(offset, wrong, error), CaliStateFailed) << wrong;
            }
            for (const double wrong : {-right, 0.0, 0.7 * right}) {
                EXPECT_EQ(run(gain, wrong, error), CaliStateFailed) << wrong;
            }
            // Beyond its end, a module tells what it has another range or room for.
            if (range.highReference < range.high || GetParam() == ProductKODA214) {
                EXPECT_EQ(run(gain, 2 * right, error), CaliStateFailed);
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, Signals, testing::Values(ProductKODA214, ProductKODA238, ProductKODA253));

} // namespace
