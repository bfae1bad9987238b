// The parts of the analog-output controls.
#ifndef CSCL_AO_OBJECTS_H
#define CSCL_AO_OBJECTS_H

#include "cscl/base/analog_ctrl.h"

struct AoChannelImpl : AnalogChannel<DaqAoModule> {
    // The external voltage that a range refers to. Some devices have a single one for all channels.
    double getExternalReference(PropertyId id) const;
    ErrorCode setExternalReference(PropertyId id, double value) const;
};

struct AoFeaturesImpl : SubObject {};

#endif
