// The firmware control and its items, each a firmware that the device can load.
#ifndef CSCL_FW_CTRL_H
#define CSCL_FW_CTRL_H

#include "cscl/base/module_object.h"

struct FirmwareImpl : ModuleObject<DaqFwModule, int32_t> {
    using ModuleObject::ModuleObject;

    std::wstring description;
    std::wstring notice;
    std::wstring versionOnDevice;
    std::wstring versionOnFile;
};

class FirmwareCtrlImpl final : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    // Made when it is asked for; it stays the same until the control lets go of its device.
    XArray* getFirmwares();

private:
    void beforeRelease() override { m_firmwares.elements.clear(); }

    ArrayImpl<FirmwareImpl> m_firmwares;
};

#endif
