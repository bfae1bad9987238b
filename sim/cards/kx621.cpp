// Analog-input cards for sound and vibration.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"
#include "sim/modules/kx621_calibration.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {{0, -10, 10}, {1, -5, 5},     {2, -2, 2},
                             {4, -1, 1},   {5, -0.5, 0.5}, {6, -0.2, 0.2}};

// Until a driver sets the clock, it runs as the kernel driver has left it.
bool converts(const Memory& registers, uint32_t)
{
    const uint32_t dividers = registers.get<uint32_t>(0x19C);
    const bool loaded = (registers.get<uint32_t>(0x198) & 0x06000000) == 0x06000000;
    return dividers == 0 || (loaded && (dividers & 0x04000000) != 0 && registers.get<uint32_t>(0x194) != 0);
}

// Instant reads begin with 100,000 samples a second of the internal clock.
void powerUp(Card& card)
{
    card.preset(0x90, 100e3);
    card.preset(0x98, SignalInternalClock);
    card.preset(0x9C, 1u); // ratio, tuning word and octave
    card.preset(0xA0, 549755814u);
    card.preset(0xA4, 0u);
}

// The driver sets the clock itself: a synthesizer of 100 MHz and 32 bits, then two dividers.
double scanRate(const Memory&, const Card& card)
{
    const Memory& registers = card.registers;
    const uint32_t divider = registers.get<uint32_t>(0x19C);
    const double octave = 1 << (divider & 0x1F);
    const double ratio = 256 >> (divider >> 24 & 3);
    return registers.get<uint32_t>(0x194) * 100e6 / 4294967296 / octave / ratio;
}

constexpr AnalogInputModel kInputs = {
    .channels = 8,
    .ranges = kRanges,
    .settings = {0x6C, 0x74, 0x7C, 0, 0, 0x84},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x8C,
    .sampleBits = 24,
    .sampleShift = 8,
    .latest = {.offset = 0x1A0, .converts = converts},
    .clocked =
        {
            .layout = kVibrationParameters,
            .parameters = 0xA8,
            .scanRate = scanRate,
            .state = 0x134,
            .ringLength = 0x13C,
            .overrun = 0x158,
            .recordCount = 0x168,
            .firstRecord = 0x16C,
            .record = vibrationRecords(0x178, 0x08),
            .available = 0x160,
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {1, 0x300, 0x01},
    .outputs = {1, 0x304, 0x03},
    .outputCopy = 0x518D,
    .filterMasks = {0x518F, 1},
    .blockTime = {.code = {0x5190, 4}, .start = 1},
    .edgeCodes = {0x518E, 1},
    .events = {.words = 0x5198 + 5 * 4, .rows = {{EvtDiintChannel000}}, .snapshots = 0x5196, .recordSize = 1},
};

constexpr CardFlashModel kFlash = {.address = 0x200000, .handshake = Handshake::CodeFirst};

} // namespace

extern const Family kx621 = {
    .driver = "zelkx621",
    .products =
        {
            {0x818, "KX-621"},
            {0x81C, "KX-621L", 4},
        },
    .blockSize = 20912,
    .head = kFirstGenerationHead,
    .registerPages = 1,
    .time = {.ticksPerSecond = 25e6, .counter = 0x1E8, .originTicks = 0x5C, .originTime = 0x64},
    .eventWords = 0x5198,
    .events = kFirstGenerationEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<DigitalLines, kLines>,
            module<Kx621Calibration>,
            module<CardFlash, kFlash>,
        },
    .powerUp = powerUp,
};

} // namespace sim
