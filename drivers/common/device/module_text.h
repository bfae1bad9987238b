// Texts that calibration and firmware modules show to people: their languages, and how callers get them.
#ifndef MODULE_TEXT_H
#define MODULE_TEXT_H

#include <stdint.h>

#include <algorithm>
#include <string>

#include "zelkctrl.h"

// A text that was not translated is shown in English.
struct Translated {
    const wchar_t* english;
    const wchar_t* simplified = nullptr;
    const wchar_t* traditional = nullptr;

    constexpr const wchar_t* in(int32_t language) const
    {
        const wchar_t* const text = language == LanguageSimplifiedChinese    ? simplified
                                    : language == LanguageTraditionalChinese ? traditional
                                                                             : nullptr;
        return text ? text : english;
    }
};

// Copies as many characters as have room, so a text that is cut has no terminator. Answers the room that all
// of it needs.
inline uint32_t DefCopyString(const std::wstring& text, uint32_t capacity, wchar_t* buffer)
{
    const uint32_t needed = uint32_t(text.size()) + 1;
    if (buffer) {
        std::copy_n(text.c_str(), std::min(capacity, needed), buffer);
    }
    return needed;
}

#endif
