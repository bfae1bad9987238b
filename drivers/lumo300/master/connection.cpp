#include "drivers/lumo300/master/connection.h"

#include <fcntl.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "linux/lumo3k_ecat.h"
#include "user/platform.h"

namespace {

using Record = ECAT_SLAVE_DEVICE_INFO;

constexpr int kClosed = -1;

std::mutex connectionLock; // for all that follows; requests read the descriptor without it
std::atomic<int> gfdVxEcat = kClosed;
uint32_t gVxEcatOpenCnt = 0;
bool hasOwnOpen = false;    // one of those opens is that of `LUMO3KIO_Open`
bool ownOpenFailed = false; // at its last try
Record gEcatSlaveDeviceInfo[MAX_OV_ECAT_SLAVE_NUM];
uint32_t gCurrEcatSlaveCnt = 0;

int openNode()
{
    char path[16];
    snprintf(path, sizeof path, "/dev/daq%d", LUMO_DEV_MINOR);
    const int descriptor = zelPlatform.exists(path) ? zelPlatform.open(path, O_RDWR) : kClosed;
    if (descriptor == kClosed || descriptor > STDERR_FILENO) {
        return descriptor;
    }
    // The process has closed a standard stream. The descriptor 0 would be taken for a null handle.
    const int higher = fcntl(descriptor, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
    zelPlatform.close(descriptor);
    return higher;
}

// With the lock held.
int openOnceMore()
{
    if (gfdVxEcat == kClosed) {
        gfdVxEcat = openNode();
    }
    if (gfdVxEcat != kClosed) {
        gVxEcatOpenCnt++;
    }
    return gfdVxEcat;
}

void* handleOf(int descriptor)
{
    return descriptor == kClosed ? nullptr : reinterpret_cast<void*>(intptr_t(descriptor));
}

// With the lock held. Null when it is not there.
const Record* recordOf(uint32_t slave)
{
    const Record* const end = gEcatSlaveDeviceInfo + gCurrEcatSlaveCnt;
    const Record* const found =
        std::ranges::find(std::cbegin(gEcatSlaveDeviceInfo), end, slave, &Record::dwSlaveId);
    return found == end ? nullptr : found;
}

std::optional<Record> lookUp(uint32_t slave)
{
    const std::lock_guard hold(connectionLock);
    const Record* const record = recordOf(slave);
    return record ? std::optional(*record) : std::nullopt;
}

} // namespace

namespace lumo {

bool sendRequest(uint32_t request, void* block)
{
    const int descriptor = gfdVxEcat;
    return descriptor != kClosed && zelPlatform.request(descriptor, request, uintptr_t(block)) == 0;
}

int32_t refreshSlaveTable(void* handle)
{
    uint8_t list[sizeof gEcatSlaveDeviceInfo];
    uint32_t size = sizeof list;
    return LUMO3KIO_GetSlaveArrayInfo(handle, list, &size);
}

std::optional<Record> findSlave(void* handle, uint32_t slave)
{
    if (const auto record = lookUp(slave)) {
        return record;
    }
    refreshSlaveTable(handle);
    return lookUp(slave);
}

void forgetSlave(uint32_t slave)
{
    const std::lock_guard hold(connectionLock);
    Record* const end = gEcatSlaveDeviceInfo + gCurrEcatSlaveCnt;
    Record* const kept = std::remove_if(gEcatSlaveDeviceInfo, end,
                                        [=](const Record& record) { return record.dwSlaveId == slave; });
    gCurrEcatSlaveCnt = uint32_t(kept - gEcatSlaveDeviceInfo);
}

} // namespace lumo

int32_t _ECAT_Open()
{
    const std::lock_guard hold(connectionLock);
    return openOnceMore();
}

int32_t _ECAT_Close(void*)
{
    const std::lock_guard hold(connectionLock);
    if (gVxEcatOpenCnt != 0 && --gVxEcatOpenCnt == 0) {
        zelPlatform.close(gfdVxEcat.exchange(kClosed));
        hasOwnOpen = false;
    }
    return true;
}

int32_t ECAT_Open(void** handle)
{
    if (!handle) {
        return ERR_HANDLE_INVALID;
    }
    *handle = handleOf(_ECAT_Open());
    return *handle ? ERR_SUCCESS : ERR_HANDLE_INVALID;
}

// A program may start before the master's driver does, so each call tries until one has found it.
int32_t LUMO3KIO_Open(void** handle)
{
    if (!handle) {
        return ERR_HANDLE_INVALID;
    }
    const std::lock_guard hold(connectionLock);
    hasOwnOpen = hasOwnOpen || openOnceMore() != kClosed;
    *handle = handleOf(gfdVxEcat);
    const bool failedBefore = std::exchange(ownOpenFailed, !hasOwnOpen);
    return hasOwnOpen || failedBefore ? ERR_SUCCESS : ERR_HANDLE_INVALID;
}

int32_t _ECAT_GetSlaveArrayInfo(void*, uint8_t* buffer, uint32_t* size)
{
    if (!buffer || !size || *size < sizeof(Record)) {
        return false;
    }
    ECAT_SI_GET block = {*size, buffer};
    if (!lumo::sendRequest(IOCTL_VXECAT_GET_SLAVE_INFO, &block)) {
        return false;
    }
    const uint32_t room = *size / sizeof(Record);
    *size = std::min<uint32_t>(block.Size / sizeof(Record), room);

    const std::lock_guard hold(connectionLock);
    const uint32_t kept = std::min<uint32_t>(*size, MAX_OV_ECAT_SLAVE_NUM);
    memcpy(gEcatSlaveDeviceInfo, buffer, kept * sizeof(Record));
    // A list that was cut short says nothing of the slaves behind its end.
    gCurrEcatSlaveCnt = room < MAX_OV_ECAT_SLAVE_NUM ? std::max(gCurrEcatSlaveCnt, kept) : kept;
    return true;
}

int32_t getSlaveIDx(uint32_t slave)
{
    const std::lock_guard hold(connectionLock);
    const Record* const record = recordOf(slave);
    return record ? int32_t(record - gEcatSlaveDeviceInfo) : -1;
}
