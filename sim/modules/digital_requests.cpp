// What the kernel driver does with the requests for digital lines.
#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/modules/digital_lines.h"

namespace sim {

namespace {

constexpr uint32_t kSettingBytesAt = 12; // behind command, first port and count
constexpr uint32_t kPortBytesAt = 8;     // after first port and count

} // namespace

size_t DigitalLines::argumentSize(uint32_t request, uintptr_t) const
{
    switch (request) {
    case IOCTL_DIO_SET_PORT:
    case IOCTL_DIO_SET_INT:
        return kSettingBytesAt + kMostPorts;
    case IOCTL_DIO_READ_DI_PORT:
    case IOCTL_DIO_READ_DO_PORT:
    case IOCTL_DIO_EXEC_DISNAP:
        return 16;
    case IOCTL_DIO_WRITE_DO_PORT:
        return kPortBytesAt + m_model.outputs.count;
    case IOCTL_DIO_WRITE_DO_BIT:
        return 12;
    case IOCTL_DIO_SET_POCFG:
        return 4 + m_model.initialStates.size;
    default:
        return 0;
    }
}

int DigitalLines::serve(const Request& request)
{
    m_lastRequest = m_card.clock.now();
    const bool isModule = m_card.family.registerPages == 0;
    switch (request.number) {
    case IOCTL_DIO_SET_PORT:
    case IOCTL_DIO_SET_INT:
        return configure(request);
    case IOCTL_DIO_READ_DI_PORT:
    case IOCTL_DIO_READ_DO_PORT:
        return isModule ? readPorts(request) : ENOTTY;
    case IOCTL_DIO_WRITE_DO_PORT:
        return isModule ? writePorts(request) : ENOTTY;
    case IOCTL_DIO_WRITE_DO_BIT:
        return writeBit(request);
    case IOCTL_DIO_EXEC_DISNAP:
        return armSnapshots(request);
    case IOCTL_DIO_SET_POCFG:
        return keepInitialStates(request);
    default:
        return ENOTTY;
    }
}

// The field that a setting's command names; null when there is no such command.
const Field* DigitalLines::fieldOf(const Request& request) const
{
    const DigitalLinesModel& at = m_model;
    const std::vector ofPorts = {&at.directions, &at.blockTime.code, &at.filterMasks, &at.circuitTypes,
                                 &at.openStates};
    const std::vector ofInterrupts = {at.edgeChoice.size != 0 ? &at.edgeChoice : &at.edgeCodes,
                                      &at.rising,
                                      &at.falling,
                                      &at.gates,
                                      &at.changeMasks,
                                      &at.patternValues,
                                      &at.patternMasks};
    const auto& fields = request.number == IOCTL_DIO_SET_PORT ? ofPorts : ofInterrupts;
    const uint32_t command = request.get<uint32_t>(0); // from 1 on
    return command - 1 < fields.size() ? fields[command - 1] : nullptr;
}

// {command, first port, count, bytes}
int DigitalLines::configure(const Request& request)
{
    const Field* field = fieldOf(request);
    if (!field || field->offset == 0 || request.get<uint32_t>(4) != 0) {
        return EINVAL;
    }
    if (request.get<uint32_t>(8) !=
        (field == &m_model.blockTime.code ? m_model.blockTime.count : field->size)) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < field->size; i++) {
        const auto value = request.get<uint8_t>(kSettingBytesAt + i);
        if (field == &m_model.directions) {
            setDirection(i, value);
        } else {
            m_card.block.set(field->offset + i, value);
        }
    }
    watchInputs();
    return 0;
}

// {first port, count, address of the bytes}
int DigitalLines::readPorts(const Request& request) const
{
    const bool ofInputs = request.number == IOCTL_DIO_READ_DI_PORT;
    const uint32_t ports = ofInputs ? m_model.inputs.count : m_model.outputs.count;
    const auto range = request.get<PortRange>(0);
    auto* const data = reinterpret_cast<uint8_t*>(uintptr_t(request.get<uint64_t>(kPortBytesAt)));
    if (range.first >= ports || range.count > ports) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < range.count; i++) {
        const uint32_t port = (range.first + i) % ports;
        data[i] = ofInputs ? sample(port, m_card.clock.seconds()) : m_latches[port];
    }
    return 0;
}

// {first port, count, bytes}
int DigitalLines::writePorts(const Request& request)
{
    const uint32_t ports = m_model.outputs.count;
    const auto range = request.get<PortRange>(0);
    if (range.first >= ports || range.count > ports) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < range.count; i++) {
        setLatch((range.first + i) % ports, request.get<uint8_t>(kPortBytesAt + i));
    }
    watchInputs();
    return 0;
}

// {port, bit, level}
int DigitalLines::writeBit(const Request& request)
{
    const uint32_t port = request.get<uint32_t>(0);
    const uint32_t bit = request.get<uint32_t>(4);
    const uint32_t level = request.get<uint32_t>(8);
    if (port - m_model.outputs.first >= m_model.outputs.count || bit > 7 || level > 1) {
        return EINVAL;
    }
    setLatch(port, uint8_t((m_latches[port] & ~(1u << bit)) | level << bit));
    watchInputs();
    return 0;
}

// {0 start or 1 stop, event, first port, count}
int DigitalLines::armSnapshots(const Request& request)
{
    const auto event = request.get<EventId>(4);
    const auto range = request.get<PortRange>(8);
    if (request.get<uint32_t>(0) == 1) {
        m_armed.erase(event);
        return 0;
    }
    if (range.first >= m_model.inputs.count || range.count > m_model.inputs.count) {
        return EINVAL;
    }
    m_armed[event] = range;
    return 0;
}

// {1, bytes}
int DigitalLines::keepInitialStates(const Request& request)
{
    const Field states = m_model.initialStates;
    if (states.size == 0 || request.get<uint32_t>(0) != 1) {
        return EINVAL;
    }
    for (uint32_t port = 0; port < states.size; port++) {
        m_initialStates[port] = request.get<uint8_t>(4 + port);
        m_card.block.set(states.offset + port, m_initialStates[port]);
    }
    return 0;
}

} // namespace sim
