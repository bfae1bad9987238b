// Makes one of the function tables, and the functions in it, from its rows. The including file defines ROWS,
// the file of the rows, TABLE_TYPE and TABLE.
#include "user/guarded.h"

// The functions. `Result` in a row is the function's result type; `required` and `countOf` test a caller's
// arguments.
#define ZEL_FN(slot, result, name, arguments, ...)                                                           \
    result name arguments                                                                                    \
    {                                                                                                        \
        using Result = result;                                                                               \
        return guarded([&]() -> Result { return __VA_ARGS__; });                                             \
    }
#define ZEL_HIDDEN(slot, result, name, arguments, ...)                                                       \
    static ZEL_FN(slot, result, name, arguments, __VA_ARGS__)
#define ZEL_EMPTY(slot)
#include ROWS
#undef ZEL_FN
#undef ZEL_HIDDEN
#undef ZEL_EMPTY

// The table.
#define ZEL_FN(slot, result, name, arguments, ...) name,
#define ZEL_HIDDEN ZEL_FN
#define ZEL_EMPTY(slot) nullptr,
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
