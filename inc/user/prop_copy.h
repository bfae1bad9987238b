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

// The same element `count` times, as for each channel. Only whole elements are written.
template <class Element>
ErrorCode FillBuffer(Element value, uint32_t count, void* buffer, uint32_t& size)
{
    const uint32_t capacity = size;
    size = count * uint32_t(sizeof value);
    if (!buffer) {
        return Success;
    }
    const uint32_t fitting = std::min(capacity / uint32_t(sizeof value), count);
    for (uint32_t i = 0; i < fitting; i++) {
        memcpy(static_cast<char*>(buffer) + i * sizeof value, &value, sizeof value);
    }
    return fitting < count ? ErrorBufferTooSmall : Success;
}

#endif
