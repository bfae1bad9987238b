// USB multifunction modules.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/counters.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"
#include "sim/modules/rv302_calibration.h"

namespace sim {

namespace {

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciRanges,
    .settings = {0x1C, 0x2C},
    .channelCount = 0x3C,
    .sampleSize = 2,
    .sampleBits = 16,
    .clocked =
        {
            .layout = pciParameters(48),
            .parameters = 0x40,
            .divider = {.timeBase = 10e6, .word = 0x1C, .lessOne = false, .shared = true},
            .state = 0x74,
            .ringLength = 0x78,
            .overrun = 0x88,
            .stopCount = 0x9C,
            .recordCount = 0x90,
            .firstRecord = 0x94,
            .record = pciRecords(0xA4, 2),
            .writePosition = 0x84,
        },
};

constexpr Range kOutputRanges[] = {{0, 0, 5}, {1, 0, 10}, {2, -5, 5}, {3, -10, 10}};

constexpr AnalogOutputModel outputs(uint32_t bits)
{
    return {
        .channels = 2,
        .bits = bits,
        .sampleSize = 2,
        .ranges = kOutputRanges,
        .gains = 0x60A4,
        .gainSize = 1,
        .writtenCodes = 0x60A8,
    };
}
constexpr AnalogOutputModel kOutputs302 = outputs(12);
constexpr AnalogOutputModel kOutputs318 = outputs(16);

constexpr DigitalLinesModel kLines = {
    .inputs = {1},
    .outputs = {1},
    .inversion = 0x60B0,
    .filterMasks = {0x60B1, 1},
    .blockTime = {{0x60B2, 1}},
    .rising = {0x60B4, 1},
    .falling = {0x60B5, 1},
    .patternMasks = {0x60B6, 1},
    .patternValues = {0x60B7, 1},
    .events = {.words = 0x6150,
               .rows = {{EvtDiintChannel000, 8}, {EvtDiPmintPort000}},
               .snapshots = 0x60BA,
               .recordSize = 3},
};

constexpr PropertyId kCounterSettings[] = {
    CFG_EcClkPolarityOfCounters,
    CFG_TmrFrequencyOfCounters,
    CFG_TmrOutSignalOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 2,
    .settings = 0x6120,
    .order = kCounterSettings,
    .timer = {2 / 48e6, 1},
    .meter = {.kind = MeterModel::ByRequest, .clock = 48e6},
};

constexpr PolledFlashModel kFlash = {
    .erase = 0x44, .write = 0x44, .status = 1, .target = 0xF1, .sectors = 11, .blockSize = 256};

} // namespace

extern const Family rv302 = {
    .driver = "zelrv302",
    .products =
        {
            {.id = 0x854, .name = "RV-302", .sampleBits = 12},
            {0x852, "RV-318"},
        },
    .blockSize = 24956,
    .head = kUsbHead,
    .eventWords = 0x6140,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow},
               {EvtDiInterrupt, 8},
               {EvtDiPatternMatch},
               {EvtCntTimer1}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            only<module<AnalogOutput, kOutputs302>, ProductRV302>,
            only<module<AnalogOutput, kOutputs318>, ProductRV318>,
            module<DigitalLines, kLines>,
            module<Counters, kCounters>,
            module<Rv302Calibration>,
            module<PolledFlash, kFlash>,
        },
};

} // namespace sim
