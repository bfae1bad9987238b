// Waiting for a device that has to be asked whether it is done.
#ifndef PATIENCE_H
#define PATIENCE_H

#include "user/platform.h"
#include "zelkctrl.h"

struct Patience {
    uint32_t looks;
    uint32_t milliseconds = 0; // between two of them
};

inline bool rest(uint32_t milliseconds)
{
    if (milliseconds != 0) {
        zelPlatform.pause(milliseconds * 1000);
    }
    return true;
}

// `ErrorFuncBusy` when patience runs out, or `pause` answers false, as a worker's does when it shall stop.
template <class IsDone, class Pause = decltype(rest)>
ErrorCode waitUntil(const IsDone& isDone, Patience patience, const Pause& pause = rest)
{
    for (uint32_t look = 1; !isDone(); look++) {
        if (look >= patience.looks || !pause(patience.milliseconds)) {
            return ErrorFuncBusy;
        }
    }
    return Success;
}

// Who has stopped a run, has read all of it or was told of its end may start the next one at once. The kernel
// driver may show the end a moment later, so the call by which he knows waits for that.
template <class IsRunning>
void awaitEnd(const IsRunning& isRunning)
{
    waitUntil([&] { return !isRunning(); }, {.looks = 40, .milliseconds = 1});
}

#endif
