// Clocked output of a simulated card: the kernel's side of a ring of samples, which a driver prepares, fills
// and starts. The module that owns it passes its own hooks on to it.
#ifndef ZELK_SIM_CLOCKED_OUTPUT_H
#define ZELK_SIM_CLOCKED_OUTPUT_H

#include <functional>
#include <optional>

#include "sim/card.h"
#include "sim/chassis.h"
#include "sim/module.h"
#include "sim/modules/clocked_output_model.h"

namespace sim {

class ZEL_EXPORT ClockedOutput : public Module, private Clocked {
public:
    // Takes each sample that is played to one of the card's channels.
    using Sink = std::function<void(uint32_t channel, uint32_t sample)>;
    ClockedOutput(Card& card, const OutputKind& kind, const ClockedOutputModel& model, uint32_t channels,
                  Sink sink);

    // Lets the clock of a running output tick this often. The machine's time follows.
    void play(uint64_t ticks);
    // The ticks that are due at a time of the machine.
    void playUntil(double time);
    // An edge at one of the card's trigger inputs.
    void trigger(SignalDrop source, ActiveSignal edge);

    bool isRunning() const; // also while it waits for a trigger
    double scanRate() const;

    // Longer rings are refused.
    uint32_t longestRing = 1u << 26; // samples

    void powerUp() override;
    void powerDown() override { stop(); }
    void unmapped(const void* address, size_t length) override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    void tick() override;

private:
    enum Event : int32_t { Transmitted, Underrun, CacheEmptied, TransmissionStopped, OutputStopped };

    int setParameters(const Request& request);
    int setRing(const Request& request);
    int execute(const Request& request);
    int waitForEnd();

    void clockStarts(uint64_t time, double rate, double seconds) override;
    void triggered(TriggerAction action, uint64_t tick) override;

    void start(bool endless);
    void stop();
    void rewind();
    void playScan();
    void playSample(uint32_t channel);
    uint64_t sectionLength() const; // samples
    uint64_t roundLength() const;
    bool hasStartTrigger() const;

    void setState(ControlState state) { m_card.setRunState(m_model.state, state); }
    uint32_t word(uint32_t offset) const;
    uint32_t parameter(uint32_t offset) const { return word(m_model.parameters + offset); }
    uint32_t wordOf(Event event) const; // the offset of an event's word in the block
    void signal(Event event);

    Card& m_card;
    const OutputKind& m_kind;
    const ClockedOutputModel& m_model;
    const uint32_t m_channels;
    const Sink m_sink;
    const uint8_t* m_ring = nullptr;
    uint64_t m_runsEnded = 0;

    // The running output. Ticks and samples count from its start.
    bool m_endless = false;
    double m_rate = 0;
    uint64_t m_startTime = 0;
    bool m_waitsForClock = false; // of its chassis
    uint64_t m_ticks = 0;
    std::optional<uint64_t> m_firstTick; // that plays a scan; none before the trigger that starts it
    std::optional<uint64_t> m_endTick;   // as a trigger that stops it has said
    uint64_t m_samples = 0;
    bool m_starved = false; // it plays samples that the program has not renewed
};

} // namespace sim

#endif
