// The configuration database of a new installation, with which each simulated machine starts. The library
// holds it, and so needs no file wherever it is installed.
#ifndef ZELK_SIM_SEED_H
#define ZELK_SIM_SEED_H

#include <string_view>

namespace sim {

std::string_view seedDatabase();

} // namespace sim

#endif
