// Clocked output: what a program writes is played in order, and nothing else.
#include <future>

#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "tests/random/bench.h"
#include "tests/random/clocked_outputs.h"
#include "tests/random/not_yet_mended.h"
#include "tests/random/scan_signal.h"
#include "tests/support/products.h"

namespace {

constexpr int32_t kZero = -1; // a level: what nobody has written
constexpr int32_t kAnything = -2;

class ClockedOutput {
public:
    ClockedOutput(ProductId product, RandomRun& run, const ClockedOutputCalls& calls)
        : m_bench(product, run)
        , m_random(run)
        , m_calls(calls)
        , m_control(m_bench.open(calls.kind))
        , m_other(m_bench.open(calls.kind))
    {
        listen<&ClockedOutput::hearRoom>(calls.transmitted);
        listen<&ClockedOutput::hearUnderrun>(EventId(calls.transmitted + 1));
        listen<&ClockedOutput::hearEnd>(EventId(calls.transmitted + 3));
        listen<&ClockedOutput::hearEnd>(EventId(calls.transmitted + 4));
        TDaqCtrlBase_addEventHandler(
            m_control, EvtDeviceReconnected, [](void*, void*, void*) {}, nullptr);
    }

    std::vector<Step> steps()
    {
        changeShape();
        return {
            {"shape", 2, [this] { changeShape(); }},
            {"prepare", 2, [this] { prepare(); }},
            {"write", 6, [this] { write(); }},
            {"start", 4, [this] { start(); }},
            {"run once", 1, [this] { runOnce(); }},
            {"pass", 8, [this] { pass(m_random.number(1, m_random.chance(20) ? 1000 : 100)); }},
            {"handlers", 6, [this] { callHandlers(); }},
            {"stop", 2, [this] { stop(); }},
            {"release", 1, [this] { release(); }},
            {"another control", 1, [this] { prepareOther(); }},
            {"re-plug", m_bench.canBeUnplugged() ? 1 : 0, [this] { replug(); }},
        };
    }

protected:
    virtual sim::ClockedOutput& device() = 0;
    virtual int32_t channels() const = 0;
    virtual double valueOf(int32_t level, int32_t channel) const = 0;

    // The device has set an output to `value`, which differs by less than `tolerance` from what was written.
    void play(uint32_t channel, double value, double tolerance)
    {
        if (m_ring.empty() || !device().isRunning() || !m_wrong.empty()) {
            return;
        }
        const int32_t expectedChannel = m_shape.start + int32_t(m_played % m_shape.channels);
        const int32_t level = m_ring[size_t(m_played) % m_ring.size()];
        const double expected = level == kAnything ? value : valueOf(level, expectedChannel);
        if (int32_t(channel) != expectedChannel || fabs(value - expected) > tolerance) {
            m_wrong = "channel " + std::to_string(channel) + " has " + std::to_string(value) + " and not " +
                      std::to_string(expected) + " in place " + std::to_string(m_played);
        }
        m_stale += m_shape.isEndless && m_played >= m_filled;
        m_played++;
    }

    Bench m_bench;
    RandomRun& m_random;

private:
    // ---- Settings and states

    ControlState state() const { return TDaqCtrlBase_getState(m_control); }

    OutputShape drawShape()
    {
        const int32_t count = m_random.number(1, std::min(channels(), 4));
        return {.start = m_random.number(0, channels() - count),
                .channels = count,
                .section = m_random.number(10, 60),
                .sections = m_random.number(2, 6),
                .isEndless = m_random.chance(70),
                .rate = double(m_random.number(100, 2000))};
    }

    void changeShape()
    {
        const bool isRunning = state() == Running;
        const OutputShape before = m_calls.shapeOf(m_control);
        m_calls.shape(m_control, drawShape());
        const OutputShape shape = m_calls.shapeOf(m_control);
        m_random.note(std::to_string(shape.channels) + " from " + std::to_string(shape.start) + ", " +
                      std::to_string(shape.sections) + " of " + std::to_string(shape.section) +
                      (shape.isEndless ? " endless" : "") + " at " + std::to_string(shape.rate));
        if (isRunning) {
            EXPECT_EQ(shape, before);
        } else {
            forgetRing();
        }
    }

    void forgetRing()
    {
        m_ring.clear();
        m_hasRun = false;
    }

    void prepare()
    {
        const bool isRunning = state() == Running;
        const bool isNeeded = state() == Idle;
        EXPECT_EQ(m_bench.call([this] { return m_calls.prepare(m_control); }),
                  isRunning ? ErrorFuncBusy : Success);
        if (isNeeded) {
            beginRing();
        }
    }

    void beginRing()
    {
        m_shape = m_calls.shapeOf(m_control);
        m_ring.assign(size_t(m_calls.capacity(m_control)), kZero);
        m_random.note("ring " + std::to_string(m_ring.size()));
        m_hasRun = false;
        m_filled = 0;
        m_played = 0;
    }

    // The next run begins with the buffer's first sample, and so does what is written for it.
    void leaveRun()
    {
        if (m_hasRun && state() != Running) {
            m_hasRun = false;
            m_filled = 0;
            m_played = 0;
        }
    }

    void begin(const std::function<ErrorCode()>& run)
    {
        leaveRun();
        m_hasRun = true;
        m_played = 0;
        m_stale = 0;
        m_underrunsTold = 0;
        m_endsTold = 0;
        EXPECT_EQ(m_bench.call(run), Success);
    }

    bool canStart()
    {
        const ControlState now = state();
        if (now != Prepared && now != Stopped) {
            EXPECT_EQ(m_calls.start(m_control), now == Running ? ErrorFuncBusy : ErrorFuncNotInited);
            return false;
        }
        if (kNotYetMended.aStartHearsTheEndOfTheRunBefore) {
            m_bench.callHandlers();
        }
        if (kNotYetMended.whatNobodyWrotePlaysAsTheBottom && std::ranges::count(m_ring, kZero) != 0) {
            fill(INT32_MAX);
        }
        return true;
    }

    void start()
    {
        if (canStart()) {
            begin([this] { return m_calls.start(m_control); });
        }
    }

    void runOnce()
    {
        if (m_shape.isEndless || !canStart()) {
            return;
        }
        m_onlyNotes = true;
        begin([this] { return m_bench.await(10'000, [this] { return m_calls.runOnce(m_control); }); });
        m_onlyNotes = false;
        checkEnd();
    }

    void stop()
    {
        EXPECT_EQ(m_bench.call([this] { return m_calls.stop(m_control, StopAtOnce); }), Success);
    }

    void release()
    {
        m_calls.release(m_control);
        EXPECT_EQ(state(), Idle);
        forgetRing();
    }

    void prepareOther()
    {
        if (state() == Running) {
            EXPECT_EQ(m_calls.prepare(m_other), ErrorFuncBusy);
            return;
        }
        m_calls.shape(m_other, drawShape());
        EXPECT_EQ(m_bench.call([this] { return m_calls.prepare(m_other); }), Success);
        EXPECT_EQ(state(), Idle);
        forgetRing();
        if (m_random.chance(50)) {
            m_calls.release(m_other);
        }
    }

    void replug()
    {
        forgetRing();
        m_bench.replug();
        EXPECT_EQ(state(), Idle);
    }

    // ---- Samples

    void write()
    {
        if (state() != Running) {
            fill(m_random.number(1, 300));
        }
    }

    // Each sample is another one than its neighbours.
    ErrorCode fill(int32_t count)
    {
        m_random.note("write " + std::to_string(count));
        const bool prepares = state() == Idle;
        if (prepares) {
            EXPECT_EQ(m_calls.prepare(m_control), Success);
            beginRing();
        }
        leaveRun();
        if (state() != Running) { // fills the buffer, and then writes it anew as a whole
            const int64_t left = ringLength() - m_filled % ringLength();
            count = m_filled >= ringLength() ? int32_t(left) : int32_t(std::min<int64_t>(count, left));
        }
        std::vector<int32_t> levels;
        std::vector<double> samples;
        for (int32_t i = 0; i < count; i++) {
            const int64_t place = m_filled + i;
            levels.push_back(int32_t(m_written++ % kLevels));
            samples.push_back(valueOf(levels.back(), m_shape.start + int32_t(place % m_shape.channels)));
        }
        const ErrorCode result = m_calls.write(m_control, samples);
        if (result != Success) {
            return result;
        }
        for (const int32_t level : levels) {
            m_ring[size_t(m_filled++) % m_ring.size()] = level;
        }
        if (m_filled - m_played >= 2 * ringLength()) { // it has written a whole ring anew
            m_filled -= ringLength();
        }
        return result;
    }

    int64_t ringLength() const { return int64_t(m_ring.size()); }
    int64_t room() const { return ringLength() - std::max<int64_t>(0, m_filled - m_played); }

    // ---- Time and events

    void pass(int32_t scans)
    {
        m_random.note(std::to_string(scans));
        const double rate = m_ring.empty() ? 1000 : m_shape.rate;
        m_bench.pass(uint64_t(ceil(scans * 1e6 / rate)));
        EXPECT_EQ(m_wrong, "");
        if (device().isRunning() && !kNotYetMended.outputsTellAnotherRate) {
            EXPECT_NEAR(device().scanRate() / m_shape.rate, 1, 1e-9);
        }
    }

    void callHandlers()
    {
        m_bench.callHandlers();
        EXPECT_EQ(m_wrong, "");
        if (m_stale != 0 && state() == Running) {
            EXPECT_GT(m_underrunsTold, 0);
        }
        checkEnd();
    }

    void checkEnd()
    {
        if (m_hasRun && state() == Stopped) {
            EXPECT_EQ(m_endsTold, 2);
        }
    }

    template <void (ClockedOutput::*hear)(const BfdAoEventArgs&)>
    void listen(EventId event)
    {
        TDaqCtrlBase_addEventHandler(
            m_control, event,
            [](void*, void* args, void* self) {
                (static_cast<ClockedOutput*>(self)->*hear)(*static_cast<BfdAoEventArgs*>(args));
            },
            this);
    }

    void hearRoom(const BfdAoEventArgs& args)
    {
        if (m_onlyNotes || !m_hasRun) {
            return;
        }
        m_random.note("\n   room " + std::to_string(args.Count) + " from " + std::to_string(args.Offset));
        const bool isOver = state() != Running;
        if (m_shape.isEndless && !isOver && m_stale == 0) {
            EXPECT_EQ(args.Count, room() - room() % m_shape.channels);
            EXPECT_EQ(args.Offset, m_filled % ringLength());
        }
        if (m_random.chance(20)) {
            pass(m_random.number(1, m_shape.section));
        }
        if (m_shape.isEndless && m_random.chance(80)) {
            const int32_t count = m_random.chance(70) ? args.Count : m_random.number(1, args.Count);
            EXPECT_EQ(fill(count), isOver ? WarningFuncStopped : Success);
        }
    }

    void hearUnderrun(const BfdAoEventArgs& args)
    {
        m_random.note("\n   underrun " + std::to_string(args.Count));
        if (!m_hasRun || state() != Running) {
            return;
        }
        EXPECT_GT(m_stale, 0);
        EXPECT_LE(args.Count, m_stale);
        if (!kNotYetMended.anUnderrunTellsNoCount) {
            EXPECT_GT(args.Count, 0);
        }
        m_underrunsTold++;
    }

    void hearEnd(const BfdAoEventArgs&)
    {
        m_random.note("\n   end");
        m_endsTold++;
        if (m_hasRun && !m_onlyNotes) {
            EXPECT_EQ(state(), Stopped);
        }
    }

    const ClockedOutputCalls& m_calls;
    OutputShape m_shape = {};
    std::vector<int32_t> m_ring; // the level of each sample; empty without a buffer
    int64_t m_written = 0;       // in all
    int64_t m_filled = 0;        // since the run's start, or before it
    int64_t m_played = 0;
    int64_t m_stale = 0; // of these, what the program had not renewed
    int32_t m_underrunsTold = 0;
    bool m_hasRun = false;
    int32_t m_endsTold = 0;
    bool m_onlyNotes = false;
    std::string m_wrong;
    DaqCtrlBaseImpl* const m_control;
    DaqCtrlBaseImpl* const m_other;
};

class AnalogOutput : public ClockedOutput {
public:
    AnalogOutput(ProductId product, RandomRun& run)
        : ClockedOutput(product, run, kBufferedAoCalls)
    {
        m_outputs.watch([this](uint32_t channel, double value) {
            const sim::Range& range = m_outputs.rangeOf(channel);
            play(channel, value, (range.high - range.low) * kPart / kLevels / 2);
        });
    }
    ~AnalogOutput() { m_outputs.watch(nullptr); }

private:
    static constexpr double kPart = 0.8; // of a range that the levels take

    sim::ClockedOutput& device() override { return m_outputs.clocked; }
    int32_t channels() const override { return int32_t(m_outputs.channels()); }
    double valueOf(int32_t level, int32_t channel) const override
    {
        const sim::Range& range = m_outputs.rangeOf(uint32_t(channel));
        return level == kZero ? std::clamp(0.0, range.low, range.high)
                              : range.low + (range.high - range.low) * (1 - kPart + kPart * level / kLevels);
    }

    sim::AnalogOutput& m_outputs = *m_bench.card.module<sim::AnalogOutput>();
};

class DigitalOutput : public ClockedOutput {
public:
    DigitalOutput(ProductId product, RandomRun& run)
        : ClockedOutput(product, run, kBufferedDoCalls)
    {
        DaqCtrlBaseImpl* const control = m_bench.open(CtrlInstantDo);
        if (TDioFeatures_getPortProgrammable(TDioCtrlBase_getFeatures(control))) {
            for (int32_t port = 0; port < channels(); port++) {
                TDioPort_setDirection(
                    static_cast<DioPortImpl*>(TArray_getItem(TDioCtrlBase_getPorts(control), port)),
                    AllLinesOut);
            }
        }
        m_device.onOutput = [this](uint32_t port) { play(port, m_lines.outputs(port), 0); };
    }
    ~DigitalOutput() { m_device.onOutput = nullptr; }

private:
    sim::ClockedOutput& device() override { return m_device; }
    int32_t channels() const override { return int32_t(m_lines.model().outputs.count); }
    double valueOf(int32_t level, int32_t) const override { return level == kZero ? 0 : level; }

    sim::ClockedPortOutput& m_device = *m_bench.card.module<sim::ClockedPortOutput>();
    sim::DigitalLines& m_lines = *m_bench.card.module<sim::DigitalLines>();
};

bool isClocked(const sim::AnalogOutput& outputs)
{
    return outputs.model().clocked.state != 0;
}

class ClockedAnalogOutput : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, ClockedAnalogOutput,
                         testing::ValuesIn(productsWith<sim::AnalogOutput>(isClocked)));

TEST_P(ClockedAnalogOutput, PlaysWhatWasWritten)
{
    runRandomly<AnalogOutput>(GetParam());
}

class ClockedDigitalOutput : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, ClockedDigitalOutput, testing::ValuesIn(productsWith<sim::ClockedPortOutput>()));

TEST_P(ClockedDigitalOutput, PlaysWhatWasWritten)
{
    runRandomly<DigitalOutput>(GetParam());
}

} // namespace
