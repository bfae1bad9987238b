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

class FirmwareCtrlImpl final : public ObjectsCtrl {
public:
    using ObjectsCtrl::ObjectsCtrl;

    XArray* getFirmwares();

private:
    void beforeRelease() override { drop(m_firmwares); }

    ArrayImpl<FirmwareImpl> m_firmwares;
};

#endif
