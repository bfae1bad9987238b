// The parts of the counter controls.
#ifndef CSCL_CNTR_OBJECTS_H
#define CSCL_CNTR_OBJECTS_H

#include "cscl/base/sub_object.h"

struct CntrFeaturesImpl : SubObject {
    // The kinds of controls that the counters can serve; the control sets it when it gets its module.
    uint32_t kinds = 0;

    // Null when the module serves none of the kinds.
    XArray* listFor(uint32_t wantedKinds, PropertyId id) const
    {
        return kinds & wantedKinds ? list(id) : nullptr;
    }
};

// One counter, by what the control uses it for.
struct EcChannelImpl : SubObject {};  // event counting
struct FmChannelImpl : SubObject {};  // frequency measurement
struct OsChannelImpl : SubObject {};  // one-shot
struct TmrChannelImpl : SubObject {}; // timer pulse
struct PiChannelImpl : SubObject {};  // pulse-width measurement
struct PoChannelImpl : SubObject {};  // pulse-width modulation
struct UdChannelImpl : SubObject {};  // up/down counting
struct AbsChannelImpl : SubObject {}; // absolute encoder

#endif
