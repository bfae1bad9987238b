#include "xdev/base_addresses.h"

#include <algorithm>
#include <iterator>

#include "xdev/prop_access.h"

// A single base is a 32-bit value, several are 64-bit ones.
std::optional<BaseAddresses> readBaseAddresses(DaqModule& device)
{
    int64_t bases[6] = {};
    uint32_t size = sizeof bases;
    const ErrorCode result = PropReadHelper(device, CFG_DeviceBaseAddresses, size, bases, OpGet);
    if (size == 0 || (ZelFailed(result) && result != ErrorBufferTooSmall)) {
        return std::nullopt;
    }
    const bool isSingle = size == sizeof(uint32_t);
    const size_t count = isSingle ? 1 : std::min(size / sizeof *bases, std::size(bases));
    return BaseAddresses{{bases, bases + count}, isSingle};
}
