// Up/down counting. Besides the count, the control resets it, compares it with values of the program, and
// snaps the counts of all up/down counters at events of the device.
//
// Handlers of `EvtUdIndex0` hear everything: index pulses, matches and ends of compare tables, and snaps.
#ifndef CSCL_UD_COUNTER_CTRL_H
#define CSCL_UD_COUNTER_CTRL_H

#include "cscl/base/snapshots.h"
#include "cscl/cntr/cntr_ctrl.h"

class UdCounterCtrlImpl : public InstantCntrCtrlImpl {
public:
    explicit UdCounterCtrlImpl(const ControlKind& kind);

    void removeEventHandler(EventId event, ZelEventHandler handler, void* user) override;

    ErrorCode ValueReset();

    ErrorCode SnapStart(EventId source);
    ErrorCode SnapStop(EventId source);

    // Give one of the counters its compare values with one of the module's operations.
    using TableOperation = ErrorCode (DaqCtModule::*)(uint32_t counter, uint32_t count, uint32_t* table);
    using IntervalOperation = ErrorCode (DaqCtModule::*)(uint32_t counter, uint32_t start, uint32_t increment,
                                                         uint32_t count);
    ErrorCode compareTable(TableOperation operation, int32_t counter, uint32_t count, uint32_t* table);
    ErrorCode compareInterval(IntervalOperation operation, int32_t counter, uint32_t start,
                              uint32_t increment, int32_t count);
    ErrorCode CompareClear(int32_t counter);

protected:
    ErrorCode onSelected() override;
    std::vector<EventId> kernelEvents(EventId event) override;
    void OnKernEvent(EventId event) override;
    void endSnapshots() override { m_snapshots.stop(); }

private:
    ErrorCode checkSnapSource(EventId source);
    ErrorCode startSnapshots(DaqModule& module, EventId source, std::span<const std::byte>& memory);

    std::atomic<uint32_t> m_snapCount = 0; // how many counters a snap has
    Snapshots m_snapshots{*this, std::bind_front(&UdCounterCtrlImpl::startSnapshots, this),
                          [](DaqModule& module, EventId source) {
                              return static_cast<DaqCtModule&>(module).CtSnapStop(source);
                          }};
};

#endif
