#include "xdev/prop_access.h"

#include <vector>

#include "user/guarded.h"
#include "xdev/prop_defaults.h"

namespace {

// Calibration and firmware modules keep their properties to themselves.
bool isServed(ModuleType type)
{
    return type >= DaqDevice && type <= DaqCounter;
}

// A write that the module refused succeeds all the same when it would not change the value.
ErrorCode acceptIfUnchanged(DaqModule& module, PropertyId id, uint32_t size, const void* value)
{
    uint32_t currentSize = 0;
    PropReadHelper(module, id, currentSize, nullptr, OpGet);
    if (currentSize == 0) {
        return ErrorPropNotSpted;
    }
    if (currentSize > size) {
        return ErrorBufferTooSmall;
    }
    std::vector<uint8_t> current(currentSize);
    // The value may have grown since, or be gone.
    uint32_t readSize = currentSize;
    const ErrorCode answer = PropReadHelper(module, id, readSize, current.data(), OpGet);
    const bool isUnchanged =
        !ZelFailed(answer) && readSize <= currentSize && memcmp(current.data(), value, readSize) == 0;
    return isUnchanged ? Success : GetPropRefusal(module.getType(), id);
}

} // namespace

ErrorCode PropReadHelper(DaqModule& module, PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    if (!isServed(module.getType())) {
        size = 0;
        return ErrorFuncNotSpted;
    }
    const uint32_t capacity = size;
    ErrorCode answer = checkRead(module.PropAccess(id, size, buffer, flags));
    if (answer != ErrorPropNotSpted) {
        return answer;
    }
    size = capacity;
    answer = ReadPropDefault(module, id, size, buffer, flags);
    if (answer == ErrorPropNotSpted) {
        size = 0;
    }
    return answer;
}

ErrorCode PropWriteHelper(DaqModule& module, PropertyId id, uint32_t size, const void* buffer, uint32_t flags)
{
    if (!isServed(module.getType())) {
        return ErrorFuncNotSpted;
    }
    if (module.getMode() == ModeRead) {
        return ErrorPrivilegeNotHeld;
    }
    if (size && !buffer) {
        return ErrorBufferIsNull;
    }
    const std::unique_lock lock = lockProperties(module);
    uint32_t written = size;
    const ErrorCode answer = module.PropAccess(id, written, const_cast<void*>(buffer), flags);
    if (answer != ErrorPropNotSpted && answer != ErrorPropReadOnly) {
        return answer;
    }
    return guarded([&] { return acceptIfUnchanged(module, id, size, buffer); });
}

// A few locks for all modules, so that a slow device seldom holds up another.
std::unique_lock<std::recursive_mutex> lockProperties(const DaqModule& module)
{
    static std::recursive_mutex locks[31];
    return std::unique_lock(locks[std::hash<const DaqModule*>()(&module) % std::size(locks)]);
}

PropertyAttribute PropAttributeHelper(DaqModule& module, PropertyId id)
{
    PropertyAttribute attribute = ReadOnly;
    if (module.PropAttribute(id, attribute) == Success) {
        return attribute;
    }
    uint32_t stored = ReadOnly;
    PropIdToAttrI32DB(id, PROPATTR_ATTR, &stored);
    return PropertyAttribute(stored);
}

uint32_t GetChannelCountMax(DaqModule& module)
{
    uint32_t highest = 0;
    uint32_t size = sizeof highest;
    const ErrorCode answer = checkRead(module.PropAccess(CFG_FeatureChannelNumberMax, size, &highest, OpGet));
    return answer == Success ? highest + 1 : 0;
}
