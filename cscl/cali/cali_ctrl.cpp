#include "cscl/cali/cali_ctrl.h"

namespace {

// Makes an object for each identifier that the module lists.
template <class Object, class List>
XArray* fillOnce(ArrayImpl<Object>& objects, DaqCtrlBaseImpl& owner, List list)
{
    constexpr uint32_t kUsualCount = 64;
    if (owner.isSelected() && objects.elements.empty()) {
        for (auto id : askForAll<DaqCaliModule::ObjectId>(kUsualCount, list)) {
            objects.elements.emplace_back(owner, id);
        }
    }
    return &objects;
}

} // namespace

XArray* CalibrationCtrlImpl::getSolutions()
{
    return fillOnce(m_solutions, *this, [&](uint32_t capacity, DaqCaliModule::ObjectId* list) {
        return module<DaqCaliModule>()->getSolutionList(capacity, list);
    });
}

XArray* CaliSolutionImpl::getSections()
{
    return fillOnce(sections, *owner, [&](uint32_t capacity, DaqCaliModule::ObjectId* list) {
        return module()->solution_getSectionList(id, capacity, list);
    });
}

XArray* CaliSectionImpl::getSubjects()
{
    return fillOnce(subjects, *owner, [&](uint32_t capacity, DaqCaliModule::ObjectId* list) {
        return module()->section_getSubjectList(id, capacity, list);
    });
}
