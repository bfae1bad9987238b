// Calibration of cards, whose trims are reached through registers: a number goes into a command register, and
// the code through a data register.
#ifndef CARD_CALI_MODULE_H
#define CARD_CALI_MODULE_H

#include "drivers/common/calibration/cali_module.h"

// Some bits of a register.
struct RegisterField {
    uint32_t offset = 0;
    uint32_t size = 4; // of the register, in bytes
    uint32_t mask = 0xFFFFFFFF;

    bool operator==(const RegisterField&) const = default;

    // The same field of another channel
    constexpr RegisterField of(uint32_t channel, uint32_t step) const
    {
        return {offset + channel * step, size, mask};
    }
};

struct TrimPort {
    RegisterField busy; // 0 when the card takes a command
    RegisterField command;
    RegisterField data;
    Patience patience;
    bool waitsForWrites = false; // until the card has done them
};

// The two ports that several families have.
constexpr TrimPort polledTrimPort(uint32_t dataSize)
{
    return {.busy = {0x48, 4, 0xC0000000},
            .command = {0x48, 1},
            .data = {0x44, dataSize},
            .patience = {.looks = 10'000}};
}

constexpr TrimPort slowTrimPort(Patience patience)
{
    return {.busy = {0x44, 4, 0xC0000000},
            .command = {0x46, 1},
            .data = {0x48, 4},
            .patience = patience,
            .waitsForWrites = true};
}

class CardCaliModule : public CaliModule {
protected:
    CardCaliModule(DeviceModule& device, CaliTree tree, const TrimPort& port);

    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;

    ErrorCode waitForPort() const;
    uint32_t get(RegisterField field) const;
    void set(RegisterField field, uint32_t value); // the register's other bits stay
    // Sets a field that belongs to another module, until `giveBack` puts in what it held before.
    void borrow(RegisterField field, uint32_t value);
    void giveBack();

    // Cards without inputs have a comparator, whose byte rises with the voltage at its selected input.
    std::optional<double> meanOfComparator(uint32_t count);

    const TrimPort m_port;

private:
    struct Borrowed {
        RegisterField field;
        uint32_t former;
    };

    std::vector<Borrowed> m_borrowed;
};

#endif
