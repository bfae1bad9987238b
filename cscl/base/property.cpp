#include "cscl/base/property.h"

#include <algorithm>
#include <new>

DaqProperty::DaqProperty(DaqModule& module, PropertyId id)
    : m_module(module)
    , m_id(id)
    , m_size(sizeof m_buffer)
{
    uint32_t capacity = sizeof m_buffer;
    m_result = PropReadHelper(module, id, m_size, m_buffer, OpGet);
    if (m_result == ErrorBufferTooSmall) {
        capacity = m_size;
        m_heap.reset(new (std::nothrow) std::byte[capacity]());
        m_result = m_heap ? PropReadHelper(module, id, m_size, m_heap.get(), OpGet) : ErrorMemoryNotEnough;
    }
    if (ZelFailed(m_result)) {
        if (m_result == ErrorPropNotSpted || m_size != 0) {
            m_missing = m_result;
        }
        m_size = 0;
    }
    m_size = std::min(m_size, capacity);
}

ErrorCode DaqProperty::write()
{
    return writeProperty(m_module, m_id, m_size, elements<std::byte>().data());
}

ErrorCode writeProperty(DaqModule& module, PropertyId id, uint32_t size, const void* value, uint32_t flags)
{
    return module.getMode() == ModeRead ? ErrorPrivilegeNotHeld
                                        : PropWriteHelper(module, id, size, value, flags);
}

bool isOffered(DaqModule& module, PropertyId id)
{
    uint32_t size = 0;
    PropReadHelper(module, id, size, nullptr, OpGet);
    return size != 0;
}

ErrorCode readRange(DaqModule& module, PropertyId id, MathInterval& range)
{
    constexpr int32_t kNoRange = 10;
    uint32_t size = sizeof range;
    const ErrorCode result = PropReadHelper(module, id, size, &range, OpGet);
    if (result != Success) {
        range = {kNoRange, 0, 0};
    }
    return result;
}

int32_t readChannelCount(DaqModule& module)
{
    int32_t highest = 0;
    uint32_t size = sizeof highest;
    const ErrorCode result = PropReadHelper(module, CFG_FeatureChannelNumberMax, size, &highest, OpGet);
    return result == Success ? highest + 1 : 0;
}

namespace {

template <class Source, class Element>
XArray* copyList(DaqModule& module, PropertyId id)
{
    DaqProperty property(module, id);
    const std::span<Source> source = property.elements<Source>();
    return ArrayImpl<Element>::makeForCaller({source.begin(), source.end()});
}

} // namespace

XArray* readList(DaqModule& module, PropertyId id)
{
    return copyList<int32_t, int32_t>(module, id);
}

XArray* readByteList(DaqModule& module, PropertyId id)
{
    return copyList<uint8_t, uint8_t>(module, id);
}

XArray* readWidenedList(DaqModule& module, PropertyId id)
{
    return copyList<uint8_t, int32_t>(module, id);
}
