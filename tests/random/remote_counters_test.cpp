// Remote counters: programs count, measure and set them up, while the master refuses requests and the module
// goes and comes back.
#include <math.h>

#include "tests/random/remote_bench.h"

namespace {

using sim::ethercat::EncoderInput;
using sim::ethercat::Product;
using sim::ethercat::UpDownCounters;

struct Counter {
    double frequency = 0; // periods a second, backwards when negative
    double count = 0;
    bool countsOnce = false; // in a period, not four times
    bool isFiltered = false;
    bool indexResets = false;
};

class Counters : RemoteBench {
public:
    Counters(const Product& product, RandomRun& run)
        : RemoteBench(product, run)
    {
        for (const Programs* const programs : {&m_counting, &m_measuring}) {
            for (const Control& control : programs->controls) {
                EXPECT_EQ(TCntrCtrlBase_setChannelStart(control, 0), Success);
                EXPECT_EQ(TCntrCtrlBase_setChannelCount(control, kCount), Success);
            }
        }
        start();
    }

    std::vector<Step> steps()
    {
        return {
            {"signal", 8, [this] { feed(); }},      {"pass", 8, [this] { pass(); }},
            {"read", 8, [this] { read(); }},        {"measure", 8, [this] { measure(); }},
            {"start", 2, [this] { start(); }},      {"reset", 2, [this] { reset(); }},
            {"index", 4, [this] { pulseIndex(); }}, {"set up", 6, [this] { setUp(); }},
            {"filter", 6, [this] { setFilter(); }}, {"elsewhere", 2, [this] { changeElsewhere(); }},
        };
    }

private:
    static constexpr int32_t kCount = 2;

    template <class Channel>
    static Channel* object(DaqCtrlBaseImpl* control, int32_t counter)
    {
        return itemOf<Channel>(TUdCounterCtrl_getChannels(control), counter);
    }
    int32_t anyCounter() { return m_run.number(0, kCount - 1); }

    // What gets through the filter: pulses that last as long as its time.
    double frequencyOf(const Counter& counter) const
    {
        const double pulse = 500 / fabs(counter.frequency); // milliseconds
        return counter.isFiltered && pulse < m_filterTime ? 0 : counter.frequency;
    }

    void feed()
    {
        constexpr double kFrequencies[] = {0, 1000, -50, 100'000, 200'000};
        const int32_t counter = anyCounter();
        m_counters[counter].frequency = m_run.oneOf(kFrequencies);
        m_slave.feed(uint32_t(counter), m_counters[counter].frequency);
    }

    void pass()
    {
        constexpr uint64_t kTime = 20'000;
        m_kernel.advance(kTime);
        for (Counter& counter : m_counters) {
            counter.count += frequencyOf(counter) * (counter.countsOnce ? 1 : 4) * kTime * 1e-6;
        }
    }

    void read()
    {
        DaqCtrlBaseImpl* const control = m_counting.any(m_run);
        uint32_t counts[kCount];
        insist([&] { return TUdCounterCtrl_Read(control, kCount, counts); });
        for (int32_t counter = 0; counter < kCount; counter++) {
            EXPECT_EQ(int32_t(counts[counter]), lround(m_counters[counter].count)) << "counter " << counter;
        }
    }

    void measure()
    {
        DaqCtrlBaseImpl* const control = m_measuring.any(m_run);
        double frequencies[kCount];
        insist([&] { return TFreqMeterCtrl_Read(control, kCount, frequencies); });
        for (int32_t counter = 0; counter < kCount; counter++) {
            EXPECT_EQ(frequencies[counter], fabs(frequencyOf(m_counters[counter]))) << "counter " << counter;
        }
    }

    void start()
    {
        DaqCtrlBaseImpl* const control = m_counting.writer(m_run);
        EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), Success);
        insist([&] { return TCntrCtrlBase_setEnabled(control, true); });
        startAtZero();
    }

    void reset()
    {
        DaqCtrlBaseImpl* const control = m_counting.writer(m_run);
        insist([&] { return TUdCounterCtrl_ValueReset(control); });
        startAtZero();
    }

    void startAtZero()
    {
        for (Counter& counter : m_counters) {
            counter.count = 0;
        }
    }

    void pulseIndex()
    {
        const int32_t counter = anyCounter();
        m_slave.pulseIndex(uint32_t(counter));
        if (m_counters[counter].indexResets) {
            m_counters[counter].count = 0;
        }
    }

    void setUp()
    {
        const int32_t number = anyCounter();
        Counter& counter = m_counters[number];
        auto* const channel = object<UdChannelImpl>(m_counting.writer(m_run), number);
        counter.countsOnce = m_run.chance(50);
        counter.indexResets = m_run.chance(50);
        insist([&] {
            return TUdChannel_setCountingType(channel, counter.countsOnce ? PulseDirection : AbPhaseX4);
        });
        insist([&] { return TUdChannel_setResetTimesByIndex(channel, counter.indexResets); });
        auto* const another = object<UdChannelImpl>(m_counting.any(m_run), number);
        EXPECT_EQ(TUdChannel_getCountingType(another), counter.countsOnce ? PulseDirection : AbPhaseX4);
        EXPECT_EQ(TUdChannel_getResetTimesByIndex(another), counter.indexResets);
    }

    // The time is that of all counters.
    void setFilter()
    {
        constexpr double kTimes[] = {0.0003, 0.0024, 0.0036, 0.0384};
        DaqCtrlBaseImpl* const control = m_measuring.writer(m_run);
        const int32_t counter = anyCounter();
        if (m_run.chance(50)) {
            m_filterTime = m_run.oneOf(kTimes);
            insist([&] { return TCntrCtrlBase_setNoiseFilterBlockTime(control, m_filterTime); });
        } else {
            m_counters[counter].isFiltered = m_run.chance(50);
            insist([&] {
                return TFmChannel_setNoiseFiltered(object<FmChannelImpl>(control, counter),
                                                   m_counters[counter].isFiltered);
            });
        }
        EXPECT_EQ(TCntrCtrlBase_getNoiseFilterBlockTime(control), m_filterTime);
        EXPECT_EQ(TFmChannel_getNoiseFiltered(object<FmChannelImpl>(m_measuring.any(m_run), counter)),
                  m_counters[counter].isFiltered);
    }

    void changeElsewhere()
    {
        RemoteBench::changeElsewhere(m_counting, [this] {
            constexpr uint8_t kFilterCode = 8; // a sub-index
            const int32_t counter = anyCounter();
            m_counters[counter].isFiltered = false;
            m_slave.setEntry(channelObject(uint32_t(counter)), kFilterCode, 0);
        });
    }

    UpDownCounters& m_slave = m_module.as<UpDownCounters>();
    const Programs m_counting{CtrlUdCounter, m_module};
    const Programs m_measuring{CtrlFreqMeter, m_module};
    Counter m_counters[kCount];
    double m_filterTime = 0.0003;
};

// An absolute encoder, whose module compares its position.
class Encoder : RemoteBench {
public:
    Encoder(const Product& product, RandomRun& run)
        : RemoteBench(product, run)
    {
        for (const Control& control : m_programs.controls) {
            EXPECT_EQ(TCntrCtrlBase_setChannelStart(control, 0), Success);
        }
    }

    std::vector<Step> steps()
    {
        return {
            {"move", 10, [this] { move(); }},
            {"coding", 3, [this] { setCoding(); }},
            {"comparator", 5, [this] { setComparator(); }},
            {"signal", 3, [this] { setSignal(); }},
            {"elsewhere", 2, [this] { changeElsewhere(m_programs, [this] { turnBinary(); }); }},
        };
    }

private:
    static AbsChannelImpl* object(DaqCtrlBaseImpl* control)
    {
        return itemOf<AbsChannelImpl>(TAbsCounterCtrl_getChannels(control), 0);
    }

    void move()
    {
        m_position = m_run.number(0, 1000);
        const auto word = uint32_t(m_position);
        m_encoder.send(m_isGray ? word ^ word >> 1 : word);
        DaqCtrlBaseImpl* const control = m_programs.any(m_run);
        uint32_t read = 0;
        insist([&] { return TAbsCounterCtrl_Read(control, 1, &read); });
        EXPECT_EQ(read, word);
        check();
    }

    void setCoding()
    {
        AbsChannelImpl* const channel = object(m_programs.writer(m_run));
        m_isGray = m_run.chance(50);
        insist([&] { return TAbsChannel_setCodingType(channel, m_isGray ? GrayCode : BinaryCode); });
        move();
    }

    void turnBinary()
    {
        constexpr uint8_t kCoding = 4; // a sub-index
        m_module.setEntry(channelObject(0), kCoding, BinaryCode);
        m_isGray = false;
        m_encoder.send(uint32_t(m_position));
    }

    // One is in use at a time.
    void setComparator()
    {
        AbsChannelImpl* const channel = object(m_programs.writer(m_run));
        const bool isSecond = m_run.chance(50);
        m_compareValue = m_run.number(0, 1000);
        m_comparator = isSecond;
        insist([&] {
            return (isSecond ? TAbsChannel_setCompareValue1 : TAbsChannel_setCompareValue0)(channel,
                                                                                            m_compareValue);
        });
        insist([&] {
            return (isSecond ? TAbsChannel_setCompare1Enabled : TAbsChannel_setCompare0Enabled)(channel,
                                                                                                true);
        });
        check();
    }

    void setSignal()
    {
        AbsChannelImpl* const channel = object(m_programs.writer(m_run));
        m_isNegative = m_run.chance(50);
        insist(
            [&] { return TAbsChannel_setOutSignal(channel, m_isNegative ? NegativePulse : PositivePulse); });
        check();
    }

    void check() const
    {
        for (const int32_t comparator : {0, 1}) {
            const bool isActive = comparator == m_comparator && m_position >= m_compareValue;
            EXPECT_EQ(m_encoder.comparatorOutput(uint32_t(comparator)), isActive != m_isNegative);
        }
    }

    EncoderInput& m_encoder = m_module.as<EncoderInput>();
    const Programs m_programs{CtrlAbsCounter, m_module};
    int32_t m_position = 0;
    bool m_isGray = false;
    int32_t m_comparator = -1; // that is in use
    int32_t m_compareValue = 0;
    bool m_isNegative = false;
};

struct RemoteEncoders : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteEncoders, testing::ValuesIn(remoteProducts<EncoderInput>()), nameOf);

TEST_P(RemoteEncoders, ReadAndCompareTheirPosition)
{
    runRandomly<Encoder>(GetParam());
}

struct RemoteCounters : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteCounters, testing::ValuesIn(remoteProducts<UpDownCounters>()), nameOf);

TEST_P(RemoteCounters, CountAndMeasureAsTheyWereTold)
{
    runRandomly<Counters>(GetParam());
}

} // namespace
