// Modules that all see one wave, and whose requests take their time: one that does not wait for the others is
// ahead of them.
#ifndef FUSION_SLOW_RACK_H
#define FUSION_SLOW_RACK_H

#include "tests/fusion/rack.h"

constexpr uint64_t kMillisecond = 1000;

// It rises by 20 mV from one millisecond to the next.
inline double wave(double seconds)
{
    return 20 * fmod(seconds, 0.25);
}

// Starting a module takes longer than a scan, so that one which does not wait for the others is ahead.
struct SlowRack : Rack {
    SlowRack(const std::vector<uint32_t>& products)
        : Rack(products)
    {
        for (const auto& card : kernel.cards()) {
            card->requestTime = 3 * kMillisecond;
            auto* const inputs = card->module<sim::AnalogInput>();
            for (uint32_t channel = 0; inputs && channel < inputs->channels(); channel++) {
                inputs->connect(channel, wave);
            }
        }
    }

    // Without sections, it has no end.
    DaqCtrlBaseImpl* acquisition(int32_t first, int32_t channels, int32_t scans, int32_t sections = 1)
    {
        DaqCtrlBaseImpl* const control = open(CtrlWaveformAi);
        DaqModule& module = *static_cast<DaqModule*>(TDaqCtrlBase_getModule(control));
        Words ranges = readList<uint32_t>(module, CFG_VrgTypeOfChannels);
        std::ranges::replace(ranges, mV_Neg187pt5To187pt5, V_Neg6To6);
        EXPECT_EQ(writeList(module, CFG_VrgTypeOfChannels, ranges), Success);
        EXPECT_EQ(TConversion_setChannelStart(TWaveformAiCtrl_getConversion(control), first), Success);
        EXPECT_EQ(TConversion_setChannelCount(TWaveformAiCtrl_getConversion(control), channels), Success);
        EXPECT_EQ(TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), scans), Success);
        EXPECT_EQ(TRecord_setSectionCount(TWaveformAiCtrl_getRecord(control), sections), Success);
        return control;
    }

    // Channels 3 and 4, or 3 alone
    DaqCtrlBaseImpl* playback(Values volts, int32_t channels, bool endless = false)
    {
        DaqCtrlBaseImpl* const control = open(CtrlBufferedAo);
        ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(control);
        EXPECT_EQ(TScanChannel_setChannelStart(scan, 3), Success);
        EXPECT_EQ(TScanChannel_setChannelCount(scan, channels), Success);
        EXPECT_EQ(TScanChannel_setSamples(scan, int32_t(volts.size()) / channels), Success);
        EXPECT_EQ(TScanChannel_setIntervalCount(scan, int32_t(volts.size()) / channels / 2), Success);
        EXPECT_EQ(TBufferedAoCtrl_setStreaming(control, endless), Success);
        EXPECT_EQ(TBufferedAoCtrl_SetData(control, sizeof(double), int32_t(volts.size()), volts.data()),
                  Success);
        return control;
    }

    void record(size_t slot, Values& played)
    {
        in<sim::AnalogOutput>(slot).watch([&played](uint32_t, double value) { played.push_back(value); });
    }
};

inline Values take(DaqCtrlBaseImpl* control, int32_t count, ErrorCode expected = Success)
{
    Values volts(size_t(count), -1);
    EXPECT_EQ(TWaveformAiCtrl_GetData(control, sizeof(double), count, volts.data(), 0, &count, nullptr,
                                      nullptr, nullptr),
              expected);
    volts.resize(size_t(count));
    return volts;
}

inline Values scansOfWave(uint32_t first, uint32_t scans, size_t channels, double rate = 1000)
{
    Values volts;
    for (uint32_t scan = first; scan < first + scans; scan++) {
        volts.insert(volts.end(), channels, wave(scan / rate));
    }
    return volts;
}

#endif
