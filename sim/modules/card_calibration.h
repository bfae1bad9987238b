// The calibration of cards that take a trim's number in a command register and its code in a data register,
// and let a calibration switch ranges past the kernel driver.
#ifndef ZELK_SIM_CARD_CALIBRATION_H
#define ZELK_SIM_CARD_CALIBRATION_H

#include "sim/modules/calibration.h"

namespace sim {

// Bits of a register; `step` leads to those of the next channel.
struct Bits {
    uint32_t offset = 0;
    uint32_t first = 0;
    uint32_t count = 8;
    uint32_t step = 0;

    uint32_t in(const Memory& registers, uint32_t channel = 0) const;
    void put(Memory& registers, uint32_t value, uint32_t channel = 0) const;
};

struct TrimPortModel {
    uint32_t status;
    uint32_t busy; // what the status reads then
    uint32_t command;
    Bits data;
};

// The two ports that several families have.
constexpr TrimPortModel kSeparateTrimPort = {0x44, 0x40000000, 0x46, {0x48, 0, 32}};
constexpr TrimPortModel sharedTrimPort(uint32_t dataBits) // status and command are one register
{
    return {0x48, 0x80000000, 0x48, {0x44, 0, dataBits}};
}

class ZEL_EXPORT CardCalibration : public Calibration {
public:
    bool atRest() const override;

protected:
    // `gainSelect` holds the gain code of each input.
    CardCalibration(Card& card, const TrimPortModel& port, Bits gainSelect);

    virtual bool sourceIsOn() const = 0;
    virtual Trim trimOf(uint32_t number) const = 0; // with the ranges as they are now

    void settingsTaken() override;
    uint32_t gainOf(uint32_t channel, uint32_t set) const override;
    uint32_t gainOf(uint32_t channel) const;

private:
    void takeCommand(uint32_t command);
    uint32_t status();

    const TrimPortModel m_port;
    const Bits m_gainSelect;
    std::vector<uint32_t> m_givenGains; // what the kernel driver has put into the gain selects
    uint32_t m_busyLooks = 0;           // until the last command is done
    std::optional<uint32_t> m_answer;   // which it then leaves in the data register
};

} // namespace sim

#endif
