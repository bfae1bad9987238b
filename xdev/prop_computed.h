// Default values of properties that need more than a constant or another property's value.
#ifndef PROP_COMPUTED_H
#define PROP_COMPUTED_H

#include "xdev/prop_rules.h"

using PropComputation = ErrorCode(const PropRead& read, const PropRule& rule);

PropComputation moduleNumber;
PropComputation moduleType;
PropComputation maxOfRange;

PropComputation channelCount;
PropComputation orderOfChannels;
PropComputation connectionTypes;
PropComputation cjcChannel;
PropComputation externalReference;

PropComputation dataMaskOfPorts;
PropComputation interruptEdgeOfChannels;

PropComputation sourceOfCounters;
PropComputation countingTypeOfCounters;
PropComputation delayCountRange;

#endif
