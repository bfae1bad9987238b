// Settings of the input converters that a calibration makes by itself, behind the kernel driver's back.
#ifndef KODA_CONVERTER_SETUP_H
#define KODA_CONVERTER_SETUP_H

#include "drivers/zelkoda/control_transfer.h"

// The configuration of the channels: a word for each, whose lowest byte is its gain code.
constexpr uint16_t kSetConfiguration = 0x20; // addresses
constexpr uint16_t kConfiguration = 0x21;

// Conversion modes
constexpr uint32_t kVoltageConversions = 0x1800;
constexpr uint32_t kBridgeConversions = 0xF00;

// The channels convert by themselves, and nothing is buffered.
ErrorCode convertFreely(const ModuleController& controller, uint32_t mode);

// What `readConfiguration` has brought can be changed and written.
ErrorCode readConfiguration(const ModuleController& controller, ControlTransfer& configuration);
ErrorCode writeConfiguration(const ModuleController& controller, const ControlTransfer& configuration);

#endif
