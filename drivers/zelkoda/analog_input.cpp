#include "drivers/zelkoda/analog_input.h"

#include <bit>

#include "drivers/zelkoda/control_transfer.h"

namespace {

// Words of the shared block
constexpr uint32_t kBrokenChannels = 0x7188;
constexpr uint32_t kBurnOuts = 0x719C;

constexpr uint32_t kChannelMask = 0xF;

constexpr uint32_t kSensorStatus = 0x83; // register

} // namespace

ErrorCode Koda214Inputs::EventGetHandle(EventId id, HANDLE& handle)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventGetHandle(id, handle);
    }
    handle = m_kernel.eventHandle(id);
    return handle ? Success : ErrorMemoryNotEnough;
}

// Tells the first channel whose sensor is broken, too.
ErrorCode Koda214Inputs::EventGetStatus(EventId id, EventStatus& status)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventGetStatus(id, status);
    }
    status.Words[0] = m_kernel.read<uint32_t>(kBurnOuts);
    const uint32_t broken = m_kernel.read<uint32_t>(kBrokenChannels) & kChannelMask;
    if (broken != 0) {
        status.Words[1] = uint32_t(std::countr_zero(broken));
    }
    return Success;
}

ErrorCode Koda214Inputs::EventClearFlag(EventId id, EventStatus& status)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventClearFlag(id, status);
    }
    m_kernel.clearFlag(kBurnOuts);
    return Success;
}

// A module that does not answer counts as one with sound sensors.
AiModule::BrokenSensors Koda214Inputs::brokenSensors(const ChannelList&, const void*)
{
    ControlTransfer transfer = {.request = 1, .address = kSensorStatus};
    if (!transfer.read(m_kernel, 2)) {
        return {};
    }
    return {.shorted = transfer.data[0], .open = transfer.data[1]};
}
