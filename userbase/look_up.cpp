#include "userbase/look_up.h"

#include <locale.h>
#include <stdlib.h>

#include "user/wide_text.h"

std::wstring wideFromStored(const std::string& stored)
{
    const std::wstring wide = toWide(stored);
    if (toUtf8(wide) == stored) {
        return wide;
    }
    // Only this thread reads in the environment's encoding: other threads and the program keep their locale.
    const locale_t environment = newlocale(LC_CTYPE_MASK, "", nullptr);
    if (!environment) {
        return wide;
    }
    std::wstring text(stored.size(), L'\0');
    const locale_t previous = uselocale(environment);
    const size_t length = mbstowcs(text.data(), stored.c_str(), text.size());
    uselocale(previous);
    freelocale(environment);
    return length == size_t(-1) ? wide : text.substr(0, length);
}
