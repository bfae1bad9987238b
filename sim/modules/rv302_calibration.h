// The calibration of a simulated RV-302 or RV-318: trims of 8 bits, each step of which is half a code or
// less.
#ifndef ZELK_SIM_RV302_CALIBRATION_H
#define ZELK_SIM_RV302_CALIBRATION_H

#include "sim/modules/usb_calibration.h"

namespace sim {

class ZEL_EXPORT Rv302Calibration final : public ControllerCalibration {
public:
    explicit Rv302Calibration(Card& card);

    double testPoints() const override;

private:
    void settingsTaken() override;
    bool sourceIsOn() const override { return m_measuring; }
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;

    uint32_t factoryCode(Trim) const override { return 0x80; }
    int serve(const Request& request) override;
    int serveTransfer(const Transfer& transfer, const Request& request) override;
    int serveOutputs(const Transfer& transfer, const Request& request);
    std::optional<uint32_t> runCommand(uint32_t number, uint32_t value) override;

    const uint32_t m_bits;
    const double m_step;      // as a part of a range
    uint32_t m_announced = 0; // the head of the read that has gone out last
    bool m_measuring = false; // input 0 converts for a calibration
};

} // namespace sim

#endif
