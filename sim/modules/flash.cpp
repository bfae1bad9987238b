#include "sim/modules/flash.h"

#include <numeric>
#include <utility>

#include "linux/ioctls.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

// Where a block's parts stand, in the mailbox as in a packet
constexpr uint32_t kAddressAt = 4;
constexpr uint32_t kLengthAt = 8;
constexpr uint32_t kSumAt = 12;
constexpr uint32_t kDataAt = 16;

constexpr size_t kPacketSize = 512;
constexpr uint16_t kFlashPort = 0xC000;
constexpr uint16_t kStatusPort = 0xC001;

constexpr PolledFlashModel kChassis = {
    .erase = 0x44, .write = 0x44, .status = 1, .target = 0xF1, .sectors = 11, .blockSize = 256};

uint32_t sumOf(std::span<const uint8_t> data)
{
    return std::accumulate(data.begin(), data.end(), 0u);
}

} // namespace

Flash::Contents Flash::contents() const
{
    MachineLock lock;
    return m_contents;
}

void Flash::garble(uint32_t blocks)
{
    MachineLock lock;
    m_garbled = blocks;
}

std::vector<uint8_t> Flash::receive(const uint8_t* data, uint32_t length)
{
    std::vector<uint8_t> received(data, data + length);
    if (m_garbled != 0) {
        m_garbled--;
        received.back() ^= 1;
    }
    return received;
}

void Flash::append(std::span<const uint8_t> data)
{
    m_contents.image.insert(m_contents.image.end(), data.begin(), data.end());
}

void Flash::restart(uint32_t address)
{
    m_contents = {.address = address, .commands = m_contents.commands};
}

CardFlash::CardFlash(Card& card, const CardFlashModel& model)
    : m_card(card)
    , m_model(model)
{
    card.mailbox.onWrite(0, [this](uint32_t word) { m_lastWord = word; }); // after the card has acted on it
}

std::optional<bool> CardFlash::runMailboxCommand(uint32_t command)
{
    enum Code : uint32_t { Write = 2, Announce = 3 };
    const uint32_t address = m_card.mailbox.get<uint32_t>(kAddressAt);
    const uint32_t code = command >> 4 & 3;
    if (code == Announce && m_model.handshake == Handshake::AddressFirst) {
        m_contents.commands++;
        m_announced = address;
        return false; // the answer means nothing here
    }
    if (code != Write) {
        return std::nullopt;
    }
    const bool stored = store(address);
    if (!stored && address == m_model.privateRegion) {
        return std::nullopt;
    }
    m_contents.commands++;
    return stored;
}

bool CardFlash::store(uint32_t address)
{
    const bool announced = std::exchange(m_announced, std::nullopt) == address;
    const bool codeStood = (m_lastWord & 0x31) == 0x20;
    if ((m_model.handshake == Handshake::AddressFirst && !announced) ||
        (m_model.handshake == Handshake::CodeFirst && !codeStood)) {
        return false;
    }
    const bool follows = !m_contents.image.empty() && address == nextAddress();
    const bool begins = address == m_model.address || (address == 0 && m_model.alsoFromZero);
    const uint32_t length = m_card.mailbox.get<uint32_t>(kLengthAt);
    if (!(follows || begins) || length < 1 || length > 4096) {
        return false;
    }
    const std::vector<uint8_t> data = receive(m_card.mailbox.at(kDataAt, length), length);
    if (sumOf(data) != m_card.mailbox.get<uint32_t>(kSumAt)) {
        return false;
    }
    if (!follows) {
        restart(address);
    }
    append(data);
    return true;
}

UsbFlash::UsbFlash(uint32_t address, uint32_t sectors, uint32_t blockSize)
    : m_sectors(sectors)
    , m_address(address)
    , m_blockSize(blockSize)
{
}

void UsbFlash::erase(uint32_t address)
{
    m_contents.commands++;
    if (address == m_address) {
        restart(address);
        m_sum = 0;
        m_erased = 0;
    }
    m_erased = address == m_address + m_erased * 0x10000 ? m_erased + 1 : 0;
}

void UsbFlash::write(const Request& packet)
{
    m_contents.commands++;
    m_contents.committed = false;
    const uint32_t length = packet.get<uint16_t>(kLengthAt);
    if (m_erased != m_sectors || packet.get<uint32_t>(kAddressAt) != nextAddress() || length < 1 ||
        length > m_blockSize) {
        m_erased = 0;
        return;
    }
    const std::vector<uint8_t> data = receive(&packet.bytes[kDataAt], length);
    append(data);
    m_sum += sumOf(data);
    if (m_sum != packet.get<uint32_t>(kSumAt)) {
        m_erased = 0;
    }
}

// The module cannot know how long the image should be.
bool UsbFlash::commit(uint32_t sum)
{
    m_contents.committed = m_erased == m_sectors && sum == m_sum;
    return m_contents.committed;
}

PacedFlash::PacedFlash(Card&, const PacedFlashModel& model)
    : UsbFlash(model.address, model.sectors, 256)
{
}

size_t PacedFlash::argumentSize(uint32_t request, uintptr_t) const
{
    return request == IOCTL_DEV_DOWNLOAD_FW ? kPacketSize : 0;
}

int PacedFlash::serve(const Request& request)
{
    enum Command : uint8_t { Finish = 1, Write = 2, Erase = 3 };
    constexpr uint8_t kAccepted = 0x80;
    if (request.number != IOCTL_DEV_DOWNLOAD_FW) {
        return ENOTTY;
    }
    const uint8_t command = request.get<uint8_t>(0);
    const uint32_t address = request.get<uint32_t>(kAddressAt);
    const bool fullLength = request.get<uint16_t>(kLengthAt) == 256;
    if (command == Write) {
        write(request);
    } else if (command == Erase && fullLength) {
        erase(address);
    } else if (command == Finish && fullLength && address == m_contents.address) {
        request.reply<uint8_t>(0, commit(request.get<uint32_t>(kSumAt)) ? Finish | kAccepted : Finish);
    } else {
        return EINVAL;
    }
    return 0;
}

PolledFlash::PolledFlash(Card& card, const PolledFlashModel& model)
    : UsbFlash(model.address, model.sectors, model.blockSize)
    , m_card(card)
    , m_model(model)
{
}

// In a chassis the packets are control transfers, among many others.
bool PolledFlash::isPacket(uint32_t request, const uint8_t* bytes) const
{
    if (!m_card.slot) {
        return request == IOCTL_DEV_DOWNLOAD_FW;
    }
    if ((request != IOCTL_DEV_DBG_USB_OUT && request != IOCTL_DEV_DBG_USB_IN) || !bytes) {
        return false;
    }
    const uint16_t port = request == IOCTL_DEV_DBG_USB_OUT ? kFlashPort : kStatusPort;
    return bytes[1] == (m_card.slot << 4 | m_model.target) && (bytes[2] | bytes[3] << 8) == port;
}

size_t PolledFlash::argumentSize(uint32_t request, uintptr_t argument) const
{
    return isPacket(request, reinterpret_cast<const uint8_t*>(argument)) ? kPacketSize : 0;
}

int PolledFlash::serve(const Request& request)
{
    if (!isPacket(request.number, request.bytes.data())) {
        return ENOTTY;
    }
    if (request.get<uint8_t>(1) != (m_card.slot << 4 | m_model.target)) {
        return EINVAL;
    }
    const uint8_t code = request.get<uint8_t>(0);
    const uint16_t port = request.get<uint16_t>(2);
    const uint32_t address = request.get<uint32_t>(kAddressAt);
    const uint32_t mode = address & 3;
    if (port == kStatusPort && code == m_model.status) {
        answerStatus(request);
        return 0;
    }
    if (port == kFlashPort && code == m_model.erase && mode == 2) {
        erase(address - mode);
    } else if (port == kFlashPort && code == m_model.write && mode == 0 && m_busyAnswers == 0) {
        write(request);
    } else {
        return EINVAL;
    }
    m_busyAnswers = 2;
    m_toldReady = false;
    return 0;
}

// Who asks again after the module has said that it is ready wants to know whether it accepts the image. In a
// chassis that packet has no sum.
void PolledFlash::answerStatus(const Request& request)
{
    constexpr uint32_t kBusyAt = 10;
    constexpr uint32_t kAcceptedAt = 11;
    if (m_busyAnswers != 0) {
        m_busyAnswers--;
        request.reply<uint8_t>(kBusyAt, 1);
    } else if (std::exchange(m_toldReady, true)) {
        request.reply<uint8_t>(kAcceptedAt, commit(m_card.slot ? m_sum : request.get<uint32_t>(kSumAt)));
    }
}

ChassisFlash::ChassisFlash(Card& card)
    : PolledFlash(card, kChassis)
{
    if (card.chassis && !card.chassis->flash) { // without one it is only looked at
        card.chassis->flash = this;
    }
}

int ChassisFlash::serve(const Request& request)
{
    if (m_card.chassis->flash != this) {
        return m_card.chassis->flash->serve(request);
    }
    constexpr uint32_t kChassisIdAt = 12; // in the block
    constexpr uint32_t kEightSlots = 0x6270000;
    constexpr uint32_t kAskVersion = 0x0001F101; // request 1 to unit 1 of slot 15, register 1
    constexpr uint32_t kVersion = 0x01000007;
    if (request.number == IOCTL_DEV_DBG_USB_IN && request.get<uint32_t>(0) == kAskVersion) {
        request.reply(12, kVersion);
        return 0;
    }
    m_sectors = m_card.block.get<uint32_t>(kChassisIdAt) == kEightSlots ? 20 : kChassis.sectors;
    return PolledFlash::serve(request);
}

} // namespace sim
