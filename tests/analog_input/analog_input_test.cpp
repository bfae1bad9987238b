// Analog inputs of the drivers, on simulated cards.
#include <gmock/gmock.h>

#include "sim/kernel.h"
#include "tests/support/plug_in.h"

using testing::DoubleNear;
using testing::Pointwise;

namespace {

template <class Value>
ErrorCode set(DaqModule& module, PropertyId id, Value value)
{
    uint32_t size = sizeof value;
    return module.PropAccess(id, size, &value, 0);
}

TEST(AnalogInput, ReadsEachChannelsVoltage)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(0x812);
    for (uint32_t channel = 0; channel < 16; channel++) {
        card.analogInput->connect(channel, sim::constant(0.25 * channel - 2));
    }
    OpenDevice device(card);
    ASSERT_EQ(device.result, Success);
    double values[16];
    ASSERT_EQ(device.module<DaqAiModule>()->ReadSamples(0, 16, nullptr, values), Success);
    for (uint32_t channel = 0; channel < 16; channel++) {
        EXPECT_NEAR(values[channel], 0.25 * channel - 2, 0.001);
    }
}

TEST(AnalogInput, AcquiresEachSampleOnce)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(0x812);
    card.analogInput->connect(2, sim::constant(1));
    card.analogInput->connect(3, sim::ramp(-4, 4, 1));
    OpenDevice device(card);
    ASSERT_EQ(device.result, Success);
    DaqAiModule& inputs = *device.module<DaqAiModule>();
    set(inputs, CFG_ScanChannelStart, 2u);
    set(inputs, CFG_ScanChannelCount, 2u);
    set(inputs, CFG_ConvertClockRatePerChannel, 1000.0);
    set(inputs, CFG_RecordSectionLength, 100u);
    set(inputs, CFG_RecordSectionCount, 0u);
    uint32_t ringLength = 0;
    void* ring = nullptr;
    ASSERT_EQ(inputs.BfdAiPrepare(ringLength, ring), Success);
    EXPECT_EQ(ringLength, 4000u);
    ASSERT_EQ(inputs.BfdAiStart(), Success);

    uint32_t taken = 0;
    while (taken < 3 * ringLength) {
        card.analogInput->clocked.acquire(700);
        double values[1400];
        uint32_t count = 1400;
        ASSERT_EQ(inputs.BfdAiGetData(count, nullptr, values, nullptr, nullptr, nullptr), Success);
        ASSERT_EQ(count, 1400u);
        for (uint32_t i = 0; i < count; i += 2, taken += 2) {
            ASSERT_NEAR(values[i], 1, 0.001);
            ASSERT_NEAR(values[i + 1], -4 + 8 * fmod(taken / 2 / 1000.0, 1), 0.001) << taken;
        }
        EventStatus status = {};
        status.AiDataReady.DataCount = count;
        inputs.EventClearFlag(EvtBufferedAiDataReady, status);
    }
    EXPECT_EQ(inputs.BfdAiStop(), Success);
}

} // namespace
