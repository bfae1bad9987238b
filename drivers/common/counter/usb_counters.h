// The two counters of the USB modules for digital I/O. They are read by request, and measure a frequency by
// its period or by counting, as the kernel driver has chosen.
#ifndef USB_COUNTERS_H
#define USB_COUNTERS_H

#include "drivers/common/counter/counter_module.h"

namespace usbCounters {

constexpr WordRule kMethod = oneOf<FmAutomatic, FmCountCollection, FmPeriod>;

constexpr Conversion kCollectionPeriod = {
    .lowest = {0, 0},
    .highest = {65535, 65535},
    .toCode = [](double milliseconds) { return milliseconds; },
    .toValue = [](double code) { return code; },
};

} // namespace usbCounters

// Where the block tells, for each counter, how to take what was measured.
struct UsbMeasurementSpec {
    uint32_t corrections;    // bytes; not 0: the period is a tick too long
    uint32_t methodsInForce; // words
};

class UsbCounters : public CounterModule {
public:
    UsbCounters(DeviceModule& device, const CounterSpec& spec, const UsbMeasurementSpec& measurement);

    ErrorCode EcRead(uint32_t first, uint32_t count, uint32_t* values) override;
    ErrorCode FmRead(uint32_t first, uint32_t count, double* hertz) override;

private:
    double frequency(uint32_t counter, uint32_t measured) const;

    const UsbMeasurementSpec& m_measurement;
};

#endif
