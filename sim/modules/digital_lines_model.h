// What a family's data sheet says of its digital lines. Fields are those of the shared block, with a byte for
// each port unless said otherwise; what a family does not have is left out.
#ifndef ZELK_SIM_DIGITAL_LINES_MODEL_H
#define ZELK_SIM_DIGITAL_LINES_MODEL_H

#include "sim/family.h"

namespace sim {

struct DigitalPorts {
    uint32_t count = 0;
    uint32_t registers = 0; // of a card
    uint8_t lines = 0xFF;   // that each port has
    uint32_t first = 0;     // by the count of requests and registers
};

struct BlockTimeModel {
    Field code = {};
    uint32_t count = 1; // that its request must give
    uint32_t start = 0; // the code at power-on
};

// The events of the lines, in the order of their pending words and of their snapshot records.
struct LineEvents {
    uint32_t words = 0;
    std::initializer_list<EventWords> rows = {};
    uint32_t portsInTurn = 0; // without rows: interrupt of the first line, change and pattern, port by port
    uint32_t snapshots = 0;   // the ports in the first record
    uint32_t recordSize = 0;
};

struct BlockWord {
    uint32_t offset = 0;
    uint32_t value = 0;
};

struct DigitalLinesModel {
    DigitalPorts inputs = {};
    DigitalPorts outputs = {};
    uint32_t outputCopy = 0;
    uint32_t inversion = 0; // of a USB module, whose kernel driver applies it

    // With directions, input and output port of one number are the same lines.
    Field directions = {};
    uint8_t firstDirection = AllLinesIn;
    bool directionCodes = false; // the block has 0x01 and 0x10 for the halves that are outputs, not a mask
    uint32_t descriptors = 0;    // registers, 16 bytes apart, that have such codes

    Field openStates = {};
    Field circuitTypes = {};
    Field initialStates = {}; // of a USB module, which keeps them without power
    Field filterMasks = {};
    BlockTimeModel blockTime = {};

    Field edgeCodes = {};  // an `ActiveSignal` for each interrupt;
    Field edgeChoice = {}; // elsewhere a mask of the lines whose edge is the falling one,
    Field rising = {};     // or a mask for each edge
    Field falling = {};
    Field gates = {};
    Field changeMasks = {};
    Field patternMasks = {};
    Field patternValues = {};
    LineEvents events = {};
    // Where the cards of a family differ, the kernel driver tells how: in these words.
    BlockWord words[9] = {};
};

} // namespace sim

#endif
