// The ways in which a fused module makes one property of those of its children. Each module has a table that
// names a way to read for each property, and a way to write for those that are not read-only.
#ifndef KODA_FUSED_MERGE_H
#define KODA_FUSED_MERGE_H

#include <functional>
#include <numeric>
#include <span>

#include "drivers/common/device/property_access.h"
#include "drivers/zelkoda/fused/children.h"

namespace KodaFused {

using Merge = ErrorCode(const Children& children, const PropertyAccess& access);

struct MergeRow {
    PropertyId id;
    Merge* read;
    Merge* write = nullptr;
};

// By the table, or else from what the configuration database says of fused devices.
ErrorCode accessMerged(std::span<const MergeRow> table, ModuleType type, const Children& children,
                       const PropertyAccess& access);

// Answers that no child has the property.
ErrorCode answerNothing(const PropertyAccess& access);

template <class Element>
ErrorCode answerList(const PropertyAccess& access, const std::vector<Element>& list)
{
    return list.empty()
               ? answerNothing(access)
               : DefCopyPtr(list.data(), uint32_t(list.size() * sizeof(Element)), access.buffer, access.size);
}

// What the children say that have the property.
template <class Value>
std::vector<Value> answersOf(const Children& children, PropertyId id)
{
    std::vector<Value> answers;
    for (const Child& child : children) {
        if (const std::optional<Value> answer = ask<Value>(*child.module, id)) {
            answers.push_back(*answer);
        }
    }
    return answers;
}

// ---------------------------------------------------------------------------------------------
// One value for all items

template <uint32_t value>
ErrorCode constant(const Children&, const PropertyAccess& access)
{
    return access.answer(value);
}

// Made of what the children say. When none has the property, a word is 0, and nothing else is supported.
template <class Value, auto merge>
ErrorCode merged(const Children& children, const PropertyAccess& access)
{
    const auto answers = answersOf<Value>(children, access.id);
    if (answers.empty()) {
        return std::is_same_v<Value, uint32_t> ? access.answer(0u) : answerNothing(access);
    }
    return access.answer(merge(answers));
}

constexpr auto firstOf = [](const auto& answers) { return answers.front(); };
constexpr auto bitsOf = [](const auto& answers) {
    return std::reduce(answers.begin(), answers.end(), 0u, std::bit_or());
};

constexpr Merge* largestWord = merged<uint32_t, std::ranges::max>;
constexpr Merge* allBits = merged<uint32_t, bitsOf>;
constexpr Merge* firstAnswering = merged<uint32_t, firstOf>;
constexpr Merge* firstNumber = merged<double, firstOf>;
constexpr Merge* lowestNumber = merged<double, std::ranges::min>;

Merge sampleSize;
Merge lastItem;
Merge allHave;       // a flag; a silent child counts as the one before it
Merge largestNumber; // of the doubles above 0
Merge sortedUnion;
Merge widestInterval;
Merge commonInterval;

double largestOf(const Children& children, PropertyId id); // 0 when none has it
// None when there is no interval.
std::optional<MathInterval> intersect(std::span<const MathInterval> intervals);

// For the lists that are empty, not unsupported, when no child has them.
template <Merge* read>
ErrorCode orEmpty(const Children& children, const PropertyAccess& access)
{
    const ErrorCode result = read(children, access);
    return result == ErrorPropNotSpted ? Success : result;
}

// To every child that has items on that side, whatever the others answer.
template <class Value>
ErrorCode tellAll(const Children& children, Side side, PropertyId id, Value value, uint32_t flags)
{
    std::optional<ErrorCode> first;
    for (const Child& child : children) {
        if (child.items(side) != 0) {
            first = first.value_or(Success);
            keepFirst(*first, tell(*child.module, id, value, flags));
        }
    }
    return first.value_or(ErrorPropNotSpted);
}

template <class Value, Side side = Side::All>
ErrorCode toAll(const Children& children, const PropertyAccess& access)
{
    Value value;
    const ErrorCode refusal = access.take(value);
    return refusal ? refusal : tellAll(children, side, access.id, value, access.flags);
}

// ---------------------------------------------------------------------------------------------
// A value for each item

// Each child's values stand at the place of its items; `usual` fills in what it does not tell. Empty when no
// child has the property.
template <class Value>
std::vector<Value> gather(const Children& children, PropertyId id, std::function<Value(const Child&)> usual)
{
    std::vector<Value> values;
    bool known = false;
    for (const Child& child : children) {
        auto [result, own] = askList<Value>(*child.module, id);
        known = known || result != ErrorPropNotSpted;
        own.resize(child.count, usual(child));
        values.insert(values.end(), own.begin(), own.end());
    }
    return known ? values : std::vector<Value>();
}

template <class Value, int usual = 0>
ErrorCode ofItems(const Children& children, const PropertyAccess& access)
{
    return answerList(access, gather<Value>(children, access.id, [](const Child&) { return Value(usual); }));
}

// A child that lacks the property takes just the usual value.
template <class Value, int usual = 0>
ErrorCode toItems(const Children& children, const PropertyAccess& access)
{
    std::vector<Value> values(children.items());
    if (ErrorCode refusal = access.take(values.data(), children.items())) {
        return refusal;
    }
    ErrorCode first = Success;
    bool known = false;
    for (const Child& child : children) {
        const Value* const own = values.data() + child.first;
        const ErrorCode result = tellList(*child.module, access.id, own, child.count, access.flags);
        if (result != ErrorPropNotSpted) {
            known = true;
            keepFirst(first, result);
        } else if (uint32_t(std::count(own, own + child.count, Value(usual))) != child.count) {
            keepFirst(first, ErrorPropValueNotSpted);
        }
    }
    return known ? first : ErrorPropNotSpted;
}

// The row of a setting that each item has.
template <class Value>
constexpr MergeRow itemSetting(PropertyId id)
{
    return {id, ofItems<Value>, toItems<Value>};
}

} // namespace KodaFused

#endif
