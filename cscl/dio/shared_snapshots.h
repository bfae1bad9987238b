// A module takes the snapshots of an event once, for all controls that hear it: from the first one's start to
// the last one's stop.
#ifndef CSCL_SHARED_SNAPSHOTS_H
#define CSCL_SHARED_SNAPSHOTS_H

#include "user/daq_module.h"

// Of so many ports, from the first one on. Unless it fails, a stop must follow.
ErrorCode startSnapshots(DaqDioModule& module, EventId event, uint32_t ports, uint8_t*& snapshot);
ErrorCode stopSnapshots(DaqDioModule& module, EventId event);

#endif
