// The calibration of the KX-693. The card keeps two codes for each output and leaves it to the driver to
// scale by them. A comparator looks at zero, the reference, or an output near one of these.
#ifndef ZELK_SIM_KX693_CALIBRATION_H
#define ZELK_SIM_KX693_CALIBRATION_H

#include "sim/modules/card_calibration.h"

namespace sim {

class ZEL_EXPORT Kx693Calibration : public CardCalibration {
public:
    explicit Kx693Calibration(Card& card);

    double testPoints() const override;

private:
    void takeCommand(uint32_t command);
    double compare();

    bool sourceIsOn() const override;
    uint32_t factoryCode(Trim trim) const override;
    void outputRangeTaken(uint32_t channel, uint32_t gain) override;
    uint32_t outputGainOf(uint32_t channel, uint32_t set) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;
    CodePair keptOutputCodes(uint32_t channel, const Range& range, CodePair factory) const override;

    bool m_preparing = false;            // for data, until the status has told so once
    std::optional<uint32_t> m_addressed; // the trim that they go to
};

} // namespace sim

#endif
