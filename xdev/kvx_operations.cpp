// The functions that open and close devices, and those that are one operation of a device or module each.
#include "kvx_functions.h"
#include "xdev/base_addresses.h"
#include "xdev/legacy/orvello3_adaptor.h"
#include "xdev/xdev_handles.h"
#include "xdev/xdev_manager.h"

namespace {

// A reset releases the buffers of all modules, whichever control has them.
ErrorCode reset(DaqDevModule& device, uint32_t state)
{
    const std::vector<ModuleBuffer*> buffers = XDevHandles::BuffersOf(device);
    std::vector<std::unique_lock<std::mutex>> locks;
    locks.reserve(buffers.size());
    for (ModuleBuffer* buffer : buffers) {
        locks.push_back(buffer->disown());
    }
    return device.Reset(state);
}

// No control has the buffer of a module that the program prepares or releases itself.
template <class Module, class Prepare>
ErrorCode prepareBuffer(Module& module, Prepare prepare, uint32_t count, void** buffer)
{
    return XDevHandles::BufferOf(module).prepare(nullptr, required(buffer),
                                                 [&](void*& ring) { return (module.*prepare)(count, ring); });
}

template <class Module, class Release>
ErrorCode releaseBuffer(Module& module, Release release)
{
    const std::unique_lock lock = XDevHandles::BufferOf(module).disown();
    return (module.*release)();
}

} // namespace

ErrorCode KvxDeviceOpen(int32_t deviceNumber, AccessMode mode, void** device)
{
    return guarded([&] {
        required(device) = nullptr;
        DaqDevModule* opened = nullptr;
        const ErrorCode result = XDevManager::OpenDevice(deviceNumber, mode, opened, XDevManager::Program);
        // The device may have been open before. What it answers doesn't count.
        if (opened && mode == ModeWriteWithReset && KvxDeviceReset(opened, 1) == ErrorMemoryNotEnough) {
            KvxDeviceClose(opened);
            return ErrorMemoryNotEnough;
        }
        *device = opened;
        return result;
    });
}

ErrorCode KvxDeviceClose(void* device)
{
    return guarded([&] { return XDevManager::CloseDevice(device, XDevManager::Program); });
}

// ---------------------------------------------------------------------------------------------
// Operations

// Rows: the kind of module, the function's name and arguments, and what it does with the `module` behind the
// handle.
#define ZEL_OPERATION(Module, name, arguments, ...)                                                          \
    ErrorCode name arguments                                                                                 \
    {                                                                                                        \
        return guarded([&] {                                                                                 \
            const Lent<DaqModule> lent = XDevHandles::Require(handle, Module::Kind);                         \
            [[maybe_unused]] Module& module = static_cast<Module&>(*lent);                                   \
            return __VA_ARGS__;                                                                              \
        });                                                                                                  \
    }

namespace {

ErrorCode getModule(DaqDevModule& device, ModuleType type, uint32_t index, void*& handle)
{
    DaqModule* module = nullptr;
    const ErrorCode result = device.GetModule(type, index, module);
    if (module) {
        XDevHandles::Add(device, *module);
    }
    handle = module;
    return result;
}

using RegisterOperation = ErrorCode (DaqDevModule::*)(uint32_t space, uint32_t offset, uint32_t length,
                                                      void* data);

ErrorCode accessPorts(DaqDevModule& device, RegisterOperation operation, uint32_t address, uint32_t length,
                      void* data)
{
    if (!data) {
        return ErrorBufferIsNull;
    }
    const std::optional<BaseAddresses> addresses = readBaseAddresses(device);
    if (!addresses) {
        return ErrorFuncNotSpted;
    }
    const uint32_t window = addresses->isSingle ? 256 : 4096;
    for (uint32_t space = 0; space < addresses->bases.size(); space++) {
        const uint32_t base = uint32_t(addresses->bases[space]);
        const uint32_t offset = address - base;
        if (address >= base && offset < window && length <= window - offset) {
            return (device.*operation)(space, offset, length, data);
        }
    }
    return ErrorParamOutOfRange;
}

// Only inputs behind an older plug-in scale data that they are given. Without a channel the data begin a
// scan.
ErrorCode scaleInput(DaqAiModule& module, void* raw, double* scaled, uint32_t count, uint32_t* channel)
{
    uint32_t first = 0;
    return module.getIntfType() == kOlderInterface
               ? OV3AiScaleData(module, raw, scaled, count, channel ? channel : &first)
               : module.BfdAiGetData(count, nullptr, scaled, nullptr, nullptr, nullptr);
}

ErrorCode scaleOutput(DaqAoModule& module, double* scaled, void* raw, uint32_t count, uint32_t* channel)
{
    uint32_t first = 0;
    return module.BfdAoScaleData(scaled, raw, count, channel ? channel : &first);
}

} // namespace

// clang-format off

ZEL_OPERATION(DaqDevModule, KvxDeviceGetModuleHandle, (void* handle, ModuleType type, uint32_t index,
              void** found),
              getModule(module, type, index, required(found)))
ZEL_OPERATION(DaqDevModule, KvxDeviceRefreshProperties, (void* handle), module.Refresh())
ZEL_OPERATION(DaqDevModule, KvxDeviceReset, (void* handle, uint32_t state), reset(module, state))
ZEL_OPERATION(DaqDevModule, KvxDeviceShowConfigDialogBox, (void* handle, ...), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDevModule, KvxDevicePrivateRegionRead, (void* handle, uint32_t signature, uint32_t length,
              uint8_t* data),
              module.ReadPrivRgn(signature, length, data))
ZEL_OPERATION(DaqDevModule, KvxDevicePrivateRegionWrite, (void* handle, uint32_t signature, uint32_t length,
              uint8_t* data),
              module.WritePrivRgn(signature, length, data))
ZEL_OPERATION(DaqDevModule, KvxDeviceReadPorts, (void* handle, uint32_t address, uint32_t length, void* data),
              accessPorts(module, &DaqDevModule::ReadRegister, address, length, data))
ZEL_OPERATION(DaqDevModule, KvxDeviceWritePorts, (void* handle, uint32_t address, uint32_t length,
              void* data),
              accessPorts(module, &DaqDevModule::WriteRegister, address, length, data))

ZEL_OPERATION(DaqAiModule, KvxAiReadSamples, (void* handle, uint32_t start, uint32_t count, void* raw,
              double* scaled),
              raw || scaled ? module.ReadSamples(start, count, raw, scaled) : ErrorBufferIsNull)
ZEL_OPERATION(DaqAiModule, KvxBufferedAiPrepare, (void* handle, uint32_t count, void** buffer),
              prepareBuffer(module, &DaqAiModule::BfdAiPrepare, count, buffer))
ZEL_OPERATION(DaqAiModule, KvxBufferedAiRunOnce, (void* handle, uint32_t asynchronous),
              OV3AiRunOnce(module, asynchronous != 0))
ZEL_OPERATION(DaqAiModule, KvxBufferedAiRun, (void* handle), module.BfdAiStart())
ZEL_OPERATION(DaqAiModule, KvxBufferedAiStop, (void* handle), module.BfdAiStop())
ZEL_OPERATION(DaqAiModule, KvxBufferedAiRelease, (void* handle),
              releaseBuffer(module, &DaqAiModule::BfdAiRelease))
ZEL_OPERATION(DaqAiModule, KvxBufferedAiScaleData, (void* handle, void* raw, double* scaled, uint32_t count,
              uint32_t* channel),
              raw ? scaleInput(module, raw, &required(scaled), count, channel) : ErrorBufferIsNull)
ZEL_OPERATION(DaqAiModule, KvxAiGetScaleTable, (void* handle, uint32_t, uint32_t* size, MapFuncPiece*),
              size ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqAiModule, KvxAiSetScaleTable, (void* handle, uint32_t, uint32_t, MapFuncPiece*),
              ErrorFuncNotSpted)
ZEL_OPERATION(DaqAiModule, KvxAiGenerateNewValueRange, (void* handle, uint32_t, uint32_t, MapFuncPiece*,
              uint32_t* valueRange),
              valueRange ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqAiModule, KvxAiGetCjcScaleTable, (void* handle, uint32_t* size, MapFuncPiece*),
              size ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqAiModule, KvxAiSetCjcScaleTable, (void* handle, uint32_t, MapFuncPiece*), ErrorFuncNotSpted)

ZEL_OPERATION(DaqAoModule, KvxAoWriteSamples, (void* handle, uint32_t start, uint32_t count, void* raw,
              double* scaled),
              raw || scaled ? module.WriteSamples(start, count, raw, scaled) : ErrorBufferIsNull)
ZEL_OPERATION(DaqAoModule, KvxBufferedAoPrepare, (void* handle, uint32_t count, void** buffer),
              prepareBuffer(module, &DaqAoModule::BfdAoPrepare, count, buffer))
ZEL_OPERATION(DaqAoModule, KvxBufferedAoRunOnce, (void* handle, uint32_t asynchronous),
              module.BfdAoRunOnce(asynchronous != 0))
ZEL_OPERATION(DaqAoModule, KvxBufferedAoRun, (void* handle), module.BfdAoRun())
ZEL_OPERATION(DaqAoModule, KvxBufferedAoStop, (void* handle, uint32_t action), module.BfdAoStop(action))
ZEL_OPERATION(DaqAoModule, KvxBufferedAoRelease, (void* handle),
              releaseBuffer(module, &DaqAoModule::BfdAoRelease))
ZEL_OPERATION(DaqAoModule, KvxBufferedAoScaleData, (void* handle, double* scaled, void* raw, uint32_t count,
              uint32_t* channel),
              raw ? scaleOutput(module, &required(scaled), raw, count, channel) : ErrorBufferIsNull)
ZEL_OPERATION(DaqAoModule, KvxAoGetScaleTable, (void* handle, uint32_t, uint32_t* size, MapFuncPiece*),
              size ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqAoModule, KvxAoSetScaleTable, (void* handle, uint32_t, uint32_t, MapFuncPiece*),
              ErrorFuncNotSpted)
ZEL_OPERATION(DaqAoModule, KvxAoGenerateNewValueRange, (void* handle, uint32_t, uint32_t, MapFuncPiece*,
              uint32_t* valueRange),
              valueRange ? ErrorFuncNotSpted : ErrorBufferIsNull)

ZEL_OPERATION(DaqDioModule, KvxDiReadPorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data),
              module.DiReadPort(start, count, &required(data)))
ZEL_OPERATION(DaqDioModule, KvxDoWritePorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data),
              module.DoWritePort(start, count, &required(data)))
ZEL_OPERATION(DaqDioModule, KvxDoReadBackPorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data),
              module.DoReadPort(start, count, &required(data)))
ZEL_OPERATION(DaqDioModule, KvxDiReadBit, (void* handle, uint32_t port, uint32_t bit, uint8_t* value),
              module.DiReadBit(port, bit, required(value)))
ZEL_OPERATION(DaqDioModule, KvxDoWriteBit, (void* handle, uint32_t port, uint32_t bit, uint8_t value),
              module.DoWriteBit(port, bit, value))
ZEL_OPERATION(DaqDioModule, KvxDoReadBackBit, (void* handle, uint32_t port, uint32_t bit, uint8_t* value),
              module.DoReadBit(port, bit, required(value)))
ZEL_OPERATION(DaqDioModule, KvxDiSnapStart, (void* handle, EventId event, uint32_t start, uint32_t count,
              uint8_t** snapshot),
              module.DiSnapStart(event, start, count, &required(snapshot)))
ZEL_OPERATION(DaqDioModule, KvxDiSnapStop, (void* handle, EventId event), module.DiSnapStop(event))
ZEL_OPERATION(DaqDioModule, KvxDoReflectWdtLockStart, (void* handle), module.WdtExec(DaqDioModule::WdtStart))
ZEL_OPERATION(DaqDioModule, KvxDoReflectWdtFeed, (void* handle), module.WdtExec(DaqDioModule::WdtFeed))
ZEL_OPERATION(DaqDioModule, KvxDoReflectWdtLockStop, (void* handle), module.WdtExec(DaqDioModule::WdtStop))
ZEL_OPERATION(DaqDioModule, KvxBufferedDiPrepare, (void* handle, uint32_t, void** buffer),
              buffer ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqDioModule, KvxBufferedDiRunOnce, (void* handle, uint32_t), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDiRun, (void* handle), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDiStop, (void* handle), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDiRelease, (void* handle), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDoPrepare, (void* handle, uint32_t, void** buffer),
              buffer ? ErrorFuncNotSpted : ErrorBufferIsNull)
ZEL_OPERATION(DaqDioModule, KvxBufferedDoRunOnce, (void* handle, uint32_t), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDoRun, (void* handle), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDoStop, (void* handle, uint32_t), ErrorFuncNotSpted)
ZEL_OPERATION(DaqDioModule, KvxBufferedDoRelease, (void* handle), ErrorFuncNotSpted)

ZEL_OPERATION(DaqCtModule, KvxCounterReset, (void* handle, uint32_t start, uint32_t count),
              module.CtReset(start, count))
ZEL_OPERATION(DaqCtModule, KvxCounterStart, (void* handle, uint32_t start, uint32_t count),
              module.CtStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxCounterRead, (void* handle, uint32_t start, uint32_t count, uint32_t* values,
              uint32_t* status),
              values || status ? module.CtRead(start, count, values, status) : ErrorBufferIsNull)
ZEL_OPERATION(DaqCtModule, KvxEventCountStart, (void* handle, uint32_t start, uint32_t count),
              module.EcStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxEventCountRead, (void* handle, uint32_t start, uint32_t count,
              uint32_t* values),
              module.EcRead(start, count, &required(values)))
ZEL_OPERATION(DaqCtModule, KvxOneShotStart, (void* handle, uint32_t start, uint32_t count),
              module.OsStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxTimerPulseStart, (void* handle, uint32_t start, uint32_t count),
              module.TmrStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxFrequencyMeasureStart, (void* handle, uint32_t start, uint32_t count),
              module.FmStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxFrequencyMeasureRead, (void* handle, uint32_t start, uint32_t count,
              double* values),
              module.FmRead(start, count, &required(values)))
ZEL_OPERATION(DaqCtModule, KvxPwmInStart, (void* handle, uint32_t start, uint32_t count),
              module.PiStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxPwmInRead, (void* handle, uint32_t start, uint32_t count, double* high,
              double* low),
              module.PiRead(start, count, &required(high), &required(low)))
ZEL_OPERATION(DaqCtModule, KvxPwmOutStart, (void* handle, uint32_t start, uint32_t count),
              module.PoStart(start, count))
ZEL_OPERATION(DaqCtModule, KvxUpDownCountStart, (void* handle, uint32_t start, uint32_t count, uint32_t mode),
              module.UdStart(start, count, mode))
ZEL_OPERATION(DaqCtModule, KvxUpDownCountValueReset, (void* handle, uint32_t start, uint32_t count),
              module.UdResetValue(start, count))
ZEL_OPERATION(DaqCtModule, KvxUpDownCountRead, (void* handle, uint32_t start, uint32_t count,
              uint32_t* values),
              module.UdRead(start, count, &required(values)))
ZEL_OPERATION(DaqCtModule, KvxCounterSnapStart, (void* handle, EventId event, uint32_t start, uint32_t count,
              uint32_t** values, uint32_t** status),
              module.CtSnapStart(event, start, count, &required(values), status))
ZEL_OPERATION(DaqCtModule, KvxCounterSnapStop, (void* handle, EventId event), module.CtSnapStop(event))
ZEL_OPERATION(DaqCtModule, KvxCounterCompareSetTable, (void* handle, uint32_t counter, uint32_t count,
              uint32_t* table),
              !count || table ? module.CCmpSetTable(counter, count, table) : ErrorBufferIsNull)
ZEL_OPERATION(DaqCtModule, KvxCounterCompareAppendTable, (void* handle, uint32_t counter, uint32_t count,
              uint32_t* table),
              !count || table ? module.CCmpAppendTable(counter, count, table) : ErrorBufferIsNull)
ZEL_OPERATION(DaqCtModule, KvxCounterCompareSetInterval, (void* handle, uint32_t counter, uint32_t start,
              uint32_t increment, uint32_t count),
              module.CCmpSetInterval(counter, start, increment, count))
ZEL_OPERATION(DaqCtModule, KvxCounterCompareAppendInterval, (void* handle, uint32_t counter, uint32_t start,
              uint32_t increment, uint32_t count),
              module.CCmpAppendInterval(counter, start, increment, count))
ZEL_OPERATION(DaqCtModule, KvxCounterCompareClear, (void* handle, uint32_t counter),
              module.CCmpClear(counter))
