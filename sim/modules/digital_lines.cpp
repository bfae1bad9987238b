// Levels, and what their changes cause. The requests are in `digital_requests.cpp`.
#include "sim/modules/digital_lines.h"

#include "sim/card.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr double kCountsPerSecond = 2; // of inputs on the bench that no output drives

void fill(Memory& block, Field field, uint8_t value)
{
    memset(block.at(field.offset, field.size), value, field.size);
}

} // namespace

DigitalLines::DigitalLines(Card& card, const DigitalLinesModel& model)
    : m_card(card)
    , m_model(model)
{
    listEvents();
    if (card.family.registerPages != 0) {
        wireRegisters();
    }
}

void DigitalLines::listEvents()
{
    const LineEvents& events = m_model.events;
    for (const EventWords& row : events.rows) {
        for (uint32_t i = 0; i < row.count; i++) {
            m_events.push_back(EventId(row.first + i));
        }
    }
    for (uint32_t port = 0; port < events.portsInTurn; port++) {
        m_events.push_back(EventId(EvtDiintChannel000 + 8 * port));
        m_events.push_back(EventId(EvtDiCosintPort000 + port));
        m_events.push_back(EventId(EvtDiPmintPort000 + port));
    }
    for (uint32_t i = 0; i < m_events.size(); i++) {
        m_card.countEvents(events.words + 4 * i, {{m_events[i]}});
    }
}

// A port with one register for input and output reads the levels there.
void DigitalLines::wireRegisters()
{
    const DigitalPorts& outputs = m_model.outputs;
    for (uint32_t port = outputs.first; port < outputs.first + outputs.count; port++) {
        m_card.registers.onRead(outputs.registers + port, [=, this] { return m_latches[port]; });
        m_card.registers.onWrite(outputs.registers + port, [=, this](uint32_t levels) {
            m_latches[port] = uint8_t(levels);
            watchInputs();
        });
    }
    for (uint32_t port = 0; port < m_model.inputs.count; port++) {
        m_card.registers.onRead(m_model.inputs.registers + port, [=, this] { return level(port); });
    }
}

void DigitalLines::powerUp()
{
    Memory& block = m_card.block;
    for (const BlockWord& word : m_model.words) {
        if (word.offset != 0) {
            block.set(word.offset, word.value);
        }
    }
    for (uint32_t port = 0; port < m_model.directions.size; port++) {
        setDirection(port, m_model.firstDirection);
    }
    fill(block, m_model.circuitTypes, DoCircuitStandard);
    fill(block, m_model.edgeCodes, RisingEdge);
    fill(block, m_model.rising, m_model.inputs.lines);
    if (m_model.blockTime.code.size != 0) {
        block.set(m_model.blockTime.code.offset, uint8_t(m_model.blockTime.start));
    }
    const Field states = m_model.initialStates;
    memcpy(block.at(states.offset, states.size), m_initialStates.data(), states.size);
    m_latches = m_initialStates;
    m_armed.clear();
    m_lastRequest = m_card.clock.now();
    for (uint32_t port = 0; port < m_model.inputs.count; port++) {
        m_seen[port] = level(port);
    }
}

void DigitalLines::tick()
{
    checkWatchdog();
    watchInputs();
}

// Ports that are both read their own outputs anyway.
void DigitalLines::joinBench()
{
    for (uint32_t port = 0; port < m_model.inputs.count; port++) {
        if (m_model.directions.size == 0 && port < m_model.outputs.count) {
            connect(port, [=, this](double) { return outputs(port); });
        } else {
            connect(port, [](double seconds) { return uint8_t(uint64_t(seconds * kCountsPerSecond)); });
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Levels

void DigitalLines::connect(uint32_t port, uint8_t levels)
{
    connect(port, [=](double) { return levels; });
}

void DigitalLines::connect(uint32_t port, Levels levels)
{
    MachineLock lock;
    m_applied.at(port) = std::move(levels);
    watchInputs();
}

uint8_t DigitalLines::outputs(uint32_t port) const
{
    MachineLock lock;
    port += m_model.outputs.first;
    const uint8_t lines = m_model.directions.size != 0 ? m_directions.at(port) : m_model.outputs.lines;
    return driven(port, m_latches.at(port)) & lines;
}

void DigitalLines::setOutputs(uint32_t port, uint8_t levels)
{
    MachineLock lock;
    setLatch(m_model.outputs.first + port, levels);
    watchInputs();
}

// Keeps the copy that the kernel driver keeps.
void DigitalLines::setLatch(uint32_t port, uint8_t levels)
{
    m_latches.at(port) = levels;
    if (m_model.outputCopy != 0) {
        m_card.block.set(m_model.outputCopy + port, levels);
    }
}

void DigitalLines::setDirection(uint32_t port, uint8_t outputLines)
{
    const uint8_t code = outputLines & 0x11;
    m_directions[port] = outputLines;
    m_card.block.set(m_model.directions.offset + port, m_model.directionCodes ? code : outputLines);
    if (m_model.descriptors != 0) {
        m_card.registers.set(m_model.descriptors + 16 * port, code);
    }
}

uint8_t DigitalLines::level(uint32_t port, double seconds) const
{
    const uint8_t applied = m_applied[port] ? m_applied[port](seconds) : 0;
    const uint8_t own = m_directions[port] != 0 ? outputs(port) : 0;
    return uint8_t(own | (applied & ~m_directions[port])) & m_model.inputs.lines;
}

uint8_t DigitalLines::level(uint32_t port) const
{
    return level(port, m_card.clock.seconds());
}

uint8_t DigitalLines::sample(uint32_t port, double seconds) const
{
    const uint8_t inversion =
        m_model.inversion != 0 ? m_card.block.get<uint8_t>(m_model.inversion + port) : 0;
    return level(port, seconds) ^ inversion;
}

// The time counts seconds without a request.
void DigitalLines::checkWatchdog()
{
    const Field lines = m_card.family.watchdog;
    if (lines.size == 0) {
        return;
    }
    const Field pattern = {lines.offset + lines.size, lines.size};
    const uint64_t time = m_card.block.get<uint32_t>((pattern.offset + pattern.size + 3) / 4 * 4);
    if (time == 0 || m_card.clock.now() - m_lastRequest < time * 1'000'000) {
        return;
    }
    for (uint32_t port = 0; port < m_model.outputs.count; port++) {
        if (const uint8_t guarded = setting(lines, port)) {
            setLatch(port, uint8_t((m_latches[port] & ~guarded) | (setting(pattern, port) & guarded)));
            m_card.watchdogFired = true;
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Interrupts

void DigitalLines::watchInputs()
{
    const Ports before = m_seen;
    for (uint32_t port = 0; port < m_model.inputs.count; port++) {
        m_seen[port] = level(port);
    }
    if (m_seen == before || !m_card.present()) {
        return;
    }
    uint32_t interrupt = 0;
    for (uint32_t record = 0; record < m_events.size(); record++) {
        const EventId event = m_events[record];
        if (happens(event, interrupt, before)) {
            takeSnapshot(event, record);
            if (onEvent) {
                onEvent(event);
            }
            m_card.signal(event);
        }
        interrupt += event < EvtDiCosintPort000;
    }
}

// `interrupt` counts the channels that have one, up to that of this event.
bool DigitalLines::happens(EventId event, uint32_t interrupt, const Ports& before) const
{
    if (event >= EvtDiPmintPort000) {
        const uint32_t port = event - EvtDiPmintPort000;
        const uint8_t mask = setting(m_model.patternMasks, port);
        const uint8_t pattern = setting(m_model.patternValues, port) & mask;
        return (m_seen[port] & mask) == pattern && (before[port] & mask) != pattern;
    }
    if (event >= EvtDiCosintPort000) {
        const uint32_t port = event - EvtDiCosintPort000;
        return ((m_seen[port] ^ before[port]) & setting(m_model.changeMasks, port)) != 0;
    }
    const uint32_t channel = event - EvtDiintChannel000;
    const bool isHigh = m_seen[channel / 8] >> channel % 8 & 1;
    const bool wasHigh = before[channel / 8] >> channel % 8 & 1;
    return isHigh != wasHigh && (edgesOf(channel, interrupt) & (isHigh ? RisingEdge : FallingEdge)) != 0;
}

uint32_t DigitalLines::edgesOf(uint32_t channel, uint32_t interrupt) const
{
    const auto isSet = [&](Field masks) { return (setting(masks, channel / 8) >> channel % 8 & 1) != 0; };
    if (channel / 8 < m_model.edgeChoice.size) {
        return isSet(m_model.edgeChoice) ? FallingEdge : RisingEdge;
    }
    return setting(m_model.edgeCodes, interrupt) | (isSet(m_model.rising) ? RisingEdge : ActiveNone) |
           (isSet(m_model.falling) ? FallingEdge : ActiveNone);
}

void DigitalLines::takeSnapshot(EventId event, uint32_t record)
{
    const auto armed = m_armed.find(event);
    if (armed == m_armed.end()) {
        return;
    }
    const uint32_t at = m_model.events.snapshots + record * m_model.events.recordSize;
    for (uint32_t i = 0; i < armed->second.count; i++) {
        const uint32_t port = (armed->second.first + i) % m_model.inputs.count;
        m_card.block.set(at + i, sample(port, m_card.clock.seconds()));
    }
}

// 0 beyond the field's end.
uint8_t DigitalLines::setting(Field field, uint32_t index) const
{
    return index < field.size ? m_card.block.get<uint8_t>(field.offset + index) : 0;
}

} // namespace sim
