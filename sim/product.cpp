#include "sim/product.h"

#include <algorithm>
#include <iterator>

namespace sim {

namespace {

// clang-format off
constexpr Product kProducts[] = {
    //                                 block  board  board     firmware   interrupt  base       register
    // name      id     driver       size   id     version   version               addresses  pages
    {"KX-679",   0x812, "zelkx679",  1076,  0x14,  0x20,     0x24,      0x2C,      0x30,      2},
};
// clang-format on

} // namespace

const Product* findProduct(uint32_t id)
{
    const auto* product = std::find_if(std::begin(kProducts), std::end(kProducts),
                                       [&](const Product& candidate) { return candidate.id == id; });
    return product == std::end(kProducts) ? nullptr : product;
}

} // namespace sim
