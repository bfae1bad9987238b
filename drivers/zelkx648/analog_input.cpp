#include "drivers/zelkx648/analog_input.h"

#include <math.h>

namespace {

constexpr uint32_t kChannelControls = 0x150; // registers, one for each channel
constexpr uint32_t kChannelStep = 8;
constexpr uint32_t kConverts = 1;

} // namespace

ErrorCode Kx648Inputs::ownProperty(const PropertyAccess& access)
{
    if (access.id != CFG_SaiAutoConvertClockRate) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        return access.answer(m_kernel.read<double>(m_spec.autoConvert.rate));
    }
    double asked;
    if (ErrorCode result = access.take(asked)) {
        return result;
    }
    double rate;
    const ErrorCode result = adjustRate(asked, 1, 1, rate, nullptr);
    m_kernel.store(m_spec.autoConvert.rate, rate);
    autoConvertChanged();
    return notify(access, result);
}

void Kx648Inputs::autoConvertChanged()
{
    m_paceChanged = m_buffered.state() == Running;
    if (!m_paceChanged) {
        startConversions();
    }
}

ErrorCode Kx648Inputs::prepareRead(const ChannelList&)
{
    if (m_paceChanged) {
        autoConvertChanged();
    }
    return Success;
}

void Kx648Inputs::replaceBits(uint32_t offset, uint32_t mask, uint32_t value)
{
    m_registers.write(offset, (m_registers.read<uint32_t>(offset) & ~mask) | value);
}

void Kx648Inputs::switchChannels(bool on)
{
    for (uint32_t channel = 0; channel < channels(); channel++) {
        replaceBits(kChannelControls + channel * kChannelStep, kConverts, on ? kConverts : 0);
    }
}

void Kx648Inputs::startConversions()
{
    const double cycles = m_bufferedSpec.clock.timeBase / m_kernel.read<double>(m_spec.autoConvert.rate);
    const uint32_t divider = uint32_t(round(cycles)) - 1;
    m_kernel.store(m_spec.autoConvert.divider, divider);

    replaceBits(0x138, 0x3F00, 0);
    switchChannels(false);
    m_registers.write(0x108, 2u);
    m_registers.write(0x100, 0u);
    m_registers.write(0x000, 0u);
    replaceBits(0x120, 1, 0);
    replaceBits(0x120, 2, 2);
    replaceBits(0x134, 0x00003F, 0x000006);
    replaceBits(0x134, 0x3F0000, 0x070000);
    m_registers.write(0x148, 0u);
    m_registers.write(0x14C, 0u);
    replaceBits(0x138, 0x3F00, 0x0C00);
    m_registers.write(0x144, divider);
    switchChannels(true);
    m_registers.write(0x060, 4u);
}
