// The children's modules of one kind, whose channels or ports, their items, form one row.
#ifndef KODA_FUSED_CHILDREN_H
#define KODA_FUSED_CHILDREN_H

#include <algorithm>
#include <optional>
#include <vector>

#include "drivers/common/device/first_failure.h"
#include "user/daq_module.h"
#include "user/guarded.h"

namespace KodaFused {

// Digital ports can lack a direction. Analog modules have just one, and all their channels count.
enum class Side { All, Inputs, Outputs };

struct Child {
    DaqModule* module;
    int32_t slotIndex;  // from 0 on
    uint32_t first = 0; // the fused number of its item 0
    uint32_t count;
    uint32_t inputs;     // of its items, from the first on
    uint32_t outputs;    // likewise
    uint32_t sampleSize; // bytes

    uint32_t end() const { return first + count; }
    uint32_t items(Side side) const
    {
        return side == Side::All ? count : side == Side::Inputs ? inputs : outputs;
    }

    template <class Interface>
    Interface& as() const
    {
        return *static_cast<Interface*>(module);
    }
};

// What one child has of a run of items.
struct Piece {
    const Child& child;
    uint32_t start; // as the child counts
    uint32_t count;
    uint32_t done; // items of the run before it
};

class Children {
public:
    // In the order of their slots. Each takes the next numbers.
    void add(Child child);

    auto begin() const { return m_children.begin(); }
    auto end() const { return m_children.end(); }
    bool empty() const { return m_children.empty(); }

    uint32_t items() const { return empty() ? 0 : m_children.back().end(); }
    uint32_t sampleSize() const { return m_sampleSize; } // the largest
    const Child* holderOf(uint32_t item) const;          // null beyond the last

    // Writes must lie within the row. Reads are brought into it, with a warning, and end where it ends.
    bool contains(uint32_t start, uint32_t count) const;
    ErrorCode fitRead(uint32_t& start, uint32_t& count) const;

    // Visits the pieces of a run until one fails.
    template <class Visit>
    ErrorCode walk(uint32_t start, uint32_t count, Visit visit) const
    {
        for (uint32_t done = 0; done < count;) {
            const Child& child = *holderOf(start + done);
            const uint32_t own = start + done - child.first;
            const Piece piece = {child, own, std::min(count - done, child.count - own), done};
            if (const ErrorCode result = visit(piece); ZelFailed(result)) {
                return result;
            }
            done += piece.count;
        }
        return Success;
    }

private:
    std::vector<Child> m_children;
    uint32_t m_sampleSize = 0;
};

// Properties of a child

template <class Value>
std::optional<Value> ask(DaqModule& module, PropertyId id)
{
    Value value = {};
    uint32_t size = sizeof value;
    const ErrorCode result = checkRead(module.PropAccess(id, size, &value, OpGet));
    return result == Success ? std::optional(value) : std::nullopt;
}

// Empty unless the child answers.
template <class Element>
struct ListAnswer {
    ErrorCode result;
    std::vector<Element> list;
};

template <class Element>
ListAnswer<Element> askList(DaqModule& module, PropertyId id)
{
    uint32_t size = 4096; // more than any module has to say
    std::vector<Element> list(size / sizeof(Element));
    const ErrorCode result = checkRead(module.PropAccess(id, size, list.data(), OpGet));
    list.resize(ZelFailed(result) ? 0 : std::min(list.size(), size / sizeof(Element)));
    return {result, std::move(list)};
}

template <class Element>
ErrorCode tellList(DaqModule& module, PropertyId id, const Element* list, size_t count, uint32_t flags = 0)
{
    auto size = uint32_t(count * sizeof *list);
    return module.PropAccess(id, size, const_cast<Element*>(list), flags);
}

template <class Value>
ErrorCode tell(DaqModule& module, PropertyId id, Value value, uint32_t flags = 0)
{
    return tellList(module, id, &value, 1, flags);
}

template <class Element>
bool contains(const std::vector<Element>& list, Element value)
{
    return std::ranges::find(list, value) != list.end();
}

template <class Element>
void sortUnique(std::vector<Element>& list)
{
    std::ranges::sort(list);
    list.erase(std::unique(list.begin(), list.end()), list.end());
}

} // namespace KodaFused

#endif
