// The one way from the libraries and plug-ins to the machine.
//
// Every call that a simulated kernel has to answer goes through `zelPlatform`. Its members are the real
// calls until a test or the simulator puts its own in their place, before the first device is opened.
#ifndef ZELK_PLATFORM_H
#define ZELK_PLATFORM_H

#include <errno.h>
#include <stddef.h>
#include <stdint.h>
#include <sys/types.h>
#include <unistd.h>

#include "zelk_types.h"

struct ZelPlatform {
    const char* configDatabase; // the configuration database's file
    const char* eventDevice;    // the device node that keeps event objects

    // As the system calls of the same names: -1 (`MAP_FAILED`) and errno on failure.
    bool (*exists)(const char* path);
    int (*open)(const char* path, int flags);
    int (*close)(int descriptor);
    int (*ioctl)(int descriptor, unsigned long request, uintptr_t argument);
    void* (*mmap)(void* address, size_t length, int protection, int flags, int descriptor, off_t offset);
    int (*munmap)(void* address, size_t length);
    // Put one thing in the place of another, which goes: `dup3`, and `mremap` to a fixed address.
    int (*copyDescriptor)(int descriptor, int target);
    void* (*moveMapping)(void* address, size_t length, void* target);

    // Registers of a mapped card; `width` is 1, 2 or 4 bytes.
    uint32_t (*readRegister)(const volatile void* address, uint32_t width);
    void (*writeRegister)(volatile void* address, uint32_t value, uint32_t width);

    uint64_t (*now)(void); // microseconds of `CLOCK_MONOTONIC`

    // Lets the hardware settle. Waits that something can end early use a condition variable instead.
    void (*pause)(uint32_t microseconds);

    // `ioctl` for all requests but those that take their time: one that a signal to the process interrupts is
    // made again.
    int request(int descriptor, unsigned long number, uintptr_t argument) const
    {
        return TEMP_FAILURE_RETRY(ioctl(descriptor, number, argument));
    }
};

ZEL_EXTERN_C ZEL_EXPORT ZelPlatform zelPlatform;

#endif
