// What a calibration module tells of its tree: lists, texts and the limits of codes.
#include "drivers/common/calibration/cali_module.h"

namespace {

template <class Object>
uint32_t copyIds(const std::vector<Object>& objects, uint32_t capacity, uint32_t* list)
{
    for (size_t i = 0; list && i < std::min<size_t>(capacity, objects.size()); i++) {
        list[i] = objects[i].id;
    }
    return uint32_t(objects.size());
}

} // namespace

template <class Object>
uint32_t CaliModule::copyText(const Object* object, CaliText Object::*text, uint32_t capacity,
                              wchar_t* buffer) const
{
    if (!object) {
        return 0;
    }
    CaliPlace place;
    if constexpr (requires { object->place; }) {
        place = object->place;
    }
    return (object->*text).copy(place, m_language, capacity, buffer);
}

ErrorCode CaliModule::setLanguageType(int32_t language)
{
    if (!m_tree.translated) {
        return ErrorFuncNotSpted;
    }
    if (language > LanguageTraditionalChinese) {
        return ErrorParamOutOfRange;
    }
    if (work() != CaliWork::None) {
        return ErrorFuncBusy;
    }
    m_language = language;
    return Success;
}

uint32_t CaliModule::getSolutionList(uint32_t capacity, ObjectId* list)
{
    return copyIds(m_tree.solutions, capacity, list);
}

uint32_t CaliModule::solution_getTypeName(ObjectId id, uint32_t capacity, wchar_t* text)
{
    const CaliSolution* solution = m_tree.solution(id);
    return solution ? DefCopyString(solution->type, capacity, text) : 0;
}

uint32_t CaliModule::solution_getDescription(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(m_tree.solution(id), &CaliSolution::description, capacity, text);
}

uint32_t CaliModule::solution_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(m_tree.solution(id), &CaliSolution::instruction, capacity, text);
}

uint32_t CaliModule::solution_getSectionList(ObjectId id, uint32_t capacity, ObjectId* list)
{
    const CaliSolution* solution = m_tree.solution(id);
    return solution ? copyIds(solution->sections, capacity, list) : 0;
}

uint32_t CaliModule::section_getTypeName(ObjectId id, uint32_t capacity, wchar_t* text)
{
    const CaliSection* section = m_tree.section(id);
    return section ? DefCopyString(section->type.name, capacity, text) : 0;
}

uint32_t CaliModule::section_getDescription(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(m_tree.section(id), &CaliSection::description, capacity, text);
}

uint32_t CaliModule::section_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(m_tree.section(id), &CaliSection::instruction, capacity, text);
}

uint32_t CaliModule::section_getSubjectList(ObjectId id, uint32_t capacity, ObjectId* list)
{
    const CaliSection* section = m_tree.section(id);
    return section ? copyIds(section->subjects, capacity, list) : 0;
}

const CaliSubject& CaliModule::listedOrNot(ObjectId id) const
{
    const CaliSubject* subject = m_tree.subject(id);
    return subject ? *subject : m_tree.unlisted;
}

uint32_t CaliModule::subject_getDescription(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(&listedOrNot(id), &CaliSubject::description, capacity, text);
}

uint32_t CaliModule::subject_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(&listedOrNot(id), &CaliSubject::instruction, capacity, text);
}

uint32_t CaliModule::subject_getTargetRange(ObjectId id, uint32_t capacity, wchar_t* text)
{
    return copyText(&listedOrNot(id), &CaliSubject::target, capacity, text);
}

void CaliModule::subject_AdjCodeGetRange(ObjectId id, uint32_t* low, uint32_t* high)
{
    const CaliSubject& subject = listedOrNot(id);
    if (subject.limits && low && high) {
        std::fill_n(low, subject.codeCount(), subject.limits->low);
        std::fill_n(high, subject.codeCount(), subject.limits->high);
    }
}
