// What stands between the converters of analog outputs and their terminals. Without calibration, nothing
// does.
#ifndef ZELK_SIM_BACK_END_H
#define ZELK_SIM_BACK_END_H

#include "sim/modules/front_end.h"

namespace sim {

class ZEL_EXPORT BackEnd {
public:
    virtual ~BackEnd() = default;

    // The kernel driver has given a channel the range of this gain code.
    virtual void outputRangeTaken(uint32_t /*channel*/, uint32_t /*gain*/) {}
    // The gain code of the range that a channel works in.
    virtual uint32_t outputGainOf(uint32_t /*channel*/, uint32_t set) const { return set; }
    // What reaches the terminal.
    virtual double output(uint32_t /*channel*/, const Range&, double converted) const { return converted; }
    // The codes that the card keeps for a channel; `factory` are those that it came with.
    virtual CodePair keptOutputCodes(uint32_t /*channel*/, const Range&, CodePair factory) const
    {
        return factory;
    }
};

} // namespace sim

#endif
