// The calibrations of the simulated modules in a chassis. They correct nothing themselves: they keep, for
// each range, the codes that two known values correspond to, and the kernel driver shows these in the block.
#ifndef ZELK_SIM_KODA_CALIBRATION_H
#define ZELK_SIM_KODA_CALIBRATION_H

#include <array>

#include "sim/modules/usb_calibration.h"

namespace sim {

// A command lets the firmware take what a channel reads as one of its codes.
class ZEL_EXPORT KodaInputCalibration : public ControllerCalibration {
public:
    explicit KodaInputCalibration(Card& card)
        : ControllerCalibration(card)
    {
    }

    bool atRest() const override;

protected:
    void powerUp() override;
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    CodePair keptCodes(uint32_t entry, const Range& range, CodePair factory) const override;

    uint32_t factoryCode(Trim trim) const override;
    int serveTransfer(const Transfer& transfer, const Request& request) override;
    std::optional<uint32_t> runCommand(uint32_t number, uint32_t value) override;

private:
    bool m_showsCodes = false; // a module with four channels is told while they are read
};

// Five registers for each channel: offset and gain code for the excitation that is selected; then the offset
// and the gain of its sensor, and the kind of sensor that these are for.
class ZEL_EXPORT BridgeCalibration final : public KodaInputCalibration {
public:
    using KodaInputCalibration::KodaInputCalibration;

    bool atRest() const override;

    uint32_t connection(uint32_t channel) const; // of its bridge

private:
    void settingsTaken() override;
    bool halvesExcitation(bool set) const override;
    CodePair keptCodes(uint32_t entry, const Range& range, CodePair factory) const override;

    uint32_t factoryCode(Trim trim) const override;
    int serveTransfer(const Transfer& transfer, const Request& request) override;
    std::optional<uint32_t> runCommand(uint32_t number, uint32_t value) override;

    uint32_t excitation() const { return m_configuration[0] >> 14 & 3; }
    Trim trimOf(uint32_t number) const { return {number, number % 5 < 2 ? excitation() : 0}; }

    std::array<uint32_t, 32> m_configuration = {};
    uint32_t m_excitationSet = 0; // by the kernel driver
};

class ZEL_EXPORT KodaOutputCalibration final : public ControllerCalibration {
public:
    explicit KodaOutputCalibration(Card& card)
        : ControllerCalibration(card)
    {
    }

private:
    double output(uint32_t channel, const Range& range, double converted) const override;
    CodePair keptOutputCodes(uint32_t channel, const Range& range, CodePair factory) const override;

    uint32_t factoryCode(Trim trim) const override;
    int serveTransfer(const Transfer& transfer, const Request& request) override;
    std::optional<uint32_t> runCommand(uint32_t number, uint32_t value) override;
};

} // namespace sim

#endif
