// Analog inputs of the drivers, on simulated cards. Every test runs on every kind of card; what only some
// cards do stands in `traps_test.cpp`.
#include <gmock/gmock.h>

#include <vector>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"

namespace {

// A new card needs no more than its product id here: what it can do stands in the configuration database.
constexpr uint32_t kProducts[] = {
    0x812, // KX-679
    0x8B4, // KX-655
    0x861, // KL-236
    0x859, // KL-247B
    0x85D, // KL-247H
    0x862, // KL-980U
    0x854, // RV-302
    0x852, // RV-318
    0x836, // RV-862
    0x835, // RV-874
};

struct Limits {
    double low;
    double high;

    double span() const { return high - low; }
    double at(double part) const { return low + part * span(); }
};

// In volts or milliamperes
Limits limitsOf(ValueRange range)
{
    constexpr int32_t kMillivolts = 1;
    MathInterval interval = {};
    int32_t unit = 0;
    QueryVrgInfoDB(range, &unit, &interval, 0, nullptr);
    const double scale = unit == kMillivolts ? 1e-3 : 1;
    return {interval.Min * scale, interval.Max * scale};
}

class AnalogInputs : public testing::TestWithParam<uint32_t> {
protected:
    template <class Value>
    ErrorCode set(PropertyId id, Value value)
    {
        uint32_t size = sizeof value;
        return m_inputs.PropAccess(id, size, &value, 0);
    }

    template <class Value>
    ErrorCode setList(PropertyId id, std::vector<Value> values)
    {
        uint32_t size = uint32_t(values.size() * sizeof(Value));
        return m_inputs.PropAccess(id, size, values.data(), 0);
    }

    template <class Value>
    std::vector<Value> list(PropertyId id)
    {
        uint32_t size = 0;
        m_inputs.PropAccess(id, size, nullptr, OpGet);
        std::vector<Value> values(size / sizeof(Value));
        m_inputs.PropAccess(id, size, values.data(), OpGet);
        return values;
    }

    template <class Value>
    Value get(PropertyId id)
    {
        return list<Value>(id).at(0);
    }

    // Gives neighbours different ranges, so that one taken for the other shows.
    void mixRanges(uint32_t shift = 0)
    {
        const auto known = list<ValueRange>(CFG_FeatureVrgTypes);
        m_ranges.clear();
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            m_ranges.push_back(known[(channel + shift) % known.size()]);
        }
        ASSERT_EQ(setList(CFG_VrgTypeOfChannels, m_ranges), Success);
        ASSERT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels), m_ranges);
    }

    // Each input gets a wave of its own, which fits into its range.
    void connectWaves()
    {
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            const Limits limits = limitsOf(m_ranges[channel]);
            m_card.analogInput->connect(channel,
                                        sim::sine(0.45 * limits.span(), 37 + channel, limits.at(0.5)));
        }
    }

    // Scans two channels with a gap between them, where the card can leave one out.
    void setScan(uint32_t sectionLength, uint32_t sectionCount, uint32_t cycles = 1)
    {
        std::vector<uint8_t> enabled(m_channels);
        enabled[1] = enabled[3] = 1;
        m_scan = {1, 3};
        if (setList(CFG_ScanEnabledChannels, enabled) != Success) {
            m_scan = {1, 2};
            set(CFG_ScanChannelStart, 1u);
            set(CFG_ScanChannelCount, 2u);
        }
        set(CFG_ConvertClockRatePerChannel, 2000.0);
        m_rate = get<double>(CFG_ConvertClockRatePerChannel);
        set(CFG_RecordSectionLength, sectionLength);
        set(CFG_RecordSectionCount, sectionCount);
        set(CFG_RecordCycles, cycles);
    }

    void start()
    {
        void* ring = nullptr;
        ASSERT_EQ(m_inputs.BfdAiPrepare(m_ringLength, ring), Success);
        m_startTime = double(m_card.clock.now()) * 1e-6;
        ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    }

    // Reads samples and checks every one. `m_taken` is the number of the next one.
    ErrorCode takeSamples(uint32_t& count)
    {
        std::vector<double> values(count);
        double startTime = 0;
        const ErrorCode result =
            m_inputs.BfdAiGetData(count, nullptr, values.data(), &startTime, nullptr, nullptr);
        if (startTime != 0) {
            EXPECT_NEAR(startTime, m_startTime + double(m_taken / m_scan.size()) / m_rate, 1 / m_rate);
        }
        for (uint32_t i = 0; i < count; i++, m_taken++) {
            const uint32_t channel = m_scan[m_taken % m_scan.size()];
            const Limits limits = limitsOf(m_ranges[channel]);
            const double time = double(m_taken / m_scan.size()) / m_rate;
            const double expected =
                limits.at(0.5) + 0.45 * limits.span() * sin(2 * M_PI * (37 + channel) * time);
            if (std::abs(values[i] - expected) > limits.span() / 1000) {
                ADD_FAILURE() << "sample " << m_taken << " of channel " << channel << " is " << values[i]
                              << " in place of " << expected;
                break;
            }
        }
        EventStatus status = {};
        status.AiDataReady.DataCount = count;
        m_inputs.EventClearFlag(EvtBufferedAiDataReady, status);
        return result;
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(GetParam());
    const OpenDevice m_device{m_card};
    DaqAiModule& m_inputs = *m_device.module<DaqAiModule>();
    const uint32_t m_channels = m_card.analogInput->channels();
    std::vector<ValueRange> m_ranges;

    // Clocked acquisition
    std::vector<uint32_t> m_scan;
    double m_rate = 0;
    uint32_t m_ringLength = 0;
    double m_startTime = 0;
    uint64_t m_taken = 0;
};

TEST_P(AnalogInputs, ReadEveryRange)
{
    for (uint32_t shift = 0; shift < list<ValueRange>(CFG_FeatureVrgTypes).size(); shift++) {
        mixRanges(shift);
        for (uint32_t channel = 0; channel < m_channels; channel++) {
            m_card.analogInput->connect(channel, sim::constant(limitsOf(m_ranges[channel]).at(0.8)));
        }
        std::vector<double> values(m_channels);
        ASSERT_EQ(m_inputs.ReadSamples(1, m_channels, nullptr, values.data()), Success);
        for (uint32_t i = 0; i < m_channels; i++) {
            const Limits limits = limitsOf(m_ranges[(i + 1) % m_channels]);
            EXPECT_NEAR(values[i], limits.at(0.8), limits.span() / 1000)
                << "channel " << (i + 1) % m_channels;
        }
    }
}

TEST_P(AnalogInputs, RefuseAnUnknownRange)
{
    mixRanges();
    m_card.forgetRequests();
    std::vector<ValueRange> ranges = m_ranges;
    ranges.back() = V_Neg15To15;
    EXPECT_EQ(setList(CFG_VrgTypeOfChannels, ranges), ErrorPropValueNotSpted);
    EXPECT_TRUE(m_card.requests(IOCTL_AI_SET_CH).empty());
    EXPECT_EQ(list<ValueRange>(CFG_VrgTypeOfChannels), m_ranges);
}

TEST_P(AnalogInputs, AcquireEverySampleOnce)
{
    mixRanges();
    connectWaves();
    setScan(100, 0);
    start();
    for (uint32_t scans = 700; m_taken < 3 * m_ringLength && !HasFailure(); scans += 700) {
        m_card.analogInput->clocked.acquire(700);
        uint32_t count = 0;
        do {
            count = 999;
            ASSERT_EQ(takeSamples(count), Success);
        } while (count != 0);
        ASSERT_GT(m_taken, 2 * scans - 200); // a section that was read in part can be kept back
    }
    EXPECT_EQ(m_inputs.BfdAiStop(), Success);
}

TEST_P(AnalogInputs, StopAfterTheLastSection)
{
    mixRanges();
    connectWaves();
    setScan(100, 3);
    start();
    m_card.analogInput->clocked.acquire(1000);
    EventStatus status = {};
    ASSERT_EQ(m_inputs.EventGetStatus(EvtBufferedAiStopped, status), Success);
    EXPECT_EQ(status.AiDataReady.DataCount, 600u);
    EXPECT_EQ(status.AiDataReady.Stopped, 1u);
    uint32_t count = 1000;
    EXPECT_EQ(takeSamples(count), Success);
    EXPECT_EQ(count, 600u);
}

TEST_P(AnalogInputs, GoOnAfterAnOverrun)
{
    mixRanges();
    connectWaves();
    setScan(100, 0);
    start();
    const uint32_t scans = m_ringLength / 2 + 500;
    m_card.analogInput->clocked.acquire(scans);
    EventStatus status = {};
    m_inputs.EventGetStatus(EvtBufferedAiOverrun, status);
    EXPECT_GT(status.AiOverrun.DataCount, 0u);
    m_inputs.EventClearFlag(EvtBufferedAiOverrun, status);
    m_inputs.EventGetStatus(EvtBufferedAiDataReady, status);
    uint32_t left = status.AiDataReady.DataCount;
    EXPECT_GT(left, 0u);
    for (m_taken = 2 * scans - left; left != 0 && !HasFailure();) {
        uint32_t count = left;
        ASSERT_EQ(takeSamples(count), Success);
        left -= count;
    }
}

INSTANTIATE_TEST_SUITE_P(, AnalogInputs, testing::ValuesIn(kProducts), [](const auto& info) {
    char name[16];
    snprintf(name, sizeof name, "0x%X", info.param);
    return std::string(name);
});

} // namespace
