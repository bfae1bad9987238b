#include "drivers/common/counter/counter_setting.h"

#include <algorithm>

ErrorCode Conversion::encode(double& value, uint32_t& code) const
{
    // A value that was read from the device may be a hair beyond its limit, and a whole number of ticks may
    // come out of the division a hair short. Neither must change anything: programs that change one counter
    // write the others back as they have read them.
    constexpr double kRounding = 1 + 1e-14;
    if (!(value * kRounding >= lowest.value && value <= highest.value * kRounding)) {
        const Limit& limit = value > highest.value ? highest : lowest;
        value = limit.value;
        code = limit.code;
        return beyondLimits;
    }
    const double exact = toCode(value) * kRounding;
    const auto [least, most] = std::minmax(lowest.code, highest.code);
    code = uint32_t(std::clamp<double>(exact, least, most));
    return Success;
}
