// The calibration of the multifunction cards of the first generation. Trims act on the converters. A path
// switches the inputs to ground, the reference or an output, in a range of its own. Codes are saved in a
// session, in which writes reach the memory and not the trims.
#ifndef ZELK_SIM_FIRST_GENERATION_CALIBRATION_H
#define ZELK_SIM_FIRST_GENERATION_CALIBRATION_H

#include <span>

#include "sim/modules/card_calibration.h"

namespace sim {

struct FirstGenerationCalibrationModel {
    double reference;          // volts
    bool gainsByRange = false; // the unipolar ranges have a gain trim each
    // What must stand in bits 8 to 10 of a code to reach its trim, by their numbers; without them, anything
    // does.
    std::span<const uint32_t> selectors = {};
};

class ZEL_EXPORT FirstGenerationCalibration : public CardCalibration {
public:
    FirstGenerationCalibration(Card& card, const FirstGenerationCalibrationModel& model);

    double testPoints() const override;

private:
    void takeCommand(uint32_t command, uint32_t data);
    uint32_t path() const;
    bool sourceIsOn() const override { return (path() & 1) != 0; }
    uint32_t gainOf(uint32_t channel, uint32_t set) const override;
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;

    const FirstGenerationCalibrationModel& m_model;
    const double m_code;            // as a part of the span
    std::optional<Trims> m_session; // what it is going to store
};

} // namespace sim

#endif
