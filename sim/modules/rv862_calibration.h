// The calibration of a simulated RV-862. The inputs' converter corrects its readings by registers, which the
// kernel driver loads from the module's parameters; the outputs follow their parameters at once.
#ifndef ZELK_SIM_RV862_CALIBRATION_H
#define ZELK_SIM_RV862_CALIBRATION_H

#include "sim/modules/usb_calibration.h"

namespace sim {

class ZEL_EXPORT Rv862Calibration final : public BlockCalibration {
public:
    explicit Rv862Calibration(Card& card)
        : BlockCalibration(card)
    {
    }

    bool atRest() const override;
    double testPoints() const override;

private:
    void powerUp() override;
    void settingsTaken() override;
    bool sourceIsOn() const override { return m_source != 0 || m_toInputs != 0 || m_fromOutputs != 0; }
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;

    uint32_t factoryCode(Trim trim) const override;
    int runCommand(uint32_t command, Target target, const Request& request) override;
    int writeParameter(uint32_t number, uint32_t value) override;
    std::optional<uint32_t> readParameter(uint32_t number) override;

    Trim trimOf(uint32_t number) const;
    double reference(uint32_t number) const;
    double source() const;
    int configure(Target target, const Request& request);
    int writeRegister(uint32_t number, uint32_t value);
    void loadRegisters();

    uint32_t m_source = 0;
    uint32_t m_toInputs = 0; // a bit for each
    uint32_t m_fromOutputs = 0;
    uint32_t m_words[8] = {}; // in the converter's registers: offset and gain of each channel
};

} // namespace sim

#endif
