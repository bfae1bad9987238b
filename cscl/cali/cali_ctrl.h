// The calibration control and its objects: solutions, their sections, and the subjects that are adjusted.
#ifndef CSCL_CALI_CTRL_H
#define CSCL_CALI_CTRL_H

#include "cscl/base/module_object.h"

struct CaliObject : ModuleObject<DaqCaliModule, DaqCaliModule::ObjectId> {
    using ModuleObject::ModuleObject;

    using Start = ErrorCode (DaqCaliModule::*)(DaqCaliModule::ObjectId);

    // Begins work with this object. It ends with the control at the latest.
    ErrorCode begin(Start start, bool onlyPrepares = false) const;

    std::wstring description;
    std::wstring instruction;
};

struct CaliSubjectImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring targetRange;
};

struct CaliSectionImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring typeName;
    ArrayImpl<CaliSubjectImpl> subjects;

    XArray* getSubjects();
};

struct CaliSolutionImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring typeName;
    ArrayImpl<CaliSectionImpl> sections;

    XArray* getSections();
};

class CalibrationCtrlImpl final : public ObjectsCtrl {
public:
    using ObjectsCtrl::ObjectsCtrl;

    XArray* getSolutions();

private:
    void beforeRelease() override;

    ArrayImpl<CaliSolutionImpl> m_solutions;
};

#endif
