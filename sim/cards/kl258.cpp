// PCI analog-output card.
#include "sim/cards/counter_layouts.h"
#include "sim/cards/pci.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/flash.h"
#include "sim/modules/kl258_calibration.h"

namespace sim {

namespace {

constexpr uint32_t kEventWords = 0x63B0;

constexpr Range kOutputRanges[] = {
    {1, -10, 10},
    {2, -5, 5},
    {7, 0, 10},
    {8, 0, 5},
    {33, 0, 20},
    {34, 4, 20},
    {kBipolarReferenceGain, -1, 1},
    {kUnipolarReferenceGain, 0, 1},
};

constexpr OutputParameters kOutputParameters = {.size = 88,
                                                .marked = true,
                                                .clockSource = 12,
                                                .rate = 24,
                                                .divider = 32,
                                                .sectionLength = 36,
                                                .ringLength = 44};

constexpr AnalogOutputModel kOutputs = {
    .channels = 4,
    .bits = 12,
    .shift = 20,
    .registers = {.first = 0x154},
    .ranges = kOutputRanges,
    .gains = 0x50,
    .gainSize = 4,
    .references = 0x60,
    .clocked = pciOutput(kOutputParameters, 0x90, kEventWords),
};

constexpr DigitalLinesModel kLines = pciLines(0x200, 0x12C, kEventWords + 5 * 4, AllLinesIn);

constexpr ClockedInputModel kPortInput = pciPortInput(0x194, kEventWords + 23 * 4);
constexpr ClockedOutputModel kPortOutput =
    pciOutput(pciPortOutputParameters(84, 10, 9), 0x6228, kEventWords + 27 * 4);

constexpr auto kCounterSettings = laterCounterSettings(
    kTimerLowHalves, CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters, CFG_TmrOutSignalOfCounters,
    CFG_FmCollectionPeriodOfCounters, CFG_FmMethodOfCounters, CFG_FmTimeupOfCounters, kUnusedList,
    CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, CFG_PoOutSignalOfCounters, CFG_PoOutCountOfCounters,
    CFG_PoGatePolarityOfCounters, CFG_PoGateEnabledOfCounters);

constexpr CounterModel kCounters = {
    .counters = 1,
    .settings = 25252,
    .order = kCounterSettings,
    .filter = {.enabled = 25249, .time = 25248, .codes = 1, .codeSize = 1},
    .timer = {25e-9, 2},
    .pulse = {25e-9, 1},
    .meter = {.kind = MeterModel::RevisionB,
              .value = 0x318,
              .step = 0x80,
              .clock = 40e6,
              .widthShortBy = 1,
              .collection = 25364},
    .timerEvents = 25648,
    .oneShotEvents = 25652,
};

} // namespace

extern const Family kl258 = {
    .driver = "zelkl258",
    .products = {{0x863, "KL-258-BE"}},
    .blockSize = 25660,
    .head = kPciHead,
    .registerPages = 1,
    .modules =
        {
            module<AnalogOutput, kOutputs>,
            module<DigitalLines, kLines>,
            module<ClockedPortInput, kPortInput>,
            module<ClockedPortOutput, kPortOutput>,
            module<Counters, kCounters>,
            module<Kl258Calibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
