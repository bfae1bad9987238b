// The fused device: several modules of one chassis that a program uses as one device. It opens no node of its
// own, and reaches its children through the module interfaces alone.
#ifndef KODA_FUSED_DEVICE_H
#define KODA_FUSED_DEVICE_H

#include "user/daq_module.h"

namespace KodaFused {

// When it fails, no child stays open and `device` is null.
ErrorCode fused_dev_create(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device);

} // namespace KodaFused

#endif
