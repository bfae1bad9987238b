// How cards are set up to convert their channels for instant reads: the registers, in the order of the
// writes.
#include <gmock/gmock.h>

#include "tests/analog_input/open_inputs.h"

namespace {

using Writes = std::vector<std::pair<uint32_t, uint32_t>>;

struct WatchedCard : OpenInputs {
    // The channel controls of a KX-648 are left out, but for the first one.
    explicit WatchedCard(uint32_t product)
        : OpenInputs(product)
    {
        for (uint32_t offset = 0; offset < 0x1A0; offset += 4) {
            if (product != ProductKX648 || offset <= 0x150) {
                m_card.registers.onWrite(
                    offset, [this, offset](uint32_t value) { m_writes.emplace_back(offset, value); });
            }
        }
    }

    Writes writesOfRead(uint32_t start, uint32_t count)
    {
        double values[16];
        EXPECT_EQ(m_inputs.ReadSamples(start, count, nullptr, values), Success);
        return std::exchange(m_writes, {});
    }

    template <class Value>
    Writes writesOfSetting(PropertyId id, Value value)
    {
        EXPECT_EQ(set(id, value), Success);
        return std::exchange(m_writes, {});
    }

    Writes m_writes;
};

TEST(InstantClocks, Pacers)
{
    // clang-format off
    const struct {
        uint32_t product;
        Writes ofRate;
        Writes ofRead;
    } cases[] = {
        {ProductKX679,
         {{0x100, 0}, {0x130, 0}, {0x110, 0}, {0, 0x1F}, {0x118, 0}, {0x170, 1000}, {0x174, 1000}, {0x160, 1},
          {0x13C, 0x100}, {0x130, 3}, {0x13C, 0x101}},
         {{0x100, 0}, {0x110, 0}, {0x118, 0}, {0x11C, 0}, {0, 0xFF}, {0x134, 0x50000}, {0x170, 1000}, {0x174, 1000},
          {0x160, 1}, {0x13C, 0x100}, {0x130, 3}, {0x13C, 0x101}}},
        {ProductKX655,
         {{0x100, 0}, {0x130, 0}, {0x110, 0}, {0, 0x1F}, {0x118, 0}, {0x170, 1000}, {0x174, 1000}, {0x160, 1},
          {0x13C, 0x100}, {0x130, 1}, {0x13C, 0x101}},
         {{0x100, 0}, {0x130, 1}, {0x110, 0}, {0x118, 0}, {0x11C, 0}, {0, 0x1F}, {0x134, 0x50000}, {0x170, 1000},
          {0x174, 1000}, {0x160, 1}, {0x13C, 0x100}, {0x130, 1}, {0x100, 1}, {0x13C, 0x101}}},
    };
    // clang-format on
    for (const auto& row : cases) {
        WatchedCard card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        EXPECT_EQ(card.writesOfSetting(CFG_SaiAutoConvertClockRate, 100e3), row.ofRate);
        EXPECT_EQ(card.writesOfRead(3, 3), row.ofRead);
        EXPECT_EQ(card.writesOfRead(0, 6), Writes());
        EXPECT_THAT(card.writesOfRead(14, 4),
                    testing::Contains(std::pair(0x134u, 0xF0000u))); // past the last one
    }
}

// A slow one would leave old samples in the window.
TEST(InstantClocks, PacersAreAtTheirFastestUnlessTold)
{
    for (const auto& [product, divider] : {std::pair(ProductKX679, 100u), std::pair(ProductKX655, 125u)}) {
        WatchedCard card(product);
        EXPECT_EQ(card.get<double>(CFG_SaiAutoConvertClockRate), 100e6 / divider);
        EXPECT_THAT(card.writesOfRead(0, 1), testing::Contains(std::pair(0x170u, divider)));
    }
}

TEST(InstantClocks, AReaderGetsNoChannelThatThePacerLeavesOut)
{
    OpenInputs owner(ProductKX679);
    const OpenDevice reader(owner.m_card, ModeRead);
    double values[4];
    ASSERT_EQ(owner.m_inputs.ReadSamples(0, 3, nullptr, values), Success);
    EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(1, 2, nullptr, values), Success);
    EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(1, 3, nullptr, values), ErrorPrivilegeNotHeld);
}

TEST(InstantClocks, Kx648)
{
    WatchedCard card(ProductKX648);
    card.m_card.registers.set(0x138, 0xFFFFu);
    // clang-format off
    const Writes ofFreshCard = {
        {0x138, 0xC0FF}, {0x150, 0}, {0x108, 2}, {0x100, 0}, {0, 0}, {0x120, 0}, {0x120, 2}, {0x134, 6}, {0x134, 0x70006},
        {0x148, 0}, {0x14C, 0}, {0x138, 0xCCFF}, {0x144, 99}, {0x150, 1}, {0x060, 4}};
    // clang-format on
    EXPECT_EQ(card.writesOfSetting(CFG_SaiAutoConvertChannelStart, 1u), ofFreshCard);
    card.m_card.block.set(188, 5e6); // a rate that is too high
    EXPECT_THAT(card.writesOfSetting(CFG_SaiAutoConvertChannelCount, 1u),
                testing::Contains(std::pair(0x144u, 98u)));
}

// The first read loads the clock even when the registers seem to hold it, and keeps their other bits.
TEST(InstantClocks, Kx621)
{
    constexpr uint32_t kTuning = 549755814;
    constexpr uint32_t kClock = 0x90; // in the block: rate, source and what makes the rate, all 0 at first
    WatchedCard card(ProductKX621);
    memset(card.m_card.block.at(kClock, 24), 0, 24);
    card.m_card.registers.set(0x194, kTuning);
    card.m_card.registers.set(0x198, 0x1u);
    card.m_card.registers.set(0x19C, 0x01000100u);
    const Writes ofFirstRead = {{0x19C, 0x01000100}, {0x19C, 0x01000100}, {0x19C, 0x05000100},
                                {0x190, 0},          {0x194, kTuning},    {0x198, 0x06000001}};
    EXPECT_EQ(card.writesOfRead(0, 1), ofFirstRead);
    EXPECT_EQ(card.writesOfRead(0, 1), Writes());
    EXPECT_EQ(card.get<double>(CFG_SaiAutoConvertClockRate), 100e3);

    // They take the source of clocked acquisition, unless that was refused.
    EXPECT_EQ(card.set(CFG_ConvertClockSource, SignalExternalClock), ErrorPropValueNotSpted);
    EXPECT_EQ(card.writesOfRead(0, 1), Writes());
    EXPECT_EQ(card.set(CFG_ConvertClockSource, SignalExternalReference), Success);
    EXPECT_THAT(card.writesOfRead(0, 1), testing::Contains(std::pair(0x190u, 1u)));
}

} // namespace
