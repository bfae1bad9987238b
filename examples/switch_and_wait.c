// Switches the outputs of a digital port and waits for the edge that this makes at an input. The output port
// must be wired to the input port of its number; a port that can be both hears itself.
//
//     switch_and_wait ["description of the device"]
#include <semaphore.h>
#include <stdbool.h>
#include <time.h>

#include "example.h"

enum { kLinesOfPort = 8, kTimeoutSeconds = 5 };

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

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantDi, description);
    DaqCtrlBaseImpl* outputs = openControl(CtrlInstantDo, description);

    // The first channel that has an interrupt, and the output that drives it
    XArray* channels = TInstantDiCtrl_getDiintChannels(inputs);
    DiintChannelImpl* channel = channels ? TArray_getItem(channels, 0) : NULL;
    check(channel ? Success : ErrorFuncNotSpted, "Looking for an interrupt");
    const int32_t port = TDiintChannel_getChannel(channel) / kLinesOfPort;
    const int32_t bit = TDiintChannel_getChannel(channel) % kLinesOfPort;
    if (TDioFeatures_getPortProgrammable(TDioCtrlBase_getFeatures(outputs))) {
        check(TDioPort_setDirection(TArray_getItem(TDioCtrlBase_getPorts(outputs), port), AllLinesOut),
              "Turning the port");
    }
    uint8_t levels = 0xAA & ~(1 << bit);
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
    return 0;
}
