// What only USB modules have: a watchdog, and a life that goes on when they are unplugged and come back.
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

using testing::Each;

namespace {

constexpr int32_t kBack = 0;

using Bytes = std::vector<uint8_t>;

Bytes bytesAt(const sim::Card& card, uint32_t offset, uint32_t size)
{
    const uint8_t* const start = card.block.at(offset, size);
    return {start, start + size};
}

ErrorCode writeBytes(DaqModule& module, PropertyId id, Bytes bytes)
{
    uint32_t size = uint32_t(bytes.size());
    return module.PropAccess(id, size, bytes.data(), 0);
}

struct WatchdogFields {
    uint32_t product;
    uint32_t lines; // their number in bytes
    uint32_t enabled;
    uint32_t pattern;
    uint32_t time;
};

constexpr WatchdogFields kWatchdogs[] = {
    {ProductRV862, 3, 0x28, 0x2B, 0x30},
    {ProductKODA161, 2, 0x30, 0x32, 0x34},
    {ProductKODA173, 6, 0x30, 0x36, 0x3C},
    {ProductKODA185, 2, 0x30, 0x32, 0x34},
};

TEST(Watchdog, TakesLinesPatternAndTime)
{
    for (const WatchdogFields& fields : kWatchdogs) {
        SCOPED_TRACE(fields.product);
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(fields.product);
        const OpenDevice opened(card);
        DaqDevModule& device = *opened.get();
        const Bytes lines(fields.lines, 0x5A);
        const Bytes pattern(fields.lines, 0x12);

        EXPECT_EQ(writeProperty(device, CFG_DeviceWdtTime, 300), Success);
        EXPECT_EQ(writeBytes(device, CFG_DeviceWdtDoEnabled, lines), Success);
        EXPECT_EQ(writeBytes(device, CFG_DeviceWdtDoPattern, pattern), Success);
        EXPECT_EQ(bytesAt(card, fields.enabled, fields.lines), lines);
        EXPECT_EQ(bytesAt(card, fields.pattern, fields.lines), pattern);
        EXPECT_EQ(card.block.get<uint32_t>(fields.time), 300u);
        EXPECT_EQ(writeProperty(device, CFG_DeviceWdtTime, uint8_t(7)), Success);
        EXPECT_EQ(readList<uint8_t>(device, CFG_DeviceWdtDoEnabled), lines);
        EXPECT_EQ(readList<uint8_t>(device, CFG_DeviceWdtDoPattern), pattern);
        EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceWdtTime), 7u);

        card.watchdogFired = true;
        EXPECT_EQ(readProperty<uint8_t>(device, CFG_DeviceWdtFlag), 1);
        EXPECT_EQ(writeProperty(device, CFG_DeviceWdtFlag, uint8_t(0)), Success);
        EXPECT_EQ(readProperty<uint8_t>(device, CFG_DeviceWdtFlag), 0);

        EXPECT_EQ(writeBytes(device, CFG_DeviceWdtDoEnabled, Bytes(fields.lines - 1)), ErrorBufferTooSmall);
        card.refuse(IOCTL_DEV_WDT_CMD);
        EXPECT_EQ(writeBytes(device, CFG_DeviceWdtDoEnabled, lines), ErrorDeviceIoTimeOut);
        EXPECT_EQ(askForSize(device, CFG_DeviceWdtFlag), ErrorDeviceIoTimeOut);
    }
}

TEST(Watchdog, GuardsAgainWhoeverHasTheModuleOpen)
{
    for (const WatchdogFields& fields : kWatchdogs) {
        for (const AccessMode mode : {ModeRead, ModeWrite}) {
            SCOPED_TRACE(fields.product);
            sim::Kernel kernel;
            sim::Card& card = kernel.plugIn(fields.product);
            const OpenDevice device(card, mode);
            memset(card.block.at(fields.enabled, fields.lines), 0x0F, fields.lines);
            memset(card.block.at(fields.pattern, fields.lines), 0x33, fields.lines);
            card.block.set(fields.time, 300u);
            card.unplug();
            device->OnDeviceStateChanged(kDeviceRemoved);
            card.replug();
            EXPECT_EQ(device->OnDeviceStateChanged(kBack), Success);
            EXPECT_THAT(bytesAt(card, fields.enabled, fields.lines), Each(0x0F));
            EXPECT_THAT(bytesAt(card, fields.pattern, fields.lines), Each(0x33));
            EXPECT_EQ(card.block.get<uint32_t>(fields.time), 300u);
        }
    }
}

struct Range {
    uint32_t offset;
    uint32_t size;
};

struct OwnSettings {
    uint32_t product;
    std::vector<Range> ranges;
};

// Settings that the kernel driver does not know of: the device object carries them over.
const OwnSettings kOwnSettings[] = {
    {ProductRV862, {{0x71B5, 1}}},
    {ProductRV302, {{0x60B0, 1}, {0x611C, 1}}},
    {ProductRV874, {{72, 28}}},
    {ProductRV896, {}},
    {ProductRV339BE, {{34, 6}, {92, 6}}},
    {ProductRV325, {{28, 2}, {60, 2}}},
    {ProductRV343, {{28, 1}, {120, 1}}},
    {ProductKODA161, {{0x38, 2}, {0x120, 2}}},
    {ProductKODA173, {{70, 6}, {980, 6}}},
    {ProductKODA185, {}},
    {ProductKODA214, {}},
    {ProductKODA226, {}},
    {ProductKODA238, {}},
    {ProductKODA249, {}},
    {ProductKODA253, {}},
    {ProductKODA268, {}},
};

TEST(UsbModules, GoOnAfterTheyWereUnplugged)
{
    for (const auto& [product, ranges] : kOwnSettings) {
        for (const AccessMode mode : {ModeWrite, ModeRead}) {
            SCOPED_TRACE(product);
            sim::Kernel kernel;
            sim::Card& card = kernel.plugIn(product);
            const Bytes fresh = bytesAt(card, 0, card.family.blockSize);
            const OpenDevice opened(card, mode);
            DaqDevModule& device = *opened.get();
            HANDLE changed = nullptr;
            device.EventGetHandle(EvtPropertyChanged, changed);
            card.block.set(card.family.head.boardId, 5u);
            Bytes expected = fresh;
            for (const Range& range : ranges) {
                memset(card.block.at(range.offset, range.size), 0xA5, range.size);
                if (mode != ModeRead) {
                    memset(&expected[range.offset], 0xA5, range.size);
                }
            }

            EXPECT_EQ(device.OnDeviceStateChanged(kBack), Success); // it never went
            card.unplug();
            EXPECT_EQ(device.OnDeviceStateChanged(kDeviceRemoved), Success);
            EXPECT_EQ(device.OnDeviceStateChanged(kDeviceRemoved), Success);
            EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), 5u); // as it was
            EXPECT_EQ(readText(device, CFG_DeviceLocation), L"");             // would take a request
            EXPECT_EQ(device.OnDeviceStateChanged(kBack), ErrorDeviceNotExist);

            card.replug();
            EXPECT_EQ(device.OnDeviceStateChanged(kBack), Success);
            EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), card.slot); // as it is now
            EXPECT_EQ(readText(device, CFG_DeviceLocation), L"Slot 0");
            EXPECT_EQ(bytesAt(card, 0, card.family.blockSize), expected);
            card.signal(EvtPropertyChanged);
            EXPECT_EQ(WaitForMultipleObjects(1, &changed, false, 0), WAIT_OBJECT_0);

            EXPECT_EQ(device.OnDeviceStateChanged(5), ErrorFuncNotSpted);
            EXPECT_EQ(device.OnDeviceStateChanged(5), Success);
            EXPECT_EQ(device.OnDeviceStateChanged(kBack), Success);
        }
    }
}

TEST(UsbModules, AnswerWhileTheyComeAndGo)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV302);
    const OpenDevice device(card);
    const std::jthread program([&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            EXPECT_EQ(readProperty<uint32_t>(*device.get(), CFG_DeviceProductID), ProductRV302);
        }
    });
    for (int i = 0; i < 50; i++) {
        card.unplug();
        EXPECT_EQ(device->OnDeviceStateChanged(kDeviceRemoved), Success);
        card.replug();
        EXPECT_EQ(device->OnDeviceStateChanged(kBack), Success);
    }
}

TEST(UsbModules, KeepTheirSettingsWhenTheyGoAmidTheirReturn)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV302);
    const OpenDevice device(card);
    constexpr uint32_t kOwnSetting = 0x60B0;
    card.block.set(kOwnSetting, uint8_t(0xA5));
    card.unplug();
    EXPECT_EQ(device->OnDeviceStateChanged(kDeviceRemoved), Success);
    card.replug();
    card.answer(IOCTL_AI_SET_CH, [&](const sim::Request&) {
        card.unplug();
        return ENODEV;
    });
    EXPECT_EQ(device->OnDeviceStateChanged(kBack), ErrorDeviceNotExist);
    card.answer(IOCTL_AI_SET_CH, [](const sim::Request&) { return 0; });
    card.replug();
    EXPECT_EQ(device->OnDeviceStateChanged(kBack), Success);
    EXPECT_EQ(card.block.get<uint8_t>(kOwnSetting), 0xA5);
}

TEST(UsbModules, CanBeClosedWhileTheyAreAway)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV302);
    {
        const OpenDevice device(card);
        card.unplug();
        device->OnDeviceStateChanged(kDeviceRemoved);
    }
    card.replug();
    EXPECT_EQ(OpenDevice(card).result, Success);
}

} // namespace
