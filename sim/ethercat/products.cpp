// The simulated remote modules.
#include "product_id.h"
#include "sim/ethercat/analog.h"
#include "sim/ethercat/counters.h"

namespace sim::ethercat {

namespace {

template <class Kind, const auto&... model>
std::unique_ptr<Slave> make(const Place& place)
{
    return std::make_unique<Kind>(place, model...);
}

// clang-format off
// Lines, bytes of the image, first bit, step
constexpr DigitalModel k362   = {.inputs = {8, 1}};
constexpr DigitalModel k362V1 = {.inputs = {8, 16, 0, 16}};
constexpr DigitalModel k369   = {.inputs = {16, 2}};
constexpr DigitalModel k373   = {.outputs = {8, 1}};
constexpr DigitalModel k373V1 = {.outputs = {8, 16, 15, 16}};
constexpr DigitalModel k385   = {.outputs = {16, 2}};
constexpr DigitalModel k391   = {.inputs = {2, 1}, .outputs = {4, 1}, .guarded = true};
constexpr DigitalModel k308   = {.inputs = {0, 24}};
constexpr DigitalModel k317   = {.inputs = {4, 32, 80, 16}};

// Channels, bytes of a record, range at first, sub-index of the rate, burn-out, firmware
constexpr AnalogModel k322      = {4, 10, 0x3A6, 17, true};
constexpr AnalogModel k334      = {6,  4, 0x143,  1};
constexpr AnalogModel k334C     = {6,  4, 0x180, 17, true};
constexpr AnalogModel k334V     = {6,  4, 0x143, 17};
constexpr AnalogModel k334H     = {4,  4, 0x143};
constexpr AnalogModel k341      = {6, 10, 0x140, 17, true};
constexpr AnalogModel kNewer341 = {6, 10, 0x140, 17, true, "D2.23"};
constexpr AnalogModel k356      = {4,  4, 0x180};

constexpr Product kProducts[] = {
    {ProductBrix362,   "Brix-362",   0x60362, make<DigitalLines, k362>},
    {ProductBrix373,   "Brix-373",   0x60373, make<DigitalLines, k373>},
    {ProductBrix373SO, "Brix-373SO", 0x60373, make<DigitalLines, k373>},
    {ProductBrix322,   "Brix-322",   0x60322, make<AnalogInputs, k322>},
    {ProductBrix334,   "Brix-334",   0x60334, make<AnalogInputs, k334>},
    {ProductBrix341,   "Brix-341",   0x60341, make<AnalogInputs, k341>},
    {ProductBrix356,   "Brix-356",   0x60356, make<AnalogOutputs, k356>},
    {ProductBrix312,   "Brix-312",   0x60312, make<UpDownCounters>},
    {ProductBrix308,   "Brix-308",   0x60308, make<Meter, k308>},
    {ProductBrix317,   "Brix-317",   0x60317, make<Meter, k317>},
    {ProductBrix369,   "Brix-369",   0x60369, make<DigitalLines, k369>},
    {ProductBrix385,   "Brix-385",   0x60385, make<DigitalLines, k385>},
    {ProductBrix385SO, "Brix-385SO", 0x60385, make<DigitalLines, k385>},
    {ProductBrix334C,  "Brix-334C",  0x60334, make<AnalogInputs, k334C>},
    {ProductBrix334V,  "Brix-334V",  0x60334, make<AnalogInputs, k334V>},
    {ProductLumo362,   "Lumo-362",   0x70362, make<DigitalLines, k362>},
    {ProductLumo373,   "Lumo-373",   0x70373, make<DigitalLines, k373>},
    {ProductLumo373SO, "Lumo-373SO", 0x70373, make<DigitalLines, k373>},
    {ProductLumo322,   "Lumo-322",   0x70322, make<AnalogInputs, k322>},
    {ProductLumo334,   "Lumo-334",   0x70334, make<AnalogInputs, k334>},
    {ProductLumo341,   "Lumo-341",   0x70341, make<AnalogInputs, kNewer341>},
    {ProductLumo356,   "Lumo-356",   0x70356, make<AnalogOutputs, k356>},
    {ProductLumo312,   "Lumo-312",   0x70312, make<UpDownCounters>},
    {ProductLumo308,   "Lumo-308",   0x70308, make<Meter, k308>},
    {ProductLumo317,   "Lumo-317",   0x70317, make<Meter, k317>},
    {ProductLumo369,   "Lumo-369",   0x70369, make<DigitalLines, k369>},
    {ProductLumo385,   "Lumo-385",   0x70385, make<DigitalLines, k385>},
    {ProductLumo385SO, "Lumo-385SO", 0x70385, make<DigitalLines, k385>},
    {ProductLumo334C,  "Lumo-334C",  0x70334, make<AnalogInputs, k334C>},
    {ProductLumo334V,  "Lumo-334V",  0x70334, make<AnalogInputs, k334V>},
    {ProductLumo334H,  "Lumo-334H",  0x70334, make<AnalogInputs, k334H>},
    {ProductLumo327,   "Lumo-327",   0x70327, make<EncoderInput>},
    {ProductLumo391,   "Lumo-391",   0x70391, make<DigitalLines, k391>},
};
// clang-format on

} // namespace

const Product kOlder362 = {ProductBrix362, "Brix-362", 0x4B200362, make<DigitalLines, k362V1>};
const Product kOlder373 = {ProductLumo373, "Lumo-373", 0x4B200373, make<DigitalLines, k373V1>};

std::span<const Product> products()
{
    return kProducts;
}

} // namespace sim::ethercat
