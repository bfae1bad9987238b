// PCI multifunction cards, 16 bits.
#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/cards/output_ranges.h"
#include "sim/cards/pci.h"
#include "sim/cards/ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/flash.h"
#include "sim/modules/pci_calibration.h"

namespace sim {

namespace {

constexpr uint32_t kEventWords = 0xC360;

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciRanges,
    .settings = {0x4C, 0x5C},
    .channelCount = 0x6C,
    .sampleBits = 16,
    .sampleShift = 16,
    .latest = {.offset = 0x154},
    .clocked =
        {
            .layout = pciParameters(48),
            .parameters = 0x70,
            .divider = {.timeBase = 40e6, .word = 0x1C, .shared = true},
            .driverRing = true,
            .state = 0xA4,
            .ringLength = 0xA8,
            .overrun = 0xBC,
            .unit = 0xB4,
            .recordCount = 0xC4,
            .firstRecord = 0xC8,
            .record = pciRecords(0xD8, 4),
        },
};

constexpr OutputParameters kOutputParameters = {.size = 40,
                                                .marked = true,
                                                .clockSource = 12,
                                                .rate = 16,
                                                .divider = 24,
                                                .sectionLength = 28,
                                                .ringLength = 36};

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 16,
    .shift = 16,
    .registers = {.first = 0x2E8, .upperHalf = true},
    .ranges = kCardOutputRanges,
    .gains = 0x60D8,
    .gainSize = 4,
    .references = 0x60E0,
    .clocked = pciOutput(kOutputParameters, 0x6100, kEventWords + 4 * 4),
};

constexpr DigitalLinesModel kLines = {
    .inputs = {2, 0x36C},
    .outputs = {2, 0x3E8},
    .outputCopy = 0x6154,
    .filterMasks = {0x6150, 2},
    .blockTime = {{0x614C, 4}},
    .rising = {0x6156, 2},
    .falling = {0x6158, 2},
    .patternMasks = {0x615A, 2},
    .patternValues = {0x615C, 2},
    .events = {.words = kEventWords + 9 * 4, .rows = kPciLineEvents, .snapshots = 0x6162, .recordSize = 4},
};

constexpr ClockedInputModel kPortInput = {
    .kind = kDigitalAcquisition,
    .layout = pciPortParameters(52),
    .parameters = 0x61B0,
    .divider = {.timeBase = 40e6, .word = 7 * 4},
    .driverRing = true,
    .state = 0x61E8,
    .ringLength = 0x61EC,
    .overrun = 0x6200,
    .unit = 0x61F8,
    .recordCount = 0x6208,
    .firstRecord = 0x620C,
    .record = pciRecords(0x621C, 2),
    .eventWords = kEventWords + 27 * 4,
};

constexpr ClockedOutputModel kPortOutput =
    pciOutput(pciPortOutputParameters(48, 9, 10), 0xC21C, kEventWords + 31 * 4);

constexpr auto kCounterSettings = laterCounterSettings(
    kTimerLowHalves, CFG_TmrOutSignalOfCounters, CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters,
    CFG_FmMethodOfCounters, CFG_FmCollectionPeriodOfCounters);

constexpr CounterModel kCounters = {
    .counters = 1,
    .settings = 49780,
    .order = kCounterSettings,
    .filter = {.enabled = 49777, .time = 49776, .codes = 1, .codeSize = 1},
    .timer = {25e-9, 2},
    .meter =
        {.kind = MeterModel::RevisionB, .value = 0x484, .step = 0x80, .clock = 40e6, .collection = 49860},
    .timerEvents = 50160,
    .oneShotEvents = 50164,
};

constexpr PciCalibrationModel kCalibration = {
    .dataBits = 16, .channelSettings = 0x194, .outputRanges = 0x2F0, .reference = 4.99634};

} // namespace

extern const Family kl247 = {
    .driver = "zelkl247",
    .products =
        {
            {0x859, "KL-247B"},
            {0x85C, "KL-247LB"},
            {0x85D, "KL-247H"},
        },
    .blockSize = 50172,
    .head = kPciHead,
    .registerPages = 1,
    .eventWords = kEventWords,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            only<module<AnalogOutput, kOutputs>, ProductKL247B, ProductKL247H>,
            module<DigitalLines, kLines>,
            module<ClockedPortInput, kPortInput>,
            module<ClockedPortOutput, kPortOutput>,
            module<Counters, kCounters>,
            module<PciCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
