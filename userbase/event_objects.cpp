// Event objects: the kernel's event device keeps them, a handle is the 32-bit number it gave out.
#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <string.h>

#include <atomic>
#include <chrono>
#include <mutex>

#include "linux/ioctls.h"
#include "user/platform.h"
#include "user/zelutil.h"

namespace {

using std::chrono::steady_clock;

struct NamedEventBlock {
    char name[EVENT_NAME_LEN_MAX + 1];
    uint32_t handle;
};

struct WaitBlock {
    int32_t result; // index of the signalled handle, or one of the codes below
    uint32_t timeout;
    uint32_t waitAll;
    uint32_t count;
    uint64_t handles; // address of an array of 32-bit handles
};

ZEL_SIZE_IS(NamedEventBlock, 36);
ZEL_SIZE_IS(WaitBlock, 24);

constexpr int32_t kTimedOut = -1;
constexpr int32_t kInterrupted = -4;

// Opened by the first call that needs it and kept until the process ends; a failure is tried again.
int eventDevice()
{
    static std::atomic<int> device{-1};
    static std::mutex opening;
    if (device == -1) {
        std::lock_guard lock(opening);
        if (device == -1) {
            device = zelPlatform.open(zelPlatform.eventDevice, O_RDWR);
        }
    }
    return device;
}

int32_t request(unsigned long number, uintptr_t argument)
{
    return zelPlatform.request(eventDevice(), number, argument) == 0 ? 0 : -1;
}

uint32_t toNumber(HANDLE event)
{
    return uint32_t(uintptr_t(event));
}

HANDLE toHandle(uint32_t number)
{
    return reinterpret_cast<HANDLE>(uintptr_t(number));
}

bool isNoEventDevice(int error)
{
    return error == EBADF || error == ENOTTY || error == ENODEV;
}

} // namespace

HANDLE CreateEvent(void*, int32_t, int32_t, const char* name)
{
    if (!name || !*name) {
        uint32_t handle = 0;
        request(IOCTL_KLIB_CREATE_EVENT, uintptr_t(&handle));
        return toHandle(handle);
    }
    NamedEventBlock block = {};
    memcpy(block.name, name, strnlen(name, EVENT_NAME_LEN_MAX));
    request(IOCTL_KLIB_CREATE_EVENT_NAMED, uintptr_t(&block));
    return toHandle(block.handle);
}

// Once more after an accident: whoever waits for the event could not ask for it.
int32_t SetEvent(HANDLE event)
{
    const int32_t result = request(IOCTL_KLIB_SET_EVENT, toNumber(event));
    return result == 0 ? result : request(IOCTL_KLIB_SET_EVENT, toNumber(event));
}

int32_t ResetEvent(HANDLE event)
{
    return request(IOCTL_KLIB_RESET_EVENT, toNumber(event));
}

int32_t CloseHandle(HANDLE event)
{
    return request(IOCTL_KLIB_CLOSE_EVENT, toNumber(event));
}

uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* handles, int32_t waitAll, uint32_t timeout)
{
    if (count > MAXIMUM_WAIT_OBJECTS || (count != 0 && !handles)) {
        return WAIT_FAILED;
    }
    uint32_t numbers[MAXIMUM_WAIT_OBJECTS];
    for (uint32_t i = 0; i < count; i++) {
        numbers[i] = toNumber(handles[i]);
    }

    const auto deadline = steady_clock::now() + std::chrono::milliseconds(timeout);
    WaitBlock block = {kTimedOut, timeout, uint32_t(waitAll), count, uintptr_t(numbers)};
    while (zelPlatform.ioctl(eventDevice(), IOCTL_KLIB_WAIT_EVENT, uintptr_t(&block)) != 0) {
        if (isNoEventDevice(errno)) {
            return WAIT_FAILED;
        }
        if (block.result != kInterrupted && errno != EINTR) {
            break;
        }
        block.result = kTimedOut;
        if (timeout != INFINITE) {
            const auto left = duration_cast<std::chrono::milliseconds>(deadline - steady_clock::now());
            block.timeout = uint32_t(std::max<int64_t>(left.count(), 0));
        }
    }
    if (block.result >= 0) {
        return uint32_t(block.result);
    }
    return block.result == kTimedOut ? WAIT_TIMEOUT : WAIT_FAILED;
}

HANDLE DeviceCreatePnpEvent(uint32_t kind, uint32_t productId, int32_t deviceNumber)
{
    constexpr const char* kChanges[] = {"removed", "arrived"};
    if (kind >= std::size(kChanges)) {
        return nullptr;
    }
    char name[EVENT_NAME_LEN_MAX];
    snprintf(name, sizeof name, "Global\\dev_%s_0x%x_%d", kChanges[kind], productId, deviceNumber);
    return CreateEvent(nullptr, 0, 0, name);
}
