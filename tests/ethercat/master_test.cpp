// The C functions for the master and for slaves of any type.
#include <fcntl.h>

#include <fstream>
#include <regex>
#include <set>

#include "tests/ethercat/remote.h"

namespace {

using MasterAccess = Remote;

std::set<std::string> namesIn(const std::string& text, const char* pattern)
{
    std::set<std::string> names;
    const std::regex expression(pattern);
    for (std::sregex_iterator match(text.begin(), text.end(), expression); match != std::sregex_iterator();
         ++match) {
        names.insert((*match)[1]);
    }
    return names;
}

TEST(Library, ExportsItsHeaderAndTheFactoryAlone)
{
    std::ifstream header(LUMO_HEADER);
    std::set<std::string> declared =
        namesIn({std::istreambuf_iterator<char>(header), {}}, R"(\nLUMO_API \w+ (\w+)\()");
    declared.insert("ZelkDeviceObjectCreate");
    EXPECT_EQ(declared.size(), 238u);

    std::string symbols;
    FILE* const listing = popen("nm -D --defined-only '" LUMO_LIBRARY "'", "r");
    for (int character; (character = fgetc(listing)) != EOF;) {
        symbols += char(character);
    }
    ASSERT_EQ(pclose(listing), 0);
    EXPECT_EQ(namesIn(symbols, R"((\S+)\n)"), declared);
}

TEST_F(MasterAccess, StaysOpenUntilEachOpenIsClosed)
{
    void* handle = &handle;
    EXPECT_EQ(ECAT_Open(&handle), ERR_HANDLE_INVALID);
    EXPECT_EQ(handle, nullptr);

    hang(ProductLumo362);
    EXPECT_EQ(ECAT_Open(&handle), ERR_SUCCESS);
    EXPECT_EQ(_ECAT_Open(), intptr_t(handle));
    for (const int32_t status : {SLAVE_WORKING_STATUS_RUNNING, -1, -1}) {
        EXPECT_EQ(ECAT_Close(handle), ERR_SUCCESS);
        EXPECT_EQ(ECAT_GetSlaveWorkingStatus(handle, 1), status);
    }
}

TEST_F(MasterAccess, FindsAMasterThatComesLater)
{
    const Slave& slave = hang(ProductLumo362);
    m_master.setLoaded(false);
    void* handle = nullptr;
    EXPECT_EQ(LUMO3KIO_Open(&handle), ERR_HANDLE_INVALID);
    EXPECT_EQ(LUMO3KIO_Open(&handle), ERR_SUCCESS);
    EXPECT_EQ(handle, nullptr);
    EXPECT_EQ(LUMO3KIO_StartAutoRestart(handle), -1);
    EXPECT_EQ(LUMO300ECAT_Open(&handle, 0), -1);
    EXPECT_EQ(OpenSlave(slave).result, ErrorHandleNotValid);

    m_master.setLoaded(true);
    EXPECT_EQ(OpenSlave(slave).result, Success);
}

TEST_F(MasterAccess, OpensInAProcessWithoutStandardInput)
{
    hang(ProductLumo362);
    void* handle = nullptr;
    LUMO300ECAT_Open(&handle, 0); // the simulation opens its own files now
    ECAT_Close(handle);
    const int input = dup(STDIN_FILENO);
    close(STDIN_FILENO);
    EXPECT_EQ(LUMO300ECAT_Open(&handle, 0), ERR_SUCCESS);
    EXPECT_EQ(fcntl(STDIN_FILENO, F_GETFD), -1);
    dup2(input, STDIN_FILENO);
    close(input);
}

// With a Lumo-385 as slave 1, and more behind it.
class OpenMaster : public Remote {
protected:
    OpenMaster()
    {
        hang(ProductLumo334);
        hang(ProductBrix312);
        EXPECT_EQ(LUMO300ECAT_Open(&m_handle, 0), ERR_SUCCESS);
        m_master.takeRequests();
    }

    Slave& m_slave = hang(ProductLumo385);
    void* m_handle = nullptr;
};

TEST_F(OpenMaster, KeepsATableOfItsSlaves)
{
    ECAT_SLAVE_DEVICE_INFO records[3] = {};
    uint32_t size = 55;
    const auto list = [&] {
        return ECAT_GetSlaveArrayInfo(m_handle, reinterpret_cast<uint8_t*>(records), &size);
    };
    EXPECT_EQ(list(), ERR_INTERNAL_FAILED);
    EXPECT_EQ(m_master.takeRequests(), Requests());
    size = sizeof records;
    EXPECT_EQ(list(), ERR_SUCCESS);
    EXPECT_EQ(size, 3u);
    EXPECT_EQ(records[2].dwProductId, 0x60312u);
    size = sizeof *records;
    EXPECT_EQ(list(), ERR_SUCCESS);
    EXPECT_EQ(getSlaveIDx(3), 2) << "a short list forgets no slave";

    m_slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    LUMO300ECAT_Open(&m_handle, 0);
    EXPECT_THAT((std::array{getSlaveIDx(0), getSlaveIDx(1), getSlaveIDx(3)}),
                testing::ElementsAre(-1, -1, 1));
    uint32_t revision = 5;
    EXPECT_EQ(ECAT_GetSlaveEepromRevision(m_handle, 1, &revision), ErrorDeviceNotExist);
    EXPECT_EQ(LUMO300ECAT_GetRevision(m_handle, 1, &revision), ERR_SUCCESS);
    EXPECT_EQ(revision, 0u);

    m_slave.setStatus(SLAVE_WORKING_STATUS_RUNNING); // and nobody has refreshed the table
    char name[10];
    EXPECT_EQ(ECAT_GetSlaveProductName(m_handle, 1, name, sizeof name), ERR_SUCCESS);
    EXPECT_EQ(std::string(name, sizeof name), std::string("Lumo-385\0\0", 10));
}

TEST_F(OpenMaster, SendsARangeOfBits)
{
    const struct {
        uint32_t first, last;
        int32_t result;
        uint32_t bitsAfter;
        bool sent;
    } cases[] = {
        {15, 15, ERR_SUCCESS, 1, true},
        {7, 8, ERR_SUCCESS, 2, true},
        {16, 8, ERR_INTERNAL_FAILED, 0x80010, false},
        {0, 11896, ERR_INTERNAL_FAILED, 11896 << 16, false},
        {0, 11895, ERR_INTERNAL_FAILED, 0, true}, // beyond this slave's image
    };
    const Bytes ones(1487, 0xFF);
    for (const auto& each : cases) {
        uint32_t bits = each.last << 16 | each.first;
        EXPECT_EQ(ECAT_SetCyclicOutputProcessData(m_handle, 1, ones.data(), &bits), each.result) << each.last;
        EXPECT_EQ(bits, each.bitsAfter);
        EXPECT_EQ(m_master.takeRequests().size(), each.sent);
    }
    EXPECT_EQ(m_slave.outputImage(), (Bytes{0x80, 0x81}));
}

TEST_F(OpenMaster, TellsTheLengthThatWasMoved)
{
    Bytes data(1487, 0x5A);
    uint32_t length = 1487;
    EXPECT_EQ(ECAT_InitSlaveUpdateOutputData(m_handle, 1, data.data(), &length), ERR_INTERNAL_FAILED);
    EXPECT_EQ(length, 1487u);
    EXPECT_EQ(ECAT_GetSlaveUpdateInputData(m_handle, 2, data.data() + 2, &length), ERR_SUCCESS);
    EXPECT_EQ(length, 24u);
    EXPECT_EQ(ECAT_ReadODBlock(m_handle, 2, 0x8000, true, data.data(), &length), ERR_INTERNAL_FAILED);
    EXPECT_EQ(length, 0u);
    length = 2;
    EXPECT_EQ(ECAT_InitSlaveUpdateOutputData(m_handle, 1, data.data(), &length), ERR_SUCCESS);
    EXPECT_EQ(m_slave.outputImage(), (Bytes{0x5A, 0x5A}));

    Bytes registers(3, 0xEE);
    EXPECT_EQ(ECAT_GetEscRegister(m_handle, 1, 0x420, registers.data(), &length), ERR_SUCCESS);
    EXPECT_EQ(registers, (Bytes{0xE8, 0x03, 0xEE}));
    EXPECT_EQ(length, 268u);

    uint32_t mode = EEPROM_SYNCMODE_SYNC1;
    EXPECT_EQ(ECAT_WriteEepromIOSyncMode(m_handle, 1, &mode), ERR_SUCCESS);
    mode = 0;
    EXPECT_EQ(ECAT_ReadEepromIOSyncMode(m_handle, 1, &mode), ERR_SUCCESS);
    EXPECT_EQ(mode, 3u);
}

TEST_F(OpenMaster, TellsVersions)
{
    std::string text(64, '#');
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(text.data());
    uint32_t size = 4;
    EXPECT_EQ(ECAT_GetDllVersion(m_handle, bytes, &size), ERR_SUCCESS);
    EXPECT_EQ(text.substr(0, 5), "4, 1#");
    size = 64;
    ECAT_GetDllVersion(m_handle, bytes, &size);
    EXPECT_STREQ(text.c_str(), "4, 1, 7, 0");
    ECAT_GetDriverVersion(m_handle, bytes, &size);
    EXPECT_STREQ(text.c_str(), "4, 1, 9, 2");

    m_slave.setVersion(std::string(40, 'V'));
    EXPECT_EQ(LUMO300ECAT_GetFWVersion(m_handle, 1, bytes), ERR_SUCCESS);
    EXPECT_EQ(text.substr(0, 33), std::string(32, 'V') + '#');
}

TEST_F(OpenMaster, PrintsThreeOfItsFailures)
{
    uint8_t data[64] = {};
    uint32_t size = sizeof data;
    m_master.setLoaded(false);
    testing::internal::CaptureStdout();
    EXPECT_EQ(ECAT_WriteEeprom(m_handle, 1, data, size), ERR_INTERNAL_FAILED);
    EXPECT_EQ(ECAT_GetDriverVersion(m_handle, data, &size), ERR_INTERNAL_FAILED);
    EXPECT_EQ(ECAT_StartAutoRestart(m_handle), ERR_INTERNAL_FAILED);
    EXPECT_EQ(ECAT_ResetSystemConnection(m_handle), ERR_INTERNAL_FAILED);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "_ECAT_WriteEeprom Fail!\n"
                                                      "Trace Get_Driver_Ver. If DeviceIoControl failed!\r\n"
                                                      "_ECAT_StartAutoRestart  failed!\r\n");
}

TEST_F(OpenMaster, DownloadsFiles)
{
    const std::string path = m_kernel.folder() + "/image";
    char status = 0;
    EXPECT_EQ(LUMO300_WriteEeprom(m_handle, 1, path.c_str()), ERR_HANDLE_INVALID);
    EXPECT_EQ(LUMO300_WriteFirmwareFlash(m_handle, 1, 0, m_kernel.folder().c_str(), &status),
              ERR_INTERNAL_FAILED);
    EXPECT_EQ(m_master.takeRequests(), Requests());

    std::ofstream(path) << "Lumo-385                \x04\x03\x02\x01";
    EXPECT_EQ(LUMO300_WriteEeprom(m_handle, 1, path.c_str()), ERR_SUCCESS);
    uint32_t revision = 0;
    LUMO300ECAT_GetRevision(m_handle, 1, &revision);
    EXPECT_EQ(revision, 0x01020304u);
    EXPECT_EQ(LUMO300_WriteFirmwareFlash(m_handle, 2, 0, path.c_str(), &status), ERR_INTERNAL_FAILED);
    EXPECT_EQ(status, '4');

    const Bytes image = m_slave.eeprom();
    EXPECT_EQ(
        ECAT_WriteFirmwareFlash(m_handle, 1, 0, std::string(300, 'n').c_str(), &status, image.data(), 28),
        ERR_SUCCESS);
    EXPECT_EQ(m_master.lastFileName(), std::string(255, 'n'));
    EXPECT_EQ(m_slave.flash(), image);
}

TEST_F(OpenMaster, TranslatesResults)
{
    const std::pair<int32_t, ErrorCode> results[] = {
        {0, Success},
        {1, ErrorHandleNotValid},
        {2, ErrorUndefined},
        {3, WarningParamOutOfRange},
        {4, ErrorDataLenExceedLimit},
        {5, ErrorParamNotSpted},
        {6, ErrorPropValueNotSpted},
        {7, WarningPropValueOutOfRange},
        {-1, ErrorCode(-1)},
        {ErrorFuncNotSpted, ErrorFuncNotSpted},
    };
    for (const auto& [result, code] : results) {
        EXPECT_EQ(ChkRetValue(m_handle, 1, result), code) << result;
    }
    m_slave.setStatus(SLAVE_WORKING_STATUS_STOP);
    EXPECT_EQ(ChkRetValue(m_handle, 1, 2), ErrorDeviceCommunicationFailed);
    m_slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    EXPECT_EQ(ChkRetValue(m_handle, 1, 2), ErrorDeviceNotExist);
}

} // namespace
