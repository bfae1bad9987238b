// The functions that open and close devices, and those that are one operation of a device or module each.
#include "kvx_functions.h"
#include "xdev/base_addresses.h"
#include "xdev/legacy/orvello3_adaptor.h"
#include "xdev/xdev_handles.h"
#include "xdev/xdev_manager.h"

ErrorCode KvxDeviceOpen(int32_t deviceNumber, AccessMode mode, void** device)
{
    if (!device) {
        return ErrorBufferIsNull;
    }
    DaqDevModule* opened = nullptr;
    const ErrorCode result = XDevManager::OpenDevice(deviceNumber, mode, opened);
    if (opened && mode == ModeWriteWithReset) {
        opened->Reset(1); // it may have been open before
    }
    *device = opened;
    return result;
}

ErrorCode KvxDeviceClose(void* device)
{
    return XDevManager::CloseDevice(device);
}

// ---------------------------------------------------------------------------------------------
// Operations

// Rows: name and arguments; when a buffer that the operation needs is missing; and the operation of the
// `module` behind the handle.
#define ZEL_OPERATION(Module, name, arguments, isMissing, ...)                                               \
    ErrorCode name arguments                                                                                 \
    {                                                                                                        \
        [[maybe_unused]] auto* const module = XDevHandles::Find<Module>(handle);                             \
        return !module ? ErrorHandleNotValid : (isMissing) ? ErrorBufferIsNull : __VA_ARGS__;                \
    }
#define ZEL_DEVICE(name, arguments, isMissing, ...)                                                          \
    ZEL_OPERATION(DaqDevModule, name, arguments, isMissing, __VA_ARGS__)
#define ZEL_AI(name, arguments, isMissing, ...)                                                              \
    ZEL_OPERATION(DaqAiModule, name, arguments, isMissing, __VA_ARGS__)
#define ZEL_AO(name, arguments, isMissing, ...)                                                              \
    ZEL_OPERATION(DaqAoModule, name, arguments, isMissing, __VA_ARGS__)
#define ZEL_DIO(name, arguments, isMissing, ...)                                                             \
    ZEL_OPERATION(DaqDioModule, name, arguments, isMissing, __VA_ARGS__)
#define ZEL_CNTR(name, arguments, isMissing, ...)                                                            \
    ZEL_OPERATION(DaqCtModule, name, arguments, isMissing, __VA_ARGS__)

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

// Only inputs behind an older plug-in scale data that they are given.
ErrorCode scaleData(DaqAiModule& module, void* raw, double* scaled, uint32_t count, uint32_t* channel)
{
    return module.getIntfType() == kOlderInterface
               ? OV3AiScaleData(module, raw, scaled, count, channel)
               : module.BfdAiGetData(count, nullptr, scaled, nullptr, nullptr, nullptr);
}

} // namespace

// clang-format off

ZEL_DEVICE(KvxDeviceGetModuleHandle, (void* handle, ModuleType type, uint32_t index, void** found), !found,
           getModule(*module, type, index, *found))
ZEL_DEVICE(KvxDeviceRefreshProperties, (void* handle), false, module->Refresh())
ZEL_DEVICE(KvxDeviceReset, (void* handle, uint32_t state), false, module->Reset(state))
ZEL_DEVICE(KvxDeviceShowConfigDialogBox, (void* handle, ...), false, ErrorFuncNotSpted)
ZEL_DEVICE(KvxDevicePrivateRegionRead, (void* handle, uint32_t signature, uint32_t length, uint8_t* data),
           false, module->ReadPrivRgn(signature, length, data))
ZEL_DEVICE(KvxDevicePrivateRegionWrite, (void* handle, uint32_t signature, uint32_t length, uint8_t* data),
           false, module->WritePrivRgn(signature, length, data))
ZEL_DEVICE(KvxDeviceReadPorts, (void* handle, uint32_t address, uint32_t length, void* data), !data,
           accessPorts(*module, &DaqDevModule::ReadRegister, address, length, data))
ZEL_DEVICE(KvxDeviceWritePorts, (void* handle, uint32_t address, uint32_t length, void* data), !data,
           accessPorts(*module, &DaqDevModule::WriteRegister, address, length, data))

ZEL_AI(KvxAiReadSamples, (void* handle, uint32_t start, uint32_t count, void* raw, double* scaled),
       !raw && !scaled, module->ReadSamples(start, count, raw, scaled))
ZEL_AI(KvxBufferedAiPrepare, (void* handle, uint32_t count, void** buffer), !buffer,
       module->BfdAiPrepare(count, *buffer = nullptr))
ZEL_AI(KvxBufferedAiRunOnce, (void* handle, uint32_t asynchronous), false,
       OV3AiRunOnce(*module, asynchronous != 0))
ZEL_AI(KvxBufferedAiRun, (void* handle), false, module->BfdAiStart())
ZEL_AI(KvxBufferedAiStop, (void* handle), false, module->BfdAiStop())
ZEL_AI(KvxBufferedAiRelease, (void* handle), false, module->BfdAiRelease())
ZEL_AI(KvxBufferedAiScaleData, (void* handle, void* raw, double* scaled, uint32_t count, uint32_t* channel),
       !scaled || !raw, scaleData(*module, raw, scaled, count, channel))
ZEL_AI(KvxAiGetScaleTable, (void* handle, uint32_t, uint32_t* size, MapFuncPiece*), !size, ErrorFuncNotSpted)
ZEL_AI(KvxAiSetScaleTable, (void* handle, uint32_t, uint32_t, MapFuncPiece*), false, ErrorFuncNotSpted)
ZEL_AI(KvxAiGenerateNewValueRange, (void* handle, uint32_t, uint32_t, MapFuncPiece*, uint32_t* valueRange),
       !valueRange, ErrorFuncNotSpted)
ZEL_AI(KvxAiGetCjcScaleTable, (void* handle, uint32_t* size, MapFuncPiece*), !size, ErrorFuncNotSpted)
ZEL_AI(KvxAiSetCjcScaleTable, (void* handle, uint32_t, MapFuncPiece*), false, ErrorFuncNotSpted)

ZEL_AO(KvxAoWriteSamples, (void* handle, uint32_t start, uint32_t count, void* raw, double* scaled),
       !raw && !scaled, module->WriteSamples(start, count, raw, scaled))
ZEL_AO(KvxBufferedAoPrepare, (void* handle, uint32_t count, void** buffer), !buffer,
       module->BfdAoPrepare(count, *buffer = nullptr))
ZEL_AO(KvxBufferedAoRunOnce, (void* handle, uint32_t asynchronous), false,
       module->BfdAoRunOnce(asynchronous != 0))
ZEL_AO(KvxBufferedAoRun, (void* handle), false, module->BfdAoRun())
ZEL_AO(KvxBufferedAoStop, (void* handle, uint32_t action), false, module->BfdAoStop(action))
ZEL_AO(KvxBufferedAoRelease, (void* handle), false, module->BfdAoRelease())
ZEL_AO(KvxBufferedAoScaleData, (void* handle, double* scaled, void* raw, uint32_t count, uint32_t* channel),
       !scaled || !raw, module->BfdAoScaleData(scaled, raw, count, channel))
ZEL_AO(KvxAoGetScaleTable, (void* handle, uint32_t, uint32_t* size, MapFuncPiece*), !size, ErrorFuncNotSpted)
ZEL_AO(KvxAoSetScaleTable, (void* handle, uint32_t, uint32_t, MapFuncPiece*), false, ErrorFuncNotSpted)
ZEL_AO(KvxAoGenerateNewValueRange, (void* handle, uint32_t, uint32_t, MapFuncPiece*, uint32_t* valueRange),
       !valueRange, ErrorFuncNotSpted)

ZEL_DIO(KvxDiReadPorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data), !data,
        module->DiReadPort(start, count, data))
ZEL_DIO(KvxDoWritePorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data), !data,
        module->DoWritePort(start, count, data))
ZEL_DIO(KvxDoReadBackPorts, (void* handle, uint32_t start, uint32_t count, uint8_t* data), !data,
        module->DoReadPort(start, count, data))
ZEL_DIO(KvxDiReadBit, (void* handle, uint32_t port, uint32_t bit, uint8_t* value), !value,
        module->DiReadBit(port, bit, *value))
ZEL_DIO(KvxDoWriteBit, (void* handle, uint32_t port, uint32_t bit, uint8_t value), false,
        module->DoWriteBit(port, bit, value))
ZEL_DIO(KvxDoReadBackBit, (void* handle, uint32_t port, uint32_t bit, uint8_t* value), !value,
        module->DoReadBit(port, bit, *value))
ZEL_DIO(KvxDiSnapStart, (void* handle, EventId event, uint32_t start, uint32_t count, uint8_t** snapshot),
        false, module->DiSnapStart(event, start, count, snapshot))
ZEL_DIO(KvxDiSnapStop, (void* handle, EventId event), false, module->DiSnapStop(event))
ZEL_DIO(KvxDoReflectWdtLockStart, (void* handle), false, module->WdtExec(DaqDioModule::WdtStart))
ZEL_DIO(KvxDoReflectWdtFeed, (void* handle), false, module->WdtExec(DaqDioModule::WdtFeed))
ZEL_DIO(KvxDoReflectWdtLockStop, (void* handle), false, module->WdtExec(DaqDioModule::WdtStop))
ZEL_DIO(KvxBufferedDiPrepare, (void* handle, uint32_t, void** buffer), !buffer, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDiRunOnce, (void* handle, uint32_t), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDiRun, (void* handle), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDiStop, (void* handle), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDiRelease, (void* handle), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDoPrepare, (void* handle, uint32_t, void** buffer), !buffer, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDoRunOnce, (void* handle, uint32_t), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDoRun, (void* handle), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDoStop, (void* handle, uint32_t), false, ErrorFuncNotSpted)
ZEL_DIO(KvxBufferedDoRelease, (void* handle), false, ErrorFuncNotSpted)

ZEL_CNTR(KvxCounterReset, (void* handle, uint32_t start, uint32_t count), false,
         module->CtReset(start, count))
ZEL_CNTR(KvxCounterStart, (void* handle, uint32_t start, uint32_t count), false,
         module->CtStart(start, count))
ZEL_CNTR(KvxCounterRead, (void* handle, uint32_t start, uint32_t count, uint32_t* values, uint32_t* status),
         !values && !status, module->CtRead(start, count, values, status))
ZEL_CNTR(KvxEventCountStart, (void* handle, uint32_t start, uint32_t count), false,
         module->EcStart(start, count))
ZEL_CNTR(KvxEventCountRead, (void* handle, uint32_t start, uint32_t count, uint32_t* values), !values,
         module->EcRead(start, count, values))
ZEL_CNTR(KvxOneShotStart, (void* handle, uint32_t start, uint32_t count), false,
         module->OsStart(start, count))
ZEL_CNTR(KvxTimerPulseStart, (void* handle, uint32_t start, uint32_t count), false,
         module->TmrStart(start, count))
ZEL_CNTR(KvxFrequencyMeasureStart, (void* handle, uint32_t start, uint32_t count), false,
         module->FmStart(start, count))
ZEL_CNTR(KvxFrequencyMeasureRead, (void* handle, uint32_t start, uint32_t count, double* values), !values,
         module->FmRead(start, count, values))
ZEL_CNTR(KvxPwmInStart, (void* handle, uint32_t start, uint32_t count), false, module->PiStart(start, count))
ZEL_CNTR(KvxPwmInRead, (void* handle, uint32_t start, uint32_t count, double* high, double* low),
         !high || !low, module->PiRead(start, count, high, low))
ZEL_CNTR(KvxPwmOutStart, (void* handle, uint32_t start, uint32_t count), false, module->PoStart(start, count))
ZEL_CNTR(KvxUpDownCountStart, (void* handle, uint32_t start, uint32_t count, uint32_t mode), false,
         module->UdStart(start, count, mode))
ZEL_CNTR(KvxUpDownCountValueReset, (void* handle, uint32_t start, uint32_t count), false,
         module->UdResetValue(start, count))
ZEL_CNTR(KvxUpDownCountRead, (void* handle, uint32_t start, uint32_t count, uint32_t* values), !values,
         module->UdRead(start, count, values))
ZEL_CNTR(KvxCounterSnapStart, (void* handle, EventId event, uint32_t start, uint32_t count, uint32_t** values,
         uint32_t** status),
         false, module->CtSnapStart(event, start, count, values, status))
ZEL_CNTR(KvxCounterSnapStop, (void* handle, EventId event), false, module->CtSnapStop(event))
ZEL_CNTR(KvxCounterCompareSetTable, (void* handle, uint32_t counter, uint32_t count, uint32_t* table),
         count && !table, module->CCmpSetTable(counter, count, table))
ZEL_CNTR(KvxCounterCompareAppendTable, (void* handle, uint32_t counter, uint32_t count, uint32_t* table),
         count && !table, module->CCmpAppendTable(counter, count, table))
ZEL_CNTR(KvxCounterCompareSetInterval, (void* handle, uint32_t counter, uint32_t start, uint32_t increment,
         uint32_t count),
         false, module->CCmpSetInterval(counter, start, increment, count))
ZEL_CNTR(KvxCounterCompareAppendInterval, (void* handle, uint32_t counter, uint32_t start,
         uint32_t increment, uint32_t count),
         false, module->CCmpAppendInterval(counter, start, increment, count))
ZEL_CNTR(KvxCounterCompareClear, (void* handle, uint32_t counter), false, module->CCmpClear(counter))
