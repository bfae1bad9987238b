// One call of a module's `PropAccess`, and the rules by which all modules hand out and take values.
#ifndef PROPERTY_ACCESS_H
#define PROPERTY_ACCESS_H

#include <string.h>

#include "user/daq_module.h"
#include "user/prop_copy.h"
#include "user/zelutil.h"

struct PropertyAccess {
    PropertyId id;
    uint32_t& size; // the caller's capacity on entry, the size of the whole value on return
    void* buffer;
    uint32_t flags;

    bool reads() const { return (flags & OpGet) != 0; }
    bool notifies() const { return (flags & NtfNow) != 0; }
    bool applies() const { return (flags & UpdHW) != 0; }

    // Answers a read: whole elements as far as they fit. Without a buffer only the size is told.
    template <class Element>
    ErrorCode answer(const Element* values, uint32_t count) const
    {
        size -= size % uint32_t(sizeof(Element));
        return DefCopyPtr(values, count * uint32_t(sizeof(Element)), buffer, size);
    }

    template <class Value>
    ErrorCode answer(const Value& value) const
    {
        return DefCopyT(value, buffer, size);
    }

    // For a property that a module does not serve: the configuration database answers reads.
    ErrorCode answerStored(uint32_t productId, ModuleType type) const
    {
        return reads() ? PropReadValueDB(productId, type, id, &size, buffer) : ErrorPropNotSpted;
    }

    // Takes what a program writes.
    template <class Element>
    ErrorCode take(Element* values, uint32_t count) const
    {
        if (!buffer) {
            return ErrorBufferIsNull;
        }
        if (size / sizeof(Element) < count) {
            return ErrorBufferTooSmall;
        }
        memcpy(values, buffer, count * sizeof(Element));
        return Success;
    }

    template <class Value>
    ErrorCode take(Value& value) const
    {
        return take(&value, 1);
    }

    // Channels, of which there are up to 32: programs have a byte for each, not 0 for those in the mask.
    ErrorCode answerMask(uint32_t mask, uint32_t count) const
    {
        uint8_t channels[32];
        for (uint32_t i = 0; i < count; i++) {
            channels[i] = mask >> i & 1;
        }
        return answer(channels, count);
    }
    ErrorCode takeMask(uint32_t& mask, uint32_t count) const
    {
        uint8_t channels[32];
        const ErrorCode result = take(channels, count);
        mask = 0;
        for (uint32_t i = 0; i < count && result == Success; i++) {
            mask |= uint32_t(channels[i] != 0) << i;
        }
        return result;
    }

    // Takes a list. `judge(index, element)` tests each element and may correct it. Programs that change one
    // write the others back as they have read them, and nobody may ever have set those: they are no reason
    // for an error or a warning.
    template <class Element, class Judge>
    ErrorCode takeList(Element* values, const Element* inForce, uint32_t count, Judge judge) const
    {
        ErrorCode verdict = take(values, count);
        for (uint32_t i = 0; i < count && !ZelFailed(verdict); i++) {
            const bool isChanged = values[i] != inForce[i];
            const ErrorCode answer = judge(i, values[i]);
            verdict = isChanged && answer != Success ? answer : verdict;
        }
        return verdict;
    }
};

#endif
