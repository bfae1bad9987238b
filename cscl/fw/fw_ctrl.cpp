#include "cscl/fw/fw_ctrl.h"

#include <numeric>

XArray* FirmwareCtrlImpl::getFirmwares()
{
    return fillOnce<int32_t>(m_firmwares, [this](uint32_t capacity, int32_t* items) {
        const uint32_t count = uint32_t(module<DaqFwModule>()->getCount());
        std::iota(items, items + std::min(capacity, count), 0);
        return count;
    });
}
