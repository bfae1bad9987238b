#include "cscl/cntr/cntr_ctrl.h"

#include <string.h>

#include "cscl/base/event_monitor.h"

ErrorCode CntrCtrlBaseImpl::onSelected()
{
    const int32_t count = std::min(int32_t(GetChannelCountMax(module())), MAX_CNTR_CH_COUNT);
    if (count < 1) {
        return ErrorFuncNotSpted;
    }
    m_features.kinds = suitableKinds(module());
    m_channels.elements.clear();
    for (int32_t counter = 0; counter < count; counter++) {
        m_channels.elements.push_back({{this, uint32_t(counter)}});
    }
    m_counterCount = count;
    m_enabled = false; // a call that met the last device's release may have set it
    return Success;
}

void CntrCtrlBaseImpl::beforeRelease()
{
    m_channelStart = -1;
    m_channelCount = 1;
    m_enabled = false;
}

ErrorCode CntrCtrlBaseImpl::setEnabled(bool enabled)
{
    const std::lock_guard lock(m_ctrlLock);
    if (const ErrorCode refusal = checkBound()) {
        return refusal;
    }
    // This also disables a control whose run has ended, or which has lost its buffer.
    const bool isRunning = getState() == Running;
    if (enabled && m_enabled && isRunning) {
        return Success;
    }
    m_enabled = enabled;
    return m_channelStart >= 0 ? StartCounter(enabled) : Success;
}

NosFltChannelImpl* CntrCtrlBaseImpl::getNoiseFilter()
{
    const size_t counter = uint32_t(m_channelStart);
    const bool exists = counter < std::size(m_noiseFilters);
    return exists && m_features.offers(CFG_FeatureNoiseFilterOfChannels) ? &m_noiseFilters[counter] : nullptr;
}

bool CntrCtrlBaseImpl::IsValidChannel() const
{
    return m_channelStart >= 0 && m_channelStart < counterCount() && m_channelCount >= 1 &&
           m_channelCount <= counterCount();
}

// ---------------------------------------------------------------------------------------------
// The range of an instant control

ErrorCode InstantCntrCtrlImpl::setChannelStart(int32_t start)
{
    if (const ErrorCode refusal = checkBound()) {
        return refusal;
    }
    if (start >= counterCount()) {
        return ErrorParamOutOfRange;
    }
    if (start >= 0 && !(counterKinds(module(), start) & kind().bit)) {
        return ErrorFuncNotSpted;
    }
    return setRange(m_channelStart, start);
}

ErrorCode InstantCntrCtrlImpl::setChannelCount(int32_t count)
{
    if (const ErrorCode refusal = checkBound()) {
        return refusal;
    }
    return count < 1 || count > counterCount() ? ErrorParamOutOfRange : setRange(m_channelCount, count);
}

// Sets the start or the count.
ErrorCode InstantCntrCtrlImpl::setRange(std::atomic<int32_t>& part, int32_t value)
{
    std::unique_lock lock(m_ctrlLock);
    if (const ErrorCode refusal = checkBound()) {
        return refusal;
    }
    if (part == value) {
        return Success;
    }
    if (const ErrorCode failure = getState() == Running ? StartCounter(false) : Success) {
        return failure;
    }
    const std::vector<EventId> heard = m_event ? kernelEvents(*m_event) : std::vector<EventId>();
    for (EventId event : heard) {
        events().withdraw(event, ForHandlers);
    }
    part = value;
    forgetLastValues();
    if (m_event) {
        listenForHandlers(*m_event);
    }
    const ErrorCode result = IsValidChannel() ? StartCounter(true) : Success;
    lock.unlock();
    endSnapshots(); // before a handler that is waited for begins new ones
    for (EventId event : heard) {
        events().await(event);
    }
    return result;
}

ErrorCode InstantCntrCtrlImpl::StartCounter(bool start)
{
    if (!IsValidChannel()) {
        return ErrorParamOutOfRange;
    }
    const uint32_t first = uint32_t(m_channelStart);
    const uint32_t count = uint32_t(m_channelCount);
    if (getState() == Running) {
        if (const ErrorCode result = counters()->CtReset(first, count); ZelFailed(result)) {
            return result;
        }
        m_state = Stopped;
    }
    if (!start || !m_enabled) {
        return Success;
    }
    const uint32_t removalsBefore = removals();
    const ErrorCode result = events().startRun([&] { return m_startOperation(counters(), first, count); });
    if (result == Success) {
        keepWorkSince(removalsBefore);
        m_state = Running;
    }
    return result;
}

void InstantCntrCtrlImpl::RefreshState()
{
    const std::lock_guard lock(m_ctrlLock);
    forgetLostWork();
}

void InstantCntrCtrlImpl::beforeRelease()
{
    endSnapshots();
    const std::lock_guard lock(m_ctrlLock);
    StartCounter(false);
    forgetLastValues();
    CntrCtrlBaseImpl::beforeRelease();
}

// ---------------------------------------------------------------------------------------------
// Events

// Of the counters in the range.
std::vector<EventId> InstantCntrCtrlImpl::kernelEvents(EventId event)
{
    std::vector<EventId> events;
    for (int32_t i = 0; IsValidChannel() && i < m_channelCount; i++) {
        events.push_back(EventId(event + (m_channelStart + i) % counterCount()));
    }
    return events;
}

// A device may raise events only for counters that are started when somebody listens.
void InstantCntrCtrlImpl::addEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    if (!IsValidEvent(event) || !handler) {
        DaqCtrlBaseImpl::addEventHandler(event, handler, user);
        return;
    }
    const std::lock_guard lock(m_ctrlLock);
    const bool isFirst = !UserEventManager::IsExist(sender(), event);
    UserEventManager::Add(sender(), event, handler, user);
    if (listenForHandlers(event) && isFirst) {
        StartCounter(true);
    }
}

void InstantCntrCtrlImpl::OnKernEvent(EventId event)
{
    const EventId ofCounter0 = *m_event;
    CntrEventArgs args = {event, event - ofCounter0};
    fireAndClear(ofCounter0, event, &args);
}

// ---------------------------------------------------------------------------------------------
// Reading

void InstantCntrCtrlImpl::forgetLastValues()
{
    const std::lock_guard lock(m_lastValuesLock);
    memset(m_lastValues, 0, sizeof m_lastValues);
}

ErrorCode readPulseWidths(DaqCtModule& counters, uint32_t start, uint32_t count, PulseWidth* values)
{
    double high[MAX_CNTR_CH_COUNT] = {};
    double low[MAX_CNTR_CH_COUNT] = {};
    const ErrorCode result = counters.PiRead(start, count, high, low);
    for (uint32_t i = 0; i < count; i++) {
        values[i] = {high[i], low[i]};
    }
    return result;
}
