// Firmware for a USB module goes there in packets: sectors are erased, blocks written, and a last packet asks
// whether the sum of the image is right. Only then the module takes it.
//
// A packet is a transaction by itself, so the links go without the device's lock and keep no caller waiting.
#ifndef USB_LINKS_H
#define USB_LINKS_H

#include <optional>

#include "drivers/common/device/kern_stub.h"
#include "drivers/common/device/x_thread.h"
#include "drivers/common/firmware/fw_link.h"
#include "linux/ioctls.h"

struct FwPacket {
    uint8_t command = 0;
    uint8_t target = 0;
    uint16_t port = 0;
    uint32_t address = 0;
    uint16_t length = 0;
    uint8_t busy = 0;     // in an answer
    uint8_t accepted = 0; // in the last answer
    uint32_t sum = 0;
    uint8_t data[496] = {};
};

static_assert(sizeof(FwPacket) == 512);

// What both links do.
class UsbLink : public FwLink {
public:
    UsbLink(const DaqKernStub& kernel, const XThread& worker);

protected:
    // The module's answer; none when the request has failed.
    std::optional<FwPacket> send(uint32_t request, FwPacket packet);
    // Sends `head` with the block in it, and keeps the packet.
    bool sendBlock(uint32_t request, const FwPacket& head, const FwBlock& block);
    bool pause(uint32_t milliseconds) const; // false when there is no use in going on

    FwPacket m_lastBlock;

private:
    const DaqKernStub& m_kernel;
    const XThread& m_worker;
    bool m_gone = false;
};

// For modules that do not tell when they are ready: they are given the time that they need.
struct PacedLinkSpec {
    uint32_t address = 0; // of the image in the flash
    uint32_t sectors;
    bool erasesShown = false;
    uint32_t closingSteps = 0;
};

class PacedLink final : public UsbLink {
public:
    PacedLink(const PacedLinkSpec& spec, const DaqKernStub& kernel, const XThread& worker);

    FwSteps steps() const override;
    bool erase(uint32_t sector) override;
    bool write(const FwBlock& block) override;
    bool settle() override;
    bool finish() override;

private:
    const PacedLinkSpec m_spec;
};

// What the last packet repeats of the last block.
enum class LastPacket { Nothing, SumAndData, Everything };

// For modules that are asked for their status after every step.
struct PolledLinkSpec {
    uint32_t outRequest = IOCTL_DEV_DOWNLOAD_FW;
    uint32_t inRequest = IOCTL_DEV_DOWNLOAD_FW;
    uint8_t eraseCommand;
    uint8_t writeCommand;
    uint8_t statusCommand;
    uint8_t target;
    uint32_t address = 0; // of the image in the flash
    uint32_t sectors;
    bool eraseMustArrive = false; // otherwise the status alone counts
    uint32_t blockSize;
    LastPacket lastPacket = LastPacket::Nothing;
    uint32_t closingSteps;
};

// The digital modules, which all have the same controller.
constexpr PolledLinkSpec kDigitalModuleLink = {
    .eraseCommand = 2,
    .writeCommand = 0x80,
    .statusCommand = 3,
    .target = 1,
    .address = 0x40000,
    .sectors = 1,
    .eraseMustArrive = true,
    .blockSize = 496,
    .lastPacket = LastPacket::SumAndData,
    .closingSteps = 1,
};

class PolledLink final : public UsbLink {
public:
    PolledLink(const PolledLinkSpec& spec, const DaqKernStub& kernel, const XThread& worker);

    FwSteps steps() const override;
    bool erase(uint32_t sector) override;
    bool write(const FwBlock& block) override;
    bool settle() override;
    bool finish() override;

private:
    FwPacket flashPacket(uint8_t command, uint32_t offset) const;
    std::optional<FwPacket> askStatus(FwPacket packet);

    const PolledLinkSpec m_spec;
};

#endif
