#include "drivers/zelkx679/analog_input.h"

#include "user/platform.h"

namespace {

// Registers of the pacer
enum Pacer : uint32_t {
    Restart = 0x000,
    ClockGate = 0x100,
    TriggerGate = 0x110,
    ScanGate = 0x118,
    SectionGate = 0x11C,
    Control = 0x130,
    ChannelRow = 0x134,
    Load = 0x13C,
    Enable = 0x160,
    ConversionDivider = 0x170,
    ScanDivider = 0x174,
};

constexpr uint32_t kRunning = 1;         // in the control register
constexpr uint32_t kSettlingTime = 1000; // microseconds until each channel has a new sample

} // namespace

bool Kx679Inputs::isPacerRunning() const
{
    return (m_registers.read<uint32_t>(Control) & kRunning) != 0;
}

void Kx679Inputs::startPacer(uint32_t row, uint32_t divider)
{
    for (Pacer gate : {ClockGate, TriggerGate, ScanGate, SectionGate}) {
        m_registers.write<uint32_t>(gate, 0);
    }
    m_registers.write<uint32_t>(Restart, 0xFF);
    m_registers.write<uint32_t>(ChannelRow, row);
    m_registers.write<uint32_t>(ConversionDivider, divider);
    m_registers.write<uint32_t>(ScanDivider, divider);
    m_registers.write<uint32_t>(Enable, 1);
    m_registers.write<uint32_t>(Load, 0x100);
    const uint32_t control = m_registers.read<uint32_t>(Control);
    m_registers.write<uint32_t>(Control, (control | 3) & 0xCCCCFEEF);
    m_registers.write<uint32_t>(Load, 0x101);
    zelPlatform.pause(kSettlingTime);
}

void Kx679Inputs::changePace(uint32_t divider)
{
    const uint32_t control = m_registers.read<uint32_t>(Control);
    m_registers.write<uint32_t>(ClockGate, 0);
    m_registers.write<uint32_t>(Control, control & ~kRunning);
    m_registers.write<uint32_t>(TriggerGate, 0);
    m_registers.write<uint32_t>(Restart, 0x1F);
    m_registers.write<uint32_t>(ScanGate, 0);
    m_registers.write<uint32_t>(ConversionDivider, divider);
    m_registers.write<uint32_t>(ScanDivider, divider);
    m_registers.write<uint32_t>(Enable, 1);
    m_registers.write<uint32_t>(Load, 0x100);
    m_registers.write<uint32_t>(Control, (control | 3) & 0xCCCCFFEF);
    m_registers.write<uint32_t>(Load, 0x101);
}
