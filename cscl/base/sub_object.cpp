#include "cscl/base/sub_object.h"

ErrorCode SubObject::map(PropertyId id, int32_t count, void* map) const
{
    if (count < 0) {
        return ErrorParamOutOfRange;
    }
    uint32_t size = uint32_t(count);
    return PropReadHelper(module(), id, size, map, OpGet);
}

ErrorCode SubObject::setMap(PropertyId id, int32_t count, const void* map) const
{
    if (const ErrorCode refusal = owner->checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    return count < 0 ? ErrorParamOutOfRange : writeProperty(module(), id, uint32_t(count), map);
}

ErrorCode SubObject::notify(PropertyId id, ErrorCode result, int rules) const
{
    if ((rules & ThenNotify) && !ZelFailed(result)) {
        owner->OnPropChanged(id);
    }
    return result;
}
