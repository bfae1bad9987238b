// The settings of digital lines as programs read and write them. The module keeps none: it sends them to the
// kernel driver, which shows those in force in the shared block.
#include <algorithm>

#include "drivers/common/device/first_failure.h"
#include "drivers/common/digital/dio_module.h"

namespace {

bool isOpenState(uint8_t state)
{
    return state == OpenStateStandard || state == OpenStateAlternative;
}

} // namespace

ErrorCode DioModule::accessProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_DirectionOfPorts:
        return accessDirections(access);
    case CFG_NoiseFilterOverallBlockTime:
        return accessBlockTime(access);
    case CFG_NoiseFilterEnabledChannels:
        return accessMasks(access, m_spec.filter.masks, kSetFilterMasks, m_spec.filter.lines);
    case CFG_DiintTriggerEdgeOfChannels:
        return m_spec.edges.codes.size != 0 ? accessEdgeCodes(access) : accessEdgeMasks(access);
    case CFG_DiintGateEnabledChannels:
        return accessGates(access);
    case CFG_DiCosintEnabledChannels:
        return accessMasks(access, m_spec.changeMasks, kSetChangeMasks);
    case CFG_DiPmintEnabledChannels:
        return accessMasks(access, m_spec.pattern.masks, kSetPatternMasks);
    case CFG_DiPmintValueOfPorts:
        return accessBytes(access, m_spec.pattern.values, kSetPatternValues);
    case CFG_DiOpenStatesOfPorts:
        return accessBytes(access, m_spec.inputs.openStates, kSetOpenStates, isOpenState);
    case CFG_DiInversePorts:
        return accessInversion(access);
    case CFG_DoInitialStateOfPorts:
        return isCard() ? accessOwnBytes(access, m_spec.outputs.initialStates) : accessInitialStates(access);
    case CFG_DoCircuitTypeOfPorts:
        return access.reads() || m_spec.outputs.circuitTypes.size == 0
                   ? answerBytes(access, m_spec.outputs.circuitTypes)
                   : writeCircuitTypes(access);
    default:
        return ErrorPropNotSpted;
    }
}

void DioModule::restore()
{
    const auto sendAgain = [this](Command command, BlockRange range) {
        if (range.size != 0) {
            send(command, range.size, bytesAt(range));
        }
    };
    if (m_spec.directions.masks.size != 0) {
        send(kSetDirections, m_spec.directions.masks.size, directions());
    }
    if (m_spec.filter.blockTime.size != 0) {
        send(kSetBlockTime, m_spec.filter.timeCount, bytesAt(m_spec.filter.blockTime));
    }
    sendAgain(kSetFilterMasks, m_spec.filter.masks);
    sendAgain(kSetRisingEdges, m_spec.edges.rising);
    sendAgain(kSetFallingEdges, m_spec.edges.falling);
    sendAgain(kSetGates, m_spec.edges.gates);
    sendAgain(kSetPatternMasks, m_spec.pattern.masks);
    sendAgain(kSetPatternValues, m_spec.pattern.values);
    sendAgain(kSetCircuitTypes, m_spec.outputs.circuitTypes);
}

// ---------------------------------------------------------------------------------------------
// Settings of ports

ErrorCode DioModule::answerBytes(const PropertyAccess& access, BlockRange range) const
{
    return range.size != 0 ? access.answer(bytesAt(range).data(), range.size) : ErrorPropNotSpted;
}

ErrorCode DioModule::accessBytes(const PropertyAccess& access, BlockRange range, Command command,
                                 IsAccepted isAccepted)
{
    if (range.size == 0 || access.reads()) {
        return answerBytes(access, range);
    }
    PortBytes bytes = {};
    if (ErrorCode result = access.take(bytes.data(), range.size)) {
        return result;
    }
    if (isAccepted && !std::all_of(bytes.begin(), bytes.begin() + range.size, isAccepted)) {
        return ErrorPropValueNotSpted;
    }
    return notify(access, send(command, range.size, bytes));
}

// Settings that the plug-in writes into the block itself.
ErrorCode DioModule::accessOwnBytes(const PropertyAccess& access, BlockRange range)
{
    if (range.size == 0 || access.reads()) {
        return answerBytes(access, range);
    }
    PortBytes bytes;
    if (ErrorCode result = access.take(bytes.data(), range.size)) {
        return result;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    m_kernel.store(range.offset, bytes.data(), range.size);
    return notify(access, Success);
}

ErrorCode DioModule::accessInversion(const PropertyAccess& access)
{
    const BlockRange range = m_spec.inputs.inversion;
    const bool cardLacksInputs = range.offset != 0 && range.size == 0;
    return cardLacksInputs ? ErrorParamNotSpted : accessOwnBytes(access, range);
}

ErrorCode DioModule::accessDirections(const PropertyAccess& access)
{
    const PortDirections& directions = m_spec.directions;
    if (m_spec.busy.directions && (inputRuns() || outputRuns())) {
        return ErrorFuncBusy;
    }
    return accessBytes(access, directions.masks, kSetDirections, directions.isAccepted);
}

// A USB module keeps the states that its outputs get at power-on.
ErrorCode DioModule::accessInitialStates(const PropertyAccess& access)
{
    const BlockRange range = m_spec.outputs.initialStates;
    if (range.size == 0 || access.reads()) {
        return answerBytes(access, range);
    }
    struct {
        uint32_t command = 1; // the states of the outputs
        PortBytes states = {};
    } block;
    if (ErrorCode result = access.take(block.states.data(), range.size)) {
        return result;
    }
    return notify(access, m_kernel.send(IOCTL_DIO_SET_POCFG, &block));
}

ErrorCode DioModule::writeCircuitTypes(const PropertyAccess& access)
{
    const uint32_t ports = m_spec.outputs.ports;
    PortBytes types = {};
    const auto judge = [](uint32_t, uint8_t& type) {
        if (type == DoCircuitStandard || type == DoCircuitAlternative) {
            return Success;
        }
        type = DoCircuitStandard;
        return WarningPropValueNotSpted;
    };
    const ErrorCode warning =
        access.takeList(types.data(), bytesAt(m_spec.outputs.circuitTypes).data(), ports, judge);
    if (ZelFailed(warning)) {
        return warning;
    }
    const ErrorCode result = send(kSetCircuitTypes, ports, types);
    return notify(access, result ? result : warning);
}

ErrorCode DioModule::accessBlockTime(const PropertyAccess& access)
{
    const NoiseFilter& filter = m_spec.filter;
    if (filter.blockTime.size == 0) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        uint32_t code;
        memcpy(&code, bytesAt(filter.blockTime).data(), sizeof code);
        return access.answer(filter.scale->timeOf(code));
    }
    double time;
    if (ErrorCode result = access.take(time)) {
        return result;
    }
    const BlockTimeScale::Choice choice = filter.scale->choose(time);
    PortBytes code = {};
    memcpy(code.data(), &choice.code, sizeof choice.code);
    const ErrorCode result = send(kSetBlockTime, filter.timeCount, code);
    return notify(access, result ? result : choice.answer);
}

// ---------------------------------------------------------------------------------------------
// Settings of channels, of which programs have a byte each

ErrorCode DioModule::accessMasks(const PropertyAccess& access, BlockRange range, Command command,
                                 uint8_t lines)
{
    if (range.size == 0) {
        return ErrorPropNotSpted;
    }
    const auto within = [lines](PortBytes masks) {
        for (uint8_t& mask : masks) {
            mask &= lines;
        }
        return masks;
    };
    const uint32_t channels = std::min(range.size * m_spec.inputs.channelsOfPort, inputChannels());
    if (access.reads()) {
        return access.answer(unpack(within(bytesAt(range))).data(), channels);
    }
    ChannelBytes enabled = {};
    if (ErrorCode result = access.take(enabled.data(), channels)) {
        return result;
    }
    return notify(access, send(command, range.size, within(pack(enabled))));
}

// Gates take nothing but 0 and 1.
ErrorCode DioModule::accessGates(const PropertyAccess& access)
{
    ChannelBytes gated = {};
    const bool written = m_spec.edges.gates.size != 0 && !access.reads();
    if (written && access.take(gated.data(), inputChannels()) == Success && std::ranges::max(gated) > 1) {
        return ErrorPropValueNotSpted;
    }
    return accessMasks(access, m_spec.edges.gates, kSetGates);
}

ErrorCode DioModule::accessEdgeMasks(const PropertyAccess& access)
{
    const InterruptEdges& masks = m_spec.edges;
    if (masks.rising.size == 0) {
        return ErrorPropNotSpted;
    }
    const ChannelBytes rising = unpack(bytesAt(masks.rising));
    const ChannelBytes falling = unpack(bytesAt(masks.falling));
    ChannelBytes inForce = {};
    for (uint32_t channel = 0; channel < inputChannels(); channel++) {
        inForce[channel] = uint8_t(rising[channel] * RisingEdge + falling[channel] * FallingEdge);
    }
    if (access.reads()) {
        return access.answer(inForce.data(), inputChannels());
    }
    ChannelBytes edges = {};
    const auto judge = [&](uint32_t, uint8_t edge) { return checkEdge(edge, masks.accepted); };
    if (ErrorCode result = access.takeList(edges.data(), inForce.data(), inputChannels(), judge)) {
        return result;
    }
    const ErrorCode result =
        firstFailure({send(kSetRisingEdges, masks.rising.size, pack(edges, RisingEdge)),
                      send(kSetFallingEdges, masks.falling.size, pack(edges, FallingEdge))});
    return notify(access, result);
}

// Channels without an interrupt read 0, and what is written to them does not count.
ErrorCode DioModule::accessEdgeCodes(const PropertyAccess& access)
{
    const BlockRange range = m_spec.edges.codes;
    const uint32_t step = m_spec.edges.channelStep;
    PortBytes codes = bytesAt(range);
    ChannelBytes inForce = {};
    for (uint32_t i = 0; i < range.size; i++) {
        inForce[i * step] = codes[i];
    }
    if (access.reads()) {
        return access.answer(inForce.data(), inputChannels());
    }
    ChannelBytes edges = {};
    const auto judge = [&](uint32_t channel, uint8_t edge) {
        const bool hasInterrupt = channel % step == 0 && channel / step < range.size;
        return hasInterrupt ? checkEdge(edge, m_spec.edges.accepted) : Success;
    };
    if (ErrorCode result = access.takeList(edges.data(), inForce.data(), inputChannels(), judge)) {
        return result;
    }
    for (uint32_t i = 0; i < range.size; i++) {
        codes[i] = edges[i * step];
    }
    return notify(access, send(kSetEdgeCodes, range.size, codes));
}

ErrorCode DioModule::checkEdge(uint8_t edge, std::span<const ActiveSignal> accepted)
{
    return std::ranges::count(accepted, ActiveSignal(edge)) != 0 ? Success : ErrorPropValueNotSpted;
}

DioModule::ChannelBytes DioModule::unpack(const PortBytes& masks)
{
    ChannelBytes channels;
    for (uint32_t channel = 0; channel < channels.size(); channel++) {
        channels[channel] = masks[channel / kPortWidth] >> channel % kPortWidth & 1;
    }
    return channels;
}

DioModule::PortBytes DioModule::pack(const ChannelBytes& channels, uint8_t bits)
{
    PortBytes masks = {};
    for (uint32_t channel = 0; channel < channels.size(); channel++) {
        if ((channels[channel] & bits) != 0) {
            masks[channel / kPortWidth] |= uint8_t(1u << channel % kPortWidth);
        }
    }
    return masks;
}

// ---------------------------------------------------------------------------------------------
// To and from the kernel driver

// Zeros follow them.
DioModule::PortBytes DioModule::bytesAt(BlockRange range) const
{
    PortBytes bytes = {};
    std::copy_n(m_kernel.block() + range.offset, range.size, bytes.begin());
    return bytes;
}

ErrorCode DioModule::send(Command command, uint32_t count, const PortBytes& bytes) const
{
    const struct {
        uint32_t code;
        uint32_t firstPort;
        uint32_t count;
        PortBytes bytes;
    } block = {command.code, 0, count, bytes};
    static_assert(sizeof block == 28);
    return m_kernel.send(command.request, &block);
}
