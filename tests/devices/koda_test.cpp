// What the modules of the modular line share with their chassis: signal lines and a noise filter.
#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

using testing::ElementsAre;

namespace {

constexpr uint32_t kSlotAt = 28; // in the block

PropertyId sourceOf(uint32_t endpoint)
{
    return PropertyId(CFG_DeviceRtEndpoint0Source + endpoint);
}

std::vector<uint32_t> sources(DaqDevModule& device)
{
    std::vector<uint32_t> all;
    for (uint32_t endpoint = 0; endpoint < 7; endpoint++) {
        all.push_back(readProperty<uint32_t>(device, sourceOf(endpoint)));
    }
    return all;
}

TEST(Routing, StartsWithTheModulesOwnSignals)
{
    sim::Kernel kernel;
    for (const uint32_t product :
         {ProductKODA161, ProductKODA173, ProductKODA185, ProductKODA214, ProductKODA226, ProductKODA238,
          ProductKODA249, ProductKODA253, ProductKODA268}) {
        SCOPED_TRACE(product);
        sim::Card& card = kernel.plugIn(product);
        card.block.set(kSlotAt, 2u);
        const OpenDevice device(card);
        const uint32_t timeBase = product == ProductKODA214 ? SignalSlotTimeBase0 + 15 : SignalModuleTimeBase;
        EXPECT_THAT(sources(*device.get()),
                    ElementsAre(SignalChassisLine1, SignalChassisLine0, SignalSlotTrigger0 + 2,
                                SignalSlotTrigger0 + 2, SignalSlotStart0 + 2, SignalSlotConvertClock0 + 2,
                                timeBase));
        EXPECT_THAT(card.requests(IOCTL_DEV_SET_REP_CFG), testing::IsEmpty());
    }
}

struct Route {
    uint32_t endpoint;
    uint32_t source;
    uint32_t line; // of the chassis
};

void expectRoutes(uint32_t product, const std::vector<Route>& routes)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(product);
    card.block.set(kSlotAt, 2u);
    const OpenDevice device(card);
    for (const Route& route : routes) {
        card.forgetRequests();
        EXPECT_EQ(writeProperty(*device.get(), sourceOf(route.endpoint), route.source), Success);
        const sim::Request request = card.requests(IOCTL_DEV_SET_REP_CFG).at(0);
        EXPECT_EQ(request.get<uint32_t>(0), route.endpoint);
        EXPECT_EQ(request.get<uint32_t>(4), route.line) << route.endpoint << " from " << route.source;
        EXPECT_EQ(readProperty<uint32_t>(*device.get(), sourceOf(route.endpoint)), route.source);
    }
}

TEST(Routing, ConnectsEndpointsWithLinesOfTheChassis)
{
    expectRoutes(ProductKODA161,
                 {
                     {0, SignalChassisLine1, 9},
                     {0, SignalStart, 50},        // the start of slot 2
                     {1, SignalConvertClock, 18}, // its convert clock
                     {2, SignalChassisLine0, 8},
                     {3, SignalSlotTrigger0, 64},
                     {4, SignalSlotStart0, 48},
                     {0, SignalStart, 48}, // now that of slot 0
                     {5, SignalSlotConvertClock0 + 15, 31},
                     {1, SignalConvertClock, 16}, // the convert clock of slot 15 has no line of its own
                     {6, SignalChassisTimeBase, 1},
                     {6, SignalModuleTimeBase, 0},
                 });
    expectRoutes(ProductKODA214, {{1, SignalStart, 50},
                                  {1, SignalConvertClock, 16},
                                  {6, SignalSlotTimeBase0 + 15, 47},
                                  {6, SignalChassisTimeBase, 1}});
}

TEST(Routing, RefusesUnknownSources)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKODA161);
    const OpenDevice device(card);
    EXPECT_EQ(writeProperty(*device.get(), sourceOf(6), SignalExternalClock), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(*device.get(), sourceOf(6), uint8_t(SignalModuleTimeBase)), ErrorBufferTooSmall);
    EXPECT_EQ(writeProperty(*device.get(), sourceOf(7), SignalModuleTimeBase), ErrorPropNotSpted);
    EXPECT_TRUE(card.requests(IOCTL_DEV_SET_REP_CFG).empty());
}

// Or a clock would be divided from a time base that the module does not have.
TEST(Routing, StaysWhenTheModuleRefuses)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKODA161);
    const OpenDevice device(card);
    card.refuse(IOCTL_DEV_SET_REP_CFG);
    card.refuse(IOCTL_DEV_SET_PFP_DIR);
    EXPECT_EQ(writeProperty(*device.get(), sourceOf(6), SignalChassisTimeBase), ErrorDeviceIoTimeOut);
    EXPECT_EQ(readProperty<SignalDrop>(*device.get(), sourceOf(6)), SignalModuleTimeBase);
    EXPECT_EQ(writeProperty(*device.get(), CFG_DeviceRtProgrammableSignalDirections, uint64_t(1)),
              ErrorDeviceIoTimeOut);
    EXPECT_EQ(readProperty<uint64_t>(*device.get(), CFG_DeviceRtProgrammableSignalDirections), 0u);
}

struct Directions {
    uint32_t lines[2];

    bool operator==(const Directions&) const = default;
};

// A chassis that was without power has forgotten them.
TEST(Routing, IsSetAgainWhenTheModuleComesBack)
{
    for (const AccessMode mode : {ModeWrite, ModeRead}) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(ProductKODA161);
        const OpenDevice opened(card, mode);
        DaqDevModule& device = *opened.get();
        constexpr Directions kDirections = {{1, 0}};
        writeProperty(device, sourceOf(6), SignalChassisTimeBase);
        EXPECT_EQ(writeProperty(device, CFG_DeviceRtProgrammableSignalDirections, kDirections), Success);
        EXPECT_EQ(writeProperty(device, CFG_DeviceRtProgrammableSignalDirections, 1), ErrorBufferTooSmall);
        EXPECT_EQ(readProperty<Directions>(device, CFG_DeviceRtProgrammableSignalDirections), kDirections);
        card.unplug();
        device.OnDeviceStateChanged(1);
        card.forgetRequests();
        card.replug();
        device.OnDeviceStateChanged(0);

        const auto routes = card.requests(IOCTL_DEV_SET_REP_CFG);
        const auto directions = card.requests(IOCTL_DEV_SET_PFP_DIR);
        ASSERT_EQ(routes.size(), mode == ModeRead ? 0u : 1u);
        ASSERT_EQ(directions.size(), routes.size());
        if (mode != ModeRead) {
            EXPECT_EQ(routes[0].get<uint64_t>(0), 1ull << 32 | 6);
            EXPECT_EQ(directions[0].get<uint64_t>(0), 1u);
        }
    }
}

struct Filter {
    double written; // milliseconds
    ErrorCode answer;
    uint32_t enabled;
    uint32_t exponent;
    double read;
};

constexpr Filter kFilters[] = {
    {0, Success, 0, 0, 0},
    {0.000005, Success, 1, 0, 0.00002},
    {0.03, Success, 1, 11, 0.04096},
    {1, Success, 1, 16, 1.31072},
    {83.9, Success, 1, 22, 83.9},
    {100, WarningPropValueOutOfRange, 1, 22, 83.9},
    {-1, WarningPropValueOutOfRange, 1, 0, 0.00002},
};

TEST(SignalFilter, TakesTheNearestTime)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKODA238);
    const OpenDevice device(card);
    for (const Filter& filter : kFilters) {
        card.forgetRequests();
        EXPECT_EQ(writeProperty(*device.get(), CFG_DeviceSignalOverallNoiseFilterBlockTime, filter.written),
                  filter.answer);
        const sim::Request request = card.requests(IOCTL_DEV_SIG_FLT_CFG).at(0);
        EXPECT_EQ(request.get<uint32_t>(0), 1u);
        EXPECT_EQ(request.get<uint32_t>(4), filter.enabled) << filter.written;
        EXPECT_EQ(request.get<uint32_t>(8), filter.exponent) << filter.written;
        EXPECT_DOUBLE_EQ(readProperty<double>(*device.get(), CFG_DeviceSignalOverallNoiseFilterBlockTime),
                         filter.read);
    }
    card.refuse(IOCTL_DEV_SIG_FLT_CFG);
    EXPECT_EQ(writeProperty(*device.get(), CFG_DeviceSignalOverallNoiseFilterBlockTime, 1.0),
              ErrorDeviceIoTimeOut);
    EXPECT_EQ(askForSize(*device.get(), CFG_DeviceSignalOverallNoiseFilterBlockTime), ErrorDeviceIoTimeOut);
}

} // namespace
