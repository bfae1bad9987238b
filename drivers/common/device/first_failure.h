// The answer of several steps that are all taken: that of the first which did not simply succeed.
#ifndef FIRST_FAILURE_H
#define FIRST_FAILURE_H

#include <initializer_list>

#include "zelkctrl.h"

template <class Code>
void keepFirst(Code& first, Code next)
{
    first = first ? first : next;
}

inline ErrorCode firstFailure(std::initializer_list<ErrorCode> results)
{
    ErrorCode first = Success;
    for (const ErrorCode result : results) {
        keepFirst(first, result);
    }
    return first;
}

#endif
