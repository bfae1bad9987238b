#include "cscl/cali/cali_ctrl.h"

#include <map>

namespace {

using ObjectId = DaqCaliModule::ObjectId;

constexpr ObjectId kWhateverRuns = 0; // in place of a section

// All controls of the process share a device's module, which does one thing at a time.
struct Work {
    std::mutex turn; // to begin something, or to end it with its control
    const DaqCtrlBaseImpl* begunBy = nullptr;
};

// Threads may use these until the process ends, so they are never destroyed.
std::mutex& worksMutex = *new std::mutex;
auto& works = *new std::map<const DaqCaliModule*, Work>;

Work& workOf(const DaqCaliModule& module)
{
    const std::lock_guard lock(worksMutex);
    return works[&module];
}

} // namespace

ErrorCode CaliObject::begin(Start start, bool onlyPrepares) const
{
    const Lent<DaqCaliModule> device = module();
    Work& work = workOf(*device);
    const std::lock_guard lock(work.turn);
    if (owner->isLeaving()) {
        return ErrorFuncNotInited;
    }
    const ErrorCode result = (device.get()->*start)(id);
    // Most devices have nothing to prepare, and may be at work for another control.
    if (result == Success && !(onlyPrepares && work.begunBy)) {
        work.begunBy = owner;
    }
    return result;
}

void CalibrationCtrlImpl::beforeRelease()
{
    drop(m_solutions);
    const Lent<DaqCaliModule> device = module<DaqCaliModule>();
    Work& work = workOf(*device);
    const std::lock_guard lock(work.turn);
    if (work.begunBy == this) {
        work.begunBy = nullptr;
        device->section_BatchTerminate(kWhateverRuns);
    }
}

XArray* CalibrationCtrlImpl::getSolutions()
{
    return fillOnce<ObjectId>(m_solutions, [this](uint32_t capacity, ObjectId* list) {
        return module<DaqCaliModule>()->getSolutionList(capacity, list);
    });
}

XArray* CaliSolutionImpl::getSections()
{
    return owner->fillOnce<ObjectId>(sections, [this](uint32_t capacity, ObjectId* list) {
        return module()->solution_getSectionList(id, capacity, list);
    });
}

XArray* CaliSectionImpl::getSubjects()
{
    return owner->fillOnce<ObjectId>(subjects, [this](uint32_t capacity, ObjectId* list) {
        return module()->section_getSubjectList(id, capacity, list);
    });
}
