// Clocked input: each sample comes once and in order, and what is lost is told.
#include "tests/random/clocked_inputs.h"
#include "tests/random/clocked_run.h"
#include "tests/random/scan_signal.h"
#include "tests/support/arrays.h"
#include "tests/support/products.h"

namespace {

// What a program has had of a run, in samples.
struct Run {
    InputShape shape = {};
    int64_t capacity = 0; // of the ring; 0: there is no run
    int64_t read = 0;
    int64_t lost = 0;
    int64_t toldLost = 0;
    int32_t endsTold = 0;
};

class ClockedInput : public ClockedRun<ClockedInputCalls> {
public:
    ClockedInput(ProductId product, RandomRun& run, const ClockedInputCalls& calls)
        : ClockedRun(product, run, calls)
    {
        m_bench.pass(uint64_t(ScanSignal::kLongestRun * 1e6));
        listen<&ClockedInput::hearData, ClockedInput, BfdAiEventArgs>(calls.dataReady);
        listen<&ClockedInput::hearOverrun, ClockedInput, BfdAiEventArgs>(EventId(calls.dataReady + 1));
        listen<&ClockedInput::hearEnd, ClockedInput, BfdAiEventArgs>(EventId(calls.dataReady + 3));
    }

    std::vector<Step> steps() override
    {
        std::vector<Step> steps = ClockedRun::steps();
        const Step own[] = {
            {"start", 4, [this] { start(); }},
            {"run once", m_calls.runOnce ? 1 : 0, [this] { runOnce(); }},
            {"stop", 2, [this] { stop(); }},
            {"pass", 8, [this] { pass(drawPause()); }},
            {"handlers", 4, [this] { callHandlers(); }},
            {"read", 8, [this] { read(); }},
        };
        steps.insert(steps.end(), std::begin(own), std::end(own));
        return steps;
    }

protected:
    virtual int32_t channels() const = 0;
    virtual int32_t levelOf(double sample, int32_t channel) const = 0;

    void bufferGained() override { forgetRun(); }
    void bufferLost() override { forgetRun(); }
    void forgetRun() { m_run = {}; }

    ScanSignal m_signal;

private:
    // ---- Runs

    // With longer sections, it would not be certain how much an input has lost.
    InputShape drawShape() override
    {
        const int32_t count = m_random.number(1, std::min(channels(), 4));
        const int32_t section = m_random.number(3, 25) * 4;
        InputShape shape = {.start = m_random.number(0, channels() - count),
                            .channels = count,
                            .section = section,
                            .length = m_random.chance(60) ? 0 : section * m_random.number(1, 5),
                            .rate = double(m_random.number(100, 2000))};
        if (m_calls.runOnce && shape.length != 0) { // its buffer can have any length
            shape.length = m_random.number(1, 2000);
            shape.section *= m_random.number(0, 1);
        }
        return shape;
    }

    void begin(const std::function<ErrorCode()>& run)
    {
        if (state() == Running) {
            EXPECT_EQ(run(), ErrorFuncBusy);
            return;
        }
        m_signal.restart();
        m_run = {.shape = m_calls.shapeOf(m_control)};
        const auto beginOnce = [&] {
            m_run.endsTold = 0; // after a refused start, the former run's end is told
            return run();
        };
        EXPECT_EQ(m_bench.insist(beginOnce), Success);
        m_run.shape = m_calls.shapeOf(m_control);
        m_run.capacity = m_calls.capacity(m_control);
        m_random.note("ring " + std::to_string(m_run.capacity));
    }

    void start()
    {
        begin([this] { return m_calls.start(m_control); });
    }

    void runOnce()
    {
        if (state() == Running) {
            return;
        }
        constexpr uint64_t kStep = 10'000; // microseconds
        callHandlers();                    // those that are due must not run beside the start
        m_isWaiting = true;
        begin([this] { return m_bench.await(kStep, [this] { return m_calls.runOnce(m_control); }); });
        m_isWaiting = false;
        m_run.shape.length = TScanChannel_getSamples(TBufferedAiCtrl_getScanChannel(m_control));
        expectStopped();
        checkEnd();
    }

    void stop()
    {
        if (m_signal.taken() < m_run.shape.length) {
            m_run.shape.length = 0; // it will not be reached
        }
        EXPECT_EQ(m_bench.insist([this] { return m_calls.stop(m_control); }), Success);
        EXPECT_NE(TDaqCtrlBase_getState(m_control), Running);
    }

    // ---- Time and events

    // Often as long as it takes to fill the ring, or nearly so.
    int32_t drawPause()
    {
        if (!hasRun() || m_random.chance(70)) {
            return m_random.number(1, m_random.chance(80) ? 200 : 2000);
        }
        const int64_t toEnd = (m_run.capacity - taken() + passed()) / m_run.shape.channels;
        const int32_t section = m_run.shape.section;
        return std::max(1, int32_t(toEnd) + m_random.number(-section, section));
    }

    void callHandlers()
    {
        m_slowHandlers = m_random.number(0, 2);
        m_bench.callHandlers();
        checkEnd();
        if (hasRun() && m_signal.rate() != 0) {
            EXPECT_NEAR(m_signal.rate() / m_run.shape.rate, 1, 1e-9);
        }
    }

    void checkEnd()
    {
        if (!hasRun() || state() != Stopped) {
            return;
        }
        EXPECT_EQ(m_run.endsTold, 1);
        if (m_run.shape.length != 0) {
            EXPECT_GE(m_signal.taken(), m_run.shape.length);
            EXPECT_LT(m_signal.taken(), m_run.shape.length + 4); // which some devices take at a time
        }
    }

    void hearData(const BfdAiEventArgs& args)
    {
        if (m_isWaiting || !hasRun()) {
            return;
        }
        m_random.note("\n   data " + std::to_string(args.Count));
        dawdle();
        if (m_random.chance(60)) {
            take(args.Count);
        }
    }

    void hearOverrun(const BfdAiEventArgs& args)
    {
        if (!hasRun()) {
            return;
        }
        m_run.toldLost += args.Count;
        m_random.note("\n   overrun " + std::to_string(args.Count));
        dawdle();
    }

    void hearEnd(const BfdAiEventArgs& args)
    {
        m_run.endsTold++;
        if (m_isWaiting || !hasRun()) {
            return;
        }
        m_random.note("\n   end " + std::to_string(args.Count));
        expectStopped();
        take(m_random.number(0, args.Count));
    }

    // Up to a section comes while a slow handler is at work.
    void dawdle()
    {
        if (m_slowHandlers > 0 && m_random.chance(30)) {
            m_slowHandlers--;
            pass(m_random.number(1, m_run.shape.section));
        }
    }

    // ---- Samples

    bool hasRun() const { return m_run.capacity != 0; }
    int64_t taken() const { return m_signal.taken() * m_run.shape.channels; }
    int64_t passed() const { return m_run.read + m_run.lost; }
    // A run that isn't of whole sections has one, which some devices lengthen.
    int64_t section() const
    {
        const InputShape& shape = m_run.shape;
        const bool isWhole = shape.length % shape.section == 0;
        return isWhole ? int64_t(shape.section) * shape.channels : m_run.capacity;
    }
    // What a run without an end gives before it writes over it
    int64_t room() const { return m_run.capacity - (m_run.shape.length == 0 ? section() : 0); }

    void read()
    {
        const ControlState now = state();
        if (!hasRun() || (now != Running && now != Stopped)) {
            return;
        }
        int32_t ready = 0;
        int32_t offset = 0;
        EXPECT_EQ(m_calls.status(m_control, &ready, &offset), Success);
        m_random.note("ready " + std::to_string(ready) + " of " + std::to_string(passed()) + ".." +
                      std::to_string(taken()));
        EXPECT_LE(ready, taken() - passed());
        // It tells of whole scans, and may have lost a part of one.
        const int64_t late = 2 * (m_run.shape.channels - 1) + (now == Running ? section() : 0);
        EXPECT_GE(ready, std::min(taken() - passed(), room()) - late);
        if (m_random.chance(30)) {
            pass(m_random.number(1, m_run.shape.section));
        }
        const int64_t before = m_run.read;
        take(m_random.chance(50) ? ready : m_random.number(0, ready));
        if (m_run.read != before && m_random.chance(50)) {
            checkLoss();
        }
    }

    void take(int32_t count)
    {
        m_random.note("take " + std::to_string(count));
        if (count == 0) {
            return;
        }
        const int64_t late = taken() - passed() - room(); // some devices go on with the read
        std::vector<double> samples;
        const auto read = [&] {
            samples.clear();
            return m_calls.read(m_control, count, samples);
        };
        EXPECT_EQ(m_bench.insist(read), Success);
        EXPECT_EQ(samples.size(), size_t(count));
        if (late > 0 && !samples.empty()) {
            skipLost(late, samples[0]);
        }
        for (const double sample : samples) {
            ASSERT_EQ(levelOf(sample, channelAt(passed())), levelAt(passed()))
                << "in place " << passed() << " of " << taken();
            m_run.read++;
        }
        if (m_run.shape.length != 0 && passed() == m_run.capacity) { // which is all of the run
            expectStopped();
        }
    }

    int32_t channelAt(int64_t place) const
    {
        return m_run.shape.start + int32_t(place % m_run.shape.channels);
    }
    int32_t levelAt(int64_t place) const { return ::levelOf(place / m_run.shape.channels, channelAt(place)); }

    // An input that was late goes on with the oldest scans that are left.
    void skipLost(int64_t late, double first)
    {
        const int32_t scan = m_run.shape.channels;
        m_run.lost += std::max<int64_t>(0, late - section()) / scan * scan;
        while (levelAt(passed()) != levelOf(first, channelAt(passed())) && passed() < taken()) {
            m_run.lost += scan;
        }
        m_random.note("lost " + std::to_string(m_run.lost));
    }

    // After a read, the overrun events have told of all that was lost before.
    void checkLoss()
    {
        m_slowHandlers = 0;
        m_bench.callHandlers();
        EXPECT_EQ(m_run.toldLost, m_run.lost);
    }

    Run m_run;
    int32_t m_slowHandlers = 0; // that there can be in a row
    bool m_isWaiting = false;   // the program, for the end of the run
};

class AnalogInput : public ClockedInput {
public:
    AnalogInput(ProductId product, RandomRun& run, const ClockedInputCalls& calls)
        : ClockedInput(product, run, calls)
        , m_signs(m_inputs.channels(), 1)
    {
        for (int32_t channel = 0; channel < channels(); channel++) {
            m_inputs.connect(uint32_t(channel), [this, channel](double seconds) {
                return m_levels.atTerminal(m_signal.level(seconds, channel));
            });
        }
    }

    std::vector<Step> steps() override
    {
        std::vector<Step> steps = ClockedInput::steps();
        steps.push_back({"range", 1, [this] { changeRange(); }});
        steps.push_back({"map", 1, [this] { turnMap(); }});
        return steps;
    }

private:
    int32_t channels() const override { return int32_t(m_inputs.channels()); }
    int32_t levelOf(double sample, int32_t channel) const override
    {
        return m_levels.levelOf(sample * m_signs[size_t(channel)]);
    }

    AiChannelImpl* channel(int32_t number) const
    {
        return static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(m_instant), number));
    }
    std::vector<ValueRange> ranges() const
    {
        std::vector<ValueRange> ranges;
        for (int32_t i = 0; i < channels(); i++) {
            ranges.push_back(TAiChannel_getValueRange(channel(i)));
        }
        return ranges;
    }

    // To one that the signals fit into as well. It takes a program's own map away.
    void changeRange()
    {
        const auto all = valuesOf<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_instant)));
        const ValueRange range = m_random.oneOf(all);
        if (state() == Running || !m_levels.fitInto(range)) {
            return;
        }
        const int32_t number = m_random.number(0, channels() - 1);
        m_random.note(std::to_string(range) + " for " + std::to_string(number));
        const std::vector<ValueRange> before = ranges();
        EXPECT_EQ(m_bench.insist([&] { return TAiChannel_setValueRange(channel(number), range); }), Success);
        const std::vector<ValueRange> after = ranges();
        EXPECT_EQ(after[size_t(number)], range);
        for (size_t i = 0; i < after.size(); i++) {
            m_signs[i] = before[i] == after[i] ? m_signs[i] : 1;
        }
        forgetRun();
    }

    // The program gives a channel a map of its own, by which it reads the other way round.
    void turnMap()
    {
        const int32_t number = m_random.number(0, channels() - 1);
        if (state() == Running || !m_levels.fitInto(TAiChannel_getValueRange(channel(number)))) {
            return;
        }
        m_random.note(std::to_string(number));
        std::vector<uint8_t> map(4096);
        auto size = int32_t(map.size());
        EXPECT_EQ(
            TAiChannel_getScaleTable(channel(number), &size, reinterpret_cast<MapFuncPiece*>(map.data())),
            Success);
        for (int32_t at = 0; at < size;) {
            auto* const piece = reinterpret_cast<MapFuncPiece*>(map.data() + at);
            for (int32_t power = 0; power <= piece->Degree; power++) {
                piece->Coef[power] *= -1;
            }
            at += piece->Size;
        }
        EXPECT_EQ(
            TAiChannel_setScaleTable(channel(number), size, reinterpret_cast<MapFuncPiece*>(map.data())),
            Success);
        m_signs[size_t(number)] *= -1;
        forgetRun();
    }

    DaqCtrlBaseImpl* const m_instant = m_bench.open(CtrlInstantAi);
    sim::AnalogInput& m_inputs = *m_bench.card.module<sim::AnalogInput>();
    const AnalogLevels m_levels{m_instant, 0, m_inputs};
    std::vector<int32_t> m_signs; // of each channel's readings, by its map
};

struct BufferedAi : AnalogInput {
    BufferedAi(ProductId product, RandomRun& run)
        : AnalogInput(product, run, kBufferedAiCalls)
    {
    }
};
struct WaveformAi : AnalogInput {
    WaveformAi(ProductId product, RandomRun& run)
        : AnalogInput(product, run, kWaveformAiCalls)
    {
    }
};

class DigitalInput : public ClockedInput {
public:
    DigitalInput(ProductId product, RandomRun& run)
        : ClockedInput(product, run, kBufferedDiCalls)
    {
        DaqCtrlBaseImpl* const control = m_bench.open(CtrlInstantDi);
        for (auto* port : objectsOf<DioPortImpl>(TDioCtrlBase_getPorts(control))) {
            TDioPort_setDirection(port, AllLinesIn); // where it can be turned
        }
        for (int32_t port = 0; port < channels(); port++) {
            m_lines.connect(uint32_t(port),
                            [this, port](double seconds) { return uint8_t(m_signal.level(seconds, port)); });
        }
    }

private:
    int32_t channels() const override { return int32_t(m_lines.model().inputs.count); }
    int32_t levelOf(double sample, int32_t) const override { return int32_t(sample); }

    sim::DigitalLines& m_lines = *m_bench.card.module<sim::DigitalLines>();
};

bool isClocked(const sim::AnalogInput& inputs)
{
    return inputs.model().clocked.state != 0;
}

class ClockedAnalogInput : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, ClockedAnalogInput, testing::ValuesIn(productsWith<sim::AnalogInput>(isClocked)));

TEST_P(ClockedAnalogInput, GivesTheBufferedControlEachSampleOnce)
{
    runRandomly<BufferedAi>(GetParam());
}

TEST_P(ClockedAnalogInput, GivesTheWaveformControlEachSampleOnce)
{
    runRandomly<WaveformAi>(GetParam());
}

class ClockedDigitalInput : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, ClockedDigitalInput, testing::ValuesIn(productsWith<sim::ClockedPortInput>()));

TEST_P(ClockedDigitalInput, GivesEachSampleOnce)
{
    runRandomly<DigitalInput>(GetParam());
}

} // namespace
