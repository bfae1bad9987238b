// What a family's data sheet says of clocked acquisition into a ring of samples.
#ifndef ZELK_SIM_CLOCKED_INPUT_MODEL_H
#define ZELK_SIM_CLOCKED_INPUT_MODEL_H

#include <stdint.h>

#include "linux/ioctls.h"
#include "sim/memory.h"
#include "zelkctrl.h"

namespace sim {

class Card;

// The requests and events of one kind of clocked input.
struct InputKind {
    uint32_t setParameters;
    uint32_t setRing;
    uint32_t execute;
    EventId dataReady;
    EventId overrun;
    EventId stopped;
};

constexpr InputKind kAnalogAcquisition = {IOCTL_FAI_SET_PARAM,    IOCTL_FAI_SET_BUFFER, IOCTL_FAI_EXEC,
                                          EvtBufferedAiDataReady, EvtBufferedAiOverrun, EvtBufferedAiStopped};

// Where the settings stand in the parameter block that a driver sends; -1 for what the block lacks.
struct ParameterLayout {
    uint32_t size = 0;
    int32_t mark = -1; // a word that must hold 0x100
    int32_t start = -1;
    int32_t count = -1;
    int32_t mask = -1; // of the enabled channels
    int32_t clockSource = -1;
    int32_t rate = -1;          // scans per second, f64
    int32_t sectionLength = -1; // scans
    int32_t sectionCount = -1;  // of a record; 0: without end
    int32_t cycles = -1;        // records; 0: without end
    bool oneRecord = false;     // whatever the cycles say
    int32_t ringLength = -1;    // samples
    uint32_t triggers[2] = {};  // of a module in a chassis
};

// An entry of the table in which the kernel describes each record.
struct RecordLayout {
    uint32_t table = 0; // in the shared block
    uint32_t entries = 1024;
    uint32_t size = 0;
    bool timeStamp = false; // 56 bits at its beginning
    uint32_t flags = 0;     // a byte
    uint8_t open = 0;       // the flag of a record in use
    uint8_t closed = 0;     // the flag of a record to which nothing will be added
    uint32_t offset = 0;    // in the ring, of the next unread sample
    uint32_t written = 0;   // samples so far
    uint32_t read = 0;      // samples that the driver took
    bool longCounts = true; // 64 bits each
};

// The divider that makes the conversion clock of most cards.
struct ClockDivider {
    double timeBase = 0; // Hz; 0: the one that the chassis gives the module
    uint32_t word = 0;   // in the parameter block
    bool lessOne = true; // the word is the divider less 1
    bool shared = false; // the channels of a scan are converted one after the other, not all at once
};

// Marks of what happened during an acquisition, in a buffer that the driver provides. All but the first are
// words of a record.
struct MarkModel {
    uint32_t capacity = 0; // in the shared block: of the buffer, in marks; 0: there are no marks
    uint32_t written = 0;
    uint32_t next = 0;        // in the buffer
    uint32_t firstSample = 0; // of the record since the start, 64 bits
};

// Offsets in the shared block; 0 for what the family does not have.
struct ClockedInputModel {
    InputKind kind = kAnalogAcquisition;
    ParameterLayout layout = {};
    uint32_t parameters = 0; // the parameter block in force
    ClockDivider divider = {};
    // The scans per second that another kind of clock makes of what the driver has put into the block and
    // into the registers.
    double (*scanRate)(const Memory& parameters, const Card& card) = nullptr;
    bool driverRing = false;         // the driver provides the ring
    bool delaysCountSamples = false; // those of the triggers; else scans
    bool waitsForRoom = false; // at a full ring the card keeps its samples, until the driver lets it resume

    uint32_t state = 0;
    uint32_t ringLength = 0;
    uint32_t overrun = 0; // offset, then count
    uint32_t holdOpenRecords = 0;
    uint32_t unit = 0;      // of what an open record reports
    uint32_t anyCount = 0;  // not 0 after a run: its last samples need not fill a unit
    uint32_t stopCount = 0; // the most samples that can be left when it has stopped
    uint32_t recordCount = 0;

    // How a driver learns of new samples: from the table of records, and on some cards from a counter.
    uint32_t firstRecord = 0;
    uint32_t lastRecord = 0;    // when it differs from the first
    uint32_t stoppedRecord = 0; // the last one that got samples, when the acquisition has stopped
    RecordLayout record = {};
    MarkModel marks = {};
    uint32_t available = 0; // that counter
    // Other cards have two positions in the ring.
    uint32_t writePosition = 0;
    uint32_t readPosition = 0;
    uint32_t wrapped = 0;
    uint32_t startTime = 0;    // microseconds, of the first sample
    uint32_t startTicks = 0;   // or the value of the card's counter
    uint32_t startSeconds = 0; // f64, for the driver, which finds 0 here

    uint32_t eventWords = 0; // data ready, overrun, stopped, cache overflow; 0: the family lists them
};

} // namespace sim

#endif
