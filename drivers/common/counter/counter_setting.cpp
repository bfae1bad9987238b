#include "drivers/common/counter/counter_setting.h"

#include <algorithm>

ErrorCode Conversion::encode(double& value, uint32_t& code) const
{
    if (!(value >= lowest.value && value <= highest.value)) {
        const Limit& limit = value > highest.value ? highest : lowest;
        value = limit.value;
        code = limit.code;
        return beyondLimits;
    }
    // A whole number of ticks may come out of the division a hair short. It must not lose a tick: programs
    // that change one counter write the others back as they have read them.
    constexpr double kRoundingError = 1e-14;
    const double exact = toCode(value) * (1 + kRoundingError);
    const auto [least, most] = std::minmax(lowest.code, highest.code);
    code = uint32_t(std::clamp<double>(exact, least, most));
    return Success;
}
