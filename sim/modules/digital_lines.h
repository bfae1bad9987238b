// The digital lines of a simulated card: levels that come from outside or from its own outputs, and the
// interrupts and snapshots that their changes cause. Filters, gates, open states and circuit types are kept,
// but change no level.
#ifndef ZELK_SIM_DIGITAL_LINES_H
#define ZELK_SIM_DIGITAL_LINES_H

#include <array>
#include <functional>
#include <map>
#include <vector>

#include "sim/module.h"
#include "sim/modules/digital_lines_model.h"

namespace sim {

// The levels at a port, at a time in seconds.
using Levels = std::function<uint8_t(double seconds)>;

class ZEL_EXPORT DigitalLines : public Module {
public:
    DigitalLines(Card& card, const DigitalLinesModel& model);

    // Puts levels on an input port; without any it reads 0. Lines that are outputs keep their own.
    void connect(uint32_t port, uint8_t levels);
    void connect(uint32_t port, Levels levels);
    // What the lines of an output port show; those that are inputs count as low.
    uint8_t outputs(uint32_t port) const;
    const DigitalLinesModel& model() const { return m_model; }

    std::function<void(EventId)> onEvent; // for a module that the same events reach

    // For clocked input and output
    uint8_t sample(uint32_t port, double seconds) const; // as a driver gets it by request
    void setOutputs(uint32_t port, uint8_t levels);

protected:
    static constexpr uint32_t kMostPorts = 16;
    using Ports = std::array<uint8_t, kMostPorts>;

    void powerUp() override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;

    // What the lines of a port show of its latch; the port counts as in requests.
    virtual uint8_t driven(uint32_t /*port*/, uint8_t latch) const { return latch; }
    // Raises the events of what has changed at the inputs.
    void watchInputs();

    Card& m_card;

private:
    struct PortRange {
        uint32_t first;
        uint32_t count;
    };

    void tick() override;
    void joinBench() override;

    void listEvents();
    void wireRegisters();
    void setLatch(uint32_t port, uint8_t levels);
    void setDirection(uint32_t port, uint8_t outputLines);
    uint8_t level(uint32_t port, double seconds) const;
    uint8_t level(uint32_t port) const;
    uint8_t setting(Field field, uint32_t index) const;

    const Field* fieldOf(const Request& request) const;
    int configure(const Request& request);
    int readPorts(const Request& request) const;
    int writePorts(const Request& request);
    int writeBit(const Request& request);
    int armSnapshots(const Request& request);
    int keepInitialStates(const Request& request);

    uint32_t edgesOf(uint32_t channel, uint32_t interrupt) const;
    bool happens(EventId event, uint32_t interrupt, const Ports& before) const;
    void takeSnapshot(EventId event, uint32_t record);
    void checkWatchdog();

    const DigitalLinesModel m_model;
    std::vector<EventId> m_events;
    std::array<Levels, kMostPorts> m_applied;
    Ports m_latches = {};
    Ports m_directions = {};
    Ports m_initialStates = {};
    Ports m_seen = {}; // the inputs when they were last watched
    std::map<EventId, PortRange> m_armed;
    uint64_t m_lastRequest = 0;
};

} // namespace sim

#endif
