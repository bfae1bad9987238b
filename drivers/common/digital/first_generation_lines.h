// The digital lines of the multifunction cards of the first generation, which differ in their blocks alone:
// three ports whose halves are inputs or outputs, or on some products two input ports and one output port.
#ifndef FIRST_GENERATION_LINES_H
#define FIRST_GENERATION_LINES_H

#include "drivers/common/digital/dio_module.h"
#include "product_id.h"

// Offsets in the block, and the products that differ.
struct FirstGenerationSheet {
    uint32_t openStates;
    uint32_t directions;
    uint32_t inversion;
    uint32_t outputCopy;
    uint32_t edges;
    uint32_t filterMasks;
    uint32_t blockTime;
    uint32_t snapshots;
    uint32_t changeMasks;
    uint32_t patternMasks;
    uint32_t patternValues;
    uint32_t eventWords;

    uint32_t withFixedPorts;
    std::initializer_list<uint32_t> withOpenStates;
    uint32_t openStatesSince; // this version of the firmware
};

class FirstGenerationLines final : public DioModule {
public:
    FirstGenerationLines(DeviceModule& device, const FirstGenerationSheet& sheet);

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode accessMissingOpenStates(const PropertyAccess& access) const;
};

#endif
