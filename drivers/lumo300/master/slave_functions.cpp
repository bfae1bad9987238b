// The C functions for a slave of any type: what the table knows of it, why it failed, and its downloads.
#include "drivers/lumo300/master/slave_functions.h"

#include <stdio.h>
#include <string.h>
#include <sys/stat.h>

#include <memory>
#include <vector>

#include "drivers/lumo300/master/connection.h"
#include "user/wide_text.h"

using namespace lumo;

namespace {

constexpr uint32_t Software_Version_index = 0x100A;
constexpr uint32_t kVersionLength = 32;

// A text for a field of `length` bytes: zeros behind it, and no terminator when it fills the field.
void fillField(std::string_view text, void* field, size_t length)
{
    memset(field, 0, length);
    text.copy(static_cast<char*>(field), length);
}

// 0 for an unknown slave.
template <class Field>
int32_t readField(void* handle, uint32_t slave, Field ECAT_SLAVE_DEVICE_INFO::*field, Field* value)
{
    if (!value) {
        return ERR_FUNC_PARAMETER_INVALID;
    }
    *value = findSlave(handle, slave).value_or(ECAT_SLAVE_DEVICE_INFO{}).*field;
    return ERR_SUCCESS;
}

int32_t readImageFile(const char* fileName, std::vector<uint8_t>& image)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fileName ? fopen(fileName, "rbe") : nullptr, fclose);
    if (!file) {
        return ERR_HANDLE_INVALID;
    }
    struct stat status;
    if (fstat(fileno(file.get()), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size > INT32_MAX) {
        return ERR_INTERNAL_FAILED;
    }
    try {
        image.resize(size_t(status.st_size));
    } catch (const std::bad_alloc&) {
        return ERR_INTERNAL_FAILED;
    }
    const bool whole = image.empty() || fread(image.data(), image.size(), 1, file.get()) == 1;
    return whole ? ERR_SUCCESS : ERR_INTERNAL_FAILED;
}

} // namespace

int32_t LUMO300ECAT_Open(void** handle, uint32_t)
{
    if (!handle) {
        return ERR_HANDLE_INVALID;
    }
    LUMO3KIO_Open(handle);
    return refreshSlaveTable(*handle);
}

int32_t LUMO300ECAT_ResetSystemConnection(void* handle)
{
    return LUMO3KIO_ResetSystemConnection(handle) == ERR_SUCCESS ? ERR_SUCCESS : ERR_INTERNAL_FAILED;
}

// ---------------------------------------------------------------------------------------------
// Identity

int32_t LUMO300ECAT_GetRevision(void* handle, uint32_t slave, uint32_t* revision)
{
    return readField(handle, slave, &ECAT_SLAVE_DEVICE_INFO::dwRevision, revision);
}

int32_t LUMO300ECAT_GetGroupId(void* handle, uint32_t slave, uint16_t* group)
{
    return readField(handle, slave, &ECAT_SLAVE_DEVICE_INFO::dwGroupId, group);
}

int32_t ECAT_GetSlaveEepromRevision(void* handle, uint32_t slave, uint32_t* revision)
{
    return findSlave(handle, slave) ? LUMO300ECAT_GetRevision(handle, slave, revision) : ErrorDeviceNotExist;
}

int32_t ECAT_GetSlaveProductName(void* handle, uint32_t slave, char* name, uint32_t length)
{
    if (!name) {
        return ERR_FUNC_PARAMETER_INVALID;
    }
    const auto record = findSlave(handle, slave);
    if (!record) {
        return ErrorDeviceNotExist;
    }
    fillField(fieldText(record->szProductName), name, length);
    return ERR_SUCCESS;
}

int32_t LUMO_Common_GetFirmwareVersion(void* handle, uint32_t slave, uint8_t* text)
{
    if (!text) {
        return ERR_FUNC_PARAMETER_INVALID;
    }
    char field[kVersionLength] = {};
    uint32_t length = sizeof field;
    const int32_t result = ECAT_StatusQueryODEntry(handle, slave, Software_Version_index, 0,
                                                   reinterpret_cast<uint8_t*>(field), &length);
    if (result == ERR_SUCCESS) {
        fillField(fieldText(field).substr(0, length), text, sizeof field);
    }
    return result;
}

int32_t LUMO300ECAT_GetFWVersion(void* handle, uint32_t slave, uint8_t* text)
{
    return LUMO_Common_GetFirmwareVersion(handle, slave, text);
}

int32_t lumo::readFirmwareVersion(void* handle, uint32_t slave, std::string& text)
{
    char field[kVersionLength];
    const int32_t result = LUMO_Common_GetFirmwareVersion(handle, slave, reinterpret_cast<uint8_t*>(field));
    if (result == ERR_SUCCESS) {
        text = fieldText(field);
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Results

int32_t ECAT_GetSlaveLastError(void* handle, uint32_t slave)
{
    switch (LUMO3KIO_GetSlaveWorkingStatus(handle, slave)) {
    case SLAVE_WORKING_STATUS_REMOVED:
        return ErrorDeviceNotExist;
    case SLAVE_WORKING_STATUS_STOP:
        return ErrorDeviceCommunicationFailed;
    default:
        return ERR_INTERNAL_FAILED;
    }
}

ErrorCode ChkRetValue(void* handle, uint32_t slave, int32_t result)
{
    static constexpr ErrorCode kCodes[] = {
        Success,                    // ERR_SUCCESS
        ErrorHandleNotValid,        // ERR_HANDLE_INVALID
        ErrorUndefined,             // ERR_INTERNAL_FAILED
        WarningParamOutOfRange,     // ERR_CHANNEL_INVALID
        ErrorDataLenExceedLimit,    // ERR_LENGTH_INVALID
        ErrorParamNotSpted,         // ERR_FUNC_PARAMETER_INVALID
        ErrorPropValueNotSpted,     // ERR_PROPERTY_PARAMETER_INVALID
        WarningPropValueOutOfRange, // WARM_PROPERTY_PARAMETER_INVALID
    };
    if (result == ERR_INTERNAL_FAILED) {
        result = ECAT_GetSlaveLastError(handle, slave);
    }
    return uint32_t(result) < std::size(kCodes) ? kCodes[result] : ErrorCode(result);
}

// ---------------------------------------------------------------------------------------------
// Downloads

int32_t lumo::writeEeprom(void* handle, uint32_t slave, std::span<const uint8_t> image)
{
    const int32_t result = LUMO3KIO_WriteEeprom(handle, slave, image.data(), uint32_t(image.size()));
    if (result == ERR_SUCCESS) {
        refreshSlaveTable(handle); // the slave's revision and name come from the image
    }
    return result;
}

int32_t LUMO300_WriteEeprom(void* handle, uint32_t slave, const char* fileName)
{
    std::vector<uint8_t> image;
    if (const int32_t result = readImageFile(fileName, image)) {
        return result;
    }
    return writeEeprom(handle, slave, image);
}

int32_t LUMO300_WriteFirmwareFlash(void* handle, uint32_t slave, uint32_t reserved, const char* fileName,
                                   char* status)
{
    std::vector<uint8_t> image;
    if (const int32_t result = readImageFile(fileName, image)) {
        return result;
    }
    return LUMO3KIO_WriteFirmwareFlash(handle, slave, reserved, fileName, status, image.data(),
                                       uint32_t(image.size()));
}
