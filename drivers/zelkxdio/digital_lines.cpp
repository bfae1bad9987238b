#include "drivers/zelkxdio/digital_lines.h"

#include "drivers/common/device/device_module.h"
#include "product_id.h"

namespace {

constexpr uint32_t kKx416Outputs = 12;

// While they are frozen, by a signal from outside, the outputs keep their levels.
constexpr uint32_t kCanFreeze = 0x74; // words of the block
constexpr uint32_t kFreezeEnabled = 0x238;
enum FreezeCommand : uint32_t { EnableFreeze = 0, DisableFreeze = 1, PollFreezeSignal = 2 };

constexpr EvenTimes kKx492Times(60);

constexpr uint32_t kCountedPorts = 12; // whose events have pending words
constexpr EventRow kOtherEvents[] = {{EvtPropertyChanged, 0}, {EvtCntOneShot0, 37, 8}, {EvtCntTimer0, 45, 8}};

// The ports from a register on, as far as they lie within the card's page.
uint32_t portsFrom(uint32_t firstRegister, uint32_t ports)
{
    return firstRegister <= RegWindow::page(1) - ports ? ports : 0;
}

DioSpec describe(const DaqKernStub& kernel)
{
    const uint32_t product = kernel.productId();
    const uint32_t inputs = portCountAt(kernel, 0x78);
    const uint32_t stated = portCountAt(kernel, 0x70);
    const uint32_t ports = stated != 0 ? stated : inputs;
    const uint32_t interrupts = portCountAt(kernel, 0x7C); // of a port's first line
    const uint32_t patterns = portCountAt(kernel, 0x80);
    const uint32_t changes = portCountAt(kernel, 0x84);
    const uint32_t filters = portCountAt(kernel, 0x88);
    const uint32_t inputRegisters = kernel.read<uint32_t>(0x640);
    const uint32_t outputRegisters = kernel.read<uint32_t>(0x644);
    const bool turnsPorts = product == ProductKX438 || product == ProductKX459;
    return {
        .inputs = {.ports = portsFrom(inputRegisters, ports),
                   .registers = inputRegisters,
                   .inversion = {0x25C, inputs}},
        .outputs = {.ports = portsFrom(outputRegisters, ports), .registers = outputRegisters, .copy = 0x26C},
        .directions = {{0x24C, turnsPorts ? ports : 0}, inHalves},
        .filter = {.masks = {0x29C, filters},
                   .blockTime = {0x2AC, filters != 0 ? 4u : 0u},
                   .timeCount = filters,
                   .scale = product == ProductKX492 ? &kKx492Times : &kThousandths},
        .edges = {.accepted = kOneEdge, .codes = {0x28C, interrupts}, .channelStep = kPortWidth},
        .changeMasks = {0x610, changes},
        .pattern = {.masks = {0x620, patterns}, .values = {0x630, patterns}},
        .events =
            {0x9D8,
             kPortEvents<1, kCountedPorts>,
             kOtherEvents,
             {.first = 0x2C4, .size = 18, .ports = inputs, .unused = interrupts + patterns + changes == 0}},
    };
}

} // namespace

Kx4xxLines::Kx4xxLines(DeviceModule& device)
    : DioModule(device, describe(device.kernel()))
{
}

ErrorCode Kx4xxLines::DoWriteBit(uint32_t port, uint32_t bit, uint8_t value)
{
    if (m_kernel.productId() == ProductKX416 && uint64_t(port) * kPortWidth + bit >= kKx416Outputs) {
        return ErrorParamOutOfRange;
    }
    return DioModule::DoWriteBit(port, bit, value);
}

// Ports that have no pending words offer handles, too.
bool Kx4xxLines::offersHandle(EventId id) const
{
    return isInRow(id, EvtDiintChannel000, kMaxPorts, kPortWidth) ||
           isInRow(id, EvtDiCosintPort000, kMaxPorts) || isInRow(id, EvtDiPmintPort000, kMaxPorts);
}

// Events of the counters take snapshots, too, as far as the block has records for them.
bool Kx4xxLines::takesSnapshots(EventId id) const
{
    return DioModule::takesSnapshots(id) || isInRow(id, EvtCntOneShot0, 8) || isInRow(id, EvtCntTimer0, 3);
}

ErrorCode Kx4xxLines::accessProperty(const PropertyAccess& access)
{
    if (access.id != CFG_DoFreezeEnabled && access.id != CFG_DoFreezeSignalState) {
        return DioModule::accessProperty(access);
    }
    if (m_kernel.read<uint32_t>(kCanFreeze) == 0) {
        return ErrorPropNotSpted;
    }
    if (access.id == CFG_DoFreezeEnabled) {
        return accessFreeze(access);
    }
    // All that the kernel driver tells of the signal is how the poll ends.
    return access.reads() ? access.answer(commandFreeze(PollFreezeSignal)) : ErrorPropReadOnly;
}

ErrorCode Kx4xxLines::accessFreeze(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(m_kernel.read<uint32_t>(kFreezeEnabled));
    }
    uint32_t enabled;
    if (ErrorCode result = access.take(enabled)) {
        return result;
    }
    return notify(access, commandFreeze(enabled != 0 ? EnableFreeze : DisableFreeze));
}

ErrorCode Kx4xxLines::commandFreeze(uint32_t command) const
{
    const uint32_t block[] = {command, 0, 0};
    return m_kernel.request(IOCTL_DIO_EXEC_DOFRZ, block) ? Success : ErrorDeviceIoTimeOut;
}
