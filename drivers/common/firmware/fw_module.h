// The firmware module of a card or a USB module: the frame with the item that an `FwSpec` describes.
#ifndef FW_MODULE_H
#define FW_MODULE_H

#include "drivers/common/device/module_part.h"
#include "drivers/common/firmware/fw_frame.h"
#include "drivers/common/firmware/fw_spec.h"

class FwModule : public FwFrame, public ModulePart {
public:
    FwModule(DeviceModule& device, const FwSpec& spec);

    void unplugged() override { breakOff(); }

protected:
    // For a module that adds its items itself.
    FwModule(DeviceModule& device, bool englishOnly);

    const FwModel& modelOf(const FwSpec& spec) const;
};

#endif
