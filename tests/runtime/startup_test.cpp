// Boot and hot-plug programs keep the device table in step with the machine.
#include <gmock/gmock.h>
#include <sqlite3.h>

#include "kvx_functions.h"
#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "tests/support/fake_driver/fake_driver.h"
#include "tests/support/faulty_files.h"
#include "tests/support/mock_modules.h"
#include "user/platform.h"

namespace {

using testing::ElementsAre;

constexpr uint32_t kCard = ProductKX679;
constexpr uint32_t kRemoteModule = 0x901; // behind an EtherCAT master

class StartUp : public testing::Test {
protected:
    static std::string field(int32_t number, const char* name)
    {
        char text[256] = {};
        uint32_t size = sizeof text;
        return QueryDeviceFieldADB(number, name, &size, text) == Success ? text : "";
    }

    // Whether the event has been signalled since the last look.
    static bool isSignalled(HANDLE event) { return WaitForMultipleObjects(1, &event, false, 0) == 0; }

    static void changeDatabase(const std::string& statement)
    {
        sqlite3* database = nullptr;
        sqlite3_open(zelPlatform.configDatabase, &database);
        EXPECT_EQ(sqlite3_exec(database, statement.c_str(), nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(database);
    }

    sim::Kernel m_kernel;
};

TEST_F(StartUp, EntersAndAnnouncesADevice)
{
    sim::Card& card = m_kernel.plugIn(kCard);
    FreeDeviceNumberDB(card.number);
    const HANDLE removed = DeviceCreatePnpEvent(0, kCard, card.number);
    const HANDLE arrived = DeviceCreatePnpEvent(1, kCard, card.number);
    EXPECT_EQ(KvxDeviceStartupInitialize(card.path.c_str()), Success);
    EXPECT_TRUE(isSignalled(arrived));
    EXPECT_EQ(field(card.number, DFN_ACTIVE), "1");
    EXPECT_EQ(field(card.number, DFN_DEVPATH), card.path);
    EXPECT_EQ(field(card.number, DFN_DESC), "KX-679,BID#0");
    EXPECT_EQ(field(card.number, DFN_TREEPATH), "/PCIe/Slot 0");

    KvxDeviceResetActiveFlag(card.path.c_str());
    EXPECT_EQ(field(card.number, DFN_ACTIVE), "0");
    EXPECT_FALSE(isSignalled(removed)) << "while it is there";
    card.unplug();
    EXPECT_TRUE(isSignalled(removed)) << "by its kernel driver";
    KvxDeviceResetActiveFlag(card.path.c_str());
    EXPECT_TRUE(isSignalled(removed));
    CloseHandle(removed);
    CloseHandle(arrived);
}

TEST_F(StartUp, KeepsWhatTheUserHasWritten)
{
    const struct {
        const char* stored;
        const char* given; // by the kernel driver
        const char* expected;
    } cases[] = {
        {"", "", "QX-1,BID#7"},
        {"", "Given", "Given"},
        {"Boiler,BID#2 left", "", "Boiler,BID#7 left"},
        {"Boiler,BID#2 left", "Given", "Boiler,BID#7 left"},
        {"试验台", "Given", "试验台"},
    };
    sim::Card& card = m_kernel.plugIn(kCard);
    for (const bool opens : {true, false}) {
        for (const auto& each : cases) {
            card.answer(IOCTL_DEV_GET_HWINFO, [&](const sim::Request& request) {
                auto& hardware = *reinterpret_cast<DEVICE_HWINFO_EX*>(request.argument);
                hardware.ProductId = kCard;
                hardware.BoardId = 7;
                strcpy(hardware.DriverName, opens ? "zelkx679" : "fakemissing");
                strcpy(hardware.DeviceName, "QX-1");
                strcpy(hardware.Description, each.given);
                return 0; // the number is that of the device node
            });
            UpdateDeviceFieldADB(card.number, DFN_DESC, each.stored);
            EXPECT_EQ(KvxDeviceStartupInitialize(card.path.c_str()), Success);
            const bool isOutOfReach = !opens && *each.given && *each.stored;
            EXPECT_EQ(field(card.number, DFN_DESC), isOutOfReach ? each.stored : each.expected);
        }
    }
}

// The number of a fused device or a remote module can be that of a node that comes later.
TEST_F(StartUp, LeavesADeviceWhoseNumberTheCardNeedsItsRow)
{
    const sim::Card& card = m_kernel.plugIn(kCard);
    FreeDeviceNumberDB(card.number);
    const int32_t fused = addDevice("zelkoda", "Boiler", ProductKODAFused);
    const int32_t child = addDevice("zelkoda", "Module", ProductKODA161);
    ASSERT_EQ(fused, card.number);
    UpdateDeviceFieldI32DB(fused, DFN_FUSIONID, child);
    UpdateDeviceFieldI32DB(child, DFN_FUSIONID, fused);
    EXPECT_EQ(KvxDeviceStartupInitialize(card.path.c_str()), Success);
    EXPECT_EQ(field(card.number, DFN_DESC), "KX-679,BID#0");
    EXPECT_EQ(field(card.number, DFN_FUSIONID), "");
    const int32_t moved = child + 1;
    EXPECT_EQ(field(moved, DFN_DESC), "Boiler");
    EXPECT_EQ(field(moved, DFN_FUSIONID), std::to_string(child));
    EXPECT_EQ(field(child, DFN_FUSIONID), std::to_string(moved));

    FreeDeviceNumberDB(card.number);
    EXPECT_EQ(addDevice("lumo300", "Tank", kRemoteModule), card.number);
    changeDatabase(
        "WITH RECURSIVE every(number) AS (VALUES(0) UNION ALL SELECT number + 1 FROM every LIMIT 4096)"
        "INSERT OR IGNORE INTO device_map(DeviceNumber) SELECT number FROM every");
    EXPECT_EQ(KvxDeviceStartupInitialize(card.path.c_str()), ErrorConfigDataLost);
    EXPECT_EQ(field(card.number, DFN_DESC), "Tank");
}

TEST_F(StartUp, RefusesWhatIsNoDevice)
{
    EXPECT_EQ(KvxDeviceStartupInitialize("/dev/daq77"), ErrorDeviceNotExist);
    EXPECT_EQ(KvxDeviceStartupInitialize("/dev/null"), ErrorDeviceUnrecognized);
    EXPECT_EQ(KvxDeviceStartupInitialize(nullptr), ErrorDeviceNotExist);

    sim::Card& card = m_kernel.plugIn(kCard);
    card.answer(IOCTL_DEV_GET_HWINFO, [](const sim::Request& request) {
        request.reply(0, 5000); // no device number
        return 0;
    });
    EXPECT_EQ(KvxDeviceStartupInitialize(card.path.c_str()), ErrorDeviceUnrecognized);
    EXPECT_EQ(field(card.number, DFN_DESC), "KX-679,BID#0");
}

TEST_F(StartUp, WritesStoredSettingsIntoARemoteModule)
{
    changeDatabase("REPLACE INTO prop_dev_0x901 VALUES(2, 17, 0, 4, '9'), (2, 21, 1, 8, '1.5'),"
                   "(2, 22, 0, 8, '2.5'), (3, 64, 1, 4, '3'), (65539, 64, 1, 4, '5')");
    FakeDevice device;
    testing::NiceMock<MockAi> inputs[2];
    device.modules = {{{DaqAi, 0}, &inputs[0]}, {{DaqAi, 1}, &inputs[1]}};
    device.set(CFG_DeviceLocation, L"Slave 4");
    const PlugInExport<FakeFactory> factory("fakenative", "fakeFactory");
    *factory = [&](int32_t number, AccessMode mode, void** made) {
        device.number = number;
        device.mode = mode;
        *made = static_cast<DaqDevModule*>(&device);
        return Success;
    };
    DEVICE_HWINFO identity = {};
    identity.ProductId = kRemoteModule;
    identity.BoardId = 6;
    identity.BusSlot = 4;
    strcpy(identity.DriverName, "fakenative");
    strcpy(identity.DeviceName, "Brix-362");
    const auto start = [&] { return KvxDeviceStartupExtECAT("/dev/daq254", &identity); };
    const auto written = [](const auto& module) {
        std::vector<PropertyId> ids;
        for (const PropertyWrite& write : module.writes()) {
            ids.push_back(write.id);
        }
        return ids;
    };

    EXPECT_EQ(KvxDeviceStartupExtECAT("/dev/daq254", nullptr), ErrorBufferIsNull);
    EXPECT_EQ(start(), ErrorDeviceUnrecognized);
    identity.DriverSpec = DRVSPEC_OV4;
    EXPECT_EQ(start(), Success);
    EXPECT_EQ(field(0, DFN_DESC), "Brix-362,BID#6");
    EXPECT_EQ(field(0, DFN_TREEPATH), "/EtherCAT/Slave 4");
    EXPECT_EQ(field(0, DFN_TERMBD), "9");
    EXPECT_THAT(written(device), ElementsAre(CFG_DeviceWaitingForReconnect, CFG_DeviceTerminalBoardType));
    EXPECT_EQ(device.writes()[1].value[0], 9);
    EXPECT_THAT(written(inputs[0]), ElementsAre(CFG_ScanChannelCount));
    EXPECT_EQ(inputs[1].writes()[0].value[0], 5);
    EXPECT_EQ(device.closes, 2);

    EXPECT_EQ(start(), ErrorFixNumberConflict);
    KvxDeviceResetActiveFlag("/dev/daq254");
    UpdateDeviceFieldADB(0, DFN_DESC, "Boiler,BID#6");
    EXPECT_EQ(start(), Success);
    EXPECT_EQ(field(0, DFN_DESC), "Boiler,BID#6");
    EXPECT_EQ(device.writes().size(), 4u);
}

TEST_F(StartUp, LosesNothingWhereverTheDiskFails)
{
    sim::Card& card = m_kernel.plugIn(kCard);
    UpdateDeviceFieldADB(card.number, DFN_DESC, "Bench");
    FaultyFiles files;
    bool hasFailed = true;
    for (int access = 1; hasFailed; access++) {
        CloseOrvelloConfigDB();
        files.failAt(access);
        KvxDeviceStartupInitialize(card.path.c_str());
        hasFailed = files.stop();
        CloseOrvelloConfigDB();
        ASSERT_EQ(field(card.number, DFN_DESC), "Bench") << access;
    }
}

TEST_F(StartUp, LeavesOthersAloneWhenARemoteModuleGetsNoRow)
{
    const int32_t other = addDevice("zelkx679", "Card", kCard);
    UpdateDeviceFieldI32DB(other, DFN_TERMBD, 2);
    changeDatabase("CREATE TRIGGER full BEFORE INSERT ON device_map BEGIN SELECT RAISE(FAIL, 'full'); END");
    DEVICE_HWINFO identity = {};
    identity.ProductId = kRemoteModule;
    identity.DriverSpec = DRVSPEC_OV4;
    EXPECT_EQ(KvxDeviceStartupExtECAT("/dev/daq254", &identity), ErrorConfigDataLost);
    EXPECT_EQ(field(other, DFN_TERMBD), "2");
}

TEST_F(StartUp, AdministersSimulatedAndAudioDevices)
{
    const int32_t simulated = addDevice("zelsimulator", "Demo", kCard);
    const int32_t other = addDevice("zelkx679", "Card", kCard);
    const int32_t audio = addDevice("zelsoundcard", "Audio", 2091);
    const int32_t fused = addDevice("zelkoda", "Fused", 2131);
    const auto activity = [&] {
        std::string flags;
        for (const int32_t number : {simulated, other, audio, fused}) {
            flags += field(number, DFN_ACTIVE);
        }
        return flags;
    };
    changeDatabase("INSERT INTO device_map(DeviceNumber, Active) VALUES(-1, 1)"); // by an older version
    KvxDeviceResetActiveFlag(nullptr);
    EXPECT_EQ(activity(), "0001");
    KvxSetSimulatorActiveFlag(true);
    EXPECT_EQ(activity(), "1001");
    EXPECT_EQ(KvxAudioDeviceStartupInitialize("/DEV/fake", 0, true), Success);
    EXPECT_EQ(activity(), "1011");
    EXPECT_EQ(KvxAudioDeviceStartupInitialize("/dev/other", 0, true), Success);
    EXPECT_EQ(KvxAudioDeviceStartupInitialize("/dev/other", 0, false), Success);

    EXPECT_EQ(KvxAddSimulator(kCard), ErrorFuncNotSpted);
    for (int32_t boardId = 1; boardId < 16; boardId++) {
        UpdateDeviceFieldI32DB(addDevice("zelsimulator", "Demo", kCard), DFN_BOARDID, boardId);
    }
    EXPECT_EQ(KvxAddSimulator(kCard), ErrorDriverCountExceedLimit);

    UpdateDeviceFieldI32DB(other, DFN_DRVSPEC, DRVSPEC_OV3);
    EXPECT_EQ(KvxDeviceResyncDeviceInfo(), Success);
    EXPECT_EQ(activity(), "111");
}

} // namespace
