// What a device is called until the user gives it a name.
#ifndef FIRST_DESCRIPTION_H
#define FIRST_DESCRIPTION_H

#include "user/wide_text.h"
#include "user/zelutil.h"

// The kernel driver's text, or one such as "KX-679,BID#0".
inline std::string firstDescription(const DEVICE_HWINFO_EX& hardware)
{
    const std::string given(fieldText(hardware.Description));
    const std::string model(fieldText(hardware.DeviceName));
    return given.empty() ? model + ",BID#" + std::to_string(int32_t(hardware.BoardId)) : given;
}

#endif
