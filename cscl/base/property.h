// Typed access to the properties of a module, through the property gate.
//
// A property is one number, a list with one element for each channel, port or counter, a range, or a text.
// Reads that fail leave the preset value or an empty list, unless they end the operation: see
// `PropReadHelper`. Writes answer `ErrorPrivilegeNotHeld` on a module that is open for reading.
#ifndef CSCL_PROPERTY_H
#define CSCL_PROPERTY_H

#include <memory>
#include <span>
#include <string_view>

#include "cscl/base/array.h"
#include "xdev/prop_value.h"

// One property, read whole. The heap is used only for more than a kilobyte.
class DaqProperty {
public:
    DaqProperty(DaqModule& module, PropertyId id);

    ErrorCode result() const { return m_result; }

    // What was read; empty after an error.
    template <class Element>
    std::span<Element> elements()
    {
        return {reinterpret_cast<Element*>(m_heap ? m_heap.get() : m_buffer), m_size / sizeof(Element)};
    }

    // What was read or, beside the answer that the device is away, the values that it had last.
    template <class Element>
    std::span<Element> lastKnown()
    {
        return {elements<Element>().data(), m_knownSize / sizeof(Element)};
    }

    // Why an element that `elements` lacks can't be had.
    ErrorCode missingElement() const { return m_missing; }

    // Writes all elements back.
    ErrorCode write(DaqModule& module);

private:
    PropertyId m_id;
    ErrorCode m_result;
    ErrorCode m_missing = ErrorParamOutOfRange;
    uint32_t m_size;
    uint32_t m_knownSize;
    alignas(double) std::byte m_buffer[1024]{};
    std::unique_ptr<std::byte[]> m_heap;
};

// One element of a list of `Element`s.
template <class Element>
Element readElement(DaqModule& module, PropertyId id, uint32_t index, Element preset = {})
{
    DaqProperty property(module, id);
    const std::span<Element> elements = property.lastKnown<Element>();
    return index < elements.size() ? elements[index] : preset;
}

// Leaves the other elements as they are, and writes nothing when the element has the value already.
template <class Element>
ErrorCode writeElement(DaqModule& module, PropertyId id, uint32_t index, Element value,
                       bool evenIfEqual = false)
{
    const std::unique_lock lock = lockProperties(module);
    DaqProperty property(module, id);
    const std::span<Element> elements = property.elements<Element>();
    if (index >= elements.size()) {
        return property.missingElement();
    }
    if (elements[index] == value && !evenIfEqual) {
        return property.result();
    }
    elements[index] = value;
    return property.write(module);
}

// A text such as L"{one}{two}" has an entry for each channel. `length` is in characters, terminator included:
// the buffer's on entry and the entry's on return. A buffer that is too short gets the beginning.
ErrorCode readTextEntry(DaqModule& module, PropertyId id, uint32_t index, int32_t& length, wchar_t* buffer);
ErrorCode writeTextEntry(DaqModule& module, PropertyId id, uint32_t index, std::wstring_view text);

// Whether the property has a value at all; it isn't read.
bool isOffered(DaqModule& module, PropertyId id);

// A list for a caller, who disposes of it. `Stored` are the elements of the property.
template <class Stored, class Element = Stored>
XArray* readList(DaqModule& module, PropertyId id)
{
    DaqProperty property(module, id);
    const std::span<Stored> stored = property.elements<Stored>();
    return ArrayImpl<Element>::makeForCaller({stored.begin(), stored.end()});
}

#endif
