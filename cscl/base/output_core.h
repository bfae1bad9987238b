// What buffered outputs add to the core of buffered controls: the program fills the buffer, a ring, and the
// hardware plays it.
#ifndef CSCL_OUTPUT_CORE_H
#define CSCL_OUTPUT_CORE_H

#include "cscl/base/scan_core.h"

class OutputCore : public ScanCore {
public:
    using ScanCore::ScanCore;

    ErrorCode Start();   // for one buffer, or without an end
    ErrorCode RunOnce(); // returns when the buffer has been played
    // The action says how the output ends; the state follows when it has.
    ErrorCode Stop(int32_t action);

protected:
    virtual bool isEndless() { return isStreaming(); }
    // Whether the module can play its buffer once.
    virtual bool hasEnd() { return true; }

    // ---- The module's part ----

    virtual ErrorCode runModule() = 0; // without an end
    virtual ErrorCode runModuleOnce(bool asynchronous) = 0;
    // For a module that keeps its buffer to itself. `count` is what it gets, then what it has taken.
    virtual ErrorCode sendToModule(uint32_t& count, void* raw, double* scaled) = 0;
    // Turns values into samples. `position` is the first one's in the scan, then the next one's.
    virtual ErrorCode scale(double* /*values*/, void* /*samples*/, uint32_t /*count*/, uint32_t& /*position*/)
    {
        return ErrorFuncNotSpted;
    }

private:
    ErrorCode startModule() final { return isEndless() ? runModule() : runModuleOnce(true); }
    ErrorCode writeModule(Lane& lane, uint32_t& count, void* raw, double* scaled) final;
    // After a run that has played once, handlers may write for the next one.
    void onStopped() final
    {
        if (isEndless()) {
            endRun();
        }
    }
    // Why the output can't start: it runs, or isn't prepared and so has no data.
    ErrorCode checkPrepared();
    // A thread waits in `RunOnce`. The state does not tell, and a new setting makes it `Idle`.
    bool isBlocking() const { return m_callsInModule != 0; }
    ErrorCode fillRing(uint32_t count, const void* raw, double* scaled);
};

#endif
