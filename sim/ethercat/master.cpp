#include "sim/ethercat/master.h"

#include <stdexcept>
#include <utility>

#include "linux/lumo3k_ecat.h"
#include "sim/machine_lock.h"

namespace sim::ethercat {

namespace {

constexpr uint32_t kRecordSize = 56;
constexpr uint32_t kWatchdogRegister = 0x420;

// A block of numbers up to `end`, and an address at its next boundary behind them.
Memory withAddress(uint8_t* block, uint32_t end)
{
    const size_t at = (end + sizeof(void*) - 1) / sizeof(void*) * sizeof(void*);
    return Memory(block, at + sizeof(void*));
}

uint8_t* addressIn(const Memory& block)
{
    return block.get<uint8_t*>(uint32_t(block.size() - sizeof(void*)));
}

// A download's image follows its length.
std::span<const uint8_t> imageIn(uint8_t* block, uint32_t lengthAt)
{
    return {block + lengthAt + 4, Memory(block, lengthAt + 4).get<uint32_t>(lengthAt)};
}

} // namespace

Slave& Master::add(const Product& product)
{
    MachineLock lock;
    const auto equals =
        std::ranges::count(m_slaves, product.id, [](const auto& slave) { return slave->product.id; });
    m_slaves.push_back(product.make({uint32_t(m_slaves.size() + 1), uint32_t(equals), product, m_clock}));
    m_loaded = true;
    return *m_slaves.back();
}

Slave& Master::add(uint32_t productId)
{
    const auto product = std::ranges::find(products(), productId, &Product::id);
    if (product == products().end()) {
        throw std::invalid_argument("no simulated remote module has this product id");
    }
    return add(*product);
}

Slave& Master::replace(const Slave& slave, const Product& spare)
{
    MachineLock lock;
    std::unique_ptr<Slave>& place = m_slaves.at(slave.id - 1);
    std::unique_ptr<Slave> made = spare.make({slave.id, slave.m_boardId, spare, m_clock});
    made->number = slave.number;
    made->m_users = slave.m_users;
    place = std::move(made);
    return *place;
}

void Master::setLoaded(bool loaded)
{
    MachineLock lock;
    m_loaded = loaded;
}

void Master::setVersion(const std::string& text)
{
    MachineLock lock;
    m_version = text;
}

void Master::refuse(uint32_t request, bool refused)
{
    MachineLock lock;
    if (refused) {
        m_refused.insert(request);
    } else {
        m_refused.erase(request);
    }
}

std::map<uint32_t, uint32_t> Master::takeRequests()
{
    MachineLock lock;
    return std::exchange(m_requests, {});
}

std::string Master::lastFileName() const
{
    MachineLock lock;
    return m_lastFileName;
}

const MemoryFile& Master::node()
{
    static const MemoryFile& file = *new MemoryFile(1);
    return file;
}

// ---------------------------------------------------------------------------------------------
// Requests. They answer whether they were done.

bool Master::request(uint32_t number, uint8_t* block)
{
    m_requests[number]++;
    if (m_refused.contains(number)) {
        return false;
    }
    switch (number) {
    case IOCTL_VXECAT_START_PROCESS_DATA:
    case IOCTL_VXECAT_STOP_PROCESS_DATA:
    case IOCTL_VXECAT_RESET_SYSTEM_CONNECTION:
        return true;
    case IOCTL_VXECAT_START_AUTO_RESTART:
        std::ranges::for_each(m_slaves, &Slave::restart);
        return true;
    case IOCTL_VXECAT_GET_SLAVE_INFO:
        return listSlaves(withAddress(block, 4));
    case IOCTL_VXECAT_GET_DRV_VER:
        return tellVersion(withAddress(block, 4));
    default: { // the other requests begin with a slave's id
        const uint32_t place = block ? Memory(block, 4).get<uint32_t>(0) - 1 : UINT32_MAX;
        return place < m_slaves.size() && serve(*m_slaves[place], number, block);
    }
    }
}

// Whole records as far as they fit, of the slaves that are on the bus.
bool Master::listSlaves(Memory block) const
{
    uint32_t filled = 0;
    for (const auto& slave : m_slaves) {
        if (slave->m_status != SLAVE_WORKING_STATUS_REMOVED &&
            filled + kRecordSize <= block.get<uint32_t>(0)) {
            Memory record(addressIn(block) + filled, kRecordSize);
            memset(record.at(0, kRecordSize), 0, kRecordSize);
            record.set(0, slave->id);
            record.set(4, slave->product.code);
            record.set(8, slave->m_revision);
            record.set(16, kVendorId);
            strcpy(reinterpret_cast<char*>(record.at(20, 32)), slave->product.name);
            record.set(54, uint16_t(1)); // its group
            filled += kRecordSize;
        }
    }
    block.set(0, filled);
    return true;
}

bool Master::tellVersion(Memory block) const
{
    if (!addressIn(block)) {
        return false;
    }
    memcpy(addressIn(block), m_version.c_str(),
           std::min<size_t>(block.get<uint32_t>(0), m_version.size() + 1));
    return true;
}

// The master keeps status and users of a slave that is away.
bool Master::serve(Slave& slave, uint32_t number, uint8_t* block)
{
    switch (number) {
    case IOCTL_VXECAT_GET_WORKING_STATUS:
        Memory(block, 4).set(0, slave.queryStatus());
        return true;
    case IOCTL_VXECAT_RECOVER_FROM_FWDOWNLOAD:
        Memory(block, 4).set(0, slave.queryRecovery());
        return true;
    case IOCTL_VXECAT_OPEN_SLAVE_COUNT:
        slave.m_users++;
        return true;
    case IOCTL_VXECAT_CLOSE_SLAVE_COUNT:
        slave.m_users--;
        return true;
    default:
        slave.catchUp();
        return slave.m_status == SLAVE_WORKING_STATUS_RUNNING && exchange(slave, number, block);
    }
}

bool Master::exchange(Slave& slave, uint32_t number, uint8_t* block)
{
    const Memory ofImage = withAddress(block, 8);  // {slave, size or first and last bit}
    const Memory ofEntry = withAddress(block, 12); // {slave, object, sub-index, length}
    switch (number) {
    case IOCTL_VXECAT_GET_INPUT_PROCESS_DATA:
    case IOCTL_VXECAT_GET_UPDATE_INPUT_DATA:
        return handOut(slave, slave.inputImage(), ofImage, 4);
    case IOCTL_VXECAT_GET_UPDATE_OUTPUT_DATA:
        return handOut(slave, slave.m_outputs, ofImage, 4);
    case IOCTL_VXECAT_SET_OUTPUT_PROCESS_DATA:
        return slave.setOutputs(addressIn(ofImage), ofImage.get<uint16_t>(4), ofImage.get<uint16_t>(6));
    case IOCTL_VXECAT_INIT_UPDATE_OUTPUT_DATA:
        return slave.setOutputs(addressIn(ofImage), 0, 8 * ofImage.get<uint32_t>(4) - 1);
    case IOCTL_VXECAT_READ_OD_ENTRY:
        return handOut(slave, slave.readEntry(ofEntry.get<uint16_t>(4), ofEntry.get<uint16_t>(6)), ofEntry,
                       8);
    case IOCTL_VXECAT_WRITE_OD_ENTRY:
        return slave.writeEntry(ofEntry.get<uint16_t>(4), ofEntry.get<uint16_t>(6),
                                {addressIn(ofEntry), ofEntry.get<uint32_t>(8)});
    case IOCTL_VXECAT_READ_EEPROM_IO_SYNC_MODE:
        return addressIn(ofImage) && memcpy(addressIn(ofImage), &slave.m_syncMode, 4);
    case IOCTL_VXECAT_WRITE_EEPROM_IO_SYNC_MODE:
        return addressIn(ofImage) && memcpy(&slave.m_syncMode, addressIn(ofImage), 4);
    case IOCTL_VXECAT_GET_ESC_REGISTER_STATUS:
    case IOCTL_VXECAT_SET_ESC_REGISTER_STATUS:
        return accessRegister(slave, number == IOCTL_VXECAT_SET_ESC_REGISTER_STATUS, Memory(block, 268));
    case IOCTL_VXECAT_WRITE_EEPROM:
        return slave.writeEeprom(imageIn(block, 4));
    case IOCTL_VXECAT_WRITE_FIRMWARE_FLASH:
        return flash(slave, block);
    default: // whole objects have no format here
        return false;
    }
}

// Gives a program as much of the data as fits, and the length of all.
bool Master::handOut(const Slave& slave, const Bytes& data, Memory block, uint32_t lengthAt)
{
    if (data.empty() || !addressIn(block)) {
        return false;
    }
    memcpy(addressIn(block), data.data(), std::min<size_t>(data.size(), block.get<uint32_t>(lengthAt)));
    block.set(lengthAt, int32_t(data.size()) + slave.m_lengthError);
    return true;
}

// {slave, address, length, data}
bool Master::accessRegister(Slave& slave, bool writes, Memory block)
{
    if (block.get<uint32_t>(4) != kWatchdogRegister ||
        block.get<uint32_t>(8) != sizeof slave.m_watchdogTime) {
        return false;
    }
    if (writes) {
        slave.m_watchdogTime = block.get<uint16_t>(12);
    } else {
        block.set(12, slave.m_watchdogTime);
    }
    return true;
}

// {slave, a word, file name, length, image}; the verdict goes into the first byte.
bool Master::flash(Slave& slave, uint8_t* block)
{
    const char* const name = reinterpret_cast<const char*>(block + 8);
    m_lastFileName.assign(name, strnlen(name, 256));
    block[0] = slave.writeFlash(imageIn(block, 264)) ? 0 : '4';
    return true;
}

} // namespace sim::ethercat
