// The calibration of the PCI cards with analog inputs. Trims act on the converters; the inputs can be
// switched to ground, to the reference and to each output.
#ifndef ZELK_SIM_PCI_CALIBRATION_H
#define ZELK_SIM_PCI_CALIBRATION_H

#include "sim/modules/card_calibration.h"

namespace sim {

struct PciCalibrationModel {
    uint32_t dataBits;
    uint32_t channelSettings;  // registers, 16 bytes apart
    uint32_t outputRanges = 0; // the same for outputs
    double reference;          // volts
};

class ZEL_EXPORT PciCalibration : public CardCalibration {
public:
    PciCalibration(Card& card, const PciCalibrationModel& model);

    double testPoints() const override;

private:
    uint32_t source() const;
    bool sourceIsOn() const override { return source() != 0; }
    Trim trimOf(uint32_t number) const override;
    double input(uint32_t channel, const Range& range, double atTerminal) const override;
    double output(uint32_t channel, const Range& range, double converted) const override;

    const PciCalibrationModel& m_model;
    const double m_step; // of an offset trim, as a part of the span
};

} // namespace sim

#endif
