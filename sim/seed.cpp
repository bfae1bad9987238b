#include "sim/seed.h"

// The file that the build has made, byte for byte.
asm(".pushsection .rodata\n"
    "seedBegin: .incbin \"orvello.config.db\"\n"
    "seedEnd:\n"
    ".popsection\n");

extern "C" [[gnu::visibility("hidden")]] const char seedBegin[];
extern "C" [[gnu::visibility("hidden")]] const char seedEnd[];

std::string_view sim::seedDatabase()
{
    return {seedBegin, seedEnd};
}
