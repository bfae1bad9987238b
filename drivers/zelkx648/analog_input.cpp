#include "drivers/zelkx648/analog_input.h"

#include "drivers/common/analog/current_inputs.h"

namespace {

constexpr uint32_t kFirstCurrentGain = 0x80;

// Registers of the automatic conversion
constexpr uint32_t kControlWord = 0x000;
constexpr uint32_t kStart = 0x060;
constexpr uint32_t kFirstMode = 0x100;
constexpr uint32_t kSecondMode = 0x108;
constexpr uint32_t kControl = 0x120;
constexpr uint32_t kTiming = 0x134;
constexpr uint32_t kSource = 0x138;
constexpr uint32_t kDivider = 0x144; // less 1
constexpr uint32_t kConversionWords[] = {0x148, 0x14C};
constexpr uint32_t kChannelControls = 0x150; // one for each channel
constexpr uint32_t kChannelStep = 8;

// The registers' fields, and what these hold for the automatic conversion
constexpr uint32_t kStartAutomatic = 4;
constexpr uint32_t kAutomaticMode = 2; // the second one
constexpr uint32_t kControlOff = 0x1;
constexpr uint32_t kControlOn = 0x2;
constexpr uint32_t kFirstTimingBits = 0x00003F;
constexpr uint32_t kFirstTiming = 0x000006;
constexpr uint32_t kSecondTimingBits = 0x3F0000;
constexpr uint32_t kSecondTiming = 0x070000;
constexpr uint32_t kSourceBits = 0x3F00;
constexpr uint32_t kDividerAsSource = 0x0C00;
constexpr uint32_t kConverts = 0x1; // a channel's control

constexpr uint32_t kSmallestDivider = 99;

} // namespace

ErrorCode Kx648Inputs::property(const PropertyAccess& access)
{
    const bool isReadOnly = access.id == CFG_ChannelCount || access.id == CFG_OrderOfChannels;
    return isReadOnly && !access.reads() ? ErrorPropReadOnly : AutoConvertInputs::property(access);
}

ErrorCode Kx648Inputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (m_paceDeferred) {
        paceChanged();
    }
    return AiModule::readChannels(start, count, raw, scaled);
}

void Kx648Inputs::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    AiModule::drawMap(channel, range, table);
    addSecondPiece(range, table);
}

// The card is calibrated for each range, not for each channel. Currents are measured in the first one.
uint32_t Kx648Inputs::calibrationPair(uint32_t, const VRG_INFO& range) const
{
    return range.Gain < kFirstCurrentGain ? range.Gain : 0;
}

// Here the block holds the rate that the divider makes.
void Kx648Inputs::storePace(double rate)
{
    m_kernel.store(m_autoConvert.rate, timeBase() / dividerOf(rate));
}

void Kx648Inputs::switchChannels(bool on)
{
    for (uint32_t channel = 0; channel < channels(); channel++) {
        m_registers.replaceBits(kChannelControls + channel * kChannelStep, kConverts, on ? kConverts : 0);
    }
}

void Kx648Inputs::convertFirstChannelAlone()
{
    m_registers.replaceBits(kSource, kSourceBits, 0u);
    m_registers.replaceBits(kTiming, kFirstTimingBits, kFirstTiming);
    m_registers.replaceBits(kSource, kSourceBits, kDividerAsSource);
    m_registers.write(kDivider, kSmallestDivider);
    switchChannels(false);
    m_registers.replaceBits(kChannelControls, kConverts, kConverts);
    m_registers.write(kStart, kStartAutomatic);
}

// The block of a fresh card holds the rate 0.
void Kx648Inputs::loadPace()
{
    const double rate = m_kernel.read<double>(m_autoConvert.rate);
    const uint32_t divider =
        std::max(kSmallestDivider, rate > 0 ? wholeDivider(timeBase() / rate) : dividerOf(rate));
    m_kernel.store(m_autoConvert.divider, divider - 1);

    m_registers.replaceBits(kSource, kSourceBits, 0u);
    switchChannels(false);
    m_registers.write(kSecondMode, kAutomaticMode);
    m_registers.write(kFirstMode, 0u);
    m_registers.write(kControlWord, 0u);
    m_registers.replaceBits(kControl, kControlOff, 0u);
    m_registers.replaceBits(kControl, kControlOn, kControlOn);
    m_registers.replaceBits(kTiming, kFirstTimingBits, kFirstTiming);
    m_registers.replaceBits(kTiming, kSecondTimingBits, kSecondTiming);
    for (uint32_t word : kConversionWords) {
        m_registers.write(word, 0u);
    }
    m_registers.replaceBits(kSource, kSourceBits, kDividerAsSource);
    m_registers.write(kDivider, divider - 1);
    switchChannels(true);
    m_registers.write(kStart, kStartAutomatic);
}
