#include "drivers/lumo300/plug_in/counters.h"

#include "drivers/common/device/fold_range.h"
#include "user/platform.h"

namespace lumo {

namespace {

constexpr uint32_t kDisarmedPause = 100'000; // microseconds, for the module to see it

} // namespace

DaqCtImpl::DaqCtImpl(VeskoDevStruct& device)
    : RemoteModule(device)
    , m_count(m_type.upDownCounters + m_type.absoluteEncoders)
{
    confirmFilters();
}

// Asks the slave until it has told them once. Switch and time are one code to it, so neither can be written
// without knowing the other.
ErrorCode DaqCtImpl::confirmFilters()
{
    if (m_hasFilters) {
        return Success;
    }
    ErrorCode first = Success;
    for (uint16_t counter = 0; counter < m_type.upDownCounters; counter++) {
        keepFirst(first, check(getCounterFilter(m_slave, counter, &m_filterEnabled[counter],
                                                &m_filterTime[counter])));
    }
    if (isEncoder()) {
        first = check(getEncoderFilter(m_slave, &m_filterTime[0]));
        m_filterEnabled[0] = m_filterTime[0] != 0;
    }
    m_hasFilters = first == Success;
    return first;
}

ErrorCode DaqCtImpl::checkStart(uint32_t start, uint32_t count) const
{
    return start >= m_count || count > m_count ? ErrorParamOutOfRange : checkPrivilege();
}

// Serves every counter of the range, and answers the first failure.
template <class Step>
ErrorCode DaqCtImpl::forEach(uint32_t start, uint32_t count, Step step)
{
    if (ErrorCode refusal = checkStart(start, count)) {
        return refusal;
    }
    const std::lock_guard hold(m_device.lock);
    ErrorCode first = Success;
    for (uint32_t i = 0; i < count; i++) {
        keepFirst(first, step(uint16_t((start + i) % m_count)));
    }
    return first;
}

// `readAll` fills in a word for each counter. After a failure the caller's values stay as they are.
template <class Value, class ReadAll>
ErrorCode DaqCtImpl::read(uint32_t start, uint32_t count, Value* values, ReadAll readAll)
{
    if (!values) {
        return ErrorBufferIsNull;
    }
    const ErrorCode folded = foldRange(start, count, m_count);
    if (ZelFailed(folded)) {
        return folded;
    }
    const std::lock_guard hold(m_device.lock);
    Pair<uint32_t> all = {};
    if (ErrorCode result = check(readAll(m_slave, all))) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        values[i] = all[(start + i) % m_count];
    }
    return folded;
}

ErrorCode DaqCtImpl::FmRead(uint32_t start, uint32_t count, double* values)
{
    return read(start, count, values, getFrequencies);
}

// Sets the counters back, and arms their index pulses afresh.
ErrorCode DaqCtImpl::UdStart(uint32_t start, uint32_t count, uint32_t)
{
    return forEach(start, count, [this](uint16_t counter) {
        ErrorCode result = check(resetCounter(m_slave, counter));
        keepFirst(result, check(armIndex(m_slave, counter, false)));
        zelPlatform.pause(kDisarmedPause);
        keepFirst(result, check(armIndex(m_slave, counter, true)));
        return result;
    });
}

ErrorCode DaqCtImpl::UdResetValue(uint32_t start, uint32_t count)
{
    return forEach(start, count, [this](uint16_t counter) { return check(resetCounter(m_slave, counter)); });
}

ErrorCode DaqCtImpl::UdRead(uint32_t start, uint32_t count, uint32_t* values)
{
    return read(start, count, values, getCounts);
}

// Every failure puts out the value that the program has chosen for it. An error of the encoder's link then
// shows in the status; one on the way to the module has no status, and is the answer.
ErrorCode DaqCtImpl::AbsCtRead(uint32_t start, uint32_t count, uint32_t* values)
{
    if (!isEncoder()) {
        return ErrorPropNotSpted;
    }
    ErrorCode failure = Success;
    const ErrorCode result = read(start, count, values, [&](const Slave& slave, uint32_t* position) {
        uint32_t status = 0;
        const Result reading = getPosition(slave, position, &status);
        if (reading != ERR_SUCCESS) {
            *position = m_errorValue[0];
        }
        if (reading == ERR_SUCCESS || status != 0) {
            m_status = status;
        } else {
            failure = check(reading);
        }
        return ERR_SUCCESS;
    });
    return failure ? failure : result;
}

ErrorCode DaqCtImpl::AbsCtStatusRead(uint32_t start, uint32_t count, uint32_t* status)
{
    if (!isEncoder()) {
        return ErrorPropNotSpted;
    }
    return read(start, count, status, [this](const Slave&, uint32_t* last) {
        *last = m_status;
        return ERR_SUCCESS;
    });
}

} // namespace lumo
