// Counts the pulses at the input of a device's counter 0 for a second, then measures their frequency.
//
//     count_pulses ["description of the device"]
#include <chrono>
#include <cstdio>
#include <thread>

#include "example.h"

using namespace std::chrono_literals;

namespace {

// A counter does one thing at a time; disposing of its control frees it for the next.
DaqCtrlBaseImpl* startCounter(ControlKindBit kind, const char* description)
{
    DaqCtrlBaseImpl* control = openControl(kind, description);
    check(TCntrCtrlBase_setChannelStart(control, 0), "Choosing the counter");
    check(TCntrCtrlBase_setEnabled(control, true), "Starting");
    return control;
}

} // namespace

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";

    DaqCtrlBaseImpl* counter = startCounter(CtrlEventCounter, description);
    for (int step = 1; step <= 5; step++) {
        std::this_thread::sleep_for(200ms);
        uint32_t pulses = 0;
        check(TEventCounterCtrl_Read(counter, 1, &pulses), "Reading the count");
        std::printf("%.1f s %8u pulses\n", step * 0.2, pulses);
    }
    TDaqCtrlBase_Dispose(counter);

    DaqCtrlBaseImpl* meter = startCounter(CtrlFreqMeter, description);
    std::this_thread::sleep_for(200ms);
    double frequency = 0;
    check(TFreqMeterCtrl_Read(meter, 1, &frequency), "Reading the frequency");
    std::printf("They come at %g Hz.\n", frequency);
    TDaqCtrlBase_Dispose(meter);
}
