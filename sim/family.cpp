#include "sim/family.h"

namespace sim {

extern const Family kx679, kx655, kl236, kl247, kl258, rv862, rv302, kx621, kx970, nm527, kx606, kx634, kx648,
    kl980, rv874, rv896, kx693, kx615, kx981, kxdio, kxdioh, rv339, rv325, rv343, hz730, kx492b, kx459b,
    kx438b, koda161, koda173, koda185, koda214, koda226, koda238, koda249, koda253, koda268;

std::span<const Family* const> families()
{
    static constexpr const Family* kFamilies[] = {
        &kx679,   &kx655,   &kl236,   &kl247,   &kl258,   &rv862,   &rv302,  &kx621,  &kx970,   &nm527,
        &kx606,   &kx634,   &kx648,   &kl980,   &rv874,   &rv896,   &kx693,  &kx615,  &kx981,   &kxdio,
        &kxdioh,  &rv339,   &rv325,   &rv343,   &hz730,   &kx492b,  &kx459b, &kx438b, &koda161, &koda173,
        &koda185, &koda214, &koda226, &koda238, &koda249, &koda253, &koda268};
    return kFamilies;
}

const Family* familyOf(uint32_t productId)
{
    for (const Family* family : families()) {
        for (const Product& product : family->products) {
            if (product.id == productId) {
                return family;
            }
        }
    }
    return nullptr;
}

} // namespace sim
