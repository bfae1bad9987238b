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
    {ProductKL236, 0x7FF000, 128, true},    {ProductKL247LB, 0x7FF000, 128, true},
    {ProductKL258BE, 0x7FF000, 128, true},  {ProductKX606A, 0x7FF000, 128, true},
    {ProductKL980UBE, 0x7FF000, 128, true}, {ProductKX492BE, 0x7FF000, 128, true},
    {ProductKX438B, 0x7FF000, 128, true},   {ProductKX459B, 0x7FF000, 128, true},
    {ProductKX615, 0x41000, 252, false},    {ProductKX981, 0x1000, 252, false},
    {ProductKX412H, 0x1000, 252, false},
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
    for (const uint32_t product : {ProductKX606A, ProductKX615}) {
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
    for (const uint32_t product : {ProductKX679, ProductKX970, ProductNM527, ProductKX446, ProductRV339BE}) {
        sim::Kernel kernel;
        const OpenDevice device(kernel.plugIn(product));
        EXPECT_EQ(device->WritePrivRgn(kSignature, 124, data), ErrorFuncNotSpted);
        EXPECT_EQ(device->ReadPrivRgn(kSignature, 4, data), ErrorFuncNotSpted);
        EXPECT_EQ(device->WritePrivRgn(kSignature, 125, data),
                  product == ProductKX970 ? ErrorDataLenExceedLimit : ErrorFuncNotSpted);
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
    {ProductKX621, 0x5C, 0x64, 25},   {ProductKX970_82A, 0x104, 0x10C, 100}, {ProductNM527, 0x48, 0x50, 100},
    {ProductKX606A, 0x4C, 0x54, 100}, {ProductKX634, 0x48, 0x50, 100},       {ProductKX648, 0x48, 0x50, 100},
    {ProductKL980UBE, 0, 0x54, 0},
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
    for (const uint32_t product : {ProductKX679, ProductKL236, ProductRV862}) {
        sim::Kernel kernel;
        const OpenDevice device(kernel.plugIn(product));
        EXPECT_EQ(device->SynchronizeTimebase(), ErrorFuncNotSpted);
        EXPECT_EQ(device->CalculateAbsoluteTime(0.5), 0.5);
    }
}

} // namespace
