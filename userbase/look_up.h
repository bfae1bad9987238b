// The rules by which the functions on the configuration database answer a look-up.
#ifndef ZELK_LOOK_UP_H
#define ZELK_LOOK_UP_H

#include <algorithm>
#include <utility>

#include "user/guarded.h"
#include "userbase/sqlite_wrapper.h"
#include "zelkctrl.h"

// Wide text of the database. Other programs may have stored it in the encoding of the environment's locale.
std::wstring wideFromStored(const std::string& stored);

inline void copyText(const std::string& stored, char* text)
{
    *std::copy(stored.begin(), stored.end(), text) = '\0';
}

inline void copyText(const std::string& stored, wchar_t* text)
{
    const std::wstring wide = wideFromStored(stored);
    *std::copy(wide.begin(), wide.end(), text) = L'\0';
}

// Callers of these two are promised `absent` for a database that fails, too: they must not take it for proof
// that there is no such row. What depends on that asks `Statement::finish`.

// One column of the statement's first row as text, or `absent`. `size` counts the bytes that are stored, with
// a terminator, for wide text too.
template <class Character>
ErrorCode lookUpText(Statement&& row, const char* column, ErrorCode absent, uint32_t* size, Character* text)
{
    if (!column || !size) {
        return ErrorBufferIsNull;
    }
    if (!row.next()) {
        return absent;
    }
    const std::string stored = row.text(column);
    if (stored.empty()) {
        return ErrorConfigDataLost;
    }
    const uint32_t capacity = std::exchange(*size, uint32_t(stored.size() + 1));
    if (capacity < *size) {
        return ErrorBufferTooSmall;
    }
    if (!text) {
        return ErrorBufferIsNull;
    }
    copyText(stored, text);
    return Success;
}

template <class Number>
ErrorCode lookUpNumber(Statement&& row, const char* column, ErrorCode absent, Number* value)
{
    if (!column || !value) {
        return ErrorBufferIsNull;
    }
    if (!row.next()) {
        return absent;
    }
    *value = Number(row.number(column));
    return Success;
}

#endif
