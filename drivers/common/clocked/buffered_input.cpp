#include "drivers/common/clocked/buffered_input.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "user/platform.h"

namespace {

constexpr uint64_t kRingOffset = 0x200000; // where a device node shows the kernel driver's ring
constexpr uint32_t kDefaultSectionLength = 1024;
constexpr double kDefaultRate = 1000;
constexpr double kLeastSamples = 4096; // in a ring of the module's choice

// Commands of the execute request, with their arguments.
enum Command : uint32_t { Run = 0, Halt = 1 };
enum RunMode : uint32_t { Finite = 1, Endless = 2 };
enum HaltMode : uint32_t { KeepRing = 0, FreeRing = 1 };

enum Event : uint32_t { DataReady, Overrun, CacheOverflow, HasStopped, EventCount };
constexpr uint32_t kPendingWords[] = {0, 4, 12}; // from the first one on

// The next size to try when memory was short.
double fewer(double factor)
{
    return factor < 11 ? factor - 1 : std::floor(factor / 2);
}

} // namespace

BufferedInput::BufferedInput(DaqKernStub& kernel, const BufferedInputSpec& spec, InputModule& module)
    : m_spec(spec)
    , m_module(module)
    , m_kernel(kernel)
    , m_progress(RingProgress::make(kernel, spec))
{
}

ControlState BufferedInput::state() const
{
    constexpr uint32_t kRunsOn = 4; // some cards tell one way of running from the other
    const uint32_t state = m_kernel.read<uint32_t>(m_spec.state.state);
    return state == kRunsOn ? Running : ControlState(state);
}

void BufferedInput::reload()
{
    m_settings = settingsInForce();
    if (!(m_settings.get<double>(m_spec.settings.rate) > 0)) {
        m_settings.set(m_spec.settings.rate, kDefaultRate); // nobody has set one yet
    }
}

InputSettings BufferedInput::settingsInForce() const
{
    InputSettings settings;
    memcpy(settings.bytes(), m_kernel.block() + m_spec.state.settings, m_spec.settings.size);
    return settings;
}

// ---------------------------------------------------------------------------------------------
// Preparation

ErrorCode BufferedInput::prepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (state() == Running) {
        return ErrorFuncBusy;
    }
    buffer = nullptr;
    if (state() != Idle) {
        release();
    }
    if (m_settings.get(m_spec.settings.sectionLength) == 0) {
        m_settings.set(m_spec.settings.sectionLength, kDefaultSectionLength);
    }
    if (m_spec.settings.recordSamples != kAbsent) {
        m_settings.set(m_spec.settings.recordSamples, count);
    }
    ErrorCode result = count != 0 ? allocate(count, count) : allocateBest(count);
    if (result == Success) {
        result = m_module.prepareClock();
    }
    if (result != Success) {
        release();
        return result;
    }
    buffer = m_ring.data();
    return Success;
}

// A ring for all sections of a finite acquisition, or for about a second of an endless one. When memory is
// short, a smaller one has to do.
ErrorCode BufferedInput::allocateBest(uint32_t& count)
{
    const RingSizing& sizing = m_spec.sizing;
    const double channels = scanCount();
    const double sections = m_settings.get(m_spec.settings.sectionCount);
    double section = channels * sectionLength();
    double factor;
    if (sizing.maxRecords != 0) {
        return allocateRecords(section, sections != 0 ? sections : endlessSections(section), count);
    }
    if (sections != 0) {
        if (hasStopTrigger(m_settings)) {
            section = std::max(section, channels * sizing.shortestStopped);
        } else if (sections * section > sizing.longestRecord) {
            return ErrorDataLenExceedLimit;
        }
        factor = repeats(sections * section);
    } else {
        factor = endlessSections(section);
    }
    for (; factor >= 1; factor = fewer(factor)) {
        const double samples = factor * section * (sections != 0 ? sections : repeats(factor * section));
        const ErrorCode result = allocate(samples, count);
        if (result != ErrorMemoryNotEnough) {
            return result;
        }
    }
    return ErrorMemoryNotEnough;
}

// The sections of about a second.
double BufferedInput::endlessSections(double section) const
{
    double sections = std::max(2.0, std::floor(samplesPerSecond() / section));
    if (sections * section < kLeastSamples) {
        sections = std::floor(kLeastSamples / section);
    }
    if (sections * section > m_spec.sizing.maxSamples) {
        sections = std::floor(m_spec.sizing.maxSamples / section);
    }
    return std::max<double>(m_spec.sizing.minSections, sections);
}

// When memory is short, the records first become fewer, then shorter.
ErrorCode BufferedInput::allocateRecords(double section, double sections, uint32_t& count)
{
    const double cycles = m_settings.get(m_spec.settings.cycles);
    const double most =
        cycles == 0 ? m_spec.sizing.maxRecords : std::min<double>(m_spec.sizing.maxRecords, cycles);
    double records = std::max(2.0, std::min(most, std::ceil(samplesPerSecond() / (sections * section))));
    const double asked = scanCount() * double(m_settings.get(m_spec.settings.sectionLength));
    while (sections >= 1) {
        const double samples = sections * section * records;
        if (samples <= INT32_MAX) {
            m_settings.set(m_spec.settings.recordSamples, uint32_t(sections * asked));
            const ErrorCode result = allocate(samples, count);
            if (result != ErrorMemoryNotEnough) {
                return result;
            }
        }
        double& reduced = records > 1 ? records : sections;
        reduced = fewer(reduced);
    }
    return ErrorMemoryNotEnough;
}

double BufferedInput::samplesPerSecond() const
{
    return scanCount() * m_settings.get<double>(m_spec.settings.rate);
}

// How many times a ring holds so many samples.
double BufferedInput::repeats(double samples) const
{
    constexpr double kMost = 1024;
    const double second = samplesPerSecond();
    const double cycles = m_settings.get(m_spec.settings.cycles);
    const auto holding = [&](double seconds, double least, double most) {
        return std::max(least, std::min(most, std::ceil(seconds * second / samples)));
    };
    switch (m_spec.sizing.repeats) {
    case RingRepeats::Once:
        return 1;
    case RingRepeats::SecondOfData:
        return cycles == 1 ? 1 : holding(1, 2, kMost);
    case RingRepeats::UpToCycles:
        return holding(1, 1, cycles == 0 ? kMost : std::min(kMost, cycles));
    case RingRepeats::EveryCycle:
        if (m_settings.get(m_spec.settings.sectionCount) == 0) {
            const bool oneSection = samples <= scanCount() * double(sectionLength());
            return cycles != 1 ? holding(1, 2, kMost) : oneSection ? 2 : 1;
        }
        return cycles == 0 || (cycles != 1 && hasStopTrigger(m_settings)) ? holding(1, 2, kMost) : cycles;
    case RingRepeats::ManyCycles:
        return cycles == 1 ? 2 : holding(2, cycles == 0 ? 20 : std::min(kMost, 4 * cycles), kMost);
    }
    return 1;
}

ErrorCode BufferedInput::allocate(double sampleCount, uint32_t& count)
{
    if (sampleCount * m_spec.sampleSize > UINT32_MAX) {
        return ErrorMemoryNotEnough;
    }
    count = uint32_t(sampleCount);
    if (ErrorCode result = send(count)) {
        return result;
    }
    return makeRing(count * m_spec.sampleSize) ? Success : ErrorMemoryNotEnough;
}

bool BufferedInput::makeRing(uint32_t size)
{
    if (m_spec.kernelRing) {
        m_ring.unmap();
        uintptr_t marks = 0;
        if (!m_progress->makeMarkBuffer(marks) || !m_kernel.requestValue(m_spec.kind.setBuffer, marks) ||
            !m_ring.map(m_kernel, kRingOffset, size)) {
            return false;
        }
        memset(m_ring.data(), 0, size);
        return true;
    }
    if ((m_ring.size() != size && !m_ring.allocate(size)) ||
        !m_kernel.requestValue(m_spec.kind.setBuffer, uintptr_t(m_ring.data()))) {
        return false;
    }
    zelPlatform.pause(m_spec.ringSettlingTime);
    return true;
}

// Sends the settings with what the hardware makes of them; ours stay as the program wrote them.
ErrorCode BufferedInput::send(uint32_t sampleCount)
{
    const InputSettingsLayout& at = m_spec.settings;
    if (at.command != kAbsent) {
        m_settings.set(at.command, at.commandWord);
    }
    m_settings.set(at.sampleCount, sampleCount);

    InputSettings settings = effectiveSettings();
    const ChannelList scan = scannedChannels(settings);
    double rate = m_settings.get<double>(at.rate);
    m_module.adjustRate(rate, askedScanCount(), scan.count, rate, &settings);
    for (uint32_t trigger : at.triggers) {
        if (trigger != kAbsent && at.trigger.level != kAbsent) {
            setTriggerCodes(settings, trigger);
        }
    }
    settings.set(at.sectionLength, sectionLength());
    if (at.askedSectionLength != kAbsent) {
        settings.set(at.askedSectionLength, m_settings.get(at.sectionLength));
    }
    if (ErrorCode result = m_module.completeSettings(settings)) {
        return result;
    }

    const bool taken = m_kernel.request(m_spec.kind.setSettings, settings.bytes());
    zelPlatform.pause(m_spec.settlingTime);
    if (!taken) {
        return ErrorFuncBusy;
    }
    m_scan = scan;
    return Success;
}

uint32_t BufferedInput::sectionLength() const
{
    const uint64_t asked = m_settings.get(m_spec.settings.sectionLength);
    return uint32_t((asked + m_spec.sectionStep - 1) / m_spec.sectionStep * m_spec.sectionStep);
}

// A trigger that ends the acquisition.
bool BufferedInput::hasStopTrigger(const InputSettings& settings) const
{
    const TriggerLayout& at = m_spec.settings.trigger;
    return std::ranges::any_of(m_spec.settings.triggers, [&](uint32_t trigger) {
        return trigger != kAbsent && settings.get(trigger + at.source) != SignalNone &&
               settings.get(trigger + at.action) == TriggerStops;
    });
}

void BufferedInput::setTriggerCodes(InputSettings& settings, uint32_t trigger) const
{
    const TriggerLayout& at = m_spec.settings.trigger;
    const InputTriggers& triggers = m_spec.triggers;
    const TriggerScale scale = m_module.triggerScale(settings.get(trigger + at.source));
    const auto set = [&](uint32_t word, uint32_t code, uint32_t bits) {
        settings.set(trigger + word, triggers.leftAligned ? code << (32 - bits) : code);
    };
    const uint32_t level = scale.levelCode(settings.get<double>(trigger + at.level));
    set(at.levelCode, level, triggers.levelBits);
    if (triggers.quantized == QuantizedLevels::Sent) {
        settings.set(trigger + at.level, scale.level(level));
    }
    if (scale.codesPerHysteresis != 0) {
        set(at.hysteresisCode, scale.hysteresisCode(settings.get<double>(trigger + at.hysteresis)),
            triggers.hysteresisBits);
    }
}

// ---------------------------------------------------------------------------------------------
// The channels of a scan

uint32_t BufferedInput::scanStart() const
{
    return m_spec.scansFromFirst ? 0 : m_settings.get(m_spec.settings.scanStart) % m_module.channels();
}

// Never 0, since rates are divided by it.
uint32_t BufferedInput::askedScanCount() const
{
    return std::max(1u, m_settings.get(m_spec.settings.scanCount));
}

uint32_t BufferedInput::scanLimit() const
{
    const uint32_t limit = std::max(1u, m_module.channelCount());
    if (m_spec.scanWraps) {
        return limit;
    }
    uint32_t left = 1;
    for (uint32_t channel = scanStart(); m_module.nextChannel(channel) > channel; left++) {
        channel = m_module.nextChannel(channel);
    }
    return std::min(limit, left);
}

uint32_t BufferedInput::scanCount() const
{
    double count = askedScanCount();
    adjust(InputProperty::ScanCount, count);
    return uint32_t(count);
}

uint32_t BufferedInput::maskOf(const ChannelList& scan) const
{
    uint32_t mask = 0;
    for (uint32_t channel : scan) {
        mask |= m_module.bitsOf(channel);
    }
    return mask;
}

// In the order in which they are scanned: from the start on.
ChannelList BufferedInput::enabledChannels() const
{
    const uint32_t mask = m_settings.get(m_spec.settings.enabledChannels);
    ChannelList enabled;
    for (uint32_t channel : m_module.channelsFrom(scanStart(), m_module.channelCount())) {
        if ((m_module.bitsOf(channel) & mask) != 0) {
            enabled.add(channel);
        }
    }
    return enabled;
}

// The enabled channels; when these are not as many as asked for, all channels in a row.
ChannelList BufferedInput::scannedChannels(InputSettings& settings) const
{
    const ChannelList row = m_module.channelsFrom(scanStart(), scanCount());
    if (m_spec.settings.enabledChannels == kAbsent) {
        return row;
    }
    const ChannelList enabled = enabledChannels();
    if (enabled.count == row.count) {
        return enabled;
    }
    settings.set(m_spec.settings.enabledChannels, maskOf(row));
    return row;
}

// ---------------------------------------------------------------------------------------------
// Operation

bool BufferedInput::execute(uint32_t command, uint32_t argument) const
{
    const uint32_t block[] = {command, argument};
    return m_kernel.request(m_spec.kind.execute, block);
}

ErrorCode BufferedInput::start()
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (state() == Running) {
        return ErrorFuncBusy;
    }
    if (state() != Prepared && state() != Stopped) {
        return ErrorFuncNotInited;
    }
    if (ErrorCode result = m_module.prepareClock()) {
        return result;
    }
    const bool endless = m_settings.get(m_spec.settings.sectionCount) == 0 ||
                         (m_spec.triggers.goesRound && hasStopTrigger(settingsInForce()));
    return execute(Run, endless ? Endless : Finite) ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode BufferedInput::stop()
{
    const std::lock_guard hold(m_kernel);
    return state() != Running || execute(Halt, KeepRing) ? Success : ErrorDeviceIoTimeOut;
}

ErrorCode BufferedInput::release()
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (m_spec.kernelRing) {
        m_ring.unmap(); // which may already free it
    }
    if (state() != Idle) {
        execute(Halt, FreeRing);
    }
    m_ring.unmap();
    return Success;
}

ErrorCode BufferedInput::getData(uint32_t& count, void* raw, double* values, double* startTime,
                                 uint32_t* markCount, DataMark* marks)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t markRoom = markCount ? std::exchange(*markCount, 0) : 0;
    if (startTime) {
        *startTime = 0;
    }
    if (!m_ring.data()) {
        return ErrorFuncNotInited;
    }
    if (!raw && !values) {
        return ErrorBufferIsNull;
    }
    const RingProgress::Unread unread = m_progress->unread();
    count = std::min(count, unread.count);
    if (count == 0) {
        return Success;
    }
    const bool recordEnds = m_progress->endsRecord(count);
    if (startTime) {
        *startTime = m_progress->startTime();
    }
    if (markRoom != 0 && marks) {
        *markCount = std::min(markRoom, m_progress->markCount(count));
        m_progress->copyMarks(marks, *markCount);
    }
    copyOut(unread.offset, count, static_cast<uint8_t*>(raw), values);
    if (!recordEnds) {
        return Success;
    }
    const ErrorCode problem = m_progress->recordProblem();
    return problem == Success && m_settings.get(m_spec.settings.cycles) != 1 ? WarningRecordEnd : problem;
}

// The ring's end may lie within the samples.
void BufferedInput::copyOut(uint32_t offset, uint32_t count, uint8_t* raw, double* values) const
{
    const uint32_t length = std::min(m_progress->length(), uint32_t(m_ring.size() / m_spec.sampleSize));
    uint32_t position = offset % m_scan.count;
    while (count != 0 && offset < length) {
        const uint32_t samples = std::min(count, length - offset);
        const uint8_t* source = m_ring.data() + offset * m_spec.sampleSize;
        if (raw) {
            raw = std::copy_n(source, samples * m_spec.sampleSize, raw);
        }
        if (values) {
            m_module.scale(source, values, samples, m_scan, position);
            values += samples;
            position = (position + samples) % m_scan.count;
        }
        count -= samples;
        offset = 0;
    }
}

// ---------------------------------------------------------------------------------------------
// Events

ErrorCode BufferedInput::eventHandle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (uint32_t(id - m_spec.kind.dataReady) >= EventCount) {
        return ErrorEventNotSpted;
    }
    handle = m_kernel.eventHandle(id);
    return handle ? Success : ErrorMemoryNotEnough;
}

ErrorCode BufferedInput::eventStatus(EventId id, EventStatus& status) const
{
    const std::lock_guard hold(m_kernel);
    switch (id - m_spec.kind.dataReady) {
    case DataReady:
    case HasStopped: {
        const RingProgress::Unread unread =
            id == m_spec.kind.dataReady ? m_progress->unread() : m_progress->unreadAtStop();
        status.AiDataReady.DataCount = unread.count;
        status.AiDataReady.DataOffset = unread.offset;
        status.AiDataReady.MarkCount = m_progress->markCount(unread.count);
        status.AiDataReady.Stopped = state() == Stopped;
        status.AiDataReady.RecordCount = m_progress->recordCount();
        return Success;
    }
    case Overrun:
        status.AiOverrun.DataOffset = m_kernel.read<uint32_t>(m_spec.state.overrun);
        status.AiOverrun.DataCount = m_kernel.read<uint32_t>(m_spec.state.overrun + 4);
        return Success;
    case CacheOverflow:
        status.General.lParam = m_kernel.read<uint32_t>(m_spec.state.events + kPendingWords[CacheOverflow]);
        return Success;
    default:
        return ErrorEventNotSpted;
    }
}

ErrorCode BufferedInput::clearEvent(EventId id, const EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t event = uint32_t(id - m_spec.kind.dataReady);
    if (event >= EventCount) {
        return ErrorEventNotSpted;
    }
    if (!m_kernel.writable()) {
        return Success; // whoever acquires takes the samples
    }
    if (event == Overrun) {
        m_progress->skipLost();
    }
    if (event != HasStopped) {
        m_kernel.clearFlag(m_spec.state.events + kPendingWords[event]);
    }
    if (event == DataReady) {
        m_progress->take(status.AiDataReady.DataCount);
    }
    return Success;
}
