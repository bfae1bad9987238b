// The parameters of buffered counters. The module keeps them until it prepares, or until a write asks for
// them to be sent.
#include <bit>

#include "drivers/common/counter/buffered_counters.h"

void BufferedCounters::reload()
{
    for (uint32_t i = 0; i < m_parameters.size(); i++) {
        m_parameters[i] = wordOf(i, m_buffered.parameters);
    }
    if (m_parameters[kMask] == 0) { // nobody has chosen any
        chooseRange();
    }
}

uint32_t& BufferedCounters::parameter(uint32_t list, uint32_t counter)
{
    return m_parameters[list / sizeof(uint32_t) + counter];
}

CounterCapability BufferedCounters::chosenMode(uint32_t counter) const
{
    return CounterCapability(m_parameters[m_buffered.layout.modes / sizeof(uint32_t) + counter]);
}

// A program may have sent another mode since the ring was made.
CounterCapability BufferedCounters::modeInForce(uint32_t counter) const
{
    if (m_rings[counter].data()) {
        return m_ringModes[counter];
    }
    return CounterCapability(wordOf(counter, m_buffered.parameters + m_buffered.layout.modes));
}

ErrorCode BufferedCounters::accessProperty(const PropertyAccess& access)
{
    const CounterParameterLayout& layout = m_buffered.layout;
    switch (access.id) {
    case CFG_ScanChannelStart:
        return access.reads() ? access.answer(scanStart()) : writeRange(access, kStart);
    case CFG_ScanChannelCount:
        return access.reads() ? access.answer(scanCount()) : writeRange(access, kCount);
    case CFG_ScanEnabledChannels:
        return access.reads() ? access.answerMask(chosenCounters(), m_count) : writeEnabledCounters(access);
    case CFG_SamplingClockSources:
        return accessList(access, layout.clockSources, m_buffered.clockSource, chosenCounters());
    case CFG_RecordSectionLengthes:
        return accessList(access, layout.sectionLengths);
    case CFG_RecordSectionCounts:
        return accessList(access, layout.sectionCounts);
    case CFG_BufferedModeOfCounters:
        return accessList(access, layout.modes, m_buffered.mode);
    default:
        return CounterModule::accessProperty(access);
    }
}

ErrorCode BufferedCounters::finishWrite(const PropertyAccess& access, ErrorCode verdict)
{
    const ErrorCode sent = access.applies() ? FctPrepareHardware() : Success;
    return sent ? sent : verdict;
}

// Start and count stay as they were written, so that a program may set them in either order.
ErrorCode BufferedCounters::writeRange(const PropertyAccess& access, uint32_t word)
{
    if (ErrorCode result = access.take(m_parameters[word])) {
        return result;
    }
    chooseRange();
    const bool fits = m_parameters[word] == (word == kStart ? scanStart() : scanCount());
    return finishWrite(access, fits ? Success : WarningPropValueOutOfRange);
}

ErrorCode BufferedCounters::writeEnabledCounters(const PropertyAccess& access)
{
    uint32_t mask = 0;
    if (ErrorCode result = access.takeMask(mask, m_count)) {
        return result;
    }
    m_parameters[kMask] = mask;
    if (mask != 0) {
        m_parameters[kStart] = uint32_t(std::countr_zero(mask));
        m_parameters[kCount] = uint32_t(std::popcount(mask));
    }
    return finishWrite(access, Success);
}

ErrorCode BufferedCounters::accessList(const PropertyAccess& access, uint32_t list, WordRule rule,
                                       uint32_t testedCounters)
{
    if (access.reads()) {
        return access.answer(&parameter(list, 0), m_count);
    }
    uint32_t values[MAX_CNTR_CH_COUNT];
    const auto judge = [&](uint32_t counter, uint32_t& value) {
        return (testedCounters >> counter & 1) != 0 ? rule(counter, value) : Success;
    };
    if (ErrorCode result = access.takeList(values, &parameter(list, 0), m_count, judge)) {
        return result;
    }
    std::copy_n(values, m_count, &parameter(list, 0));
    return finishWrite(access, Success);
}
