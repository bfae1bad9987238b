#include "drivers/zelnm527/analog_input.h"

#include <bit>

namespace {

constexpr uint64_t kSecondsInRing = 2;
constexpr uint64_t kRepeatsOfACycle = 4;
constexpr uint64_t kRepeatsWithoutEnd = 20;
constexpr uint64_t kLastRound = 10;
constexpr uint64_t kLeastStoppedSection = 2048; // scans

// When memory is short, each round of attempts is content with a smaller part of the least repeats.
uint64_t repeatsInRound(const RingDemand& demand, uint64_t samples, uint64_t round)
{
    if (demand.cycles == 1) {
        return 2;
    }
    const uint64_t least = demand.cycles == 0 ? kRepeatsWithoutEnd : kRepeatsOfACycle * demand.cycles;
    return demand.timesFor(kSecondsInRing, samples, std::clamp<uint64_t>(least / round, 1, kMostRepeats),
                           kMostRepeats);
}

// Within a round, the sections become fewer.
uint64_t endlessRingSize(const RingDemand& demand, const RingSizing& sizing, uint32_t attempt)
{
    const uint64_t mostSections = sectionsOfASecond(demand, sizing);
    uint64_t sections = mostSections;
    uint64_t round = 1;
    for (uint32_t i = 0; i < attempt; i++) {
        sections = lowered(sections, sizing);
        if (sections == 0) {
            sections = mostSections;
            round++;
        }
    }
    const uint64_t samples = sections * demand.section();
    return round <= kLastRound ? samples * repeatsInRound(demand, samples, round) : 0;
}

} // namespace

uint64_t repeatForTwoSeconds(const RingDemand& demand, uint64_t samples)
{
    return repeatsInRound(demand, samples, 1);
}

// A scan has 1, 2, 4 or 8 channels.
ErrorCode Nm527Inputs::adjustScanCount(uint32_t start, uint32_t& count) const
{
    const ErrorCode warning = AiModule::adjustScanCount(start, count);
    const bool fits = std::has_single_bit(count);
    count = std::bit_floor(count);
    return warning == Success && !fits ? WarningPropValueConflict : warning;
}

// The kernel driver gets the level that the code stands for.
ErrorCode Nm527Inputs::completeSettings(InputSettings& send) const
{
    const ErrorCode result = AiModule::completeSettings(send);
    for (uint32_t trigger : m_bufferedSpec.settings.triggers) {
        const uint32_t level = trigger + m_spec.triggerLevel.value;
        const CodeScale scale = levelScale(send.get<SignalDrop>(trigger + TriggerSourceAt));
        send.set(level, scale.quantized(send.get<double>(level)));
    }
    return result;
}

// Short sections that a trigger stops take more room.
ErrorCode Nm527Inputs::chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples)
{
    if (demand.sections == 0) {
        samples = endlessRingSize(demand, m_bufferedSpec.sizing, attempt);
        return Success;
    }
    samples = ringSize(demand, m_bufferedSpec.sizing, attempt);
    if (demand.hasStopTrigger && demand.sectionLength < kLeastStoppedSection) {
        samples = boundedProduct(samples / demand.sectionLength, kLeastStoppedSection);
    }
    return Success;
}
