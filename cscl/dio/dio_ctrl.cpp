#include "cscl/dio/dio_ctrl.h"

#include <algorithm>
#include <string.h>

#include "cscl/dio/shared_snapshots.h"
#include "xdev/event_status.h"

namespace {

// The event of all channels or ports that an event of one of them belongs to.
EventId familyOf(EventId event)
{
    if (event >= EvtDiPatternMatch) {
        return EvtDiPatternMatch;
    }
    return event >= EvtDiStatusChange ? EvtDiStatusChange : EvtDiInterrupt;
}

} // namespace

ErrorCode DioCtrlBaseImpl::onSelected()
{
    const int32_t count = std::min(m_features.portCount(), MAX_DIO_PORT_COUNT);
    for (int32_t port = 0; port < count; port++) {
        m_ports.elements.push_back({{{this, uint32_t(port)}}});
    }
    return count > 0 ? Success : ErrorFuncNotSpted;
}

ErrorCode DioCtrlBaseImpl::readBit(ReadBit read, int32_t port, int32_t bit, uint8_t& value)
{
    const uint32_t existing = uint32_t(bit) % kChannelsPerPort;
    const ErrorCode result = (dio().*read)(uint32_t(port), existing, value);
    return result == Success && existing != uint32_t(bit) ? WarningParamOutOfRange : result;
}

ErrorCode InstantDoCtrlImpl::onSelected()
{
    return m_features.supports(hasOutputs) ? DioCtrlBaseImpl::onSelected() : ErrorFuncNotSpted;
}

ErrorCode InstantDiCtrlImpl::onSelected()
{
    if (!m_features.supports(hasInputs)) {
        return ErrorFuncNotSpted;
    }
    const ErrorCode result = DioCtrlBaseImpl::onSelected();

    // One object for each channel, or port, with a flag that is set.
    const auto fill = [this](auto& list, PropertyId flagsOfChannels, size_t flagsPerObject) {
        DaqProperty property(module(), flagsOfChannels);
        const std::span<uint8_t> flags = property.elements<uint8_t>();
        const size_t count = std::min(flags.size(), m_ports.elements.size() * kChannelsPerPort);
        for (size_t channel = 0; channel < count; channel++) {
            const auto tag = uint32_t(channel / flagsPerObject);
            if (flags[channel] && (list.elements.empty() || list.elements.back().tag != tag)) {
                auto& object = list.elements.emplace_back();
                object.owner = this;
                object.tag = tag;
            }
        }
    };
    fill(m_noiseFilter, CFG_FeatureNoiseFilterOfChannels, 1);
    fill(m_interruptChannels, CFG_FeatureDiintOfChannels, 1);
    fill(m_changePorts, CFG_FeatureDiCosintOfChannels, kChannelsPerPort);
    fill(m_patternPorts, CFG_FeatureDiPmintOfChannels, kChannelsPerPort);
    return result;
}

void InstantDiCtrlImpl::beforeRelease()
{
    SnapStop();
    m_noiseFilter.elements.clear();
    m_interruptChannels.elements.clear();
    m_changePorts.elements.clear();
    m_patternPorts.elements.clear();
    DioCtrlBaseImpl::beforeRelease();
}

ErrorCode InstantDiCtrlImpl::SnapStart()
{
    if (!m_features.offers(CFG_FeatureDiintOfChannels) && !m_features.offers(CFG_FeatureDiCosintOfChannels) &&
        !m_features.offers(CFG_FeatureDiPmintOfChannels)) {
        return ErrorFuncNotSpted;
    }
    ErrorCode result = Success;
    const auto armIf = [&](bool isEnabled, EventId family, const SubObject& source) {
        const ErrorCode failure = isEnabled ? arm(EventId(family + int32_t(source.tag))) : Success;
        result = failure ? failure : result;
    };
    for (const DiintChannelImpl& channel : m_interruptChannels.elements) {
        armIf(channel.enabled, EvtDiInterrupt, channel);
    }
    for (const DiCosintPortImpl& port : m_changePorts.elements) {
        armIf(port.mask(CFG_DiCosintEnabledChannels), EvtDiStatusChange, port);
    }
    for (const DiPmintPortImpl& port : m_patternPorts.elements) {
        armIf(port.mask(CFG_DiPmintEnabledChannels), EvtDiPatternMatch, port);
    }
    return result;
}

ErrorCode InstantDiCtrlImpl::arm(EventId event)
{
    const std::lock_guard lock(m_snapshotsLock);
    const auto known = m_snapshots.find(event);
    if (known != m_snapshots.end()) {
        return known->second ? Success : ErrorFuncBusy;
    }
    decltype(m_snapshots) entry = {{event, nullptr}}; // its memory first: what is started must be found again
    uint8_t* snapshot = nullptr;
    const ErrorCode started = startSnapshots(*this, event, snapshot);
    ErrorCode result = started;
    if (result == Success) {
        result = snapshot ? events().listen(event, ForHandlers) : ErrorEventNotSpted;
    }
    if (result == Success) {
        entry[event] = snapshot;
        m_snapshots.merge(entry);
        clearEvent(module(), event); // of the time before
    } else if (!ZelFailed(started)) {
        events().withdraw(event, ForHandlers);
        stopSnapshots(*this, event);
    }
    return result;
}

// Events stay in the table until all are disarmed, so that a handler that runs meanwhile can't arm them
// again.
ErrorCode InstantDiCtrlImpl::SnapStop()
{
    ErrorCode result = Success;
    std::vector<EventId> disarmed;
    std::unique_lock lock(m_snapshotsLock);
    for (;;) {
        const auto armed =
            std::ranges::find_if(m_snapshots, [](const auto& entry) { return entry.second != nullptr; });
        if (armed == m_snapshots.end()) {
            break;
        }
        const EventId event = armed->first;
        armed->second = nullptr;
        lock.unlock();
        events().stop(event, ForHandlers);
        const ErrorCode failure = stopSnapshots(*this, event);
        result = failure ? failure : result;
        disarmed.push_back(event);
        lock.lock();
    }
    for (EventId event : disarmed) {
        m_snapshots.erase(event);
    }
    return result;
}

const uint8_t* InstantDiCtrlImpl::snapshotOf(EventId event)
{
    const std::lock_guard lock(m_snapshotsLock);
    const auto entry = m_snapshots.find(event);
    return entry == m_snapshots.end() ? nullptr : entry->second;
}

void InstantDiCtrlImpl::OnKernEvent(EventId event)
{
    const uint8_t* const snapshot = snapshotOf(event); // stays, since `SnapStop` waits for this function
    if (!snapshot) {
        clearEvent(module(), event);
        return;
    }
    const EventId family = familyOf(event);
    DiSnapEventArgs args = {event, event - family, int32_t(m_ports.elements.size()), {}};
    memcpy(args.Data, snapshot, size_t(args.Length));
    fireAndClear(family, event, &args);
}
