// PCI analog-input card with 32 channels.
#include "sim/cards/pci.h"
#include "sim/cards/ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/flash.h"
#include "sim/modules/pci_calibration.h"

namespace sim {

namespace {

constexpr AnalogInputModel kInputs = {
    .channels = 32,
    .pairs = true,
    .ranges = kPciRanges,
    .settings = {0x5C, 0x7C},
    .channelCount = 0x9C,
    .sampleBits = 12,
    .sampleShift = 20,
    .latest = {.offset = 0x154},
    .clocked = pciInput(0xA0, 88),
};

constexpr PciCalibrationModel kCalibration = {.dataBits = 32, .channelSettings = 0x1D4, .reference = 4.99023};

} // namespace

extern const Family kl980 = {
    .driver = "zelkl980",
    .products = {{0x862, "KL-980U-BE"}},
    .blockSize = 25048,
    .head = kPciHead,
    .registerPages = 1,
    .eventWords = 0x613C,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<PciCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
