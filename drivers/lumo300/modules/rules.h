// What can be done with a module, once for all types. lumo300.h tells what each operation means.
//
// A rule answers `ErrorFuncNotSpted` when the module's row has nothing for it, then tests the channel, then
// the value, and only then sends a request.
#ifndef LUMO_RULES_H
#define LUMO_RULES_H

#include "drivers/lumo300/modules/slave.h"

namespace lumo {

// ---------------------------------------------------------------------------------------------
// Settings that are just a number in the object dictionary

struct Setting {
    uint32_t LumoModule::*channels; // how many have it
    Entry entry;
    uint32_t highest = UINT32_MAX;
};

// clang-format off
//                                              channels                      object            sub-index, bytes read, written; highest
inline constexpr Setting kInputFilterEnabled = {&LumoModule::filteredInputs,  {Entry::OfModule,   4, 1, 2}, 1};
inline constexpr Setting kInputFilterCode    = {&LumoModule::filteredInputs,  {Entry::OfModule,  22, 2, 2}};
inline constexpr Setting kSafeStateEnabled   = {&LumoModule::safeOutputs,     {Entry::OfChannel,  1, 1, 2}, 1};
inline constexpr Setting kSafeStateValue     = {&LumoModule::safeOutputs,     {Entry::OfChannel,  2, 1, 2}, 1};
inline constexpr Setting kRangeCode          = {&LumoModule::analogChannels,  {Entry::OfChannel, 17, 2, 2}};
inline constexpr Setting kBurnOutEnabled     = {&LumoModule::burnOutChannels, {Entry::OfChannel,  1, 1, 1}};
inline constexpr Setting kBurnOutDirection   = {&LumoModule::burnOutChannels, {Entry::OfChannel, 20, 2, 2}, 1};
inline constexpr Setting kCountingMode       = {&LumoModule::upDownCounters,  {Entry::OfChannel,  1, 2, 2}, 1};
inline constexpr Setting kIndexResets        = {&LumoModule::upDownCounters,  {Entry::OfChannel,  2, 2, 2}, 1};
inline constexpr Setting kCounterFilterCode  = {&LumoModule::upDownCounters,  {Entry::OfChannel,  8, 2, 2}};
// clang-format on

inline Result checkChannel(uint32_t channel, uint32_t count)
{
    if (count == 0) {
        return ErrorFuncNotSpted;
    }
    return channel < count ? ERR_SUCCESS : ERR_CHANNEL_INVALID;
}

inline Result getSetting(const Slave& slave, const Setting& setting, uint16_t channel, uint16_t* value)
{
    if (const Result refusal = checkChannel(channel, slave.module.*setting.channels)) {
        return refusal;
    }
    uint32_t field = 0;
    if (const Result result = slave.readEntry(setting.entry, channel, field)) {
        return result;
    }
    *value = uint16_t(field);
    return ERR_SUCCESS;
}

inline Result setSetting(const Slave& slave, const Setting& setting, uint16_t channel, uint16_t value)
{
    if (const Result refusal = checkChannel(channel, slave.module.*setting.channels)) {
        return refusal;
    }
    return value > setting.highest ? ERR_PROPERTY_PARAMETER_INVALID
                                   : slave.writeEntry(setting.entry, channel, value);
}

// ---------------------------------------------------------------------------------------------
// Digital lines

Result getLines(const Slave& slave, uint32_t* high, uint32_t* low); // the inputs, if it has any
Result getOutputs(const Slave& slave, uint32_t* high, uint32_t* low);
Result setOutputs(const Slave& slave, uint32_t high, uint32_t low);
Result setOutput(const Slave& slave, uint16_t channel, int32_t value);
Result getInputFilterTime(const Slave& slave, uint16_t channel, double* time);
Result setInputFilterTime(const Slave& slave, uint16_t channel, double time);
Result getWatchdogTime(const Slave& slave, uint16_t* time);
Result setWatchdogTime(const Slave& slave, uint16_t time);

// ---------------------------------------------------------------------------------------------
// Analog channels

Result getCodes(const Slave& slave, uint16_t* codes);
Result getScaledAndCodes(const Slave& slave, int32_t* scaled, uint16_t* codes);
Result getMeasured(const Slave& slave, float* values);
Result setCode(const Slave& slave, uint16_t channel, uint16_t code);
Result getRange(const Slave& slave, uint16_t channel, uint16_t* range);
Result setRange(const Slave& slave, uint16_t channel, uint16_t range);
Result getSamplingRate(const Slave& slave, uint32_t* rate);
Result setSamplingRate(const Slave& slave, uint32_t rate);
Result getBurntOut(const Slave& slave, uint32_t* mask);
Result getBurnOutEnabled(const Slave& slave, uint16_t channel, int32_t* enabled);
Result setBurnOutEnabled(const Slave& slave, uint16_t channel, int32_t enabled);

// ---------------------------------------------------------------------------------------------
// Up/down counters

// The times of the noise filter's codes from 1 on, also of the absolute encoder. The code 0 is off.
inline constexpr double kFilterTimes[] = {0.0003, 0.0006, 0.0012, 0.0024, 0.0036, 0.0048,
                                          0.0072, 0.0096, 0.0144, 0.0192, 0.0288, 0.0384};
inline constexpr double kShortestFilterTime = LUMO312_CT_FLT_TIME_RANGE_MIN;
inline constexpr double kLongestFilterTime = LUMO312_CT_FLT_TIME_RANGE_MAX;

uint16_t filterCodeOf(double time); // of the step at or below it, at least 1
double filterTimeOf(uint32_t code); // the shortest for a code without a time

Result getCounts(const Slave& slave, uint32_t* counts);
Result getFrequencies(const Slave& slave, uint32_t* frequencies);
Result getPresetsDone(const Slave& slave, uint32_t* done);
Result getPresetDone(const Slave& slave, uint16_t channel, int32_t* done);
Result requestPreset(const Slave& slave, uint16_t channel, int32_t value);
Result resetCounter(const Slave& slave, uint16_t channel); // `ErrorDeviceIoTimeOut` when it gives up
Result armIndex(const Slave& slave, uint16_t channel, uint16_t armed);
Result getCounterFilter(const Slave& slave, uint16_t channel, bool* enabled, double* time);
Result setCounterFilter(const Slave& slave, uint16_t channel, bool enabled, double* time);
Result getEncoderVersion(const Slave& slave, uint8_t* version);

// ---------------------------------------------------------------------------------------------
// The absolute encoder. Only one type has it, and its callers see to that.

// The encoder's C functions never answer `ERR_LENGTH_INVALID`.
inline Result ofAnyLength(Result result)
{
    return result == ERR_LENGTH_INVALID ? ERR_SUCCESS : result;
}

Result getPosition(const Slave& slave, uint32_t* value, uint32_t* status);
Result getLatchedPosition(const Slave& slave, uint32_t* value);
Result getLatchEdge(const Slave& slave, uint32_t* edge);
Result setLatchEdge(const Slave& slave, uint32_t edge);
Result getEncoderFilter(const Slave& slave, double* time);
Result setEncoderFilter(const Slave& slave, double time);
Result getCoding(const Slave& slave, uint32_t* coding);
Result setCoding(const Slave& slave, uint32_t coding);
Result getBaudrate(const Slave& slave, uint32_t* rate);
Result setBaudrate(const Slave& slave, uint32_t rate);
Result getOutSignal(const Slave& slave, uint32_t* signal);
Result setOutSignal(const Slave& slave, uint32_t signal);

// The encoder's two comparators are 0 and 1.
template <uint32_t comparator>
struct Comparator {
    static Result getValue(const Slave& slave, uint32_t* value);
    static Result setValue(const Slave& slave, uint32_t value);
    static Result getEnabled(const Slave& slave, uint32_t* enabled);
    static Result setEnabled(const Slave& slave, uint32_t enabled);
};

} // namespace lumo

#endif
