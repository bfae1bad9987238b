// The open devices of the process, shared between everybody who opens the same device.
#ifndef XDEV_MANAGER_H
#define XDEV_MANAGER_H

#include "user/daq_module.h"

// There is one device object for reading and one for all modes of writing. Each lives from the first
// successful `OpenDevice` until `CloseDevice` has been called as often.
class XDevManager {
public:
    // A program may close a handle that it has closed before, and whose address another device has by now. So
    // what it opened is counted apart: it can't take a device from under a control.
    enum Holder { Library, Program };

    // On failure `device` is null.
    static ErrorCode OpenDevice(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device,
                                Holder holder = Library);
    // Opens the first active device with exactly this description that can be opened. If the one with the
    // number is among them, it alone counts, as it does without a description.
    static ErrorCode OpenDevice(const wchar_t* description, int32_t deviceNumber, AccessMode mode,
                                DaqDevModule*& device);

    // Takes any address and touches no object but an open device's: `Success` also for a device that is
    // closed already, `ErrorHandleNotValid` for what never was a device opened here.
    static ErrorCode CloseDevice(void* device, Holder holder = Library);

    // Tells the drivers of all that is open of the device that it was unplugged, or is back.
    static void TellPlug(int32_t deviceNumber, bool removed);
};

#endif
