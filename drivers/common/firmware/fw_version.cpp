#include "drivers/common/firmware/fw_version.h"

#include <stdlib.h>

#include <ranges>

#include "user/wide_text.h"

std::wstring dottedText(uint32_t version)
{
    const auto number = [version](int shift) { return std::to_wstring(version >> shift & 0xFF); };
    return number(24) + L'.' + number(16) + L'.' + number(8) + L'.' + number(0);
}

FileVersion readVersion(std::string_view text)
{
    uint32_t version = 0;
    uint8_t number = 0;
    for (const char character : text) {
        if (character == '.') {
            version = version << 8 | number;
            number = 0;
        } else {
            number = uint8_t(number * 10 + character - '0'); // digit or not
        }
    }
    if (!text.ends_with('.')) {
        version = version << 8 | number;
    }
    return {version, dottedText(version)};
}

FileVersion readVersionVerbatim(std::string_view text)
{
    return {readVersion(text).number, toWide(text)};
}

FileVersion readFourPartVersion(std::string_view text)
{
    uint32_t version = 0;
    uint32_t parts = 0;
    for (const auto part : std::views::split(text, '.')) {
        if (!part.empty()) {
            const std::string digits(part.begin(), part.end());
            version = (version << 8) + uint32_t(strtoll(digits.c_str(), nullptr, 10));
            parts++;
        }
    }
    return parts == 4 ? FileVersion{version, toWide(text)} : FileVersion{std::nullopt, L"Unknown"};
}
