// The kernel driver takes the snapshots of an event once, for all controls that hear it, be they readers or
// writers: from the first one's start to the last one's stop.
#ifndef CSCL_SHARED_SNAPSHOTS_H
#define CSCL_SHARED_SNAPSHOTS_H

#include "cscl/dio/dio_ctrl.h"

// Of all the control's ports. Unless it fails, a stop must follow.
ErrorCode startSnapshots(DioCtrlBaseImpl& control, EventId event, uint8_t*& snapshot);
ErrorCode stopSnapshots(DioCtrlBaseImpl& control, EventId event);

#endif
