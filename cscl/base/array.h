// The lists that the library hands out: `XArray` is what a caller sees, `ArrayImpl` holds the elements.
//
// An array made for a caller is freed by the caller with `Dispose`. An array that belongs to a control, or to
// another object, ignores `Dispose` and lives as long as its holder.
#ifndef CSCL_ARRAY_H
#define CSCL_ARRAY_H

#include <stddef.h>
#include <stdint.h>

#include <utility>
#include <vector>

class XArray {
public:
    virtual void Dispose() = 0;
    virtual int32_t getLength() = 0;
    // The element's address, or null beyond the end. Elements stand side by side: a caller may walk from the
    // first one's address.
    virtual void* getItem(int32_t index) = 0;

protected:
    ~XArray() = default;
};

template <class Element>
class ArrayImpl final : public XArray {
public:
    ArrayImpl() = default;

    static ArrayImpl* makeForCaller(std::vector<Element> elements = {})
    {
        auto* array = new ArrayImpl;
        array->m_disposable = true;
        array->elements = std::move(elements);
        return array;
    }

    void Dispose() override
    {
        if (m_disposable) {
            delete this;
        }
    }
    int32_t getLength() override { return int32_t(elements.size()); }
    void* getItem(int32_t index) override
    {
        return size_t(index) < elements.size() ? &elements[size_t(index)] : nullptr;
    }

    std::vector<Element> elements;

private:
    bool m_disposable = false;
};

#endif
