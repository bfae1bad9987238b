// Kernel devices: opening and closing a device's node together with the block that it shares with its kernel
// driver, and reading and writing registers for diagnostics.
#include <fcntl.h>
#include <string.h>
#include <sys/mman.h>

#include <algorithm>

#include "linux/ioctls.h"
#include "user/platform.h"
#include "user/zelutil.h"

namespace {

constexpr uint32_t kLongestPath = 256;

// Every shared block begins with its size.
uint32_t sizeOfBlock(const void* block)
{
    return *static_cast<const volatile uint32_t*>(block);
}

ErrorCode mapBlock(DEVFD device, AccessMode mode, uint32_t size, void** block)
{
    if (mode == ModeWriteShared && zelPlatform.request(device, IOCTL_DEV_MAKE_SHARED, 1) != 0) {
        return ErrorPrivilegeNotAvailable;
    }
    const int protection = mode == ModeRead ? PROT_READ : PROT_READ | PROT_WRITE;
    void* mapped = zelPlatform.mmap(nullptr, size, protection, MAP_SHARED, device, 0);
    if (mapped == MAP_FAILED) {
        return ErrorMemoryNotEnough;
    }
    if (sizeOfBlock(mapped) != size) {
        zelPlatform.munmap(mapped, size);
        return ErrorDriverVerMismatch;
    }
    *block = mapped;
    return Success;
}

// The argument of both register requests.
struct RegisterBlock {
    uint64_t address;
    uint32_t length;
    uint8_t data[4];
};
ZEL_SIZE_IS(RegisterBlock, 16);

// Sends one request for each piece of a range of registers, up to 4 bytes long as its alignment allows. Takes
// the bytes from `source` or puts them into `target`.
ErrorCode accessRegisters(DEVFD device, unsigned long request, uint64_t address, uint32_t length,
                          const uint8_t* source, uint8_t* target)
{
    constexpr uint32_t kLongestPiece[] = {4, 1, 2, 1}; // by the address's place in its word
    if (length != 0 && !source && !target) {
        return ErrorBufferIsNull;
    }
    for (uint32_t done = 0; done < length;) {
        RegisterBlock block = {};
        block.address = address + done;
        block.length = std::min(kLongestPiece[block.address % 4], length - done);
        if (source) {
            memcpy(block.data, source + done, block.length);
        }
        if (zelPlatform.request(device, request, uintptr_t(&block)) != 0) {
            return ErrorParamOutOfRange;
        }
        if (target) {
            memcpy(target + done, block.data, block.length);
        }
        done += block.length;
    }
    return Success;
}

} // namespace

ErrorCode DeviceOpenKernDevice(uint32_t deviceNumber, uint32_t accessMode, uint32_t szofKShared, DEVFD* devFd,
                               void** kshared)
{
    if (!devFd || !kshared) {
        return ErrorBufferIsNull;
    }
    *devFd = -1;
    *kshared = nullptr;

    char path[kLongestPath];
    uint32_t pathSize = sizeof path;
    if (QueryDeviceFieldADB(int32_t(deviceNumber), DFN_DEVPATH, &pathSize, path) != Success ||
        !zelPlatform.exists(path)) {
        return ErrorDeviceNotExist;
    }
    const AccessMode mode = AccessMode(accessMode);
    const DEVFD device = zelPlatform.open(path, mode == ModeRead ? O_RDONLY : O_RDWR);
    if (device == -1) {
        return ErrorPrivilegeNotAvailable;
    }
    if (ErrorCode result = mapBlock(device, mode, szofKShared, kshared)) {
        zelPlatform.close(device);
        return result;
    }
    *devFd = device;
    return Success;
}

// The block's own size field stands in memory that the kernel writes, so the size that was mapped counts.
void DeviceCloseKernDevice(uint32_t szofKShared, DEVFD devFd, void* kshared)
{
    if (kshared && kshared != MAP_FAILED) {
        zelPlatform.munmap(kshared, szofKShared);
    }
    if (devFd != -1) {
        zelPlatform.close(devFd);
    }
}

ErrorCode DeviceDbgReadRegisters(DEVFD devFd, uint64_t address, uint32_t length, uint8_t* buffer)
{
    return accessRegisters(devFd, IOCTL_DEV_DBG_REG_IN, address, length, nullptr, buffer);
}

ErrorCode DeviceDbgWriteRegisters(DEVFD devFd, uint64_t address, uint32_t length, const uint8_t* buffer)
{
    return accessRegisters(devFd, IOCTL_DEV_DBG_REG_OUT, address, length, buffer, nullptr);
}
