#include "sim/ethercat/slave.h"

#include "sim/machine_lock.h"
#include "user/zelutil.h"

namespace sim::ethercat {

namespace {

constexpr uint16_t kVersionObject = 0x100A;
constexpr uint32_t kWatchdogStep = 100; // microseconds
constexpr uint32_t kRevisionAt = 24;    // in the EEPROM
constexpr uint32_t kQueriesToRecover = 4;

} // namespace

Slave::Slave(const Place& place, size_t inputSize, size_t outputSize)
    : id(place.id)
    , product(place.product)
    , m_clock(place.clock)
    , m_boardId(place.boardId)
    , m_inputSize(inputSize)
    , m_outputs(outputSize)
{
}

DEVICE_HWINFO Slave::identity() const
{
    DEVICE_HWINFO identity = {};
    identity.DeviceNumber = uint32_t(number);
    identity.ProductId = product.id;
    identity.BoardId = m_boardId;
    identity.BusSlot = id;
    identity.DriverSpec = DRVSPEC_OV4;
    strcpy(identity.DriverName, "lumo300");
    strcpy(identity.DeviceName, product.name);
    return identity;
}

// ---------------------------------------------------------------------------------------------
// Status

void Slave::setStatus(uint32_t status)
{
    MachineLock lock;
    if (m_status == SLAVE_WORKING_STATUS_RUNNING) {
        m_lastFrame = m_clock.now();
    }
    m_status = status;
}

void Slave::scriptStatuses(const std::vector<uint32_t>& statuses)
{
    MachineLock lock;
    m_script.assign(statuses.begin(), statuses.end());
}

size_t Slave::statusesLeft() const
{
    MachineLock lock;
    return m_script.size();
}

uint32_t Slave::queryStatus()
{
    if (m_script.empty()) {
        return m_status;
    }
    const uint32_t status = m_script.front();
    m_script.pop_front();
    return status;
}

uint32_t Slave::queryRecovery()
{
    if (m_queriesToRecover != 0 && --m_queriesToRecover == 0) {
        setStatus(SLAVE_WORKING_STATUS_RUNNING);
    }
    return m_status;
}

void Slave::restart()
{
    m_queriesToRecover = 0;
    if (m_status == SLAVE_WORKING_STATUS_STOP) {
        setStatus(SLAVE_WORKING_STATUS_RUNNING);
    }
}

void Slave::misreportLengths(int32_t bytes)
{
    MachineLock lock;
    m_lengthError = bytes;
}

int32_t Slave::users() const
{
    MachineLock lock;
    return m_users;
}

uint16_t Slave::watchdogTime() const
{
    MachineLock lock;
    return m_watchdogTime;
}

// The master's frames feed it. The time 0 turns it off.
bool Slave::watchdogHasRunOut() const
{
    return m_status != SLAVE_WORKING_STATUS_RUNNING && m_watchdogTime != 0 &&
           m_clock.now() - m_lastFrame >= uint64_t(m_watchdogTime) * kWatchdogStep;
}

// ---------------------------------------------------------------------------------------------
// Process images

Bytes Slave::inputImage()
{
    Bytes bytes(m_inputSize);
    Memory image(bytes.data(), bytes.size());
    fillInputs(image);
    return bytes;
}

Bytes Slave::outputImage() const
{
    MachineLock lock;
    return m_outputs;
}

bool Slave::setOutputs(const uint8_t* image, uint32_t firstBit, uint32_t lastBit)
{
    if (!image || firstBit > lastBit || lastBit / 8 >= m_outputs.size()) {
        return false;
    }
    for (uint32_t bit = firstBit; bit <= lastBit; bit++) {
        const uint8_t mask = uint8_t(1 << bit % 8);
        m_outputs[bit / 8] = uint8_t((m_outputs[bit / 8] & ~mask) | (image[bit / 8] & mask));
    }
    outputsChanged();
    return true;
}

// ---------------------------------------------------------------------------------------------
// The object dictionary

void Slave::define(uint16_t object, uint8_t subIndex, uint32_t size, uint32_t value, uint32_t writtenSize)
{
    m_dictionary[{object, subIndex}] = {size, writtenSize != 0 ? writtenSize : size, value};
}

uint32_t Slave::entry(uint16_t object, uint8_t subIndex) const
{
    MachineLock lock;
    return m_dictionary.at({object, subIndex}).value;
}

void Slave::setEntry(uint16_t object, uint8_t subIndex, uint32_t value)
{
    MachineLock lock;
    catchUp();
    m_dictionary.at({object, subIndex}).value = value;
}

void Slave::setVersion(const std::string& text)
{
    MachineLock lock;
    m_version = text;
}

Bytes Slave::readEntry(uint16_t object, uint16_t subIndex) const
{
    if (object == kVersionObject && subIndex == 0) {
        return Bytes(m_version.begin(), m_version.end());
    }
    const auto found = m_dictionary.find({object, subIndex});
    if (found == m_dictionary.end()) {
        return {};
    }
    const auto* const value = reinterpret_cast<const uint8_t*>(&found->second.value);
    return Bytes(value, value + found->second.size);
}

bool Slave::writeEntry(uint16_t object, uint16_t subIndex, std::span<const uint8_t> data)
{
    const auto found = m_dictionary.find({object, subIndex});
    if (found == m_dictionary.end() || !data.data() || data.size() != found->second.writtenSize) {
        return false;
    }
    memcpy(&found->second.value, data.data(), found->second.size);
    return true;
}

// ---------------------------------------------------------------------------------------------
// Flash and EEPROM

Bytes Slave::flash() const
{
    MachineLock lock;
    return m_flash;
}

Bytes Slave::eeprom() const
{
    MachineLock lock;
    return m_eeprom;
}

bool Slave::writeFlash(std::span<const uint8_t> image)
{
    constexpr std::string_view kMarker = "-1234567A123";
    const std::string text(image.begin(), image.end());
    if (!text.starts_with(product.name)) {
        return false;
    }
    if (const size_t marker = text.find(kMarker); marker != text.npos) {
        m_version = text.c_str() + marker + kMarker.size();
    }
    m_flash.assign(image.begin(), image.end());
    m_queriesToRecover = kQueriesToRecover;
    setStatus(SLAVE_WORKING_STATUS_STOP);
    return true;
}

bool Slave::writeEeprom(std::span<const uint8_t> image)
{
    if (image.size() < kRevisionAt + sizeof m_revision) {
        return false;
    }
    m_eeprom.assign(image.begin(), image.end());
    memcpy(&m_revision, &image[kRevisionAt], sizeof m_revision);
    return true;
}

} // namespace sim::ethercat
