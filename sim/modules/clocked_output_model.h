// What a family's data sheet says of clocked output from a ring of samples, analog or digital.
#ifndef ZELK_SIM_CLOCKED_OUTPUT_MODEL_H
#define ZELK_SIM_CLOCKED_OUTPUT_MODEL_H

#include <stdint.h>

#include "zelkctrl.h"

namespace sim {

class Memory;

// What tells analog output from digital output.
struct OutputKind {
    uint32_t sampleSize;
    uint32_t setParameters; // requests
    uint32_t setRing;
    uint32_t execute;
    EventId firstEvent; // data transmitted; underrun, cache emptied, transmission stopped and stopped follow
    bool sectionsCountScans = false; // else samples
};

// Where the settings stand in the parameter block that a driver sends; 0 for what the block lacks. The first
// channel and the number of channels are its words 1 and 2.
struct OutputParameters {
    uint32_t size = 0;
    bool marked = false; // its first word must hold 0x100
    uint32_t clockSource = 0;
    uint32_t rate = 0; // scans per second, f64
    uint32_t divider = 0;
    uint32_t sectionLength = 0; // samples
    uint32_t ringLength = 0;    // samples
    uint32_t sectionCount = 0;  // of a record, where that is not the whole ring
    uint32_t cycles = 0;        // times that a finite output plays its record; 0: until it is stopped
    uint32_t triggers[2] = {};  // action, source, edge, delay in scans
};

// Offsets in the shared block.
struct ClockedOutputModel {
    OutputParameters layout = {};
    uint32_t parameters = 0; // the parameter block in force
    // The scans per second that the card's own clock makes of the divider's word and the other parameters.
    // Without it, the word divides the time base that the chassis gives the module.
    double (*scanRate)(uint32_t divider, const Memory& parameters) = nullptr;

    uint32_t state = 0; // 0: there is no clocked output
    uint32_t ringLength = 0;
    uint32_t userPosition = 0;
    uint32_t kernelPosition = 0;
    uint32_t wrapped = 0;
    uint32_t eventWords = 0;       // transmitted, underrun, transmission stopped, stopped, cache emptied
    bool eventsByTheirIds = false; // the words are in the order of the events' ids
};

// A clock that counts from the divider's word down to 0.
template <uint32_t hertz>
double countingDown(uint32_t divider, const Memory&)
{
    return hertz / (divider + 1.0);
}

} // namespace sim

#endif
