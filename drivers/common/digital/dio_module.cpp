#include "drivers/common/digital/dio_module.h"

#include "drivers/common/device/fold_range.h"

namespace {

enum SnapshotCommand : uint32_t { StartSnapshots = 0, StopSnapshots = 1 };

uint8_t replaceLines(uint8_t port, uint8_t lines, uint8_t levels)
{
    return uint8_t((port & ~lines) | (levels & lines));
}

} // namespace

DioModule::DioModule(DeviceModule& device, const DioSpec& spec)
    : FunctionModule(device)
    , m_spec(spec)
    , m_events(m_kernel, {spec.events.words, spec.events.own, spec.events.others})
{
}

// ---------------------------------------------------------------------------------------------
// Reading

ErrorCode DioModule::DiReadPort(uint32_t first, uint32_t count, uint8_t* data)
{
    const std::lock_guard hold(m_kernel);
    const DigitalInputs& inputs = m_spec.inputs;
    PortRange range = {first, count};
    const ErrorCode result = checkRead(inputs.ports, range, data, m_spec.busy.inputReads && inputRuns());
    if (ZelFailed(result)) {
        return result;
    }
    if (!isCard()) { // the kernel driver inverts them
        return requestPorts(IOCTL_DIO_READ_DI_PORT, range, data) ? result : ErrorDeviceIoTimeOut;
    }
    for (uint32_t i = 0; i < range.count; i++) {
        const uint32_t port = (range.first + i) % inputs.ports;
        data[i] = readRegister(inputs.registers + port);
        if (inputs.inversion.size != 0) {
            data[i] ^= m_kernel.read<uint8_t>(inputs.inversion.offset + port);
        }
    }
    return result;
}

ErrorCode DioModule::DoReadPort(uint32_t first, uint32_t count, uint8_t* data)
{
    const std::lock_guard hold(m_kernel);
    const DigitalOutputs& outputs = m_spec.outputs;
    PortRange range = {first, count};
    const ErrorCode result = checkRead(outputs.ports, range, data, m_spec.busy.outputReads && outputRuns());
    if (ZelFailed(result)) {
        return result;
    }
    if (!isCard()) {
        return requestPorts(IOCTL_DIO_READ_DO_PORT, range, data) ? result : ErrorDeviceIoTimeOut;
    }
    for (uint32_t i = 0; i < range.count; i++) {
        data[i] = readRegister(outputs.registers + outputs.firstPort + (range.first + i) % outputs.ports);
    }
    return result;
}

ErrorCode DioModule::checkRead(uint32_t ports, PortRange& range, const uint8_t* data, bool busy)
{
    if (ports == 0) {
        return ErrorFuncNotSpted;
    }
    if (!data) {
        return ErrorBufferIsNull;
    }
    return busy ? ErrorFuncBusy : foldRange(range.first, range.count, ports);
}

bool DioModule::requestPorts(uint32_t request, PortRange range, uint8_t* data) const
{
    const struct {
        PortRange range;
        uint64_t address;
    } block = {range, uintptr_t(data)};
    static_assert(sizeof block == 16);
    return m_kernel.request(request, &block);
}

// ---------------------------------------------------------------------------------------------
// Writing

ErrorCode DioModule::DoWritePort(uint32_t first, uint32_t count, uint8_t* data)
{
    const std::lock_guard hold(m_kernel);
    const DigitalOutputs& outputs = m_spec.outputs;
    const ErrorCode ofRange =
        first < outputs.ports && count <= outputs.ports ? Success : ErrorParamOutOfRange;
    if (ErrorCode result = checkWrite(data ? ofRange : ErrorBufferIsNull)) {
        return result;
    }
    if (!isCard()) {
        struct {
            PortRange range;
            PortBytes ports;
        } block = {{first, count}, {}};
        std::copy_n(data, count, block.ports.begin());
        return m_kernel.send(IOCTL_DIO_WRITE_DO_PORT, &block);
    }
    beforeOutput();
    for (uint32_t i = 0; i < count; i++) {
        writePort(outputs.firstPort + (first + i) % outputs.ports, data[i]);
    }
    return Success;
}

ErrorCode DioModule::DoWriteBit(uint32_t port, uint32_t bit, uint8_t value)
{
    const std::lock_guard hold(m_kernel);
    const DigitalOutputs& outputs = m_spec.outputs;
    const bool exists = port < outputs.ports && bit <= outputs.highestBit;
    if (ErrorCode result = checkWrite(exists ? Success : ErrorParamOutOfRange)) {
        return result;
    }
    port += outputs.firstPort;
    if (isCard()) {
        const auto line = uint8_t(1u << bit);
        beforeOutput();
        if ((outputLines(port) & line) == 0) {
            return Success;
        }
        if (m_kernel.mode() == ModeWriteShared) {
            const uint8_t before = outputs.copy != 0 ? m_kernel.read<uint8_t>(outputs.copy + port)
                                                     : readRegister(outputs.registers + port);
            setOutputs(port, replaceLines(before, line, value != 0 ? line : 0));
            return Success;
        }
    }
    const uint32_t block[] = {port, bit, value != 0};
    return m_kernel.send(IOCTL_DIO_WRITE_DO_BIT, block);
}

// Puts the other reasons to refuse a write before and behind what is wrong with its arguments.
ErrorCode DioModule::checkWrite(ErrorCode ofArguments) const
{
    if (m_spec.outputs.ports == 0) {
        return ErrorFuncNotSpted;
    }
    if (!m_kernel.writable() && (m_spec.modeFirst || ofArguments == Success)) {
        return ErrorPrivilegeNotHeld;
    }
    if (ofArguments != Success) {
        return ofArguments;
    }
    return outputRuns() ? ErrorFuncBusy : Success;
}

void DioModule::writePort(uint32_t port, uint8_t& value)
{
    if (const uint8_t lines = outputLines(port); lines != AllLinesOut) {
        value = replaceLines(readRegister(m_spec.outputs.registers + port), lines, value);
    }
    setOutputs(port, value);
}

void DioModule::setOutputs(uint32_t port, uint8_t value)
{
    if (m_spec.outputs.copy != 0) {
        m_kernel.store(m_spec.outputs.copy + port, value);
    }
    writeRegister(m_spec.outputs.registers + port, value);
}

// ---------------------------------------------------------------------------------------------
// Snapshots

ErrorCode DioModule::DiSnapStart(EventId id, uint32_t first, uint32_t count, uint8_t** snapshot)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkSnapshots()) {
        return result;
    }
    if (snapshot) {
        *snapshot = nullptr;
    }
    if (m_spec.busy.snapshots && inputRuns()) {
        return ErrorFuncBusy;
    }
    const DioEvents& events = m_spec.events;
    const ErrorCode result = foldRange(first, count, events.snapshots.ports);
    if (ZelFailed(result)) {
        return result;
    }
    if (!takesSnapshots(id)) {
        return ErrorEventNotSpted;
    }
    if (!startSnapshots(id, {first, count})) {
        return ErrorDeviceIoTimeOut;
    }
    m_armed[id] = {first, count};
    if (snapshot) {
        const uint32_t record = *m_events.position(id) - events.own.front().word;
        *snapshot =
            const_cast<uint8_t*>(m_kernel.block()) + events.snapshots.first + record * events.snapshots.size;
    }
    return result;
}

ErrorCode DioModule::DiSnapStop(EventId id)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = checkSnapshots()) {
        return result;
    }
    if (!stopsSnapshots(id)) {
        return ErrorEventNotSpted;
    }
    m_armed.erase(id); // also while the module is away: it comes back without
    const uint32_t block[] = {StopSnapshots, uint32_t(id), 0, 0};
    return m_kernel.send(IOCTL_DIO_EXEC_DISNAP, block);
}

ErrorCode DioModule::checkSnapshots() const
{
    if (m_spec.events.snapshots.first == 0) {
        return ErrorFuncNotSpted;
    }
    if (m_spec.events.snapshots.unused) {
        return ErrorPropValueNotSpted;
    }
    return m_spec.modeFirst && !m_kernel.writable() ? ErrorPrivilegeNotHeld : Success;
}

bool DioModule::startSnapshots(EventId id, PortRange range) const
{
    const uint32_t block[] = {StartSnapshots, uint32_t(id), range.first, range.count};
    return m_kernel.request(IOCTL_DIO_EXEC_DISNAP, block);
}

void DioModule::rearm()
{
    for (const auto& [id, range] : m_armed) {
        startSnapshots(id, range);
    }
}

// ---------------------------------------------------------------------------------------------
// Events

ErrorCode DioModule::EventGetHandle(EventId id, HANDLE& handle)
{
    return m_kernel.eventHandle(id, handle, offersHandle(id));
}

ErrorCode DioModule::EventGetStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    return m_events.status(id, status);
}

ErrorCode DioModule::EventClearFlag(EventId id, EventStatus&)
{
    const std::lock_guard hold(m_kernel);
    return m_events.clear(id);
}
