// RV-862: USB multifunction module for sound and vibration.
#include "drivers/common/device/device_spec.h"
#include "drivers/common/device/watchdog.h"
#include "drivers/zelrv862/analog_input.h"
#include "drivers/zelrv862/analog_output.h"
#include "drivers/zelrv862/calibration.h"
#include "drivers/zelrv862/counters.h"
#include "drivers/zelrv862/digital_lines.h"
#include "drivers/zelrv862/firmware.h"

namespace {

constexpr WatchdogSpec kWatchdog = {.settings = 0x28, .width = 3};

} // namespace

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 8, 0",
        .products = {ProductRV862},
        .blockSize = 29372,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .versionOfBytes = true},
        .ownSettings =
            {
                {0x71B5, 1}, // digital inputs read inverted
            },
        .modules =
            {
                part<Watchdog, kWatchdog>,
                part<VibrationInputs, kInputs, kClockedInputs, kSynthesizer>,
                part<Rv862Outputs, kOutputs, kClockedOutputs>,
                part<DioModule, kDigitalLines>,
                part<Rv862Counters, kCounters, kBufferedCounters>,
                part<Rv862Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
