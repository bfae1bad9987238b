// What the whole process shares: its one connection to the master, and the table of the master's slaves.
#ifndef LUMO_CONNECTION_H
#define LUMO_CONNECTION_H

#include <optional>

#include "lumo300.h"

namespace lumo {

inline constexpr char kLibraryVersion[] = "4, 1, 7, 0";
inline constexpr int32_t kNoHandle = -1; // the answer to a null handle

// Whether the master did it.
bool sendRequest(uint32_t request, void* block = nullptr);

// Reads the master's list into the table, as `LUMO3KIO_GetSlaveArrayInfo` answers.
int32_t refreshSlaveTable(void* handle);
// A slave that the table lacks may have come since: the master is asked once more.
std::optional<ECAT_SLAVE_DEVICE_INFO> findSlave(void* handle, uint32_t slave);
// Lets the next look ask the master: what returns to the bus may be another module.
void forgetSlave(uint32_t slave);

} // namespace lumo

#endif
