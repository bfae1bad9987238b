#include "drivers/common/digital/first_generation_lines.h"

#include "drivers/common/device/device_module.h"
#include "drivers/common/device/first_generation_events.h"

namespace {

constexpr uint32_t kPorts = 3;
constexpr uint32_t kPortRegisters = 0x300; // a read gives the levels, a write sets the outputs

DioSpec describe(DeviceModule& device, const FirstGenerationSheet& sheet)
{
    const uint32_t product = device.kernel().productId();
    const bool fixed = product == sheet.withFixedPorts;
    const bool hasOpenStates = std::ranges::count(sheet.withOpenStates, product) != 0 &&
                               device.firmwareVersion() >= sheet.openStatesSince;
    const uint32_t inputs = fixed ? 2 : kPorts;
    const uint32_t at = sheet.settings;
    return {
        .inputs = {.ports = inputs,
                   .registers = kPortRegisters,
                   .inversion = {at + 0x06, inputs},
                   .openStates = {at, hasOpenStates ? kPorts : 0}},
        .outputs = {.ports = fixed ? 1 : kPorts,
                    .firstPort = fixed ? inputs : 0,
                    .registers = kPortRegisters,
                    .copy = at + 0x09},
        .directions = {{at + 0x03, fixed ? 0 : kPorts}, inHalves},
        .filter = {.masks = {at + 0x12, inputs},
                   .lines = 0x01,
                   .blockTime = {at + 0x18, 4},
                   .timeCount = inputs,
                   .scale = &kThousandths},
        .edges = {.accepted = kOneEdge, .codes = {at + 0x0F, inputs}, .channelStep = kPortWidth},
        .changeMasks = {at + 0x49, inputs},
        .pattern = {.masks = {at + 0x4C, inputs}, .values = {at + 0x4F, inputs}},
        .events = {at + 0x168,
                   kPortEvents<10, kPorts>,
                   kFirstGenerationEvents,
                   {.first = at + 0x1E, .size = 5, .ports = inputs}},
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
