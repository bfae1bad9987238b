// The parts of the analog-output controls.
#ifndef CSCL_AO_OBJECTS_H
#define CSCL_AO_OBJECTS_H

#include "cscl/base/sub_object.h"

struct AoChannelImpl : SubObject {};

struct AoFeaturesImpl : SubObject {};

#endif
