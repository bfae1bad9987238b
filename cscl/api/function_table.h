// Makes one of the function tables, and the functions in it, from its rows. The including file defines ROWS,
// the file of the rows, TABLE_TYPE and TABLE.
//
//     ZEL_FN(slot, result, name, (arguments), what it does)  an exported function
//     ZEL_HIDDEN(the same)                                   one that is reached through the table alone
//     ZEL_EMPTY(slot)                                        a slot without a function
//
// The argument `self` is the object that a function works on. A null one is refused.
//
// A new function needs its row, its prototype in the header of its subject in `inc/`, and its slot at the end
// of the table in `zelk_tables.h`. Where the three disagree, this file doesn't compile.
#include <type_traits>

#include "user/guarded.h"

constexpr struct NoObject {
} self; // of a function without such an argument

inline void checkObject(NoObject) {}
inline void checkObject(const void* object)
{
    if (!object) {
        throw RefusedArgument{ErrorHandleNotValid};
    }
}

// The functions. `Result` in a row is the function's result type; `required` and `countOf` test a caller's
// arguments.
#define ZEL_DEFINE(result, name, arguments, ...)                                                             \
    result name arguments                                                                                    \
    {                                                                                                        \
        using Result = result;                                                                               \
        return guarded([&]() -> Result {                                                                     \
            checkObject(self);                                                                               \
            return __VA_ARGS__;                                                                              \
        });                                                                                                  \
    }
#define ZEL_FN(slot, result, name, arguments, ...)                                                           \
    static_assert(std::is_same_v<decltype(name), result arguments>, #name " differs from its prototype");    \
    ZEL_DEFINE(result, name, arguments, __VA_ARGS__)
#define ZEL_HIDDEN(slot, ...) static ZEL_DEFINE(__VA_ARGS__)
#define ZEL_EMPTY(slot)
#include ROWS
#undef ZEL_DEFINE
#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY

// The table. A slot without a row is a missing initializer, which is an error here.
#define ZEL_FN(slot, result, name, arguments, ...) .name = name,
#define ZEL_HIDDEN ZEL_FN
#define ZEL_EMPTY(slot) .empty##slot = nullptr,
extern const TABLE_TYPE TABLE = {
#include ROWS
};
#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY

// The check that every function stands in its slot.
#define ZEL_FN(slot, result, name, arguments, ...)                                                           \
    static_assert(offsetof(TABLE_TYPE, name) == slot * sizeof(void*), #name " is not in its slot");
#define ZEL_HIDDEN ZEL_FN
#define ZEL_EMPTY(slot) static_assert(offsetof(TABLE_TYPE, empty##slot) == slot * sizeof(void*));
#include ROWS
#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY
