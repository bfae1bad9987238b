#include "drivers/zelkx621/analog_input.h"

#include "user/platform.h"

namespace {

// The clock of instant reads in the shared block. Only the plug-in writes it.
constexpr uint32_t kReadRate = 0x90;
constexpr uint32_t kReadSource = 0x98;
constexpr uint32_t kReadRatio = 0x9C;
constexpr uint32_t kReadTuning = 0xA0;
constexpr uint32_t kReadOctave = 0xA4;

// Further words of the block
constexpr uint32_t kAvailable = 0x160; // unread samples
constexpr uint32_t kEndCount = 0x164;  // unless it holds 0, a record also ends after so many samples

constexpr uint32_t kEndMark = 0x10000000; // in the flags of a record

// Registers of the clock
constexpr uint32_t kSource = 0x190; // 1: from outside
constexpr uint32_t kTuning = 0x194;
constexpr uint32_t kLoad = 0x198;
constexpr uint32_t kDividers = 0x19C;

constexpr uint32_t kOctaveBits = 0x0000001F; // in the dividers
constexpr uint32_t kRatioBits = 0x03000000;
constexpr uint32_t kRatioShift = 24;
constexpr uint32_t kDividersOn = 0x04000000;
constexpr uint32_t kLoadAll = 0x06000000;

constexpr uint32_t kSettlingTime = 500'000; // microseconds
constexpr double kUsualReadRate = 100e3;    // when nobody has set any

uint32_t dividerBits(uint32_t octave, uint32_t ratio)
{
    return (octave & kOctaveBits) | (ratio << kRatioShift & kRatioBits);
}

} // namespace

// ---------------------------------------------------------------------------------------------
// The clock

// A calibration may have set it otherwise since it was loaded.
bool Kx621Inputs::holds(const Clock& clock) const
{
    return m_registers.read<uint32_t>(kSource) == clock.isExternal &&
           m_registers.read<uint32_t>(kTuning) == clock.tuning &&
           (m_registers.read<uint32_t>(kDividers) & (kOctaveBits | kRatioBits)) ==
               dividerBits(clock.octave, clock.ratio);
}

ErrorCode Kx621Inputs::afterPrepare()
{
    const InputSettings settings = m_buffered.settingsInForce();
    const Clock clock = {settings.get<SignalDrop>(m_bufferedSpec.settings.clockSource) ==
                             SignalExternalReference,
                         settings.get(m_synthesizer.codes[0]), settings.get(m_synthesizer.tuning),
                         settings.get(m_synthesizer.codes[1])};
    if (m_loaded == Loaded::ForAcquisition && holds(clock)) {
        return Success;
    }
    m_loaded = Loaded::ForAcquisition;
    m_registers.write<uint32_t>(kSource, clock.isExternal);
    m_registers.write(kTuning, clock.tuning);
    m_registers.write(kLoad, kLoadAll);
    m_registers.write(kDividers, dividerBits(clock.octave, clock.ratio) | kDividersOn);
    zelPlatform.pause(kSettlingTime);
    return Success;
}

// An instant read since the preparation has loaded its own clock.
ErrorCode Kx621Inputs::beforeStart(RunMode& mode)
{
    afterPrepare();
    return AiModule::beforeStart(mode);
}

void Kx621Inputs::loadCalibrationClock(double rate)
{
    const Synthesizer::Setting setting = m_synthesizer.tune(rate, m_bufferedSpec.clock.rates);
    m_loaded = Loaded::Nothing;
    m_registers.write(kSource, 0u);
    m_registers.write(kTuning, setting.tuning);
    m_registers.replaceBits(kLoad, kLoadAll, kLoadAll);
    m_registers.write(kDividers, dividerBits(setting.band.codes[1], setting.band.codes[0]) | kDividersOn);
    zelPlatform.pause(kSettlingTime);
}

// Whoever owns the card decides about its clock.
void Kx621Inputs::loadReadClock()
{
    const Synthesizer::Setting setting = m_synthesizer.tune(readRate(), m_bufferedSpec.clock.rates);
    const Clock clock = {m_kernel.read<SignalDrop>(kReadSource) == SignalExternalReference,
                         setting.band.codes[0], setting.tuning, setting.band.codes[1]};
    if (!m_kernel.writable() || (m_loaded == Loaded::ForReads && holds(clock))) {
        return;
    }
    m_loaded = Loaded::ForReads;
    m_registers.replaceBits(kDividers, kOctaveBits, dividerBits(clock.octave, 0));
    m_registers.replaceBits(kDividers, kRatioBits, dividerBits(0, clock.ratio));
    m_registers.replaceBits(kDividers, kDividersOn, kDividersOn);
    m_registers.write<uint32_t>(kSource, clock.isExternal);
    m_registers.write(kTuning, clock.tuning);
    m_registers.replaceBits(kLoad, kLoadAll, kLoadAll);
    zelPlatform.pause(kSettlingTime);
}

ErrorCode Kx621Inputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    loadReadClock();
    return AiModule::readChannels(start, count, raw, scaled);
}

// Instant reads take the source that programs choose for clocked acquisition.
void Kx621Inputs::settingWritten(uint32_t offset, InputSettings& settings)
{
    if (offset == m_bufferedSpec.settings.clockSource) {
        m_kernel.store(kReadSource, settings.get(offset));
    }
}

ErrorCode Kx621Inputs::property(const PropertyAccess& access)
{
    if (access.id != CFG_SaiAutoConvertClockRate) {
        return AiModule::property(access);
    }
    return access.reads() ? access.answer(readRate()) : writeReadRate(access);
}

double Kx621Inputs::readRate() const
{
    const double rate = m_kernel.read<double>(kReadRate);
    return rate != 0 ? rate : kUsualReadRate;
}

ErrorCode Kx621Inputs::writeReadRate(const PropertyAccess& access)
{
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    const ErrorCode warning = m_bufferedSpec.clock.rates.limit(rate);
    InputSettings words;
    m_kernel.store(kReadRate, setClock(rate, {1, 1}, words));
    m_kernel.store(kReadRatio, words.get(m_synthesizer.codes[0]));
    m_kernel.store(kReadTuning, words.get(m_synthesizer.tuning));
    m_kernel.store(kReadOctave, words.get(m_synthesizer.codes[1]));
    if (m_buffered.state() != Running) {
        loadReadClock();
    }
    return warning;
}

// ---------------------------------------------------------------------------------------------
// The ring

// The word stays too high when a client takes samples that the kernel driver has yet to add to it.
RingProgress::Unread CountedRing::unread() const
{
    const uint32_t available = std::min(m_kernel.read<uint32_t>(kAvailable), length());
    return {uint32_t(std::min<uint64_t>(available, allUnread())), current().offset};
}

// A record can also end after its last sample was read.
RingProgress::Read CountedRing::read(uint32_t wanted) const
{
    const Record now = current();
    const auto count = uint32_t(std::min<uint64_t>({wanted, now.unread, length()}));
    const bool marked = count == now.unread && (now.closed || (now.flags & kEndMark) != 0);
    const uint32_t endCount = m_kernel.read<uint32_t>(kEndCount);
    return {count, now.offset, marked || (endCount != 0 && now.read + count >= endCount)};
}

void CountedRing::advance(Record& record, uint64_t count)
{
    RecordRing::advance(record, count);
    m_kernel.lowerCounter(kAvailable, uint32_t(count));
}
