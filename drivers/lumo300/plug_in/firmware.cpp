// The master does the writing, in one request that takes as long as it takes. What is left here is to tell
// the versions, to check the file, and to wait while the slave comes back.
#include "drivers/lumo300/plug_in/firmware.h"

#include <vector>

#include "drivers/lumo300/master/slave_functions.h"
#include "drivers/lumo300/plug_in/remote_module.h"
#include "user/platform.h"
#include "user/wide_text.h"

namespace lumo {

namespace {

using Bytes = std::vector<uint8_t>;

constexpr int32_t kFwWrongFile = -1004; // a progress: the file is not for this module
constexpr uint32_t kStep = 1000;        // milliseconds of each wait

constexpr wchar_t kNone[] = L"None";
constexpr wchar_t kUnknown[] = L"Unknown";

bool readWhole(const FwFile& file, Bytes& image)
{
    if (!file.isOpen() || file.size() > INT32_MAX) {
        return false;
    }
    try {
        image.resize(size_t(file.size()));
    } catch (const std::bad_alloc&) {
        return false;
    }
    return file.read(0, image.data(), image.size());
}

std::wstring hexadecimal(uint32_t number)
{
    wchar_t text[16];
    swprintf(text, std::size(text), L"%x", number);
    return text;
}

// ---------------------------------------------------------------------------------------------
// What all items share

class RemoteItem : public FwItem {
public:
    RemoteItem(const Slave& slave, const wchar_t* title)
        : m_slave(slave)
    {
        char name[sizeof ECAT_SLAVE_DEVICE_INFO::szProductName] = {};
        ECAT_GetSlaveProductName(m_slave.handle, m_slave.id, name, sizeof name);
        m_description = toWide(fieldText(name)) + L' ' + title;
    }

    std::wstring description(int32_t) const override { return m_description; }

    ErrorCode begin() override { return RemoteDevice::flashes.exchange(true) ? ErrorFuncBusy : Success; }
    void end() override { RemoteDevice::flashes = false; }

    std::wstring versionOnDevice() override
    {
        std::wstring version;
        return askForVersion(version) == ERR_SUCCESS ? version : kUnknown;
    }

    FwCheck check(const FwFile& file) override
    {
        Bytes image;
        if (!readWhole(file, image)) {
            return {.answer = ErrorFileOpenFailed, .version = kUnknown};
        }
        if (image.size() < smallestImage()) {
            return {.answer = ErrorNotCompatible, .version = kUnknown};
        }
        return {Success, kFwReady, FwFileState::Wanted, versionIn(image)};
    }

    int32_t transfer(const FwDownload& download) override
    {
        Bytes image;
        if (!readWhole(download.file, image)) {
            return kFwFailed;
        }
        const int32_t end = write(image, download);
        return download.worker.stopping() ? kFwAborted : end;
    }

protected:
    // `ErrorFuncNotSpted` of a module that can't be asked.
    virtual Result askForVersion(std::wstring& version) const = 0;
    virtual size_t smallestImage() const { return 1; }
    virtual std::wstring versionIn(const Bytes& image) const = 0;
    virtual int32_t write(const Bytes& image, const FwDownload& download) = 0;

    const Slave& m_slave;

private:
    std::wstring m_description;
};

// ---------------------------------------------------------------------------------------------
// The firmware of the module's microcontroller

class McuItem : public RemoteItem {
public:
    using RemoteItem::RemoteItem;

    std::wstring notice(int32_t) const override
    {
        return L"During the download process, other devices under the same EtherCAT adapter may be affected. "
               L"Once done it's recommended to reconnect the Ethernet cable in case the device communication "
               L"can't be restored.";
    }

private:
    Result askForVersion(std::wstring& version) const override
    {
        std::string text;
        const Result result = readFirmwareVersion(m_slave.handle, m_slave.id, text);
        version = toWide(text);
        return result;
    }

    // A version begins with V or D, as in "-1234567A123V1.05", and ends with a zero.
    std::wstring versionIn(const Bytes& image) const override
    {
        constexpr size_t kHyphenBefore = 12;
        constexpr size_t kLetterBefore = 4;
        constexpr size_t kLongest = 63;
        for (size_t at = kHyphenBefore; at < image.size(); at++) {
            if ((image[at] == 'V' || image[at] == 'D') && image[at - kLetterBefore] == 'A' &&
                image[at - kHyphenBefore] == '-') {
                const auto text = std::span(image).subspan(at, std::min(kLongest, image.size() - at));
                return std::wstring(text.begin(), std::ranges::find(text, 0));
            }
        }
        return kNone;
    }

    // The restart hits all slaves of the master, so it is asked for here alone, once, whatever became of the
    // request.
    int32_t write(const Bytes& image, const FwDownload& download) override
    {
        constexpr char kWrongFile = '4';
        char status = 0;
        const bool sent =
            LUMO3KIO_WriteFirmwareFlash(m_slave.handle, m_slave.id, 0, toUtf8(download.path).c_str(), &status,
                                        image.data(), uint32_t(image.size())) == ERR_SUCCESS;
        RemoteDevice::outdateAllCopies();
        const bool running = waitForSlave(sent, download);
        bool done = false;
        if (sent) {
            std::wstring version;
            const Result result = askForVersion(version);
            done = result == ERR_SUCCESS || (result == ErrorFuncNotSpted && running);
        } else {
            download.worker.pause(kStep);
        }
        const bool restarted =
            m_slave.module.has(kNeedsNoRestart) || LUMO300_StartAutoRestart(m_slave.handle) == ERR_SUCCESS;
        RemoteDevice::outdateAllCopies(); // who has asked meanwhile may have heard the old firmware
        download.worker.pause(kStep);
        if (done && restarted) {
            return kFwDone;
        }
        return status == kWrongFile ? kFwWrongFile : kFwFailed;
    }

    // A slave takes its time to flash an image, and some more to start. A restart would disturb that, so a
    // stop ends the waiting only when the slave has not taken the image. Whether it runs again.
    bool waitForSlave(bool sent, const FwDownload& download) const
    {
        constexpr int32_t kPercentWhenSent = 10;
        constexpr int32_t kPercentPerStep = 3;
        constexpr int kFlashingSteps = 10;
        constexpr int kMostStartingSteps = 15;

        const int flashingSteps = sent ? kFlashingSteps : 0;
        download.progress = sent ? kPercentWhenSent : kFwReady;
        for (int step = 0; step < flashingSteps + kMostStartingSteps; step++) {
            if (sent) {
                zelPlatform.pause(kStep * 1000);
            } else if (!download.worker.pause(kStep)) {
                break;
            }
            download.progress += kPercentPerStep;
            if (step >= flashingSteps &&
                LUMO300_RecoverFromFwDownload(m_slave.handle, m_slave.id) == SLAVE_WORKING_STATUS_RUNNING) {
                return true;
            }
        }
        return false;
    }
};

// Firmware of the counters' own microcontroller goes the same way: the module knows it by the image.
class EncoderItem final : public McuItem {
public:
    using McuItem::McuItem;

private:
    Result askForVersion(std::wstring& version) const override
    {
        uint8_t number = 0;
        const Result result = getEncoderVersion(m_slave, &number);
        version = std::to_wstring(number);
        return result;
    }

    std::wstring versionIn(const Bytes&) const override { return kNone; }
};

// ---------------------------------------------------------------------------------------------
// The EEPROM of the slave controller

class EepromItem final : public RemoteItem {
public:
    using RemoteItem::RemoteItem;

    std::wstring notice(int32_t) const override
    {
        return L"After the process is complete, it's recommended to reconnect the Ethernet cable to "
               L"apply the settings of the new EEPROM.";
    }

private:
    // Two 16-bit words each, by the index of the first.
    enum Field { kVendorId = 0x8, kProductCode = 0xA, kRevision = 0xC, kEnd = 0xE };

    static uint32_t fieldOf(const Bytes& image, Field field)
    {
        uint32_t value;
        memcpy(&value, &image[field * sizeof(uint16_t)], sizeof value);
        return value;
    }

    Result askForVersion(std::wstring& version) const override
    {
        uint32_t revision = 0;
        const Result result = ECAT_GetSlaveEepromRevision(m_slave.handle, m_slave.id, &revision);
        version = hexadecimal(revision);
        return result;
    }

    size_t smallestImage() const override { return kEnd * sizeof(uint16_t); }
    std::wstring versionIn(const Bytes& image) const override
    {
        return hexadecimal(fieldOf(image, kRevision));
    }

    int32_t write(const Bytes& image, const FwDownload& download) override
    {
        const auto record = findSlave(m_slave.handle, m_slave.id);
        if (!record) {
            return kFwAborted;
        }
        if (fieldOf(image, kVendorId) != record->dwManufacture ||
            fieldOf(image, kProductCode) != record->dwProductId) {
            return kFwWrongFile;
        }
        download.report(10);
        const bool written = writeEeprom(m_slave.handle, m_slave.id, image) == ERR_SUCCESS;
        download.report(60);
        download.worker.pause(kStep);
        if (written) {
            download.worker.pause(kStep);
            download.report(90);
        }
        download.worker.pause(kStep);
        return written ? kFwDone : kFwFailed;
    }
};

template <class Item>
void addIfOffered(FwFrame& module, const Slave& slave, Download download, const wchar_t* title)
{
    if (slave.module.downloads & download) {
        module.add(std::make_unique<Item>(slave, title));
    }
}

} // namespace

void addFirmware(FwFrame& module, const Slave& slave)
{
    addIfOffered<McuItem>(module, slave, kMcuFirmware, L"EtherCat MCU Firmware");
    addIfOffered<EepromItem>(module, slave, kEepromImage, L"EEPROM");
    addIfOffered<EncoderItem>(module, slave, kEncoderFirmware, L"Encoder MCU Firmware");
}

} // namespace lumo
