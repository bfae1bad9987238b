// The calibration of input cards that keep two codes for each range and leave it to the driver to scale by
// them. Four references with a trim each, or zero, can take the place of an input's signal.
#ifndef ZELK_SIM_TWO_POINT_CALIBRATION_H
#define ZELK_SIM_TWO_POINT_CALIBRATION_H

#include "sim/modules/card_calibration.h"

namespace sim {

struct TwoPointModel {
    TrimPortModel port;
    Bits gainSelect;
    Bits source; // a reference; all other values are zero
    uint32_t sourceAtRest = 0;
    Bits routing;
    // Whether the source takes the place of a channel's signal; without this, its bit of the routing says so.
    bool (*feeds)(const Memory& registers, uint32_t channel) = nullptr;

    double references[4];        // volts
    uint32_t referenceTrims;     // the number of the first one
    uint32_t referenceShift = 0; // of a reference's code in the data register
    uint32_t firstCode = 0;      // the number of the first pair's first code
};

class ZEL_EXPORT TwoPointCalibration : public CardCalibration {
public:
    TwoPointCalibration(Card& card, const TwoPointModel& model);

    double testPoints() const override;

private:
    void powerUp() override;
    bool sourceIsOn() const override;
    Trim trimOf(uint32_t number) const override;
    uint32_t factoryCode(Trim trim) const override;
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    CodePair keptCodes(uint32_t entry, const Range& range, CodePair factory) const override;

    bool isReference(uint32_t number) const { return number - m_model.referenceTrims < 4; }

    const TwoPointModel& m_model;
};

} // namespace sim

#endif
