// The calibration of a simulated RV-896, which corrects each output by an offset and a gain for its range.
#ifndef ZELK_SIM_RV896_CALIBRATION_H
#define ZELK_SIM_RV896_CALIBRATION_H

#include "sim/modules/usb_calibration.h"

namespace sim {

class ZEL_EXPORT Rv896Calibration final : public BlockCalibration {
public:
    explicit Rv896Calibration(Card& card)
        : BlockCalibration(card)
    {
    }

private:
    double output(uint32_t channel, const Range& range, double converted) const override;

    uint32_t factoryCode(Trim trim) const override { return trim.number % 2 ? 0x8000 : 0; }
    int runCommand(uint32_t command, Target target, const Request& request) override;
    int writeParameter(uint32_t number, uint32_t value) override;
    std::optional<uint32_t> readParameter(uint32_t number) override;

    Trim trimOf(uint32_t parameter) const;

    std::map<uint32_t, uint32_t> m_registers; // of the converter
    uint32_t m_channel = 0;                   // that was started last
    bool m_busy = false;
};

} // namespace sim

#endif
