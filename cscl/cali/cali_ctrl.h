// The calibration control and its objects: solutions, their sections, and the subjects that are adjusted.
//
// The lists are made when they are asked for and stay the same until the control lets go of its device.
#ifndef CSCL_CALI_CTRL_H
#define CSCL_CALI_CTRL_H

#include "cscl/base/module_object.h"

using CaliObject = ModuleObject<DaqCaliModule, DaqCaliModule::ObjectId>;

struct CaliSubjectImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring description;
    std::wstring instruction;
    std::wstring targetRange;
};

struct CaliSectionImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring typeName;
    std::wstring description;
    std::wstring instruction;
    ArrayImpl<CaliSubjectImpl> subjects;

    XArray* getSubjects();
};

struct CaliSolutionImpl : CaliObject {
    using CaliObject::CaliObject;

    std::wstring typeName;
    std::wstring description;
    std::wstring instruction;
    ArrayImpl<CaliSectionImpl> sections;

    XArray* getSections();
};

class CalibrationCtrlImpl final : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    XArray* getSolutions();

private:
    void beforeRelease() override { m_solutions.elements.clear(); }

    ArrayImpl<CaliSolutionImpl> m_solutions;
};

#endif
