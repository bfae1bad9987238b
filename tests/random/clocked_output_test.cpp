// Clocked output: what a program writes is played in order, and nothing else.
#include <future>
#include <set>

#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "tests/random/clocked_outputs.h"
#include "tests/random/clocked_run.h"
#include "tests/random/scan_signal.h"
#include "tests/support/arrays.h"
#include "tests/support/products.h"

namespace {

constexpr int32_t kZero = -1;     // a level: what nobody has written
constexpr int32_t kAnything = -2; // what an earlier buffer of this length may have held there

class ClockedOutput : public ClockedRun<ClockedOutputCalls> {
public:
    ClockedOutput(ProductId product, RandomRun& run, const ClockedOutputCalls& calls)
        : ClockedRun(product, run, calls)
    {
        listen<&ClockedOutput::hearRoom, ClockedOutput, BfdAoEventArgs>(calls.transmitted);
        listen<&ClockedOutput::hearUnderrun, ClockedOutput, BfdAoEventArgs>(EventId(calls.transmitted + 1));
        for (const int32_t end : {3, 4}) { // of the transmission, and of the output
            listen<&ClockedOutput::hearEnd, ClockedOutput, BfdAoEventArgs>(EventId(calls.transmitted + end));
        }
    }

    std::vector<Step> steps() override
    {
        std::vector<Step> steps = ClockedRun::steps();
        const Step own[] = {
            {"write", 6, [this] { write(); }},
            {"start", 4, [this] { start(); }},
            {"run once", 1, [this] { runOnce(); }},
            {"stop", 2, [this] { stop(); }},
            {"stop beside a refill", 1, [this] { stopBesideRefill(); }},
            {"play", 8, [this] { play(m_random.number(1, m_random.chance(20) ? 1000 : 100)); }},
            {"handlers", 6, [this] { callHandlers(); }},
            {"another's settings", 1, [this] { changeOther(); }},
        };
        steps.insert(steps.end(), std::begin(own), std::end(own));
        return steps;
    }

protected:
    virtual sim::ClockedOutput& device() = 0;
    virtual int32_t channels() const = 0;
    virtual double valueOf(int32_t level, int32_t channel) const = 0;

    // The device has set an output to `value`, which differs by less than `tolerance` from what was written.
    void hasPlayed(uint32_t channel, double value, double tolerance)
    {
        if (m_ring.empty() || !device().isRunning() || !m_wrong.empty()) {
            return;
        }
        const int32_t expectedChannel = m_shape.start + int32_t(m_played % m_shape.channels);
        const int32_t level = m_ring[size_t(m_played % ringLength())];
        const double expected = level == kAnything ? value : valueOf(level, expectedChannel);
        if (int32_t(channel) != expectedChannel || fabs(value - expected) > tolerance) {
            m_wrong = "channel " + std::to_string(channel) + " has " + std::to_string(value) + " and not " +
                      std::to_string(expected) + " in place " + std::to_string(m_played);
        }
        m_stale += m_shape.isEndless && m_played >= m_filled;
        m_played++;
    }

private:
    // ---- The buffer

    OutputShape drawShape() override
    {
        const int32_t count = m_random.number(1, std::min(channels(), 4));
        return {.start = m_random.number(0, channels() - count),
                .channels = count,
                .section = m_random.number(10, 60),
                .sections = m_random.number(2, 6),
                .isEndless = m_random.chance(70),
                .rate = double(m_random.number(100, 2000))};
    }

    void bufferGained() override
    {
        m_shape = m_calls.shapeOf(m_control);
        const int32_t length = m_calls.capacity(m_control);
        m_ring.assign(size_t(length), m_lengths.insert(length).second ? kZero : kAnything);
        m_random.note("ring " + std::to_string(m_ring.size()));
        rewind();
    }
    void bufferLost() override
    {
        m_ring.clear();
        m_hasRun = false;
    }

    // What is written for the next run begins with the buffer's first sample, and so does the run.
    void rewind()
    {
        m_hasRun = false;
        m_filled = 0;
        m_played = 0;
    }

    int64_t ringLength() const { return int64_t(m_ring.size()); }
    int64_t room() const { return ringLength() - std::max<int64_t>(0, m_filled - m_played); }

    void write()
    {
        if (state() != Running) {
            fill(m_random.number(1, 300));
        }
    }

    // Each sample is another one than its neighbours. Before a run this fills the buffer, and then writes it
    // anew as a whole.
    ErrorCode fill(int32_t count)
    {
        m_random.note("write " + std::to_string(count));
        const bool isRunning = state() == Running;
        if (state() == Idle) {
            prepare();
        }
        if (m_hasRun && !isRunning) {
            rewind();
        }
        if (!isRunning) {
            const int64_t left = ringLength() - m_filled % ringLength();
            count = m_filled >= ringLength() ? int32_t(left) : int32_t(std::min<int64_t>(count, left));
        }
        std::vector<int32_t> levels;
        std::vector<double> samples;
        for (int32_t i = 0; i < count; i++) {
            levels.push_back(int32_t(m_written++ % kLevels));
            samples.push_back(
                valueOf(levels.back(), m_shape.start + int32_t((m_filled + i) % m_shape.channels)));
        }
        const bool isTooLong = !isRunning && count == ringLength() && m_random.chance(20);
        samples.resize(samples.size() + isTooLong);
        const ErrorCode result = m_calls.write(m_control, samples);
        if (isTooLong && result != WarningFuncStopped) {
            EXPECT_TRUE(result != Success && !ZelFailed(result)) << result;
        } else if (result != Success) {
            return result;
        }
        for (const int32_t level : levels) {
            m_ring[size_t(m_filled++ % ringLength())] = level;
        }
        if (m_filled - m_played >= 2 * ringLength()) { // it has written a whole ring anew
            m_filled -= ringLength();
        }
        return Success;
    }

    // ---- Runs

    void begin(const std::function<ErrorCode()>& run)
    {
        if (const ControlState now = state(); now != Prepared && now != Stopped) {
            EXPECT_EQ(m_calls.start(m_control), now == Running ? ErrorFuncBusy : ErrorFuncNotInited);
            return;
        }
        if (m_hasRun) {
            rewind();
        }
        const auto beginOnce = [&] { // after a refused start, handlers of the former run are called
            m_stale = 0;
            m_underrunsTold = 0;
            m_endsTold = 0;
            return run();
        };
        EXPECT_EQ(m_bench.insist(beginOnce), Success);
        m_hasRun = true;
    }

    void start()
    {
        begin([this] { return m_calls.start(m_control); });
    }

    void runOnce()
    {
        if (m_shape.isEndless) {
            return;
        }
        constexpr uint64_t kStep = 10'000; // microseconds
        callHandlers();                    // those that are due must not run beside the start
        m_isWaiting = true;
        begin([this] {
            const ErrorCode result = m_bench.await(kStep, [this] { return m_calls.runOnce(m_control); });
            if (result == Success) {
                expectStopped();
            }
            return result;
        });
        m_isWaiting = false;
        checkEnd();
    }

    void stop()
    {
        EXPECT_EQ(m_bench.insist([this] { return m_calls.stop(m_control, StopAtOnce); }), Success);
        EXPECT_NE(TDaqCtrlBase_getState(m_control), Running);
    }

    // Nothing of the handler's data may get into the next run.
    void stopBesideRefill()
    {
        if (state() != Running || !m_shape.isEndless) {
            return;
        }
        play(m_shape.section);
        m_refills = false;
        m_meetsStop = true;
        const auto handlers = std::async(std::launch::async, [this] { m_bench.callHandlers(); });
        while (!m_refills && handlers.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            std::this_thread::yield();
        }
        EXPECT_EQ(m_calls.stop(m_control, StopAtOnce), Success);
        handlers.wait();
        m_meetsStop = false;
        fill(INT32_MAX);
        start();
        play(m_shape.section);
    }

    void refillUntilStop()
    {
        constexpr int32_t kTries = 1000;
        std::vector<double> samples(m_ring.size() / 2 + 1, valueOf(0, m_shape.start));
        m_refills = true;
        for (int32_t i = 0; i < kTries && m_calls.write(m_control, samples) == Success; i++) {
        }
    }

    // A prepared control keeps to its own.
    void changeOther()
    {
        if (state() == Prepared || state() == Stopped) {
            m_calls.shape(m_other, drawShape());
            m_random.note(m_calls.shapeOf(m_other).text());
        }
    }

    // ---- Time and events

    void play(int32_t scans)
    {
        pass(scans);
        EXPECT_EQ(m_wrong, "");
        if (device().isRunning()) {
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

    void hearRoom(const BfdAoEventArgs& args)
    {
        if (m_meetsStop) {
            refillUntilStop();
        }
        if (m_meetsStop || m_isWaiting || !m_hasRun || !m_shape.isEndless) {
            return;
        }
        m_random.note("\n   room " + std::to_string(args.Count) + " from " + std::to_string(args.Offset));
        const bool isRunning = state() == Running;
        if (isRunning && m_stale == 0) {
            EXPECT_EQ(args.Count, room() - room() % m_shape.channels);
            EXPECT_EQ(args.Offset, m_filled % ringLength());
        }
        if (m_random.chance(20)) {
            play(m_random.number(1, m_shape.section));
        }
        if (m_random.chance(80)) {
            const int32_t count = m_random.chance(70) ? args.Count : m_random.number(1, args.Count);
            EXPECT_EQ(fill(count), isRunning ? Success : WarningFuncStopped);
        }
    }

    // A finite run plays the buffer as it is. A late signal then tells what the program has left out.
    void hearUnderrun(const BfdAoEventArgs& args)
    {
        if (m_meetsStop || !m_hasRun || !m_shape.isEndless || state() != Running) {
            return;
        }
        m_random.note("\n   underrun " + std::to_string(args.Count));
        EXPECT_TRUE(m_stale > 0 || args.Count == 0); // the kernel driver has signalled once more
        EXPECT_LE(args.Count, m_stale);
        m_underrunsTold++;
    }

    void hearEnd(const BfdAoEventArgs&)
    {
        m_endsTold++;
        if (m_hasRun && !m_isWaiting && !m_meetsStop) {
            expectStopped();
        }
    }

    OutputShape m_shape = {};
    std::vector<int32_t> m_ring; // the level of each sample; empty without a buffer
    std::set<int32_t> m_lengths; // that it has had
    int64_t m_written = 0;       // in all
    int64_t m_filled = 0;        // for this run, or the next
    int64_t m_played = 0;
    int64_t m_stale = 0; // of these, what the program had not renewed
    std::string m_wrong;

    bool m_hasRun = false;
    int32_t m_underrunsTold = 0;
    int32_t m_endsTold = 0;
    bool m_isWaiting = false; // the program, for the end of the run
    std::atomic<bool> m_meetsStop = false;
    std::atomic<bool> m_refills = false;
};

class AnalogOutput : public ClockedOutput {
public:
    AnalogOutput(ProductId product, RandomRun& run)
        : ClockedOutput(product, run, kBufferedAoCalls)
    {
        m_outputs.watch([this](uint32_t channel, double value) {
            const sim::Range& range = m_outputs.rangeOf(channel);
            hasPlayed(channel, value, (range.high - range.low) * kPart / kLevels / 2);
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
        for (auto* port : objectsOf<DioPortImpl>(TDioCtrlBase_getPorts(control))) {
            TDioPort_setDirection(port, AllLinesOut); // where it can be turned
        }
        m_device.onOutput = [this](uint32_t port) { hasPlayed(port, m_lines.outputs(port), 0); };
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
