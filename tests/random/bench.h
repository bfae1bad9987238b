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
        : Bench(std::vector{product}, run)
    {
    }
    // Several modules of a chassis are one device.
    Bench(const std::vector<ProductId>& products, RandomRun& run)
        : m_device(plugIn(products))
        , card(*m_kernel.cards().front())
        , run(run)
    {
    }
    ~Bench() { std::ranges::for_each(m_controls, TDaqCtrlBase_Dispose); }

    DaqCtrlBaseImpl* open(ControlKindBit kind)
    {
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        const DeviceInformation device = {m_device, ModeWrite, 0, L""};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    // The device goes on by its clock, but no handler is called yet.
    void pass(uint64_t microseconds) { m_kernel.advance(microseconds); }
    void callHandlers() { EXPECT_TRUE(m_gate.open()) << "Events come without an end"; }

    // For a call that waits for the device. Time passes in such steps, and handlers are called.
    template <class Call>
    auto await(uint64_t microseconds, Call call)
    {
        const std::jthread clock([=, this](const std::stop_token& end) {
            while (!end.stop_requested()) {
                pass(microseconds);
                callHandlers();
            }
        });
        return call();
    }

    // Now and then one of the requests behind a call is refused. The call may fail then, but must do its work
    // when it is repeated.
    ErrorCode call(const std::function<ErrorCode()>& work)
    {
        constexpr int32_t kMostRequests = 10;
        if (!run.chance(10)) {
            return work();
        }
        ErrorCode result = Success;
        const auto before = uint32_t(run.number(0, kMostRequests));
        if (!MachineFault::refuseOne(before, [&] { result = work(); }) || !ZelFailed(result)) {
            return result;
        }
        run.note("(refused, repeated)");
        return work();
    }

    bool canBeUnplugged() const { return card.family.registerPages == 0; } // as USB modules
    // Without a handler for removal or return, the controls lose the device.
    void replug() { replug(card); }
    void replug(sim::Card& card)
    {
        card.unplug();
        callHandlers();
        card.replug();
        callHandlers();
    }

    const std::vector<std::unique_ptr<sim::Card>>& cards() const { return m_kernel.cards(); }

private:
    int32_t plugIn(const std::vector<ProductId>& products)
    {
        std::vector<int32_t> numbers;
        for (const ProductId product : products) {
            numbers.push_back(m_kernel.plugIn(product).number);
        }
        int32_t device = numbers.front();
        if (numbers.size() > 1) {
            EXPECT_EQ(KvxFusionDeviceCreate(uint32_t(numbers.size()), numbers.data(), &device), Success);
        }
        return device;
    }

    sim::Kernel m_kernel;
    std::vector<DaqCtrlBaseImpl*> m_controls;
    const int32_t m_device; // its number

public:
    sim::Card& card;
    RandomRun& run;

private:
    EventGate m_gate{m_device};
};

#endif
