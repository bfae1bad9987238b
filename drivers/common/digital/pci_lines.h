// Clocked digital input and output of the PCI cards: a clock of 40 MHz, no triggers, one cycle, and sections
// of a multiple of four scans.
#ifndef PCI_LINES_H
#define PCI_LINES_H

#include "drivers/common/clocked/record_ring.h"
#include "drivers/common/digital/buffered_dio_module.h"

// The own events of 16 lines, from this pending word on.
template <uint32_t firstWord>
constexpr EventRow kPciPortEvents[] = {
    {EvtDiintChannel000, firstWord, 16},
    {EvtDiPmintPort000, firstWord + 16, 2},
    {EvtBufferedDiDataReady, firstWord + 18},
    {EvtBufferedDiOverrun, firstWord + 19},
};

constexpr Bounds kPciPortRates = {0.05, 1e6};
constexpr double kPciPortTimeBase = 40e6;

constexpr BufferedInputSpec pciPortInput(uint32_t settingsSize, InputStateLayout state, MakeProgress progress,
                                         std::span<const SignalDrop> clockSources)
{
    return {
        .kind = kDigitalInput,
        .settings = settingsWithAskedLength(settingsSize),
        .state = state,
        .sampleSize = 1,
        .ring = RingMemory::Process,
        .progress = progress,
        .sizing = {.mostSamples = kMostRingBytes, .repeats = repeatForASecond},
        .clockSources = clockSources,
        .clock = {.rates = kPciPortRates, .timeBase = kPciPortTimeBase, .divider = 28, .lessOne = true},
        .oneCycle = true,
    };
}

constexpr BufferedOutputSpec pciPortOutput(uint32_t settingsSize, OutputStateLayout state,
                                           std::initializer_list<SignalDrop> clockSources)
{
    return {
        .settings = {.size = settingsSize,
                     .commandWord = 0x100,
                     .clockSource = 16,
                     .rate = 20,
                     .divider = 28,
                     .sectionLength = 32,
                     .sampleCount = 44},
        .state = state,
        .clock = {.sources = clockSources,
                  .rates = kPciPortRates,
                  .timeBase = kPciPortTimeBase,
                  .lessOne = true},
    };
}

// The card may write more than a finite acquisition takes.
class LimitedRecords final : public RecordRing {
public:
    using RecordRing::RecordRing;

    Unread unread() const override;
    Unread unreadAtStop() const override { return unread(); }

private:
    uint64_t allUnread() const override;
};

// The clocked ports of the KL-236 and the KL-258, with the settings in force at `settings` in the block and
// the state behind them.
constexpr std::initializer_list<SignalDrop> kLongPortClocks = {SignalInternalClock};

template <uint32_t settings>
constexpr RecordRingLayout kLongPortRecords = {.table = settings + 0x94,
                                               .record = kPlainRecord,
                                               .current = settings + 0x84,
                                               .recordCount = settings + 0x80};

template <uint32_t settings>
constexpr BufferedInputSpec longPortInput(const DioSpec& lines)
{
    return pciPortInput(88,
                        {.settings = settings,
                         .state = settings + 0x5C,
                         .length = settings + 0x60,
                         .overrun = settings + 0x78,
                         .events = inputEventWords(lines)},
                        progress<LimitedRecords, kLongPortRecords<settings>>, kLongPortClocks);
}

constexpr BufferedDoSpec longPortOutput(uint32_t settings, const DioSpec& lines)
{
    const OutputStateLayout state = cardOutputState(settings, settings + 0x58, outputEventWords(lines));
    return {.output = pciPortOutput(84, state, kLongPortClocks), .sectionCount = 40, .cycles = 36};
}

class PciLines : public BufferedDioModule {
public:
    using BufferedDioModule::BufferedDioModule;

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    uint64_t leastOutputRing(uint64_t section) const override;
};

#endif
