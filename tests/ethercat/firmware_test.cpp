// Downloads to remote modules.
#include <fstream>

#include "tests/ethercat/remote.h"
#include "user/wide_text.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

constexpr uint32_t kRestart = IOCTL_VXECAT_START_AUTO_RESTART;

std::string firmwareFor(const Slave& slave)
{
    return slave.product.name + " code -1234567A123V2.10\0more code"s;
}

std::string eepromWith(uint32_t vendor, uint32_t code, uint32_t revision)
{
    const uint32_t words[8] = {0, 0, 0, 0, vendor, code, revision};
    return std::string(reinterpret_cast<const char*>(words), sizeof words);
}

std::wstring textOf(DaqFwModule& module, uint32_t (DaqFwModule::*getter)(int32_t, uint32_t, wchar_t*),
                    int32_t item)
{
    wchar_t text[256] = {};
    (module.*getter)(item, 255, text);
    return text;
}

class RemoteFirmware : public Remote {
protected:
    std::wstring fileWith(const std::string& content)
    {
        std::ofstream(m_path, std::ios::binary) << content;
        return toWide(m_path);
    }

    // The progress at its end.
    int32_t download(DaqFwModule& module, int32_t item, const std::string& content)
    {
        EXPECT_EQ(module.LoadFwFile(item, fileWith(content).c_str()), Success);
        EXPECT_EQ(module.Overwrite(item, FwNormal, nullptr), Success);
        waitUntil([&] { return uint32_t(module.getOverwriteProgressing(item)) >= 100; });
        return module.getOverwriteProgressing(item);
    }

    const std::string m_path = m_kernel.folder() + "/image";
};

TEST_F(RemoteFirmware, EveryItemOfEveryProductIsUpdated)
{
    const std::map<std::string, std::string> itemsOfType = {
        {"362", "E"},  {"369", "E"},  {"373", "E"},  {"373SO", "E"}, {"385", "E"},   {"385SO", "E"},
        {"322", "M"},  {"334", "M"},  {"334C", "M"}, {"334V", "M"},  {"341", "M"},   {"356", "M"},
        {"312", "MC"}, {"327", "MC"}, {"308", "ME"}, {"317", "ME"},  {"334H", "ME"}, {"391", "ME"}};
    const std::map<char, std::wstring> titles = {
        {'M', L" EtherCat MCU Firmware"}, {'E', L" EEPROM"}, {'C', L" Encoder MCU Firmware"}};
    for (const sim::ethercat::Product& product : sim::ethercat::products()) {
        SCOPED_TRACE(product.name);
        const Slave& slave = hang(product.id);
        const std::string& items = itemsOfType.at(product.name + 5);
        {
            const OpenSlave device(slave);
            DaqFwModule& module = *device.module<DaqFwModule>();
            ASSERT_EQ(module.getCount(), int32_t(items.size()));
            for (int32_t item = 0; item < module.getCount(); item++) {
                const char kind = items[size_t(item)];
                const std::string image = kind == 'E'
                                              ? eepromWith(sim::ethercat::kVendorId, product.code, 0xFFFF)
                                              : firmwareFor(slave);
                const std::wstring version = kind == 'E' ? L"ffff" : L"V2.10";
                const std::wstring ofEncoder = product.id == ProductLumo312 ? L"7" : L"Unknown";
                EXPECT_EQ(textOf(module, &DaqFwModule::getDescription, item),
                          toWide(product.name) + titles.at(kind));
                EXPECT_EQ(download(module, item, image), 100);
                EXPECT_EQ(kind == 'E' ? slave.eeprom() : slave.flash(), Bytes(image.begin(), image.end()));
                EXPECT_EQ(textOf(module, &DaqFwModule::getVersionOnFile, item),
                          kind == 'C' ? L"None" : version);
                EXPECT_EQ(textOf(module, &DaqFwModule::getVersionOnDevice, item),
                          kind == 'C' ? ofEncoder : version);
            }
        }
        const size_t firmwares = items.size() - size_t(std::ranges::count(items, 'E'));
        EXPECT_EQ(m_master.takeRequests()[kRestart], product.id == ProductLumo341 ? 0 : firmwares);
    }
    EXPECT_EQ(m_master.lastFileName(), m_path);
}

TEST_F(RemoteFirmware, TheProgressGrowsSecondBySecond)
{
    const Slave& slave = hang(ProductLumo322);
    const OpenSlave device(slave);
    DaqFwModule& module = *device.module<DaqFwModule>();
    std::vector<int32_t> seen;
    uint64_t waited = 0;
    m_kernel.onPause([&](uint32_t microseconds) {
        if (waited % 1'000'000 == 0) {
            seen.push_back(module.getOverwriteProgressing(0));
        }
        waited += microseconds;
    });
    EXPECT_EQ(download(module, 0, firmwareFor(slave)), 100);
    EXPECT_THAT(seen, ElementsAre(10, 13, 16, 19, 22, 25, 28, 31, 34, 37, 40, 43, 46, 49, 52));
    m_kernel.onPause(nullptr);

    const Control control(CtrlFirmware, slave);
    auto* const item = itemOf<FirmwareImpl>(TFirmwareCtrl_getFirmwares(control), 0);
    EXPECT_STREQ(TFirmware_getVersionOnDevice(item), L"V2.10");
    EXPECT_THAT(std::wstring(TFirmware_getNotice(item)),
                testing::StartsWith(L"During the download process, other"));
}

TEST_F(RemoteFirmware, NothingIsSentWithoutAFittingFile)
{
    const Slave& slave = hang(ProductLumo391);
    const OpenSlave device(slave);
    DaqFwModule& module = *device.module<DaqFwModule>();
    m_master.takeRequests();
    EXPECT_EQ(module.Overwrite(0, FwNormal, nullptr), ErrorFuncNotInited);
    EXPECT_EQ(module.Overwrite(0, FwMandatory, nullptr), ErrorFuncNotInited);
    EXPECT_EQ(module.Overwrite(1, FwNormal, nullptr), ErrorFuncNotInited);
    EXPECT_EQ(module.LoadFwFile(0, L"/no/such/file"), ErrorFileOpenFailed);
    EXPECT_EQ(textOf(module, &DaqFwModule::getVersionOnFile, 0), L"Unknown");
    EXPECT_EQ(module.getOverwriteProgressing(0), -1001);
    EXPECT_EQ(module.LoadFwFile(0, fileWith("").c_str()), ErrorNotCompatible);
    EXPECT_EQ(module.LoadFwFile(1, fileWith(std::string(27, 'x')).c_str()), ErrorNotCompatible);
    EXPECT_EQ(module.LoadFwFile(0, fileWith("-1234567A123" + std::string(99, 'D')).c_str()), Success);
    EXPECT_EQ(textOf(module, &DaqFwModule::getVersionOnFile, 0), std::wstring(63, L'D'));
    EXPECT_EQ(download(module, 1, eepromWith(2, 0x70391, 1)), -1004);
    EXPECT_EQ(download(module, 1, eepromWith(sim::ethercat::kVendorId, 0x70362, 1)), -1004);
    EXPECT_EQ(m_master.takeRequests(), Requests());

    const OpenSlave reader(slave, ModeRead);
    EXPECT_EQ(reader.module<DaqFwModule>()->Overwrite(0, FwMandatory, nullptr), ErrorPrivilegeNotHeld);
}

TEST_F(RemoteFirmware, AFailureTellsItsCause)
{
    Slave& slave = hang(ProductLumo391);
    const OpenSlave device(slave);
    DaqFwModule& module = *device.module<DaqFwModule>();
    const std::string eeprom = eepromWith(sim::ethercat::kVendorId, 0x70391, 1);
    EXPECT_EQ(download(module, 0, "for another module"), -1004);
    m_master.refuse(IOCTL_VXECAT_READ_OD_ENTRY);
    EXPECT_EQ(download(module, 0, firmwareFor(slave)), -1001);
    EXPECT_EQ(textOf(module, &DaqFwModule::getVersionOnDevice, 0), L"Unknown");
    slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    EXPECT_EQ(download(module, 0, firmwareFor(slave)), -1001);
    EXPECT_EQ(download(module, 1, eeprom), -1001);
    EXPECT_EQ(m_master.takeRequests()[kRestart], 3u);
    device->Refresh();
    EXPECT_EQ(download(module, 1, eeprom), -1);
}

TEST_F(RemoteFirmware, FailsWhenTheBusDoesNotComeBack)
{
    const Slave& slave = hang(ProductLumo327); // its encoder's version can't be asked for
    const OpenSlave device(slave);
    for (const uint32_t request : {uint32_t(IOCTL_VXECAT_RECOVER_FROM_FWDOWNLOAD), kRestart}) {
        m_master.refuse(request);
        EXPECT_EQ(download(*device.module<DaqFwModule>(), 1, firmwareFor(slave)), -1001);
        m_master.refuse(request, false);
    }
}

TEST_F(RemoteFirmware, TemperaturesStayRightWhenTheNewOneScalesThemFiner)
{
    auto& slave = hang<sim::ethercat::AnalogInputs>(ProductLumo341);
    slave.setVersion("D2.22");
    slave.setEntry(channelObject(0), 17, 0x420);
    slave.connect(0, sim::constant(23.5));
    const OpenSlave device(slave);
    const OpenSlave reader(slave, ModeRead);
    EXPECT_EQ(download(*device.module<DaqFwModule>(), 0, "Lumo-341 -1234567A123D2.23"), 100);
    for (const OpenSlave* const each : {&device, &reader}) {
        double degrees = 0;
        EXPECT_EQ(each->module<DaqAiModule>()->ReadSamples(0, 1, nullptr, &degrees), Success);
        EXPECT_EQ(degrees, 23.5);
    }
}

// A restart of the bus while it flashes could cost the module its firmware.
TEST_F(RemoteFirmware, AModuleThatHasItsImageRunsAgainBeforeAnAbortOrACloseRestartsTheBus)
{
    m_kernel.onPause([](uint32_t microseconds) { usleep(microseconds / 20); });
    for (const bool closes : {false, true}) {
        const Slave& slave = hang(ProductLumo334);
        std::optional<OpenSlave> device(std::in_place, slave);
        DaqFwModule& module = *device->module<DaqFwModule>();
        m_master.takeRequests();
        EXPECT_EQ(module.LoadFwFile(0, fileWith(firmwareFor(slave)).c_str()), Success);
        EXPECT_EQ(module.Overwrite(0, FwNormal, nullptr), Success);
        waitUntil([&] { return module.getOverwriteProgressing(0) != 0; });
        EXPECT_EQ(module.Overwrite(0, FwNormal, nullptr), ErrorFuncBusy);
        if (!closes) {
            EXPECT_EQ(module.Overwrite(0, FwAbort, nullptr), Success);
            EXPECT_EQ(module.getOverwriteProgressing(0), -1);
        }
        device.reset();
        Requests requests = m_master.takeRequests();
        EXPECT_EQ(requests[IOCTL_VXECAT_RECOVER_FROM_FWDOWNLOAD], 4u);
        EXPECT_EQ(requests[kRestart], 1u);
    }
}

TEST_F(RemoteFirmware, NothingElseDisturbsTheBusWhileAModuleGetsItsImage)
{
    m_kernel.onPause([](uint32_t microseconds) { usleep(microseconds / 20); });
    const Slave& slave = hang(ProductLumo334);
    const Slave& other = hang(ProductLumo341);
    const OpenSlave device(slave);
    const OpenSlave otherDevice(other);
    DaqFwModule& module = *device.module<DaqFwModule>();
    DaqFwModule& otherModule = *otherDevice.module<DaqFwModule>();
    EXPECT_EQ(module.LoadFwFile(0, fileWith(firmwareFor(slave)).c_str()), Success);
    EXPECT_EQ(module.Overwrite(0, FwNormal, nullptr), Success);
    const std::string path = m_path + "2";
    std::ofstream(path, std::ios::binary) << firmwareFor(other);
    EXPECT_EQ(otherModule.LoadFwFile(0, toWide(path).c_str()), Success);
    EXPECT_EQ(otherModule.Overwrite(0, FwNormal, nullptr), ErrorFuncBusy);
    EXPECT_EQ(otherDevice->Refresh(), ErrorFuncBusy);
    waitUntil([&] { return module.getOverwriteProgressing(0) == 100; });
    EXPECT_EQ(otherDevice->Refresh(), Success);
    EXPECT_EQ(otherModule.Overwrite(0, FwNormal, nullptr), Success);
}

TEST_F(RemoteFirmware, AnAbortDoesNotWaitForAModuleThatHasTakenNothing)
{
    Slave& slave = hang(ProductLumo334);
    const OpenSlave device(slave);
    DaqFwModule& module = *device.module<DaqFwModule>();
    EXPECT_EQ(module.LoadFwFile(0, fileWith(firmwareFor(slave)).c_str()), Success);
    slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    m_kernel.onPause(usleep); // it would be waited for 15 seconds
    EXPECT_EQ(module.Overwrite(0, FwNormal, nullptr), Success);
    waitUntil([&] { return m_master.takeRequests().contains(IOCTL_VXECAT_WRITE_FIRMWARE_FLASH); });
    EXPECT_EQ(module.Overwrite(0, FwAbort, nullptr), Success);
    EXPECT_EQ(module.getOverwriteProgressing(0), -1);
    EXPECT_EQ(m_master.takeRequests()[kRestart], 1u);
}

} // namespace
