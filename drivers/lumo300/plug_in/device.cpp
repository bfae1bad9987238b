// The plug-in's factory and its device object: one remote module, bound to its slave by its row in the device
// table.
#include <new>

#include "drivers/common/device/device_texts.h"
#include "drivers/lumo300/master/connection.h"
#include "drivers/lumo300/plug_in/analog_input.h"
#include "drivers/lumo300/plug_in/analog_output.h"
#include "drivers/lumo300/plug_in/counters.h"
#include "drivers/lumo300/plug_in/digital.h"
#include "drivers/lumo300/plug_in/firmware.h"
#include "drivers/lumo300/plug_in/slave_monitor.h"

namespace lumo {

namespace {

struct DeviceRow {
    int32_t number;
    int32_t productId = 0;
    int32_t slaveId = 0;
    int32_t boardId = 0;
};

// What its modules share is its first base, so that the others find it made.
class DaqDeviceImpl final : private RemoteDevice, public RemoteModule<DaqDevModule> {
public:
    DaqDeviceImpl(void* master, const DeviceRow& row, AccessMode mode);

    ErrorCode Initialize();

    int32_t getNumber() override { return m_row.number; }
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override { return m_monitor.handle(id, handle); }
    ErrorCode EventGetStatus(EventId id, EventStatus&) override
    {
        return SlaveMonitor::offers(id) ? Success : ErrorEventNotSpted;
    }
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override { return EventGetStatus(id, status); }
    void Close() override;
    ErrorCode Refresh() override;
    ErrorCode Reset(uint32_t) override { return Success; }
    ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) override;

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode readProperty(const PropertyAccess& access);
    ErrorCode writeProperty(const PropertyAccess& access);
    std::string driverVersion() const;
    std::wstring location() const;

    const DeviceRow m_row;
    uint32_t m_revision = 0;
    bool m_counted = false; // by the master, as a user of the slave
    DaqCtImpl m_counters;
    FwFrame m_firmware;
    DaqDioImpl m_digital;
    std::optional<DaqAiImpl> m_inputs;
    std::optional<DaqAoImpl> m_outputs;
    SlaveMonitor m_monitor;
};

DaqDeviceImpl::DaqDeviceImpl(void* master, const DeviceRow& row, AccessMode mode)
    : RemoteDevice{Slave::ofProduct(master, uint32_t(row.slaveId), uint32_t(row.productId)),
                   uint32_t(row.productId), mode}
    , RemoteModule(static_cast<RemoteDevice&>(*this))
    , m_row(row)
    , m_counters(m_device)
    , m_firmware(mode, true) // its texts are English only
    , m_digital(m_device)
    , m_monitor(m_device)
{
}

// What the slave is asked when the device opens, in this order. A module whose slave is away asks again
// before it needs the answers.
ErrorCode DaqDeviceImpl::Initialize()
{
    m_counters.updateCopies();
    addFirmware(m_firmware, m_slave);
    m_digital.updateCopies();
    if (m_type.has(kAnalogOutputs)) {
        m_outputs.emplace(m_device).updateCopies();
    } else if (m_type.analogChannels != 0) {
        if (ErrorCode result = m_inputs.emplace(m_device).Initialize()) {
            return result;
        }
    }
    LUMO300ECAT_GetRevision(m_slave.handle, m_slave.id, &m_revision);
    m_counted = LUMO300_OpenSlaveCount(m_slave.handle, m_slave.id) == ERR_SUCCESS;
    return Success;
}

void DaqDeviceImpl::Close()
{
    if (m_counted) {
        LUMO300_CloseSlaveCount(m_slave.handle, m_slave.id);
    }
    delete this;
}

ErrorCode DaqDeviceImpl::Refresh()
{
    if (RemoteDevice::flashes) {
        return ErrorFuncBusy;
    }
    const bool done = LUMO300ECAT_ResetSystemConnection(m_slave.handle) == ERR_SUCCESS &&
                      refreshSlaveTable(m_slave.handle) == ERR_SUCCESS;
    m_device.outdateCopies();
    return done ? Success : ErrorDeviceIoTimeOut;
}

// Every product has the modules for lines, counters and firmware, though they may be empty.
ErrorCode DaqDeviceImpl::GetModule(ModuleType type, uint32_t index, DaqModule*& module)
{
    DaqModule* const modules[] = {m_inputs ? &*m_inputs : nullptr, m_outputs ? &*m_outputs : nullptr,
                                  &m_digital, &m_counters, &m_firmware};
    module = nullptr;
    for (DaqModule* const each : modules) {
        if (each && each->getType() == type && index == 0) {
            module = each;
        }
    }
    return module ? Success : ErrorFuncNotSpted;
}

ErrorCode DaqDeviceImpl::accessProperty(const PropertyAccess& access)
{
    return access.reads() ? readProperty(access) : writeProperty(access);
}

ErrorCode DaqDeviceImpl::readProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_Description:
        return DeviceGetDescription(m_row.number, &access.size, static_cast<wchar_t*>(access.buffer));
    case CFG_DeviceProductID:
        return access.answer(m_row.productId);
    case CFG_DeviceBoardID:
        return access.answer(m_row.boardId);
    case CFG_DeviceBoardVersion:
        return answerText(access, boardVersionText(m_revision));
    case CFG_DeviceDriverVersion:
        return answerText(access, versionText(driverVersion()));
    case CFG_DeviceDllVersion:
        return answerText(access, versionText(kLibraryVersion));
    case CFG_DeviceLocation:
        return answerText(access, location());
    case CFG_DeviceLocateEnabled:
        return access.answer(uint32_t(0));
    default:
        return accessStored(access);
    }
}

ErrorCode DaqDeviceImpl::writeProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_Description:
        return access.buffer ? DeviceSetDescription(m_row.number, access.size,
                                                    static_cast<const wchar_t*>(access.buffer))
                             : ErrorBufferIsNull;
    case CFG_DeviceProductID:
    case CFG_DeviceBoardID:
    case CFG_DeviceBoardVersion:
    case CFG_DeviceDriverVersion:
    case CFG_DeviceDllVersion:
    case CFG_DeviceLocation:
        return ErrorPropReadOnly;
    case CFG_DeviceLocateEnabled: {
        uint32_t withoutEffect;
        return access.take(withoutEffect);
    }
    default:
        return ErrorPropNotSpted;
    }
}

// The library's own version stands when the master does not tell its one.
std::string DaqDeviceImpl::driverVersion() const
{
    char text[64] = {};
    uint32_t size = sizeof text;
    strcpy(text, kLibraryVersion);
    LUMO3KIO_GetDriverVer(m_slave.handle, reinterpret_cast<uint8_t*>(text), &size);
    return std::string(fieldText(text));
}

std::wstring DaqDeviceImpl::location() const
{
    uint16_t group = 0;
    LUMO300ECAT_GetGroupId(m_slave.handle, m_slave.id, &group);
    wchar_t text[64];
    swprintf(text, std::size(text), L"Lumo-308 Group#%03dLUMO-300 Slave ID %d", group, m_row.slaveId);
    return text;
}

bool readRow(DeviceRow& row)
{
    return QueryDeviceFieldI32DB(row.number, DFN_PRODID, &row.productId) == Success &&
           QueryDeviceFieldI32DB(row.number, DFN_BUSSLOT, &row.slaveId) == Success &&
           QueryDeviceFieldI32DB(row.number, DFN_BOARDID, &row.boardId) == Success;
}

// The master stays open for the life of the process.
ErrorCode openDevice(int32_t number, AccessMode mode, DaqDevModule*& device)
{
    void* master = nullptr;
    if (LUMO300ECAT_Open(&master, uint32_t(number)) != ERR_SUCCESS) {
        return ErrorHandleNotValid;
    }
    DeviceRow row = {number};
    if (!readRow(row) || &moduleOf(uint32_t(row.productId)) == &kNoModule) {
        return ErrorDeviceUnrecognized;
    }
    auto made = std::make_unique<DaqDeviceImpl>(master, row, mode);
    if (ErrorCode result = made->Initialize()) {
        return result;
    }
    device = made.release();
    return Success;
}

} // namespace

} // namespace lumo

ZEL_EXTERN_C ZEL_EXPORT ErrorCode ZelkDeviceObjectCreate(int32_t deviceNumber, AccessMode mode,
                                                         DaqDevModule** device)
{
    if (!device) {
        return ErrorBufferIsNull;
    }
    *device = nullptr;
    try {
        return lumo::openDevice(deviceNumber, mode, *device);
    } catch (const std::bad_alloc&) {
        puts("ErrorMemoryNotEnough");
        return ErrorMemoryNotEnough;
    }
}
