// The two counters of the KX-655 and QD-655.
#ifndef KX655_COUNTERS_H
#define KX655_COUNTERS_H

#include "drivers/common/counter/first_generation_measurement.h"

constexpr auto kCounterSettings = firstGeneration::multifunctionSettings(0x2C4, WarningParamOutOfRange);

constexpr CounterSpec kCounters = firstGeneration::multifunctionCounters(kCounterSettings);

#endif
