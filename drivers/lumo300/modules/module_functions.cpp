// The C functions for inputs, outputs and settings. Each is one of the rules, applied to the type of module
// in its name or to that of the product id that it is given. An operation has one row here for all its
// functions.
#include <type_traits>

#include "drivers/lumo300/modules/rules.h"

using namespace lumo;

namespace {

template <class Argument>
bool isNull(const Argument& argument)
{
    if constexpr (std::is_pointer_v<Argument>) {
        return argument == nullptr;
    }
    return false;
}

template <class Rule, class... Arguments>
Result run(Rule rule, const Slave& slave, const Arguments&... arguments)
{
    return (isNull(arguments) || ...) ? ERR_FUNC_PARAMETER_INVALID : rule(slave, arguments...);
}

// The filter functions of the up/down counters also take the product id of the absolute encoder.
Slave withCounterFilter(void* handle, uint32_t slave, uint32_t product)
{
    const LumoModule& module = moduleOf(product);
    return {handle, slave, module.absoluteEncoders != 0 ? kLumo312 : module};
}

} // namespace

// clang-format off

// ---------------------------------------------------------------------------------------------
// The two forms of a function. A row holds: the name behind "LUMO<type>_", the name behind "ECAT_", the rule,
// the parameters after those that name the slave, and the rule's arguments.

#define LIST(...) __VA_ARGS__

#define BY_TYPE(type, name, nameByProduct, rule, parameters, arguments) \
    extern "C" int32_t LUMO##type##_##name(void* handle, uint32_t slave, LIST parameters) \
    { \
        return run(rule, {handle, slave, kLumo##type}, LIST arguments); \
    }

#define BY_PRODUCT(type, name, nameByProduct, rule, parameters, arguments) \
    extern "C" int32_t ECAT_##nameByProduct(void* handle, uint32_t slave, uint32_t product, LIST parameters) \
    { \
        return run(rule, Slave::ofProduct(handle, slave, product), LIST arguments); \
    }

#define READ_SETTING(form, type, name, nameByProduct, setting) \
    form(type, name, nameByProduct, getSetting, (uint16_t channel, uint16_t* value), (setting, channel, value))
#define WRITE_SETTING(form, type, name, nameByProduct, setting) \
    form(type, name, nameByProduct, setSetting, (uint16_t channel, uint16_t value), (setting, channel, value))

// ---------------------------------------------------------------------------------------------
// The operations, grouped as modules have them

#define LINES(form, type) \
    form(type, DIO_GetValues, DIO_GetValues, getLines, (uint32_t* high, uint32_t* low), (high, low))

#define OUTPUTS(form, type) \
    form(type, DO_SetValues, DO_SetValues, setOutputs, (uint32_t high, uint32_t low), (high, low)) \
    form(type, DO_SetValue,  DO_SetValue,  setOutput,  (uint16_t channel, int32_t value), (channel, value))

#define READ_BACK(form, type) \
    form(type, DO_GetValues, DO_GetValues, getOutputs, (uint32_t* high, uint32_t* low), (high, low))

#define INPUT_FILTER(form, type) \
    READ_SETTING(form,  type, DI_GetFilterEnabled, DI_GetFilterEnabled, kInputFilterEnabled) \
    WRITE_SETTING(form, type, DI_SetFilterEnabled, DI_SetFilterEnabled, kInputFilterEnabled) \
    form(type, DI_GetFilterTimeValue, DI_GetFilterValue, getInputFilterTime, (uint16_t channel, double* time), (channel, time)) \
    form(type, DI_SetFilterTimeValue, DI_SetFilterValue, setInputFilterTime, (uint16_t channel, double time), (channel, time))

#define SAFE_STATE(form, type) \
    READ_SETTING(form,  type, DO_GetEnSafeState,    DO_GetSafeEnabled, kSafeStateEnabled) \
    WRITE_SETTING(form, type, DO_SetEnSafeState,    DO_SetSafeEnabled, kSafeStateEnabled) \
    READ_SETTING(form,  type, DO_GetSafeStateValue, DO_GetSafeValue,   kSafeStateValue) \
    WRITE_SETTING(form, type, DO_SetSafeStateValue, DO_SetSafeValue,   kSafeStateValue)

#define WATCHDOG(form, type) \
    form(type, DOAO_GetReflectTimeInterval, DOAO_GetReflectTimeInterval, getWatchdogTime, (uint16_t* time), (time)) \
    form(type, DOAO_SetReflectTimeInterval, DOAO_SetReflectTimeInterval, setWatchdogTime, (uint16_t time), (time))

#define CODES(form, type) \
    form(type, AIO_GetValues, AIO_GetValues, getCodes, (uint16_t* codes), (codes)) \
    form(type, AIO_GetRange,  AIO_GetRange,  getRange, (uint16_t channel, uint16_t* range), (channel, range)) \
    form(type, AIO_SetRange,  AIO_SetRange,  setRange, (uint16_t channel, uint16_t range), (channel, range))

#define SCALED(form, type) \
    form(type, AIO_GetScaleAndRawValues, AIO_GetScaleAndRawValues, getScaledAndCodes, (int32_t* scaled, uint16_t* codes), (scaled, codes))

#define MEASURED(form, type) \
    form(type, AIO_GetScaleValues, AIO_GetScaleValues, getMeasured, (float* values), (values))

#define ANALOG_OUTPUTS(form, type) \
    form(type, AO_SetValue, AO_SetValue, setCode, (uint16_t channel, uint16_t code), (channel, code))

#define RATE(form, type) \
    form(type, AIO_GetSamplingRate, AI_GetSamplingRate, getSamplingRate, (uint32_t* rate), (rate)) \
    form(type, AIO_SetSamplingRate, AI_SetSamplingRate, setSamplingRate, (uint32_t rate), (rate))

#define BURN_OUT(form, type) \
    form(type, AIO_GetBurnOutStatus,    AI_GetBurnOutStatus,    getBurntOut,       (uint32_t* mask), (mask)) \
    form(type, AIO_GetBurnoutFunEnable, AI_GetBurnoutFunEnable, getBurnOutEnabled, (uint16_t channel, int32_t* on), (channel, on)) \
    form(type, AIO_SetBurnoutFunEnable, AI_SetBurnoutFunEnable, setBurnOutEnabled, (uint16_t channel, int32_t on), (channel, on)) \
    READ_SETTING(form,  type, AIO_GetBurnoutValue, AI_GetBurnoutValue, kBurnOutDirection) \
    WRITE_SETTING(form, type, AIO_SetBurnoutValue, AI_SetBurnoutValue, kBurnOutDirection)

#define COUNTERS(form, type) \
    form(type, CTR_GetValues,           CTR_GetCounterValues,    getCounts,         (uint32_t* counts), (counts)) \
    form(type, CTR_GetFreqs,            CTR_GetFrequencyValues,  getFrequencies,    (uint32_t* values), (values)) \
    form(type, CTR_GetAllCounterStatus, CTR_GetAllCounterStatus, getPresetsDone,    (uint32_t* done), (done)) \
    form(type, CTR_SetCounterStatus,    CTR_SetCounterStatus,    requestPreset,     (uint16_t channel, int32_t on), (channel, on)) \
    form(type, CTR_SetZLatchStatus,     CTR_SetZLatchStatus,     armIndex,          (uint16_t channel, uint16_t on), (channel, on)) \
    form(type, CTR_GetEncoderFirmware,  GetEncoderFirmware,      getEncoderVersion, (uint8_t* version), (version)) \
    READ_SETTING(form,  type, CTR_GetMode,        CTR_GetMode,               kCountingMode) \
    WRITE_SETTING(form, type, CTR_SetMode,        CTR_SetMode,               kCountingMode) \
    READ_SETTING(form,  type, CTR_GetZLatchReset, CTR_GetZLatchResetEnabled, kIndexResets) \
    WRITE_SETTING(form, type, CTR_SetZLatchReset, CTR_SetZLatchResetEnabled, kIndexResets)

// ---------------------------------------------------------------------------------------------
// The functions

LINES(BY_PRODUCT,) OUTPUTS(BY_PRODUCT,) READ_BACK(BY_PRODUCT,) INPUT_FILTER(BY_PRODUCT,) SAFE_STATE(BY_PRODUCT,)
WATCHDOG(BY_PRODUCT,) CODES(BY_PRODUCT,) SCALED(BY_PRODUCT,) MEASURED(BY_PRODUCT,) ANALOG_OUTPUTS(BY_PRODUCT,)
RATE(BY_PRODUCT,) BURN_OUT(BY_PRODUCT,) COUNTERS(BY_PRODUCT,)

LINES(BY_TYPE, 362V1)
LINES(BY_TYPE, 362)
LINES(BY_TYPE, 369)
LINES(BY_TYPE, 373V1) OUTPUTS(BY_TYPE, 373V1)
LINES(BY_TYPE, 373)   OUTPUTS(BY_TYPE, 373)
LINES(BY_TYPE, 385)   OUTPUTS(BY_TYPE, 385)
LINES(BY_TYPE, 391)   OUTPUTS(BY_TYPE, 391) READ_BACK(BY_TYPE, 391) INPUT_FILTER(BY_TYPE, 391) SAFE_STATE(BY_TYPE, 391)
CODES(BY_TYPE, 322)   RATE(BY_TYPE, 322)    BURN_OUT(BY_TYPE, 322)  SCALED(BY_TYPE, 322)
CODES(BY_TYPE, 334)   RATE(BY_TYPE, 334)
CODES(BY_TYPE, 334C)  RATE(BY_TYPE, 334C)   BURN_OUT(BY_TYPE, 334C)
CODES(BY_TYPE, 334V)  RATE(BY_TYPE, 334V)
CODES(BY_TYPE, 334H)
CODES(BY_TYPE, 341)   RATE(BY_TYPE, 341)    BURN_OUT(BY_TYPE, 341)  SCALED(BY_TYPE, 341)
CODES(BY_TYPE, 356)   ANALOG_OUTPUTS(BY_TYPE, 356)
MEASURED(BY_TYPE, 308)
MEASURED(BY_TYPE, 317) LINES(BY_TYPE, 317)
COUNTERS(BY_TYPE, 312)

constexpr LumoModule kLumo3KIO = kNoModule.with(kWatchdogTime); // every slave controller has the register
WATCHDOG(BY_TYPE, 3KIO)

BY_PRODUCT(, , CTR_GetCounterStatus, getPresetDone, (uint16_t channel, int32_t* done), (channel, done))
BY_TYPE(312, CTR_GetNosFilterSetting, , getCounterFilter, (uint16_t channel, bool* on, double* time), (channel, on, time))
BY_TYPE(312, CTR_SetNosFilterSetting, , setCounterFilter, (uint16_t channel, uint8_t on, double* time), (channel, on, time))
BY_TYPE(327, CTR_GetValues, , getPosition, (uint32_t* value, uint32_t* status), (value, status))

#define ENCODER(name, rule, Value) \
    extern "C" int32_t LUMO327_CTR_##name(void* handle, uint32_t slave, uint32_t, uint16_t channel, Value value) \
    { \
        return channel == 0 ? ofAnyLength(run(rule, {handle, slave, kLumo327}, value)) : ErrorFuncNotSpted; \
    }

ENCODER(GetAbsLatchValue,      getLatchedPosition,        uint32_t*)
ENCODER(GetAbsLatchSignalEdge, getLatchEdge,              uint32_t*)
ENCODER(SetAbsLatchSignalEdge, setLatchEdge,              uint32_t)
ENCODER(GetAbsNoiseFilter,     getEncoderFilter,          double*)
ENCODER(SetAbsNoiseFilter,     setEncoderFilter,          double)
ENCODER(GetAbsCodingType,      getCoding,                 uint32_t*)
ENCODER(SetAbsCodingType,      setCoding,                 uint32_t)
ENCODER(GetAbsBaudrate,        getBaudrate,               uint32_t*)
ENCODER(SetAbsBaudrate,        setBaudrate,               uint32_t)
ENCODER(GetAbsOutSignal,       getOutSignal,              uint32_t*)
ENCODER(SetAbsOutSignal,       setOutSignal,              uint32_t)
ENCODER(GetAbsCompareValue0,   Comparator<0>::getValue,   uint32_t*)
ENCODER(SetAbsCompareValue0,   Comparator<0>::setValue,   uint32_t)
ENCODER(GetAbsCompareValue1,   Comparator<1>::getValue,   uint32_t*)
ENCODER(SetAbsCompareValue1,   Comparator<1>::setValue,   uint32_t)
ENCODER(GetAbsCompareEnable0,  Comparator<0>::getEnabled, uint32_t*)
ENCODER(SetAbsCompareEnable0,  Comparator<0>::setEnabled, uint32_t)
ENCODER(GetAbsCompareEnable1,  Comparator<1>::getEnabled, uint32_t*)
ENCODER(SetAbsCompareEnable1,  Comparator<1>::setEnabled, uint32_t)

// clang-format on

int32_t ECAT_CTR_GetFilterSetting(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  bool* enabled, double* time)
{
    return run(getCounterFilter, withCounterFilter(handle, slave, product), channel, enabled, time);
}

int32_t ECAT_CTR_SetFilterSetting(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  bool enabled, double* time)
{
    return run(setCounterFilter, withCounterFilter(handle, slave, product), channel, enabled, time);
}

// Callers of this function rely on 0 for a module that never got ready.
int32_t ECAT_CTR_ResetCounter(void* handle, uint32_t slave, uint32_t product, uint16_t channel)
{
    const Result result = resetCounter(Slave::ofProduct(handle, slave, product), channel);
    return result == ErrorDeviceIoTimeOut ? ERR_SUCCESS : result;
}
