// HZ-730: digital I/O card with triggered pulse outputs.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelhz730/counters.h"
#include "drivers/zelhz730/digital_lines.h"
#include "drivers/zelhz730/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 1, 0",
        .products = {ProductHZ730},
        .blockSize = 488,
        .head = {.boardId = 0x0C, .boardVersion = 0x18, .interrupt = 0x20, .baseAddresses = {0x24, 32}},
        .registerPages = 1,
        .modules =
            {
                part<Hz730Lines, kDigitalLines>,
                part<Hz730Counters, kCounters>,
                part<FwModule, kFirmware>,
            },
    },
};
