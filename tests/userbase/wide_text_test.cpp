// Texts pass between UTF-8 and wide characters without loss, whatever the process's locale.
#include <gtest/gtest.h>

#include "user/wide_text.h"

namespace {

TEST(WideText, EveryLengthOfCharacterPassesBothWays)
{
    const std::string text =
        "a\"%s \x7F \xC2\x80 \xDF\xBF \xE0\xA0\x80 中文 \xF0\x9F\x94\x8C \xF4\x8F\xBF\xBF";
    const std::wstring wide = L"a\"%s \x7F \x80 \x7FF \x800 中文 \x1F50C \x10FFFF";
    EXPECT_EQ(toWide(text), wide);
    EXPECT_EQ(toUtf8(wide), text);
}

TEST(WideText, WhatIsNoCharacterIsReplaced)
{
    const std::pair<const char*, const wchar_t*> broken[] = {
        {"a\xE4\xB8", L"a\xFFFD"},                   // cut short
        {"\xE4\xB8z", L"\xFFFDz"},                   // broken off
        {"\xBF-\xFF-\xF8", L"\xFFFD-\xFFFD-\xFFFD"}, // no first byte
        {"\xC0\xAF", L"\xFFFD"},                     // a '/' in two bytes
        {"\xED\xA0\x80", L"\xFFFD"},                 // half a surrogate pair
        {"\xF4\x90\x80\x80", L"\xFFFD"},             // beyond the last character
    };
    for (const auto& [text, wide] : broken) {
        EXPECT_EQ(toWide(text), wide);
    }
    EXPECT_EQ(toUtf8(std::wstring{wchar_t(0xD800), wchar_t(-1)}), "\xEF\xBF\xBD\xEF\xBF\xBD");
}

TEST(WideText, AFullFieldEndsWithTheField)
{
    const char full[4] = {'a', 'b', 'c', 'd'};
    const wchar_t part[4] = {L'a', 0, L'b', 0};
    EXPECT_EQ(fieldText(full), "abcd");
    EXPECT_EQ(fieldText(part), L"a");
}

} // namespace
