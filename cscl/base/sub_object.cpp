#include "cscl/base/sub_object.h"

ErrorCode SubObject::map(PropertyId id, uint32_t count, void* map) const
{
    return PropReadHelper(module(), id, count, map, OpGet);
}

ErrorCode SubObject::setMap(PropertyId id, uint32_t count, const void* map) const
{
    const ErrorCode refusal = owner->checkRules(WhenSelected | WhenNotRunning);
    return refusal ? refusal : notify(PropWriteHelper(module(), id, count, map), ThenNotify);
}

ErrorCode SubObject::range(PropertyId id, MathInterval& range) const
{
    uint32_t size = sizeof range;
    const ErrorCode result = PropReadHelper(module(), id, size, &range, OpGet);
    if (result != Success) {
        range = {IntervalUnknown, 0, 0};
    }
    return result;
}

ErrorCode SubObject::notify(ErrorCode result, int rules) const
{
    if ((rules & ThenNotify) && !ZelFailed(result)) {
        owner->OnPropChanged();
    }
    return result;
}
