// The simulated machine itself, where a fault would mislead the tests of the libraries.
#include <errno.h>
#include <fcntl.h>
#include <sys/mman.h>

#include <gtest/gtest.h>

#include "kvx_functions.h"
#include "product_id.h"
#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "user/platform.h"

namespace {

TEST(Machine, GivesNoCardTheNumberOfAFusedDevice)
{
    sim::Kernel kernel;
    const int32_t module = kernel.plugIn(ProductKODA238).number;
    int32_t fused = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(1, &module, &fused), Success);
    EXPECT_NE(kernel.plugIn(ProductKODA238).number, fused);
}

TEST(Machine, MapsNothingForADescriptorFromBeforeAReplug)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV862);
    const int descriptor = zelPlatform.open(card.path.c_str(), O_RDWR);
    card.unplug();
    card.replug();
    const void* const ring =
        zelPlatform.mmap(nullptr, 4096, PROT_READ, MAP_SHARED, descriptor, off_t(sim::kRingOffset));
    EXPECT_EQ(ring, MAP_FAILED);
    EXPECT_EQ(errno, ENODEV);
    zelPlatform.close(descriptor);
}

TEST(Machine, KeepsTheHeadOfABlockWhereACardHasNoSettings)
{
    static constexpr sim::Range kRanges[] = {{7, -10, 10}};
    static constexpr sim::AnalogInputModel kInputs = {.channels = 4, .ranges = kRanges, .channelCount = 16};
    const sim::Product product = {0x123, "KX-123"};
    const sim::Family family = {.driver = "",
                                .products = {product},
                                .blockSize = 64,
                                .boardId = 8,
                                .boardVersion = 12,
                                .modules = {sim::module<sim::AnalogInput, kInputs>}};
    sim::Clock clock;
    const sim::Card card({}, family, product, clock);
    EXPECT_EQ(card.block.get<uint32_t>(0), 64u);
    EXPECT_EQ(card.block.get<uint32_t>(4), 0x123u);
    EXPECT_EQ(card.module<sim::AnalogInput>()->gainSet(3), 7u);
}

} // namespace
