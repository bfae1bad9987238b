// A simulated device, a program's controls for it, and what may disturb them.
#ifndef RANDOM_BENCH_H
#define RANDOM_BENCH_H

#include "sim/kernel.h"
#include "tests/random/event_gate.h"
#include "tests/random/random_run.h"
#include "tests/support/machine_fault.h"

class Bench {
public:
    Bench(ProductId product, RandomRun& run)
        : card(m_kernel.plugIn(product))
        , run(run)
    {
    }
    ~Bench() { std::ranges::for_each(m_controls, TDaqCtrlBase_Dispose); }

    DaqCtrlBaseImpl* open(ControlKindBit kind)
    {
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    // The device goes on by its clock, but no handler is called yet.
    void pass(uint64_t microseconds) { m_kernel.advance(microseconds); }
    void callHandlers() { EXPECT_TRUE(m_gate.open()) << "Events come without an end"; }

    // For a call that waits for the device. Time passes, and handlers are called.
    template <class Call>
    auto await(Call call)
    {
        const std::jthread clock([this](const std::stop_token& end) {
            while (!end.stop_requested()) {
                pass(1000);
                callHandlers();
            }
        });
        return call();
    }

    // One of the requests that these calls make to the machine may be refused. Tells whether one was.
    bool disturb(const std::function<void()>& calls) const
    {
        constexpr int32_t kMostRequests = 30;
        const bool wasRefused = MachineFault::once(uint32_t(run.number(0, kMostRequests)), calls);
        run.note(wasRefused ? "(a request was refused)" : "");
        return wasRefused;
    }

    // Without a handler for removal or return, the controls lose the device.
    void replug()
    {
        card.unplug();
        callHandlers();
        card.replug();
        callHandlers();
    }

private:
    sim::Kernel m_kernel;
    std::vector<DaqCtrlBaseImpl*> m_controls;

public:
    sim::Card& card;
    RandomRun& run;

private:
    EventGate m_gate{card.number};
};

#endif
