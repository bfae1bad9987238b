// What only the analog inputs of USB modules do.
#include <gmock/gmock.h>

#include "tests/analog_input/open_inputs.h"

namespace {

constexpr int32_t kPresent = 0;
constexpr int32_t kRemoved = 1;

TEST(UsbModules, ComeBackWithTheirSettings)
{
    for (uint32_t product : {0x854, 0x852, 0x836, 0x835, 0x84E, 0x84F, 0x84A, 0x84D}) {
        OpenInputs module(product);
        SCOPED_TRACE(module.m_card.product.name);
        const std::vector ranges(module.m_channels, module.list<ValueRange>(CFG_FeatureVrgTypes).at(1));
        ASSERT_EQ(module.setList(CFG_VrgTypeOfChannels, ranges), Success);
        module.m_card.analogInput->connect(1, sim::constant(0.3));
        double before;
        ASSERT_EQ(module.m_inputs.ReadSamples(1, 1, nullptr, &before), Success);
        void* ring = nullptr;
        uint32_t samples = 1000;
        ASSERT_EQ(module.m_inputs.BfdAiPrepare(samples, ring), Success);

        module.m_card.unplug();
        module.m_device->OnDeviceStateChanged(kRemoved);
        EXPECT_EQ(module.list<ValueRange>(CFG_VrgTypeOfChannels), ranges);
        double value;
        EXPECT_EQ(module.m_inputs.ReadSamples(1, 1, nullptr, &value), ErrorDeviceIoTimeOut);

        module.m_card.replug();
        ASSERT_EQ(module.m_device->OnDeviceStateChanged(kPresent), Success);
        EXPECT_EQ(module.list<ValueRange>(CFG_VrgTypeOfChannels), ranges);
        ASSERT_EQ(module.m_inputs.ReadSamples(1, 1, nullptr, &value), Success);
        EXPECT_EQ(value, before);
        EXPECT_EQ(module.m_inputs.BfdAiStart(), ErrorFuncNotInited);
        EXPECT_EQ(module.m_inputs.BfdAiPrepare(samples, ring), Success);
        EXPECT_EQ(module.m_inputs.BfdAiStart(), Success);
    }
}

// The simulated inputs measure ohms.
TEST(UsbModules, ResistanceThermometers)
{
    const struct {
        ValueRange sensor;
        double ohms;
        double celsius;
    } cases[] = {
        {Pt100_385_3Wire, 100, 0},       {Pt100_385_24Wire, 138.51, 100}, {Pt100_385_3Wire, 60.26, -100},
        {Pt100_392_24Wire, 139.16, 100}, {Pt1000_385_3Wire, 1385.1, 100}, {Pt100_392_3Wire, 10, -200},
    };
    OpenInputs module(0x84F);
    for (const auto& row : cases) {
        SCOPED_TRACE(row.ohms);
        ASSERT_EQ(module.setList(CFG_VrgTypeOfChannels, std::vector(8, row.sensor)), Success);
        EXPECT_EQ(module.get<ValueRange>(CFG_VrgTypeOfChannels), row.sensor);
        module.m_card.analogInput->connect(3, sim::constant(row.ohms));
        double value;
        ASSERT_EQ(module.m_inputs.ReadSamples(3, 1, nullptr, &value), Success);
        EXPECT_NEAR(value, row.celsius, 0.3);
    }

    // A refused range leaves the one before, which has the same gain code.
    module.m_card.refuse(IOCTL_AI_SET_CH);
    EXPECT_EQ(module.setList(CFG_VrgTypeOfChannels, std::vector(8, Pt100_385_3Wire)), ErrorDeviceIoTimeOut);
    EXPECT_EQ(module.get<ValueRange>(CFG_VrgTypeOfChannels), Pt100_392_3Wire);

    // Beyond the range the sensor is open.
    module.m_card.analogInput->connect(3, sim::constant(400));
    const std::pair<BurnoutRetType, double> answers[] = {
        {UpLimit, 630}, {LowLimit, -200}, {ParticularValue, 77}, {LastCorrectValue, -200}, {Current, 630}};
    module.setList(CFG_BurnoutReturnValueOfChannels, std::vector(8, 77.0));
    for (const auto& [returns, expected] : answers) {
        module.setList(CFG_BurnDetectedReturnTypeOfChannels, std::vector(8, uint32_t(returns)));
        double value;
        ASSERT_EQ(module.m_inputs.ReadSamples(3, 1, nullptr, &value), Success);
        EXPECT_EQ(value, expected) << returns;
    }
}

TEST(UsbModules, CurrentsOfTheRv874StartAtZero)
{
    OpenInputs module(0x835);
    module.setList(CFG_VrgTypeOfChannels, std::vector(8, mA_0To20));
    module.m_card.analogInput->connect(3, sim::constant(-2.5));
    module.m_card.analogInput->connect(4, sim::constant(10));
    double values[2];
    ASSERT_EQ(module.m_inputs.ReadSamples(3, 2, nullptr, values), Success);
    EXPECT_EQ(values[0], 0);
    EXPECT_NEAR(values[1], 10, 0.01);
}

TEST(UsbModules, AutomaticConversionOfTheRv874)
{
    OpenInputs module(0x835);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertClockRate, 0.5), WarningPropValueOutOfRange);
    EXPECT_EQ(module.get<double>(CFG_SaiAutoConvertClockRate), 1);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertClockRate, 3000.0), Success);
    EXPECT_EQ(module.m_card.block.get<uint32_t>(84), 13333u);
    module.set(CFG_SaiAutoConvertChannelStart, 6u);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertChannelCount, 4u), WarningPropValueOutOfRange);
    EXPECT_EQ(module.m_card.block.get<uint32_t>(96), 0xC0u);
}

// The KODA-214 signals an event when a sensor breaks.
TEST(UsbModules, WatchSensorsDuringAnAcquisition)
{
    OpenInputs module(0x84E);
    void* handle = nullptr;
    EXPECT_EQ(module.m_inputs.EventGetHandle(EvtBufferedAiBurnOut, handle), Success);
    EXPECT_NE(handle, nullptr);
    module.m_card.block.set(0x7188, 0b1100u);
    module.m_card.signal(EvtBufferedAiBurnOut);
    EventStatus status = {};
    EXPECT_EQ(module.m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status), Success);
    EXPECT_EQ(status.Words[0], 1u);
    EXPECT_EQ(status.Words[1], 2u);
    module.m_inputs.EventClearFlag(EvtBufferedAiBurnOut, status);
    module.m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status);
    EXPECT_EQ(status.Words[0], 0u);
}

} // namespace
