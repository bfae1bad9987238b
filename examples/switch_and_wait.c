// Switches the outputs of a digital port and waits for the edge that this makes at an input. The output port
// must be wired to the input port of its number; a port that can be both hears itself. Without an
// interrupt to wait for, the first port is switched and read as far as the device can.
//
//     switch_and_wait ["description of the device"]
#include <semaphore.h>
#include <stdbool.h>
#include <time.h>

#include "example.h"

enum { kLinesOfPort = 8, kPattern = 0xAA, kTimeoutSeconds = 5 };

// Runs on a thread of the library.
static void onEdge(void* sender, void* arguments, void* heard)
{
    const DiSnapEventArgs* edge = arguments;
    (void)sender;
    printf("Edge on channel %d. The input ports were", edge->SourceNumber);
    for (int32_t port = 0; port < edge->Length; port++) {
        printf(" %02X", edge->Data[port]);
    }
    printf("\n");
    sem_post(heard);
}

static bool hasInterrupt(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantDi, description);
    XArray* channels = TInstantDiCtrl_getDiintChannels(inputs);
    const bool found = channels && TArray_getLength(channels) != 0;
    TDaqCtrlBase_Dispose(inputs);
    return found;
}

static void turnOutward(DaqCtrlBaseImpl* outputs, int32_t port)
{
    if (TDioFeatures_getPortProgrammable(TDioCtrlBase_getFeatures(outputs))) {
        check(TDioPort_setDirection(TArray_getItem(TDioCtrlBase_getPorts(outputs), port), AllLinesOut),
              "Turning the port");
    }
}

static void switchFirstPort(const char* description)
{
    DaqCtrlBaseImpl* outputs = openControl(CtrlInstantDo, description);
    turnOutward(outputs, 0);
    uint8_t levels = kPattern;
    check(TInstantDoCtrl_WriteAny(outputs, 0, 1, &levels), "Writing the port");
    check(TInstantDoCtrl_ReadAny(outputs, 0, 1, &levels), "Reading it back");
    printf("Output port 0 is switched to %02X.\n", levels);
    TDaqCtrlBase_Dispose(outputs);
}

static void readFirstPort(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantDi, description);
    uint8_t levels = 0;
    check(TInstantDiCtrl_ReadAny(inputs, 0, 1, &levels), "Reading the port");
    printf("Input port 0 reads %02X.\n", levels);
    TDaqCtrlBase_Dispose(inputs);
}

static void switchAndWait(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantDi, description);
    DaqCtrlBaseImpl* outputs = openControl(CtrlInstantDo, description);

    // The first channel that has an interrupt, and the output that drives it
    DiintChannelImpl* channel = TArray_getItem(TInstantDiCtrl_getDiintChannels(inputs), 0);
    const int32_t port = TDiintChannel_getChannel(channel) / kLinesOfPort;
    const int32_t bit = TDiintChannel_getChannel(channel) % kLinesOfPort;
    turnOutward(outputs, port);
    uint8_t levels = kPattern & ~(1 << bit);
    check(TInstantDoCtrl_WriteAny(outputs, port, 1, &levels), "Writing the port");

    sem_t heard;
    sem_init(&heard, 0, 0);
    TDaqCtrlBase_addEventHandler(inputs, EvtDiInterrupt, onEdge, &heard);
    check(TDiintChannel_setTrigEdge(channel, RisingEdge), "Choosing the edge");
    check(TDiintChannel_setEnabled(channel, true), "Enabling the interrupt");
    check(TInstantDiCtrl_SnapStart(inputs), "Arming it");

    printf("Port %d is %02X. Switching its line %d on.\n", port, levels, bit);
    check(TInstantDoCtrl_WriteBit(outputs, port, bit, 1), "Switching the line");
    const struct timespec deadline = {.tv_sec = time(NULL) + kTimeoutSeconds};
    check(sem_timedwait(&heard, &deadline) == 0 ? Success : ErrorDeviceIoTimeOut, "Waiting for the edge");

    TDaqCtrlBase_Dispose(inputs);
    TDaqCtrlBase_Dispose(outputs);
}

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    if (lacks(CtrlInstantDo, description)) {
        readFirstPort(description);
        puts("It has no outputs to switch.");
    } else if (lacks(CtrlInstantDi, description)) {
        switchFirstPort(description);
        puts("It has no inputs to wait at.");
    } else if (!hasInterrupt(description)) {
        switchFirstPort(description);
        readFirstPort(description);
        puts("It has no interrupt to wait for.");
    } else {
        switchAndWait(description);
    }
    return 0;
}
