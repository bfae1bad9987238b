// GoogleTest prints results as the headers write them. It reaches each test with the precompiled headers.
#ifndef PRINT_RESULTS_H
#define PRINT_RESULTS_H

#include <ostream>

#include "zelk_results.h"

inline void PrintTo(ErrorCode result, std::ostream* stream)
{
    *stream << "0x" << std::hex << std::uppercase << uint32_t(result) << std::dec << std::nouppercase;
}

#endif
