// The parts of the analog-input controls.
#ifndef CSCL_AI_OBJECTS_H
#define CSCL_AI_OBJECTS_H

#include "cscl/base/sub_object.h"

struct AiChannelImpl : SubObject {};

struct AiFeaturesImpl : SubObject {};

// Cold-junction compensation.
struct CjcSettingImpl : SubObject {};

#endif
