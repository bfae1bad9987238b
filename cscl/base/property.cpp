#include "cscl/base/property.h"

#include <algorithm>
#include <string>

DaqProperty::DaqProperty(DaqModule& module, PropertyId id)
    : m_id(id)
    , m_size(sizeof m_buffer)
{
    uint32_t capacity = sizeof m_buffer;
    m_result = PropReadHelper(module, id, m_size, m_buffer, OpGet);
    if (m_result == ErrorBufferTooSmall) {
        capacity = m_size;
        m_heap = std::make_unique<std::byte[]>(capacity);
        m_result = PropReadHelper(module, id, m_size, m_heap.get(), OpGet);
    }
    m_size = m_knownSize = std::min(m_size, capacity);
    if (ZelFailed(m_result)) {
        if (m_result == ErrorPropNotSpted || m_size != 0) {
            m_missing = m_result;
        }
        m_size = 0;
        if (m_result != ErrorDeviceNotExist && m_result != ErrorDeviceCommunicationFailed &&
            m_result != ErrorUndefined) {
            m_knownSize = 0;
        }
    }
}

ErrorCode DaqProperty::write(DaqModule& module)
{
    return PropWriteHelper(module, m_id, m_size, elements<std::byte>().data());
}

namespace {

struct TextEntry {
    std::wstring text; // the whole property
    size_t start = 0;
    size_t length = 0;

    std::wstring_view view() const { return std::wstring_view(text).substr(start, length); }
};

ErrorCode findEntry(DaqModule& module, PropertyId id, uint32_t index, TextEntry& entry)
{
    DaqProperty property(module, id);
    if (property.result() != Success) {
        return property.result();
    }
    const std::span<wchar_t> text = property.elements<wchar_t>();
    entry.text.assign(text.data(), wcsnlen(text.data(), text.size()));
    size_t brace = entry.text.find(L'{');
    for (; index > 0 && brace != entry.text.npos; index--) {
        brace = entry.text.find(L'{', brace + 1);
    }
    if (brace == entry.text.npos) {
        return ErrorParamOutOfRange;
    }
    entry.start = brace + 1;
    entry.length = entry.text.find(L'}', brace) - entry.start;
    return entry.start + entry.length == entry.text.npos ? ErrorParamFmtUnexpted : Success;
}

} // namespace

ErrorCode readTextEntry(DaqModule& module, PropertyId id, uint32_t index, int32_t& length, wchar_t* buffer)
{
    TextEntry entry;
    if (ErrorCode result = findEntry(module, id, index, entry)) {
        return result;
    }
    const std::wstring text(entry.view());
    const uint32_t needed = uint32_t(text.size() + 1);
    uint32_t size = uint32_t(std::max(0, length)) * sizeof(wchar_t);
    length = int32_t(needed);
    return DefCopyPtr(text.c_str(), needed * sizeof(wchar_t), buffer, size);
}

// A brace within the text would move the entries of other channels.
ErrorCode writeTextEntry(DaqModule& module, PropertyId id, uint32_t index, std::wstring_view text)
{
    const std::unique_lock lock = lockProperties(module);
    TextEntry entry;
    if (ErrorCode result = findEntry(module, id, index, entry)) {
        return result;
    }
    if (text.find_first_of(L"{}") != text.npos) {
        return ErrorParamFmtUnexpted;
    }
    if (text == entry.view()) {
        return Success;
    }
    const std::wstring changed = entry.text.replace(entry.start, entry.length, text);
    return PropWriteHelper(module, id, uint32_t((changed.size() + 1) * sizeof(wchar_t)), changed.c_str());
}

bool isOffered(DaqModule& module, PropertyId id)
{
    uint32_t size = 0;
    PropReadHelper(module, id, size, nullptr, OpGet);
    return size != 0;
}
