// The simulated products that have a kind of module, as in `productsWith<sim::Counters>()`. Tests that walk
// them need no list of their own, and a new card is among them.
#ifndef PRODUCTS_H
#define PRODUCTS_H

#include <ostream>
#include <vector>

#include "product_id.h"
#include "sim/card.h"

template <class Module>
std::vector<ProductId> productsWith(bool (*suits)(const Module&) = [](const Module&) { return true; })
{
    std::vector<ProductId> products;
    sim::Clock clock;
    sim::Whims none;
    for (const sim::Family* family : sim::families()) {
        for (const sim::Product& product : family->products) {
            const sim::Card card({}, *family, product, clock, none);
            const auto* module = card.module<Module>();
            if (module && suits(*module)) {
                products.push_back(ProductId(product.id));
            }
        }
    }
    return products;
}

// Names the cases of a test, so that `ctest -R KX-679` finds them. Some models have two ids.
inline void PrintTo(ProductId id, std::ostream* stream)
{
    const auto& products = sim::familyOf(id)->products;
    *stream << std::ranges::find(products, uint32_t(id), &sim::Product::id)->name << "/0x" << std::hex
            << uint32_t(id);
}

#endif
