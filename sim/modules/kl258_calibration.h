// The calibration of the KL-258. A comparator holds an output, or a level itself, against 0 V or one of two
// references, and has an offset of its own at each of these levels: `Errors::amplifier`.
#ifndef ZELK_SIM_KL258_CALIBRATION_H
#define ZELK_SIM_KL258_CALIBRATION_H

#include "sim/modules/card_calibration.h"

namespace sim {

class ZEL_EXPORT Kl258Calibration : public CardCalibration {
public:
    explicit Kl258Calibration(Card& card);

    double testPoints() const override { return reference(0); } // of 5 V

private:
    double reference(uint32_t number) const;
    double compare() const;
    bool sourceIsOn() const override;
    Trim trimOf(uint32_t number) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;
};

} // namespace sim

#endif
