// The three controls with clocked input, behind the calls that they have in common.
#ifndef CLOCKED_INPUTS_H
#define CLOCKED_INPUTS_H

#include <string>
#include <vector>

#include "zelkctrl.h"

struct InputShape {
    int32_t start;    // channel or port
    int32_t channels; // or ports
    int32_t section;  // scans; 0: as the control has it
    int32_t length;   // of the run; 0: without an end
    double rate;

    bool operator==(const InputShape&) const = default;
    std::string text() const
    {
        return std::to_string(channels) + " from " + std::to_string(start) + ", " + std::to_string(length) +
               " by " + std::to_string(section) + " at " + std::to_string(rate);
    }
};

struct ClockedInputCalls {
    using Shape = InputShape;

    ControlKindBit kind;
    EventId dataReady; // overrun, cache overflow and stopped follow
    ErrorCode (*prepare)(DaqCtrlBaseImpl*);
    ErrorCode (*start)(DaqCtrlBaseImpl*);
    ErrorCode (*runOnce)(DaqCtrlBaseImpl*); // null when it has none
    ErrorCode (*stop)(DaqCtrlBaseImpl*);
    void (*release)(DaqCtrlBaseImpl*);
    ErrorCode (*status)(DaqCtrlBaseImpl*, int32_t* count, int32_t* offset);
    int32_t (*capacity)(DaqCtrlBaseImpl*);

    void (*shape)(DaqCtrlBaseImpl*, const InputShape&);
    InputShape (*shapeOf)(DaqCtrlBaseImpl*);
    // Appends what comes, without waiting.
    ErrorCode (*read)(DaqCtrlBaseImpl*, int32_t count, std::vector<double>& samples);
};

extern const ClockedInputCalls kBufferedAiCalls;
extern const ClockedInputCalls kWaveformAiCalls;
extern const ClockedInputCalls kBufferedDiCalls;

#endif
