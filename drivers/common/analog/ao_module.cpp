// Analog outputs: from values to samples, and from samples to the converters.
#include "drivers/common/analog/ao_module.h"

#include <algorithm>

#include "drivers/common/analog/output_codes.h"
#include "linux/ioctls.h"

AoModule::AoModule(DeviceModule& device, const AoSpec& spec)
    : FunctionModule(device)
    , m_spec(spec)
{
}

ErrorCode AoModule::WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    if (isRunning()) {
        return ErrorFuncBusy;
    }
    if (start >= m_spec.channels || count > m_spec.channels) {
        return ErrorParamOutOfRange;
    }
    const Scan scan = {start, count};
    followRanges(scan);
    uint32_t samples[kMaxOutputs] = {};
    if (raw) {
        for (uint32_t i = 0; i < count; i++) {
            memcpy(&samples[i], static_cast<const uint8_t*>(raw) + i * m_spec.sampleSize, m_spec.sampleSize);
        }
    } else if (!areNumbers(scaled, count)) {
        return ErrorParamOutOfRange;
    } else if (ErrorCode result = scale(scaled, samples, count, scan, 0)) {
        return result;
    }
    if (ErrorCode result = write(scan, samples)) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        m_written[(start + i) % m_spec.channels] = samples[i];
    }
    return Success;
}

// Outputs whose samples are forgotten don't go to rest for a range that they had before.
void AoModule::forgetSamples(Scan scan)
{
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t channel = (scan.start + i) % m_spec.channels;
        m_written[channel].reset();
        m_awaitRest &= ~(1u << channel);
    }
}

uint32_t AoModule::programsSample(uint32_t channel) const
{
    return m_written[channel].value_or(sampleAtRest(channel));
}

ErrorCode AoModule::resendSamples(uint32_t start, uint32_t count)
{
    uint32_t samples[kMaxOutputs];
    for (uint32_t i = 0; i < count; i++) {
        samples[i] = programsSample(start + i);
    }
    // Once more after an accident: no program could ask for it again.
    const ErrorCode result = write({start, count}, samples);
    return result == ErrorDeviceIoTimeOut ? write({start, count}, samples) : result;
}

// A calibration may have put an output into another range.
ErrorCode AoModule::write(Scan scan, const uint32_t* samples)
{
    uint32_t written = 0;
    for (uint32_t i = 0; i < scan.count; i++) {
        written |= 1u << (scan.start + i) % m_spec.channels;
    }
    if ((m_kernel.claim().barred().outputs & written) != 0) {
        return ErrorFuncBusy;
    }
    const ErrorCode result = put(scan, samples);
    if (result == Success) {
        m_awaitRest &= ~written;
    }
    return result;
}

ErrorCode AoModule::put(Scan scan, const uint32_t* samples)
{
    const OutputRegisters& registers = m_spec.registers;
    if (registers.first == 0) {
        return sendSamples(scan, samples);
    }
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t offset = registers.first + (scan.start + i) % m_spec.channels * registers.step;
        if (registers.upperHalf) {
            m_registers.write(offset, uint16_t(samples[i] >> 16));
        } else {
            m_registers.write(offset, samples[i] & ~registers.unusedBits);
        }
    }
    return Success;
}

ErrorCode AoModule::sendSamples(Scan scan, const uint32_t* samples) const
{
    struct {
        Scan scan;
        uint8_t samples[kMaxOutputs * sizeof(uint32_t)];
    } request = {scan, {}};
    for (uint32_t i = 0; i < scan.count; i++) {
        memcpy(request.samples + i * m_spec.sampleSize, &samples[i], m_spec.sampleSize);
    }
    return m_kernel.send(IOCTL_AO_WRITE_CH, &request);
}

ErrorCode AoModule::scale(const double* values, uint32_t* samples, uint32_t count, Scan scan,
                          uint32_t position) const
{
    // The maps in the order of the first values
    const uint32_t used = std::min(count, scan.count);
    const ScaleMap* maps[kMaxOutputs];
    for (uint32_t i = 0; i < used; i++) {
        maps[i] = &m_maps[(scan.start + (position + i) % scan.count) % m_spec.channels];
        if (maps[i]->pieceCount() == 0) {
            return ErrorFuncNotInited;
        }
    }
    scaleToCodes({maps, used}, values, samples, count, m_spec.highestCode, m_spec.codeShift);
    return Success;
}
