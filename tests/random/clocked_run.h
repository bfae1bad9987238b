// What random runs of clocked inputs and outputs have in common: the life of a control, beside another one
// that takes the module's buffer away from it.
#ifndef CLOCKED_RUN_H
#define CLOCKED_RUN_H

#include "tests/random/bench.h"

// `Calls` are those of clocked_inputs.h or clocked_outputs.h.
template <class Calls>
class ClockedRun {
public:
    ClockedRun(ProductId product, RandomRun& run, const Calls& calls)
        : m_bench(product, run)
        , m_random(run)
        , m_calls(calls)
        , m_control(m_bench.open(calls.kind))
        , m_other(m_bench.open(calls.kind))
    {
        TDaqCtrlBase_addEventHandler(
            m_control, EvtDeviceReconnected, [](void*, void*, void*) {}, nullptr);
    }
    virtual ~ClockedRun() = default;

    virtual std::vector<Step> steps()
    {
        changeShape();
        return {
            {"shape", 2, [this] { changeShape(); }},
            {"prepare", 2, [this] { prepare(); }},
            {"release", 1, [this] { release(); }},
            {"another control", 1, [this] { prepareOther(); }},
            {"re-plug", m_bench.canBeUnplugged() ? 1 : 0, [this] { replug(); }},
        };
    }

protected:
    using Shape = typename Calls::Shape;

    virtual Shape drawShape() = 0;
    virtual void bufferGained() = 0;
    virtual void bufferLost() = 0;

    ControlState state() { return m_bench.settledStateOf(m_control); }
    // Who has stopped a run, has read all of it or was told of its end sees that at once.
    void expectStopped() const { EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped); }

    void pass(int32_t scans)
    {
        m_random.note(std::to_string(scans));
        m_bench.pass(uint64_t(ceil(scans * 1e6 / m_calls.shapeOf(m_control).rate)));
    }

    template <auto hear, class Run, class Arguments>
    void listen(EventId event)
    {
        TDaqCtrlBase_addEventHandler(
            m_control, event,
            [](void*, void* arguments, void* run) {
                (static_cast<Run*>(run)->*hear)(*static_cast<Arguments*>(arguments));
            },
            static_cast<Run*>(this));
    }

    void prepare()
    {
        const ControlState before = state();
        EXPECT_EQ(m_bench.insist([this] { return m_calls.prepare(m_control); }),
                  before == Running ? ErrorFuncBusy : Success);
        if (before == Idle) {
            bufferGained();
        }
    }

private:
    void changeShape()
    {
        const bool isRunning = state() == Running;
        const Shape before = m_calls.shapeOf(m_control);
        m_calls.shape(m_control, drawShape());
        const Shape shape = m_calls.shapeOf(m_control);
        m_random.note(shape.text());
        if (isRunning) {
            EXPECT_EQ(shape, before);
        } else {
            bufferLost();
        }
    }

    void release()
    {
        const auto release = [this] {
            m_calls.release(m_control);
            return Success;
        };
        m_bench.insist(release);
        EXPECT_EQ(state(), Idle);
        bufferLost();
    }

    void prepareOther()
    {
        if (state() == Running) {
            EXPECT_EQ(m_calls.prepare(m_other), ErrorFuncBusy);
            return;
        }
        m_calls.shape(m_other, drawShape());
        EXPECT_EQ(m_bench.insist([this] { return m_calls.prepare(m_other); }), Success);
        EXPECT_EQ(state(), Idle);
        bufferLost();
        if (m_random.chance(50)) {
            m_calls.release(m_other);
        }
    }

    void replug()
    {
        bufferLost();
        m_bench.replug();
        EXPECT_EQ(state(), Idle);
    }

protected:
    Bench m_bench;
    RandomRun& m_random;
    const Calls& m_calls;
    DaqCtrlBaseImpl* const m_control;
    DaqCtrlBaseImpl* const m_other;
};

#endif
