// How a property's value reaches the caller's buffer. The library and every plug-in copy values out with
// these functions, so that all of them treat buffer and size alike: `size` holds the buffer's capacity in
// bytes on entry and the size of the whole value on return; a null buffer asks for that size alone; a
// short buffer receives what fits and `ErrorBufferTooSmall` is answered.
#ifndef PROP_COPY_H
#define PROP_COPY_H

#include <algorithm>
#include <string.h>

#include "zelkctrl.h"

// A value of `length` bytes.
inline ErrorCode DefCopyPtr(const void* source, uint32_t length, void* buffer, uint32_t& size)
{
    const uint32_t capacity = size;
    size = length;
    if (!buffer) {
        return Success;
    }
    if (const uint32_t fitting = std::min(capacity, length)) {
        memcpy(buffer, source, fitting);
    }
    return capacity < length ? ErrorBufferTooSmall : Success;
}

// One number, enumerator or record.
template <class Value>
ErrorCode DefCopyT(const Value& value, void* buffer, uint32_t& size)
{
    return DefCopyPtr(&value, sizeof value, buffer, size);
}

// An element of `length` bytes, `count` times. Only whole elements are written.
inline ErrorCode FillWith(const void* element, uint32_t length, uint32_t count, void* buffer, uint32_t& size)
{
    const uint32_t capacity = size;
    size = count * length;
    if (!buffer) {
        return Success;
    }
    const uint32_t fitting = std::min(capacity / length, count);
    for (uint32_t i = 0; i < fitting; i++) {
        memcpy(static_cast<char*>(buffer) + size_t(i) * length, element, length);
    }
    return fitting < count ? ErrorBufferTooSmall : Success;
}

// An array with `value` for each element, such as each channel.
template <class Element>
ErrorCode FillBuffer(Element value, uint32_t count, void* buffer, uint32_t& size)
{
    return FillWith(&value, sizeof value, count, buffer, size);
}

#endif
