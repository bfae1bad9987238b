// An object that a calibration or firmware module knows by a number. It asks the module and keeps the texts
// that it hands out.
#ifndef CSCL_MODULE_OBJECT_H
#define CSCL_MODULE_OBJECT_H

#include <algorithm>
#include <mutex>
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

// A control with such objects. They are made when they are asked for and stay the same until the control lets
// go of its device.
class ObjectsCtrl : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    // Several threads may be the first to ask for a list or a text.
    std::recursive_mutex& firstTime() { return m_firstTime; }

    // Makes an object for each number that the module lists.
    template <class Id, class Object, class List>
    XArray* fillOnce(ArrayImpl<Object>& objects, List list)
    {
        constexpr uint32_t kUsualCount = 64;
        const std::lock_guard lock(m_firstTime);
        if (isSelected() && objects.elements.empty()) {
            std::vector<Object> made;
            for (const Id id : askForAll<Id>(kUsualCount, list)) {
                made.emplace_back(*this, id);
            }
            objects.elements = std::move(made);
        }
        return &objects;
    }

protected:
    template <class Object>
    void drop(ArrayImpl<Object>& objects)
    {
        const std::lock_guard lock(m_firstTime);
        objects.elements.clear();
    }

private:
    std::recursive_mutex m_firstTime;
};

template <class Module, class Id>
struct ModuleObject {
    using TextOperation = uint32_t (Module::*)(Id id, uint32_t capacity, wchar_t* text);

    ModuleObject(ObjectsCtrl& control, Id number)
        : owner(&control)
        , id(number)
    {
    }

    ObjectsCtrl* owner;
    Id id;

    Lent<Module> module() const { return owner->module<Module>(); }

    // Asks for a text; when the module has none, the one from before stays.
    const wchar_t* fetch(std::wstring& text, TextOperation operation) const
    {
        constexpr uint32_t kUsualLength = 1024;
        const std::lock_guard lock(owner->firstTime());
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
        const std::lock_guard lock(owner->firstTime());
        return text.empty() ? fetch(text, operation) : text.c_str();
    }
};

#endif
