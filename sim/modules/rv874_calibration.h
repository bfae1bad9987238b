// The calibration of a simulated RV-874, which corrects each input by an offset and a gain.
#ifndef ZELK_SIM_RV874_CALIBRATION_H
#define ZELK_SIM_RV874_CALIBRATION_H

#include "sim/modules/usb_calibration.h"

namespace sim {

class ZEL_EXPORT Rv874Calibration final : public UsbCalibration {
public:
    explicit Rv874Calibration(Card& card)
        : UsbCalibration(card)
    {
    }

private:
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    void settingsTaken() override { m_measuring = false; }
    bool sourceIsOn() const override { return m_measuring; }
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    uint32_t factoryCode(Trim trim) const override { return trim.number % 2 ? 0x8000 : 0; }

    bool m_measuring = false; // for an adjustment, until the channels get their settings again
};

} // namespace sim

#endif
