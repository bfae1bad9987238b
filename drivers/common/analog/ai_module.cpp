#include "drivers/common/analog/ai_module.h"

#include <algorithm>

#include "linux/ioctls.h"

AiModule::AiModule(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
    : ModulePart(device)
    , InputModule(bufferedSpec)
    , m_spec(spec)
    , m_buffered(m_kernel, bufferedSpec, *this)
{
}

ErrorCode AiModule::reload()
{
    rebuildMaps();
    m_buffered.reload();
    return Success;
}

uint32_t AiModule::channelCount() const
{
    return std::clamp(m_kernel.read<uint32_t>(m_spec.channelCount), 1u, m_spec.channels);
}

bool AiModule::differential(uint32_t channel) const
{
    return m_spec.paired &&
           m_kernel.read<uint8_t>(m_spec.connection.bytes + (channel & ~1u)) != ConnectionSingleEnded;
}

ErrorCode AiModule::ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    if (m_buffered.state() == Running && !m_spec.readsWhileRunning) {
        return ErrorFuncBusy;
    }
    const bool cut = start >= m_spec.channels || count > channelCount();
    const ChannelList scan = channelsFrom(start, std::min(count, channelCount()));
    if (scan.count != 0) {
        uint32_t samples[kMaxChannels];
        if (ErrorCode result = readScan(scan, raw ? raw : samples, scaled)) {
            return result;
        }
    }
    return cut ? WarningParamOutOfRange : Success;
}

ErrorCode AiModule::readScan(const ChannelList& scan, void* raw, double* scaled)
{
    if (ErrorCode result = fetch(scan, raw)) {
        return result;
    }
    if (scaled) {
        scale(raw, scaled, scan.count, scan, 0);
        if (m_spec.burnout.returnTypes != 0) {
            replaceBroken(brokenSensors(scan, raw), scan, scaled);
        }
    }
    return Success;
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
        return m_kernel.request(IOCTL_AI_READ_CH, &request) ? Success : ErrorDeviceIoTimeOut;
    }
    if (ErrorCode result = prepareRead(scan)) {
        return result;
    }
    const uint32_t first = RegWindow::page(registers.page) + registers.first;
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t latest = m_registers.read<uint32_t>(first + scan.channels[i] * registers.step);
        if (m_spec.sampleSize == sizeof(uint16_t)) {
            static_cast<uint16_t*>(samples)[i] = uint16_t(latest >> 16 & m_spec.codeMask);
        } else {
            static_cast<uint32_t*>(samples)[i] = latest;
        }
    }
    return Success;
}

// A resistance thermometer that reads beyond its range is open.
AiModule::BrokenSensors AiModule::brokenSensors(const ChannelList& scan, const void* raw)
{
    BrokenSensors broken;
    for (uint32_t i = 0; !m_spec.thermometers.empty() && i < scan.count; i++) {
        const uint32_t channel = scan.channels[i];
        const bool open = static_cast<const uint32_t*>(raw)[i] > m_maps[channel].hardwareEnd();
        broken.open |= uint32_t(open) << channel;
    }
    return broken;
}

// In place of the reading of a channel with a broken sensor comes what the program has chosen.
void AiModule::replaceBroken(const BrokenSensors& broken, const ChannelList& scan, double* values)
{
    const BurnoutLayout& burnout = m_spec.burnout;
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t channel = scan.channels[i];
        const bool shorted = (broken.shorted >> channel & 1) != 0;
        const bool watched =
            m_spec.iepe.bytes == 0 || m_kernel.read<uint8_t>(m_spec.iepe.bytes + channel) != IepeOff;
        if (!watched || (!shorted && (broken.open >> channel & 1) == 0)) {
            m_kernel.store(burnout.lastValues + channel * sizeof(double), values[i]);
            continue;
        }
        const VRG_INFO& range = rangeOf(m_maps[channel]);
        switch (m_kernel.read<uint32_t>(burnout.returnTypes + channel * sizeof(uint32_t))) {
        case ParticularValue:
            values[i] = m_kernel.read<double>((shorted ? burnout.shortedValues : burnout.openValues) +
                                              channel * sizeof(double));
            break;
        case UpLimit:
            values[i] = range.RangeHigh;
            break;
        case LowLimit:
            values[i] = range.RangeLow;
            break;
        case LastCorrectValue:
            values[i] = m_kernel.read<double>(burnout.lastValues + channel * sizeof(double));
            break;
        default:
            break;
        }
    }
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
    if (m_spec.sampleSize == sizeof(uint16_t)) {
        scaleSamples(static_cast<const uint16_t*>(raw), values, count, scan, position);
    } else {
        scaleSamples(static_cast<const uint32_t*>(raw), values, count, scan, position);
    }
    for (uint32_t i = 0; m_spec.currentFromZero && i < count; i++) {
        if (m_maps[scan.channels[(position + i) % scan.count]].range() == mA_0To20) {
            values[i] = std::max(0.0, values[i]);
        }
    }
}
