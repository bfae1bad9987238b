// PCI multifunction card.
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

constexpr uint32_t kEventWords = 0xC650;

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciRanges,
    .settings = {0x4C, 0x5C},
    .channelCount = 0x6C,
    .sampleBits = 12,
    .sampleShift = 20,
    .latest = {.offset = 0x154},
    .clocked = pciInput(0x70, 84),
};

constexpr OutputParameters kOutputParameters = {.size = 88,
                                                .marked = true,
                                                .clockSource = 12,
                                                .rate = 24,
                                                .divider = 32,
                                                .sectionLength = 36,
                                                .ringLength = 44,
                                                .triggers = {52}};

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 12,
    .shift = 20,
    .registers = {.first = 0x2F4},
    .ranges = kCardOutputRanges,
    .gains = 0x610C,
    .gainSize = 4,
    .references = 0x6114,
    .clocked = pciOutput(kOutputParameters, 0x6134, kEventWords + 4 * 4),
};

constexpr DigitalLinesModel kLines = pciLines(0x378, 0x61D0, kEventWords + 9 * 4, AllLinesOut);

constexpr ClockedInputModel kPortInput = pciPortInput(0x6238, kEventWords + 27 * 4);
constexpr ClockedOutputModel kPortOutput =
    pciOutput(pciPortOutputParameters(84, 10, 9), 0xC2CC, kEventWords + 31 * 4);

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
    .products = {{0x861, "KL-236"}},
    .blockSize = 50940,
    .head = kPciHead,
    .registerPages = 1,
    .eventWords = kEventWords,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            module<DigitalLines, kLines>,
            module<ClockedPortInput, kPortInput>,
            module<ClockedPortOutput, kPortOutput>,
            module<Counters, kCounters>,
            module<PciCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
