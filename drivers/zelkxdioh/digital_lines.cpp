#include "drivers/zelkxdioh/digital_lines.h"

#include "drivers/common/device/device_module.h"

namespace {

constexpr uint32_t kOutputRegisters = 0x100;
constexpr uint32_t kSeparateEdges = 0x84; // in the block: not 0 when a channel can have both edges, or none

// Whatever code the block holds, it reads as a time of the scale.
class BoundedTimes final : public DoublingTimes {
public:
    using DoublingTimes::DoublingTimes;

    double timeOf(uint32_t code) const override { return limit(DoublingTimes::timeOf(code)); }
};

constexpr BoundedTimes kTimes({.unit = 125e-6, .shortest = 250e-6, .longest = 131.072});
constexpr BoundedTimes kTimesWithSeparateEdges({.unit = 125e-6, .shortest = 0.016, .longest = 131.072});

constexpr EventRow kOwnEvents[] = {{EvtDiintChannel000, 0, 128}};
constexpr EventRow kOtherEvents[] = {{EvtPropertyChanged, 128}};

DioSpec describe(const DaqKernStub& kernel)
{
    const uint32_t outputs = portCountAt(kernel, 0x70);
    const uint32_t toInputs = kernel.read<uint32_t>(0x74); // from the first register of the outputs
    const bool inPage = toInputs <= RegWindow::page(1) - kOutputRegisters - kMaxPorts;
    const uint32_t inputs = inPage ? portCountAt(kernel, 0x7C) : 0;
    const uint32_t interrupts = portCountAt(kernel, 0x80);
    const uint32_t otherFunctions = portCountAt(kernel, 0x88) + portCountAt(kernel, 0x8C);
    const uint32_t filters = portCountAt(kernel, 0x90);
    return {
        .inputs = {.ports = inputs, .registers = kOutputRegisters + toInputs, .inversion = {0xBC, inputs}},
        .outputs = {.ports = outputs,
                    .registers = kOutputRegisters,
                    .copy = 0xAC,
                    .circuitTypes = {0xE0, kMaxPorts}},
        .filter = {.masks = {0xCC, filters},
                   .blockTime = {0xDC, filters != 0 ? 4u : 0u},
                   .timeCount = filters,
                   .scale = kernel.read<uint32_t>(kSeparateEdges) != 0 ? &kTimesWithSeparateEdges : &kTimes},
        .edges = {.accepted = kAnyEdges, .rising = {0xF0, interrupts}, .falling = {0x100, interrupts}},
        .events = {0xA10,
                   kOwnEvents,
                   kOtherEvents,
                   {.first = 0x112, .size = 18, .ports = inputs, .unused = interrupts + otherFunctions == 0}},
    };
}

} // namespace

Kx4xxHLines::Kx4xxHLines(DeviceModule& device)
    : DioModule(device, describe(device.kernel()))
{
}

bool Kx4xxHLines::takesSnapshots(EventId id) const
{
    return isInRow(id, EvtDiintChannel000, interruptChannels());
}

ErrorCode Kx4xxHLines::accessProperty(const PropertyAccess& access)
{
    const bool hasSingleEdges = interruptChannels() != 0 && m_kernel.read<uint32_t>(kSeparateEdges) == 0;
    return access.id == CFG_DiintTriggerEdgeOfChannels && hasSingleEdges ? accessSingleEdges(access)
                                                                         : DioModule::accessProperty(access);
}

// On these cards the first of the two masks chooses: a set bit is the falling edge.
ErrorCode Kx4xxHLines::accessSingleEdges(const PropertyAccess& access)
{
    const BlockRange masks = m_spec.edges.rising;
    const uint32_t withInterrupt = std::min(interruptChannels(), inputChannels());
    const ChannelBytes falling = unpack(bytesAt(masks));
    ChannelBytes inForce = {};
    for (uint32_t channel = 0; channel < withInterrupt; channel++) {
        inForce[channel] = falling[channel] ? FallingEdge : RisingEdge;
    }
    if (access.reads()) {
        return access.answer(inForce.data(), inputChannels());
    }
    ChannelBytes edges = {};
    const auto judge = [&](uint32_t channel, uint8_t edge) {
        return channel < withInterrupt ? checkEdge(edge, kOneEdge) : Success;
    };
    if (ErrorCode result = access.takeList(edges.data(), inForce.data(), inputChannels(), judge)) {
        return result;
    }
    return notify(access, send(kSetEdgeCodes, masks.size, pack(edges, FallingEdge)));
}
