// Opening the children of a fused device, and numbering their channels and ports.
#include "drivers/zelkoda/fused/chassis.h"

#include "drivers/common/device/device_module.h"
#include "drivers/zelkoda/fused/fusion.h"

namespace KodaFused {

DaqModule* moduleOf(DaqDevModule& child, ModuleType type)
{
    DaqModule* module = nullptr;
    child.GetModule(type, 0, module);
    return module;
}

static std::vector<SignalDrop> sourcesOf(DaqDevModule& child)
{
    std::vector<SignalDrop> sources;
    for (int32_t id = CFG_DeviceRtEndpoint0Source; const auto source = ask<SignalDrop>(child, PropertyId(id));
         id++) {
        sources.push_back(*source);
    }
    return sources;
}

// Only modules can be children, so a damaged list that names a fused device does not lead in circles.
ErrorCode Chassis::open(int32_t fusedDevice, AccessMode mode)
{
    m_mode = mode;
    std::vector<int32_t> numbers;
    if (readChildren(fusedDevice, numbers) != Success || numbers.empty()) {
        return ErrorConfigDataLost;
    }
    sortUnique(numbers);
    m_slots.reserve(numbers.size());
    for (const int32_t number : numbers) {
        DaqDevModule* child = nullptr;
        if (ErrorCode result = DeviceModule::create(driverDevices, number, mode, &child)) {
            return result;
        }
        m_slots.push_back({.device = {child, {}},
                           .number = slotOf(ask<int32_t>(*child, CFG_DeviceBoardID).value_or(-1)),
                           .product = ask<ProductId>(*child, CFG_DeviceProductID).value_or(ProductId()),
                           .sources = sourcesOf(*child)});
    }
    std::ranges::stable_sort(m_slots, {}, &Slot::number);
    for (const Slot& slot : m_slots) {
        if (ErrorCode result = addAnalog(slot, DaqAi, m_analogInputs)) {
            return result;
        }
        if (ErrorCode result = addAnalog(slot, DaqAo, m_analogOutputs)) {
            return result;
        }
        addPorts(slot);
    }
    return Success;
}

ErrorCode Chassis::addAnalog(const Slot& slot, ModuleType type, Children& children)
{
    DaqModule* const module = moduleOf(*slot.device, type);
    if (!module) {
        return Success;
    }
    const uint32_t lastChannel = ask<uint32_t>(*module, CFG_FeatureChannelNumberMax).value_or(0);
    const uint32_t sampleSize = ask<uint32_t>(*module, CFG_FeatureDataSize).value_or(0);
    if (lastChannel == 0 || lastChannel >= MAX_AI_CH_COUNT || sampleSize == 0 ||
        sampleSize > sizeof(uint32_t)) {
        return ErrorConfigDataLost;
    }
    children.add({.module = module,
                  .slotIndex = slot.number - 1,
                  .count = lastChannel + 1,
                  .inputs = lastChannel + 1,
                  .outputs = lastChannel + 1,
                  .sampleSize = sampleSize});
    return Success;
}

// A fused port stands for a child's input port and its output port of the same number.
void Chassis::addPorts(const Slot& slot)
{
    DaqModule* const module = moduleOf(*slot.device, DaqDio);
    const auto types = module ? askList<uint8_t>(*module, CFG_FeaturePortsType).list : std::vector<uint8_t>();
    if (types.empty()) {
        return;
    }
    const auto inputs = uint32_t(std::ssize(types) - std::ranges::count(types, OutputPort));
    const auto outputs = uint32_t(std::ssize(types) - std::ranges::count(types, InputPort));
    m_ports.add({.module = module,
                 .slotIndex = slot.number - 1,
                 .count = std::max(inputs, outputs),
                 .inputs = inputs,
                 .outputs = outputs,
                 .sampleSize = 1});
}

ErrorCode Chassis::shareClock()
{
    const std::optional<PropertyId> start = sourceProperty(master(), SignalStart);
    if (!start) {
        return ErrorConfigDataLost;
    }
    m_masterStart = ask<SignalDrop>(master(), *start).value_or(m_masterStart);
    const ErrorCode result = route(SignalStart, m_masterStart);
    return result ? result : route(SignalTimeBase, SignalInternalClock);
}

const Children& Chassis::children(ModuleType type) const
{
    return type == DaqAi ? m_analogInputs : type == DaqAo ? m_analogOutputs : m_ports;
}

const Chassis::Slot* Chassis::find(ProductId product) const
{
    const auto slot = std::ranges::find(m_slots, product, &Slot::product);
    return slot != m_slots.end() ? &*slot : nullptr;
}

} // namespace KodaFused
