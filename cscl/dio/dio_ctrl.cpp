#include "cscl/dio/dio_ctrl.h"

#include <algorithm>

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
    const int32_t count = m_features.portCount();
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
    const std::lock_guard lock(m_listsLock);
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
    const std::lock_guard lock(m_listsLock);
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
        const auto event = EventId(family + int32_t(source.tag));
        const ErrorCode failure = isEnabled ? m_snapshots.start(event) : Success;
        result = failure ? failure : result;
    };
    const std::lock_guard lock(m_listsLock);
    for (DiintChannelImpl& channel : m_interruptChannels.elements) {
        armIf(channel.isEnabled(), EvtDiInterrupt, channel);
    }
    for (const DiCosintPortImpl& port : m_changePorts.elements) {
        armIf(port.mask(CFG_DiCosintEnabledChannels), EvtDiStatusChange, port);
    }
    for (const DiPmintPortImpl& port : m_patternPorts.elements) {
        armIf(port.mask(CFG_DiPmintEnabledChannels), EvtDiPatternMatch, port);
    }
    return result;
}

// Of all ports, or not at all.
ErrorCode InstantDiCtrlImpl::startSnapshots(DaqModule& module, EventId event,
                                            std::span<const std::byte>& memory)
{
    const size_t ports = m_ports.elements.size();
    uint8_t* levels = nullptr;
    const ErrorCode result =
        static_cast<DaqDioModule&>(module).DiSnapStart(event, 0, uint32_t(ports), &levels);
    if (result == Success && levels) {
        memory = std::as_bytes(std::span(levels, ports));
    }
    return result;
}

void InstantDiCtrlImpl::OnKernEvent(EventId event)
{
    const EventId family = familyOf(event);
    DiSnapEventArgs args = {event, event - family, 0, {}};
    args.Length = int32_t(m_snapshots.copy(event, std::as_writable_bytes(std::span(args.Data))));
    if (args.Length != 0) {
        fireAndClear(family, event, &args);
    } else {
        clearEvent(module(), event);
    }
}
