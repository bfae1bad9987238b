// The downloads to a remote device.
#ifndef LUMO_FIRMWARE_H
#define LUMO_FIRMWARE_H

#include "drivers/common/firmware/fw_frame.h"
#include "drivers/lumo300/modules/slave.h"

namespace lumo {

// Adds an item for each download that the slave's type of module has.
void addFirmware(FwFrame& module, const Slave& slave);

} // namespace lumo

#endif
