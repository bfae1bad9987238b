// The texts that programs show for the values of enumerations, and what the database says of value ranges.
#include <strings.h>

#include <vector>

#include "user/wide_text.h"
#include "user/zelutil.h"
#include "userbase/look_up.h"

namespace {

// The columns of `enum_string` by language.
const char* textColumn(int32_t language)
{
    switch (language) {
    case LanguageSimplifiedChinese:
        return "Text_zh_cn";
    case LanguageTraditionalChinese:
        return "Text_zh_tw";
    default:
        return ENUMSTR_TEXT;
    }
}

// The values of `PropertyId` have their texts with the other attributes of the properties.
bool isPropertyId(const std::string& category)
{
    return strcasecmp(category.c_str(), "PropertyId") == 0;
}

Statement rowOfValue(const std::string& category, int32_t id)
{
    return isPropertyId(category)
               ? Statement("SELECT * FROM prop_attr WHERE ID = ?1", id)
               : Statement("SELECT * FROM enum_string WHERE Category = ?1 AND ID = ?2", category, id);
}

Statement rowOfText(const std::string& category, const std::string& text)
{
    return isPropertyId(category)
               ? Statement("SELECT ID FROM prop_attr WHERE Description = ?1", text)
               : Statement("SELECT ID FROM enum_string WHERE Category = ?1 AND Text = ?2", category, text);
}

} // namespace

ErrorCode EnumToStringEx(const wchar_t* category, int32_t id, int32_t language, uint32_t count, wchar_t* text)
{
    return guarded([&] {
        if (!text || !category) {
            return ErrorBufferIsNull;
        }
        if (count != 0) {
            *text = L'\0';
        }
        const std::string name = toUtf8(category);
        Statement row = rowOfValue(name, id);
        if (!row.next()) {
            return ErrorParamNotSpted;
        }
        const std::string stored = row.text(isPropertyId(name) ? PROPATTR_DESC : textColumn(language));
        if (count < stored.size() + 1) {
            return ErrorBufferTooSmall;
        }
        copyText(stored, text);
        return Success;
    });
}

ErrorCode EnumToString(const wchar_t* category, int32_t id, uint32_t count, wchar_t* text)
{
    return EnumToStringEx(category, id, LanguageEnglish, count, text);
}

ErrorCode StringToEnum(const wchar_t* category, const wchar_t* text, int32_t* id)
{
    return guarded([&] {
        if (!category || !text) {
            return ErrorParamNotSpted;
        }
        return lookUpNumber(rowOfText(toUtf8(category), toUtf8(text)), ENUMSTR_ID, ErrorParamNotSpted, id);
    });
}

ErrorCode EnumStrEnumerateDB(const char* category, const char* column, EnumTextCallback callback, void* user)
{
    return guarded([&] {
        if (!callback) {
            return ErrorParamNotSpted;
        }
        if (!column) {
            return ErrorBufferIsNull;
        }
        // The callback may wait for a thread that needs the database, so it runs after the walk.
        std::vector<std::string> texts;
        {
            Statement row("SELECT * FROM enum_string WHERE Category = ?1", category);
            while (row.next()) {
                texts.push_back(row.text(column));
            }
            if (ErrorCode failure = row.finish(Success)) {
                return failure;
            }
        }
        for (const std::string& text : texts) {
            callback(text.c_str(), user);
        }
        return Success;
    });
}

// A description that does not fit is left out.
ErrorCode QueryVrgInfoDB(int32_t id, int32_t* unit, MathInterval* range, uint32_t size, wchar_t* description)
{
    return guarded([&] {
        Statement row("SELECT * FROM vrg_info WHERE ID = ?1", id);
        if (!row.next()) {
            return ErrorParamNotSpted;
        }
        if (unit) {
            *unit = row.number(1);
        }
        if (range) {
            *range = {IntervalOfValueRange, row.real(2), row.real(3)};
        }
        const std::string text = row.text(4);
        if (description && size / sizeof(wchar_t) >= text.size() + 1) {
            copyText(text, description);
        }
        return Success;
    });
}
