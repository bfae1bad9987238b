// Properties of a module as tests like to have them.
#ifndef PROPERTIES_H
#define PROPERTIES_H

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "user/daq_module.h"

template <class Value>
Value readProperty(DaqModule& module, PropertyId id)
{
    Value value = {};
    uint32_t size = sizeof value;
    EXPECT_EQ(module.PropAccess(id, size, &value, OpGet), Success) << "property " << id;
    EXPECT_EQ(size, sizeof value) << "property " << id;
    return value;
}

inline std::wstring readText(DaqModule& module, PropertyId id)
{
    wchar_t text[256] = {};
    uint32_t size = sizeof text;
    EXPECT_EQ(module.PropAccess(id, size, text, OpGet), Success) << "property " << id;
    EXPECT_EQ(size, (wcslen(text) + 1) * sizeof *text) << "property " << id;
    return text;
}

template <class Element>
std::vector<Element> readList(DaqModule& module, PropertyId id)
{
    std::vector<Element> list(64);
    uint32_t size = uint32_t(list.size() * sizeof(Element));
    EXPECT_EQ(module.PropAccess(id, size, list.data(), OpGet), Success) << "property " << id;
    list.resize(size / sizeof(Element));
    return list;
}

// What a read answers without a buffer.
inline ErrorCode askForSize(DaqModule& module, PropertyId id)
{
    uint32_t size = 0;
    return module.PropAccess(id, size, nullptr, OpGet);
}

template <class Value>
ErrorCode writeProperty(DaqModule& module, PropertyId id, Value value)
{
    uint32_t size = sizeof value;
    return module.PropAccess(id, size, &value, 0);
}

// The same value for all channels
template <class Value>
ErrorCode setAll(DaqModule& module, PropertyId id, Value value)
{
    uint32_t size = 0;
    module.PropAccess(id, size, nullptr, OpGet);
    std::vector<Value> values(size / sizeof(Value), value);
    return module.PropAccess(id, size, values.data(), 0);
}

#endif
