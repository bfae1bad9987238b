// Clocked analog input as programs get it, on every kind of card. The first two channels of a scan tell its
// number, so that a lost, repeated or misplaced one shows.
#include <gtest/gtest.h>

#include <atomic>

#include "tests/analog_input/open_inputs.h"
#include "tests/support/products.h"

namespace {

constexpr int32_t kDouble = sizeof(double);
constexpr int kDigits = 50; // values of a channel that no card takes one for another
constexpr int kNumbers = kDigits * kDigits;

class ClockedInputs : public testing::TestWithParam<ProductId> {
protected:
    ~ClockedInputs() override { TDaqCtrlBase_Dispose(m_control); }

    DaqCtrlBaseImpl* select(ControlKindBit kind)
    {
        const DeviceInformation device = {m_card.number, ModeWrite, 0, L""};
        TDaqCtrlBase_Dispose(std::exchange(m_control, TDaqCtrlBase_Create(kind)));
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(m_control, &device), Success);
        XArray* const channels = TAiCtrlBase_getChannels(m_control);
        for (uint32_t i = 0; i < 2; i++) {
            m_limits[i] = limitsOf(
                TAiChannel_getValueRange(static_cast<AiChannelImpl*>(TArray_getItem(channels, int32_t(i)))));
            m_scans[i] = 0;
            m_inputs.connect(i, [this, i](double) {
                const int scan = m_scans[i]++;
                return m_limits[i].at(((i == 0 ? scan : scan / kDigits) % kDigits + 0.5) / kDigits);
            });
        }
        return m_control;
    }

    // A buffered control for two channels. 0 leaves the interval count as it is.
    void startBuffered(int32_t samples, int32_t interval, bool streams)
    {
        ScanChannelImpl* const scan = TBufferedAiCtrl_getScanChannel(select(CtrlBufferedAi));
        EXPECT_EQ(TScanChannel_setChannelCount(scan, 2), Success);
        EXPECT_EQ(TScanChannel_setSamples(scan, samples), Success);
        if (interval != 0) {
            EXPECT_EQ(TScanChannel_setIntervalCount(scan, interval), Success);
        }
        EXPECT_EQ(TBufferedAiCtrl_setStreaming(m_control, streams), Success);
        EXPECT_EQ(TBufferedAiCtrl_Start(m_control), Success);
    }

    // A waveform control for two channels. Answers its rate.
    double waveform(double rate, int32_t section, int32_t sections)
    {
        ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(select(CtrlWaveformAi));
        RecordImpl* const record = TWaveformAiCtrl_getRecord(m_control);
        EXPECT_EQ(TConversion_setChannelCount(conversion, 2), Success);
        TConversion_setClockRate(conversion, rate);
        EXPECT_EQ(TRecord_setSectionLength(record, section), Success);
        EXPECT_EQ(TRecord_setSectionCount(record, sections), Success);
        return TConversion_getClockRate(conversion);
    }

    int32_t ready()
    {
        int32_t count = 0;
        int32_t offset = 0;
        TBufferedAiCtrl_GetBufferStatus(m_control, &count, &offset);
        return count;
    }

    // Takes them from the buffered control: they must follow each other from the scan `first` on.
    void take(int32_t count, int first)
    {
        std::vector<double> data(size_t(count), NAN);
        ASSERT_EQ(TBufferedAiCtrl_GetData(m_control, kDouble, count, data.data()), Success);
        expectScans(data, first);
    }

    void expectScans(const std::vector<double>& data, int first)
    {
        for (size_t i = 0; i + 1 < data.size(); i += 2) {
            ASSERT_EQ(numberOf(&data[i]), (first + int(i / 2)) % kNumbers) << "at place " << i / 2;
        }
    }

    int numberOf(const double* scan) const
    {
        const auto digit = [&](int i) {
            return int(floor((scan[i] - m_limits[i].low) / m_limits[i].span() * kDigits));
        };
        return digit(0) + digit(1) * kDigits;
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(GetParam());
    sim::AnalogInput& m_inputs = *m_card.module<sim::AnalogInput>();
    DaqCtrlBaseImpl* m_control = nullptr;
    Limits m_limits[2] = {};
    std::atomic<int> m_scans[2] = {}; // taken so far
};

// Whatever the interval count is, and though some cards take sections of four scans alone.
TEST_P(ClockedInputs, FillABufferOfAnyLengthOnce)
{
    constexpr int32_t kLengths[][2] = {{500, 0},    {1500, 0},   {1000, 250}, {1000, 50},
                                       {500, 1000}, {1001, 300}, {100, 1},    {100, 2}};
    for (const auto& [samples, interval] : kLengths) {
        SCOPED_TRACE(testing::Message() << samples << " samples, interval count " << interval);
        startBuffered(samples, interval, false);
        m_inputs.clocked.acquire(3000);
        EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);
        EXPECT_LE(m_scans[0], (samples + 3) / 4 * 4);
        take(2 * samples, 0);
    }
}

TEST_P(ClockedInputs, StreamThroughABufferOfAnyLength)
{
    m_inputs.clocked.tellsWholeSections = true;
    constexpr int32_t kLengths[][2] = {{500, 0}, {501, 0}, {500, 500}, {500, 250}, {500, 125}};
    for (const auto& [samples, interval] : kLengths) {
        SCOPED_TRACE(testing::Message() << samples << " samples, interval count " << interval);
        startBuffered(samples, interval, true);
        int taken = 0;
        for (int i = 0; i < 30 && !HasFatalFailure(); i++) {
            m_inputs.clocked.acquire(70); // the program is a little late
            if (const int32_t count = ready()) {
                take(count, taken);
                taken += count / 2;
            }
        }
        EXPECT_GE(taken, 1200);
    }
}

// In sections of the length that the program has set.
TEST_P(ClockedInputs, ChooseTheBufferWhenAskedForNoSamples)
{
    m_inputs.clocked.tellsWholeSections = true;
    startBuffered(0, 100, true);
    EXPECT_GE(TBufferedAiCtrl_getBufferCapacity(m_control), 4000);
    m_inputs.clocked.acquire(150);
    EXPECT_EQ(ready(), 2 * 100);
}

// Several records can be complete before a program hears of the first.
TEST_P(ClockedInputs, HaveAllRecordsThatAStatusTells)
{
    constexpr int32_t kRecords = 3;
    waveform(1000, 20, 2);
    if (TRecord_setCycles(TWaveformAiCtrl_getRecord(m_control), kRecords) != Success) {
        return;
    }
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    m_inputs.clocked.acquire(kRecords * 40);
    int32_t count = 0;
    int32_t offset = 0;
    TWaveformAiCtrl_GetBufferStatus(m_control, &count, &offset);
    ASSERT_EQ(count, kRecords * 80);
    std::vector<double> data(size_t(count), NAN);
    for (int32_t taken = 0, part = 0; taken < count; taken += part) {
        const ErrorCode result = TWaveformAiCtrl_GetData(
            m_control, kDouble, count - taken, &data[size_t(taken)], 0, &part, nullptr, nullptr, nullptr);
        ASSERT_TRUE(!ZelFailed(result) && part > 0) << result;
    }
    expectScans(data, 0);
}

// Also when another section has begun meanwhile.
TEST_P(ClockedInputs, HaveWhatAStatusTells)
{
    for (const int late : {950, 1999}) {
        startBuffered(1000, 100, true);
        m_inputs.clocked.acquire(uint64_t(late));
        const int32_t count = ready();
        EXPECT_GE(count, 2 * 800);
        m_inputs.clocked.acquire(50);
        std::vector<double> data(size_t(count), NAN);
        ASSERT_EQ(TBufferedAiCtrl_GetData(m_control, kDouble, count, data.data()), Success);
        expectScans(data, numberOf(data.data()));
    }
}

// And the time that they tell goes with the samples.
TEST_P(ClockedInputs, RunAtTheRateThatTheyTell)
{
    const double told = waveform(30'000, 1000, 0);
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    std::vector<double> data(20'000);
    double firstTime = 0;
    for (int i = 0, taken = 0; i < 20; i++) {
        m_kernel.advance(100'000);
        int32_t count = 0;
        double time = 0;
        TWaveformAiCtrl_GetData(m_control, kDouble, int32_t(data.size()), data.data(), 0, &count, &time,
                                nullptr, nullptr);
        firstTime = i == 0 ? time : firstTime;
        EXPECT_NEAR(time, firstTime == 0 ? 0 : firstTime + taken / told, 1e-4);
        taken += count / 2;
    }
    EXPECT_NEAR(m_scans[0], 2 * told, 2);
}

// Who reads each record in time gets it whole, though the next one has begun.
TEST_P(ClockedInputs, GiveEachOfManyRecordsWhole)
{
    m_inputs.clocked.tellsWholeSections = true;
    waveform(1000, 1000, 1);
    if (TRecord_setCycles(TWaveformAiCtrl_getRecord(m_control), 0) != Success) {
        return;
    }
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    m_inputs.clocked.acquire(500);
    for (int record = 0; record < 5; record++) {
        m_inputs.clocked.acquire(1000);
        std::vector<double> data(2000, NAN);
        int32_t count = 0;
        TWaveformAiCtrl_GetData(m_control, kDouble, 2000, data.data(), 0, &count, nullptr, nullptr, nullptr);
        ASSERT_EQ(count, 2000);
        expectScans(data, 1000 * record);
    }
}

// Also when the kernel driver has preset nothing.
TEST_P(ClockedInputs, TakeAThousandScansASecondUnlessTold)
{
    const sim::ClockedInputModel& clocked = m_inputs.model().clocked;
    memset(m_card.block.at(clocked.parameters, clocked.layout.size), 0, clocked.layout.size);
    ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(select(CtrlWaveformAi));
    EXPECT_NEAR(TConversion_getClockRate(conversion), 1000, 1e-3);
    EXPECT_EQ(TConversion_getClockSource(conversion), SignalInternalClock);
    EXPECT_EQ(TRecord_getCycles(TWaveformAiCtrl_getRecord(m_control)), 1);
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    m_kernel.advance(1'100'000);
    EXPECT_NEAR(m_scans[0], 1100, 1);
}

// 0 of them have no end; at first they are only the one setting that the kernel driver has not preset.
TEST_P(ClockedInputs, KeepTheCyclesOfTheLastProgram)
{
    const sim::ClockedInputModel& clocked = m_inputs.model().clocked;
    m_card.block.set(clocked.parameters + uint32_t(clocked.layout.cycles), 0u);
    EXPECT_EQ(TRecord_getCycles(TWaveformAiCtrl_getRecord(select(CtrlWaveformAi))), 1);
    if (TRecord_setCycles(TWaveformAiCtrl_getRecord(m_control), 0) == Success) {
        EXPECT_EQ(TWaveformAiCtrl_Prepare(m_control), Success);
        EXPECT_EQ(TRecord_getCycles(TWaveformAiCtrl_getRecord(select(CtrlWaveformAi))), 0);
    }
}

INSTANTIATE_TEST_SUITE_P(, ClockedInputs, testing::ValuesIn([] {
                             std::vector<ProductId> products = productsWith<sim::AnalogInput>();
                             std::erase(products, ProductKODA226); // they measure no voltages
                             std::erase(products, ProductKODA268);
                             return products;
                         }()));

} // namespace
