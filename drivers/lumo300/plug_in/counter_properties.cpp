// The properties of the remote counters.
#include "drivers/lumo300/plug_in/counters.h"

namespace lumo {

namespace {

// A setting of the absolute encoder. It stands in the first of its property's two slots.
struct EncoderSetting {
    PropertyId id;
    Result (*get)(const Slave&, uint32_t*);
    Result (*set)(const Slave&, uint32_t);
    std::initializer_list<uint32_t> accepted = {}; // without a list, any value
};

Result getErrorType(const Slave&, uint32_t* type)
{
    *type = ParticularValue;
    return ERR_SUCCESS;
}

Result keepErrorType(const Slave&, uint32_t)
{
    return ERR_SUCCESS;
}

// clang-format off
constexpr EncoderSetting kEncoderSettings[] = {
    {CFG_AbsCodingTypeOfCounters,              getCoding,    setCoding,     {BinaryCode, GrayCode}},
    {CFG_AbsBaudrateOfCounters,                getBaudrate,  setBaudrate,   {Baudrate2000KHz, Baudrate1500KHz,
                                                                             Baudrate1000KHz, Baudrate500KHz}},
    {CFG_AbsErrorDetectedReturnTypeOfCounters, getErrorType, keepErrorType, {ParticularValue}},
    {CFG_AbsLatchSignalEdgeOfCounters,         getLatchEdge, setLatchEdge,  {RisingEdge, FallingEdge}},
    {CFG_AbsOutSignalsOfCounters,              getOutSignal, setOutSignal,  {PositivePulse, NegativePulse}},
    {CFG_AbsCompareValue0OfCounters,           Comparator<0>::getValue,   Comparator<0>::setValue},
    {CFG_AbsCompareValue1OfCounters,           Comparator<1>::getValue,   Comparator<1>::setValue},
    {CFG_AbsCompare0EnableOfCounters,          Comparator<0>::getEnabled, Comparator<0>::setEnabled},
    {CFG_AbsCompare1EnableOfCounters,          Comparator<1>::getEnabled, Comparator<1>::setEnabled},
    {CFG_AbsLatchedValueofCounters,            getLatchedPosition,        nullptr},
};
// clang-format on

ErrorCode accessSetting(RemoteDevice& device, const EncoderSetting& setting, const PropertyAccess& access)
{
    uint32_t values[kMostCounters] = {};
    if (access.reads()) {
        const ErrorCode result = device.check(setting.get(device.slave, &values[0]));
        return result ? result : access.answer(values);
    }
    if (!setting.set) {
        return ErrorPropNotSpted;
    }
    if (ErrorCode result = access.take(values)) {
        return result;
    }
    if (!std::empty(setting.accepted) && std::ranges::count(setting.accepted, values[0]) == 0) {
        return ErrorPropValueNotSpted;
    }
    return device.check(setting.set(device.slave, values[0]));
}

// The module refuses all but the first two.
uint16_t modeOf(CountingType type)
{
    switch (type) {
    case AbPhaseX4:
        return Mode_Encoder;
    case PulseDirection:
        return Mode_BiDirection;
    case TwoPulse:
        return Mode_TwoPulse;
    default:
        return Mode_UnKnown;
    }
}

} // namespace

ErrorCode DaqCtImpl::accessProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_NoiseFilterOverallBlockTime:
    case CFG_NoiseFilterEnabledChannels:
        return m_count != 0 ? accessFilters(access) : ErrorPropNotSpted;
    case CFG_FmCollectionPeriodOfCounters:
        return access.reads() ? access.answer(Pair<double>{}) : ErrorPropReadOnly;
    case CFG_UdInitialValueOfCounters:
        return access.reads() ? access.answer(Pair<uint32_t>{}) : ErrorPropReadOnly;
    case CFG_UdCountingTypeOfCounters:
        return access.reads() ? readPair(access, kCountingMode, PulseDirection, AbPhaseX4)
                              : writeCountingTypes(access);
    case CFG_UdCountValueResetTimesByIndexs:
        return access.reads() ? readPair(access, kIndexResets, 1, 0) : writeIndexResets(access);
    default:
        return isEncoder() ? accessEncoder(access) : accessStored(access);
    }
}

ErrorCode DaqCtImpl::accessEncoder(const PropertyAccess& access)
{
    if (access.id == CFG_AbsErrorReturnValueOfCounters) {
        return access.reads() ? access.answer(m_errorValue) : access.take(m_errorValue);
    }
    const auto* const setting = std::ranges::find(kEncoderSettings, access.id, &EncoderSetting::id);
    return setting == std::end(kEncoderSettings) ? accessStored(access)
                                                 : accessSetting(m_device, *setting, access);
}

// ---------------------------------------------------------------------------------------------
// Noise filters

ErrorCode DaqCtImpl::accessFilters(const PropertyAccess& access)
{
    const bool switches = access.id == CFG_NoiseFilterEnabledChannels;
    ErrorCode result = copySettings();
    if (access.reads()) {
        keepFirst(result, switches ? access.answer(m_filterEnabled) : access.answer(m_filterTime));
        return result;
    }
    if (result != Success) {
        return result;
    }
    return switches ? writeFiltersEnabled(access) : writeFilterTimes(access);
}

ErrorCode DaqCtImpl::writeFiltersEnabled(const PropertyAccess& access)
{
    Pair<uint8_t> flags;
    ErrorCode result = access.take(flags, m_count);
    for (uint16_t counter = 0; counter < m_count && !ZelFailed(result); counter++) {
        const double time = std::max(m_filterTime[counter], kShortestFilterTime);
        result = sendFilter(counter, flags[counter] != 0, time);
    }
    return result;
}

// A time for each counter, or one for both, which is all that a control can write. A time that was limited is
// told of for the last counter only.
ErrorCode DaqCtImpl::writeFilterTimes(const PropertyAccess& access)
{
    Pair<double> times;
    if (access.take(times) != Success) {
        if (ErrorCode result = access.take(times[0])) {
            return result;
        }
        times[1] = times[0];
    }
    ErrorCode result = Success;
    for (uint16_t counter = 0; counter < m_count && !ZelFailed(result); counter++) {
        // The encoder has no switch: any time but 0 turns its filter on.
        const bool on = isEncoder() ? times[counter] != 0 : m_filterEnabled[counter];
        result = sendFilter(counter, on, times[counter]);
    }
    return result;
}

ErrorCode DaqCtImpl::sendFilter(uint16_t counter, bool on, double time)
{
    double taken = time;
    const ErrorCode result = check(isEncoder() ? setEncoderFilter(m_slave, on ? time : 0)
                                               : setCounterFilter(m_slave, counter, on, &taken));
    if (ZelFailed(result)) {
        return result;
    }
    m_filterEnabled[counter] = on;
    m_filterTime[counter] = taken;
    return taken == time ? result : WarningPropValueOutOfRange;
}

// ---------------------------------------------------------------------------------------------
// Settings of the up/down counters

// A setting that is 1, or something else, in the words of the property.
ErrorCode DaqCtImpl::readPair(const PropertyAccess& access, const Setting& setting, uint32_t ofOne,
                              uint32_t ofOthers)
{
    Pair<uint32_t> values;
    for (uint16_t counter = 0; counter < kMostCounters; counter++) {
        uint16_t value = 0;
        if (ErrorCode result = check(getSetting(m_slave, setting, counter, &value))) {
            return result;
        }
        values[counter] = value == 1 ? ofOne : ofOthers;
    }
    return access.answer(values);
}

ErrorCode DaqCtImpl::writeCountingTypes(const PropertyAccess& access)
{
    Pair<CountingType> types;
    ErrorCode result = access.take(types);
    for (uint16_t counter = 0; counter < kMostCounters && result == Success; counter++) {
        result = check(setSetting(m_slave, kCountingMode, counter, modeOf(types[counter])));
    }
    return result;
}

ErrorCode DaqCtImpl::writeIndexResets(const PropertyAccess& access)
{
    Pair<uint32_t> times = {};
    ErrorCode result = access.take(times, m_count);
    for (uint16_t counter = 0; counter < kMostCounters && result == Success; counter++) {
        result = times[counter] > 1
                     ? ErrorPropValueOutOfRange
                     : check(setSetting(m_slave, kIndexResets, counter, uint16_t(times[counter])));
    }
    return result;
}

} // namespace lumo
