// Modules of the modular USB line: one driver, but a block of its own for each module.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "sim/modules/flash.h"
#include "sim/modules/koda_calibration.h"

namespace sim {

namespace {

constexpr BlockHead kHead = {0x10, 0x14, 0x18, 0, {}, 0x1C};

constexpr TimeModel kTime = {.ticksPerSecond = 100e6, .originTicks = 0x20, .originTime = 0x28};

// The last column is the voltage at which the range was calibrated.
constexpr Range kRanges214[] = {
    {0, -0.1875, 0.1875, 0, 0.18},
    {1, -0.375, 0.375, 0, 0.37},
    {2, -0.75, 0.75, 0, 0.75},
    {3, -1.5, 1.5, 0, 1.5},
    {4, -3, 3, 0, 3},
    {5, -6, 6, 0, 6},
    {6, -12, 12, 0, 10},
};

// Ohms: what the sensors of each kind are, with two or four wires and with three, and how they were
// calibrated.
constexpr Range kRanges226[] = {
    {6, 0, 487.5, 0, 390},   {7, 0, 487.5, 0, 390},   {2, 0, 3412.5, 0, 2730}, {3, 0, 3412.5, 0, 2730},
    {0, 0, 1462.5, 0, 1170}, {1, 0, 1462.5, 0, 1170}, {4, 0, 975, 0, 780},     {5, 0, 975, 0, 780},
};

constexpr Range kRanges238[] = {{0, -10, 10}, {1, -20, 20}}; // volts and milliamperes

constexpr Range kRanges253[] = {
    {8, -5, 5, 0, 4.5},          {9, -10, 10, 0, 9},   {10, -12.5, 12.5, 0, 11.25},
    {11, -20, 20, 0, 18, false}, {25, -20, 20, 0, 18}, // milliamperes
};

// The output of a bridge for each volt of its excitation.
constexpr Range kRanges268[] = {
    {7, -0.0078125, 0.0078125, 0, 0.00625},
    {6, -0.015625, 0.015625, 0, 0.0125},
    {5, -0.03125, 0.03125, 0, 0.025},
    {4, -0.0625, 0.0625, 0, 0.05},
    {3, -0.125, 0.125, 0, 0.1},
    {2, -0.25, 0.25, 0, 0.2},
    {1, -0.5, 0.5, 0, 0.4},
    {0, -1, 1, 0, 0.8},
};

// The KODA-214 and the KODA-268 know a few rates by codes, and take the matching divider for their time
// stamps.
double rateOfCode(const Memory& parameters, double rate, double timeBase)
{
    const bool matches = parameters.get<uint32_t>(24) == uint32_t(timeBase / rate);
    return matches ? rate : 0;
}

double scanRate214(const Memory& parameters, const Card&)
{
    constexpr uint32_t kCodes[] = {5, 13, 21, 29, 28, 27, 26, 25, 24};
    const auto code = std::ranges::find(kCodes, parameters.get<uint32_t>(16));
    return code == std::end(kCodes) ? 0 : rateOfCode(parameters, 1000 << (code - kCodes), 16.384e6);
}

double scanRate268(const Memory& parameters, const Card& card)
{
    constexpr double kRates[] = {2.5, 5,    10,   16.66, 20,   50,    60,    100,
                                 400, 1200, 2400, 4800,  7200, 14400, 19200, 25600};
    const uint32_t code = parameters.get<uint32_t>(16);
    return code >= std::size(kRates) ? 0 : rateOfCode(parameters, kRates[code], card.routedTimeBase());
}

// Clocked input has the same form in all modules, with its state at `state` of the block.
constexpr ClockedInputModel clockedInput(uint32_t state, double (*rate)(const Memory&, const Card&) = nullptr)
{
    return {
        .layout = {.size = 132,
                   .mark = 0,
                   .start = 4,
                   .count = 8,
                   .mask = 12,
                   .clockSource = 20,
                   .rate = 28,
                   .sectionLength = 36,
                   .sectionCount = 40,
                   .cycles = 44,
                   .ringLength = 48,
                   .triggers = {52, 92}},
        .parameters = state - 0x88,
        .divider = {.word = 16, .lessOne = false},
        .scanRate = rate,
        .driverRing = true,
        .state = state,
        .ringLength = state + 0x04,
        .overrun = state + 0x14,
        .stopCount = state + 0x1C,
        .recordCount = state + 0x20,
        .firstRecord = state + 0x24,
        .record = stampedRecords(state + 0x2C, 0x10),
    };
}

// The converter of a KODA-238 takes the channels in turn, and its triggers count conversions.
constexpr ClockedInputModel kClockedInput238 = [] {
    ClockedInputModel model = clockedInput(0xEC);
    model.delaysCountSamples = true;
    return model;
}();

// A control transfer holds a request code, the module's slot and one of its units, a register, and data.
bool isTransfer(const Card& card, const Request& request, uint32_t code, uint32_t unit, uint32_t address)
{
    return request.get<uint8_t>(0) == code && request.get<uint8_t>(1) == (card.slot << 4 | unit) &&
           request.get<uint16_t>(2) == address;
}

void reportSensors(Card& card, const Request& request)
{
    if (isTransfer(card, request, 1, 2, 0x83)) {
        request.reply(4, card.module<AnalogInput>()->shortedSensors);
        request.reply(8, card.module<AnalogInput>()->openSensors);
    }
}

constexpr AnalogInputModel kInputs214 = {
    .channels = 4,
    .ranges = kRanges214,
    .settings = {0x34, 0x38, 0x3C, 0, 0, 0x40},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x30,
    .sampleBits = 24,
    .sampleShift = 8,
    .codeAlone = true,
    .calibration = {.offset = 0x44},
    .clocked = clockedInput(0x15C, scanRate214),
};

constexpr AnalogInputModel kInputs226 = {
    .channels = 8,
    .ranges = kRanges226,
    .settings = {0x34, 0x3C},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x30,
    .sampleBits = 24,
    .sampleShift = 8,
    .codeAlone = true,
    .calibration = {.offset = 0x64},
    .clocked = clockedInput(0x1CC),
};

constexpr AnalogInputModel kInputs238 = {
    .channels = 8,
    .ranges = kRanges238,
    .settings = {0x34, 0x3C},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x30,
    .sampleBits = 16,
    .sampleShift = 16,
    .codeAlone = true,
    .calibration = {.offset = 0x44, .codeSize = 2},
    .clocked = kClockedInput238,
};

constexpr AnalogInputModel kInputs253 = {
    .channels = 8,
    .ranges = kRanges253,
    .settings = {0x34, 0x3C, 0, 0, 0x44},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x30,
    .sampleBits = 16,
    .codeAlone = true,
    .calibration = {.offset = 0x4C, .codeSize = 2},
    .clocked = clockedInput(0xF4),
};

constexpr AnalogInputModel kInputs268 = {
    .channels = 4,
    .ranges = kRanges268,
    .settings = {0x34, 0x38, 0, 0, 0x40, 0x3C},
    .channelCount = 0x30,
    .sampleBits = 24,
    .sampleShift = 8,
    .codeAlone = true,
    .calibration = {.offset = 0x94, .byExcitation = true},
    .clocked = clockedInput(0x15C, scanRate268),
};

constexpr Range kOutputRanges[] = {
    {0, 0, 5, 2.5, 4.75}, {1, 0, 10, 5, 9.5},   {2, -5, 5, 0, 4.5},
    {3, -10, 10, 0, 9},   {4, 4, 20, 12, 19.2}, {5, 0, 20, 10, 19},
};

constexpr AnalogOutputModel kOutputs249 = {
    .channels = 4,
    .bits = 16,
    .shift = 16,
    .ranges = kOutputRanges,
    .gains = 48,
    .gainSize = 1,
    .calibration = 68,
    .clocked =
        {
            .layout = {.size = 128,
                       .marked = true,
                       .clockSource = 20,
                       .rate = 24,
                       .divider = 16,
                       .sectionLength = 32,
                       .ringLength = 40,
                       .triggers = {48, 88}},
            .parameters = 84,
            .state = 216,
            .ringLength = 224,
            .userPosition = 232,
            .kernelPosition = 236,
            .wrapped = 228,
            .eventWords = 248,
        },
};

constexpr DigitalLinesModel kLines161 = {
    .inputs = {2},
    .outputs = {2},
    .inversion = 56,
    .circuitTypes = {290, 2},
    .filterMasks = {58, 2},
    .blockTime = {.code = {60, 1}, .count = 2},
    .rising = {63, 2},
    .falling = {65, 2},
    .patternMasks = {67, 2},
    .patternValues = {69, 2},
    .events = {.words = 29308,
               .rows = {{EvtDiintChannel000, 16}, {EvtDiPmintPort000, 2}},
               .snapshots = 73,
               .recordSize = 4},
};

constexpr DigitalLinesModel kLines173 = {
    .inputs = {6},
    .outputs = {6},
    .inversion = 70,
    .directions = {64, 6},
    .filterMasks = {76, 6},
    .blockTime = {.code = {82, 1}, .count = 6, .start = 8},
    .rising = {89, 6},
    .falling = {95, 6},
    .patternMasks = {101, 6},
    .patternValues = {107, 6},
    .events = {.words = 30004,
               .rows = {{EvtDiintChannel000, 48}, {EvtDiPmintPort000, 6}},
               .snapshots = 115,
               .recordSize = 8},
};

constexpr DigitalLinesModel kLines185 = {.outputs = {2}};

// The ports keep their records as the analog inputs do, but have other parameters.
constexpr ClockedInputModel portInput(uint32_t state, uint32_t eventWords)
{
    ClockedInputModel model = clockedInput(state);
    model.kind = kDigitalAcquisition;
    model.layout = {.size = 128,
                    .start = 4,
                    .count = 8,
                    .mask = 12,
                    .clockSource = 24,
                    .rate = 16,
                    .sectionLength = 32,
                    .sectionCount = 36,
                    .cycles = 44,
                    .ringLength = 40,
                    .triggers = {48, 88}};
    model.parameters = state - 0x84;
    model.divider.word = 28;
    model.eventWords = eventWords;
    return model;
}

constexpr ClockedOutputModel portOutput(uint32_t state, uint32_t eventWords)
{
    return {
        .layout = {.size = 128,
                   .clockSource = 16,
                   .rate = 24,
                   .divider = 20,
                   .sectionLength = 32,
                   .ringLength = 40,
                   .sectionCount = 36,
                   .cycles = 44,
                   .triggers = {48, 88}},
        .parameters = state - 0x84,
        .state = state,
        .ringLength = state + 0x08,
        .userPosition = state + 0x14,
        .kernelPosition = state + 0x18,
        .wrapped = state + 0x10,
        .eventWords = eventWords,
        .eventsByTheirIds = true,
    };
}

constexpr ClockedInputModel kPortInput161 = portInput(424, 29308 + 18 * 4);
constexpr ClockedInputModel kPortInput173 = portInput(1120, 30004 + 54 * 4);
constexpr ClockedOutputModel kPortOutput161 = portOutput(29272, 29308 + 22 * 4);
constexpr ClockedOutputModel kPortOutput173 = portOutput(29968, 30004 + 58 * 4);
constexpr ClockedOutputModel kPortOutput185 = portOutput(192, 228);

constexpr PolledFlashModel kFlash = {
    .erase = 8, .write = 8, .status = 1, .target = 1, .sectors = 1, .blockSize = 16};

} // namespace

extern const Family koda161 = {
    .driver = "zelkoda",
    .products = {{0x848, "KODA-161"}},
    .blockSize = 29420,
    .head = kHead,
    .watchdog = {0x30, 2},
    .time = kTime,
    .modules =
        {
            module<DigitalLines, kLines161>,
            module<ClockedPortInput, kPortInput161>,
            module<ClockedPortOutput, kPortOutput161>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda173 = {
    .driver = "zelkoda",
    .products = {{0x855, "KODA-173"}},
    .blockSize = 30260,
    .head = kHead,
    .watchdog = {0x30, 6},
    .time = kTime,
    .modules =
        {
            module<DigitalLines, kLines173>,
            module<ClockedPortInput, kPortInput173>,
            module<ClockedPortOutput, kPortOutput173>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda185 = {
    .driver = "zelkoda",
    .products = {{0x849, "KODA-185"}},
    .blockSize = 252,
    .head = kHead,
    .watchdog = {0x30, 2},
    .modules =
        {
            module<DigitalLines, kLines185>,
            module<ClockedPortOutput, kPortOutput185>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda214 = {
    .driver = "zelkoda",
    .products = {{0x84E, "KODA-214"}},
    .blockSize = 29092,
    .head = kHead,
    .time = kTime,
    .eventWords = 0x718C,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow},
               {EvtBufferedAiBurnOut}},
    .modules =
        {
            module<AnalogInput, kInputs214>,
            module<KodaInputCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
    .controlTransfer = reportSensors,
};

extern const Family koda226 = {
    .driver = "zelkoda",
    .products = {{0x84F, "KODA-226"}},
    .blockSize = 29196,
    .head = kHead,
    .time = kTime,
    .eventWords = 0x71F8,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs226>,
            module<KodaInputCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
    .powerUp =
        [](Card& card) {
            for (uint32_t channel = 0; channel < 8; channel++) {
                card.block.set<uint32_t>(0x44 + channel * 4, Pt100_385_24Wire); // what the gain code 6 means
            }
        },
};

extern const Family koda238 = {
    .driver = "zelkoda",
    .products = {{0x84A, "KODA-238"}},
    .blockSize = 28972,
    .head = kHead,
    .time = kTime,
    .eventWords = 0x7118,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs238>,
            module<KodaInputCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda249 = {
    .driver = "zelkoda",
    .products = {{0x84B, "KODA-249"}},
    .blockSize = 272,
    .head = kHead,
    .modules =
        {
            module<AnalogOutput, kOutputs249>,
            module<KodaOutputCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda253 = {
    .driver = "zelkoda",
    .products = {{0x84D, "KODA-253"}},
    .blockSize = 28980,
    .head = kHead,
    .time = kTime,
    .eventWords = 0x7120,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs253>,
            module<KodaInputCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
};

extern const Family koda268 = {
    .driver = "zelkoda",
    .products = {{0x86D, "KODA-268"}},
    .blockSize = 29084,
    .head = kHead,
    .time = kTime,
    .eventWords = 0x7188,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs268>,
            module<BridgeCalibration>,
            module<PolledFlash, kFlash>,
            module<ChassisFlash>,
        },
    .powerUp =
        [](Card& card) {
            memset(card.block.at(0x34, 4), 2, 4); // full bridges
            memset(card.block.at(0x40, 4), 3, 4); // of 350 ohms
            card.block.set(0xD4 + 16, 9u);        // the code of 1200 scans a second
        },
};

} // namespace sim
