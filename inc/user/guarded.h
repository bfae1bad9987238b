// The border between a caller and our libraries. Every exported function does its work in `guarded`, which
// turns a refused argument and a lack of memory into the function's result. It catches `RefusedArgument`,
// `std::bad_alloc` and `std::length_error`; our code throws nothing else.
//
//     ErrorCode ReadThings(int32_t count, Thing* things, int32_t* taken)
//     {
//         return guarded([&] { return read(countOf(count, things), things, required(taken)); });
//     }
//
// What works inside takes references and unsigned counts, and so has nothing left to test.
#ifndef GUARDED_H
#define GUARDED_H

#include <new>
#include <stdexcept>
#include <type_traits>

#include "zelkctrl.h"

struct RefusedArgument {
    ErrorCode why;
};

// What a pointer leads to that must not be null.
template <class Value>
Value& required(Value* pointer)
{
    if (!pointer) {
        throw RefusedArgument{ErrorBufferIsNull};
    }
    return *pointer;
}

// A count or size, which must not be negative.
inline uint32_t countOf(int32_t count)
{
    if (count < 0) {
        throw RefusedArgument{ErrorParamOutOfRange};
    }
    return uint32_t(count);
}

// The count of the elements at `data`, which may be null only when there are none.
inline uint32_t countOf(int32_t count, const void* data)
{
    if (count > 0 && !data) {
        throw RefusedArgument{ErrorBufferIsNull};
    }
    return countOf(count);
}

// Passes on the answer to a read. A value that is there but could not be read is refused, since whoever reads
// would take something else for it.
inline ErrorCode checkRead(ErrorCode answer)
{
    if (answer == ErrorMemoryNotEnough || answer == ErrorConfigDataLost) {
        throw RefusedArgument{answer};
    }
    return answer;
}

// A function that answers no `ErrorCode` fails with null, with 0, or by doing nothing.
template <class Work, class Result = std::invoke_result_t<Work>>
Result guarded(Work work)
{
    [[maybe_unused]] ErrorCode failure = ErrorMemoryNotEnough;
    try {
        return work();
    } catch (const RefusedArgument& refusal) {
        failure = refusal.why;
    } catch (const std::bad_alloc&) {
    } catch (const std::length_error&) { // more than a container can hold, which is soon in 32 bits
    }
    if constexpr (std::is_same_v<Result, ErrorCode>) {
        return failure;
    } else {
        return Result();
    }
}

#endif
