// The one lock of the simulated machine: its cards and what runs on them.
#ifndef ZELK_SIM_MACHINE_LOCK_H
#define ZELK_SIM_MACHINE_LOCK_H

#include <mutex>

#include "zelk_types.h"

namespace sim {

ZEL_EXPORT std::recursive_mutex& machineMutex();

struct MachineLock : std::lock_guard<std::recursive_mutex> {
    MachineLock()
        : lock_guard(machineMutex())
    {
    }
};

} // namespace sim

#endif
