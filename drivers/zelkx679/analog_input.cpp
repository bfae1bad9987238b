#include "drivers/zelkx679/analog_input.h"

namespace {

constexpr uint32_t kRunning = 1; // in the control register

} // namespace

// The bounds themselves warn, too.
ErrorCode Kx679Inputs::adjustScanRate(double& rate) const
{
    const Bounds& rates = m_bufferedSpec.clock.rates;
    const bool inside = rates.low < rate && rate < rates.high;
    FirstGenerationInputs::adjustScanRate(rate);
    return inside ? Success : WarningPropValueOutOfRange;
}

bool Kx679Inputs::isPacerRunning() const
{
    return (m_registers.read<uint32_t>(Control) & kRunning) != 0;
}

void Kx679Inputs::startPacer(uint32_t row, uint32_t divider)
{
    writeRegisters({{ClockGate, 0},
                    {TriggerGate, 0},
                    {ScanGate, 0},
                    {SectionGate, 0},
                    {Restart, 0xFF},
                    {ChannelRow, row},
                    {ConversionDivider, divider},
                    {ScanDivider, divider},
                    {Enable, 1},
                    {Load, 0x100}});
    const uint32_t control = m_registers.read<uint32_t>(Control);
    writeRegisters({{Control, (control | 3) & 0xCCCCFEEF}, {Load, 0x101}});
}

void Kx679Inputs::loadPace()
{
    const uint32_t divider = m_kernel.read<uint32_t>(m_autoConvert.divider);
    const uint32_t control = m_registers.read<uint32_t>(Control);
    writeRegisters({{ClockGate, 0},
                    {Control, control & ~kRunning},
                    {TriggerGate, 0},
                    {Restart, 0x1F},
                    {ScanGate, 0},
                    {ConversionDivider, divider},
                    {ScanDivider, divider},
                    {Enable, 1},
                    {Load, 0x100},
                    {Control, (control | 3) & 0xCCCCFFEF},
                    {Load, 0x101}});
}
