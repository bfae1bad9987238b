// The calibration of the KX-621. The card corrects its samples itself, but can only take an offset away and
// raise a gain: so its converters read too high at 0 V and have too little gain.
#ifndef ZELK_SIM_KX621_CALIBRATION_H
#define ZELK_SIM_KX621_CALIBRATION_H

#include "sim/modules/card_calibration.h"

namespace sim {

class ZEL_EXPORT Kx621Calibration : public CardCalibration {
public:
    explicit Kx621Calibration(Card& card);

    double testPoints() const override;

private:
    void powerUp() override;
    bool sourceIsOn() const override;
    Trim trimOf(uint32_t number) const override;
    uint32_t factoryCode(Trim trim) const override;
    void settingsTaken() override;
    uint32_t gainOf(uint32_t channel, uint32_t set) const override;
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
};

} // namespace sim

#endif
