// The requests under their other names: `ECAT_` answers a result code, `LUMO3KIO_` also refuses a null
// handle, and a few have that as `LUMO300_` too.
#include "drivers/lumo300/master/connection.h"

namespace {

int32_t codeOf(bool done)
{
    return done ? ERR_SUCCESS : ERR_INTERNAL_FAILED;
}

int32_t statusOf(int32_t status)
{
    return status;
}

} // namespace

// clang-format off
#define REQUEST(name, answer, parameters, arguments) \
    extern "C" int32_t ECAT_##name parameters { return answer(_ECAT_##name arguments); }

#define WRAPPED_AS(wrapper, name, answer, parameters, arguments) \
    REQUEST(name, answer, parameters, arguments) \
    extern "C" int32_t LUMO3KIO_##wrapper parameters { return handle ? ECAT_##name arguments : lumo::kNoHandle; }

#define WRAPPED(name, answer, parameters, arguments) WRAPPED_AS(name, name, answer, parameters, arguments)

#define WRAPPED_TWICE(name, answer, parameters, arguments) \
    WRAPPED(name, answer, parameters, arguments) \
    extern "C" int32_t LUMO300_##name parameters { return LUMO3KIO_##name arguments; }

REQUEST(Close,                  codeOf, (void* handle), (handle))
REQUEST(StartCyclicProcessData, codeOf, (void* handle), (handle))
REQUEST(StopCyclicProcessData,  codeOf, (void* handle), (handle))
WRAPPED(ResetSystemConnection,  codeOf, (void* handle), (handle))
WRAPPED_TWICE(StartAutoRestart, codeOf, (void* handle), (handle))

WRAPPED(GetSlaveArrayInfo, codeOf, (void* handle, uint8_t* buffer, uint32_t* size), (handle, buffer, size))
REQUEST(GetDllVersion,     codeOf, (void* handle, uint8_t* buffer, uint32_t* size), (handle, buffer, size))
WRAPPED_AS(GetDriverVer,
        GetDriverVersion,  codeOf, (void* handle, uint8_t* buffer, uint32_t* size), (handle, buffer, size))

WRAPPED(GetSlaveWorkingStatus,       statusOf, (void* handle, uint32_t slave), (handle, slave))
WRAPPED_TWICE(RecoverFromFwDownload, statusOf, (void* handle, uint32_t slave), (handle, slave))
WRAPPED_TWICE(OpenSlaveCount,        codeOf,   (void* handle, uint32_t slave), (handle, slave))
WRAPPED_TWICE(CloseSlaveCount,       codeOf,   (void* handle, uint32_t slave), (handle, slave))

REQUEST(GetCyclicInputProcessData, codeOf,
        (void* handle, uint32_t slave, uint8_t* data, uint32_t* length), (handle, slave, data, length))
REQUEST(GetSlaveUpdateInputData, codeOf,
        (void* handle, uint32_t slave, uint8_t* data, uint32_t* length), (handle, slave, data, length))
WRAPPED(GetSlaveUpdateOutputData, codeOf,
        (void* handle, uint32_t slave, uint8_t* data, uint32_t* length), (handle, slave, data, length))
REQUEST(InitSlaveUpdateOutputData, codeOf,
        (void* handle, uint32_t slave, const uint8_t* data, uint32_t* length), (handle, slave, data, length))
WRAPPED(SetCyclicOutputProcessData, codeOf,
        (void* handle, uint32_t slave, const uint8_t* image, uint32_t* bits), (handle, slave, image, bits))

REQUEST(StatusQueryODEntry, codeOf,
        (void* handle, uint32_t slave, uint32_t index, uint32_t subIndex, uint8_t* data, uint32_t* length),
        (handle, slave, index, subIndex, data, length))
REQUEST(CmdRequestODEntry, codeOf,
        (void* handle, uint32_t slave, uint32_t index, uint32_t subIndex, const uint8_t* data, uint32_t* length),
        (handle, slave, index, subIndex, data, length))
REQUEST(ReadODBlock, codeOf,
        (void* handle, uint32_t slave, uint32_t index, int32_t strip, uint8_t* data, uint32_t* length),
        (handle, slave, index, strip, data, length))
REQUEST(WriteODBlock, codeOf,
        (void* handle, uint32_t slave, uint32_t index, int32_t strip, const uint8_t* data, uint32_t* length),
        (handle, slave, index, strip, data, length))
REQUEST(GetEscRegister, codeOf,
        (void* handle, uint32_t slave, uint32_t address, uint8_t* data, uint32_t* length),
        (handle, slave, address, data, length))
REQUEST(SetEscRegister, codeOf,
        (void* handle, uint32_t slave, uint32_t address, const uint8_t* data, uint32_t* length),
        (handle, slave, address, data, length))

REQUEST(ReadEepromIOSyncMode,  codeOf, (void* handle, uint32_t slave, uint32_t* mode), (handle, slave, mode))
REQUEST(WriteEepromIOSyncMode, codeOf, (void* handle, uint32_t slave, const uint32_t* mode), (handle, slave, mode))
WRAPPED(WriteEeprom, codeOf,
        (void* handle, uint32_t slave, const uint8_t* image, uint32_t length), (handle, slave, image, length))
WRAPPED(WriteFirmwareFlash, codeOf,
        (void* handle, uint32_t slave, uint32_t reserved, const char* fileName, char* status,
         const uint8_t* image, uint32_t length),
        (handle, slave, reserved, fileName, status, image, length))
// clang-format on
