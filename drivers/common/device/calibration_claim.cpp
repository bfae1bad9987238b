#include "drivers/common/device/calibration_claim.h"

#include <map>
#include <mutex>

std::shared_ptr<CalibrationClaim> CalibrationClaim::of(int32_t deviceNumber)
{
    static std::mutex lock;
    static auto& claims = *new std::map<int32_t, std::weak_ptr<CalibrationClaim>>;
    const std::lock_guard hold(lock);
    std::shared_ptr<CalibrationClaim> claim = claims[deviceNumber].lock();
    if (!claim) {
        claims[deviceNumber] = claim = std::make_shared<CalibrationClaim>();
    }
    return claim;
}
