#include "drivers/zelkoda/converter_setup.h"

#include <algorithm>

namespace {

enum Register : uint16_t { BufferedChannels = 0, ConversionMode = 2 };

constexpr uint32_t kConfigurationWords = 32;

ErrorCode writeRegister(const ModuleController& controller, Register number, uint32_t value)
{
    const ErrorCode result =
        controller.write(ControlTransfer::Converters,
                         {.request = ControlTransfer::WriteRegister, .address = number, .data = {value}});
    return result ? result : controller.waitUntilReady();
}

} // namespace

ErrorCode convertFreely(const ModuleController& controller, uint32_t mode)
{
    const ErrorCode result = writeRegister(controller, BufferedChannels, 0);
    return result ? result : writeRegister(controller, ConversionMode, mode);
}

ErrorCode readConfiguration(const ModuleController& controller, ControlTransfer& configuration)
{
    configuration = {.request = kAllWords, .address = kConfiguration};
    return controller.read(ControlTransfer::Converters, configuration);
}

ErrorCode writeConfiguration(const ModuleController& controller, const ControlTransfer& configuration)
{
    ControlTransfer transfer = {.request = kAllWords, .address = kSetConfiguration};
    std::copy_n(configuration.data, kConfigurationWords, transfer.data);
    return controller.write(ControlTransfer::Converters, transfer);
}
