#include "drivers/common/digital/first_generation_lines.h"

#include "drivers/common/device/device_module.h"
#include "drivers/common/device/first_generation_events.h"

namespace {

constexpr uint32_t kPorts = 3;
constexpr uint32_t kPortRegisters = 0x300; // a read gives the levels, a write sets the outputs

DioSpec describe(DeviceModule& device, const FirstGenerationSheet& at)
{
    const uint32_t product = device.kernel().productId();
    const bool fixed = product == at.withFixedPorts;
    const bool hasOpenStates =
        std::ranges::count(at.withOpenStates, product) != 0 && device.firmwareVersion() >= at.openStatesSince;
    const uint32_t inputs = fixed ? 2 : kPorts;
    return {
        .inputs = {.ports = inputs,
                   .registers = kPortRegisters,
                   .inversion = {at.inversion, inputs},
                   .openStates = {at.openStates, hasOpenStates ? kPorts : 0}},
        .outputs = {.ports = fixed ? 1 : kPorts,
                    .firstPort = fixed ? inputs : 0,
                    .registers = kPortRegisters,
                    .copy = at.outputCopy},
        .directions = {{at.directions, fixed ? 0 : kPorts}, inHalves},
        .filter = {.masks = {at.filterMasks, inputs},
                   .lines = 0x01,
                   .blockTime = {at.blockTime, 4},
                   .timeCount = inputs,
                   .scale = &kThousandths},
        .edges = {.accepted = kOneEdge, .codes = {at.edges, inputs}, .channelStep = kPortWidth},
        .changeMasks = {at.changeMasks, inputs},
        .pattern = {.masks = {at.patternMasks, inputs}, .values = {at.patternValues, inputs}},
        .events = {at.eventWords,
                   kPortEvents<10, kPorts>,
                   kFirstGenerationEvents,
                   {.first = at.snapshots, .size = 5, .ports = inputs}},
    };
}

} // namespace

FirstGenerationLines::FirstGenerationLines(DeviceModule& device, const FirstGenerationSheet& sheet)
    : DioModule(device, describe(device, sheet))
{
}

ErrorCode FirstGenerationLines::accessProperty(const PropertyAccess& access)
{
    const bool hasOpenStates = m_spec.inputs.openStates.size != 0;
    if (access.id == CFG_DirectionOfPorts && m_spec.directions.masks.size == 0) {
        access.size = 0; // by which the controls know that the ports keep their directions
        return ErrorEventNotSpted;
    }
    if (access.id == CFG_FeatureDiOpenStatePorts) {
        constexpr uint8_t kAllPorts[kPorts] = {1, 1, 1};
        if (!access.reads()) {
            return ErrorPropReadOnly;
        }
        return hasOpenStates ? access.answer(kAllPorts, kPorts) : Success;
    }
    if (access.id == CFG_DiOpenStatesOfPorts && !hasOpenStates) {
        return accessMissingOpenStates(access);
    }
    return DioModule::accessProperty(access);
}

// Without the choice, all ports have the standard state.
ErrorCode FirstGenerationLines::accessMissingOpenStates(const PropertyAccess& access) const
{
    PortBytes states = {};
    if (access.reads()) {
        return access.answer(states.data(), m_spec.inputs.ports);
    }
    if (ErrorCode result = access.take(states.data(), m_spec.inputs.ports)) {
        return result;
    }
    return states == PortBytes{} ? Success : ErrorPropValueNotSpted;
}
