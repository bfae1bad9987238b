#include "drivers/common/firmware/usb_links.h"

#include <errno.h>

#include <algorithm>

#include "drivers/common/device/patience.h"

namespace {

constexpr uint32_t kSectorSize = 0x10000;
constexpr uint32_t kFinishPause = 2000; // milliseconds, as all pauses here

// Paced packets
enum PacedCommand : uint8_t { kFinish = 1, kWrite = 2, kErase = 3 };
constexpr uint8_t kImageAccepted = 0x80; // in the answer's command
constexpr uint16_t kPacedBlockSize = 256;
constexpr uint32_t kErasePause = 500;
constexpr uint32_t kWritePause = 20;

// Polled packets
constexpr uint16_t kFlashPort = 0xC000;
constexpr uint16_t kStatusPort = 0xC001;
constexpr uint32_t kEraseMode = 2; // in the low bits of the address
constexpr Patience kPatience = {.looks = 100'000};

} // namespace

UsbLink::UsbLink(const DaqKernStub& kernel, const XThread& worker)
    : m_kernel(kernel)
    , m_worker(worker)
{
}

std::optional<FwPacket> UsbLink::send(uint32_t request, FwPacket packet)
{
    if (!pause(0)) {
        return std::nullopt;
    }
    if (m_kernel.request(request, &packet)) {
        return packet;
    }
    // The device object hears of an unplugging only when a program listens for it.
    m_gone = errno == ENODEV || errno == ENOTTY;
    return std::nullopt;
}

bool UsbLink::sendBlock(uint32_t request, const FwPacket& head, const FwBlock& block)
{
    m_lastBlock = head;
    m_lastBlock.length = uint16_t(block.data.size());
    m_lastBlock.sum = block.sum;
    std::ranges::copy(block.data, m_lastBlock.data);
    return send(request, m_lastBlock).has_value();
}

bool UsbLink::pause(uint32_t milliseconds) const
{
    return !m_gone && m_worker.pause(milliseconds);
}

PacedLink::PacedLink(const PacedLinkSpec& spec, const DaqKernStub& kernel, const XThread& worker)
    : UsbLink(kernel, worker)
    , m_spec(spec)
{
}

FwSteps PacedLink::steps() const
{
    return {
        .erases = m_spec.sectors,
        .erasesShown = m_spec.erasesShown,
        .blockSize = kPacedBlockSize,
        .closing = m_spec.closingSteps,
    };
}

// Whether an erase request has worked shows in the module's last answer.
bool PacedLink::erase(uint32_t sector)
{
    const uint32_t address = m_spec.address + sector * kSectorSize;
    send(IOCTL_DEV_DOWNLOAD_FW, {.command = kErase, .address = address, .length = kPacedBlockSize});
    return pause(kErasePause);
}

bool PacedLink::write(const FwBlock& block)
{
    return sendBlock(IOCTL_DEV_DOWNLOAD_FW, {.command = kWrite, .address = m_spec.address + block.offset},
                     block);
}

bool PacedLink::settle()
{
    return pause(kWritePause);
}

bool PacedLink::finish()
{
    if (!pause(kFinishPause)) {
        return false;
    }
    FwPacket packet = m_lastBlock;
    packet.command = kFinish;
    packet.address = m_spec.address;
    packet.length = kPacedBlockSize;
    std::optional<FwPacket> answer = send(IOCTL_DEV_DOWNLOAD_FW, packet);
    if (!answer) {
        answer = send(IOCTL_DEV_DOWNLOAD_FW, packet);
    }
    return answer && (answer->command & kImageAccepted);
}

PolledLink::PolledLink(const PolledLinkSpec& spec, const DaqKernStub& kernel, const XThread& worker)
    : UsbLink(kernel, worker)
    , m_spec(spec)
{
}

FwSteps PolledLink::steps() const
{
    return {.erases = m_spec.sectors, .blockSize = m_spec.blockSize, .closing = m_spec.closingSteps};
}

bool PolledLink::erase(uint32_t sector)
{
    const FwPacket packet = flashPacket(m_spec.eraseCommand, sector * kSectorSize | kEraseMode);
    const bool arrived = send(m_spec.outRequest, packet).has_value();
    return (arrived || !m_spec.eraseMustArrive) && settle();
}

bool PolledLink::write(const FwBlock& block)
{
    return sendBlock(m_spec.outRequest, flashPacket(m_spec.writeCommand, block.offset), block);
}

bool PolledLink::settle()
{
    const auto isDone = [this] {
        const std::optional<FwPacket> status = askStatus({});
        return status && !status->busy;
    };
    return waitUntil(isDone, kPatience, [this](uint32_t wait) { return pause(wait); }) == Success;
}

bool PolledLink::finish()
{
    FwPacket packet = m_spec.lastPacket == LastPacket::Nothing ? FwPacket() : m_lastBlock;
    if (m_spec.lastPacket == LastPacket::SumAndData) {
        packet.address = 0;
        packet.length = 0;
    }
    uint32_t wait = kFinishPause;
    for (uint32_t attempt = 0; attempt < kAttempts && pause(wait); attempt++) {
        if (const std::optional<FwPacket> status = askStatus(packet)) {
            return status->accepted != 0;
        }
        wait = steps().retryPause;
    }
    return false;
}

FwPacket PolledLink::flashPacket(uint8_t command, uint32_t offset) const
{
    return {
        .command = command, .target = m_spec.target, .port = kFlashPort, .address = m_spec.address + offset};
}

std::optional<FwPacket> PolledLink::askStatus(FwPacket packet)
{
    packet.command = m_spec.statusCommand;
    packet.target = m_spec.target;
    packet.port = kStatusPort;
    return send(m_spec.inRequest, packet);
}
