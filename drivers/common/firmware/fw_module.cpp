#include "drivers/common/firmware/fw_module.h"

#include "drivers/common/device/device_module.h"
#include "drivers/common/firmware/flash_item.h"

FwModule::FwModule(DeviceModule& device, const FwSpec& spec)
    : FwModule(device, spec.englishOnly)
{
    add(std::make_unique<FlashItem>(device, spec, modelOf(spec)));
}

FwModule::FwModule(DeviceModule& device, bool englishOnly)
    : FwFrame(device.getMode(), englishOnly)
    , ModulePart(device)
{
}

// The last model stands for every device that no other one fits.
const FwModel& FwModule::modelOf(const FwSpec& spec) const
{
    return *std::find_if(spec.models.begin(), spec.models.end() - 1, [this](const FwModel& model) {
        const BoardVariant& variant = model.variant;
        return model.product == m_kernel.productId() &&
               (!variant.at || m_kernel.read<uint16_t>(variant.at) == variant.code);
    });
}
