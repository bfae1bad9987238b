// What stands between the terminals of analog inputs and their converter. Without calibration, nothing does.
#ifndef ZELK_SIM_FRONT_END_H
#define ZELK_SIM_FRONT_END_H

#include "sim/modules/analog_input_model.h"

namespace sim {

// What a range's two reference values read as.
struct CodePair {
    uint32_t low;
    uint32_t high;
};

class ZEL_EXPORT FrontEnd {
public:
    virtual ~FrontEnd() = default;

    // The kernel driver has given the channels their settings, which stand in the block.
    virtual void settingsTaken() {}
    // The gain code that a channel converts with.
    virtual uint32_t gainOf(uint32_t /*channel*/, uint32_t set) const { return set; }
    // Whether a bridge gets half the excitation.
    virtual bool halvesExcitation(bool set) const { return set; }
    // What reaches the converter.
    virtual double input(uint32_t /*channel*/, const Range&, double atTerminal) const { return atTerminal; }
    virtual double noise() { return 0; } // in codes
    // The codes that the card keeps for an entry of the kernel's table; `factory` are those that it came
    // with.
    virtual CodePair keptCodes(uint32_t /*entry*/, const Range&, CodePair factory) const { return factory; }
};

} // namespace sim

#endif
