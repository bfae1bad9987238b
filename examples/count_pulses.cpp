// Counts the pulses at the input of a device's counter 0 for a second, then measures their frequency. A
// device without an event counter may have an encoder input, whose position is followed instead.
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

void follow(ControlKindBit kind, decltype(TEventCounterCtrl_Read)* read, const char* unit,
            const char* description)
{
    DaqCtrlBaseImpl* counter = startCounter(kind, description);
    for (int step = 1; step <= 5; step++) {
        std::this_thread::sleep_for(200ms);
        uint32_t count = 0;
        check(read(counter, 1, &count), "Reading the count");
        std::printf("%.1f s %8d %s\n", step * 0.2, int32_t(count), unit);
    }
    TDaqCtrlBase_Dispose(counter);
}

void measureFrequency(const char* description)
{
    DaqCtrlBaseImpl* meter = startCounter(CtrlFreqMeter, description);
    std::this_thread::sleep_for(200ms);
    double frequency = 0;
    check(TFreqMeterCtrl_Read(meter, 1, &frequency), "Reading the frequency");
    std::printf("They come at %g Hz.\n", frequency);
    TDaqCtrlBase_Dispose(meter);
}

} // namespace

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    if (!lacks(CtrlEventCounter, description)) {
        follow(CtrlEventCounter, TEventCounterCtrl_Read, "pulses", description);
    } else if (!lacks(CtrlUdCounter, description)) {
        follow(CtrlUdCounter, TUdCounterCtrl_Read, "steps", description);
    } else {
        follow(CtrlAbsCounter, TAbsCounterCtrl_Read, "steps", description);
    }
    if (lacks(CtrlFreqMeter, description)) {
        std::puts("It has no frequency meter.");
    } else {
        measureFrequency(description);
    }
}
