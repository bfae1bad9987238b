// The firmware module of a remote device, with an item for each download that its type of module has.
#ifndef LUMO_FIRMWARE_H
#define LUMO_FIRMWARE_H

#include "drivers/common/firmware/fw_frame.h"
#include "drivers/lumo300/plug_in/remote_module.h"

namespace lumo {

class DaqFwImpl final : public FwFrame {
public:
    explicit DaqFwImpl(const RemoteDevice& device);
};

} // namespace lumo

#endif
