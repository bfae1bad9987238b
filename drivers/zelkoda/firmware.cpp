#include "drivers/zelkoda/firmware.h"

#include "drivers/common/firmware/flash_item.h"
#include "drivers/zelkoda/control_transfer.h"
#include "drivers/zelkoda/fused/fusion.h"

namespace {

// In the block
constexpr uint32_t kChassisIdAt = 0x0C;
constexpr uint32_t kBoardIdAt = 0x10;

constexpr uint32_t kFlashUnit = 1;
constexpr uint8_t kChassisFlash = 0xF0 | kFlashUnit; // the chassis answers as slot 15
constexpr uint8_t kRead = 1;

constexpr Translated kNotice = {L"The {name}'s firmware will be loaded after cold reset!"};

constexpr PolledLinkSpec flashLink(uint8_t command, uint8_t target, uint32_t sectors, uint32_t blockSize)
{
    return {
        .outRequest = IOCTL_DEV_DBG_USB_OUT,
        .inRequest = IOCTL_DEV_DBG_USB_IN,
        .eraseCommand = command,
        .writeCommand = command,
        .statusCommand = kRead,
        .target = target,
        .sectors = sectors,
        .blockSize = blockSize,
        .closingSteps = 2,
    };
}

constexpr FwSpec kModules = {
    .models =
        {
            {ProductKODA161, L"KODA-161"},
            {ProductKODA173, L"KODA-173"},
            {ProductKODA185, L"KODA-185D"},
            {ProductKODA214, L"KODA-214"},
            {ProductKODA226, L"KODA-226"},
            {ProductKODA238, L"KODA-238"},
            {ProductKODA249, L"KODA-249"},
            {ProductKODA253, L"KODA-253"},
            {ProductKODA268, L"KODA-268"},
        },
    .englishOnly = true,
    .description = {L"{name} module FPGA code"},
    .notice = kNotice,
    .link = flashLink(8, kFlashUnit, 1, 16),
};

constexpr FwModel kEightSlots = {0x6270000, L"KODA-582", L"KODA-582 8-slot"};
constexpr FwModel kFourSlots = {0x7230000, L"KODA-593", L"KODA-593 4-slot"};
constexpr FwModel kOtherChassis = {0, L"KODA-571", L"KODA-571 4-slot"};

constexpr uint32_t kSectorsOfEightSlots = 20;

constexpr FwSpec kChassis = {
    .models = {},
    .description = {L"{title} USB chassis FPGA code"},
    .notice = kNotice,
    .link = flashLink(0x44, kChassisFlash, 11, 256),
};

class ModuleFpga final : public FlashItem {
public:
    using FlashItem::FlashItem;

private:
    // The module may have come back in another slot since it was opened.
    std::unique_ptr<FwLink> openLink(const FwDownload& download) const override
    {
        PolledLinkSpec link = std::get<PolledLinkSpec>(m_spec.link);
        link.target = ControlTransfer::targetOf(slotOf(m_kernel), kFlashUnit);
        return std::make_unique<PolledLink>(link, m_kernel, download.worker);
    }
};

// The module may also have come back in another chassis, which must not get the firmware of the first one.
class ChassisFpga final : public FlashItem {
public:
    explicit ChassisFpga(DeviceModule& device)
        : FlashItem(device, kChassis, kOtherChassis)
    {
    }

private:
    static constexpr uint32_t kUnread = 0xFFFFFFFF;

    // Each module of a chassis reaches its flash.
    ErrorCode begin() override
    {
        m_own = 1ull << uint32_t(KodaFused::chassisOf(m_kernel.read<int32_t>(kBoardIdAt))) % 64;
        return written.fetch_or(m_own) & m_own ? ErrorFuncBusy : Success;
    }
    void end() override { written &= ~m_own; }

    const FwModel& model() const override
    {
        const uint32_t id = m_kernel.read<uint32_t>(kChassisIdAt);
        return id == kEightSlots.product  ? kEightSlots
               : id == kFourSlots.product ? kFourSlots
                                          : kOtherChassis;
    }

    // Asked for when it is needed, until the chassis has answered.
    uint32_t version() override
    {
        if (const FwModel* const present = &model(); m_asked.exchange(present) != present) {
            m_reported = kUnread;
        }
        constexpr uint16_t kVersionRegister = 1;
        ControlTransfer transfer = {.request = kRead, .target = kChassisFlash, .address = kVersionRegister};
        if (m_reported == kUnread && m_kernel.request(IOCTL_DEV_DBG_USB_IN, &transfer)) {
            m_reported = transfer.data[2];
        }
        return m_reported;
    }

    std::unique_ptr<FwLink> openLink(const FwDownload& download) const override
    {
        PolledLinkSpec link = std::get<PolledLinkSpec>(m_spec.link);
        if (&model() == &kEightSlots) {
            link.sectors = kSectorsOfEightSlots;
        }
        return std::make_unique<PolledLink>(link, m_kernel, download.worker);
    }

    static inline std::atomic<uint64_t> written; // the chassis that have a download now, a bit for each

    uint64_t m_own = 0; // the bit of this one
    std::atomic<const FwModel*> m_asked = nullptr;
    std::atomic<uint32_t> m_reported = kUnread;
};

} // namespace

KodaFirmware::KodaFirmware(DeviceModule& device)
    : FwModule(device, kModules.englishOnly)
{
    add(std::make_unique<ModuleFpga>(device, kModules, modelOf(kModules)));
    add(std::make_unique<ChassisFpga>(device));
}
