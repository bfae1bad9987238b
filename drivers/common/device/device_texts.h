// The texts that a device object tells of itself.
#ifndef DEVICE_TEXTS_H
#define DEVICE_TEXTS_H

#include <stdio.h>

#include <algorithm>
#include <string>

#include "drivers/common/device/property_access.h"
#include "user/wide_text.h"

inline ErrorCode answerText(const PropertyAccess& access, const std::wstring& text)
{
    return access.answer(reinterpret_cast<const uint8_t*>(text.c_str()),
                         uint32_t((text.size() + 1) * sizeof(wchar_t)));
}

// "4, 0, 8, 0" reads 4.0.8.0.
inline std::wstring versionText(std::string version)
{
    std::erase(version, ' ');
    std::ranges::replace(version, ',', '.');
    return toWide(version);
}

inline std::wstring boardVersionText(uint32_t version)
{
    wchar_t text[32];
    const int length =
        swprintf(text, std::size(text), L"%X %02x-%x", version >> 16, version >> 8 & 0xFF, version & 0xFF);
    return std::wstring(text, size_t(length));
}

#endif
