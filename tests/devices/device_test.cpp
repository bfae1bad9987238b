// The device object of every plug-in: how it opens, what it tells of its hardware, which modules and events
// it has. The simulated kernel driver fills in what there is to tell.
#include <dlfcn.h>
#include <unistd.h>

#include <functional>
#include <set>
#include <vector>

#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"
#include "user/wide_text.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_factory.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

enum Modules : uint32_t {
    AI = 1u << DaqAi,
    AO = 1u << DaqAo,
    DIO = 1u << DaqDio,
    CT = 1u << DaqCounter,
    CAL = 1u << DaqCali,
    FW = 1u << DaqFw,
};

struct Expected {
    const wchar_t* version; // of the plug-in
    uint32_t modules;
    std::vector<uint32_t> products;
};

// clang-format off
const Expected kDevices[] = {
    {L"4.0.8.0", AI | AO | DIO | CT | CAL | FW, {ProductKX679, ProductKX679H, ProductQD679, ProductQD679_845}},
    {L"4.0.9.0", AI | AO | DIO | CT | CAL | FW, {ProductKX655, ProductQD655, ProductQD655B}},
    {L"4.2.0.0", AI | AO | DIO | CT | CAL | FW, {ProductKL236}},
    {L"4.2.0.0", AI | AO | DIO | CT | CAL | FW, {ProductKL247B, ProductKL247H}},
    {L"4.2.0.0", AI      | DIO | CT | CAL | FW, {ProductKL247LB}},
    {L"4.2.0.1",      AO | DIO | CT | CAL | FW, {ProductKL258BE}},
    {L"4.0.8.0", AI | AO | DIO | CT | CAL | FW, {ProductRV862}},
    {L"4.2.0.0", AI | AO | DIO | CT | CAL | FW, {ProductRV302, ProductRV318}},
    {L"4.0.8.0", AI      | DIO      | CAL | FW, {ProductKX621, ProductKX621L}},
    {L"4.0.6.0", AI                           , {ProductKX970, ProductKX970_81E}},
    {L"4.0.6.0", AI            | CT           , {ProductKX970_82A}},
    {L"4.0.2.2", AI      | DIO      | CAL | FW, {ProductNM527, ProductNM527L}},
    {L"4.0.2.0", AI                 | CAL | FW, {ProductKX606A, ProductKX606LA}},
    {L"4.0.3.0", AI      | DIO      | CAL | FW, {ProductKX634}},
    {L"4.0.7.0", AI                 | CAL | FW, {ProductKX648}},
    {L"4.2.0.0", AI                 | CAL | FW, {ProductKL980UBE}},
    {L"4.0.5.0", AI                 | CAL | FW, {ProductRV874}},
    {L"4.0.6.0",      AO            | CAL | FW, {ProductRV896}},
    {L"4.0.4.0",      AO            | CAL | FW, {ProductKX693, ProductKX693L}},
    {L"4.2.2.0",           DIO | CT       | FW, {ProductKX492BE, ProductKX438B}},
    {L"4.2.2.0",           DIO            | FW, {ProductKX459B}},
    {L"4.1.7.0",           DIO | CT       | FW, {ProductKX615}},
    {L"4.0.1.0",           DIO | CT           , {ProductKX981, ProductKX981_837, ProductKX981_838}},
    {L"4.0.3.0",           DIO | CT       | FW, {ProductKX446, ProductKX463, ProductKX474, ProductKX412,
                                                 ProductKX492, ProductKX438}},
    {L"4.0.3.0",           DIO            | FW, {ProductKX459, ProductKX416}},
    {L"4.0.6.0",           DIO            | FW, {ProductKX412H, ProductKX474H, ProductKX403H,
                                                 ProductKX405H, ProductKX487DIO, ProductKX487DI,
                                                 ProductKX487DO, ProductKX425UH, ProductKX425U,
                                                 ProductKX409AH, ProductKX409DH}},
    {L"4.2.3.0",           DIO | CT       | FW, {ProductRV339BE, ProductRV339LBE}},
    {L"4.2.1.0",           DIO | CT       | FW, {ProductRV325}},
    {L"4.2.1.0",           DIO            | FW, {ProductRV343}},
    {L"4.0.1.0",           DIO | CT       | FW, {ProductHZ730}},
    {L"4.0.7.0",           DIO            | FW, {ProductKODA161, ProductKODA173, ProductKODA185}},
    {L"4.0.7.0", AI                 | CAL | FW, {ProductKODA214, ProductKODA226, ProductKODA238,
                                                 ProductKODA253, ProductKODA268}},
    {L"4.0.7.0",      AO            | CAL | FW, {ProductKODA249}},
};
// clang-format on

const std::set<uint32_t> kWithWritableBoardId = {ProductRV302,    ProductRV318, ProductRV339BE,
                                                 ProductRV339LBE, ProductRV325, ProductRV343};
const std::set<uint32_t> kLocatable = {ProductRV339BE, ProductRV339LBE, ProductRV325, ProductRV343};

void forEachProduct(const std::function<void(const Expected&, sim::Card&)>& check)
{
    for (const Expected& expected : kDevices) {
        for (const uint32_t product : expected.products) {
            sim::Kernel kernel;
            sim::Card& card = kernel.plugIn(product);
            SCOPED_TRACE(card.product.name);
            check(expected, card);
        }
    }
}

bool isUsb(const sim::Card& card)
{
    return card.family.registerPages == 0;
}

bool isSignalled(HANDLE event)
{
    return WaitForMultipleObjects(1, &event, false, 0) == WAIT_OBJECT_0;
}

TEST(Devices, AreAllListedHere)
{
    std::set<uint32_t> listed;
    for (const Expected& device : kDevices) {
        listed.insert(device.products.begin(), device.products.end());
    }
    for (const sim::Family* family : sim::families()) {
        for (const sim::Product& product : family->products) {
            EXPECT_TRUE(listed.contains(product.id)) << product.name << " is missing in kDevices";
        }
    }
}

TEST(Devices, ServeOneMachineTogether)
{
    sim::Kernel kernel;
    for (const Expected& expected : kDevices) {
        for (const uint32_t product : expected.products) {
            kernel.plugIn(product);
        }
    }
    EXPECT_EQ(XDevEnumerator::EnumerateDevice().size(), kernel.cards().size());

    XDevFactory::UnloadIdleDriver();
    for (const auto& card : kernel.cards()) {
        const std::string plugIn = std::string("lib") + card->family.driver + ".so";
        EXPECT_EQ(dlopen(plugIn.c_str(), RTLD_LAZY | RTLD_NOLOAD), nullptr) << plugIn;
    }
}

TEST(Devices, OpenInEveryMode)
{
    forEachProduct([](const Expected&, sim::Card& card) {
        for (const AccessMode mode : {ModeRead, ModeWrite, ModeWriteWithReset, ModeWriteShared}) {
            const OpenDevice device(card, mode);
            ASSERT_EQ(device.result, Success) << mode;
            EXPECT_EQ(device->getNumber(), card.number);
            EXPECT_EQ(device->getMode(), mode);
            EXPECT_EQ(device->Refresh(), Success);
        }
    });
}

// A program may write its outputs once more from `atexit`, after the end of what the plug-ins keep.
TEST(Devices, OpenWhileTheProcessEnds)
{
    static std::vector<const sim::Card*> cards;
    sim::Kernel kernel;
    const auto openAll = [] {
        for (const sim::Card* card : cards) {
            dlopen(("lib" + std::string(card->family.driver) + ".so").c_str(), RTLD_LAZY); // for good
            if (OpenDevice(*card).result != Success) {
                _exit(EXIT_FAILURE);
            }
        }
    };
    for (const sim::Family* family : sim::families()) {
        for (int i = 0; i < 4; i++) {
            cards.push_back(&kernel.plugIn(family->products.begin()->id));
        }
    }
    const auto end = [&] {
        atexit(openAll);
        openAll();
        exit(EXIT_SUCCESS);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

TEST(Devices, AreRefusedWhenTheyAreSomethingElse)
{
    forEachProduct([](const Expected&, sim::Card& card) {
        const PlugIn plugIn(card.family.driver);
        const auto open = [&] {
            DaqDevModule* device = reinterpret_cast<DaqDevModule*>(1);
            const ErrorCode result = plugIn.create(card.number, ModeWrite, &device);
            EXPECT_EQ(device, nullptr);
            return result;
        };
        card.block.set(4, 0x800u);
        EXPECT_EQ(open(), ErrorDeviceUnrecognized);
        card.block.set(4, card.product.id);
        card.block.set(0, card.family.blockSize + 4);
        EXPECT_EQ(open(), ErrorDriverVerMismatch);
        card.unplug();
        EXPECT_EQ(open(), ErrorDeviceNotExist);
        EXPECT_EQ(plugIn.create(card.number, ModeWrite, nullptr), ErrorBufferIsNull);
    });
}

// The database names the product where a plug-in's devices differ in their blocks.
TEST(Devices, AreRefusedWhenTheDatabaseNamesNoProduct)
{
    for (const uint32_t product : {ProductKODA161, ProductKX492BE}) {
        sim::Kernel kernel;
        const sim::Card& card = kernel.plugIn(product);
        UpdateDeviceFieldI32DB(card.number, DFN_PRODID, 0);
        EXPECT_EQ(OpenDevice(card).result, ErrorDeviceUnrecognized);
    }
}

TEST(Devices, TellWhatTheyAre)
{
    forEachProduct([](const Expected& expected, sim::Card& card) {
        card.block.set(card.family.head.boardId, 5u);
        const OpenDevice opened(card, ModeRead);
        ASSERT_EQ(opened.result, Success);
        DaqDevModule& device = *opened.get();

        EXPECT_EQ(readText(device, CFG_Description),
                  toWide(card.product.name) + L",BID#" + std::to_wstring(card.slot));
        EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceProductID), card.product.id);
        EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), 5u);
        EXPECT_EQ(readText(device, CFG_DeviceBoardVersion), L"1 02-3");
        EXPECT_EQ(readText(device, CFG_DeviceDllVersion), expected.version);
        EXPECT_EQ(readText(device, CFG_DeviceDriverVersion), L"4.1.2.3");
        EXPECT_EQ(readText(device, CFG_DeviceLocation), L"Slot 0");
        card.refuse(IOCTL_DEV_GET_DRV_VER);
        card.refuse(IOCTL_DEV_GET_LOCATION);
        EXPECT_EQ(readText(device, CFG_DeviceDriverVersion), expected.version);
        EXPECT_EQ(readText(device, CFG_DeviceLocation), L"");

        if (isUsb(card)) {
            EXPECT_THAT(readList<uint32_t>(device, CFG_DeviceSupportedEvents), ElementsAre(0, 1, 2));
            EXPECT_EQ(askForSize(device, CFG_DeviceBaseAddresses), ErrorPropNotSpted);
            EXPECT_EQ(askForSize(device, CFG_DeviceInterrupts), ErrorPropNotSpted);
        } else {
            EXPECT_THAT(readList<uint32_t>(device, CFG_DeviceSupportedEvents), ElementsAre(2));
            const uint8_t* const addresses =
                card.block.at(card.family.head.baseAddresses.offset, card.family.head.baseAddresses.size);
            EXPECT_EQ(readList<uint8_t>(device, CFG_DeviceBaseAddresses),
                      std::vector<uint8_t>(addresses, addresses + card.family.head.baseAddresses.size));
            EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceInterrupts), 11u);
        }
    });
}

TEST(Devices, LetProgramsChangeLittle)
{
    forEachProduct([](const Expected&, sim::Card& card) {
        const OpenDevice opened(card);
        ASSERT_EQ(opened.result, Success);
        DaqDevModule& device = *opened.get();

        for (const PropertyId id : {CFG_DeviceProductID, CFG_DeviceBoardVersion, CFG_DeviceDriverVersion,
                                    CFG_DeviceDllVersion, CFG_DeviceLocation}) {
            EXPECT_EQ(writeProperty(device, id, 1), ErrorPropReadOnly) << id;
        }
        const ErrorCode ofCards = isUsb(card) ? ErrorPropNotSpted : ErrorPropReadOnly;
        EXPECT_EQ(writeProperty(device, CFG_DeviceBaseAddresses, 1), ofCards);
        EXPECT_EQ(writeProperty(device, CFG_DeviceInterrupts, 1), ofCards);
        EXPECT_EQ(writeProperty(device, CFG_DeviceSupportedEvents, 1), ErrorPropNotSpted);

        const std::wstring description = L"Oven 3";
        uint32_t size = uint32_t((description.size() + 1) * sizeof(wchar_t));
        std::wstring buffer = description;
        EXPECT_EQ(device.PropAccess(CFG_Description, size, buffer.data(), 0), Success);
        EXPECT_EQ(readText(device, CFG_Description), description);
        EXPECT_EQ(device.PropAccess(CFG_Description, size, nullptr, 0), ErrorBufferIsNull);

        if (!kWithWritableBoardId.contains(card.product.id)) {
            EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 1), ErrorPropReadOnly);
        } else {
            EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 16), ErrorPropValueOutOfRange);
            EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, uint8_t(1)), ErrorBufferTooSmall);
            EXPECT_THAT(card.requests(IOCTL_DEV_SET_BOARDID), IsEmpty());
            EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 15), Success);
            EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), 15u);
            card.refuse(IOCTL_DEV_SET_BOARDID);
            EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 1), ErrorDeviceIoTimeOut);
        }
        if (!kLocatable.contains(card.product.id)) {
            EXPECT_EQ(writeProperty(device, CFG_DeviceLocateEnabled, 1), ErrorPropNotSpted);
        } else {
            EXPECT_EQ(writeProperty(device, CFG_DeviceLocateEnabled, 1), Success);
            EXPECT_EQ(card.requests(IOCTL_DEV_LOCATE_DEVICE).at(0).argument, 1u);
            EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceLocateEnabled), 0u);
        }
    });
}

TEST(Devices, HandOutTheirModules)
{
    forEachProduct([](const Expected& expected, sim::Card& card) {
        const OpenDevice device(card);
        ASSERT_EQ(device.result, Success);
        for (const ModuleType type :
             {DaqAny, DaqGroup, DaqDevice, DaqAi, DaqAo, DaqDio, DaqCounter, DaqCali, DaqFw}) {
            DaqModule* const untouched = device.get();
            DaqModule* module = untouched;
            EXPECT_EQ(device->GetModule(type, 1, module), ErrorFuncNotSpted);
            EXPECT_EQ(module, untouched);
            if (device->GetModule(type, 0, module) == Success) {
                EXPECT_TRUE(expected.modules & 1u << type) << type;
                EXPECT_EQ(module->getType(), type);
            } else {
                EXPECT_EQ(module, nullptr);
                EXPECT_FALSE(type != DaqAny && (expected.modules & 1u << type)) << type;
            }
        }
    });
}

TEST(Devices, OfOneModelHaveTheirOwnBoardIds)
{
    sim::Kernel kernel;
    kernel.plugIn(ProductQD679);
    kernel.plugIn(ProductKX679);
    const OpenDevice second(kernel.plugIn(ProductQD679_845)); // a QD-679 like the first
    EXPECT_EQ(readText(*second.get(), CFG_Description), L"QD-679,BID#1");
}

TEST(Devices, SignalTheirEvents)
{
    forEachProduct([](const Expected&, sim::Card& card) {
        const OpenDevice device(card);
        ASSERT_EQ(device.result, Success);
        HANDLE changed = nullptr;
        ASSERT_EQ(device->EventGetHandle(EvtPropertyChanged, changed), Success);
        HANDLE again = nullptr;
        device->EventGetHandle(EvtPropertyChanged, again);
        EXPECT_EQ(changed, again);
        EXPECT_FALSE(isSignalled(changed));
        card.signal(EvtPropertyChanged);
        EXPECT_TRUE(isSignalled(changed));

        EventStatus status = {};
        EXPECT_EQ(device->EventGetStatus(EvtPropertyChanged, status), Success);
        EXPECT_EQ(device->EventClearFlag(EvtPropertyChanged, status), Success);
        EXPECT_EQ(device->EventGetStatus(EvtBufferedAiDataReady, status), ErrorEventNotSpted);
        EXPECT_EQ(device->EventClearFlag(EvtBufferedAiDataReady, status), ErrorEventNotSpted);
        EXPECT_EQ(device->EventGetHandle(EvtBufferedAiDataReady, again), ErrorEventNotSpted);
        EXPECT_EQ(again, nullptr);

        HANDLE removed = nullptr;
        HANDLE back = nullptr;
        const ErrorCode ofUsb = isUsb(card) ? Success : ErrorEventNotSpted;
        EXPECT_EQ(device->EventGetHandle(EvtDeviceRemoved, removed), ofUsb);
        EXPECT_EQ(device->EventGetHandle(EvtDeviceReconnected, back), ofUsb);
        if (isUsb(card)) {
            card.unplug();
            EXPECT_TRUE(isSignalled(removed));
            EXPECT_FALSE(isSignalled(back));
            card.replug();
            EXPECT_TRUE(isSignalled(back));
        } else {
            EXPECT_EQ(device->OnDeviceStateChanged(1), ErrorFuncNotSpted); // cards stay
        }
    });
}

// But for the KX-693, which has nothing to reset and says so.
TEST(Devices, Reset)
{
    forEachProduct([](const Expected&, sim::Card& card) {
        if (card.family.driver != std::string("zelkx693")) {
            const OpenDevice device(card);
            EXPECT_EQ(device->Reset(1), Success);
        }
    });
}

} // namespace
