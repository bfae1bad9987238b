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

ErrorCode SubObject::notify(ErrorCode result, int rules) const
{
    if ((rules & ThenNotify) && !ZelFailed(result)) {
        owner->OnPropChanged();
    }
    return result;
}
