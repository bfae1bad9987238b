#include "drivers/zelkx621/analog_input.h"

#include "user/platform.h"

namespace {

// The clock of instant reads in the shared block. Only the plug-in writes it.
enum InstantClock : uint32_t { Rate = 0x90, Source = 0x98, Ratio = 0x9C, Tuning = 0xA0, Octave = 0xA4 };

// Registers of the clock
constexpr uint32_t kSource = 0x190; // 1: from outside
constexpr uint32_t kTuning = 0x194;
constexpr uint32_t kLoad = 0x198;
constexpr uint32_t kDividers = 0x19C; // the octave in bits 0 to 4, the ratio in bits 24 and 25

constexpr uint32_t kDividerBits = 0x0300001F;
constexpr uint32_t kDividersOn = 0x04000000;
constexpr uint32_t kLoadAll = 0x06000000;
constexpr uint32_t kSettlingTime = 500'000; // microseconds

} // namespace

void Kx621Inputs::loadClock(uint32_t source, uint32_t ratio, uint32_t tuning, uint32_t octave)
{
    const uint32_t external = source != SignalInternalClock;
    const uint32_t dividers = (octave | ratio << 24) & kDividerBits;
    if (m_registers.read<uint32_t>(kSource) == external && m_registers.read<uint32_t>(kTuning) == tuning &&
        (m_registers.read<uint32_t>(kDividers) & kDividerBits) == dividers) {
        return;
    }
    m_registers.write(kSource, external);
    m_registers.write(kTuning, tuning);
    m_registers.write(kLoad, kLoadAll);
    m_registers.write(kDividers, dividers | kDividersOn);
    zelPlatform.pause(kSettlingTime);
}

ErrorCode Kx621Inputs::prepareClock()
{
    const InputSettings settings = m_buffered.settingsInForce();
    const Synthesizer& clock = m_bufferedSpec.synthesizer;
    loadClock(settings.get(m_bufferedSpec.settings.clockSource), settings.get(clock.codes[0]),
              settings.get(clock.tuning), settings.get(clock.codes[1]));
    return Success;
}

// Whoever owns the card decides about its clock.
ErrorCode Kx621Inputs::prepareRead(const ChannelList&)
{
    if (m_kernel.writable()) {
        loadClock(m_kernel.read<uint32_t>(Source), m_kernel.read<uint32_t>(Ratio),
                  m_kernel.read<uint32_t>(Tuning), m_kernel.read<uint32_t>(Octave));
    }
    return Success;
}

ErrorCode Kx621Inputs::ownProperty(const PropertyAccess& access)
{
    if (access.id != CFG_SaiAutoConvertClockRate) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        return access.answer(m_kernel.read<double>(Rate));
    }
    double asked;
    if (ErrorCode result = access.take(asked)) {
        return result;
    }
    double rate;
    InputSettings words;
    const ErrorCode result = adjustRate(asked, 1, 1, rate, &words);
    const Synthesizer& clock = m_bufferedSpec.synthesizer;
    m_kernel.store(Rate, rate);
    m_kernel.store(Ratio, words.get(clock.codes[0]));
    m_kernel.store(Tuning, words.get(clock.tuning));
    m_kernel.store(Octave, words.get(clock.codes[1]));
    if (m_buffered.state() != Running) {
        prepareRead({});
    }
    return result;
}
