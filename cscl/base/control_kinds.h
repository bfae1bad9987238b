// The kinds of controls, one row each: what a control binds to, and how it is made.
#ifndef CSCL_CONTROL_KINDS_H
#define CSCL_CONTROL_KINDS_H

#include "user/daq_module.h"

class DaqCtrlBaseImpl;

struct ControlKind {
    uint32_t bit; // of the `Ctrl...` values
    ModuleType module;
    bool canOnlyRead; // does its work on a device that is open for reading, too
    DaqCtrlBaseImpl* (*make)(const ControlKind& kind);
};

// Null for a value that is not exactly one kind.
const ControlKind* findControlKind(uint32_t bit);

// The bits of all kinds of controls that can work with this module.
uint32_t suitableKinds(DaqModule& module);

// The bits of the kinds of controls that can work with one counter of a counter module.
uint32_t counterKinds(DaqModule& module, int32_t counter);

// What a counter has to be able to do for a kind of counter control.
CounterCapability WantedCapability(uint32_t kind);

#endif
