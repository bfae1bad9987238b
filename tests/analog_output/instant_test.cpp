// Instant output from a program's side: what it writes is what the terminals carry.
#include <gmock/gmock.h>

#include "kvx_functions.h"
#include "tests/analog_output/outputs.h"

namespace {

constexpr double kUnipolarReference = 4;
constexpr double kBipolarReference = 7;

struct Limits {
    double low;
    double high;
};

const std::map<ValueRange, Limits> kLimits = {
    {V_Neg10To10, {-10, 10}},
    {V_Neg5To5, {-5, 5}},
    {V_Neg1To1, {-1, 1}},
    {V_0To10, {0, 10}},
    {V_0To5, {0, 5}},
    {mA_0To20, {0, 20}},
    {mA_4To20, {4, 20}},
    {V_ExternalRefUnipolar, {0, kUnipolarReference}},
    {V_ExternalRefBipolar, {-kBipolarReference, kBipolarReference}},
};

struct InstantOutputs : OutputControl {
    explicit InstantOutputs(uint32_t product)
        : OutputControl(product, CtrlInstantAo)
    {
    }

    void write(uint32_t channel, double value) const
    {
        EXPECT_EQ(TInstantAoCtrl_WriteAny(control, int32_t(channel), 1, nullptr, &value), Success);
    }

    // Wires it to all channels, and tells the driver.
    void setReference(ValueRange range, double volts) const
    {
        for (uint32_t number = 0; number < channels; number++) {
            terminals.connectReference(number, volts);
        }
        const bool bipolar = range == V_ExternalRefBipolar;
        EXPECT_EQ(bipolar ? TAoCtrlBase_setExtRefValueForBipolar(control, volts)
                          : TAoCtrlBase_setExtRefValueForUnipolar(control, volts),
                  Success);
        EXPECT_EQ(bipolar ? TAoCtrlBase_getExtRefValueForBipolar(control)
                          : TAoCtrlBase_getExtRefValueForUnipolar(control),
                  volts);
    }

    // Within the limits, at both of them, and beyond.
    void expectFollows(uint32_t channel, Limits limits) const
    {
        const auto [low, high] = limits;
        for (const double value :
             {low, high, low + 0.37 * (high - low), low - 1, high + 1, -1e300, 1e300, -HUGE_VAL, HUGE_VAL}) {
            write(channel, value);
            EXPECT_TRUE(carries(channel, std::clamp(value, low, high))) << "written: " << value;
        }
    }
};

TEST(InstantOutput, EveryRangeOfEveryProductReachesItsTerminals)
{
    for (const uint32_t product : allProducts()) {
        const InstantOutputs outputs(product);
        ASSERT_EQ(TAoCtrlBase_getChannelCount(outputs.control), int32_t(outputs.channels));
        const auto ranges = readList<ValueRange>(outputs.module(), CFG_FeatureVrgTypes);
        EXPECT_EQ(ranges.size(), outputs.terminals.model().ranges.size());
        for (const ValueRange range : ranges) {
            SCOPED_TRACE(range);
            outputs.setRanges(range);
            if (range == V_ExternalRefBipolar || range == V_ExternalRefUnipolar) {
                outputs.setReference(range, kLimits.at(range).high);
            }
            for (uint32_t channel = 0; channel < outputs.channels; channel++) {
                EXPECT_EQ(TAoChannel_getValueRange(outputs.channel(channel)), range);
                outputs.expectFollows(channel, kLimits.at(range));
            }
        }
    }
}

TEST(InstantOutput, ANegativeReferenceTurnsTheCodesRoundButNotTheValues)
{
    const InstantOutputs outputs(ProductKL236);
    outputs.setReference(V_ExternalRefBipolar, -5);
    outputs.setRanges(V_ExternalRefBipolar);
    outputs.expectFollows(0, {-5, 5});
    outputs.setReference(V_ExternalRefUnipolar, -5);
    outputs.setRanges(V_ExternalRefUnipolar);
    outputs.expectFollows(0, {-5, 0});
}

TEST(InstantOutput, AWriteGoesOnFromTheLastChannelToTheFirstEachInItsOwnRange)
{
    for (const uint32_t product : allProducts()) {
        const InstantOutputs outputs(product);
        const uint32_t last = outputs.channels - 1;
        const auto ranges = readList<ValueRange>(outputs.module(), CFG_FeatureVrgTypes);
        outputs.setRanges(ranges[0]);
        TAoChannel_setValueRange(outputs.channel(0), ranges[1]);
        std::vector<double> values;
        for (uint32_t i = 0; i < outputs.channels; i++) {
            values.push_back(0.9 - 0.02 * i);
        }
        EXPECT_EQ(TInstantAoCtrl_WriteAny(outputs.control, int32_t(last), int32_t(values.size()), nullptr,
                                          values.data()),
                  Success);
        for (uint32_t i = 0; i < outputs.channels; i++) {
            EXPECT_TRUE(outputs.carries((last + i) % outputs.channels, values[i]));
        }
    }
}

// Whatever code stood for it could send a machine to its end stop.
TEST(InstantOutput, NotANumberAmongTheValuesChangesNoOutput)
{
    for (const uint32_t product : allProducts()) {
        const InstantOutputs outputs(product);
        std::vector<double> values(outputs.channels, 1);
        const auto write = [&] {
            return TInstantAoCtrl_WriteAny(outputs.control, 0, int32_t(values.size()), nullptr,
                                           values.data());
        };
        EXPECT_EQ(write(), Success);
        for (uint32_t channel = 0; channel < outputs.channels; channel++) {
            values.assign(outputs.channels, 2);
            values[channel] = NAN;
            EXPECT_EQ(write(), ErrorParamOutOfRange);
        }
        for (uint32_t channel = 0; channel < outputs.channels; channel++) {
            EXPECT_TRUE(outputs.carries(channel, 1));
        }
    }
}

TEST(InstantOutput, RawSamplesHaveTheFormThatTheFeaturesTell)
{
    for (const uint32_t product : allProducts()) {
        const InstantOutputs outputs(product);
        AoFeaturesImpl* const features = TAoCtrlBase_getFeatures(outputs.control);
        const uint32_t highest = (1u << TAoFeatures_getResolution(features)) - 1;
        const uint32_t mask = uint32_t(TAoFeatures_getDataMask(features));
        const uint32_t lowestBit = mask & -mask;
        uint32_t longSamples[] = {mask, lowestBit};
        uint16_t shortSamples[] = {uint16_t(mask), uint16_t(lowestBit)};
        void* const raw =
            TAoFeatures_getDataSize(features) == 2 ? static_cast<void*>(shortSamples) : longSamples;
        EXPECT_EQ(TInstantAoCtrl_WriteAny(outputs.control, 0, 2, raw, nullptr), Success);
        EXPECT_EQ(outputs.terminals.code(0), highest);
        EXPECT_EQ(outputs.terminals.code(1), 1u);
        EXPECT_EQ(highest + 1, 1u << outputs.terminals.model().bits);

        double values[] = {1, 1};
        EXPECT_EQ(TInstantAoCtrl_WriteAny(outputs.control, 0, 2, raw, values), Success);
        EXPECT_EQ(outputs.terminals.code(1) == 1, product != ProductKODA249) << "the one that prefers values";
    }
}

TEST(InstantOutput, AProgramsOwnMapServesUntilItIsTakenBack)
{
    for (const uint32_t product : allProducts()) {
        const InstantOutputs outputs(product);
        outputs.setRanges(V_Neg10To10);
        AoChannelImpl* const channel = outputs.channel(1);
        MapFuncPiece pieces[2];
        int32_t size = sizeof pieces;
        ASSERT_EQ(TAoChannel_getScaleTable(channel, &size, pieces), Success);
        MapFuncPiece percent = pieces[1];
        percent.UpperLimit = 50;
        percent.Coef[1] /= 10;
        ASSERT_EQ(TAoChannel_setScaleTable(channel, sizeof percent, &percent), Success);
        EXPECT_EQ(TAoChannel_getScaleTable(channel, &size, pieces), Success);
        EXPECT_EQ(size, int32_t(sizeof percent));
        outputs.write(1, 25);
        EXPECT_TRUE(outputs.carries(1, 2.5));
        outputs.write(1, HUGE_VAL);
        EXPECT_TRUE(outputs.carries(1, 5));
        outputs.write(1, -HUGE_VAL);
        EXPECT_EQ(outputs.terminals.code(1), 0u);

        EXPECT_EQ(TAoChannel_setScaleTable(channel, 0, nullptr), Success);
        outputs.expectFollows(1, {-10, 10});
    }
}

TEST(InstantOutput, TheFlatFunctionsReachTheSameTerminals)
{
    for (const uint32_t product : allProducts()) {
        const OutputCard outputs(product);
        void* device = nullptr;
        void* module = nullptr;
        ASSERT_EQ(KvxDeviceOpen(outputs.card.number, ModeWrite, &device), Success);
        ASSERT_EQ(KvxDeviceGetModuleHandle(device, DaqAo, 0, &module), Success);
        std::vector ranges(outputs.channels, V_Neg10To10);
        const uint32_t size = uint32_t(ranges.size() * sizeof ranges[0]);
        EXPECT_EQ(KvxPropertyWrite(module, CFG_VrgTypeOfChannels, size, ranges.data(), 0), Success);
        std::vector read(outputs.channels, V_OMIT);
        EXPECT_EQ(KvxPropertyRead(module, CFG_VrgTypeOfChannels, size, read.data(), nullptr, nullptr),
                  Success);
        EXPECT_EQ(read, ranges);
        double values[] = {-10, 10};
        EXPECT_EQ(KvxAoWriteSamples(module, 0, 2, nullptr, values), Success);
        EXPECT_TRUE(outputs.carries(0, -10));
        EXPECT_TRUE(outputs.carries(1, 10));
        KvxDeviceClose(device);
    }
}

TEST(InstantOutput, OnTheBenchTheLastInputsReadTheOutputs)
{
    for (const uint32_t product :
         {ProductKX679, ProductKX655, ProductKL236, ProductKL247H, ProductRV318, ProductRV862}) {
        OpenOutputs outputs(product);
        outputs.card.joinBench();
        outputs.write(0, 1.25);
        outputs.write(1, 3.5);
        DaqAiModule& inputs = *outputs.device.module<DaqAiModule>();
        double volts[2] = {};
        const uint32_t last = readProperty<uint32_t>(inputs, CFG_FeatureChannelNumberMax);
        EXPECT_EQ(inputs.ReadSamples(last - 1, 2, nullptr, volts), Success);
        EXPECT_NEAR(volts[0], 1.25, 0.01);
        EXPECT_NEAR(volts[1], 3.5, 0.01);
    }
}

} // namespace
