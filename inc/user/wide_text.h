// Conversion between UTF-8, the text of files and the database, and the wide text of the interfaces. The
// process's locale has no part in it. What is no character, such as a sequence cut short, becomes U+FFFD.
#ifndef ZELK_WIDE_TEXT_H
#define ZELK_WIDE_TEXT_H

#include <bit>
#include <stdint.h>
#include <string>
#include <string_view>

constexpr char32_t kReplacementCharacter = 0xFFFD;

constexpr bool isCharacter(char32_t code)
{
    const bool surrogate = code >= 0xD800 && code <= 0xDFFF;
    return code <= 0x10FFFF && !surrogate;
}

// The character that starts at `position`, which moves on to the next one.
inline char32_t nextCharacter(std::string_view text, size_t& position)
{
    static constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000}; // by the number of following bytes
    const uint8_t lead = uint8_t(text[position++]);
    if (lead < 0x80) {
        return lead;
    }
    const int following = std::countl_one(lead) - 1;
    if (following < 1 || following > 3) {
        return kReplacementCharacter;
    }
    char32_t code = lead & (0x3F >> following);
    for (int i = 0; i < following; i++) {
        if (position == text.size() || (text[position] & 0xC0) != 0x80) {
            return kReplacementCharacter;
        }
        code = code << 6 | (text[position++] & 0x3F);
    }
    return isCharacter(code) && code >= kSmallest[following] ? code : kReplacementCharacter;
}

inline std::wstring toWide(std::string_view text)
{
    std::wstring wide;
    for (size_t position = 0; position < text.size();) {
        wide += wchar_t(nextCharacter(text, position));
    }
    return wide;
}

inline std::string toUtf8(std::wstring_view wide)
{
    static constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
    std::string text;
    for (const wchar_t character : wide) {
        const char32_t code = isCharacter(char32_t(character)) ? char32_t(character) : kReplacementCharacter;
        int following = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        text += char(kLead[following] | code >> (6 * following));
        while (following-- > 0) {
            text += char(0x80 | (code >> (6 * following) & 0x3F));
        }
    }
    return text;
}

// The text of a record's field, which has no terminator when it fills the field.
template <class Character, size_t width>
std::basic_string_view<Character> fieldText(const Character (&field)[width])
{
    const std::basic_string_view<Character> whole(field, width);
    return whole.substr(0, whole.find(Character(0)));
}

#endif
