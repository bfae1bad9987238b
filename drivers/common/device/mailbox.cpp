#include "drivers/common/device/mailbox.h"

#include <string.h>

#include <algorithm>
#include <numeric>

namespace {

// Words of the mailbox
constexpr uint32_t kCommand = 0;
constexpr uint32_t kAddress = 4;
constexpr uint32_t kLength = 8;
constexpr uint32_t kSum = 12; // of the data's bytes

// Bits of the command word
constexpr uint32_t kBusy = 0x01; // set with a command, cleared by the card
constexpr uint32_t kFetch = 0x10;
constexpr uint32_t kStore = 0x20;
constexpr uint32_t kAnnounce = 0x30;
constexpr uint32_t kCodeBits = 0x30;
constexpr uint32_t kAccepted = 0x80;

constexpr uint32_t kWord = sizeof(uint32_t);

} // namespace

void Mailbox::lock()
{
    m_waiting++;
    m_lock.lock();
    m_waiting--;
}

void Mailbox::store(uint32_t address, std::span<const uint8_t> data, uint32_t dataAt)
{
    describe(address, data);
    put(dataAt, data);
    startStore();
}

void Mailbox::describe(uint32_t address, std::span<const uint8_t> data)
{
    write(kAddress, address);
    write(kLength, uint32_t(data.size()));
    write(kSum, std::accumulate(data.begin(), data.end(), 0u));
}

void Mailbox::put(uint32_t offset, std::span<const uint8_t> data)
{
    for (uint32_t position = 0; position < data.size(); position += kWord) {
        uint32_t word = 0;
        memcpy(&word, &data[position], std::min<size_t>(kWord, data.size() - position));
        write(offset + position, word);
    }
}

void Mailbox::startStore()
{
    write(kCommand, kStore | kBusy);
}

void Mailbox::startStoreInTwoWrites()
{
    write(kCommand, (read(kCommand) & ~kCodeBits) | kStore);
    write(kCommand, read(kCommand) | kBusy);
}

void Mailbox::announce(uint32_t address)
{
    write(kAddress, address);
    write(kCommand, kAnnounce | kBusy);
}

void Mailbox::fetch(uint32_t address, uint32_t length)
{
    write(kAddress, address);
    write(kLength, length);
    write(kCommand, kFetch | kBusy);
}

bool Mailbox::busy() const
{
    return (read(kCommand) & kBusy) != 0;
}

bool Mailbox::accepted() const
{
    return (read(kCommand) & kAccepted) != 0;
}

void Mailbox::copy(uint32_t position, void* target, uint32_t length) const
{
    auto* bytes = static_cast<uint8_t*>(target);
    for (uint32_t done = 0; done < length; done += kWord) {
        const uint32_t word = read(kDataAt + position + done);
        memcpy(bytes + done, &word, std::min(kWord, length - done));
    }
}

uint32_t Mailbox::read(uint32_t offset) const
{
    return m_registers.read<uint32_t>(m_registers.mailbox() + offset);
}

void Mailbox::write(uint32_t offset, uint32_t value)
{
    m_registers.write<uint32_t>(m_registers.mailbox() + offset, value);
}
