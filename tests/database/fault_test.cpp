// The configuration database when its file is missing, damaged, locked, shared or on a bad disk.
#include <gmock/gmock.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <set>

#include "property_id.h"
#include "sim/kernel.h"
#include "tests/support/faulty_files.h"
#include "user/platform.h"
#include "user/wide_text.h"
#include "user/zelutil.h"

using testing::AnyOf;

namespace {

constexpr uint32_t kProduct = ProductKX679;

ErrorCode addDevice(int32_t& number)
{
    DEVICE_HWINFO_EX device = {};
    device.ProductId = kProduct;
    device.DriverSpec = DRVSPEC_OV4;
    strcpy(device.DriverName, "zelkx679");
    strcpy(device.DeviceName, "KX-679");
    return AllocDeviceNumberDB(device, "/dev/daq", &number);
}

ErrorCode readBoardId(int32_t device, int32_t& boardId)
{
    return QueryDeviceFieldI32DB(device, DFN_BOARDID, &boardId);
}

struct Walk {
    ErrorCode result;
    int rows = 0;
};

// The three enumerations.
std::array<Walk, 3> walkAll()
{
    std::array<Walk, 3> walks = {};
    walks[0].result = EnumSupportedProductDB(
        [](const char* const*, void* walk) {
            static_cast<Walk*>(walk)->rows++;
            return 0;
        },
        &walks[0]);
    walks[1].result = PropEnumerateDB(
        kProduct, DaqAi,
        [](uint32_t, uint32_t, int32_t, uint32_t, void*, void* walk) { static_cast<Walk*>(walk)->rows++; },
        &walks[1]);
    walks[2].result = EnumStrEnumerateDB(
        "ActiveSignal", ENUMSTR_TEXT, [](const char*, void* walk) { static_cast<Walk*>(walk)->rows++; },
        &walks[2]);
    return walks;
}

// Gives the product a value that can be written.
void storeRate(const char* text)
{
    sqlite3* database = nullptr;
    sqlite3_open(zelPlatform.configDatabase, &database);
    const std::string sql = "REPLACE INTO prop_dev_0x812 VALUES(3, " +
                            std::to_string(CFG_ConvertClockRatePerChannel) + ", 0, 8, '" + text + "')";
    EXPECT_EQ(sqlite3_exec(database, sql.c_str(), nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
}

ErrorCode writeRate(double rate)
{
    return PropWriteValueDB(kProduct, DaqAi, CFG_ConvertClockRatePerChannel, sizeof rate, &rate);
}

class DatabaseFaults : public testing::Test {
protected:
    ~DatabaseFaults() override { CloseOrvelloConfigDB(); }

    sim::Kernel m_kernel;
};

TEST_F(DatabaseFaults, HaveTheirCodes)
{
    const std::string file = zelPlatform.configDatabase;
    sqlite3* other = nullptr;
    const struct {
        const char* what;
        std::function<void()> happen;
    } cases[] = {
        {"locked",
         [&] {
             sqlite3_open(file.c_str(), &other);
             ASSERT_EQ(sqlite3_exec(other, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr), SQLITE_OK);
         }},
        {"damaged", [&] { std::ofstream(file) << std::string(5000, 'x'); }},
        {"missing", [&] { std::filesystem::remove(file); }},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        CloseOrvelloConfigDB();
        each.happen();
        int32_t number = 0;
        EXPECT_EQ(addDevice(number), ErrorConfigDataLost);
        EXPECT_EQ(number, -1);
        EXPECT_EQ(readBoardId(0, number), ErrorDeviceNotExist);
        EXPECT_EQ(UpdateDeviceFieldI32DB(0, DFN_BOARDID, 1), ErrorConfigDataLost);
        uint32_t size = 0;
        EXPECT_EQ(PropReadValueDB(kProduct, DaqAi, CFG_FeatureDataSize, &size, nullptr),
                  std::filesystem::exists(file) ? ErrorConfigDataLost : ErrorPropNotSpted);
        wchar_t text[64];
        EXPECT_EQ(EnumToString(L"ActiveSignal", RisingEdge, 64, text), ErrorParamNotSpted);
        uint32_t length = 64;
        EXPECT_EQ(PropValueToString(CFG_ChannelCount, sizeof size, &size, &length, text), ErrorPropNotSpted);
        for (const Walk& walk : walkAll()) {
            EXPECT_EQ(walk.result, std::filesystem::exists(file) ? ErrorConfigDataLost : Success);
        }
        sqlite3_close(std::exchange(other, nullptr));
    }
    EXPECT_FALSE(std::filesystem::exists(file));
}

// Wherever the disk fails, what was reported as done is done, and nothing else is.
TEST_F(DatabaseFaults, AreNeverReportedAsSuccess)
{
    FaultyFiles files;
    int32_t first;
    ASSERT_EQ(addDevice(first), Success);
    bool hasFailed = true;
    int access = 1;
    for (; hasFailed; access++) {
        SCOPED_TRACE(access);
        UpdateDeviceFieldI32DB(first, DFN_BOARDID, 0);
        CloseOrvelloConfigDB();
        files.failAt(access);
        const ErrorCode updated = UpdateDeviceFieldI32DB(first, DFN_BOARDID, 7);
        int32_t number;
        const ErrorCode added = addDevice(number);
        uint32_t dataSize = 0;
        uint32_t size = sizeof dataSize;
        const ErrorCode read = PropReadValueDB(kProduct, DaqAi, CFG_FeatureDataSize, &size, &dataSize);
        hasFailed = files.stop();

        CloseOrvelloConfigDB();
        int32_t boardId;
        EXPECT_EQ(readBoardId(first, boardId), Success);
        EXPECT_EQ(boardId, updated == Success ? 7 : 0);
        EXPECT_THAT(updated, AnyOf(Success, ErrorConfigDataLost));
        EXPECT_THAT(added, AnyOf(Success, ErrorConfigDataLost));
        EXPECT_EQ(readBoardId(1, boardId), added == Success ? Success : ErrorDeviceNotExist);
        EXPECT_EQ(number, added == Success ? 1 : -1);
        EXPECT_THAT(read, AnyOf(Success, ErrorConfigDataLost));
        EXPECT_EQ(dataSize, read == Success ? 4u : 0u);
        FreeDeviceNumberDB(1);
    }
    EXPECT_GT(access, 10);
}

TEST_F(DatabaseFaults, AreNotTakenForAbsentRows)
{
    const std::array<Walk, 3> whole = walkAll();
    FaultyFiles files;
    bool hasFailed = true;
    for (int access = 1; hasFailed; access++) {
        SCOPED_TRACE(access);
        storeRate("5");
        CloseOrvelloConfigDB();
        files.failAt(access);
        const ErrorCode written = writeRate(7);
        const std::array<Walk, 3> walks = walkAll();
        hasFailed = files.stop();

        CloseOrvelloConfigDB();
        double rate = 0;
        uint32_t size = sizeof rate;
        EXPECT_EQ(PropReadValueDB(kProduct, DaqAi, CFG_ConvertClockRatePerChannel, &size, &rate), Success);
        EXPECT_EQ(rate, written == Success ? 7 : 5);
        for (size_t i = 0; i < walks.size(); i++) {
            EXPECT_TRUE(walks[i].result == ErrorConfigDataLost || walks[i].rows >= whole[i].rows) << i;
        }
    }
}

// A control that guessed how long a sample is would play something else.
TEST_F(DatabaseFaults, AreNotTakenForAShorterSample)
{
    const DeviceInformation card = {m_kernel.plugIn(kProduct).number, ModeWrite, 0, L""};
    DaqCtrlBaseImpl* const output = TDaqCtrlBase_Create(CtrlBufferedAo);
    FaultyFiles files;
    bool hasFailed = true;
    for (int access = 1; hasFailed; access++) {
        files.failAt(access);
        TDaqCtrlBase_setSelectedDevice(output, &card);
        hasFailed = files.stop();
        uint16_t half = 0;
        EXPECT_TRUE(ZelFailed(TBufferedAoCtrl_SetData(output, sizeof half, 1, &half))) << access;
    }
    TDaqCtrlBase_Dispose(output);
}

// Else an output would stay in its former range.
TEST_F(DatabaseFaults, LeaveOutNoSettingOfAProfile)
{
    const DeviceInformation card = {m_kernel.plugIn(kProduct).number, ModeWrite, 0, L""};
    const std::string path = m_kernel.folder() + "/profile.xml";
    std::ofstream(path) << "<P><DaqAo><p ID=\"" << CFG_VrgTypeOfChannels
                        << "\"><Attribute>1</Attribute><Value>" << V_0To5 << "," << V_0To5
                        << "</Value></p></DaqAo></P>";
    DaqCtrlBaseImpl* const output = TDaqCtrlBase_Create(CtrlInstantAo);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(output, &card), Success);
    FaultyFiles files;
    bool hasFailed = true;
    for (int access = 1; hasFailed; access++) {
        CloseOrvelloConfigDB();
        files.failAt(access);
        const ErrorCode result = TDaqCtrlBase_LoadProfile(output, toWide(path).c_str());
        hasFailed = files.stop();
        EXPECT_EQ(result, hasFailed ? ErrorPropAllFailed : Success) << access;
    }
    TDaqCtrlBase_Dispose(output);
}

TEST_F(DatabaseFaults, WaitForAnotherWriterOfAValue)
{
    static sqlite3* other = nullptr;
    storeRate("5");
    sqlite3_open(zelPlatform.configDatabase, &other);
    ASSERT_EQ(sqlite3_exec(other, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr), SQLITE_OK);
    const auto pause =
        std::exchange(zelPlatform.pause, [](uint32_t) { sqlite3_close(std::exchange(other, nullptr)); });
    EXPECT_EQ(writeRate(7), Success);
    zelPlatform.pause = pause;
}

TEST_F(DatabaseFaults, DoNotComeFromWrongArguments)
{
    int32_t number = 0;
    ASSERT_EQ(addDevice(number), Success);
    EXPECT_EQ(QueryDeviceFieldI32DB(number, nullptr, &number), ErrorBufferIsNull);
    EXPECT_EQ(KvxDeviceGetLinkageInfo(0, -1, &number, nullptr, nullptr), ErrorDeviceNotExist);
}

TEST_F(DatabaseFaults, DoNotComeFromAnotherWriter)
{
    constexpr int kEach = 20;
    CloseOrvelloConfigDB(); // a connection doesn't survive a fork
    int results[2];
    ASSERT_EQ(pipe(results), 0);
    pid_t writers[3];
    for (pid_t& writer : writers) {
        writer = fork();
        if (writer == 0) {
            zelPlatform.pause = [](uint32_t time) { usleep(time); }; // for the other writers
            for (int i = 0; i < kEach; i++) {
                int32_t number = -1;
                addDevice(number);
                (void)!write(results[1], &number, sizeof number);
            }
            _exit(0);
        }
    }
    for (pid_t writer : writers) {
        waitpid(writer, nullptr, 0);
    }
    std::set<int32_t> numbers;
    for (int i = 0; i < kEach * int(std::size(writers)); i++) {
        int32_t number;
        ASSERT_EQ(read(results[0], &number, sizeof number), ssize_t(sizeof number));
        EXPECT_GE(number, 0);
        EXPECT_TRUE(numbers.insert(number).second) << number;
    }
    close(results[0]);
    close(results[1]);
}

} // namespace
