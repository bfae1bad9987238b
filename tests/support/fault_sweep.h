// Runs a scene on every family of devices, again and again, with one call to the machine failing each time.
//
//     sweepModules<DaqAiModule>([](DaqAiModule& inputs, sim::Card& card, MachineFault& fault) {
//         fault.arm();
//         ...
//     });
#ifndef FAULT_SWEEP_H
#define FAULT_SWEEP_H

#include "sim/kernel.h"
#include "tests/support/machine_fault.h"
#include "tests/support/plug_in.h"

// With the first product of each.
inline void forEachFamily(const std::function<void(sim::Card&)>& check)
{
    for (const sim::Family* family : sim::families()) {
        SCOPED_TRACE(family->products.begin()->name);
        sim::Kernel kernel;
        const PlugIn stays(family->driver);
        check(kernel.plugIn(family->products.begin()->id));
    }
}

// For the families that have such a module. Each run has the device opened anew, and must leave nothing open.
template <class Module>
void sweepModules(const std::function<void(Module&, sim::Card&, MachineFault&)>& scene)
{
    forEachFamily([&](sim::Card& card) {
        MachineFault::sweep([&](MachineFault& fault) {
            const OpenDevice device(card);
            if (Module* const module = device.module<Module>()) {
                scene(*module, card, fault);
            }
        });
    });
}

#endif
