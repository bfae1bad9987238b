// A simulated device whose firmware a program updates through the C functions, and files for it.
#ifndef UPDATE_H
#define UPDATE_H

#include <fstream>
#include <random>
#include <thread>

#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "sim/modules/flash.h"
#include "user/wide_text.h"
#include "zelkctrl.h"

using Bytes = std::vector<uint8_t>;

inline Bytes imageOf(size_t size)
{
    std::minstd_rand random(uint32_t(size) + 1);
    Bytes image(size);
    std::ranges::generate(image, [&] { return uint8_t(random() >> 8); });
    return image;
}

// Simulated devices run version 1.2.3.4.
inline std::string fileOf(std::string name, const Bytes& image, std::string version = "2.0.0.0")
{
    name.resize(32);
    version.resize(28);
    return "\xAA\xAA\x55\x55" + name + version + std::string(image.begin(), image.end());
}

inline std::wstring save(const std::string& path, const std::string& contents)
{
    std::ofstream(path, std::ios::binary) << contents;
    return toWide(path);
}

// The progress with which a download ends.
inline int32_t waitForEnd(const std::function<int32_t()>& progress)
{
    for (;;) {
        if (const int32_t now = progress(); now < 0 || now == 100) {
            return now;
        }
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
}

class Update {
public:
    explicit Update(uint32_t product, int32_t itemNumber = 0)
        : card(kernel.plugIn(product))
        , flash(itemNumber == 0 ? *card.module<sim::Flash>() : *card.module<sim::ChassisFlash>())
        , m_itemNumber(itemNumber)
    {
    }
    ~Update() { close(); }

    Update& open(AccessMode mode = ModeWrite)
    {
        DeviceInformation device = {
            .DeviceNumber = card.number, .DeviceMode = mode, .ModuleIndex = 0, .Description = {}};
        control = TDaqCtrlBase_Create(CtrlFirmware);
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        item = static_cast<FirmwareImpl*>(TArray_getItem(TFirmwareCtrl_getFirmwares(control), m_itemNumber));
        return *this;
    }

    void close()
    {
        if (control) {
            TDaqCtrlBase_Dispose(std::exchange(control, nullptr));
        }
    }

    std::string path() const { return kernel.folder() + "/firmware.bin"; }
    ErrorCode load(const std::string& file) { return TFirmware_LoadFwFile(item, save(path(), file).c_str()); }
    ErrorCode overwrite(FwAction action = FwNormal) { return TFirmware_Overwrite(item, action, nullptr); }
    int32_t progress() const { return TFirmware_getOverwriteProgressing(item); }
    std::wstring versionOnFile() const { return TFirmware_getVersionOnFile(item); }
    int32_t end() const
    {
        return waitForEnd([this] { return progress(); });
    }

    int32_t download(FwAction action = FwNormal)
    {
        EXPECT_EQ(overwrite(action), Success);
        return end();
    }

    bool isUsb() const { return card.family.registerPages == 0; }
    // The requests that carry packets to the device, and from it.
    uint32_t out() const { return card.slot ? IOCTL_DEV_DBG_USB_OUT : IOCTL_DEV_DOWNLOAD_FW; }
    uint32_t in() const { return card.slot ? IOCTL_DEV_DBG_USB_IN : IOCTL_DEV_DOWNLOAD_FW; }

    bool holds(const Bytes& image) const
    {
        const sim::Flash::Contents contents = flash.contents();
        return contents.image == image && contents.committed == isUsb();
    }

    sim::Kernel kernel;
    sim::Card& card;
    sim::Flash& flash;
    DaqCtrlBaseImpl* control = nullptr;
    FirmwareImpl* item = nullptr;

private:
    const int32_t m_itemNumber;
};

struct Named {
    uint32_t product;
    const char* name;
};

// A device for each link, and one in a chassis.
constexpr Named kEachLink[] = {{ProductKX634, "KX-634"},
                               {ProductRV862, "RV-862"},
                               {ProductRV302, "RV-302"},
                               {ProductKODA161, "KODA-161"}};

#endif
