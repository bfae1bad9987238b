// Modules for tests that script or check single operations with GoogleMock; their properties and events
// are those of `FakeModule`. An operation that the test says nothing of answers `Success`, or 0.
//
//     NiceMock<MockAi> ai;
//     ai.set(CFG_FeatureChannelNumberMax, 15);
//     EXPECT_CALL(ai, ReadSamples(0, 2, _, _)).WillOnce([](auto, auto, void*, double* scaled) {
//         scaled[0] = 1.5;
//         return Success;
//     });
//
// Operations on single bits keep their defaults, which work through the port operations.
#ifndef MOCK_MODULES_H
#define MOCK_MODULES_H

#include <gmock/gmock.h>

#include "tests/support/fake_module.h"

class MockDevice : public FakeDevice {
public:
    MOCK_METHOD(ErrorCode, ReadRegister, (uint32_t, uint32_t, uint32_t, void*), (override));
    MOCK_METHOD(ErrorCode, WriteRegister, (uint32_t, uint32_t, uint32_t, void*), (override));
    MOCK_METHOD(ErrorCode, ReadPrivRgn, (uint32_t, uint32_t, uint8_t*), (override));
    MOCK_METHOD(ErrorCode, WritePrivRgn, (uint32_t, uint32_t, uint8_t*), (override));
    MOCK_METHOD(ErrorCode, SynchronizeTimebase, (), (override));
    MOCK_METHOD(double, CalculateAbsoluteTime, (const double&), (override));
    MOCK_METHOD(ErrorCode, OnDeviceStateChanged, (int32_t), (override));
};

class MockAi : public FakeModule<DaqAiModule> {
public:
    MOCK_METHOD(ErrorCode, ReadSamples, (uint32_t, uint32_t, void*, double*), (override));
    MOCK_METHOD(ErrorCode, BfdAiPrepare, (uint32_t&, void*&), (override));
    MOCK_METHOD(ErrorCode, BfdAiStart, (), (override));
    MOCK_METHOD(ErrorCode, BfdAiStop, (), (override));
    MOCK_METHOD(ErrorCode, BfdAiRelease, (), (override));
    MOCK_METHOD(ErrorCode, BfdAiGetData, (uint32_t&, void*, double*, double*, uint32_t*, DataMark*),
                (override));
    MOCK_METHOD(ErrorCode, RunSensorCalibration, (int32_t, const CalibrationData*), (override));
    MOCK_METHOD(ErrorCode, GetScaleTable, (uint32_t, uint32_t&, MapFuncPiece*), (override));
    MOCK_METHOD(ErrorCode, SetScaleTable, (uint32_t, uint32_t, MapFuncPiece*), (override));
    MOCK_METHOD(uint32_t, BfdAiGetState, (), (override));
};

class MockAo : public FakeModule<DaqAoModule> {
public:
    MOCK_METHOD(ErrorCode, WriteSamples, (uint32_t, uint32_t, void*, double*), (override));
    MOCK_METHOD(ErrorCode, BfdAoPrepare, (uint32_t, void*&), (override));
    MOCK_METHOD(ErrorCode, BfdAoRunOnce, (bool), (override));
    MOCK_METHOD(ErrorCode, BfdAoRun, (), (override));
    MOCK_METHOD(ErrorCode, BfdAoStop, (uint32_t), (override));
    MOCK_METHOD(ErrorCode, BfdAoRelease, (), (override));
    MOCK_METHOD(ErrorCode, BfdAoScaleData, (double*, void*, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, GetScaleTable, (uint32_t, uint32_t&, MapFuncPiece*), (override));
    MOCK_METHOD(ErrorCode, SetScaleTable, (uint32_t, uint32_t, MapFuncPiece*), (override));
    MOCK_METHOD(ErrorCode, BfdAoSetData, (uint32_t&, void*, double*), (override));
    MOCK_METHOD(uint32_t, BfdAoGetState, (), (override));
};

class MockDio : public FakeModule<DaqDioModule> {
public:
    MOCK_METHOD(ErrorCode, DiReadPort, (uint32_t, uint32_t, uint8_t*), (override));
    MOCK_METHOD(ErrorCode, DoWritePort, (uint32_t, uint32_t, uint8_t*), (override));
    MOCK_METHOD(ErrorCode, DoReadPort, (uint32_t, uint32_t, uint8_t*), (override));
    MOCK_METHOD(ErrorCode, DiSnapStart, (EventId, uint32_t, uint32_t, uint8_t**), (override));
    MOCK_METHOD(ErrorCode, DiSnapStop, (EventId), (override));
    MOCK_METHOD(ErrorCode, BfdDiPrepare, (uint32_t&, void*&), (override));
    MOCK_METHOD(ErrorCode, BfdDiStart, (), (override));
    MOCK_METHOD(ErrorCode, BfdDiStop, (), (override));
    MOCK_METHOD(ErrorCode, BfdDiRelease, (), (override));
    MOCK_METHOD(ErrorCode, BfdDiGetData, (uint32_t&, void*, double*, uint32_t*, DataMark*), (override));
    MOCK_METHOD(ErrorCode, BfdDoPrepare, (uint32_t&, void*&), (override));
    MOCK_METHOD(ErrorCode, BfdDoRunOnce, (bool), (override));
    MOCK_METHOD(ErrorCode, BfdDoRun, (), (override));
    MOCK_METHOD(ErrorCode, BfdDoStop, (uint32_t), (override));
    MOCK_METHOD(ErrorCode, BfdDoRelease, (), (override));
    MOCK_METHOD(ErrorCode, BfdDoSetData, (uint32_t&, void*), (override));
    MOCK_METHOD(ErrorCode, WdtExec, (WdtAction), (override));
    MOCK_METHOD(uint32_t, BfdDiGetState, (), (override));
    MOCK_METHOD(uint32_t, BfdDoGetState, (), (override));
};

class MockCounter : public FakeModule<DaqCtModule> {
public:
    MOCK_METHOD(ErrorCode, CtReset, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, CtRead, (uint32_t, uint32_t, uint32_t*, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, CtStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, EcStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, EcRead, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, OsStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, TmrStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, FmStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, FmRead, (uint32_t, uint32_t, double*), (override));
    MOCK_METHOD(ErrorCode, PiStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, PiRead, (uint32_t, uint32_t, double*, double*), (override));
    MOCK_METHOD(ErrorCode, PoStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, UdStart, (uint32_t, uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, UdResetValue, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, UdRead, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, CtSnapStart, (EventId, uint32_t, uint32_t, uint32_t**, uint32_t**), (override));
    MOCK_METHOD(ErrorCode, CtSnapStop, (EventId), (override));
    MOCK_METHOD(ErrorCode, CCmpSetTable, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, CCmpSetInterval, (uint32_t, uint32_t, uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, CCmpClear, (uint32_t), (override));
    MOCK_METHOD(ErrorCode, BfdCtPrepare, (uint32_t&), (override));
    MOCK_METHOD(ErrorCode, BfdCtStart, (), (override));
    MOCK_METHOD(ErrorCode, BfdCtStop, (), (override));
    MOCK_METHOD(ErrorCode, BfdCtRelease, (), (override));
    MOCK_METHOD(ErrorCode, BfdCtGetData, (uint32_t, uint32_t&, void*, double*, void*), (override));
    MOCK_METHOD(ErrorCode, BfdCtSetData, (uint32_t, void*, uint32_t&), (override));
    MOCK_METHOD(ErrorCode, EsStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, EsRead, (uint32_t, uint32_t, double*), (override));
    MOCK_METHOD(uint32_t, BfdCtGetState, (), (override));
    MOCK_METHOD(ErrorCode, CCmpAppendTable, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, CCmpAppendInterval, (uint32_t, uint32_t, uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, AbsCtStart, (uint32_t, uint32_t), (override));
    MOCK_METHOD(ErrorCode, AbsCtRead, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, AbsCtStatusRead, (uint32_t, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, CCmpMatchedDataGet, (uint32_t, uint32_t&, uint32_t&), (override));
};

class MockCali : public FakeModule<DaqCaliModule> {
public:
    MOCK_METHOD(uint32_t, getSolutionList, (uint32_t, ObjectId*), (override));
    MOCK_METHOD(uint32_t, solution_getTypeName, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, solution_getDescription, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, solution_getInstruction, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, solution_getAuxImage, (ObjectId, uint32_t*), (override));
    MOCK_METHOD(uint32_t, solution_getSectionList, (ObjectId, uint32_t, ObjectId*), (override));
    MOCK_METHOD(ErrorCode, solution_AdjCodesSave, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, solution_AdjCodesLoad, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, solution_AdjCodesSaveToGoldBackup, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, solution_AdjCodesLoadFromGoldBackup, (ObjectId, int32_t), (override));
    MOCK_METHOD(uint32_t, section_getTypeName, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, section_getDescription, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, section_getInstruction, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, section_getSubjectList, (ObjectId, uint32_t, ObjectId*), (override));
    MOCK_METHOD(ErrorCode, section_BatchStart, (ObjectId), (override));
    MOCK_METHOD(void, section_BatchTerminate, (ObjectId), (override));
    MOCK_METHOD(uint32_t, subject_getDescription, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, subject_getInstruction, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, subject_getTargetRange, (ObjectId, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, subject_AdjCodeGetCurrentState, (ObjectId, double*, uint32_t*, uint32_t*),
                (override));
    MOCK_METHOD(void, subject_AdjCodeGetRange, (ObjectId, uint32_t*, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, subject_ManualAdjStart, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, subject_ManualAdjStop, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, subject_ManualAdjSetCode, (ObjectId, uint32_t, uint32_t*), (override));
    MOCK_METHOD(ErrorCode, section_Prepare, (ObjectId), (override));
    MOCK_METHOD(ErrorCode, setLanguageType, (int32_t), (override));
};

class MockFw : public FakeModule<DaqFwModule> {
public:
    MOCK_METHOD(int32_t, getCount, (), (override));
    MOCK_METHOD(uint32_t, getDescription, (int32_t, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, getNotice, (int32_t, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, getVersionOnDevice, (int32_t, uint32_t, wchar_t*), (override));
    MOCK_METHOD(uint32_t, getVersionOnFile, (int32_t, uint32_t, wchar_t*), (override));
    MOCK_METHOD(int32_t, getOverwriteProgressing, (int32_t), (override));
    MOCK_METHOD(ErrorCode, LoadFwFile, (int32_t, const wchar_t*), (override));
    MOCK_METHOD(ErrorCode, Overwrite, (int32_t, FwAction, const wchar_t*), (override));
    MOCK_METHOD(ErrorCode, setLanguageType, (int32_t), (override));
};

#endif
