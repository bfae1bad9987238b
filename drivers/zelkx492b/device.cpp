// Digital I/O cards of revision B, some with counters.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx492b/counters.h"
#include "drivers/zelkx492b/digital_lines.h"
#include "drivers/zelkx492b/firmware.h"

namespace {

constexpr char kVersion[] = "4, 2, 2, 0";
constexpr BlockHead kHead = {
    .boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}};

} // namespace

const std::initializer_list<DeviceSpec> driverDevices = {
    // KX-492-BE
    {
        .version = kVersion,
        .products = {ProductKX492BE},
        .blockSize = 712,
        .head = kHead,
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                part<DioModule, kLines492>,
                part<Kx492Counters, kCounters492, kMeasurement492>,
                part<FwModule, kFirmware>,
            },
    },
    // KX-459-B
    {
        .version = kVersion,
        .products = {ProductKX459B},
        .blockSize = 2364,
        .head = kHead,
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                part<HalfPortLines, kLines459>,
                part<FwModule, kFirmware>,
            },
    },
    // KX-438-B
    {
        .version = kVersion,
        .products = {ProductKX438B},
        .blockSize = 1688,
        .head = kHead,
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                part<HalfPortLines, kLines438>,
                part<Kx438Counters, kCounters438, kMeasurement438>,
                part<FwModule, kFirmware>,
            },
    },
};
