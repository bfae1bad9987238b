// The fused device: several modules of one chassis that a program uses as one device. It opens no node of its
// own, and reaches its children through the module interfaces alone.
//
//     fusion                  its row in the device table: fusing, parting, the list of its children
//     chassis, children       the open children, their channels and ports as one row, their clock and routes
//     fused_input, _output,   its three modules: a table of properties each, in the words of `merge`, and
//     _lines                  instant reads and writes
//     buffered_function       clocked input or output: one class, and four `FunctionSpec`s
//     function_group          these four together: shared settings, one start, one stop
//     device_events           removal and return of the children
#ifndef KODA_FUSED_DEVICE_H
#define KODA_FUSED_DEVICE_H

#include "user/daq_module.h"

namespace KodaFused {

// When it fails, no child stays open and `device` is null.
ErrorCode openFusedDevice(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device);

} // namespace KodaFused

#endif
