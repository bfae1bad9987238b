// The noise filter of a chassis: how long a signal must be steady to pass from module to module.
#ifndef SIGNAL_FILTER_H
#define SIGNAL_FILTER_H

#include "drivers/common/device/module_part.h"

class SignalFilter final : public ModulePart {
public:
    using ModulePart::ModulePart;

    ErrorCode accessDeviceProperty(const PropertyAccess& access) override;

private:
    ErrorCode read(const PropertyAccess& access) const;
    ErrorCode write(const PropertyAccess& access) const;
};

#endif
