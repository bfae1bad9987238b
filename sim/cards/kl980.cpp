// PCI analog-input card with 32 channels.
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/family.h"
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
    .clocked =
        {
            .layout = pciParameters(88),
            .parameters = 0xA0,
            .divider = {.timeBase = 40e6, .word = 0x1C, .shared = true},
            .driverRing = true,
            .state = 0xFC,
            .ringLength = 0x100,
            .overrun = 0x118,
            .holdOpenRecords = 0x108,
            .unit = 0x10C,
            .recordCount = 0x120,
            .firstRecord = 0x124,
            .record = pciRecords(0x138, 2),
        },
};

constexpr PciCalibrationModel kCalibration = {.dataBits = 32, .channelSettings = 0x1D4, .reference = 4.99023};

} // namespace

extern const Family kl980 = {
    .driver = "zelkl980",
    .products =
        {
            {0x862, "KL-980U-BE"},
        },
    .blockSize = 25048,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .eventWords = 0x613C,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<PciCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
