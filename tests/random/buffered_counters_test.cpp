// Buffered counters: every sample comes out once and in order, or an overrun tells of it; every pulse is
// played.
#include <deque>

#include "sim/modules/counter_rings.h"
#include "tests/random/bench.h"
#include "tests/support/handler.h"
#include "tests/support/heard_events.h"
#include "tests/support/products.h"

namespace {

constexpr uint64_t kMillisecond = 1000;

// What a counter has at a pulse of the sample clock, which comes each millisecond as those of the signal do.
struct Sample {
    uint32_t count;
    double high; // seconds
};

// A control that reads counters. All kinds have the functions of event counting in common.
struct Reader {
    ControlKindBit kind;
    DaqCtrlBaseImpl* control;
    int32_t first = 0;
    int32_t count = 1;
    int32_t sectionLength = 100;
    int32_t sectionCount = 0; // no end

    bool has(int32_t counter) const { return counter >= first && counter < first + count; }
};

class Readers {
public:
    Readers(ProductId product, RandomRun& run)
        : m_run(run)
        , m_bench(product, run)
    {
        m_rings.connectSampleClock(1000);
        for (ControlKindBit kind :
             {CtrlBfdEventCounter, CtrlBfdEventCounter, CtrlBfdUdCounter, CtrlBfdPwMeter}) {
            if (DaqCtrlBaseImpl* const control = m_bench.open(kind)) {
                m_readers.push_back({kind, control});
                m_overruns.listen(control, EvtCiOverrun);
                m_onData.listen(control, EvtCiDataReady);
            }
        }
    }

    std::vector<Step> steps()
    {
        return {
            {"pass", 8, [this] { pass(); }},
            {"read", 12, [this] { read(); }},
            {"start", 4, [this] { start(m_run.oneOf(m_readers)); }},
            {"stop", 1, [this] { stop(m_run.oneOf(m_readers)); }},
            {"set up", 2, [this] { setUp(m_run.oneOf(m_readers)); }},
        };
    }

private:
    bool runs(const Reader& reader) const { return m_runs && m_owner.control == reader.control; }

    void pass()
    {
        advance(m_run.chance(20) ? m_run.number(1, 1700) : m_run.number(1, 300));
        m_bench.callHandlers();
        m_bench.settle(); // nobody has told the program of an end
        std::vector<size_t> told(m_lost.size());
        for (const BfdCntrEventArgs& event : m_overruns.take(0)) {
            told[size_t(event.Channel)] += size_t(event.Count);
        }
        const std::vector<size_t> lost = std::exchange(m_lost, std::vector<size_t>(told.size()));
        EXPECT_EQ(told, lost);
    }

    // A handler may read, and take its time.
    void hear()
    {
        if (m_run.chance(30)) {
            read();
        }
        if (m_run.chance(10)) {
            advance(m_run.number(1, 100));
        }
    }

    // Milliseconds, fewer than a ring has samples, so that there is one overrun at most.
    void advance(int32_t time)
    {
        const double high = m_run.number(1, 9) * 1e-4;
        for (uint32_t counter = 0; counter < m_unread.size(); counter++) {
            m_counters.connect(counter, {1000, high * 1000});
        }
        for (int32_t i = 0; i < time && m_runs; i++) {
            takeSample(high);
        }
        m_run.note(std::to_string(time) + " ms");
        m_bench.pass(uint64_t(time) * kMillisecond);
    }

    void takeSample(double high)
    {
        m_samples++;
        for (int32_t counter = 0; counter < int32_t(m_unread.size()); counter++) {
            std::deque<Sample>& unread = m_unread[size_t(counter)];
            if (!m_owner.has(counter)) {
                continue;
            }
            unread.push_back({m_samples, high});
            if (unread.size() > m_capacity) { // an overrun costs all that the buffer had
                unread.erase(unread.begin(), unread.end() - 1);
                m_lost[size_t(counter)] += m_capacity;
            }
        }
        m_runs =
            m_owner.sectionCount == 0 || m_samples < uint32_t(m_owner.sectionCount * m_owner.sectionLength);
    }

    void start(Reader& reader)
    {
        const bool isFree = !m_runs || runs(reader);
        EXPECT_EQ(m_bench.insist([&] { return TCntrCtrlBase_setEnabled(reader.control, true); }),
                  isFree ? Success : ErrorFuncBusy);
        if (!m_runs) {
            m_run.note("control " + std::to_string(&reader - m_readers.data()));
            m_owner = reader;
            m_runs = true;
            m_samples = 0;
            std::ranges::fill(m_unread, std::deque<Sample>());
            std::ranges::fill(m_lost, 0);
            m_capacity = size_t(TBfdEcCtrl_getBufferCapacity(reader.control)) /
                         (reader.kind == CtrlBfdPwMeter ? 2 : 1);
        }
    }

    void stop(Reader& reader)
    {
        EXPECT_EQ(m_bench.insist([&] { return TCntrCtrlBase_setEnabled(reader.control, false); }), Success);
        m_runs = m_runs && !runs(reader);
        m_bench.callHandlers();
    }

    void setUp(Reader& reader)
    {
        RecordImpl* const record = TBfdEcCtrl_getRecord(reader.control);
        const int32_t length = m_run.number(1, 300);
        const int32_t count = m_run.number(0, 4);
        const int32_t first = m_run.number(0, int32_t(m_unread.size()) - 1);
        const int32_t counters = m_run.number(1, int32_t(m_unread.size()) - first);
        m_run.note("control " + std::to_string(&reader - m_readers.data()) + ": " + std::to_string(count) +
                   " sections of " + std::to_string(length) + " for " + std::to_string(counters) +
                   " counters from " + std::to_string(first));
        const bool fits = first + reader.count <= int32_t(m_unread.size()); // else the start lowers the count
        const std::pair<ErrorCode, ErrorCode> answers[] = {
            {TRecord_setSectionLength(record, length), Success},
            {TRecord_setSectionCount(record, count), Success},
            {TCntrCtrlBase_setChannelStart(reader.control, first),
             fits ? Success : WarningPropValueOutOfRange},
            {TCntrCtrlBase_setChannelCount(reader.control, counters), Success}};
        for (const auto& [answer, expected] : answers) {
            EXPECT_EQ(answer, runs(reader) ? ErrorFuncBusy : expected);
        }
        if (!runs(reader)) {
            reader = {reader.kind, reader.control, first, counters, length, count};
        }
    }

    // Also after the run.
    void read()
    {
        const int32_t counter = m_run.number(0, int32_t(m_unread.size()) - 1);
        if (!m_owner.has(counter)) {
            return;
        }
        std::deque<Sample>& unread = m_unread[size_t(counter)];
        const int32_t wanted = m_run.number(1, m_run.chance(50) ? 50 : 5000);
        const auto expected = int32_t(std::min(size_t(wanted), unread.size()));
        if (expected < wanted) {
            m_bench.settle(); // the answer tells whether the run goes on
        }
        std::vector<PulseWidth> data(static_cast<size_t>(wanted)); // there is room for the counts, too
        m_run.note(std::to_string(wanted) + " from " + std::to_string(counter));
        int32_t taken = -1;
        const ErrorCode result = TBfdEcCtrl_GetData(m_owner.control, counter, wanted, data.data(), 0, &taken);
        EXPECT_EQ(result, taken == wanted ? Success : m_runs ? WarningFuncTimeout : WarningFuncStopped);
        ASSERT_EQ(taken, expected);
        for (int32_t i = 0; i < taken; i++) {
            if (m_owner.kind == CtrlBfdPwMeter) {
                ASSERT_NEAR(data[size_t(i)].HiPeriod, unread.front().high, 1e-9) << "sample " << i;
            } else {
                ASSERT_EQ(reinterpret_cast<uint32_t*>(data.data())[i], unread.front().count)
                    << "sample " << i;
            }
            unread.pop_front();
        }
        if (!m_runs && std::ranges::all_of(m_unread, &std::deque<Sample>::empty)) {
            EXPECT_FALSE(TCntrCtrlBase_getRunning(m_owner.control)); // the next one can start at once
        }
    }

    RandomRun& m_run;
    HeardEvents<BfdCntrEventArgs> m_overruns;
    Handler m_onData{[this] { hear(); }};
    Bench m_bench;
    sim::Counters& m_counters = *m_bench.card.module<sim::Counters>();
    sim::CounterRings& m_rings = *m_bench.card.module<sim::CounterRings>();
    std::vector<Reader> m_readers;
    Reader m_owner = {.kind = {}, .control = nullptr, .count = 0}; // of the buffer, as it was at its start
    bool m_runs = false;
    size_t m_capacity = 0;  // in samples of a counter
    uint32_t m_samples = 0; // since the start
    std::vector<std::deque<Sample>> m_unread{m_counters.count()};
    std::vector<size_t> m_lost = std::vector<size_t>(m_counters.count()); // since events told of it
};

// A modulator whose pulses the program numbers: each takes a millisecond, and is high for as many
// microseconds as its number says.
class Player {
public:
    Player(ProductId product, RandomRun& run)
        : m_run(run)
        , m_bench(product, run)
    {
        m_refill.react = [this] { write(m_run.number(1, m_length)); };
        TCntrCtrlBase_setChannelStart(m_control, kCounter);
    }

    std::vector<Step> steps()
    {
        return {
            {"pass", 10, [this] { pass(); }},
            {"write", 5, [this] { write(m_run.number(1, m_length)); }},
            {"start", 3, [this] { start(); }},
            {"stop", 1, [this] { stop(); }},
            {"refill by a handler", 1, [this] { m_refill.listen(m_control, EvtCoDataTransmitted); }},
            {"refill no more", 1, [this] { m_refill.stop(m_control, EvtCoDataTransmitted); }},
        };
    }

private:
    static constexpr int32_t kCounter = 1;

    int32_t waiting() const { return m_written - m_played; }

    void start()
    {
        if (m_runs) {
            return;
        }
        m_length = m_run.number(4, 100);
        m_isEndless = m_run.chance(70);
        EXPECT_EQ(TBfdPwModulatorCtrl_setSamples(m_control, m_length), Success);
        EXPECT_EQ(TBfdPwModulatorCtrl_setIntervalCount(m_control, m_run.number(1, m_length / 2)), Success);
        EXPECT_EQ(TBfdPwModulatorCtrl_setStreaming(m_control, m_isEndless), Success);
        EXPECT_EQ(m_bench.insist([&] { return TBfdPwModulatorCtrl_Prepare(m_control); }), Success);
        m_played = m_written;
        m_runs = true;
        write(m_length);
        EXPECT_EQ(m_bench.insist([&] { return TCntrCtrlBase_setEnabled(m_control, true); }), Success);
    }

    void stop()
    {
        EXPECT_EQ(m_bench.insist([&] { return TCntrCtrlBase_setEnabled(m_control, false); }), Success);
        m_bench.callHandlers();
        m_runs = false;
    }

    // It takes as many pulses as there is room for.
    void write(int32_t count)
    {
        if (!m_runs || (!m_isEndless && waiting() != 0)) {
            return;
        }
        std::vector<PulseWidth> pulses;
        for (int32_t number = m_written; number < m_written + count; number++) {
            pulses.push_back(pulseOf(number));
        }
        const int32_t taken = std::min(count, m_length - waiting());
        EXPECT_EQ(TBfdPwModulatorCtrl_SetData(m_control, kCounter, count, pulses.data()),
                  taken == count ? Success : WarningParamOutOfRange);
        m_written += taken;
    }

    static PulseWidth pulseOf(int32_t number)
    {
        const int32_t high = 1 + number % 900;
        return {high * 1e-6, (1000 - high) * 1e-6};
    }

    // No longer than there are pulses.
    void pass()
    {
        const int32_t time = m_runs ? m_run.number(0, waiting()) : 0;
        m_bench.pass(uint64_t(time) * kMillisecond);
        const std::vector<PulseWidth> played = m_rings.takePlayed(kCounter);
        EXPECT_EQ(played.size(), size_t(time));
        for (const PulseWidth& pulse : played) {
            EXPECT_NEAR(pulse.HiPeriod, pulseOf(m_played).HiPeriod, 1e-9) << "pulse " << m_played;
            m_played++;
        }
        m_runs = m_runs && (m_isEndless || waiting() != 0);
        m_bench.callHandlers();
        m_bench.settle();
        EXPECT_EQ(TCntrCtrlBase_getRunning(m_control), m_runs);
    }

    RandomRun& m_run;
    Handler m_refill;
    Bench m_bench;
    sim::CounterRings& m_rings = *m_bench.card.module<sim::CounterRings>();
    DaqCtrlBaseImpl* const m_control = m_bench.open(CtrlBfdPwModulator);
    bool m_runs = false;
    bool m_isEndless = false;
    int32_t m_length = 1;  // of the buffer
    int32_t m_written = 0; // pulses so far
    int32_t m_played = 0;
};

class BufferedCounters : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, BufferedCounters, testing::ValuesIn(productsWith<sim::CounterRings>()));

TEST_P(BufferedCounters, LoseAndDoubleNoSample)
{
    runRandomly<Readers>(GetParam());
}

TEST(BufferedPulses, AreAllPlayedInTheirOrder)
{
    runRandomly<Player>(ProductKX615);
}

} // namespace
