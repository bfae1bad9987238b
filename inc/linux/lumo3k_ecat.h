// The interface of the EtherCAT master's kernel driver: its node, its requests and their blocks. The numbers
// are those of other requests on the nodes of cards. Addresses have the width of the process's own.
#ifndef LUMO3K_ECAT_H
#define LUMO3K_ECAT_H

#include "linux/ioctls.h"
#include "lumo300.h"

#define DRV_NAME "lumo300"
#define LUMO_DEV_MINOR 254

// clang-format off
#define IOCTL_VXECAT_GET_SLAVE_INFO            _IO(IOCTL_MAGIC_DEV, 0x00) // ECAT_SI_GET
#define IOCTL_VXECAT_START_PROCESS_DATA        _IO(IOCTL_MAGIC_DEV, 0x01)
#define IOCTL_VXECAT_STOP_PROCESS_DATA         _IO(IOCTL_MAGIC_DEV, 0x02)
#define IOCTL_VXECAT_GET_INPUT_PROCESS_DATA    _IO(IOCTL_MAGIC_DEV, 0x03) // ECAT_GEN_IO
#define IOCTL_VXECAT_SET_OUTPUT_PROCESS_DATA   _IO(IOCTL_MAGIC_DEV, 0x04) // ECAT_SD_SET
#define IOCTL_VXECAT_GET_UPDATE_INPUT_DATA     _IO(IOCTL_MAGIC_DEV, 0x05) // ECAT_GEN_IO
#define IOCTL_VXECAT_GET_UPDATE_OUTPUT_DATA    _IO(IOCTL_MAGIC_DEV, 0x06) // ECAT_GEN_IO
#define IOCTL_VXECAT_READ_OD_ENTRY             _IO(IOCTL_MAGIC_DEV, 0x07) // _VXECAT_OD_ACCESS
#define IOCTL_VXECAT_READ_OD_BLOCK             _IO(IOCTL_MAGIC_DEV, 0x08) // _VXECAT_OD_ACCESS
#define IOCTL_VXECAT_WRITE_OD_ENTRY            _IO(IOCTL_MAGIC_DEV, 0x09) // _VXECAT_OD_ACCESS
#define IOCTL_VXECAT_WRITE_OD_BLOCK            _IO(IOCTL_MAGIC_DEV, 0x0A) // _VXECAT_OD_ACCESS
#define IOCTL_VXECAT_GET_WORKING_STATUS        _IO(IOCTL_MAGIC_DEV, 0x0B) // a slave id in, its status out
#define IOCTL_VXECAT_RESET_SYSTEM_CONNECTION   _IO(IOCTL_MAGIC_DEV, 0x0C)
#define IOCTL_VXECAT_INIT_UPDATE_OUTPUT_DATA   _IO(IOCTL_MAGIC_DEV, 0x0D) // ECAT_GEN_IO
#define IOCTL_VXECAT_READ_EEPROM_IO_SYNC_MODE  _IO(IOCTL_MAGIC_DEV, 0x0E) // _EEPROM_SYNC_MODE_ACCESS
#define IOCTL_VXECAT_WRITE_EEPROM_IO_SYNC_MODE _IO(IOCTL_MAGIC_DEV, 0x0F) // _EEPROM_SYNC_MODE_ACCESS
#define IOCTL_VXECAT_WRITE_FIRMWARE_FLASH      _IO(IOCTL_MAGIC_DEV, 0x10) // _VXECAT_FW_ACCESS
#define IOCTL_VXECAT_GET_DRV_VER               _IO(IOCTL_MAGIC_DEV, 0x11) // ECAT_SI_GET
#define IOCTL_VXECAT_WRITE_EEPROM              _IO(IOCTL_MAGIC_DEV, 0x12) // _VXECAT_EEPROM_ACCESS
#define IOCTL_VXECAT_START_AUTO_RESTART        _IO(IOCTL_MAGIC_DEV, 0x13)
#define IOCTL_VXECAT_GET_ESC_REGISTER_STATUS   _IO(IOCTL_MAGIC_DEV, 0x14) // _ESC_REGISTER_ACCESS
#define IOCTL_VXECAT_SET_ESC_REGISTER_STATUS   _IO(IOCTL_MAGIC_DEV, 0x15) // _ESC_REGISTER_ACCESS
#define IOCTL_VXECAT_RECOVER_FROM_FWDOWNLOAD   _IO(IOCTL_MAGIC_DEV, 0x16) // a slave id in, its status out
#define IOCTL_VXECAT_OPEN_SLAVE_COUNT          _IO(IOCTL_MAGIC_DEV, 0x17) // a slave id
#define IOCTL_VXECAT_CLOSE_SLAVE_COUNT         _IO(IOCTL_MAGIC_DEV, 0x18) // a slave id
// clang-format on

// Sizes and lengths are the capacity of the buffer on entry and the bytes moved on return.

struct ECAT_SI_GET {
    uint32_t Size;
    void* Buffer;
};

struct ECAT_GEN_IO {
    uint32_t Slave;
    uint32_t Size;
    const void* Buffer;
};

struct ECAT_SD_SET {
    uint32_t Slave;
    uint16_t StartBit;
    uint16_t EndBit;
    const void* Buffer;
};

struct _VXECAT_OD_ACCESS {
    uint32_t dwSlaveId;
    uint16_t wIndex;
    union {
        uint16_t wSubIndex;       // of an entry
        uint16_t wStripSubIndex0; // of a whole object
    };
    uint32_t dwDataLen;
    const void* pDataBuf;
};

struct _EEPROM_SYNC_MODE_ACCESS {
    uint32_t dwSlaveId;
    uint32_t dwSyncMode; // not used
    const uint32_t* pDataBuf;
};

struct _ESC_REGISTER_ACCESS {
    uint32_t dwSlaveId;
    uint32_t dwAddress;
    uint32_t dwLength;
    uint8_t pDataBuf[MAX_ECAT_SLAVE_ESC_DATA_SIZE];
};

// The image follows.
struct _VXECAT_EEPROM_ACCESS {
    uint32_t dwSlaveId;
    uint32_t dwDataLen;
};

// The image follows. The slave's verdict comes back in the first byte.
struct _VXECAT_FW_ACCESS {
    uint32_t dwSlaveId;
    uint32_t dwReserved;
    char szFilename[256];
    uint32_t dwDataLen;
};

ZEL_SIZE_IS(ECAT_SI_GET, sizeof(void*) == 4 ? 8 : 16);
ZEL_SIZE_IS(ECAT_GEN_IO, sizeof(void*) == 4 ? 12 : 16);
ZEL_SIZE_IS(ECAT_SD_SET, sizeof(void*) == 4 ? 12 : 16);
ZEL_SIZE_IS(_VXECAT_OD_ACCESS, sizeof(void*) == 4 ? 16 : 24);
ZEL_SIZE_IS(_EEPROM_SYNC_MODE_ACCESS, sizeof(void*) == 4 ? 12 : 16);
ZEL_SIZE_IS(_ESC_REGISTER_ACCESS, 268);
ZEL_SIZE_IS(_VXECAT_EEPROM_ACCESS, 8);
ZEL_SIZE_IS(_VXECAT_FW_ACCESS, 268);

#endif
