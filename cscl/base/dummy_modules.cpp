#include "cscl/base/dummy_modules.h"

#include <algorithm>
#include <iterator>

namespace {

class DummyDeviceObject final : public DaqDevModule {
public:
    int32_t getNumber() override { return -1; }
    AccessMode getMode() override { return ModeRead; }
    ErrorCode PropAccess(PropertyId, uint32_t&, void*, uint32_t) override { return ErrorFuncNotInited; }
    void Close() override {}
    ErrorCode Refresh() override { return ErrorFuncNotInited; }
    ErrorCode Reset(uint32_t) override { return ErrorFuncNotInited; }
    ErrorCode GetModule(ModuleType, uint32_t, DaqModule*&) override { return ErrorFuncNotInited; }
};

template <class Interface>
class DummyModule : public Interface {
public:
    AccessMode getMode() override { return ModeRead; }
    ErrorCode PropAccess(PropertyId, uint32_t& size, void*, uint32_t) override
    {
        size = 0;
        return ErrorFuncNotInited;
    }
};

class DummyAiModule final : public DummyModule<DaqAiModule> {
    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return ErrorFuncNotInited; }
};

class DummyAoModule final : public DummyModule<DaqAoModule> {
    ErrorCode WriteSamples(uint32_t, uint32_t, void*, double*) override { return ErrorFuncNotInited; }
};

class DummyCntrModule final : public DummyModule<DaqCtModule> {
    ErrorCode CtReset(uint32_t, uint32_t) override { return ErrorFuncNotInited; }
};

class DummyCaliModule final : public DaqCaliModule {
    AccessMode getMode() override { return ModeRead; }
    uint32_t getSolutionList(uint32_t, ObjectId*) override { return 0; }
};

class DummyFwModule final : public DaqFwModule {
    AccessMode getMode() override { return ModeRead; }
};

} // namespace

DaqDevModule& dummyDevice()
{
    static DummyDeviceObject device;
    return device;
}

DaqModule* dummyModule(ModuleType type)
{
    static DummyAiModule ai;
    static DummyAoModule ao;
    static DummyModule<DaqDioModule> dio;
    static DummyCntrModule counter;
    static DummyCaliModule calibration;
    static DummyFwModule firmware;
    static DaqModule* const modules[] = {&ai, &ao, &dio, &counter, &calibration, &firmware};
    const auto module = std::ranges::find(modules, type, &DaqModule::getType);
    return module == std::end(modules) ? nullptr : *module;
}
