// KX-679 and QD-679: multifunction cards of the first generation.
#include "drivers/common/device_spec.h"
#include "drivers/zelkx679/analog_input.h"

namespace {

constexpr char kVersion[] = "4, 0, 8, 0";
constexpr uint32_t kBlockSize = 1076;
constexpr BlockHead kHead = {
    .boardId = 0x14, .boardVersion = 0x20, .interrupt = 0x2C, .baseAddresses = {0x30, 32}};

} // namespace

const std::initializer_list<DeviceSpec> driverDevices = {
    // KX-679
    {
        .version = kVersion,
        .products = {0x812},
        .blockSize = kBlockSize,
        .head = kHead,
        .registerPages = 2,
        .modules = {part<Kx679Inputs, kInputs, kSlowClockedInputs>},
    },
    // KX-679H, QD-679 and QD-679 of the second build
    {
        .version = kVersion,
        .products = {0x814, 0x822, 0x845},
        .blockSize = kBlockSize,
        .head = kHead,
        .registerPages = 2,
        .modules = {part<Kx679Inputs, kInputs, kClockedInputs>},
    },
};
