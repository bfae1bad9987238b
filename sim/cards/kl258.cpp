// PCI analog-output card.
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/family.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "sim/modules/flash.h"
#include "sim/modules/kl258_calibration.h"

namespace sim {

namespace {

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

constexpr AnalogOutputModel kOutputs = {
    .channels = 4,
    .bits = 12,
    .shift = 20,
    .registers = {.first = 0x154},
    .ranges = kOutputRanges,
    .gains = 0x50,
    .gainSize = 4,
    .references = 0x60,
    .clocked =
        {
            .layout = {.size = 88,
                       .marked = true,
                       .clockSource = 12,
                       .rate = 24,
                       .divider = 32,
                       .sectionLength = 36,
                       .ringLength = 44},
            .parameters = 0x90,
            .scanRate = countingDown<40'000'000>,
            .state = 0xEC,
            .ringLength = 0xF4,
            .userPosition = 0xF8,
            .kernelPosition = 0xFC,
            .wrapped = 0x100,
            .eventWords = 0x63B0,
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {2, 0x200},
    .outputs = {2, 0x27C},
    .directions = {0x12C, 2},
    .descriptors = 0x281,
    .filterMasks = {0x134, 2},
    .blockTime = {{0x130, 4}},
    .rising = {0x138, 2},
    .falling = {0x13A, 2},
    .patternMasks = {0x13C, 2},
    .patternValues = {0x13E, 2},
    .events = {.words = 0x63B0 + 5 * 4,
               .rows = {{EvtDiintChannel000, 16}, {EvtDiPmintPort000, 2}},
               .snapshots = 0x144,
               .recordSize = 4},
};

constexpr ClockedInputModel kPortInput = {
    .kind = kDigitalAcquisition,
    .layout = pciPortParameters(88),
    .parameters = 0x194,
    .divider = {.timeBase = 40e6, .word = 7 * 4},
    .driverRing = true,
    .state = 0x1F0,
    .ringLength = 0x1F4,
    .overrun = 0x20C,
    .recordCount = 0x214,
    .firstRecord = 0x218,
    .record = pciRecords(0x228, 2),
};
constexpr uint32_t kPortInputEvents = 0x63B0 + 23 * 4;

constexpr ClockedOutputModel kPortOutput = {
    .layout = pciPortOutputParameters(84, 10, 9),
    .parameters = 0x6228,
    .scanRate = countingDown<40'000'000>,
    .state = 0x6280,
    .ringLength = 0x6288,
    .userPosition = 0x628C,
    .kernelPosition = 0x6290,
    .wrapped = 0x6294,
    .eventWords = 0x63B0 + 27 * 4,
};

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
    .products =
        {
            {0x863, "KL-258-BE"},
        },
    .blockSize = 25660,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .modules =
        {
            module<AnalogOutput, kOutputs>,
            module<DigitalLines, kLines>,
            module<ClockedPortInput, kPortInput, kPortInputEvents>,
            module<ClockedPortOutput, kPortOutput>,
            module<Counters, kCounters>,
            module<Kl258Calibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
