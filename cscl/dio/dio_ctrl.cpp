#include "cscl/dio/dio_ctrl.h"

#include <algorithm>
#include <string.h>
#include <utility>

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
    const ErrorCode result = (dio().get()->*read)(uint32_t(port), existing, value);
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

// The module is told before the handlers are waited for, since one of them may let go of it. Events stay in
// the table until then, so that such a handler can't arm them again.
ErrorCode InstantDiCtrlImpl::SnapStop()
{
    ErrorCode result = Success;
    std::vector<EventId> disarmed;
    std::unique_lock lock(m_snapshotsLock);
    disarmed.reserve(m_snapshots.size());
    for (auto& [event, snapshot] : m_snapshots) {
        if (std::exchange(snapshot, nullptr)) {
            events().withdraw(event, ForHandlers);
            const ErrorCode failure = stopSnapshots(*this, event);
            result = failure ? failure : result;
            disarmed.push_back(event);
        }
    }
    lock.unlock();
    for (EventId event : disarmed) {
        events().await(event);
    }
    lock.lock();
    for (EventId event : disarmed) {
        m_snapshots.erase(event);
    }
    return result;
}

bool InstantDiCtrlImpl::copySnapshot(EventId event, DiSnapEventArgs& args)
{
    const std::lock_guard lock(m_snapshotsLock);
    const auto entry = m_snapshots.find(event);
    if (entry == m_snapshots.end() || !entry->second) {
        return false;
    }
    memcpy(args.Data, entry->second, size_t(args.Length));
    return true;
}

void InstantDiCtrlImpl::OnKernEvent(EventId event)
{
    const EventId family = familyOf(event);
    DiSnapEventArgs args = {event, event - family, int32_t(m_ports.elements.size()), {}};
    if (copySnapshot(event, args)) {
        fireAndClear(family, event, &args);
    } else {
        clearEvent(module(), event);
    }
}
