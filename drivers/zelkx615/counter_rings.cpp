// The rings of the KX-615's counters. They lie in the kernel driver's memory. Pulses take two words each,
// their high and their low time; those to be played go the other way, from the program to the card.
#include "drivers/zelkx615/counters.h"
#include "linux/ioctls.h"

namespace {

constexpr uint32_t kFull = 24; // a further flag in the record of a ring

} // namespace

uint32_t Kx615Counters::wordsPerSample(CounterCapability mode) const
{
    return mode == CapBfdPwMeter || mode == CapBfdPwModulator ? 2 : 1;
}

// ---------------------------------------------------------------------------------------------
// Preparing and starting

uint64_t Kx615Counters::planRing(uint32_t counter, uint32_t wanted)
{
    const auto plays = [this](uint32_t chosen) { return chosenMode(chosen) == CapBfdPwModulator; };
    // Only the program knows how many pulses it will play. Until it tells, nothing at all is prepared.
    if (chosenMode(counter) == CapNone ||
        (wanted == 0 && std::ranges::any_of(countersOf(chosenCounters()), plays))) {
        return 0;
    }
    if (!plays(counter)) {
        return BufferedCounters::planRing(counter, wanted);
    }
    uint32_t& sectionLength = parameter(m_buffered.layout.sectionLengths, counter);
    if (sectionLength == 0 || sectionLength > wanted) {
        sectionLength = wanted - wanted / 2;
    }
    return wanted;
}

bool Kx615Counters::attachRing(uint32_t counter, uint32_t bytes)
{
    Mapping& ring = m_rings[counter];
    ring.unmap();
    const uint32_t request[] = {counter, 0, 0, 0}; // neither a size nor an address
    if (!m_kernel.request(IOCTL_FCT_SET_BUFFER, request) ||
        !ring.map(m_kernel, uint64_t(counter + 1) * kRingSpacing, bytes)) {
        return false;
    }
    memset(ring.data(), 0, bytes);
    return true;
}

// A ring that nobody has written gets one slow pulse.
void Kx615Counters::beforeStart(uint32_t counter)
{
    const std::span<const uint8_t> ring(m_rings[counter].data(), m_rings[counter].size());
    if (modeInForce(counter) == CapBfdPwModulator && std::ranges::all_of(ring, std::logical_not())) {
        PulseWidth slowPulse = {100, 100};
        uint32_t count = 1;
        BfdCtSetData(counter, &slowPulse, count);
    }
}

// ---------------------------------------------------------------------------------------------
// Data

BufferedCounters::Stretch Kx615Counters::unread(uint32_t counter)
{
    const CounterRingLayout& ring = m_buffered.ring;
    const bool isFull =
        ringWord(counter, kFull) != 0 && ringWord(counter, ring.written) <= ringWord(counter, ring.read);
    if (isFull) {
        m_kernel.clearFlag(ringField(counter, kFull));
    }
    return unreadWords(counter, isFull);
}

bool Kx615Counters::copyOut(CounterCapability mode, const Pieces& pieces, void* data) const
{
    if (mode != CapBfdPwMeter) {
        return BufferedCounters::copyOut(mode, pieces, data);
    }
    std::ranges::transform(pieces | std::views::join, static_cast<double*>(data),
                           [](uint32_t ticks) { return ticks * kCounterTick; });
    return true;
}

PlayedRing Kx615Counters::playedRing(uint32_t counter) const
{
    const CounterRingLayout& ring = m_buffered.ring;
    return {.wrapped = ringWord(counter, ring.wrapped) != 0,
            .played = ringWord(counter, ring.read),
            .filled = ringWord(counter, ring.written),
            .length = ringWord(counter, ring.length)};
}

ErrorCode Kx615Counters::BfdCtSetData(uint32_t counter, void* data, uint32_t& count)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkTransfer(counter, data)) {
        return result;
    }
    if (modeInForce(counter) != CapBfdPwModulator) {
        count = 0;
        return Success;
    }
    const PlayedRing ring = playedRing(counter);
    const Pieces pieces = firstSamples(counter, {ring.room(), ring.filled}, count);
    const auto* times = static_cast<const double*>(data);
    for (uint32_t& code : pieces | std::views::join) {
        double time = *times++;
        kPulseTime.encode(time, code);
    }
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Events

void Kx615Counters::describeEvent(CounterEvent event, EventStatus& status)
{
    const uint32_t counter = event.counter;
    const PlayedRing ring = playedRing(counter);
    if (event.kind == EvtCoDataTransmitted) {
        report(counter, {ring.room(), ring.filled}, status);
    } else if (event.kind == EvtCoUnderrun) {
        report(counter, ring.missed() != 0 ? Stretch{ring.missed(), ring.filled} : Stretch{}, status);
        m_toldOffsets[counter] = status.CntrStoped.DataOffset;
    } else if (event.kind == EvtCoCacheEmptied) {
        status.General.lParam = 1;
    } else if (event.kind == EvtCoTransStopped) {
        status.General.lParam = 0;
    } else if (event.kind == EvtCntrStopped && modeInForce(counter) == CapBfdPwModulator) {
        status.CntrStoped = {.DataCount = hasStopped(counter), .DataOffset = 0, .Stopped = 0};
    } else {
        BufferedCounters::describeEvent(event, status);
    }
}

bool Kx615Counters::acknowledgeEvent(CounterEvent event, const EventStatus& status)
{
    const auto& told = status.CntrStoped;
    switch (event.kind) {
    case EvtCoDataTransmitted:
        moveOn(event.counter, m_buffered.ring.written, told.DataCount, 1);
        return true;
    case EvtCoUnderrun: {
        // What the ring holds counts as pulses for one more round, unless the program has written since.
        // Without a count, the underrun that was told last is meant.
        const PlayedRing ring = playedRing(event.counter);
        const uint32_t pulse = told.DataCount != 0 ? told.DataOffset : m_toldOffsets[event.counter];
        if (ring.missed() != 0 && ring.filled == pulse * wordsPerSample(CapBfdPwModulator)) {
            m_kernel.setWord(ringField(event.counter, m_buffered.ring.wrapped), 1);
        }
        return true;
    }
    case EvtCoTransStopped:
    case EvtCntrStopped:
        return false;
    default:
        return BufferedCounters::acknowledgeEvent(event, status);
    }
}
