// What the plug-in needs of the C functions for slaves in a form of its own.
#ifndef LUMO_SLAVE_FUNCTIONS_H
#define LUMO_SLAVE_FUNCTIONS_H

#include <span>
#include <string>

#include "lumo300.h"

namespace lumo {

// `text` stays as it is when the request fails.
int32_t readFirmwareVersion(void* handle, uint32_t slave, std::string& text);

int32_t writeEeprom(void* handle, uint32_t slave, std::span<const uint8_t> image);

} // namespace lumo

#endif
