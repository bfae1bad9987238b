#include "drivers/common/clocked/ring_size.h"

#include <algorithm>

uint64_t RingDemand::timesFor(uint64_t seconds, uint64_t samples, uint64_t least, uint64_t most) const
{
    const uint64_t wanted = seconds * samplesPerSecond;
    const uint64_t times = wanted / samples + (wanted % samples != 0);
    return std::max(least, std::min(most, times));
}

uint64_t repeatNever(const RingDemand&, uint64_t)
{
    return 1;
}

uint64_t repeatForASecond(const RingDemand& demand, uint64_t samples)
{
    return demand.cycles == 1 ? 1 : demand.timesFor(1, samples, 2, kMostRepeats);
}

uint64_t repeatUpToCycles(const RingDemand& demand, uint64_t samples)
{
    const uint64_t most = demand.cycles == 0 ? kMostRepeats : std::min(kMostRepeats, demand.cycles);
    const uint64_t least = demand.sections == 1 ? std::min<uint64_t>(2, most) : 1;
    return demand.timesFor(1, samples, least, most);
}

// What gives way when memory is short: the repeats of a finite acquisition, the sections of an endless one.
uint64_t ringSize(const RingDemand& demand, const RingSizing& sizing, uint32_t attempt)
{
    const auto afterAttempts = [&](uint64_t factor) {
        for (uint32_t i = 0; i < attempt && factor != 0; i++) {
            factor = lowered(factor, sizing);
        }
        return factor;
    };
    if (demand.sections != 0) {
        const uint64_t record = boundedProduct(demand.sections, demand.section());
        return boundedProduct(record, afterAttempts(sizing.repeats(demand, record)));
    }
    const uint64_t samples = afterAttempts(sectionsOfASecond(demand, sizing)) * demand.section();
    return samples == 0 ? 0 : samples * sizing.repeats(demand, samples);
}

uint64_t sectionsOfASecond(const RingDemand& demand, const RingSizing& sizing)
{
    const uint64_t section = demand.section();
    uint64_t sections = std::max<uint64_t>(2, demand.samplesPerSecond / section);
    if (sections * section * sizing.repeats(demand, sections * section) < demand.samplesPerSecond) {
        sections++; // the repeats don't bring what is missing
    }
    if (sections * section < sizing.leastSamples) {
        sections = sizing.leastSamples / section;
    }
    sections = std::min(sections, sizing.mostSamples / section);
    return std::max<uint64_t>(sections, sizing.leastSections);
}

uint64_t lowered(uint64_t factor, const RingSizing& sizing)
{
    return factor > sizing.halvedAbove ? factor / 2 : factor - 1;
}

uint64_t boundedProduct(uint64_t left, uint64_t right)
{
    uint64_t product;
    return __builtin_mul_overflow(left, right, &product) ? UINT64_MAX : product;
}
