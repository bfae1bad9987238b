// A simulated device, a program's controls for it, and what may disturb them.
#ifndef RANDOM_BENCH_H
#define RANDOM_BENCH_H

#include "sim/kernel.h"
#include "tests/random/event_gate.h"
#include "tests/random/random_run.h"
#include "tests/support/machine_fault.h"

// One of the requests behind the call is refused, if there are as many. The call may fail then, but must do
// its work when the program repeats it.
inline ErrorCode repeatIfRefused(RandomRun& run, const std::function<ErrorCode()>& call,
                                 int32_t mostRequests = 10, bool isDone = false)
{
    ErrorCode result = Success;
    const auto before = uint32_t(run.number(0, mostRequests));
    const bool wasRefused = MachineFault::refuseOne(
        before, [&] { result = call(); }, isDone);
    run.note(wasRefused ? "(refused)" : "");
    return wasRefused && ZelFailed(result) ? call() : result;
}

// The whims of the kernel driver that a run meets: none, or some of them.
inline void chooseWhims(sim::Kernel& kernel, RandomRun& run)
{
    constexpr std::pair<const char*, sim::Whim> kWhims[] = {
        {"late ends", sim::Whim::LateEnds},
        {"late signals", sim::Whim::LateSignals},
        {"repeated signals", sim::Whim::RepeatedSignals},
        {"no presets", sim::Whim::NoPresets},
        {"late nodes", sim::Whim::LateNodes},
        {"late service", sim::Whim::LateService},
        {"interruptions", sim::Whim::Interruptions},
    };
    const int32_t percent = run.chance(30) ? 0 : 40;
    std::set<sim::Whim> chosen;
    for (const auto& [name, whim] : kWhims) {
        if (run.chance(percent)) {
            chosen.insert(whim);
            run.note(name);
        }
    }
    kernel.whims().choose(chosen, uint64_t(run.number(0, INT32_MAX)));
}

class Bench {
public:
    Bench(ProductId product, RandomRun& run)
        : Bench(std::vector{product}, run)
    {
    }
    // Several modules of a chassis are one device.
    Bench(const std::vector<ProductId>& products, RandomRun& run)
        : m_device(plugIn(products, run))
        , card(*m_kernel.cards().front())
        , run(run)
    {
    }
    ~Bench() { close(); }
    // For who goes before it, and has handlers.
    void close() { std::ranges::for_each(std::exchange(m_controls, {}), TDaqCtrlBase_Dispose); }

    // Null when the device has nothing for this kind of control.
    DaqCtrlBaseImpl* open(ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        const DeviceInformation device = {m_device, mode, 0, L""};
        const ErrorCode result = TDaqCtrlBase_setSelectedDevice(control, &device);
        EXPECT_TRUE(result == Success || result == ErrorFuncNotSpted) << result;
        return result == Success ? control : nullptr;
    }

    // The device goes on by its clock, but no handler is called yet.
    void pass(uint64_t microseconds) { m_kernel.advance(microseconds); }
    // A state may still be late then.
    void callHandlers()
    {
        constexpr int kEndless = 10'000;
        int rounds = 0;
        do {
            m_kernel.whims().settle(sim::Whims::Signals);
        } while (m_gate.letThrough() && ++rounds < kEndless);
        EXPECT_LT(rounds, kEndless) << "Events come without an end";
    }
    // Who knows that a run has ended, and the program doesn't, asks for what is late as well.
    void settle() { m_kernel.whims().settle(sim::Whims::States); }
    ControlState settledStateOf(DaqCtrlBaseImpl* control)
    {
        if (const ControlState state = TDaqCtrlBase_getState(control); state != Running) {
            return state;
        }
        settle();
        return TDaqCtrlBase_getState(control);
    }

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

    // Now and then a device refuses one of the requests behind a call.
    ErrorCode insist(const std::function<ErrorCode()>& call, int32_t percentRefused = 10)
    {
        const auto settled = [&] {
            m_gate.settle(); // a refused call can have let events through
            return call();
        };
        const ErrorCode result = run.chance(percentRefused) ? repeatIfRefused(run, settled) : call();
        m_gate.settle();
        return result;
    }

    bool canBeUnplugged() const { return card.family.registerPages == 0; } // as USB modules
    // Without a handler for removal or return, the controls lose the device.
    void replug() { replug(card); }
    void replug(sim::Card& module)
    {
        module.unplug();
        callHandlers();
        const auto comeBack = [&] {
            module.replug();
            callHandlers();
            return Success;
        };
        insist(comeBack, 50);
    }

    const std::vector<std::unique_ptr<sim::Card>>& cards() const { return m_kernel.cards(); }

private:
    int32_t plugIn(const std::vector<ProductId>& products, RandomRun& run)
    {
        chooseWhims(m_kernel, run);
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
