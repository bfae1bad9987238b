// Devices open through their plug-ins and are shared; plug-ins stay loaded as long as they are needed.
#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <optional>
#include <thread>

#include "sim/kernel.h"
#include "tests/support/fake_driver/fake_driver.h"
#include "tests/support/fake_module.h"
#include "tests/support/faulty_files.h"
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_factory.h"
#include "xdev/xdev_manager.h"

namespace {

using testing::ElementsAre;

constexpr char kDriver[] = "fakenative";

bool isLoaded(const char* library)
{
    void* const handle = dlopen(library, RTLD_NOW | RTLD_NOLOAD);
    if (handle) {
        dlclose(handle);
    }
    return handle;
}

class OpenDevice : public testing::Test {
protected:
    OpenDevice()
    {
        m_factory.emplace(kDriver, "fakeFactory");
        **m_factory = [this](int32_t number, AccessMode mode, void** made) {
            auto* device = new Device;
            device->devices = &m_devices;
            device->number = number;
            device->mode = mode;
            m_devices++;
            *made = static_cast<DaqDevModule*>(device);
            return m_answer;
        };
    }

    static DaqDevModule* open(int32_t number, AccessMode mode)
    {
        DaqDevModule* device = nullptr;
        EXPECT_EQ(XDevManager::OpenDevice(number, mode, device), Success);
        return device;
    }

    static std::vector<uint32_t> resets(DaqDevModule* device) { return static_cast<Device*>(device)->resets; }

    // Gone when it is closed.
    struct Device final : FakeDevice {
        std::atomic<int>* devices;
        std::function<void()> whileClosing = [] {};

        void Close() override
        {
            whileClosing();
            --*devices;
            delete this;
        }
    };

    sim::Kernel m_kernel;
    std::optional<PlugInExport<FakeFactory>> m_factory;
    ErrorCode m_answer = Success;
    std::atomic<int> m_devices = 0; // open ones
};

TEST_F(OpenDevice, IsSharedByReadersAndByWriters)
{
    const int32_t number = addDevice(kDriver, "Fake");
    DaqDevModule* const reader = open(number, ModeRead);
    DaqDevModule* const writer = open(number, ModeWriteWithReset);
    EXPECT_NE(reader, writer);
    EXPECT_EQ(open(number, ModeWrite), writer);
    EXPECT_EQ(open(number, ModeWriteWithReset), writer);
    EXPECT_THAT(resets(writer), ElementsAre(1));
    EXPECT_THAT(resets(reader), ElementsAre());

    XDevManager::CloseDevice(reader);
    XDevManager::CloseDevice(writer);
    XDevManager::CloseDevice(writer);
    EXPECT_EQ(m_devices, 1);
    XDevManager::CloseDevice(writer);
    EXPECT_EQ(m_devices, 0);
    EXPECT_EQ(XDevManager::CloseDevice(writer), Success); // once too often
    EXPECT_EQ(XDevManager::CloseDevice(this), ErrorHandleNotValid);
}

// As a module does that has just got its firmware.
TEST_F(OpenDevice, ThatTakesLongToCloseHoldsUpNoneButItself)
{
    const int32_t slow = addDevice(kDriver, "Fake");
    const int32_t other = addDevice(kDriver, "Fake");
    DaqDevModule* const device = open(slow, ModeWrite);
    std::thread opensAgain;
    static_cast<Device*>(device)->whileClosing = [&] {
        opensAgain = std::thread([=] { XDevManager::CloseDevice(open(slow, ModeWrite)); });
        XDevManager::CloseDevice(open(other, ModeWrite));
        EXPECT_EQ(XDevManager::CloseDevice(device), Success);
        EXPECT_EQ(XDevManager::CloseDevice(nullptr), ErrorHandleNotValid);
        usleep(20'000);
        EXPECT_EQ(m_devices, 1);
    };
    XDevManager::CloseDevice(device);
    opensAgain.join();
    EXPECT_EQ(m_devices, 0);
}

TEST_F(OpenDevice, AnswersWhyItCannotOpen)
{
    const struct {
        const char* driver;
        ErrorCode expected;
    } cases[] = {
        {"fakemissing", ErrorDriverNotFound},
        {"../lib/libfakenative", ErrorDriverNotFound},
        {"fakeempty", ErrorDriverVerMismatch},
        {"", ErrorConfigDataLost},
    };
    DaqDevModule* device = nullptr;
    for (const auto& each : cases) {
        EXPECT_EQ(XDevManager::OpenDevice(addDevice(each.driver, "Fake"), ModeWrite, device), each.expected)
            << each.driver;
    }
    EXPECT_FALSE(isLoaded("libfakeempty.so"));
    EXPECT_EQ(XDevManager::OpenDevice(4000, ModeWrite, device), ErrorDeviceNotExist);

    const int32_t number = addDevice(kDriver, "Fake");
    const FakeFactory factory = **m_factory;
    **m_factory = [](int32_t, AccessMode, void**) { return ErrorDeviceIoTimeOut; };
    EXPECT_EQ(XDevManager::OpenDevice(number, ModeWrite, device), ErrorDeviceIoTimeOut);
    **m_factory = [](int32_t, AccessMode, void**) { return Success; };
    EXPECT_EQ(XDevManager::OpenDevice(number, ModeWrite, device), ErrorDeviceNotOpened);
    EXPECT_EQ(device, nullptr);
    **m_factory = factory;
    m_answer = WarningIntrNotAvailable;
    XDevManager::CloseDevice(open(number, ModeWrite));
    EXPECT_EQ(m_devices, 0);
}

TEST_F(OpenDevice, KeepsItsPlugInWhateverBecomesOfItsRow)
{
    const int32_t changed = addDevice(kDriver, "Fake");
    const int32_t deleted = addDevice(kDriver, "Fake");
    DaqDevModule* const devices[] = {open(changed, ModeWrite), open(deleted, ModeWrite)};
    UpdateDeviceFieldADB(changed, DFN_DRVNAME, "fakeempty");
    FreeDeviceNumberDB(deleted);
    m_factory.reset();
    for (DaqDevModule* device : devices) {
        XDevFactory::UnloadIdleDriver();
        EXPECT_TRUE(isLoaded("libfakenative.so"));
        XDevManager::CloseDevice(device);
    }
    EXPECT_EQ(m_devices, 0);
    XDevFactory::UnloadIdleDriver();
    EXPECT_FALSE(isLoaded("libfakenative.so"));
}

TEST_F(OpenDevice, IsFoundByItsDescription)
{
    const std::string longName = "试验台温度测量模块一号机柜第三层左侧备用通道组";
    const int32_t inactive = addDevice(kDriver, "Boiler");
    const int32_t broken = addDevice("fakemissing", "Boiler");
    const int32_t boiler = addDevice(kDriver, "Boiler");
    addDevice(kDriver, "Boiler");
    const int32_t longNamed = addDevice(kDriver, longName.c_str());
    UpdateDeviceFieldI32DB(inactive, DFN_ACTIVE, 0);

    const auto find = [](const wchar_t* description, int32_t& number, int32_t preferred = -1) {
        DaqDevModule* device = nullptr;
        const ErrorCode result = XDevManager::OpenDevice(description, preferred, ModeRead, device);
        number = device ? device->getNumber() : -1;
        XDevManager::CloseDevice(device);
        return result;
    };
    int32_t number;
    EXPECT_EQ(find(L"Boiler", number), Success);
    EXPECT_EQ(number, boiler);
    for (const auto& [preferred, expected] :
         {std::pair(boiler + 1, boiler + 1), {longNamed, boiler}, {inactive, boiler}}) {
        EXPECT_EQ(find(L"Boiler", number, preferred), Success);
        EXPECT_EQ(number, expected);
    }
    EXPECT_EQ(find(L"Boiler", number, broken), ErrorDriverNotFound);
    FaultyFiles files;
    bool hasFailed = true;
    for (int access = 1; hasFailed; access++) {
        CloseOrvelloConfigDB();
        files.failAt(access);
        const ErrorCode result = find(L"Boiler", number, boiler + 1);
        hasFailed = files.stop();
        EXPECT_EQ(number, result ? -1 : boiler + 1) << access;
    }
    EXPECT_EQ(find(L"试验台温度测量模块一号机柜第三层左侧备用通道组", number), Success);
    EXPECT_EQ(number, longNamed);
    EXPECT_EQ(find(L"boiler", number), ErrorDeviceNotExist);
    EXPECT_EQ(find(L"", number), ErrorDeviceNotExist);
    EXPECT_EQ(find(nullptr, number, longNamed), Success);
    EXPECT_EQ(number, longNamed);

    std::vector<int32_t> listed;
    for (const DeviceTreeNode& node : XDevEnumerator::EnumerateDevice()) {
        listed.push_back(node.DeviceNumber);
        EXPECT_THAT(node.ModuleIndexes, testing::Each(-1));
    }
    EXPECT_THAT(listed, ElementsAre(boiler, boiler + 1, longNamed));
    UpdateDeviceFieldADB(broken, DFN_DESC, "Broken");
    EXPECT_EQ(find(L"Broken", number), ErrorDriverNotFound);
}

TEST_F(OpenDevice, IsListedWithItsSuitableModules)
{
    FakeModule<DaqFwModule> modules[10];
    **m_factory = [&](int32_t, AccessMode, void** made) {
        static FakeDevice device;
        for (uint32_t i = 0; i < std::size(modules); i++) {
            device.modules[{DaqFw, i}] = &modules[i];
        }
        *made = static_cast<DaqDevModule*>(&device);
        return Success;
    };
    addDevice(kDriver, "Fake");
    const auto list = [&](ModuleType type, int first) {
        return XDevEnumerator::EnumerateDevice(type,
                                               [&](DaqModule& module) { return &module >= &modules[first]; });
    };
    ASSERT_EQ(list(DaqFw, 1).size(), 1u);
    EXPECT_THAT(list(DaqFw, 1)[0].ModuleIndexes, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
    EXPECT_THAT(list(DaqFw, 8)[0].ModuleIndexes, ElementsAre(8, 9, -1, -1, -1, -1, -1, -1));
    EXPECT_TRUE(list(DaqFw, 10).empty());
    EXPECT_TRUE(list(DaqAi, 0).empty());
}

// Idle plug-ins are unloaded while others open and close the same devices.
TEST(OpenDevices, AreSharedBetweenThreads)
{
    constexpr int kRounds = 50;
    sim::Kernel kernel;
    const int32_t number = kernel.plugIn(ProductKX679).number;
    std::atomic<bool> done = false;
    std::thread unloader([&] {
        while (!done) {
            XDevFactory::UnloadIdleDriver();
            std::this_thread::yield();
        }
    });
    std::vector<std::thread> programs;
    for (const AccessMode mode : {ModeRead, ModeRead, ModeWrite, ModeWriteWithReset}) {
        programs.emplace_back([=] {
            for (int i = 0; i < kRounds; i++) {
                DaqDevModule* device = nullptr;
                ASSERT_EQ(XDevManager::OpenDevice(number, mode, device), Success);
                EXPECT_EQ(device->getNumber(), number);
                EXPECT_EQ(XDevManager::CloseDevice(device), Success);
            }
        });
    }
    for (std::thread& program : programs) {
        program.join();
    }
    done = true;
    unloader.join();
    XDevFactory::UnloadIdleDriver();
    EXPECT_FALSE(isLoaded("libzelkx679.so"));
}

} // namespace
