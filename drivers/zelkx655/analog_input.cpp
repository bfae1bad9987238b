#include "drivers/zelkx655/analog_input.h"

namespace {

// In the clock gate
constexpr uint32_t kRunning = 1;
constexpr uint32_t kTriggered = 0x100;

// Words of the shared block
constexpr uint32_t kAnyCount = 0x144;
constexpr uint32_t kUnit = 0x148;

} // namespace

RingProgress::Unread UnitRing::unread() const
{
    const bool anyCount = m_kernel.read<uint32_t>(kAnyCount) != 0;
    const uint32_t unit = anyCount ? 1 : m_kernel.read<uint32_t>(kUnit);
    const auto [count, offset] = PointerRing::unread();
    return {unit == 0 ? 0 : uint32_t(upToWholeUnit(passed(), count, unit)), offset};
}

bool Kx655Inputs::isPacerRunning() const
{
    return (m_registers.read<uint32_t>(ClockGate) & kRunning) != 0;
}

void Kx655Inputs::startPacer(uint32_t row, uint32_t divider)
{
    const uint32_t gate = m_registers.read<uint32_t>(ClockGate) & ~(kRunning | kTriggered);
    m_registers.write(ClockGate, gate);
    const uint32_t control = m_registers.read<uint32_t>(Control);
    writeRegisters({{Control, control},
                    {TriggerGate, 0},
                    {ScanGate, 0},
                    {SectionGate, 0},
                    {Restart, 0x1F},
                    {ChannelRow, row},
                    {ConversionDivider, divider},
                    {ScanDivider, divider},
                    {Enable, 1},
                    {Load, 0x100},
                    {Control, (control | 1) & 0xCCCCFEEF},
                    {ClockGate, gate | kRunning},
                    {Load, 0x101}});
}

void Kx655Inputs::loadPace()
{
    const uint32_t divider = m_kernel.read<uint32_t>(m_autoConvert.divider);
    writeRegisters({{ClockGate, m_registers.read<uint32_t>(ClockGate) & ~kTriggered},
                    {Control, 0},
                    {TriggerGate, 0},
                    {Restart, 0x1F},
                    {ScanGate, 0},
                    {ConversionDivider, divider},
                    {ScanDivider, divider},
                    {Enable, 1},
                    {Load, m_registers.read<uint32_t>(Load) | 0x100},
                    {Control, 1},
                    {Load, m_registers.read<uint32_t>(Load) | 0x101}});
}
