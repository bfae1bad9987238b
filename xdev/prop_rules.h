// The rules by which the property gate answers for a module that does not know a property.
#ifndef PROP_RULES_H
#define PROP_RULES_H

#include <bit>
#include <string>

#include "xdev/prop_access.h"

// A read that the module did not answer.
struct PropRead {
    DaqModule& module;
    PropertyId id;
    uint32_t& size; // the buffer's capacity, until a value is copied
    void* buffer;
    uint32_t flags;

    // Reads another property of the module; of a list, the elements that fit into `value`.
    template <class Value>
    ErrorCode other(PropertyId source, Value& value) const
    {
        uint32_t capacity = sizeof value;
        return PropReadHelper(module, source, capacity, &value, flags);
    }

    // Asks whether the module has another property.
    ErrorCode probe(PropertyId source) const
    {
        uint32_t capacity = 0;
        return PropReadHelper(module, source, capacity, nullptr, flags);
    }
};

// One element of a property, or a text.
struct PropValue {
    uint64_t bits = 0;
    uint32_t size = 0;
    const wchar_t* text = nullptr;

    constexpr PropValue() = default;
    constexpr PropValue(int32_t value)
        : bits(uint32_t(value))
        , size(sizeof value)
    {
    }
    constexpr PropValue(uint8_t value)
        : bits(value)
        , size(sizeof value)
    {
    }
    constexpr PropValue(double value)
        : bits(std::bit_cast<uint64_t>(value))
        , size(sizeof value)
    {
    }
    constexpr PropValue(const wchar_t* value)
        : size(uint32_t((std::char_traits<wchar_t>::length(value) + 1) * sizeof *value))
        , text(value)
    {
    }
};

struct PropRule {
    enum Support : uint8_t {
        Unsupported, // though the buffer receives the value, for callers that show it all the same
        Supported,
        IfOffered, // supported unless the source is not
        IfRead,    // supported if the source can be read; else its answer is the property's, too
    };
    enum Times : uint8_t { Once, PerPort, PerChannel }; // the channels of a counter module are its counters

    Support support = Unsupported;
    PropValue value = {};
    Times times = Once;

    // The property that decides. With a conversion its first element, converted, takes the value's place.
    PropertyId source = kNoProperty;
    uint64_t (*convert)(uint64_t) = nullptr;

    // This property and those that follow it; the value grows by one from each to the next.
    uint32_t familySize = 1;

    // Does what a value cannot tell.
    ErrorCode (*compute)(const PropRead&, const PropRule&) = nullptr;

    // The answer to the read, from those of the source and of the copy.
    ErrorCode answer(ErrorCode source, ErrorCode copied) const
    {
        if (support == Unsupported || (source == ErrorPropNotSpted && support != Supported)) {
            return ErrorPropNotSpted;
        }
        return support == IfRead && source != Success ? source : copied;
    }
};

#endif
