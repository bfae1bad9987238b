// The digital lines of the multifunction cards of the first generation, which differ in their blocks alone:
// three ports whose halves are inputs or outputs, or on some products two input ports and one output port.
#ifndef FIRST_GENERATION_LINES_H
#define FIRST_GENERATION_LINES_H

#include "drivers/common/digital/dio_module.h"
#include "product_id.h"

// Offsets in the block, and the products that differ.
struct FirstGenerationSheet {
    uint32_t settings; // where those of the lines begin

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
