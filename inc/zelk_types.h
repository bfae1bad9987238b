// Macros that let the public headers serve C and C++ programs alike.
#ifndef ZELK_TYPES_H
#define ZELK_TYPES_H

#include <stdint.h>

#ifdef __cplusplus
#define ZEL_ENUM(name) enum name : int32_t
#define ZEL_EXTERN_C extern "C"
#define ZEL_SIZE_IS(type, bytes) static_assert(sizeof(type) == (bytes), #type " crosses library boundaries")
#else
#define ZEL_ENUM(name)                                                                                       \
    typedef int32_t name;                                                                                    \
    enum
#define ZEL_EXTERN_C extern
#define ZEL_SIZE_IS(type, bytes) _Static_assert(sizeof(type) == (bytes), #type " crosses library boundaries")
#endif

// Everything is compiled with hidden visibility; what other binaries may call is marked.
#define ZEL_EXPORT __attribute__((visibility("default")))

// A function of libzelkor.
#define ZEL_API ZEL_EXTERN_C ZEL_EXPORT

typedef int32_t ZelFlag; // 0 or 1

#endif
