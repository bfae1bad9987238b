// Firmware of the modular line. Every module offers two items: its own FPGA and that of its chassis.
#ifndef KODA_FIRMWARE_H
#define KODA_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

class KodaFirmware final : public FwModule {
public:
    explicit KodaFirmware(DeviceModule& device);
};

#endif
