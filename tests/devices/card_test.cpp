// What only cards have: a private region and a time base.
#include <numeric>
#include <vector>

#include <gmock/gmock.h>

#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

namespace {

constexpr uint32_t kSignature = 0x5A4B3C2D;

struct Region {
    uint32_t product;
    uint32_t address;
    uint32_t capacity;
    bool readable;
};

constexpr Region kRegions[] = {
    {0x861, 0x7FF000, 128, true}, // KL-236
    {0x85C, 0x7FF000, 128, true}, // KL-247
    {0x863, 0x7FF000, 128, true}, // KL-258
    {0x866, 0x7FF000, 128, true}, // KX-606-A
    {0x862, 0x7FF000, 128, true}, // KL-980
    {0x86A, 0x7FF000, 128, true}, // KX-492-BE
    {0x86B, 0x7FF000, 128, true}, // KX-438-B
    {0x86C, 0x7FF000, 128, true}, // KX-459-B
    {0x831, 0x41000, 252, false}, // KX-615
    {0x813, 0x1000, 252, false},  // KX-981
    {0x81F, 0x1000, 252, false},  // KX-412H
};

std::vector<uint8_t> someBytes(size_t count)
{
    std::vector<uint8_t> bytes(count);
    std::iota(bytes.begin(), bytes.end(), uint8_t(1));
    return bytes;
}

TEST(PrivateRegion, KeepsAProgramsData)
{
    for (const Region& region : kRegions) {
        SCOPED_TRACE(region.product);
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(region.product);
        const OpenDevice device(card);
        EXPECT_EQ(readProperty<uint32_t>(*device.get(), CFG_DevicePrivateRegionLength), region.capacity);

        std::vector<uint8_t> data = someBytes(region.capacity + 1);
        EXPECT_EQ(device->WritePrivRgn(kSignature, region.capacity + 1, data.data()),
                  ErrorDataLenExceedLimit);
        EXPECT_TRUE(card.flash.empty());
        EXPECT_EQ(device->WritePrivRgn(kSignature, region.capacity, data.data()), Success);
        data.pop_back();
        std::vector<uint8_t> image = {0x2D, 0x3C, 0x4B, 0x5A};
        image.insert(image.end(), data.begin(), data.end());
        EXPECT_EQ(card.flash[region.address], image);

        std::vector<uint8_t> read(300);
        if (region.readable) {
            EXPECT_EQ(device->ReadPrivRgn(kSignature + 1, 300, read.data()), ErrorSignatureNotMatch);
            EXPECT_EQ(device->ReadPrivRgn(kSignature, 300, read.data()), Success);
            EXPECT_EQ(std::vector<uint8_t>(read.begin(), read.begin() + region.capacity), data);
            EXPECT_EQ(read[region.capacity], 0);
            EXPECT_EQ(device->ReadPrivRgn(kSignature, 4, nullptr), ErrorBufferIsNull);
            EXPECT_EQ(device->WritePrivRgn(kSignature, 4, nullptr), ErrorBufferIsNull);
        } else {
            EXPECT_EQ(device->ReadPrivRgn(kSignature, 4, read.data()), ErrorFuncNotSpted);
            EXPECT_EQ(device->WritePrivRgn(kSignature, 4, nullptr), Success);
            EXPECT_EQ(card.flash[region.address].size(), 4u);
        }

        const OpenDevice reader(card, ModeRead);
        EXPECT_EQ(reader->WritePrivRgn(kSignature, 4, read.data()), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader->ReadPrivRgn(kSignature, 4, read.data()),
                  region.readable ? ErrorPrivilegeNotHeld : ErrorFuncNotSpted);
    }
}

TEST(PrivateRegion, GivesUpOnACardThatDoesNotAnswer)
{
    for (const uint32_t product : {0x866u, 0x831u}) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        card.mailboxHangs = true;
        const OpenDevice device(card);
        uint8_t data[4] = {};
        EXPECT_EQ(device->WritePrivRgn(kSignature, 4, data), ErrorDeviceIoTimeOut);
    }
}

TEST(PrivateRegion, IsMissingOnOtherCards)
{
    uint8_t data[125] = {};
    for (const uint32_t product : {0x812u, 0x815u, 0x851u, 0x803u, 0x864u}) {
        sim::Kernel kernel;
        const OpenDevice device(kernel.plugIn(product));
        EXPECT_EQ(device->WritePrivRgn(kSignature, 124, data), ErrorFuncNotSpted);
        EXPECT_EQ(device->ReadPrivRgn(kSignature, 4, data), ErrorFuncNotSpted);
        EXPECT_EQ(device->WritePrivRgn(kSignature, 125, data),
                  product == 0x815 ? ErrorDataLenExceedLimit : ErrorFuncNotSpted);
    }
}

// Where the block keeps the card's time stamp of a moment and the host's time then, in microseconds.
struct TimeBaseFields {
    uint32_t product;
    uint32_t ticks; // 0: the card has no time counter
    uint32_t hostTime;
    double ticksPerMicrosecond;
};

constexpr TimeBaseFields kTimeBases[] = {
    {0x818, 0x5C, 0x64, 25},    // KX-621
    {0x82A, 0x104, 0x10C, 100}, // KX-970
    {0x851, 0x48, 0x50, 100},   // NM-527
    {0x866, 0x4C, 0x54, 100},   // KX-606-A
    {0x83D, 0x48, 0x50, 100},   // KX-634
    {0x83F, 0x48, 0x50, 100},   // KX-648
    {0x862, 0, 0x54, 0},        // KL-980
};

TEST(TimeBase, TurnsTheCardsTimeIntoTheHosts)
{
    constexpr double kMicrosecond = 1e-6;
    for (const TimeBaseFields& fields : kTimeBases) {
        SCOPED_TRACE(fields.product);
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(fields.product);
        const OpenDevice device(card);
        double elapsed = 0;
        if (fields.ticks) {
            if (card.family.time.rate) {
                card.block.set(card.family.time.rate, fields.ticksPerMicrosecond * 1e6);
            }
            card.block.set(fields.ticks, uint64_t(double(card.clock.now()) * fields.ticksPerMicrosecond));
            card.clock.advance(2'500'000);
            elapsed = 2.5;
        }
        EXPECT_EQ(device->SynchronizeTimebase(), Success);
        EXPECT_NEAR(device->CalculateAbsoluteTime(elapsed), double(card.clock.now()) * kMicrosecond,
                    2 * kMicrosecond);

        card.block.set(fields.hostTime, uint64_t(3'000'000));
        const OpenDevice reader(card, ModeRead);
        EXPECT_EQ(reader->CalculateAbsoluteTime(0.5), 3.5);
        EXPECT_EQ(reader->SynchronizeTimebase(), ErrorPrivilegeNotHeld);
    }
}

TEST(TimeBase, IsMissingOnOtherDevices)
{
    for (const uint32_t product : {0x812u, 0x861u, 0x836u}) {
        sim::Kernel kernel;
        const OpenDevice device(kernel.plugIn(product));
        EXPECT_EQ(device->SynchronizeTimebase(), ErrorFuncNotSpted);
        EXPECT_EQ(device->CalculateAbsoluteTime(0.5), 0.5);
    }
}

} // namespace
