// What the buffered controls differ in that is data: their events, and how their module tells that it has
// stopped.
#ifndef CSCL_BUFFERED_KIND_H
#define CSCL_BUFFERED_KIND_H

#include <span>

#include "xdev/module_buffer.h"

// How a kernel event reaches the program's handlers.
struct BufferedEvent {
    enum How {
        Plain = 0,
        Acknowledge = 1, // at the module, after the handlers have run
        // Counts whole scans and stays away when there is none. Acknowledged unless a handler took data.
        Data = 2,
        End = 3, // once a run, when the state shows that it is over
    };
    // The last of the arguments that the module's status fills.
    enum Tells { Nothing, Offset, Count, MarkCount };

    EventId event;
    How how = Plain;
    Tells tells = Nothing;
    EventId status = event; // the event whose status that is
};

// The records that handlers of inputs and outputs receive are this one, or its beginning.
struct BufferedEventArgs {
    EventId id;
    int32_t offset = 0;
    int32_t count = 0;
    int32_t markCount = 0;
};
static_assert(sizeof(BufferedEventArgs) == sizeof(BfdAiEventArgs));

// The words of an event's status. All kinds of modules have the first two, inputs all.
enum StatusWord { DataCountWord, DataOffsetWord, MarkCountWord, InputStoppedWord, RecordCountWord };
// Of the event that tells of the stop.
constexpr uint32_t kOutputStoppedWord = 0;
constexpr uint32_t kCounterStoppedWord = 2;

struct BufferedKind {
    std::span<const BufferedEvent> events; // the first one reports data
    bool hasReaders = false;               // threads that wait for data, or for the stop
    EventId stopped;                       // its status tells whether the hardware has stopped
    uint32_t stoppedWord;                  // which word of the status does
    bool preparesEachRun = false;          // else only the first, and the next after a change of settings
    uint32_t laneCount = 1;                // streams of data, each with events of its own
    EventId underrun = {};                 // of an output
    ModuleBuffer::Which buffer = ModuleBuffer::Main;
};

// Analog and digital inputs have the same events in the same order, and so have the outputs.
template <EventId dataReady>
constexpr BufferedEvent kInputEvents[] = {
    {dataReady, BufferedEvent::Data, BufferedEvent::MarkCount},
    {EventId(dataReady + 1), BufferedEvent::Acknowledge, BufferedEvent::Count}, // overrun
    {EventId(dataReady + 2), BufferedEvent::Acknowledge},                       // cache overflow
    {EventId(dataReady + 3), BufferedEvent::End, BufferedEvent::MarkCount},     // stopped
};

template <EventId transmitted>
constexpr BufferedEvent kOutputEvents[] = {
    {transmitted, BufferedEvent::Data, BufferedEvent::Count},
    {EventId(transmitted + 1), BufferedEvent::Acknowledge, BufferedEvent::Count},      // underrun
    {EventId(transmitted + 2), BufferedEvent::Acknowledge},                            // cache emptied
    {EventId(transmitted + 3), BufferedEvent::End, BufferedEvent::Count, transmitted}, // transfer stopped
    {EventId(transmitted + 4), BufferedEvent::End, BufferedEvent::Count, transmitted}, // stopped
};

#endif
