// An object that a calibration or firmware module knows by a number. It asks the module and keeps the texts
// that it hands out.
#ifndef CSCL_MODULE_OBJECT_H
#define CSCL_MODULE_OBJECT_H

#include <algorithm>
#include <string>
#include <vector>

#include "cscl/base/daq_ctrl_base.h"

// All elements of a list or text. `ask(capacity, elements)` answers how many there are and fills in those
// that have room.
template <class Element, class Ask>
std::vector<Element> askForAll(uint32_t expected, Ask ask)
{
    std::vector<Element> elements(expected);
    uint32_t count = ask(expected, elements.data());
    if (count > expected) {
        elements.resize(count);
        count = std::min(count, ask(count, elements.data()));
    }
    elements.resize(count);
    return elements;
}

template <class Module, class Id>
struct ModuleObject {
    using TextOperation = uint32_t (Module::*)(Id id, uint32_t capacity, wchar_t* text);

    ModuleObject(DaqCtrlBaseImpl& control, Id number)
        : owner(&control)
        , id(number)
    {
    }

    DaqCtrlBaseImpl* owner;
    Id id;

    Lent<Module> module() const { return owner->module<Module>(); }

    // Asks for a text; when the module has none, the one from before stays.
    const wchar_t* fetch(std::wstring& text, TextOperation operation) const
    {
        constexpr uint32_t kUsualLength = 1024;
        const auto characters = askForAll<wchar_t>(kUsualLength, [&](uint32_t capacity, wchar_t* buffer) {
            return (module().get()->*operation)(id, capacity, buffer);
        });
        if (!characters.empty()) {
            text.assign(characters.begin(), std::ranges::find(characters, L'\0'));
        }
        return text.c_str();
    }
    // Asks only for the first time.
    const wchar_t* keep(std::wstring& text, TextOperation operation) const
    {
        return text.empty() ? fetch(text, operation) : text.c_str();
    }
};

#endif
