#include "drivers/common/calibration/cali_tree.h"

#include "drivers/common/calibration/cali_texts.h"

namespace {

constexpr Translated kOffset = {L"offset", L"偏移", L"偏移"};
constexpr Translated kGain = {L"gain", L"增益", L"增益"};

// Empty where the database does not have it.
std::wstring nameOf(const VRG_INFO& range, int32_t language)
{
    wchar_t name[256] = {};
    EnumToStringEx(L"ValueRange", int32_t(range.VrgType), language, uint32_t(std::size(name)), name);
    return name;
}

template <class Object>
const Object* withId(const std::vector<Object>& objects, uint32_t id)
{
    const auto found = std::ranges::find(objects, id, &Object::id);
    return found != objects.end() ? &*found : nullptr;
}

} // namespace

uint32_t CaliText::copy(const CaliPlace& place, int32_t language, uint32_t capacity, wchar_t* buffer) const
{
    if (!m_forms.english) {
        return 0;
    }
    std::wstring_view rest = m_forms.in(language);
    std::wstring text;
    for (size_t open = rest.find(L'{'); open != rest.npos; open = rest.find(L'{')) {
        const size_t close = rest.find(L'}', open);
        text += rest.substr(0, open);
        text += valueOf(rest.substr(open + 1, close - open - 1), place, language);
        rest.remove_prefix(close + 1);
    }
    text += rest;
    return DefCopyString(text, capacity, buffer);
}

std::wstring CaliText::valueOf(std::wstring_view name, const CaliPlace& place, int32_t language) const
{
    if (name == L"channel") {
        return std::to_wstring(place.channel);
    }
    if (name == L"item") {
        return std::to_wstring(place.item);
    }
    if (name == L"range") {
        return nameOf(*place.range, language);
    }
    if (name == L"kind") {
        return (place.isGain() ? kGain : kOffset).in(language);
    }
    if (name == L"other") {
        return (place.isGain() ? kOffset : kGain).in(language);
    }
    return m_words[size_t(name[0] - L'1')];
}

void CaliSection::addNumbered(CaliSubject subject)
{
    subject.id = uint32_t(subjects.size() + 1) << 16 | id;
    subjects.push_back(std::move(subject));
}

CaliSection offsetAndGainByHand(CaliSection section, const wchar_t* const (&targets)[2], uint32_t offsetTrim,
                                CodeLimits limits)
{
    for (const CaliKind kind : kOffsetAndGain) {
        const uint32_t point = uint32_t(kind);
        section.addNumbered({
            .description = kind == CaliKind::Gain ? texts::kGain : texts::kOffset,
            .instruction = texts::kThenTheOther,
            .target = targets[point],
            .place = {section.place.channel, section.place.range, kind},
            .trims = {offsetTrim + point},
            .limits = limits,
        });
    }
    return section;
}

const CaliSolution* CaliTree::solution(uint32_t id) const
{
    return withId(solutions, id & solutionBits);
}

const CaliSection* CaliTree::section(uint32_t id) const
{
    for (const CaliSolution& each : solutions) {
        if (const CaliSection* found = withId(each.sections, id)) {
            return found;
        }
    }
    return nullptr;
}

const CaliSubject* CaliTree::subject(uint32_t id) const
{
    const CaliSection* parent = sectionOf(id);
    return parent ? withId(parent->subjects, id) : nullptr;
}

const CaliSection* CaliTree::sectionOf(uint32_t subjectId) const
{
    for (const CaliSolution& each : solutions) {
        for (const CaliSection& parent : each.sections) {
            if (withId(parent.subjects, subjectId)) {
                return &parent;
            }
        }
    }
    return nullptr;
}
