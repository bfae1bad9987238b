// The modular USB line: modules in a chassis, each with a block of its own.
#include "drivers/common/device/device_spec.h"
#include "drivers/common/device/watchdog.h"
#include "drivers/zelkoda/analog_input.h"
#include "drivers/zelkoda/analog_output.h"
#include "drivers/zelkoda/bridge_input.h"
#include "drivers/zelkoda/calibration/bridge_calibration.h"
#include "drivers/zelkoda/calibration/output_calibration.h"
#include "drivers/zelkoda/digital_lines.h"
#include "drivers/zelkoda/firmware.h"
#include "drivers/zelkoda/routing.h"
#include "drivers/zelkoda/signal_filter.h"

namespace {

constexpr char kVersion[] = "4, 0, 7, 0";
constexpr BlockHead kHead = {.boardId = 0x10, .boardVersion = 0x14, .versionOfBytes = true};

constexpr RoutingSpec kRouting = {.timeBase = SignalModuleTimeBase, .sharesConvertClock = true};
constexpr RoutingSpec kOlderRouting = {.timeBase = SignalSlotTimeBase0 + 15, .sharesConvertClock = false};

// By the number of digital ports
constexpr WatchdogSpec kWatchdog2 = {.settings = 0x30, .width = 2};
constexpr WatchdogSpec kWatchdog6 = {.settings = 0x30, .width = 6};

} // namespace

const std::initializer_list<DeviceSpec> driverDevices = {
    // KODA-161
    {
        .version = kVersion,
        .products = {ProductKODA161},
        .blockSize = 29420,
        .head = kHead,
        .ownSettings =
            {
                {0x38, 2},  // digital inputs read inverted
                {0x120, 2}, // a byte per port, which is only carried over
            },
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Watchdog, kWatchdog2>,
                part<Koda161Lines, kLines161, kPortOutput161, kPortInput161>,
                part<KodaFirmware>,
            },
    },
    // KODA-173
    {
        .version = kVersion,
        .products = {ProductKODA173},
        .blockSize = 30260,
        .head = kHead,
        .ownSettings =
            {
                {0x46, 6},  // digital inputs read inverted
                {0x3D4, 6}, // a byte per port, which is only carried over
            },
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Watchdog, kWatchdog6>,
                part<Koda173Lines, kLines173, kPortOutput173, kPortInput173>,
                part<KodaFirmware>,
            },
    },
    // KODA-185
    {
        .version = kVersion,
        .products = {ProductKODA185},
        .blockSize = 252,
        .head = kHead,
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Watchdog, kWatchdog2>,
                part<Koda185Lines, kLines185, kPortOutput185>,
                part<KodaFirmware>,
            },
    },
    // KODA-214
    {
        .version = kVersion,
        .products = {ProductKODA214},
        .blockSize = 29092,
        .head = kHead,
        .ownSettings =
            {
                Koda214Inputs::kOwnSettings,
            },
        .modules =
            {
                part<Routing, kOlderRouting>,
                part<SignalFilter>,
                part<Koda214Inputs, kInputs214, kClockedInputs214, kRates214>,
                part<Koda214Calibration, kCalibration214>,
                part<KodaFirmware>,
            },
    },
    // KODA-226
    {
        .version = kVersion,
        .products = {ProductKODA226},
        .blockSize = 29196,
        .head = kHead,
        .ownSettings =
            {
                Koda226Inputs::kRangeTypes,
                Koda226Inputs::kBurnoutSettings,
            },
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Koda226Inputs, kInputs226, kClockedInputs226>,
                part<Koda226Calibration, kCalibration226>,
                part<KodaFirmware>,
            },
    },
    // KODA-238
    {
        .version = kVersion,
        .products = {ProductKODA238},
        .blockSize = 28972,
        .head = kHead,
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Koda238Inputs, kInputs238, kClockedInputs238>,
                part<InputCalibration, kCalibration238>,
                part<KodaFirmware>,
            },
    },
    // KODA-249
    {
        .version = kVersion,
        .products = {ProductKODA249},
        .blockSize = 272,
        .head = kHead,
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<Koda249Outputs>,
                part<Koda249Calibration>,
                part<KodaFirmware>,
            },
    },
    // KODA-253
    {
        .version = kVersion,
        .products = {ProductKODA253},
        .blockSize = 28980,
        .head = kHead,
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<KodaInputs, kInputs253, kClockedInputs253>,
                part<Koda253Calibration, kCalibration253>,
                part<KodaFirmware>,
            },
    },
    // KODA-268
    {
        .version = kVersion,
        .products = {ProductKODA268},
        .blockSize = 29084,
        .head = kHead,
        .ownSettings =
            {
                BridgeInputs::kOwnSettings,
            },
        .modules =
            {
                part<Routing, kRouting>,
                part<SignalFilter>,
                part<BridgeInputs, kInputs268, kClockedInputs268, kRates268>,
                part<BridgeCalibration>,
                part<KodaFirmware>,
            },
    },
};
