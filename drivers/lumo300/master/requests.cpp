// One function for each request of the master: it fills the block, sends it and answers whether it was done.
// The process has one connection, so none of them looks at its handle.
#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <memory>
#include <new>

#include "drivers/lumo300/master/connection.h"
#include "linux/lumo3k_ecat.h"

using lumo::sendRequest;

namespace {

// `length` becomes `moved` as the master has left it, or 0.
bool sendWithLength(uint32_t request, void* block, const uint32_t& moved, uint32_t& length)
{
    const bool done = sendRequest(request, block);
    length = done ? moved : 0;
    return done;
}

bool moveImage(uint32_t request, uint32_t slave, const void* data, uint32_t* length)
{
    if (!length) {
        return false;
    }
    ECAT_GEN_IO block = {slave, *length, data};
    return sendWithLength(request, &block, block.Size, *length);
}

bool accessDictionary(uint32_t request, uint32_t slave, uint32_t index, uint32_t subIndex, const void* data,
                      uint32_t* length)
{
    if (!length) {
        return false;
    }
    _VXECAT_OD_ACCESS block = {slave, uint16_t(index), {uint16_t(subIndex)}, *length, data};
    return sendWithLength(request, &block, block.dwDataLen, *length);
}

bool accessSyncMode(uint32_t request, uint32_t slave, const uint32_t* mode)
{
    _EEPROM_SYNC_MODE_ACCESS block = {slave, 0, mode};
    return sendRequest(request, &block);
}

int32_t askForStatus(uint32_t request, uint32_t slave)
{
    uint32_t word = slave;
    return int32_t(sendRequest(request, &word) ? word : SLAVE_WORKING_STATUS_INVALID);
}

size_t registerBytes(uint32_t length)
{
    return std::min<size_t>(length, MAX_ECAT_SLAVE_ESC_DATA_SIZE);
}

// The block of a download. Null without an image, or without memory.
template <class Head>
std::unique_ptr<uint8_t[]> withImage(const Head& head, const uint8_t* image)
{
    const uint64_t size = uint64_t(sizeof head) + head.dwDataLen;
    if (!image || size > uint64_t(PTRDIFF_MAX)) {
        return nullptr;
    }
    std::unique_ptr<uint8_t[]> block(new (std::nothrow) uint8_t[size_t(size)]);
    if (block) {
        memcpy(block.get(), &head, sizeof head);
        memcpy(block.get() + sizeof head, image, head.dwDataLen);
    }
    return block;
}

bool tellIfFailed(bool done, const char* message)
{
    if (!done) {
        fputs(message, stdout);
    }
    return done;
}

} // namespace

// ---------------------------------------------------------------------------------------------
// The master and the state of its slaves

int32_t _ECAT_GetDriverVersion(void*, uint8_t* buffer, uint32_t* size)
{
    if (!size) {
        return false;
    }
    ECAT_SI_GET block = {*size, buffer};
    return tellIfFailed(sendRequest(IOCTL_VXECAT_GET_DRV_VER, &block),
                        "Trace Get_Driver_Ver. If DeviceIoControl failed!\r\n");
}

int32_t _ECAT_GetDllVersion(void*, uint8_t* buffer, uint32_t* size)
{
    if (!buffer || !size) {
        return false;
    }
    memcpy(buffer, lumo::kLibraryVersion, std::min<size_t>(*size, sizeof lumo::kLibraryVersion));
    return true;
}

int32_t _ECAT_ResetSystemConnection(void*)
{
    return sendRequest(IOCTL_VXECAT_RESET_SYSTEM_CONNECTION);
}

int32_t _ECAT_StartAutoRestart(void*)
{
    return tellIfFailed(sendRequest(IOCTL_VXECAT_START_AUTO_RESTART), "_ECAT_StartAutoRestart  failed!\r\n");
}

int32_t _ECAT_StartCyclicProcessData(void*)
{
    return sendRequest(IOCTL_VXECAT_START_PROCESS_DATA);
}

int32_t _ECAT_StopCyclicProcessData(void*)
{
    return sendRequest(IOCTL_VXECAT_STOP_PROCESS_DATA);
}

int32_t _ECAT_GetSlaveWorkingStatus(void*, uint32_t slave)
{
    return askForStatus(IOCTL_VXECAT_GET_WORKING_STATUS, slave);
}

int32_t _ECAT_RecoverFromFwDownload(void*, uint32_t slave)
{
    return askForStatus(IOCTL_VXECAT_RECOVER_FROM_FWDOWNLOAD, slave);
}

int32_t _ECAT_OpenSlaveCount(void*, uint32_t slave)
{
    return sendRequest(IOCTL_VXECAT_OPEN_SLAVE_COUNT, &slave);
}

int32_t _ECAT_CloseSlaveCount(void*, uint32_t slave)
{
    return sendRequest(IOCTL_VXECAT_CLOSE_SLAVE_COUNT, &slave);
}

// ---------------------------------------------------------------------------------------------
// Process images

int32_t _ECAT_GetCyclicInputProcessData(void*, uint32_t slave, uint8_t* data, uint32_t* length)
{
    return data && moveImage(IOCTL_VXECAT_GET_INPUT_PROCESS_DATA, slave, data, length);
}

int32_t _ECAT_GetSlaveUpdateInputData(void*, uint32_t slave, uint8_t* data, uint32_t* length)
{
    return moveImage(IOCTL_VXECAT_GET_UPDATE_INPUT_DATA, slave, data, length);
}

int32_t _ECAT_GetSlaveUpdateOutputData(void*, uint32_t slave, uint8_t* data, uint32_t* length)
{
    return moveImage(IOCTL_VXECAT_GET_UPDATE_OUTPUT_DATA, slave, data, length);
}

int32_t _ECAT_InitSlaveUpdateOutputData(void*, uint32_t slave, const uint8_t* data, uint32_t* length)
{
    return length && *length <= MAX_ECAT_SLAVE_DATA_SIZE &&
           moveImage(IOCTL_VXECAT_INIT_UPDATE_OUTPUT_DATA, slave, data, length);
}

int32_t _ECAT_SetCyclicOutputProcessData(void*, uint32_t slave, const uint8_t* image, uint32_t* bits)
{
    if (!bits) {
        return false;
    }
    ECAT_SD_SET block = {slave, uint16_t(*bits), uint16_t(*bits >> 16), image};
    const uint32_t startByte = block.StartBit / 8;
    const uint32_t endByte = block.EndBit / 8;
    if (startByte > endByte || endByte > MAX_ECAT_SLAVE_DATA_SIZE) {
        return false;
    }
    return sendWithLength(IOCTL_VXECAT_SET_OUTPUT_PROCESS_DATA, &block, endByte - startByte + 1, *bits);
}

// ---------------------------------------------------------------------------------------------
// The object dictionary and the slave controller's registers

int32_t _ECAT_StatusQueryODEntry(void*, uint32_t slave, uint32_t index, uint32_t subIndex, uint8_t* data,
                                 uint32_t* length)
{
    return accessDictionary(IOCTL_VXECAT_READ_OD_ENTRY, slave, index, subIndex, data, length);
}

int32_t _ECAT_CmdRequestODEntry(void*, uint32_t slave, uint32_t index, uint32_t subIndex, const uint8_t* data,
                                uint32_t* length)
{
    return accessDictionary(IOCTL_VXECAT_WRITE_OD_ENTRY, slave, index, subIndex, data, length);
}

int32_t _ECAT_ReadODBlock(void*, uint32_t slave, uint32_t index, int32_t stripSubIndex0, uint8_t* data,
                          uint32_t* length)
{
    return accessDictionary(IOCTL_VXECAT_READ_OD_BLOCK, slave, index, uint32_t(stripSubIndex0), data, length);
}

int32_t _ECAT_WriteODBlock(void*, uint32_t slave, uint32_t index, int32_t stripSubIndex0, const uint8_t* data,
                           uint32_t* length)
{
    return accessDictionary(IOCTL_VXECAT_WRITE_OD_BLOCK, slave, index, uint32_t(stripSubIndex0), data,
                            length);
}

int32_t _ECAT_GetEscRegister(void*, uint32_t slave, uint32_t address, uint8_t* data, uint32_t* length)
{
    if (!data || !length) {
        return false;
    }
    const size_t wanted = registerBytes(*length);
    _ESC_REGISTER_ACCESS block = {slave, address, *length, {}};
    if (!sendWithLength(IOCTL_VXECAT_GET_ESC_REGISTER_STATUS, &block, sizeof block, *length)) {
        return false;
    }
    memcpy(data, block.pDataBuf, wanted);
    return true;
}

int32_t _ECAT_SetEscRegister(void*, uint32_t slave, uint32_t address, const uint8_t* data, uint32_t* length)
{
    if (!data || !length) {
        return false;
    }
    _ESC_REGISTER_ACCESS block = {slave, address, *length, {}};
    memcpy(block.pDataBuf, data, registerBytes(*length));
    return sendWithLength(IOCTL_VXECAT_SET_ESC_REGISTER_STATUS, &block, sizeof block, *length);
}

// ---------------------------------------------------------------------------------------------
// EEPROM and flash

int32_t _ECAT_ReadEepromIOSyncMode(void*, uint32_t slave, uint32_t* mode)
{
    return accessSyncMode(IOCTL_VXECAT_READ_EEPROM_IO_SYNC_MODE, slave, mode);
}

int32_t _ECAT_WriteEepromIOSyncMode(void*, uint32_t slave, const uint32_t* mode)
{
    return accessSyncMode(IOCTL_VXECAT_WRITE_EEPROM_IO_SYNC_MODE, slave, mode);
}

int32_t _ECAT_WriteEeprom(void*, uint32_t slave, const uint8_t* image, uint32_t length)
{
    const auto block = withImage(_VXECAT_EEPROM_ACCESS{slave, length}, image);
    return block &&
           tellIfFailed(sendRequest(IOCTL_VXECAT_WRITE_EEPROM, block.get()), "_ECAT_WriteEeprom Fail!\n");
}

int32_t _ECAT_WriteFirmwareFlash(void*, uint32_t slave, uint32_t reserved, const char* fileName, char* status,
                                 const uint8_t* image, uint32_t length)
{
    if (!fileName || !status) {
        return false;
    }
    _VXECAT_FW_ACCESS head = {slave, reserved, {}, length};
    memcpy(head.szFilename, fileName, strnlen(fileName, sizeof head.szFilename - 1));
    const auto block = withImage(head, image);
    if (!block || !sendRequest(IOCTL_VXECAT_WRITE_FIRMWARE_FLASH, block.get())) {
        return false;
    }
    *status = char(block[0]);
    return *status == 0;
}
