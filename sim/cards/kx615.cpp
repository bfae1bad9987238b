// Counter card.
#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/modules/counter_encoders.h"
#include "sim/modules/counter_rings.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

constexpr DigitalLinesModel kLines = {
    .inputs = {1, 0x104, 0x0F},
    .outputs = {1, 0x100, 0x0F},
    .outputCopy = 0x5C,
    .filterMasks = {0x69, 4},
    .blockTime = {{0x70, 4}},
    .edgeCodes = {0x5E, 4},
    .patternMasks = {0x67, 1},
    .patternValues = {0x68, 1},
    .events = {.words = 0x4CC + 4,
               .rows = {{EvtDiintChannel000, 4}, {EvtDiCosintPort000}, {EvtDiPmintPort000}},
               .snapshots = 0x76,
               .recordSize = 3},
};

// A register for each output pin names its source; 0x10 to 0x13 are the bits of the port.
class RoutedLines : public DigitalLines {
public:
    using DigitalLines::DigitalLines;

private:
    uint8_t driven(uint32_t, uint8_t latch) const override
    {
        uint8_t pins = 0;
        for (uint32_t pin = 0; pin < 4; pin++) {
            const uint32_t bit = (m_card.registers.get<uint32_t>(0x180 + 4 * pin) >> 24 & 0x3F) - 0x10;
            pins |= bit < 4 ? uint8_t((latch >> bit & 1) << pin) : 0;
        }
        return pins;
    }
};

constexpr auto kCounterSettings = laterCounterSettings(
    kTimerLowHalves, CFG_TmrOutSignalOfCounters, kUnusedList, kUnusedList, kUnusedList,
    CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, CFG_PoOutSignalOfCounters, CFG_PoOutCountOfCounters,
    CFG_UdCountingTypeOfCounters, CFG_UdCountValueResetTimesByIndexs, kUnusedList, CFG_CcpHiPeriodOfCounters,
    CFG_CcpLoPeriodOfCounters, CFG_UdInitialValueOfCounters, kUnusedList, CFG_EsStartCountingEdgeOfCounters,
    CFG_EsStopCountingEdgeOfCounters);

constexpr CounterModel kCounters = {
    .counters = 4,
    .settings = 0xAC,
    .order = kCounterSettings,
    .filter = {.enabled = 0x98, .time = 0x9C, .codes = 4},
    .timer = {50e-9, 2},
    .pulse = {50e-9, 1},
    .meter = {.kind = MeterModel::RevisionB, .value = 0x278, .step = 0x80, .clock = 20e6},
    .timerEvents = 0x4CC + 4 * 7,
    .busy = 0x27C,
    .busyStep = 24,
    .eventTag = 0x06000000,
};

constexpr EncoderModel kEncoders = {.snapshots = 0x34C, .events = 0x4CC + 4 * 11};

constexpr CounterRingsModel kCounterRings = {
    .parameters = 0x3AC,
    .parameterSize = 92,
    .modes = 76,
    .clockSources = 12,
    .sectionLengths = 28,
    .ringLengths = 60,
    .state = 0x40C,
    .length = 0x414,
    .full = 0x424,
    .overrun = 0x428,
    .recordSize = 48,
    .events = 0x4CC + 4 * 24,
    .spacing = 0x6400000,
};

constexpr CardFlashModel kFlash = {
    .address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst, .privateRegion = 0x41000};

} // namespace

extern const Family kx615 = {
    .driver = "zelkx615",
    .products = {{0x831, "KX-615"}},
    .blockSize = 1452,
    .head = kFirstGenerationHead,
    .registerPages = 1,
    .mailboxData = 32,
    .modules =
        {
            module<RoutedLines, kLines>,
            module<EncoderCounters, kCounters, kEncoders>,
            module<CounterRings, kCounterRings>,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
