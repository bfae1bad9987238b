#include "drivers/zelkoda/fused/merge.h"

#include <math.h>

namespace KodaFused {

namespace {

constexpr double kHighestLimit = 1e8; // of a merged interval, whose lowest is 0

} // namespace

ErrorCode accessMerged(std::span<const MergeRow> table, ModuleType type, const Children& children,
                       const PropertyAccess& access)
{
    const auto row = std::ranges::find(table, access.id, &MergeRow::id);
    if (row == table.end()) {
        return access.answerStored(ProductKODAFused, type);
    }
    Merge* const merge = access.reads() ? row->read : row->write;
    return merge ? merge(children, access) : ErrorPropReadOnly;
}

ErrorCode answerNothing(const PropertyAccess& access)
{
    access.size = 0;
    return ErrorPropNotSpted;
}

ErrorCode sampleSize(const Children& children, const PropertyAccess& access)
{
    return access.answer(children.sampleSize());
}

ErrorCode lastItem(const Children& children, const PropertyAccess& access)
{
    return access.answer(children.items() - 1);
}

ErrorCode allHave(const Children& children, const PropertyAccess& access)
{
    uint32_t flag = 0;
    for (const Child& child : children) {
        flag = ask<uint32_t>(*child.module, access.id).value_or(flag);
        if (flag == 0) {
            break;
        }
    }
    return access.answer(flag);
}

double largestOf(const Children& children, PropertyId id)
{
    double largest = 0;
    for (const double number : answersOf<double>(children, id)) {
        largest = std::max(largest, number);
    }
    return largest;
}

ErrorCode largestNumber(const Children& children, const PropertyAccess& access)
{
    const double largest = largestOf(children, access.id);
    return largest > 0 ? access.answer(largest) : answerNothing(access);
}

ErrorCode sortedUnion(const Children& children, const PropertyAccess& access)
{
    std::vector<uint32_t> all;
    for (const Child& child : children) {
        const auto own = askList<uint32_t>(*child.module, access.id).list;
        all.insert(all.end(), own.begin(), own.end());
    }
    sortUnique(all);
    return answerList(access, all);
}

ErrorCode widestInterval(const Children& children, const PropertyAccess& access)
{
    const auto intervals = answersOf<MathInterval>(children, access.id);
    MathInterval widest = {IntervalClosed, kHighestLimit, 0};
    for (const MathInterval& interval : intervals) {
        widest.Min = fmin(widest.Min, interval.Min);
        widest.Max = fmax(widest.Max, interval.Max);
    }
    return intervals.empty() ? answerNothing(access) : access.answer(widest);
}

std::optional<MathInterval> intersect(std::span<const MathInterval> intervals)
{
    MathInterval common = {IntervalClosed, 0, kHighestLimit};
    for (const MathInterval& interval : intervals) {
        common.Min = fmax(common.Min, interval.Min);
        common.Max = fmin(common.Max, interval.Max);
    }
    return intervals.empty() ? std::nullopt : std::optional(common);
}

ErrorCode commonInterval(const Children& children, const PropertyAccess& access)
{
    const std::optional<MathInterval> common = intersect(answersOf<MathInterval>(children, access.id));
    return common ? access.answer(*common) : answerNothing(access);
}

} // namespace KodaFused
