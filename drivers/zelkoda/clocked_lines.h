// What the digital modules of the modular line have in common: clocked input and output by the chassis's time
// base, with two triggers each, and never both at once.
#ifndef KODA_CLOCKED_LINES_H
#define KODA_CLOCKED_LINES_H

#include "drivers/common/device/device_module.h"
#include "drivers/common/digital/buffered_dio_module.h"
#include "drivers/zelkoda/clocked.h"
#include "drivers/zelkoda/routing.h"

// What differs from module to module
struct ClockedPortSheet {
    uint32_t eventWords; // the first of those of this direction
    double highestRate;
    bool emptiedTellsWord = false;
};

// Each direction has its state at `state` in the block, and the settings in force before it.
template <uint32_t state>
constexpr BufferedInputSpec portInput(const ClockedPortSheet& sheet)
{
    return {
        .kind = kDigitalInput,
        .settings = {.size = 128,
                     .scanStart = kScanStartAt,
                     .scanCount = kScanCountAt,
                     .enabledChannels = kEnabledPortsAt,
                     .clockSource = 24,
                     .rate = 16,
                     .sectionLength = 32,
                     .sectionCount = 36,
                     .cycles = 44,
                     .sampleCount = 40,
                     .triggers = {48, 88}},
        .state = {.settings = state - 0x84,
                  .state = state,
                  .length = state + 0x04,
                  .overrun = state + 0x14,
                  .events = sheet.eventWords},
        .sampleSize = 1,
        .ring = RingMemory::Process,
        .progress = progress<RecordRing, kInputRecords<state>>,
        .sizing = {.mostSamples = kMostRingBytes, .repeats = repeatUpToCycles},
        .clockSources = kClockSources,
        .clock = {.rates = {kLowestRate, sheet.highestRate}, .divider = 28},
        .triggers = {.sources = {kTrigger0Sources, kTrigger1Sources}, .delay = DelayCount::Unsigned},
    };
}

constexpr BufferedDoSpec portOutput(uint32_t state, const ClockedPortSheet& sheet)
{
    return {
        .output =
            {
                .settings = {.size = 128,
                             .clockSource = 16,
                             .rate = 24,
                             .divider = 20,
                             .sectionLength = 32,
                             .sampleCount = 40},
                .state = {.settings = state - 0x84,
                          .state = state,
                          .length = state + 0x08,
                          .filled = state + 0x14,
                          .played = state + 0x18,
                          .wrapped = state + 0x10,
                          .events = sheet.eventWords,
                          .eventsById = true},
                .clock = {.sources = kClockSources, .rates = {kLowestRate, sheet.highestRate}},
                .triggers = {.at = {48, 88},
                             .sources = {kTrigger0Sources, kTrigger1Sources},
                             .actions = kTriggerActions,
                             .delay = DelayCount::Unsigned},
                .emptiedTellsWord = sheet.emptiedTellsWord,
                .releaseBreaks = true,
            },
        .sectionCount = 36,
        .cycles = 44,
    };
}

// `Lines` is `BufferedDoModule` or `BufferedDioModule`.
template <class Lines>
class KodaLines : public Lines {
public:
    template <class... Specs>
    explicit KodaLines(DeviceModule& device, const Specs&... specs)
        : Lines(device, specs...)
        , m_routing(*device.find<Routing>())
    {
    }

    // A device that several modules make together asks each of them.
    uint32_t BfdDoGetState() override { return this->m_output.state(); }

protected:
    double timeBase() const override { return m_routing.baseClock(); }
    bool hindersRun() const override { return this->inputRuns(); }

    // The first port counts as the program wrote it: the one behind the last leaves none to scan.
    ErrorCode adjustPortCount(uint32_t writtenFirst, uint32_t& count) const override
    {
        const ErrorCode result = Lines::adjustPortCount(writtenFirst, count);
        if (writtenFirst == this->ports()) {
            count = 0;
        }
        return writtenFirst < this->ports() ? result : WarningPropValueOutOfRange;
    }

    uint32_t portsOfRing(const SettingsBlock& settings) const override
    {
        return std::max(1u, settings.get(kScanCountAt));
    }

    void enableNoPorts(SettingsBlock& settings) const override
    {
        settings.set(kScanStartAt, 0u);
        settings.set(kScanCountAt, 1u);
        this->enableScannedPorts(settings);
    }

private:
    const Routing& m_routing;
};

// Modules with inputs
class KodaInputsAndOutputs : public KodaLines<BufferedDioModule> {
public:
    using KodaLines::KodaLines;

    uint32_t BfdDiGetState() override { return m_input.state(); }
    uint64_t samplesPassed() const { return m_input.passed(); }

    ErrorCode BfdDiStart() override
    {
        const std::lock_guard hold(m_kernel);
        return m_kernel.writable() && outputRuns() ? ErrorFuncBusy : m_input.start();
    }

protected:
    // One of the module's input lines or ports
    bool isTriggerSource(SignalDrop source) const override
    {
        return uint32_t(source) - SignalDigitalInput0 < inputChannels() ||
               uint32_t(source) - SignalDigitalPort0 < ports();
    }

private:
    // Nothing else tells the kernel driver of a new inversion, so the answer says whether this did.
    ErrorCode notify(const PropertyAccess& access, ErrorCode result) override
    {
        const bool tells = access.id == CFG_DiInversePorts && result == Success && access.notifies();
        return tells ? m_kernel.triggerEvent() : DioModule::notify(access, result);
    }
};

#endif
