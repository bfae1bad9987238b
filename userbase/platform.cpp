// The real machine behind `zelPlatform`.
#include "user/platform.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <chrono>
#include <thread>

namespace {

uint32_t readRegister(const volatile void* address, uint32_t width)
{
    switch (width) {
    case 1:
        return *static_cast<const volatile uint8_t*>(address);
    case 2:
        return *static_cast<const volatile uint16_t*>(address);
    default:
        return *static_cast<const volatile uint32_t*>(address);
    }
}

void writeRegister(volatile void* address, uint32_t value, uint32_t width)
{
    switch (width) {
    case 1:
        *static_cast<volatile uint8_t*>(address) = uint8_t(value);
        break;
    case 2:
        *static_cast<volatile uint16_t*>(address) = uint16_t(value);
        break;
    default:
        *static_cast<volatile uint32_t*>(address) = value;
    }
}

} // namespace

ZelPlatform zelPlatform = {
    .configDatabase = "/var/lib/daq/orvello.config.db",
    .eventDevice = "/dev/daq255",
    .exists =
        [](const char* path) {
            struct stat status;
            return ::stat(path, &status) == 0;
        },
    .open = [](const char* path,
               int flags) { return int(TEMP_FAILURE_RETRY(::open(path, flags | O_CLOEXEC))); },
    .close = ::close,
    .ioctl = [](int descriptor, unsigned long request,
                uintptr_t argument) { return ::ioctl(descriptor, request, argument); },
    .mmap = ::mmap,
    .munmap = ::munmap,
    .copyDescriptor = [](int descriptor, int target) { return ::dup3(descriptor, target, O_CLOEXEC); },
    .moveMapping =
        [](void* address, size_t length, void* target) {
            return ::mremap(address, length, length, MREMAP_MAYMOVE | MREMAP_FIXED, target);
        },
    .readRegister = readRegister,
    .writeRegister = writeRegister,
    .now =
        [] {
            timespec time;
            ::clock_gettime(CLOCK_MONOTONIC, &time);
            return uint64_t(time.tv_sec) * 1'000'000 + uint64_t(time.tv_nsec) / 1000;
        },
    .pause =
        [](uint32_t microseconds) { std::this_thread::sleep_for(std::chrono::microseconds(microseconds)); },
};
