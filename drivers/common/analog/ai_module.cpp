#include "drivers/common/analog/ai_module.h"

#include <algorithm>

#include "linux/ioctls.h"

AiModule::AiModule(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
    : FunctionModule(device)
    , InputModule(bufferedSpec)
    , m_spec(spec)
    , m_buffered(m_kernel, bufferedSpec, *this)
{
}

void AiModule::reload()
{
    rebuildMaps();
    m_buffered.reload();
}

uint32_t AiModule::channelCount() const
{
    return std::clamp(m_kernel.read<uint32_t>(m_spec.channelCount), 1u, m_spec.channels);
}

bool AiModule::differential(uint32_t channel) const
{
    return m_spec.pairs != Pairs::None &&
           m_kernel.read<uint8_t>(m_spec.connection.bytes + (channel & ~1u)) != ConnectionSingleEnded;
}

ErrorCode AiModule::BfdAiPrepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    return m_kernel.claim().barsUse() ? ErrorFuncBusy : m_buffered.prepare(count, buffer);
}

ErrorCode AiModule::BfdAiStart()
{
    const std::lock_guard hold(m_kernel);
    return m_kernel.claim().barsClockedWork() ? ErrorFuncBusy : m_buffered.start();
}

ErrorCode AiModule::ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    const uint32_t present = channelCount();
    const ChannelList scan = channelsFrom(start, std::min(count, present));
    const auto calibrates = [&] {
        const uint32_t barred = m_kernel.claim().barred().inputs;
        return std::ranges::any_of(scan, [&](uint32_t channel) { return (barred >> channel & 1) != 0; });
    };
    if ((m_buffered.state() == Running && !m_spec.readsWhileRunning) || calibrates()) {
        return ErrorFuncBusy;
    }
    if (count != 0) {
        uint32_t samples[kMaxChannels];
        const ErrorCode result =
            readChannels(start % m_spec.channels, scan.count, raw ? raw : samples, scaled);
        if (result != Success) {
            return result;
        }
        if (calibrates()) { // another opener's calibration has begun meanwhile
            return ErrorFuncBusy;
        }
    }
    return start >= m_spec.channels || count > present ? WarningParamOutOfRange : Success;
}

ErrorCode AiModule::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    const ChannelList scan = channelsFrom(start, count);
    if (ErrorCode result = fetch(scan, raw)) {
        return result;
    }
    if (scaled) {
        followRanges(scan);
        scale(raw, scaled, count, scan, 0);
    }
    return Success;
}

ErrorCode AiModule::beforeStart(RunMode&)
{
    followRanges(allChannelsFrom(0));
    return m_buffered.lacksChannels() || hasOldLevels() ? m_buffered.resend() : Success;
}

ErrorCode AiModule::fetch(const ChannelList& scan, void* samples)
{
    const SampleRegisters& registers = m_spec.sampleRegisters;
    if (registers.step == 0) {
        const struct {
            uint32_t start;
            uint32_t count;
            uint64_t buffer;
        } request = {scan.channels[0], scan.count, uintptr_t(samples)};
        return m_kernel.send(IOCTL_AI_READ_CH, &request);
    }
    const uint32_t first = RegWindow::page(registers.page) + registers.first;
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t latest = m_registers.read<uint32_t>(first + scan.channels[i] * registers.step);
        if (m_bufferedSpec.sampleSize == sizeof(uint16_t)) {
            static_cast<uint16_t*>(samples)[i] = uint16_t(latest >> 16 & m_spec.codeMask);
        } else {
            static_cast<uint32_t*>(samples)[i] = latest;
        }
    }
    return Success;
}

namespace {

// A sample costs a multiply-add. The lines of a short scan are repeated: the compiler makes good use of an
// inner loop that is long and always of one length.
template <class Sample>
void scaleLines(const Sample* raw, double* values, uint32_t count, uint32_t mask, const double* offsets,
                const double* slopes, uint32_t period)
{
    for (; count >= period; count -= period) {
        for (uint32_t i = 0; i < period; i++) {
            values[i] = offsets[i] + slopes[i] * (raw[i] & mask);
        }
        raw += period;
        values += period;
    }
    for (uint32_t i = 0; i < count; i++) {
        values[i] = offsets[i] + slopes[i] * (raw[i] & mask);
    }
}

} // namespace

template <class Sample>
void AiModule::scaleSamples(const Sample* raw, double* values, uint32_t count, const ChannelList& scan,
                            uint32_t position) const
{
    double offsets[kMaxChannels];
    double slopes[kMaxChannels];
    const uint32_t period = kMaxChannels / scan.count * scan.count;
    bool straight = true;
    for (uint32_t i = 0; i < std::min(period, count); i++) {
        const ScaleMap::Line& line = m_maps[scan.channels[(position + i) % scan.count]].line();
        offsets[i] = line.offset;
        slopes[i] = line.slope;
        straight = straight && line.limit >= m_spec.codeMask;
    }
    if (straight) {
        scaleLines(raw, values, count, m_spec.codeMask, offsets, slopes, period);
        return;
    }
    for (uint32_t i = 0; i < count; i++) {
        values[i] = m_maps[scan.channels[position]](raw[i] & m_spec.codeMask);
        position = position + 1 == scan.count ? 0 : position + 1;
    }
}

void AiModule::scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                     uint32_t position) const
{
    if (m_bufferedSpec.sampleSize == sizeof(uint16_t)) {
        scaleSamples(static_cast<const uint16_t*>(raw), values, count, scan, position);
    } else {
        scaleSamples(static_cast<const uint32_t*>(raw), values, count, scan, position);
    }
}
