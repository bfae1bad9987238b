// The text form in which the configuration database and control profiles hold property values: the elements
// of an array stand between commas, ranges as `type,low,high` between semicolons.
#ifndef ZELK_VALUE_TEXT_H
#define ZELK_VALUE_TEXT_H

#include <stdint.h>
#include <string>
#include <vector>

// How a property's value is made up, as the database numbers it.
enum ValueType : int32_t {
    ValueU8,
    ValueU16,
    ValueU32,
    ValueU64,
    ValueFloat,
    ValueDouble,
    ValueText,   // wide, with its terminator
    ValueRanges, // `MathInterval` records
    ValueTypeCount,
};

// In bytes.
uint32_t elementSize(ValueType type);

// An element that is no number counts as 0. Other types than those above have no value and no text.
std::vector<uint8_t> valueFromText(int32_t type, const std::string& text);
std::string textFromValue(int32_t type, const void* value, uint32_t size);

#endif
