// The analog-output controls: what they share, and instant writing.
#ifndef CSCL_AO_CTRL_H
#define CSCL_AO_CTRL_H

#include "cscl/ao/ao_objects.h"

class AoCtrlBaseImpl : public AnalogCtrlBase<AoFeaturesImpl, AoChannelImpl> {
public:
    using AnalogCtrlBase::AnalogCtrlBase;

    Lent<DaqAoModule> outputs() { return module<DaqAoModule>(); }

    // Sets the external reference of all channels, as near to `value` as the device takes it.
    ErrorCode setExternalReference(PropertyId id, double value);
};

#endif
