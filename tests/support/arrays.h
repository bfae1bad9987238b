// The contents of an array that a control hands out.
#ifndef TEST_ARRAYS_H
#define TEST_ARRAYS_H

#include <vector>

#include "zelkctrl.h"

// Of one that belongs to the control; null is an empty one.
template <class Object>
std::vector<Object*> objectsOf(XArray* array)
{
    std::vector<Object*> objects;
    for (int32_t i = 0; array && i < TArray_getLength(array); i++) {
        objects.push_back(static_cast<Object*>(TArray_getItem(array, i)));
    }
    return objects;
}

// Of one that was made for the caller.
template <class Value>
std::vector<Value> valuesOf(XArray* array)
{
    std::vector<Value> values;
    for (const Value* value : objectsOf<Value>(array)) {
        values.push_back(*value);
    }
    TArray_Dispose(array);
    return values;
}

#endif
