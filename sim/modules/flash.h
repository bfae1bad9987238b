// The flash in which a device keeps its firmware. It takes an image only in order and with the right sums.
#ifndef ZELK_SIM_FLASH_H
#define ZELK_SIM_FLASH_H

#include <span>

#include "sim/card.h"

namespace sim {

class ZEL_EXPORT Flash : public Module {
public:
    struct Contents {
        uint32_t address = 0;
        std::vector<uint8_t> image = {}; // as far as it has come
        bool committed = false;          // a USB module has accepted it; a card has no such step
        uint32_t commands = 0;           // that reached the flash, good or bad
    };

    Contents contents() const;

    // Lets the next `blocks` lose a bit on their way.
    void garble(uint32_t blocks);

protected:
    // The data of a block as they arrive.
    std::vector<uint8_t> receive(const uint8_t* data, uint32_t length);
    uint32_t nextAddress() const { return m_contents.address + uint32_t(m_contents.image.size()); }
    void append(std::span<const uint8_t> data);
    void restart(uint32_t address);

    Contents m_contents;

private:
    uint32_t m_garbled = 0;
};

enum class Handshake {
    Plain,
    CodeFirst,    // the code of a command must stand before its start bit is set
    AddressFirst, // each block is announced
};

struct CardFlashModel {
    uint32_t address = 0;
    bool alsoFromZero = false; // for a large image
    Handshake handshake = Handshake::Plain;
    uint32_t privateRegion = 0x7FF000; // left to the card
};

constexpr CardFlashModel kPlainFlash = {};
constexpr CardFlashModel kCodeFirstFlash = {.handshake = Handshake::CodeFirst};

// Behind the mailbox of a card.
class ZEL_EXPORT CardFlash final : public Flash {
public:
    CardFlash(Card& card, const CardFlashModel& model);

    std::optional<bool> runMailboxCommand(uint32_t command) override;

private:
    bool store(uint32_t address);

    Card& m_card;
    const CardFlashModel& m_model;
    uint32_t m_lastWord = 0; // written as the command
    std::optional<uint32_t> m_announced;
};

// The flash of a USB module, which wants all its sectors erased first and the running sum with every block.
class ZEL_EXPORT UsbFlash : public Flash {
public:
    UsbFlash(uint32_t address, uint32_t sectors, uint32_t blockSize);

    void powerUp() override { m_erased = 0; }

protected:
    void erase(uint32_t address);
    void write(const Request& packet);
    bool commit(uint32_t sum);

    uint32_t m_sectors;
    uint32_t m_sum = 0;

private:
    const uint32_t m_address;
    const uint32_t m_blockSize;
    uint32_t m_erased = 0; // sectors; 0 also after a mistake, which spoils the download
};

struct PacedFlashModel {
    uint32_t address;
    uint32_t sectors;
};

// A flash that says nothing before the end.
class ZEL_EXPORT PacedFlash final : public UsbFlash {
public:
    PacedFlash(Card& card, const PacedFlashModel& model);

    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
};

struct PolledFlashModel {
    uint8_t erase; // request codes
    uint8_t write;
    uint8_t status;
    uint8_t target; // the slot of a module in a chassis is added to it
    uint32_t address = 0;
    uint32_t sectors;
    uint32_t blockSize;
};

constexpr PolledFlashModel kDigitalModuleFlash = {
    .erase = 2, .write = 0x80, .status = 3, .target = 1, .address = 0x40000, .sectors = 1, .blockSize = 496};

// A flash that is busy after each step until it has been asked for its status twice.
class ZEL_EXPORT PolledFlash : public UsbFlash {
public:
    PolledFlash(Card& card, const PolledFlashModel& model);

    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;

protected:
    Card& m_card;

private:
    bool isPacket(uint32_t request, const uint8_t* bytes) const;
    void answerStatus(const Request& request);

    const PolledFlashModel& m_model;
    uint32_t m_busyAnswers = 0;
    bool m_toldReady = false;
};

// The flash of a chassis, which each of its modules reaches. Here the first module has it.
class ZEL_EXPORT ChassisFlash final : public PolledFlash {
public:
    explicit ChassisFlash(Card& card);

    int serve(const Request& request) override;
};

} // namespace sim

#endif
