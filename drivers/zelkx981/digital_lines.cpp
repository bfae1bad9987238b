#include "drivers/zelkx981/digital_lines.h"

#include "drivers/common/device/device_module.h"

namespace {

constexpr uint32_t kMostPorts = 2;

constexpr EventRow kOtherEvents[] = {{EvtPropertyChanged, 0}};

DioSpec describe(const DaqKernStub& kernel)
{
    const uint32_t outputs = portCountAt(kernel, 0x70, kMostPorts);
    const uint32_t inputs = portCountAt(kernel, 0x74, kMostPorts);
    const uint32_t interrupts = portCountAt(kernel, 0x78, kMostPorts); // of a port's first line
    const uint32_t patterns = portCountAt(kernel, 0x7C, kMostPorts);
    const uint32_t changes = portCountAt(kernel, 0x80, kMostPorts);
    return {
        .inputs = {.ports = inputs, .registers = 0x104, .inversion = {0xA0, inputs}},
        .outputs = {.ports = outputs, .registers = 0x100, .copy = 0xA2},
        .edges = {.accepted = kOneEdge, .codes = {0xA5, interrupts}, .channelStep = kPortWidth},
        .changeMasks = {0xC8, changes},
        .pattern = {.masks = {0xCA, patterns}, .values = {0xCC, patterns}},
        .events =
            {0x1C4,
             kPortEvents<1, kMostPorts>,
             kOtherEvents,
             {.first = 0xB2, .size = 4, .ports = inputs, .unused = interrupts + patterns + changes == 0}},
    };
}

} // namespace

Kx981Lines::Kx981Lines(DeviceModule& device)
    : DioModule(device, describe(device.kernel()))
{
}

// Only for the interrupts that this card has.
bool Kx981Lines::offersHandle(EventId id) const
{
    return isInRow(id, EvtDiintChannel000, m_spec.edges.codes.size, kPortWidth) ||
           isInRow(id, EvtDiCosintPort000, m_spec.changeMasks.size) ||
           isInRow(id, EvtDiPmintPort000, m_spec.pattern.masks.size);
}
