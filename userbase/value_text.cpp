#include "userbase/value_text.h"

#include <charconv>
#include <concepts>
#include <locale.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

#include "user/wide_text.h"
#include "zelkctrl.h"

namespace {

constexpr int kRealDigits = 12;

// A separator at the end opens no further part.
std::vector<std::string> split(const std::string& text, char separator)
{
    std::vector<std::string> parts;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find(separator, start), text.size());
        parts.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return parts;
}

template <std::integral Integer>
void read(const std::string& text, Integer& value)
{
    const int base = strncasecmp(text.c_str(), "0x", 2) == 0 ? 16 : 10;
    value = Integer(strtoull(text.c_str(), nullptr, base));
}

template <std::floating_point Real>
void read(const std::string& text, Real& value)
{
    // The process's locale may write a half as 0,5.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    value = Real(strtod_l(text.c_str(), nullptr, plain));
}

void read(const std::string& text, MathInterval& range)
{
    std::vector<std::string> fields = split(text, ',');
    fields.resize(3);
    double low = 0;
    double high = 0;
    read(fields[1], low);
    read(fields[2], high);
    range = {IntervalType(strtol(fields[0].c_str(), nullptr, 10)), low, high};
}

std::string write(std::integral auto value)
{
    return std::to_string(value);
}

std::string write(std::floating_point auto value)
{
    char text[32];
    const auto end =
        std::to_chars(text, text + sizeof text, double(value), std::chars_format::general, kRealDigits);
    return std::string(text, end.ptr);
}

std::string write(const MathInterval& range)
{
    return write(int32_t(range.Type)) + ',' + write(double(range.Min)) + ',' + write(double(range.Max));
}

void append(std::vector<uint8_t>& value, const void* data, size_t size)
{
    const auto* bytes = static_cast<const uint8_t*>(data);
    value.insert(value.end(), bytes, bytes + size);
}

template <class Element, char separator>
std::vector<uint8_t> readElements(const std::string& text)
{
    std::vector<uint8_t> value;
    for (const std::string& part : split(text, separator)) {
        Element element;
        read(part, element);
        append(value, &element, sizeof element);
    }
    return value;
}

template <class Element, char separator>
std::string writeElements(const void* value, uint32_t size)
{
    std::string text;
    for (uint32_t offset = 0; offset + sizeof(Element) <= size; offset += sizeof(Element)) {
        Element element;
        memcpy(&element, static_cast<const char*>(value) + offset, sizeof element);
        text += (offset ? std::string(1, separator) : "") + write(element);
    }
    return text;
}

std::vector<uint8_t> readWideText(const std::string& text)
{
    const std::wstring wide = toWide(text);
    std::vector<uint8_t> value;
    append(value, wide.c_str(), (wide.size() + 1) * sizeof(wchar_t));
    return value;
}

std::string writeWideText(const void* value, uint32_t size)
{
    std::wstring wide(size / sizeof(wchar_t), L'\0');
    memcpy(wide.data(), value, wide.size() * sizeof(wchar_t));
    return toUtf8(wide.c_str());
}

struct TextForm {
    uint32_t elementSize;
    std::vector<uint8_t> (*read)(const std::string& text);
    std::string (*write)(const void* value, uint32_t size);
};

template <class Element, char separator = ','>
constexpr TextForm kElements = {sizeof(Element), readElements<Element, separator>,
                                writeElements<Element, separator>};

constexpr TextForm kForms[ValueTypeCount] = {
    kElements<uint8_t>,
    kElements<uint16_t>,
    kElements<uint32_t>,
    kElements<uint64_t>,
    kElements<float>,
    kElements<double>,
    {sizeof(wchar_t), readWideText, writeWideText},
    kElements<MathInterval, ';'>,
};

} // namespace

uint32_t elementSize(ValueType type)
{
    return kForms[type].elementSize;
}

std::vector<uint8_t> valueFromText(int32_t type, const std::string& text)
{
    const bool known = type >= 0 && type < ValueTypeCount;
    return known ? kForms[type].read(text) : std::vector<uint8_t>();
}

std::string textFromValue(int32_t type, const void* value, uint32_t size)
{
    const bool known = type >= 0 && type < ValueTypeCount;
    return known ? kForms[type].write(value, size) : "";
}
