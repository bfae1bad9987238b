// The rings of buffered counters, and the events by which programs follow and move their positions.
#include "drivers/common/counter/buffered_counters.h"
#include "drivers/common/device/patience.h"

uint32_t BufferedCounters::ringField(uint32_t counter, uint32_t field) const
{
    return m_buffered.rings + counter * m_buffered.ring.size + field;
}

uint32_t BufferedCounters::ringWord(uint32_t counter, uint32_t field) const
{
    return m_kernel.read<uint32_t>(ringField(counter, field));
}

BufferedCounters::Stretch BufferedCounters::unreadWords(uint32_t counter, bool isFull) const
{
    const CounterRingLayout& ring = m_buffered.ring;
    // The flag first: with an older position than its own, an empty ring would pass for a full one.
    const bool wrapped = ringWord(counter, ring.wrapped) != 0 || isFull;
    const uint32_t written = ringWord(counter, ring.written);
    const uint32_t read = ringWord(counter, ring.read);
    if (written > read) {
        return {written - read, read};
    }
    return {wrapped ? ringWord(counter, ring.length) + written - read : 0, read};
}

BufferedCounters::Stretch BufferedCounters::unread(uint32_t counter)
{
    return unreadWords(counter, false);
}

void BufferedCounters::moveOn(uint32_t counter, uint32_t position, uint32_t samples, uint32_t wrapped)
{
    const uint32_t length = ringWord(counter, m_buffered.ring.length);
    if (length == 0) {
        return;
    }
    const uint64_t next = ringWord(counter, position) + uint64_t(samples) * sampleWords(counter);
    if (next >= length) {
        m_kernel.setWord(ringField(counter, m_buffered.ring.wrapped), wrapped);
    }
    m_kernel.setWord(ringField(counter, position), uint32_t(next % length));
}

// ---------------------------------------------------------------------------------------------
// Data

ErrorCode BufferedCounters::checkTransfer(uint32_t counter, const void* data) const
{
    if (counter >= m_count) {
        return ErrorParamOutOfRange;
    }
    if (!m_rings[counter].data()) {
        return ErrorFuncNotInited;
    }
    return data ? Success : ErrorBufferIsNull;
}

BufferedCounters::Pieces BufferedCounters::firstSamples(uint32_t counter, Stretch words,
                                                        uint32_t& samples) const
{
    const Mapping& memory = m_rings[counter];
    const size_t length =
        std::min<size_t>(ringWord(counter, m_buffered.ring.length), memory.size() / sizeof(uint32_t));
    if (words.offset >= length) {
        samples = 0;
        return {};
    }
    const uint32_t width = sampleWords(counter);
    samples = std::min(samples, uint32_t(std::min<size_t>(words.count, length)) / width);
    const size_t count = size_t(samples) * width;
    const size_t beforeEnd = std::min(count, length - words.offset);
    auto* const ring = reinterpret_cast<uint32_t*>(memory.data());
    return {std::span(ring + words.offset, beforeEnd), std::span(ring, count - beforeEnd)};
}

ErrorCode BufferedCounters::BfdCtGetData(uint32_t counter, uint32_t& count, void* data, double* startTime,
                                         void*)
{
    if (startTime) {
        *startTime = 0;
    }
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkTransfer(counter, data)) {
        return result;
    }
    if (!copyOut(modeInForce(counter), firstSamples(counter, unread(counter), count), data)) {
        count = 0;
    }
    return Success;
}

bool BufferedCounters::copyOut(CounterCapability mode, const Pieces& pieces, void* data) const
{
    if (mode != CapBfdEventCounter && mode != CapBfdUdCounter) {
        return false;
    }
    std::ranges::copy(pieces | std::views::join, static_cast<uint32_t*>(data));
    return true;
}

// ---------------------------------------------------------------------------------------------
// Events

BufferedCounters::CounterEvent BufferedCounters::splitEvent(EventId id)
{
    if (id < EvtCiDataReady0) {
        return {id, 0};
    }
    const uint32_t counter = uint32_t(id - EvtCiDataReady0) % MAX_CNTR_CH_COUNT;
    return {EventId(uint32_t(id) - counter), counter};
}

ErrorCode BufferedCounters::EventGetStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = CounterModule::EventGetStatus(id, status)) {
        return result;
    }
    status.General.rParam = 0;
    describeEvent(splitEvent(id), status);
    return Success;
}

void BufferedCounters::describeEvent(CounterEvent event, EventStatus& status)
{
    const uint32_t counter = event.counter;
    const CounterRingLayout& ring = m_buffered.ring;
    if (event.kind == EvtCiDataReady) {
        report(counter, unread(counter), status);
    } else if (event.kind == EvtCiOverrun) {
        report(counter, {ringWord(counter, ring.overrunCount), ringWord(counter, ring.overrunOffset)},
               status);
    } else if (event.kind == EvtCntrStopped) {
        status.CntrStoped.Stopped = hasStopped(counter);
        report(counter, unreadWords(counter, false), status);
    }
}

void BufferedCounters::report(uint32_t counter, Stretch words, EventStatus& status) const
{
    status.CntrStoped.DataCount = words.count / sampleWords(counter);
    status.CntrStoped.DataOffset = words.offset / sampleWords(counter);
}

ErrorCode BufferedCounters::EventClearFlag(EventId id, EventStatus& status)
{
    std::unique_lock hold(m_kernel);
    if (!hasFlag(id)) {
        return ErrorEventNotSpted;
    }
    const CounterEvent event = splitEvent(id);
    if (acknowledgeEvent(event, status)) {
        CounterModule::EventClearFlag(id, status);
    }
    // A run with an end fills its ring once.
    const bool isReadToEnd = event.kind == EvtCiDataReady && status.CntrStoped.DataCount != 0 &&
                             parameter(m_buffered.layout.sectionCounts, event.counter) != 0 &&
                             ringWord(event.counter, m_buffered.ring.read) == 0;
    if (isReadToEnd || event.kind == EvtCntrStopped) {
        hold.unlock(); // the rest of the device works on
        awaitEnd([&] { return isRunning(event.counter); });
    }
    return Success;
}

bool BufferedCounters::acknowledgeEvent(CounterEvent event, const EventStatus& status)
{
    if (event.kind == EvtCiDataReady) {
        forgetLostRound(event.counter, status.CntrStoped.DataCount);
        moveOn(event.counter, m_buffered.ring.read, status.CntrStoped.DataCount, 0);
    } else if (event.kind == EvtCiOverrun) {
        forgetLostRound(event.counter, 0);
    }
    return true;
}

// With the writer ahead of the reader, also after this read, the wrap flag tells of a round that is lost.
// Who goes on must be rid of it, or would get the whole ring once more on catching up.
void BufferedCounters::forgetLostRound(uint32_t counter, uint32_t samplesRead)
{
    const CounterRingLayout& ring = m_buffered.ring;
    const bool wrapped = ringWord(counter, ring.wrapped) != 0; // before the writer's position
    const uint32_t written = ringWord(counter, ring.written);
    const uint32_t read = ringWord(counter, ring.read);
    if (wrapped && written > read && written - read >= uint64_t(samplesRead) * sampleWords(counter)) {
        m_kernel.clearFlag(ringField(counter, ring.wrapped));
    }
}
