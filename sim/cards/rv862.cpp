// USB module for sound and vibration.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/counter_rings.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"
#include "sim/modules/rv862_calibration.h"

namespace sim {

namespace {

// A synthesiser makes a frequency of 75 MHz, two counters divide it.
double scanRate(const Memory& parameters, const Card&)
{
    const double first = parameters.get<uint32_t>(0x1C);
    const double second = parameters.get<uint32_t>(0x20);
    return parameters.get<uint32_t>(0x24) * 75e6 / (ldexp(1, 28) * first * second);
}

constexpr AnalogInputModel kInputs = {
    .channels = 4,
    .ranges = kBipolarRanges,
    .settings = {0x34, 0x38, 0x3C, 0, 0, 0x40},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x44,
    .sampleBits = 24,
    .clocked =
        {
            .layout = kVibrationParameters,
            .parameters = 0x48,
            .scanRate = scanRate,
            .state = 0xD4,
            .ringLength = 0xD8,
            .overrun = 0xE8,
            .stopCount = 0xFC,
            .recordCount = 0xF0,
            .firstRecord = 0xF4,
            .record = stampedRecords(0x104, 0x08),
            .writePosition = 0xE4,
        },
};

// A synthesiser of their own, and a counter that divides by 128 times a power of two.
double outputRate(uint32_t shift, const Memory& parameters)
{
    return parameters.get<uint32_t>(0x1C) * 75e6 / ldexp(128, 28 + int(shift));
}

constexpr Range kOutputRanges[] = {{0, -10, 10}, {3, -1, 1}};

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 24,
    .ranges = kOutputRanges,
    .gains = 0x710A,
    .gainSize = 1,
    .clocked =
        {
            .layout = {.size = 124,
                       .marked = true,
                       .clockSource = 0x0C,
                       .rate = 0x10,
                       .divider = 0x18,
                       .sectionLength = 0x20,
                       .ringLength = 0x28,
                       .triggers = {0x2C, 0x54}},
            .parameters = 0x7114,
            .scanRate = outputRate,
            .state = 0x7194,
            .ringLength = 0x719C,
            .userPosition = 0x71A4,
            .kernelPosition = 0x71A8,
            .wrapped = 0x71A0,
            .eventWords = 0x7274,
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {.count = 1, .lines = 0x0F},
    .outputs = {.count = 1, .lines = 0x0F},
    .inversion = 0x71B5,
    .filterMasks = {0x71B4, 1},
    .blockTime = {.code = {0x71B0, 4}, .start = 7},
    .rising = {0x71B7, 1},
    .falling = {0x71B8, 1},
    .events = {.words = 0x7264 + 9 * 4,
               .rows = {{EvtDiintChannel000, 4}},
               .snapshots = 0x71BB,
               .recordSize = 3},
};

constexpr PropertyId kCounterSettings[] = {
    CFG_EcClkSourceOfCounters,
    CFG_EcClkPolarityOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 2,
    .settings = 0x71D0,
    .order = kCounterSettings,
    .filter = {.enabled = 0x71CC, .time = 0x71C8, .codes = 1},
    .meter = {.kind = MeterModel::ByRequest},
    .busy = 0x71E0,
    .busyStep = 4,
};

constexpr CounterRingsModel kCounterRings = {
    .parameters = 0x71E8,
    .parameterSize = 52,
    .modes = 0x0C,
    .clockSources = 0x14,
    .sectionLengths = 0x1C,
    .ringLengths = 0x2C,
    .state = 0x7220,
    .length = 0x7228,
    .overrun = 0x7238,
    .recordSize = 36,
};

constexpr PacedFlashModel kFlash = {.address = 0, .sectors = 11};

} // namespace

extern const Family rv862 = {
    .driver = "zelrv862",
    .products = {{0x836, "RV-862"}},
    .blockSize = 29372,
    .head = kUsbHead,
    .watchdog = {0x28, 3},
    .time = {.ticksPerSecond = 100e6, .originTicks = 0x18, .originTime = 0x20},
    .eventWords = 0x7264,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow},
               {EvtBufferedAoDataTransmitted},
               {EvtBufferedAoUnderrun},
               {EvtBufferedAoTransStopped},
               {EvtBufferedAoStopped},
               {EvtBufferedAoCacheEmptied},
               {EvtDiInterrupt, 4},
               {EvtCiDataReady, 2},
               {EvtCiOverrun, 2},
               {EvtCiCacheOverflow, 2},
               {EvtCntrStopped, 2},
               {EvtPropertyChanged}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            module<DigitalLines, kLines>,
            module<Counters, kCounters>,
            module<CounterRings, kCounterRings>,
            module<Rv862Calibration>,
            module<PacedFlash, kFlash>,
        },
};

} // namespace sim
