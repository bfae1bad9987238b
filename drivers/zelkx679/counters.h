// The two counters of the KX-679 and QD-679.
#ifndef KX679_COUNTERS_H
#define KX679_COUNTERS_H

#include "drivers/common/counter/first_generation_measurement.h"

constexpr auto kCounterSettings = firstGeneration::multifunctionSettings(0x2D8, WarningPropValueOutOfRange);

constexpr CounterSpec kCounters = firstGeneration::multifunctionCounters(kCounterSettings);

#endif
