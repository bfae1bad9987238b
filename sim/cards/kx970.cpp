// Digitizer cards.
#include "sim/card.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/counters.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {{1, -5, 5},     {2, -2, 2},     {4, -1, 1},  {5, -0.5, 0.5},
                             {6, -0.2, 0.2}, {7, -0.1, 0.1}, {0, -10, 10}};

constexpr uint32_t kConverters = 4;
constexpr double kHighestRate = 200e6; // of all converters together

// One converter takes a channel's samples, or several in turns.
double scanRate(const Memory& parameters, const Card&)
{
    const double converters = parameters.get<uint16_t>(0xD6);
    return converters * kHighestRate / kConverters / parameters.get<uint32_t>(0x14);
}

void powerUp(Card& card)
{
    Memory& block = card.block;
    block.set(0x40, kConverters);
    block.set(0x44, 3u);    // mask of channel numbers
    block.set(0x48, 100e6); // highest and lowest rate of the base clock
    block.set(0x50, 1e6);
    block.set(0x58, kHighestRate);
    block.set(0x60, 1000.0);           // the lowest one of a channel
    block.set(0x68, 16u);              // the size of a code in bits
    block.set<uint16_t>(0x6C, 0xFFFC); // the bits that the converters give
    block.set(0x70, 1u);               // triggers have a hysteresis
    block.set(0x130, 1u);              // the internal clock, for instant reads
    block.set(0x154, 100e6);           // base clock of clocked acquisition
}

constexpr AnalogInputModel kInputs = {
    .channels = 4,
    .ranges = kRanges,
    .settings = {0x114, 0x118, 0x11C, 0x120, 0x124},
    .channelCount = 0x12C,
    .sampleSize = 2,
    .sampleBits = 14,
    .sampleShift = 2,
    .latest = {.offset = 0x110, .step = 2},
    .clocked =
        {
            .layout = {.size = 224,
                       .mark = 0x44,
                       .start = 0x00,
                       .count = 0x04,
                       .clockSource = 0x08,
                       .rate = 0x0C,
                       .sectionLength = 0x48,
                       .sectionCount = 0x54,
                       .cycles = 0x5C,
                       .ringLength = 0x60},
            .parameters = 0x138,
            .scanRate = scanRate,
            .waitsForRoom = true,
            .state = 0x21C,
            .ringLength = 0x228,
            .overrun = 0x234,
            .recordCount = 0x240,
            .firstRecord = 0x28C,
            .lastRecord = 0x290,
            .stoppedRecord = 0x294,
            .record = {.table = 0x298,
                       .entries = 32768,
                       .size = 88,
                       .timeStamp = true,
                       .flags = 19,
                       .open = 0x08,
                       .closed = 0x10,
                       .offset = 56,
                       .written = 36,
                       .read = 44},
            .marks = {.capacity = 0x214, .written = 60, .next = 68, .firstSample = 80},
        },
};

constexpr PropertyId kCounterSettings[] = {
    CFG_PoHiPeriodOfCounters,
    CFG_PoLoPeriodOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 1,
    .countAt = 0xBC,
    .settings = 0x2C02DC,
    .order = kCounterSettings,
    .pulse = {4e-9, -1},
    .pulseKeptPlus = 2,
    .meter = {.kind = MeterModel::ValueOnly, .value = 0x198},
};

} // namespace

extern const Family kx970 = {
    .driver = "zelkx970",
    .products =
        {
            {0x815, "KX-970"},
            {0x81E, "KX-970"},
            {0x82A, "KX-970"},
        },
    .blockSize = 2884392,
    .head = {.boardId = 0x0C, .boardVersion = 0x18, .interrupt = 0x28, .baseAddresses = {0xE0, 24}},
    .registerPages = 1,
    .registersAt = 0x400,
    .time = {.rate = 0x154, .counter = 0x258},
    .eventWords = 0x2C0304,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiCacheOverflow},
               {EvtBufferedAiBurnOut},
               {EvtBufferedAiTimeStampOverrun},
               {EvtBufferedAiTimeStampCacheOverflow},
               {EvtBufferedAiMarkOverrun}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            only<module<Counters, kCounters>, ProductKX970_82A>,
        },
    .powerUp = powerUp,
};

} // namespace sim
