// Calibration of the USB modules whose firmware takes commands in blocks of 512 bytes. It keeps their trims
// as numbered parameters of 24 bits.
#ifndef USB_CALI_MODULE_H
#define USB_CALI_MODULE_H

#include "drivers/common/calibration/cali_module.h"

struct UsbCommand {
    enum Target : uint16_t { Device = 2, Inputs = 0x100, Outputs = 0x200 };

    uint16_t capacity = sizeof data;
    bool isAnswered = false;
    uint8_t command;
    Target target;
    uint16_t unused = 0;
    uint32_t data[126] = {};

    static UsbCommand registerWrite(Target target, uint32_t number, uint32_t value);
};

static_assert(sizeof(UsbCommand) == 512);

class UsbCaliModule : public CaliModule {
protected:
    using CaliModule::CaliModule;

    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;

    // Stops at the first one that the module refuses.
    ErrorCode send(std::initializer_list<UsbCommand> commands);
};

#endif
