#include "drivers/lumo300/plug_in/counters.h"

#include "drivers/common/device/fold_range.h"
#include "user/platform.h"

namespace lumo {

namespace {

constexpr uint32_t kDisarmedPause = 100'000; // microseconds, for the module to see it

} // namespace

DaqCtImpl::DaqCtImpl(RemoteDevice& device)
    : RemoteModule(device)
    , m_count(m_type.upDownCounters + m_type.absoluteEncoders)
{
}

// A filter's switch and time are one code to the slave, so neither can be written without knowing the other.
ErrorCode DaqCtImpl::copySettings()
{
    for (uint16_t counter = 0; counter < m_count; counter++) {
        bool on = false;
        double time = 0;
        if (ErrorCode result = check(isEncoder() ? getEncoderFilter(m_slave, &time)
                                                 : getCounterFilter(m_slave, counter, &on, &time))) {
            return result;
        }
        m_filterEnabled[counter] = isEncoder() ? time != 0 : on;
        if (m_filterEnabled[counter] || m_filterTime[counter] == 0) {
            m_filterTime[counter] = time;
        }
    }
    return Success;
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
        const bool gotStatus = reading == ERR_SUCCESS || status != 0;
        if (gotStatus) {
            m_status = status;
        } else {
            failure = check(reading);
        }
        if (reading != ERR_SUCCESS) {
            *position = m_errorValue[0];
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
