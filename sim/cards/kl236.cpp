// PCI multifunction card.
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/cards/output_ranges.h"
#include "sim/cards/ranges.h"
#include "sim/family.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "sim/modules/flash.h"
#include "sim/modules/pci_calibration.h"

namespace sim {

namespace {

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciRanges,
    .settings = {0x4C, 0x5C},
    .channelCount = 0x6C,
    .sampleBits = 12,
    .sampleShift = 20,
    .latest = {.offset = 0x154},
    .clocked =
        {
            .layout = pciParameters(84),
            .parameters = 0x70,
            .divider = {.timeBase = 40e6, .word = 0x1C, .shared = true},
            .driverRing = true,
            .state = 0xC8,
            .ringLength = 0xCC,
            .overrun = 0xE4,
            .holdOpenRecords = 0xD4,
            .unit = 0xD8,
            .recordCount = 0xEC,
            .firstRecord = 0xF0,
            .record = pciRecords(0x104, 2),
        },
};

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 12,
    .shift = 20,
    .registers = {.first = 0x2F4},
    .ranges = kCardOutputRanges,
    .gains = 0x610C,
    .gainSize = 4,
    .references = 0x6114,
    .clocked =
        {
            .layout = {.size = 88,
                       .marked = true,
                       .clockSource = 12,
                       .rate = 24,
                       .divider = 32,
                       .sectionLength = 36,
                       .ringLength = 44,
                       .triggers = {52}},
            .parameters = 0x6134,
            .scanRate = countingDown<40'000'000>,
            .state = 0x6190,
            .ringLength = 0x6198,
            .userPosition = 0x619C,
            .kernelPosition = 0x61A0,
            .wrapped = 0x61A4,
            .eventWords = 0xC650 + 4 * 4,
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {2, 0x378},
    .outputs = {2, 0x3F4},
    .directions = {0x61D0, 2},
    .firstDirection = AllLinesOut,
    .descriptors = 0x3F9,
    .filterMasks = {0x61D8, 2},
    .blockTime = {{0x61D4, 4}},
    .rising = {0x61DC, 2},
    .falling = {0x61DE, 2},
    .patternMasks = {0x61E0, 2},
    .patternValues = {0x61E2, 2},
    .events = {.words = 0xC650 + 9 * 4,
               .rows = {{EvtDiintChannel000, 16}, {EvtDiPmintPort000, 2}},
               .snapshots = 0x61E8,
               .recordSize = 4},
};

constexpr ClockedInputModel kPortInput = {
    .kind = kDigitalAcquisition,
    .layout = pciPortParameters(88),
    .parameters = 0x6238,
    .divider = {.timeBase = 40e6, .word = 7 * 4},
    .driverRing = true,
    .state = 0x6294,
    .ringLength = 0x6298,
    .overrun = 0x62B0,
    .recordCount = 0x62B8,
    .firstRecord = 0x62BC,
    .record = pciRecords(0x62CC, 2),
};
constexpr uint32_t kPortInputEvents = 0xC650 + 27 * 4;

constexpr ClockedOutputModel kPortOutput = {
    .layout = pciPortOutputParameters(84, 10, 9),
    .parameters = 0xC2CC,
    .scanRate = countingDown<40'000'000>,
    .state = 0xC324,
    .ringLength = 0xC32C,
    .userPosition = 0xC330,
    .kernelPosition = 0xC334,
    .wrapped = 0xC338,
    .eventWords = 0xC650 + 31 * 4,
};

constexpr auto kCounterSettings = laterCounterSettings(
    CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters, CFG_TmrOutSignalOfCounters,
    CFG_FmCollectionPeriodOfCounters, CFG_FmMethodOfCounters, kUnusedList, CFG_PoHiPeriodOfCounters,
    CFG_PoLoPeriodOfCounters, CFG_PoOutSignalOfCounters, CFG_PoOutCountOfCounters,
    CFG_PoGatePolarityOfCounters, CFG_PoGateEnabledOfCounters);

constexpr CounterModel kCounters = {
    .counters = 3,
    .settings = 49996,
    .order = kCounterSettings,
    .filter = {.enabled = 49991, .time = 49988, .codes = 3, .codeSize = 1},
    .timer = {50e-9, 1},
    .pulse = {25e-9, 1},
    .meter = {.kind = MeterModel::RevisionB,
              .value = 0x490,
              .step = 0x80,
              .clock = 40e6,
              .widthShortBy = 1,
              .collection = 50276},
    .timerEvents = 50912,
    .oneShotEvents = 50924,
};

constexpr PciCalibrationModel kCalibration = {
    .dataBits = 16, .channelSettings = 0x194, .outputRanges = 0x2FC, .reference = 4.99023};

} // namespace

extern const Family kl236 = {
    .driver = "zelkl236",
    .products =
        {
            {0x861, "KL-236"},
        },
    .blockSize = 50940,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .eventWords = 0xC650,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            module<DigitalLines, kLines>,
            module<ClockedPortInput, kPortInput, kPortInputEvents>,
            module<ClockedPortOutput, kPortOutput>,
            module<Counters, kCounters>,
            module<PciCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
