// Simulated cards for any program, which need not know of them:
//
//     LD_PRELOAD=libzelsim.so ZEL_SIM_CARDS="KX-679 KX-679 Lumo-334" program
//
// The program finds a card or a remote module for each name, with the device numbers 0, 1 and so on, wired as
// its modules' `joinBench` says.
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

#include <sstream>

#include "sim/kernel.h"

namespace {

uint32_t findProduct(const std::string& name)
{
    for (const sim::Family* family : sim::families()) {
        for (const sim::Product& product : family->products) {
            if (product.name == name) {
                return product.id;
            }
        }
    }
    return 0;
}

std::unique_ptr<sim::Kernel> startMachine()
{
    const char* names = getenv("ZEL_SIM_CARDS");
    if (!names) {
        return nullptr;
    }
    auto kernel = std::make_unique<sim::Kernel>();
    std::istringstream words(names);
    for (std::string name; words >> name;) {
        const auto remoteProducts = sim::ethercat::products();
        const auto remote = std::ranges::find(remoteProducts, name, &sim::ethercat::Product::name);
        if (const uint32_t product = findProduct(name)) {
            kernel->plugIn(product).joinBench();
        } else if (remote != remoteProducts.end()) {
            kernel->hangOnBus(remote->id).joinBench();
            kernel->onPause(usleep); // the driver's monitor would spin if pauses took no time
        } else {
            fprintf(stderr, "ZEL_SIM_CARDS: there is no simulated %s\n", name.c_str());
            exit(2);
        }
    }
    kernel->run();
    return kernel;
}

std::unique_ptr<sim::Kernel> machine = startMachine();

// A child has a copy without the threads. When it ends, the machine and its folder stay the parent's.
const int forks = pthread_atfork(nullptr, nullptr, [] { (void)machine.release(); });

} // namespace
