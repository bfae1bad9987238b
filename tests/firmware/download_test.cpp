// Downloads over the three links: their steps, and what happens when something comes between.
#include <filesystem>

#include "sim/machine_lock.h"
#include "tests/firmware/update.h"
#include "tests/support/fault_sweep.h"

using namespace std::chrono_literals;

namespace {

// Runs on the worker in each of its pauses and before each of its packets.
void atEachStep(Update& update, const std::function<void(uint32_t microseconds)>& action)
{
    update.kernel.onPause(action);
    for (const uint32_t request : {update.out(), update.in()}) {
        update.card.answer(request, [&update, action](const sim::Request& packet) {
            action(0);
            return update.flash.serve(packet);
        });
    }
}

// Keeps a download from its end, for many seconds, once so many commands have reached the flash.
class Stall {
public:
    Stall(Update& update, uint32_t commands)
        : m_update(update)
        , m_commands(commands)
    {
        update.kernel.onPause([this](uint32_t) {
            if (isDue()) {
                hangMailbox(true);
                std::this_thread::sleep_for(50ms);
            }
        });
        update.card.answer(update.in(), [this](const sim::Request& packet) {
            if (packet.get<uint16_t>(2) != 0xC001 || !isDue()) {
                return m_update.flash.serve(packet);
            }
            std::this_thread::sleep_for(1ms);
            packet.reply<uint8_t>(10, 1); // busy
            return 0;
        });
    }

    void await() const { m_reached.wait(false); }
    void end()
    {
        m_commands = UINT32_MAX;
        hangMailbox(false);
    }

private:
    bool isDue()
    {
        if (m_update.flash.contents().commands < m_commands) {
            return false;
        }
        m_reached = true;
        m_reached.notify_all();
        return true;
    }

    void hangMailbox(bool hangs)
    {
        sim::MachineLock lock;
        m_update.card.mailboxHangs = hangs;
    }

    Update& m_update;
    std::atomic<uint32_t> m_commands;
    std::atomic<bool> m_reached = false;
};

// Three blocks and a bit, on a card; more on the others.
Bytes imageFor(const Update& update)
{
    return imageOf(update.isUsb() ? 600 : 13000);
}

// How many commands a download takes.
uint32_t commandsOf(const Named& device)
{
    Update update(device.product);
    update.open().load(fileOf(device.name, imageFor(update)));
    EXPECT_EQ(update.download(), 100);
    return update.flash.contents().commands;
}

TEST(Downloads, GoStepByStep)
{
    const struct {
        Named device;
        size_t size;
        std::vector<int32_t> progress; // that shows while the worker waits or sends
        uint32_t milliseconds;         // of all pauses
    } cases[] = {
        {{ProductKX679, "KX-679"}, 4097, {0, 50}, 2 * 10},
        {{ProductKL236, "KL-236-BE"}, 4097, {0, 25}, 2},
        {{ProductKX621, "KX-621"}, 10000, {0, 20, 40}, 3 * 10},
        {{ProductNM527, "NM-527"}, 10000, {0, 20, 40}, 3 * 2},
        {{ProductKX416, "KX-416"}, 4096 + 257, {0, 25}, 2 * 10 + 16 + 2},
        {{ProductKX403H, "KX-403H"}, 4096, {0}, 10 + 16},
        {{ProductKX412H, "KX-412H-BE"}, 4096, {0}, 10},
        {{ProductRV862, "RV-862"}, 1000, {0, 80, 86, 93, 99}, 11 * 500 + 4 * 20 + 2000},
        {{ProductRV874, "RV-874"}, 1000, {0, 71, 78, 85, 92}, 9 * 500 + 4 * 20 + 2000},
        {{ProductRV896, "RV-896"}, 1000, {0, 7, 14, 21, 28, 35, 42, 50, 57, 64, 71, 78, 85, 92}, 6580},
        {{ProductRV302, "RV-302"},
         1000,
         {0, 6, 12, 18, 25, 31, 37, 43, 50, 56, 62, 68, 75, 81, 87, 93},
         2000},
        {{ProductRV339BE, "RV-339-BE"}, 1000, {0, 20, 40, 60, 80}, 2000},
        {{ProductKODA161, "KODA-161"}, 24, {0, 20, 40, 60}, 2000},
    };
    for (const auto& [device, size, progress, milliseconds] : cases) {
        SCOPED_TRACE(device.name);
        Update update(device.product);
        update.open().load(fileOf(device.name, imageOf(size)));
        std::vector<int32_t> seen;
        uint32_t paused = 0;
        atEachStep(update, [&](uint32_t microseconds) {
            paused += microseconds / 1000;
            if (seen.empty() || seen.back() != update.progress()) {
                seen.push_back(update.progress());
            }
        });
        EXPECT_EQ(update.download(), 100);
        EXPECT_EQ(seen, progress);
        EXPECT_EQ(paused, milliseconds);
    }
}

TEST(Downloads, EndWithThePacketThatTheModuleExpects)
{
    using Words = std::array<uint32_t, 5>; // head, address, length, sum, first data
    const Bytes image(500, 1);
    const std::pair<Named, Words> cases[] = {
        {{ProductRV862, "RV-862"}, {1, 0, 256, 500, 0x01010101}},
        {{ProductRV896, "RV-896"}, {1, 0x10000, 256, 500, 0x01010101}},
        {{ProductRV302, "RV-302"}, {0xC001F101, 256, 244, 500, 0x01010101}},
        {{ProductRV325, "RV-325-CE"}, {0xC0010103, 0, 0, 500, 0x01010101}},
        {{ProductKODA161, "KODA-161"}, {0xC0011101, 0, 0, 0, 0}},
    };
    for (const auto& [device, words] : cases) {
        Update update(device.product);
        update.open().load(fileOf(device.name, image));
        EXPECT_EQ(update.download(), 100);
        EXPECT_EQ(update.card.requests(update.in()).back().get<Words>(0), words) << device.name;
    }
}

TEST(Downloads, RepeatABlockTwiceThatACardRefuses)
{
    for (const auto& [product, name] :
         {Named{ProductKX634, "KX-634"}, {ProductHZ730, "HZ-730"}, {ProductKL236, "KL-236-BE"}}) {
        SCOPED_TRACE(name);
        Update update(product);
        const Bytes image = imageFor(update);
        update.open().load(fileOf(name, image));
        update.flash.garble(3);
        EXPECT_EQ(update.download(), -1001);
        EXPECT_TRUE(update.holds({}));
        update.flash.garble(2);
        EXPECT_EQ(update.download(), 100);
        EXPECT_TRUE(update.holds(image));
    }
}

TEST(Downloads, FailWhenAModuleFindsTheSumWrong)
{
    for (const auto& [product, name] : std::span(kEachLink).subspan(1)) {
        Update update(product);
        update.open().load(fileOf(name, imageFor(update)));
        update.flash.garble(1);
        EXPECT_EQ(update.download(), -1001) << name;
        EXPECT_FALSE(update.flash.contents().committed) << name;
    }
}

// Nor does a device get a mixture: what it has is the beginning of the file that was checked.
TEST(Downloads, CommitNothingOfAFileThatIsWrittenOver)
{
    for (const Named& device : kEachLink) {
        const uint32_t all = commandsOf(device);
        for (const uint32_t moment : {0u, all / 2, all - 1}) {
            for (const int32_t growth : {-1, 0, 1}) {
                SCOPED_TRACE(testing::Message() << device.name << " after " << moment << ", " << growth);
                Update update(device.product);
                const Bytes image = imageFor(update);
                update.open().load(fileOf(device.name, image));
                bool written = false;
                atEachStep(update, [&](uint32_t) {
                    if (update.flash.contents().commands >= moment && !std::exchange(written, true)) {
                        save(update.path(), fileOf(device.name, Bytes(image.size() + growth, 7)));
                    }
                });
                EXPECT_EQ(update.download(), -1001);
                const sim::Flash::Contents contents = update.flash.contents();
                EXPECT_FALSE(contents.committed);
                EXPECT_TRUE(
                    std::ranges::equal(contents.image, std::span(image).first(contents.image.size())));
            }
        }
    }
}

TEST(Downloads, GiveUpOnADeviceThatNeverAnswers)
{
    {
        Update update(ProductKX606A);
        update.card.mailboxHangs = true;
        uint32_t paused = 0;
        update.kernel.onPause([&](uint32_t microseconds) { paused += microseconds / 1000; });
        update.open().load(fileOf("KX-606-A", imageOf(1)));
        EXPECT_EQ(update.download(), -1001);
        EXPECT_EQ(paused, 3 * 5000 + 2 * 20u);
    }
    Update update(ProductRV343);
    uint32_t packets = 0;
    update.card.answer(update.in(), [&](const sim::Request& packet) {
        packets++;
        packet.reply<uint8_t>(10, 1); // busy
        update.card.forgetRequests();
        return 0;
    });
    update.open().load(fileOf("RV-343-CE", imageOf(1)));
    EXPECT_EQ(update.download(), -1001);
    EXPECT_EQ(packets, 1 + 100'000u);
}

TEST(Downloads, EndAtAnyMomentByAnAbortOrAClose)
{
    for (const Named& device : kEachLink) {
        const uint32_t all = commandsOf(device);
        for (const uint32_t moment : {1u, all / 2, all - 1, all}) {
            for (const bool closes : {false, true}) {
                SCOPED_TRACE(testing::Message() << device.name << " after " << moment << ", " << closes);
                Update update(device.product);
                if (moment == all && !update.isUsb()) {
                    continue; // a card has the image by then
                }
                const Bytes image = imageFor(update);
                update.open().load(fileOf(device.name, image));
                Stall stall(update, moment);
                EXPECT_EQ(update.overwrite(), Success);
                stall.await();
                if (closes) {
                    update.close();
                    update.open().load(fileOf(device.name, image));
                } else {
                    EXPECT_EQ(update.overwrite(FwAbort), Success);
                    EXPECT_EQ(update.progress(), -1);
                }
                EXPECT_FALSE(update.flash.contents().committed);
                stall.end();
                EXPECT_EQ(update.download(), 100);
                EXPECT_TRUE(update.holds(image));
            }
        }
    }
}

TEST(Downloads, WaitForTheBlockThatAnAbortLeftWithTheCard)
{
    Update update(ProductKL236);
    update.open().load(fileOf("KL-236-BE", imageOf(1)));
    update.card.mailbox.set(0, 0x21u);
    uint32_t pauses = 0;
    update.kernel.onPause([&](uint32_t) {
        if (++pauses == 1500) {
            EXPECT_EQ(update.flash.contents().commands, 0u);
            update.card.mailbox.set(0, 0xA0u);
        }
    });
    EXPECT_EQ(update.download(), 100);
    EXPECT_EQ(pauses, 1501u);
}

TEST(Downloads, KeepThePrivateRegionWaitingForThatBlockToo)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductKL236);
    const OpenDevice device(card);
    uint32_t pauses = 0;
    kernel.onPause([&](uint32_t) {
        if (++pauses == 5) {
            EXPECT_EQ(card.mailbox.get<uint32_t>(0), 0x21u);
            card.mailbox.set(0, 0xA0u);
        }
    });
    uint8_t data = 9;
    for (const auto access : {&DaqDevModule::WritePrivRgn, &DaqDevModule::ReadPrivRgn}) {
        pauses = 0;
        card.mailbox.set(0, 0x21u);
        EXPECT_EQ((device.operator->()->*access)(7, 1, &data), Success);
        EXPECT_EQ(pauses, 6u);

        card.mailbox.set(0, 0x21u); // and for longer than a caller does
        EXPECT_EQ((device.operator->()->*access)(7, 1, &data), ErrorDeviceIoTimeOut);
        EXPECT_EQ(card.mailbox.get<uint32_t>(0), 0x21u);
    }
}

TEST(Downloads, FailAtOnceWhenTheModuleIsUnplugged)
{
    for (const Named& device : std::span(kEachLink).subspan(1)) {
        const uint32_t all = commandsOf(device);
        for (const uint32_t moment : {1u, all - 1, all}) {
            SCOPED_TRACE(testing::Message() << device.name << " after " << moment);
            Update update(device.product);
            const Bytes image = imageFor(update);
            update.open().load(fileOf(device.name, image));
            uint32_t pausedSince = 0;
            atEachStep(update, [&](uint32_t microseconds) {
                if (update.flash.contents().commands == moment) {
                    update.card.unplug();
                    pausedSince += microseconds / 1000;
                }
            });
            EXPECT_EQ(update.download(), -1001);
            EXPECT_LE(pausedSince, moment == all ? 2020u : 500u); // the pause that had begun
            EXPECT_FALSE(update.flash.contents().committed);
        }
    }
}

TEST(Downloads, DoNotGoOnWithAModuleThatIsBack)
{
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(ProductRV862);
    const OpenDevice device(card);
    DaqFwModule& firmware = *device.module<DaqFwModule>();
    const Bytes image = imageOf(600);
    firmware.LoadFwFile(0, save(kernel.folder() + "/file", fileOf("RV-862", image)).c_str());
    bool replugged = false;
    kernel.onPause([&](uint32_t) {
        if (!std::exchange(replugged, true)) {
            card.unplug();
            device->OnDeviceStateChanged(1);
            card.replug();
            device->OnDeviceStateChanged(0);
        }
    });
    for (const auto& [end, commands] : {std::pair(-1001, 1u), std::pair(100, 1 + 11 + 3u)}) {
        EXPECT_EQ(firmware.Overwrite(0, FwNormal, nullptr), Success);
        EXPECT_EQ(waitForEnd([&] { return firmware.getOverwriteProgressing(0); }), end);
        EXPECT_EQ(card.module<sim::Flash>()->contents().commands, commands);
    }
}

TEST(Downloads, KeepTheModuleBusyButNotTheDevice)
{
    Update update(ProductRV862);
    const std::string file = fileOf("RV-862", imageOf(1));
    update.open().load(file);
    Stall stall(update, 1);
    update.overwrite();
    stall.await();
    EXPECT_EQ(update.overwrite(), ErrorFuncBusy);
    EXPECT_EQ(TFirmware_LoadFwFile(update.item, L""), ErrorFuncBusy);
    EXPECT_EQ(TFirmwareCtrl_setLanguageType(update.control, 1), ErrorFuncBusy);
    EXPECT_EQ(update.versionOnFile(), L"2.0.0.0");

    DeviceInformation device = {
        .DeviceNumber = update.card.number, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
    DaqCtrlBaseImpl* const inputs = TDaqCtrlBase_Create(CtrlInstantAi);
    EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(inputs, &device), Success);
    double volts = 0;
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &volts), Success);
    TDaqCtrlBase_Dispose(inputs);
    EXPECT_EQ(update.progress(), 0);
    update.overwrite(FwAbort);
}

TEST(Downloads, AreAbortedOnlyThroughTheirOwnItem)
{
    Update update(ProductKODA161);
    update.open().load(fileOf("KODA-161", imageOf(1)));
    auto* chassis = static_cast<FirmwareImpl*>(TArray_getItem(TFirmwareCtrl_getFirmwares(update.control), 1));
    Stall stall(update, 1);
    update.overwrite();
    stall.await();
    EXPECT_EQ(TFirmware_Overwrite(chassis, FwAbort, nullptr), Success);
    EXPECT_EQ(TFirmware_Overwrite(chassis, FwNormal, nullptr), ErrorFuncBusy);
    stall.end();
    EXPECT_EQ(update.end(), 100);
    EXPECT_EQ(TFirmware_getOverwriteProgressing(chassis), -1001);
}

TEST(Downloads, ReachAChassisFromOneOfItsModulesAtATime)
{
    sim::Kernel kernel;
    const std::string file = fileOf("KODA-571", imageOf(600));
    const std::wstring path = save(kernel.folder() + "/file", file);
    struct Module {
        explicit Module(sim::Card& card)
            : device(card)
            , firmware(*device.module<DaqFwModule>())
        {
        }
        int32_t end()
        {
            return waitForEnd([this] { return firmware.getOverwriteProgressing(1); });
        }

        OpenDevice device;
        DaqFwModule& firmware;
    };
    sim::Card& card = kernel.plugIn(ProductKODA161);
    Module first(card);
    Module second(kernel.plugIn(ProductKODA238));
    Module elsewhere(kernel.plugIn(ProductKODA161, 1));
    for (Module* each : {&first, &second, &elsewhere}) {
        each->firmware.LoadFwFile(1, path.c_str());
    }
    std::atomic<bool> held = true;
    kernel.onPause([&](uint32_t) { held.wait(true); });
    EXPECT_EQ(first.firmware.Overwrite(1, FwMandatory, nullptr), Success);
    EXPECT_EQ(second.firmware.Overwrite(1, FwMandatory, nullptr), ErrorFuncBusy);
    EXPECT_EQ(elsewhere.firmware.Overwrite(1, FwMandatory, nullptr), Success);
    held = false;
    held.notify_all();
    EXPECT_EQ(first.end(), 100);
    EXPECT_EQ(elsewhere.end(), 100);
    EXPECT_EQ(second.firmware.Overwrite(1, FwMandatory, nullptr), Success);
    EXPECT_EQ(second.end(), 100);
    EXPECT_TRUE(card.module<sim::ChassisFlash>()->contents().image == imageOf(600));
}

TEST(Downloads, ShareTheMailboxWithThePrivateRegion)
{
    for (const auto& [product, name] : {Named{ProductKL236, "KL-236-BE"}, {ProductKX403H, "KX-403H"}}) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        const OpenDevice device(card);
        DaqFwModule& firmware = *device.module<DaqFwModule>();
        const Bytes image = imageOf(50'000);
        firmware.LoadFwFile(0, save(kernel.folder() + "/file", fileOf(name, image)).c_str());
        EXPECT_EQ(firmware.Overwrite(0, FwNormal, nullptr), Success);
        const int32_t end = waitForEnd([&] {
            uint8_t data[] = {1, 2, 3};
            EXPECT_EQ(device->WritePrivRgn(7, sizeof data, data), Success);
            return firmware.getOverwriteProgressing(0);
        });
        EXPECT_EQ(end, 100);
        EXPECT_TRUE(card.module<sim::Flash>()->contents().image == image);
        EXPECT_EQ(card.module<sim::Flash>()->contents().commands, 13u) << "blocks were repeated";
        EXPECT_EQ(card.flash.begin()->second, (Bytes{7, 0, 0, 0, 1, 2, 3}));
    }
}

// One lost packet is made up for, unless it was to erase.
TEST(Downloads, AreDoneOnlyWithTheWholeImageWhateverFails)
{
    for (const auto& [product, name] : kEachLink) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        const PlugIn stays(card.family.driver);
        const Bytes image = imageOf(card.slot ? 40 : 600);
        const std::wstring path = save(kernel.folder() + "/file", fileOf(name, image));
        const sim::Flash& flash = *card.module<sim::Flash>();
        uint32_t failures = 0;
        MachineFault::sweep([&](MachineFault& fault) {
            card.replug(); // a flash that has been erased before would hide a lost erase
            fault.arm();
            const OpenDevice device(card);
            if (device.result != Success) {
                return;
            }
            DaqFwModule& firmware = *device.module<DaqFwModule>();
            const auto download = [&] {
                EXPECT_EQ(firmware.Overwrite(0, FwNormal, nullptr), Success);
                return waitForEnd([&] { return firmware.getOverwriteProgressing(0); });
            };
            EXPECT_EQ(firmware.LoadFwFile(0, path.c_str()), Success);
            if (download() != 100) {
                failures++;
                EXPECT_FALSE(flash.contents().committed) << name;
                EXPECT_EQ(download(), 100) << name << " after " << fault.description();
            }
            EXPECT_TRUE(flash.contents().image == image) << name;
        });
        EXPECT_EQ(failures, card.family.registerPages ? 0u : card.slot ? 1u : 11u) << name;
    }
}

} // namespace
