// Counters that a clock can sample. Each has a ring of its own, which the kernel driver fills; a program
// copies from it with `BfdCtGetData`, and gives the room back by clearing the data-ready event with the
// number of samples that it took. Where the rings' memory comes from, a derived class says.
#ifndef BUFFERED_COUNTERS_H
#define BUFFERED_COUNTERS_H

#include <ranges>
#include <vector>

#include "drivers/common/counter/buffered_counters_spec.h"
#include "drivers/common/counter/counter_module.h"
#include "drivers/common/device/mapping.h"

class BufferedCounters : public CounterModule {
public:
    BufferedCounters(DeviceModule& device, const CounterSpec& spec, const BufferedCountersSpec& buffered);
    ~BufferedCounters() override;

    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;
    ErrorCode BfdCtPrepare(uint32_t& count) override;
    ErrorCode BfdCtStart() override;
    ErrorCode BfdCtStop() override;
    ErrorCode BfdCtRelease() override;
    ErrorCode BfdCtGetData(uint32_t counter, uint32_t& count, void* data, double* startTime, void*) override;
    // `Idle` when no counter has a ring.
    uint32_t BfdCtGetState() override { return isAnyRunning() ? Running : isAnyPrepared() ? Prepared : Idle; }

    void reload() override;
    ErrorCode reset() override;

protected:
    // Words of a ring, which may go round its end.
    struct Stretch {
        uint32_t count;
        uint32_t offset;
    };

    using Pieces = std::array<std::span<uint32_t>, 2>; // before the ring's end, and from its start on

    // An event of one counter, by that of counter 0.
    struct CounterEvent {
        EventId kind;
        uint32_t counter;
    };

    // Hooks for preparing and starting
    virtual uint32_t countersToFree() const = 0; // mask of those whose last run a preparation clears away
    // How many samples the counter's ring is to hold; 0 leaves the counter out.
    virtual uint64_t planRing(uint32_t counter, uint32_t wanted);
    virtual bool attachRing(uint32_t counter, uint32_t bytes) = 0;
    virtual void beforeStart(uint32_t /*counter*/) {}

    // Hooks for data and events
    virtual uint32_t wordsPerSample(CounterCapability /*mode*/) const { return 1; }
    // Answers false in a mode without data for programs.
    virtual bool copyOut(CounterCapability mode, const Pieces& pieces, void* data) const;
    virtual Stretch unread(uint32_t counter);
    virtual void describeEvent(CounterEvent event, EventStatus& status);
    // `status` is what the client was told, or has taken. True: the event's flag is to be cleared.
    virtual bool acknowledgeEvent(CounterEvent event, const EventStatus& status);

    ErrorCode accessProperty(const PropertyAccess& access) override;

    // The module's own parameters, and those that the kernel driver has
    uint32_t& parameter(uint32_t list, uint32_t counter);
    CounterCapability chosenMode(uint32_t counter) const;
    CounterCapability modeInForce(uint32_t counter) const;
    uint32_t chosenCounters() const { return m_parameters[kMask]; }
    uint32_t countersInForce() const { return wordOf(kMask, m_buffered.parameters); }

    // The numbers of the counters in a mask, for loops.
    auto countersOf(uint32_t mask) const
    {
        return std::views::iota(0u, m_count) |
               std::views::filter([mask](uint32_t counter) { return (mask >> counter & 1) != 0; });
    }
    auto allCounters() const { return std::views::iota(0u, m_count); }

    // A field of `CounterRingLayout`: its place in the block, and its value
    uint32_t ringField(uint32_t counter, uint32_t field) const;
    uint32_t ringWord(uint32_t counter, uint32_t field) const;
    bool isRunning(uint32_t counter) const { return stateOf(counter) == Running; }
    bool hasStopped(uint32_t counter) const { return stateOf(counter) == Stopped; }

    ErrorCode checkTransfer(uint32_t counter, const void* data) const;
    Stretch unreadWords(uint32_t counter, bool isFull) const;
    // The memory of a stretch's first samples; lowers `samples` to those that it has.
    Pieces firstSamples(uint32_t counter, Stretch words, uint32_t& samples) const;
    void report(uint32_t counter, Stretch words, EventStatus& status) const; // in samples
    // Moves the position of the reader or the writer on; `wrapped` is that flag's value past the ring's end.
    void moveOn(uint32_t counter, uint32_t position, uint32_t samples, uint32_t wrapped);

    const BufferedCountersSpec& m_buffered;
    std::vector<Mapping> m_rings;
    CounterCapability m_ringModes[MAX_CNTR_CH_COUNT] = {}; // that they were made for

private:
    // The first words of the parameters
    enum : uint32_t { kStart, kCount, kMask };

    ControlState stateOf(uint32_t counter) const;
    bool isTaken(uint32_t counter) const; // running, or used by another function
    bool isReady(uint32_t counter) const; // to be started
    bool isAnyPrepared() const;
    bool isAnyRunning() const;
    void forgetLostRound(uint32_t counter, uint32_t samplesRead);
    uint32_t sampleWords(uint32_t counter) const { return wordsPerSample(modeInForce(counter)); }
    static CounterEvent splitEvent(EventId id);

    ErrorCode planRings(uint32_t wanted, uint32_t& lastLength);
    ErrorCode attachRings();
    ErrorCode FctPrepareHardware();

    uint32_t scanStart() const { return m_parameters[kStart] % m_count; }
    uint32_t scanCount() const { return std::clamp(m_parameters[kCount], 1u, m_count - scanStart()); }
    void chooseRange() { m_parameters[kMask] = ((1u << scanCount()) - 1) << scanStart(); }
    ErrorCode writeRange(const PropertyAccess& access, uint32_t word);
    ErrorCode writeEnabledCounters(const PropertyAccess& access);
    ErrorCode accessList(const PropertyAccess& access, uint32_t list, WordRule rule = kAnyValue,
                         uint32_t testedCounters = ~0u);
    ErrorCode finishWrite(const PropertyAccess& access, ErrorCode verdict);

    std::vector<uint32_t> m_parameters;
};

#endif
