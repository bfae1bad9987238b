#include "cscl/fw/fw_ctrl.h"

XArray* FirmwareCtrlImpl::getFirmwares()
{
    if (isSelected() && m_firmwares.elements.empty()) {
        const int32_t count = module<DaqFwModule>()->getCount();
        for (int32_t item = 0; item < count; item++) {
            m_firmwares.elements.emplace_back(*this, item);
        }
    }
    return &m_firmwares;
}
