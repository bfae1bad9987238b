// The two controls with clocked output, behind the calls that they have in common.
#ifndef CLOCKED_OUTPUTS_H
#define CLOCKED_OUTPUTS_H

#include <string>
#include <vector>

#include "zelkctrl.h"

struct OutputShape {
    int32_t start;    // channel or port
    int32_t channels; // or ports
    int32_t section;  // scans
    int32_t sections; // of the buffer
    bool isEndless;
    double rate;

    bool operator==(const OutputShape&) const = default;
    std::string text() const
    {
        return std::to_string(channels) + " from " + std::to_string(start) + ", " + std::to_string(sections) +
               " of " + std::to_string(section) + (isEndless ? " endless" : "") + " at " +
               std::to_string(rate);
    }
};

struct ClockedOutputCalls {
    using Shape = OutputShape;

    ControlKindBit kind;
    EventId transmitted; // underrun, cache emptied, transmission stopped and stopped follow
    ErrorCode (*prepare)(DaqCtrlBaseImpl*);
    ErrorCode (*start)(DaqCtrlBaseImpl*);
    ErrorCode (*runOnce)(DaqCtrlBaseImpl*);
    ErrorCode (*stop)(DaqCtrlBaseImpl*, int32_t action);
    void (*release)(DaqCtrlBaseImpl*);
    ErrorCode (*status)(DaqCtrlBaseImpl*, int32_t* count, int32_t* offset);
    int32_t (*capacity)(DaqCtrlBaseImpl*);

    void (*shape)(DaqCtrlBaseImpl*, const OutputShape&);
    OutputShape (*shapeOf)(DaqCtrlBaseImpl*);
    ErrorCode (*write)(DaqCtrlBaseImpl*, std::vector<double>& samples);
};

extern const ClockedOutputCalls kBufferedAoCalls;
extern const ClockedOutputCalls kBufferedDoCalls;

#endif
