#include "drivers/zelkxdio/counters.h"

#include "drivers/common/device/device_module.h"

KxdioCounters::KxdioCounters(DeviceModule& device)
    : FirstGenerationCounters(device, device.kernel().productId() == ProductKX492 ? kCounters492 : kCounters)
{
}

// Timer frequencies are read for eight counters, those that the card lacks as 0.
ErrorCode KxdioCounters::accessProperty(const PropertyAccess& access)
{
    if (access.id != CFG_TmrFrequencyOfCounters || !access.reads()) {
        return CounterModule::accessProperty(access);
    }
    double frequencies[MAX_CNTR_CH_COUNT] = {};
    uint32_t size = sizeof frequencies;
    CounterModule::accessProperty({access.id, size, frequencies, OpGet});
    return access.answer(frequencies, MAX_CNTR_CH_COUNT);
}
