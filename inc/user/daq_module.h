// The interface between libzelkor and the driver plug-ins.
//
// A plug-in exports `ZelkDeviceObjectCreate` and implements one device class and one class for each
// function module of its hardware. The library calls these objects by the position of an operation,
// so the order below never changes and the classes have neither data nor a virtual destructor;
// implementations add virtual functions of their own only after the last one of their interface.
// What a device does not offer, it leaves to the default. When memory runs out an operation may throw
// `std::bad_alloc`, which the library catches.
#ifndef DAQ_MODULE_H
#define DAQ_MODULE_H

#include "user/zelutil.h"
#include "zelkctrl.h"

// Flags of `DaqModule::PropAccess`.
enum PropFlag : uint32_t {
    OpGet = 0x1,   // read; without it, write
    SysDB = 0x2,   // the value stored in the configuration database
    NtfNow = 0x4,  // tell the listeners of `EvtPropertyChanged`
    UpdHW = 0x100, // apply to the hardware at once
};

// What an output hands out in place of a buffer that it keeps to itself: then data go through the module's
// `SetData`.
inline void* const kNoSharedBuffer = reinterpret_cast<void*>(1);

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wnon-virtual-dtor"

class DaqModule {
public:
    virtual int32_t getIntfType()
    {
        return 2;
    } // 2: a plug-in's object, 1: one behind the adaptor for older plug-ins
    virtual ModuleType getType() = 0;
    virtual int32_t getNumber() = 0;
    virtual AccessMode getMode() = 0;
    // `size` is the buffer's capacity on entry and the size of the whole value on return.
    virtual ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) = 0;
    virtual ErrorCode PropAttribute(PropertyId, PropertyAttribute&) { return ErrorFuncNotSpted; }
    virtual ErrorCode EventGetHandle(EventId, HANDLE&) { return ErrorFuncNotSpted; }
    virtual ErrorCode EventGetStatus(EventId, EventStatus&) { return ErrorFuncNotSpted; }
    virtual ErrorCode EventClearFlag(EventId, EventStatus&) { return ErrorFuncNotSpted; }

protected:
    ~DaqModule() = default;
};

// What `OnDeviceStateChanged` is told
constexpr int32_t kDevicePresent = 0; // again
constexpr int32_t kDeviceRemoved = 1;

class DaqDevModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqDevice;

    ModuleType getType() override { return Kind; }
    virtual void Close() = 0; // destroys the device and every module that it handed out
    virtual ErrorCode Refresh() = 0;
    virtual ErrorCode Reset(uint32_t state) = 0;
    virtual ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) = 0;
    virtual ErrorCode ReadRegister(uint32_t /*space*/, uint32_t /*offset*/, uint32_t /*length*/, void*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode WriteRegister(uint32_t /*space*/, uint32_t /*offset*/, uint32_t /*length*/, void*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode ReadPrivRgn(uint32_t /*signature*/, uint32_t /*length*/, uint8_t*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode WritePrivRgn(uint32_t /*signature*/, uint32_t /*length*/, uint8_t*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode SynchronizeTimebase() { return ErrorFuncNotSpted; }
    virtual double CalculateAbsoluteTime(const double& relativeTime) { return relativeTime; }
    virtual ErrorCode OnDeviceStateChanged(int32_t /*state*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode UpdateDescription(uint32_t boardId, const wchar_t* source, wchar_t* target)
    {
        DeviceUpdateDescription(boardId, source, target);
        return Success;
    }

protected:
    ~DaqDevModule() = default;
};

class DaqAiModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqAi;

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    virtual ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) = 0;
    virtual ErrorCode BfdAiPrepare(uint32_t& /*count*/, void*& /*buffer*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAiStart() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAiStop() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAiRelease() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAiGetData(uint32_t& /*count*/, void* /*raw*/, double* /*scaled*/,
                                   double* /*startTime*/, uint32_t* /*markCount*/, DataMark*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode RunSensorCalibration(int32_t /*channel*/, const CalibrationData*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode GetScaleTable(uint32_t /*channel*/, uint32_t& /*size*/, MapFuncPiece*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode SetScaleTable(uint32_t /*channel*/, uint32_t /*size*/, MapFuncPiece*)
    {
        return ErrorFuncNotSpted;
    }
    virtual uint32_t BfdAiGetState() { return 0; }

protected:
    ~DaqAiModule() = default;
};

class DaqAoModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqAo;

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    virtual ErrorCode WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled) = 0;
    // Hands back a buffer of `count` samples to write into, or `kNoSharedBuffer`.
    virtual ErrorCode BfdAoPrepare(uint32_t /*count*/, void*& /*buffer*/) { return ErrorFuncNotSpted; }
    // An asynchronous run returns at once, another one when the buffer was played out.
    virtual ErrorCode BfdAoRunOnce(bool /*asynchronous*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAoRun() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAoStop(uint32_t /*action*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAoRelease() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdAoScaleData(double* /*source*/, void* /*target*/, uint32_t /*count*/,
                                     uint32_t* /*position*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode GetScaleTable(uint32_t /*channel*/, uint32_t& /*size*/, MapFuncPiece*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode SetScaleTable(uint32_t /*channel*/, uint32_t /*size*/, MapFuncPiece*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode BfdAoSetData(uint32_t& /*count*/, void* /*raw*/, double* /*scaled*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual uint32_t BfdAoGetState() { return 0; }

protected:
    ~DaqAoModule() = default;
};

// Ports are numbered from 0; a port's data are one byte.
class DaqDioModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqDio;

    enum WdtAction : int32_t { WdtStart = 0, WdtStop = 1, WdtFeed = 2 };

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    virtual ErrorCode DiReadPort(uint32_t /*start*/, uint32_t /*count*/, uint8_t* /*data*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode DiReadBit(uint32_t port, uint32_t bit, uint8_t& value)
    {
        return readBit(&DaqDioModule::DiReadPort, port, bit, value);
    }
    virtual ErrorCode DoWritePort(uint32_t /*start*/, uint32_t /*count*/, uint8_t* /*data*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode DoWriteBit(uint32_t port, uint32_t bit, uint8_t value)
    {
        if (bit > 7) {
            return ErrorParamOutOfRange;
        }
        uint8_t byte = 0;
        if (ErrorCode result = DoReadPort(port, 1, &byte)) {
            return result;
        }
        byte = uint8_t((byte & ~(1u << bit)) | ((value & 1u) << bit));
        return DoWritePort(port, 1, &byte);
    }
    virtual ErrorCode DoReadPort(uint32_t /*start*/, uint32_t /*count*/, uint8_t* /*data*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode DoReadBit(uint32_t port, uint32_t bit, uint8_t& value)
    {
        return readBit(&DaqDioModule::DoReadPort, port, bit, value);
    }
    // Hands back memory that holds the port values taken at the event, valid until `DiSnapStop`.
    virtual ErrorCode DiSnapStart(EventId, uint32_t /*start*/, uint32_t /*count*/, uint8_t** /*snapshot*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode DiSnapStop(EventId) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDiPrepare(uint32_t& /*count*/, void*& /*buffer*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDiStart() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDiStop() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDiRelease() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDiGetData(uint32_t& /*count*/, void* /*data*/, double* /*startTime*/,
                                   uint32_t* /*markCount*/, DataMark*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode BfdDoPrepare(uint32_t& /*count*/, void*& /*buffer*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDoRunOnce(bool /*asynchronous*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDoRun() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDoStop(uint32_t /*action*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDoRelease() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdDoSetData(uint32_t& /*count*/, void* /*data*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode WdtExec(WdtAction) { return ErrorFuncNotSpted; }
    virtual uint32_t BfdDiGetState() { return 0; }
    virtual uint32_t BfdDoGetState() { return 0; }

protected:
    ~DaqDioModule() = default;

private:
    using ReadPort = ErrorCode (DaqDioModule::*)(uint32_t start, uint32_t count, uint8_t* data);

    ErrorCode readBit(ReadPort read, uint32_t port, uint32_t bit, uint8_t& value)
    {
        if (bit > 7) {
            return ErrorParamOutOfRange;
        }
        uint8_t byte = 0;
        const ErrorCode result = (this->*read)(port, 1, &byte);
        if (result == Success) {
            value = (byte >> bit) & 1;
        }
        return result;
    }
};

// `start` and `count` name a run of counters.
class DaqCtModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqCounter;

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    virtual ErrorCode CtReset(uint32_t start, uint32_t count) = 0;
    virtual ErrorCode CtRead(uint32_t /*start*/, uint32_t /*count*/, uint32_t*, uint32_t*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CtStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    // event counting
    virtual ErrorCode EcStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode EcRead(uint32_t /*start*/, uint32_t /*count*/, uint32_t* /*values*/)
    {
        return ErrorFuncNotSpted;
    }
    // one-shot
    virtual ErrorCode OsStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    // timer pulse
    virtual ErrorCode TmrStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    // frequency measurement
    virtual ErrorCode FmStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode FmRead(uint32_t /*start*/, uint32_t /*count*/, double* /*values*/)
    {
        return ErrorFuncNotSpted;
    }
    // pulse-width measurement
    virtual ErrorCode PiStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode PiRead(uint32_t /*start*/, uint32_t /*count*/, double* /*high*/, double* /*low*/)
    {
        return ErrorFuncNotSpted;
    }
    // pulse-width modulation
    virtual ErrorCode PoStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    // up/down counting
    virtual ErrorCode UdStart(uint32_t /*start*/, uint32_t /*count*/, uint32_t) { return ErrorFuncNotSpted; }
    virtual ErrorCode UdResetValue(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode UdRead(uint32_t /*start*/, uint32_t /*count*/, uint32_t* /*values*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CtSnapStart(EventId, uint32_t /*start*/, uint32_t /*count*/, uint32_t**, uint32_t**)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CtSnapStop(EventId) { return ErrorFuncNotSpted; }
    // continuous compare
    virtual ErrorCode CCmpSetTable(uint32_t /*counter*/, uint32_t /*count*/, uint32_t* /*table*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CCmpSetInterval(uint32_t /*counter*/, uint32_t /*start*/, uint32_t /*increment*/,
                                      uint32_t /*count*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CCmpClear(uint32_t /*counter*/) { return ErrorFuncNotSpted; }
    // clocked operation
    virtual ErrorCode BfdCtPrepare(uint32_t& /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdCtStart() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdCtStop() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdCtRelease() { return ErrorFuncNotSpted; }
    virtual ErrorCode BfdCtGetData(uint32_t /*counter*/, uint32_t& /*count*/, void* /*data*/,
                                   double* /*startTime*/, void*)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode BfdCtSetData(uint32_t /*counter*/, void* /*data*/, uint32_t& /*count*/)
    {
        return ErrorFuncNotSpted;
    }
    // edge separation
    virtual ErrorCode EsStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode EsRead(uint32_t /*start*/, uint32_t /*count*/, double* /*values*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual uint32_t BfdCtGetState() { return 0; }
    virtual ErrorCode CCmpAppendTable(uint32_t /*counter*/, uint32_t /*count*/, uint32_t* /*table*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CCmpAppendInterval(uint32_t /*counter*/, uint32_t /*start*/, uint32_t /*increment*/,
                                         uint32_t /*count*/)
    {
        return ErrorFuncNotSpted;
    }
    // absolute encoders
    virtual ErrorCode AbsCtStart(uint32_t /*start*/, uint32_t /*count*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode AbsCtRead(uint32_t /*start*/, uint32_t /*count*/, uint32_t* /*values*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode AbsCtStatusRead(uint32_t /*start*/, uint32_t /*count*/, uint32_t* /*status*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode CCmpMatchedDataGet(uint32_t /*counter*/, uint32_t&, uint32_t&)
    {
        return ErrorFuncNotSpted;
    }

protected:
    ~DaqCtModule() = default;
};

// Text operations take a capacity in characters and return a count of characters; 0 is an empty text.
class DaqCaliModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqCali;

    using ObjectId = uint32_t; // a solution, section or subject, numbered as the driver likes

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    ErrorCode PropAccess(PropertyId, uint32_t&, void*, uint32_t) override { return ErrorPropNotSpted; }
    virtual uint32_t getSolutionList(uint32_t capacity, ObjectId* list) = 0;
    virtual uint32_t solution_getTypeName(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t solution_getDescription(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t solution_getInstruction(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t solution_getAuxImage(ObjectId, uint32_t*) { return 0; }
    virtual uint32_t solution_getSectionList(ObjectId, uint32_t /*capacity*/, ObjectId*) { return 0; }
    virtual ErrorCode solution_AdjCodesSave(ObjectId) { return ErrorFuncNotSpted; }
    virtual ErrorCode solution_AdjCodesLoad(ObjectId) { return ErrorFuncNotSpted; }
    virtual ErrorCode solution_AdjCodesSaveToGoldBackup(ObjectId) { return ErrorFuncNotSpted; }
    virtual ErrorCode solution_AdjCodesLoadFromGoldBackup(ObjectId, int32_t) { return ErrorFuncNotSpted; }
    virtual uint32_t section_getTypeName(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t section_getDescription(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t section_getInstruction(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t section_getSubjectList(ObjectId, uint32_t /*capacity*/, ObjectId*) { return 0; }
    virtual ErrorCode section_BatchStart(ObjectId) { return ErrorFuncNotSpted; }
    // With 0, which is no section, whatever the module does ends as it would when the device closes.
    virtual void section_BatchTerminate(ObjectId) {}
    virtual uint32_t subject_getDescription(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t subject_getInstruction(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t subject_getTargetRange(ObjectId, uint32_t /*capacity*/, wchar_t*) { return 0; }
    // 0 done, 1 failed, 2 running, 3 idle or unknown
    virtual uint32_t subject_AdjCodeGetCurrentState(ObjectId, double* /*value*/, uint32_t* /*codeCount*/,
                                                    uint32_t* /*codes*/)
    {
        return 3;
    }
    virtual void subject_AdjCodeGetRange(ObjectId, uint32_t* /*low*/, uint32_t* /*high*/) {}
    virtual ErrorCode subject_ManualAdjStart(ObjectId) { return ErrorFuncNotSpted; }
    virtual ErrorCode subject_ManualAdjStop(ObjectId) { return ErrorFuncNotSpted; }
    virtual ErrorCode subject_ManualAdjSetCode(ObjectId, uint32_t /*count*/, uint32_t* /*codes*/)
    {
        return ErrorFuncNotSpted;
    }
    virtual ErrorCode section_Prepare(ObjectId) { return Success; }
    virtual ErrorCode setLanguageType(int32_t /*a TextLanguage; English for any other*/)
    {
        return ErrorFuncNotSpted;
    }

protected:
    ~DaqCaliModule() = default;
};

class DaqFwModule : public DaqModule {
public:
    static constexpr ModuleType Kind = DaqFw;

    ModuleType getType() override { return Kind; }
    int32_t getNumber() override { return 0; }
    ErrorCode PropAccess(PropertyId, uint32_t&, void*, uint32_t) override { return ErrorPropNotSpted; }
    virtual int32_t getCount() { return 1; }
    virtual uint32_t getDescription(int32_t /*item*/, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t getNotice(int32_t /*item*/, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual void reserved() {}
    virtual uint32_t getVersionOnDevice(int32_t /*item*/, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual uint32_t getVersionOnFile(int32_t /*item*/, uint32_t /*capacity*/, wchar_t*) { return 0; }
    virtual int32_t getOverwriteProgressing(int32_t /*item*/) { return -1000; }
    virtual ErrorCode LoadFwFile(int32_t /*item*/, const wchar_t* /*path*/) { return ErrorFuncNotSpted; }
    virtual ErrorCode Overwrite(int32_t /*item*/, FwAction, const wchar_t*) { return ErrorFuncNotSpted; }
    virtual ErrorCode setLanguageType(int32_t /*language*/) { return ErrorFuncNotSpted; }

protected:
    ~DaqFwModule() = default;
};

#pragma GCC diagnostic pop

// What every plug-in exports: opens the device and hands out its object, which the caller releases
// with `Close`. On failure nothing stays open and `*device` is null.
extern "C" ErrorCode ZelkDeviceObjectCreate(int32_t deviceNumber, AccessMode mode, DaqDevModule** device);

#endif
