// The two counters of the KX-679 and QD-679.
#ifndef KX679_COUNTERS_H
#define KX679_COUNTERS_H

#include "drivers/common/counter/first_generation_measurement.h"

constexpr auto kCounterSettings = firstGeneration::multifunctionSettings(0x2D8, WarningPropValueOutOfRange);

constexpr CounterSpec kCounters = firstGeneration::multifunctionCounters(
    {.settings = kCounterSettings, .filterEnabled = 0x2CC, .filterTime = 0x2D0, .eventWords = 0x3D8});

#endif
