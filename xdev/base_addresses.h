// Where the registers of a card lie, as its `CFG_DeviceBaseAddresses` tells.
#ifndef BASE_ADDRESSES_H
#define BASE_ADDRESSES_H

#include <optional>
#include <vector>

#include "user/daq_module.h"

struct BaseAddresses {
    std::vector<int64_t> bases; // by register space
    bool isSingle;              // all registers lie in one small window
};

// Nothing for a device that does not tell.
std::optional<BaseAddresses> readBaseAddresses(DaqModule& device);

#endif
