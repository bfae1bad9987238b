// The calibration of cards, which let it switch ranges past the kernel driver, in registers.
#ifndef ZELK_SIM_CARD_CALIBRATION_H
#define ZELK_SIM_CARD_CALIBRATION_H

#include "sim/modules/calibration.h"

namespace sim {

// Bits of a register; `step` leads to those of the next channel.
struct Bits {
    uint32_t offset = 0; // 0: the card does not have them
    uint32_t first = 0;
    uint32_t count = 8;
    uint32_t step = 0;

    uint32_t in(const Memory& registers, uint32_t channel = 0) const;
    void put(Memory& registers, uint32_t value, uint32_t channel = 0) const;
};

// Bits of each channel that the kernel driver sets, and a calibration may switch.
class Selects {
public:
    Selects(Memory& registers, Bits bits)
        : m_registers(registers)
        , m_bits(bits)
    {
    }

    void give(uint32_t channel, uint32_t value);
    uint32_t now(uint32_t channel) const { return m_bits.in(m_registers, channel); }
    bool isSwitched(uint32_t channel) const
    {
        return channel < m_given.size() && now(channel) != m_given[channel];
    }
    bool areAsGiven() const;

private:
    Memory& m_registers;
    const Bits m_bits;
    std::vector<uint32_t> m_given;
};

// Most cards take a trim's number in a command register and its code in a data register.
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
    static constexpr uint32_t kMiddleCode = 128; // of a trim of 8 bits

    // The bits hold the gain code of each input, and the range code of each output.
    CardCalibration(Card& card, Bits inputGains, Bits outputRanges = {});

    void addPort(const TrimPortModel& port);
    // A byte at 0x4F tells what `level` gave when bit 0 of 0x4C was set.
    void addComparator(std::function<double()> level);

    virtual Trim trimOf(uint32_t number) const { return {number}; } // with the ranges as they are now
    uint32_t factoryCode(Trim) const override { return kMiddleCode; }
    // What an error becomes with two trims, which move the offset by a part of the span, and the gain.
    ConverterError trimmed(ConverterError error, Trim offset, double offsetStep, Trim gain,
                           double gainStep) const;

    void settingsTaken() override;
    uint32_t gainOf(uint32_t channel, uint32_t set) const override;
    uint32_t gainOf(uint32_t channel) const;
    void outputRangeTaken(uint32_t channel, uint32_t gain) override;
    uint32_t outputGainOf(uint32_t channel, uint32_t set) const override;

    Selects m_inputGains;
    Selects m_outputRanges;

private:
    void takeCommand(uint32_t command, Bits data);
    bool isBusy(Bits data);

    bool m_busy = false;              // with the last command, until the status has told so once
    std::optional<uint32_t> m_answer; // which the card then leaves in the data register
};

} // namespace sim

#endif
