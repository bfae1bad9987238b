#include "drivers/common/digital/buffered_dio_module.h"

#include "drivers/common/device/first_failure.h"

BufferedDioModule::BufferedDioModule(DeviceModule& device, const DioSpec& spec,
                                     const BufferedDoSpec& outputSpec, const BufferedInputSpec& inputSpec)
    : BufferedDoModule(device, spec, outputSpec)
    , InputModule(inputSpec)
    , m_input(m_kernel, inputSpec, *this)
{
}

void BufferedDioModule::reload()
{
    m_input.reload();
    BufferedDoModule::reload();
}

ErrorCode BufferedDioModule::reset()
{
    return firstFailure({m_input.release(), BufferedDoModule::reset()});
}

ErrorCode BufferedDioModule::BfdDiPrepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    if (m_kernel.writable() && !inputRuns() && scannedPorts(m_input.settings()) == 0) {
        buffer = nullptr;
        m_input.release();
        return ErrorPropValueOutOfRange;
    }
    return m_input.prepare(count, buffer);
}

ErrorCode BufferedDioModule::chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples)
{
    const InputSettingsLayout& at = m_bufferedSpec.settings;
    RingDemand asWritten = ringDemand(m_input.settings(), at.rate, at.sectionLength, at.sectionCount);
    asWritten.sectionLength = demand.sectionLength;
    asWritten.cycles = demand.cycles;
    return InputModule::chooseRing(asWritten, attempt, samples);
}

ErrorCode BufferedDioModule::accessProperty(const PropertyAccess& access)
{
    const ErrorCode result = m_input.property(access);
    return result == ErrorPropNotSpted ? BufferedDoModule::accessProperty(access) : result;
}

void BufferedDioModule::settingWritten(uint32_t offset, InputSettings& settings)
{
    if (offset == kEnabledPortsAt && settings.get(offset) == 0) {
        enableNoPorts(settings);
    }
}

ErrorCode BufferedDioModule::EventGetHandle(EventId id, HANDLE& handle)
{
    const ErrorCode result = m_input.eventHandle(id, handle);
    return result == ErrorEventNotSpted ? BufferedDoModule::EventGetHandle(id, handle) : result;
}

ErrorCode BufferedDioModule::EventGetStatus(EventId id, EventStatus& status)
{
    const ErrorCode result = m_input.eventStatus(id, status);
    return result == ErrorEventNotSpted ? BufferedDoModule::EventGetStatus(id, status) : result;
}

ErrorCode BufferedDioModule::EventClearFlag(EventId id, EventStatus& status)
{
    const ErrorCode result = m_input.clearEvent(id, status);
    return result == ErrorEventNotSpted ? BufferedDoModule::EventClearFlag(id, status) : result;
}
