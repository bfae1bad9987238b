#include "drivers/zelrv874/analog_input.h"

#include "drivers/common/device/time_base.h"

namespace {

// Fields of the shared block
constexpr uint32_t kAutoConvertSource = 80;
constexpr uint32_t kAutoConvertMask = 96;
constexpr uint32_t kStartTicks = 204;

constexpr TimeBaseSpec kTimeStamps = {.hostTime = 44, .origin = 36, .frequency = 1 / 1.500000015e-8};

} // namespace

double SecondsRing::roundStart() const
{
    const double known = m_kernel.read<double>(m_ring.startTime);
    return known != 0 ? known : kTimeStamps.hostTimeOf(m_kernel.read<uint64_t>(kStartTicks), m_kernel);
}

// Currents below 0 read as 0.
void Rv874Inputs::scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                        uint32_t position) const
{
    AiModule::scale(raw, values, count, scan, position);
    for (uint32_t first = 0; first < scan.count; first++) {
        if (mapOf(scan.channels[(position + first) % scan.count]).range() != mA_0To20) {
            continue;
        }
        for (uint32_t i = first; i < count; i += scan.count) {
            values[i] = std::max(0.0, values[i]);
        }
    }
}

// The automatic conversion takes the source that programs choose for clocked acquisition.
void Rv874Inputs::settingWritten(uint32_t offset, InputSettings& settings)
{
    if (offset == m_bufferedSpec.settings.clockSource) {
        m_kernel.store(kAutoConvertSource, settings.get(offset));
    }
}

ErrorCode Rv874Inputs::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_ChannelCount:
        return access.reads() ? access.answer(channelCount()) : Success;
    case CFG_RecordCycles:
        return ErrorPropNotSpted;
    case CFG_SaiAutoConvertClockRate: // nobody hears of a change
        return AutoConvertInputs::property({access.id, access.size, access.buffer, access.flags & ~NtfNow});
    default:
        return AutoConvertInputs::property(access);
    }
}

// The channels of a scan do not go on from the last one to the first.
uint32_t Rv874Inputs::mostConverted() const
{
    return std::min(channelCount(), channels() - firstConverted());
}

void Rv874Inputs::convertedChannelsChanged()
{
    const uint32_t count = std::clamp(m_kernel.read<uint32_t>(m_autoConvert.count), 1u, mostConverted());
    m_kernel.store(kAutoConvertMask, ((1u << count) - 1) << firstConverted());
}
